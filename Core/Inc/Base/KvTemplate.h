#pragma once
// Dynamic arrays: TArray and its untyped base FArray.

#include <cstring>
#include <new>
#include "Base/KvArchive.h"
#include "Base/KvGuard.h"
#include "Base/KvMemory.h"

// A failed assertion in a container reports this file name, whichever source file uses the container.
#define checkarray(Expression, Text) checkfile(Expression, Text, "..\\Inc\\KvTemplate.h")

// The untyped base of arrays. The script machine uses it directly.
class CORE_API FArray
{
public:
    constexpr FArray() : Data(nullptr), ArrayNum(0), ArrayMax(0) {}
    explicit FArray(ENoInit) {}

    void* GetData() { return Data; }
    const void* GetData() const { return Data; }
    INT Num() const { return ArrayNum; }
    INT Capacity() const { return ArrayMax; }
    UBOOL IsValidIndex(INT Index) const { return Index >= 0 && Index < ArrayNum; }

    // Adds elements without initialising them. Returns the index of the first one.
    INT Add(INT Count, INT ElementSize)
    {
        INT Index = ArrayNum;
        if (Count > ArrayMax - ArrayNum) [[unlikely]]
            Grow(Count, ElementSize);
        ArrayNum += Count;
        return Index;
    }
    INT AddZeroed(INT Count, INT ElementSize);
    void Insert(INT Index, INT Count, INT ElementSize);
    void Remove(INT Index, INT Count, INT ElementSize);
    void Empty(INT ElementSize, INT Slack = 0);
    void Shrink(INT ElementSize);
    void Realloc(INT ElementSize, const TCHAR* Tag);
    void CountBytes(FArchive& Ar, INT ElementSize) const;

protected:
    INT GetGrownMax(INT Count, INT ElementSize) const;
    void Grow(INT Count, INT ElementSize);
    void CheckRange(INT Index, INT Count) const
    {
        checkarray(Index >= 0, "Index>=0");
        checkarray(Index <= ArrayNum, "Index<=ArrayNum");
        checkarray(Count <= ArrayNum - Index, "Index+Count<=ArrayNum");
    }

    void* Data;
    INT ArrayNum;
    INT ArrayMax;
};

// An array that owns its elements. When the array grows, or when elements are inserted or removed, its
// elements move to other addresses. Normally their memory is simply copied there, without calling any
// constructor. So no element may contain a pointer to itself.
//
// Some types can't be moved in this way, because other objects know the address of each element. For example,
// a linker keeps a pointer to each lazy array. Declare the destructor of such a type noexcept(false). The
// array then calls the move constructor of each element, which can report the new address.
template<class T>
class TArray : public FArray
{
    static constexpr bool IsTriviallyRelocatable = std::is_nothrow_destructible_v<T>;

public:
    using Element = T;

    TArray() = default;
    explicit TArray(ENoInit) : FArray(E_NoInit) {}
    explicit TArray(INT Count) { Add(Count); }
    TArray(const TArray& Other) : FArray() { AppendArray(Other); }
    TArray(TArray&& Other) noexcept { Take(Other); }
    ~TArray()
    {
        DestroyElements(0, ArrayNum);
        if (Data)
            appFree(Data);
        Data = nullptr;
        ArrayNum = ArrayMax = 0;
    }
    TArray& operator=(const TArray& Other)
    {
        if (this != &Other)
        {
            Empty(Other.ArrayNum);
            AppendArray(Other);
        }
        return *this;
    }
    TArray& operator=(TArray&& Other) noexcept
    {
        if (this != &Other)
        {
            this->~TArray();
            Take(Other);
        }
        return *this;
    }

    // Functions that access the array's elements
    T* GetData() { return static_cast<T*>(Data); }
    const T* GetData() const { return static_cast<const T*>(Data); }
    T& operator()(INT Index) { return GetData()[Index]; }
    const T& operator()(INT Index) const { return GetData()[Index]; }
    T& operator[](INT Index) { return GetData()[Index]; }
    const T& operator[](INT Index) const { return GetData()[Index]; }
    T& Last(INT c = 0)
    {
        checkarray(c < ArrayNum, "c<ArrayNum");
        return GetData()[ArrayNum - c - 1];
    }
    const T& Last(INT c = 0) const { return const_cast<TArray*>(this)->Last(c); }
    T* begin() { return GetData(); }
    T* end() { return GetData() + ArrayNum; }
    const T* begin() const { return GetData(); }
    const T* end() const { return GetData() + ArrayNum; }

