#pragma once
// Arrays whose changes the editor can undo.

#include "Base/KvHost.h"

// An array whose changes can be undone. While a transaction is open, records every change in GUndo, together
// with the object that owns the array.
template<class T>
class TTransArray : public TArray<T>
{
public:
    explicit TTransArray(UObject* Owner) : Owner(Owner) {}
    TTransArray(UObject* Owner, const TArray<T>& Other) : TArray<T>(Other), Owner(Owner) {}
    TTransArray(const TTransArray&) = default;
    TTransArray& operator=(const TTransArray& Other) { return *this = static_cast<const TArray<T>&>(Other); }
    TTransArray& operator=(const TArray<T>& Other)
    {
        if (this == &Other)
            return *this;
        Empty(Other.Num());
        for (const T& Item : Other)
            AddItem(Item);
        return *this;
    }

    // Functions that add elements, which can be undone
    INT Add(INT Count = 1) { return RecordAdded(TArray<T>::Add(Count), Count); }
    INT AddZeroed(INT Count = 1) { return RecordAdded(TArray<T>::AddZeroed(Count), Count); }
    INT AddItem(const T& Item) { return RecordAdded(TArray<T>::AddItem(Item), 1); }
    INT AddUnique(const T& Item)
    {
        const INT Index = this->IndexOf(Item);
        return Index != INDEX_NONE ? Index : AddItem(Item);
    }
    void Insert(INT Index, INT Count = 1)
    {
        TArray<T>::Insert(Index, Count);
        RecordAdded(Index, Count);
    }

    TTransArray& operator+=(const TArray<T>& Other)
    {
        const INT Index = this->Num();
        TArray<T>::operator+=(Other);
        RecordAdded(Index, this->Num() - Index);
        return *this;
    }

    // Functions that remove elements, which can be undone
    void Remove(INT Index, INT Count = 1)
    {
        Record(Index, Count, -1);
        TArray<T>::Remove(Index, Count);
    }
    INT RemoveItem(const T& Item)
    {
        const T Copy(Item); // a copy, because Item may be a reference into this array
        const INT OldNum = this->Num();
        for (INT i = OldNum - 1; i >= 0; i--)
            if ((*this)(i) == Copy)
                Remove(i);
        return OldNum - this->Num();
    }
    T Pop()
    {
        T Result(this->Last());
        Remove(this->Num() - 1);
        return Result;
    }
    void Empty(INT Slack = 0)
    {
        Record(0, this->Num(), -1);
        TArray<T>::Empty(Slack);
    }

    // Records an element for undo. Call this before you change the element in place.
    void ModifyItem(INT Index) { Record(Index, 1, 0); }

    // Serialises the array, except in undo records of its owner: the array has undo records of its own.
    friend FArchive& operator<<(FArchive& Ar, TTransArray& Array)
    {
        guardtext("TTransArray<<");
        if (Ar.IsTrans())
            return Ar;
        if (Ar.IsLoading())
            Array.Empty();
        Ar << static_cast<TArray<T>&>(Array);
        if (Ar.IsLoading())
            Array.RecordAdded(0, Array.Num());
        return Ar;
        unguard;
    }

private:
    static void SerializeItem(FArchive& Ar, void* Item) { Ar << *static_cast<T*>(Item); }
    static void DestructItem(void* Item) { static_cast<T*>(Item)->~T(); }

    // Records a change for undo. Oper is 1 for added elements, -1 for elements about to be removed, and 0 for
    // elements about to change.
    void Record(INT Index, INT Count, INT Oper)
    {
        if (GUndo)
            GUndo->RecordArray(Owner, this, Index, Count, Oper, sizeof(T), SerializeItem, DestructItem);
    }
    INT RecordAdded(INT Index, INT Count)
    {
        Record(Index, Count, 1);
        return Index;
    }

    UObject* Owner;
};
static_assert(sizeof(TTransArray<BYTE>) == 16);