    // Functions that add elements. Elements of class type are constructed on zeroed memory; others are not
    // initialised.
    INT Add(INT Count = 1)
    {
        INT Index = Extend(Count);
        ConstructElements(Index, Count);
        return Index;
    }
    INT AddZeroed(INT Count = 1)
    {
        MakeRoom(Count);
        INT Index = FArray::AddZeroed(Count, sizeof(T));
        if constexpr (!std::is_trivially_default_constructible_v<T>)
            ConstructElements(Index, Count);
        return Index;
    }
    INT AddItem(const T& Item)
    {
        if (&Item >= GetData() && &Item < GetData() + ArrayNum) [[unlikely]]
            return AddItem(T(Item));
        INT Index = Extend(1);
        new (static_cast<void*>(GetData() + Index)) T(Item);
        return Index;
    }
    INT AddItem(T&& Item)
    {
        if (&Item >= GetData() && &Item < GetData() + ArrayNum) [[unlikely]]
        {
            T Copy(std::move(Item));
            return AddItem(std::move(Copy));
        }
        INT Index = Extend(1);
        new (static_cast<void*>(GetData() + Index)) T(std::move(Item));
        return Index;
    }
    INT AddUnique(const T& Item)
    {
        INT Index = IndexOf(Item);
        return Index != INDEX_NONE ? Index : AddItem(Item);
    }
    void Insert(INT Index, INT Count = 1)
    {
        if constexpr (IsTriviallyRelocatable)
            FArray::Insert(Index, Count, sizeof(T));
        else
        {
            CheckRange(Index, 0);
            for (INT i = Extend(Count); i-- > Index;)
                MoveElement(i, i + Count);
        }
        ConstructElements(Index, Count);
    }
    TArray& operator+=(const TArray& Other)
    {
        AppendArray(Other);
        return *this;
    }

    // Functions that search for an element
    INT IndexOf(const T& Item) const
    {
        for (INT i = 0; i < ArrayNum; i++)
            if (GetData()[i] == Item)
                return i;
        return INDEX_NONE;
    }

    // Functions that remove elements
    void Remove(INT Index, INT Count = 1)
    {
        CheckRange(Index, Count);
        DestroyElements(Index, Count);
        if constexpr (IsTriviallyRelocatable)
            FArray::Remove(Index, Count, sizeof(T));
        else
        {
            for (INT i = Index + Count; i < ArrayNum; i++)
                MoveElement(i, i - Count);
            ArrayNum -= Count;
        }
    }
    INT RemoveItem(const T& Item)
    {
        const T Copy(Item); // a copy, because Item may be a reference into this array
        const INT OldNum = ArrayNum;
        for (INT i = ArrayNum - 1; i >= 0; i--)
            if (GetData()[i] == Copy)
                Remove(i);
        return OldNum - ArrayNum;
    }
    T Pop()
    {
        checkarray(ArrayNum > 0, "ArrayNum>0");
        T Result(std::move(GetData()[ArrayNum - 1]));
        Remove(ArrayNum - 1);
        return Result;
    }
    void Empty(INT Slack = 0)
    {
        DestroyElements(0, ArrayNum);
        FArray::Empty(sizeof(T), Slack);
    }
    void Shrink()
    {
        if constexpr (IsTriviallyRelocatable)
            FArray::Shrink(sizeof(T));
        else if (ArrayMax != ArrayNum)
            MoveAll(ArrayNum);
    }
    void CountBytes(FArchive& Ar) const { FArray::CountBytes(Ar, sizeof(T)); }

protected:
    void Take(TArray& Other)
    {
        Data = std::exchange(Other.Data, nullptr);
        ArrayNum = std::exchange(Other.ArrayNum, 0);
        ArrayMax = std::exchange(Other.ArrayMax, 0);
    }
    void AppendArray(const TArray& Other)
    {
        INT Count = Other.ArrayNum;
        if (Count == 0)
            return;
        if (!Data)
        {
            ArrayMax = Count;
            Realloc(sizeof(T), TEXT(""));
        }
        INT Index = Extend(Count);
        const T* Source = Other.GetData();
        if constexpr (std::is_trivially_copyable_v<T>)
            std::memcpy(static_cast<void*>(GetData() + Index), Source, size_t(Count) * sizeof(T));
        else
            for (INT i = 0; i < Count; i++)
                new (static_cast<void*>(GetData() + Index + i)) T(Source[i]);
    }

    // Makes room for more elements without constructing them.
    INT Extend(INT Count)
    {
        MakeRoom(Count);
        return FArray::Add(Count, sizeof(T));
    }
    void MakeRoom(INT Count)
    {
        if constexpr (!IsTriviallyRelocatable)
            if (Count > ArrayMax - ArrayNum)
                MoveAll(GetGrownMax(Count, sizeof(T)));
    }
    void MoveAll(INT NewMax)
    {
        TArray Old(std::move(*this));
        FArray::Empty(sizeof(T), NewMax);
        for (; ArrayNum < Old.ArrayNum; ArrayNum++)
            new (static_cast<void*>(GetData() + ArrayNum)) T(std::move(Old(ArrayNum)));
    }
    void MoveElement(INT From, INT To)
    {
        new (static_cast<void*>(GetData() + To)) T(std::move((*this)(From)));
        (*this)(From).~T();
    }

    void ConstructElements(INT Index, INT Count)
    {
        if constexpr (!std::is_trivially_default_constructible_v<T>)
        {
            std::memset(static_cast<void*>(GetData() + Index), 0, size_t(Count) * sizeof(T));
            for (INT i = Index; i < Index + Count; i++)
                new (static_cast<void*>(GetData() + i)) T;
        }
    }
    void DestroyElements(INT Index, INT Count)
    {
        if constexpr (!std::is_trivially_destructible_v<T>)
            for (INT i = Index; i < Index + Count; i++)
                GetData()[i].~T();
    }
};
static_assert(sizeof(TArray<BYTE>) == 12);

// An array whose constructor leaves the memory as it is. Used for members of reflected objects and for
// globals, whose memory is already initialised when their constructor runs.
template<class T>
class TArrayNoInit : public TArray<T>
{
public:
    TArrayNoInit() : TArray<T>(E_NoInit) {}
    TArrayNoInit(const TArrayNoInit&) = default;
    TArrayNoInit(TArrayNoInit&&) noexcept = default;
    TArrayNoInit& operator=(const TArrayNoInit&) = default;
    TArrayNoInit& operator=(TArrayNoInit&&) noexcept = default;
    TArrayNoInit& operator=(const TArray<T>& Other)
    {
        TArray<T>::operator=(Other);
        return *this;
    }
};

template<class T>
FArchive& operator<<(FArchive& Ar, TArray<T>& Array)
{
    guardtext("TArray<<");
    // Arrays of numbers are serialised as one block of memory, because files have the machine's byte order.
    constexpr bool IsBlock = std::is_arithmetic_v<T>;
    Array.CountBytes(Ar);
    INT Num = Array.Num();
    Ar << AR_INDEX(Num);
    if (!Ar.IsLoading())
    {
        if constexpr (IsBlock)
            Ar.Serialize(Array.GetData(), Num * INT(sizeof(T)));
        else
            for (INT i = 0; i < Array.Num(); i++)
                Ar << Array(i);
        return Ar;
    }

    if (!Ar.CheckCount(Num, IsBlock ? sizeof(T) : 1))
        Num = 0;
    const INT Step = Ar.GetLoadChunkSize() / INT(sizeof(T)) + 1;
    // The archive's error flag stays set after an error. Only an error that occurs in this loop may end it:
    // after an earlier error, the data of this array can still be valid.
    const UBOOL OldError = Ar.IsError();
    Array.Empty(Min(Num, Step));
    while (Array.Num() < Num && Ar.IsError() == OldError)
        if constexpr (IsBlock)
        {
            const INT Count = Min(Num - Array.Num(), Step);
            Ar.Serialize(&Array(Array.AddZeroed(Count)), Count * INT(sizeof(T)));
        }
        else
            Ar << Array(Array.AddZeroed());
    Array.Shrink();
    return Ar;
    unguard;
}

// A pointer that converts to any pointer type.
class FRainbowPtr
{
public:
    FRainbowPtr() = default;
    FRainbowPtr(void* Pointer) : Pointer(Pointer) {}
    template<class T>
    operator T*() const
    {
        return static_cast<T*>(Pointer);
    }

private:
    void* Pointer;
};
