#pragma once
// Arrays whose elements are loaded from their package file at their first use.

#include "Base/KvGlobals.h"
#include "Base/KvTemplate.h"

// Remembers where the elements of a lazy array are stored, so that they can be loaded at their first use.
// SavedAr is the archive that reads the package file, and SavedPos is the position in the file. The archive
// sets both in AttachLazyLoader.
class FLazyLoader
{
public:
    virtual void Load() = 0;
    virtual INT Unload() = 0;

    FArchive* SavedAr = nullptr;
    // The position of the elements in the package file, or 0 if they can't be loaded from a file. While the
    // elements are in memory, the position is stored as a negative number. This tells Load and Unload whether
    // there is anything to do.
    INT SavedPos = 0;
};

// An array whose elements are loaded at their first use. The archive holds a pointer to the array, so the
// array must not be moved by copying its memory. A TArray of such arrays moves them one by one.
template<class T>
class TLazyArray : public FLazyLoader, public TArray<T>
{
public:
    explicit TLazyArray(INT Count = 0) : TArray<T>(Count) {}
    TLazyArray(const TLazyArray& Other) : FLazyLoader(), TArray<T>(Other) { CopyAttachment(Other); }
    TLazyArray(TLazyArray&& Other) : FLazyLoader(), TArray<T>(std::move(Other)) { MoveAttachment(Other); }
    TLazyArray& operator=(const TLazyArray& Other)
    {
        if (this != &Other)
        {
            Detach();
            TArray<T>::operator=(Other);
            CopyAttachment(Other);
        }
        return *this;
    }
    TLazyArray& operator=(TLazyArray&& Other)
    {
        if (this != &Other)
        {
            Detach();
            TArray<T>::operator=(std::move(Other));
            MoveAttachment(Other);
        }
        return *this;
    }
    ~TLazyArray() noexcept(false)
    {
        guard(TLazyArray::~TLazyArray);
        Detach();
        unguard;
    }

    void Load() override
    {
        guard(TLazyArray::Load);
        if (SavedPos <= 0)
            return;
        const INT PushedPos = SavedAr->Tell();
        SavedAr->Seek(SavedPos);
        *SavedAr << static_cast<TArray<T>&>(*this);
        SavedPos = -SavedPos;
        SavedAr->Seek(PushedPos);
        unguard;
    }

    // Frees the elements if they can be loaded again. Returns their file position.
    INT Unload() override
    {
        guard(TLazyArray::Unload);
        if (SavedPos >= 0)
            return 0;
        this->Empty();
        return SavedPos = -SavedPos;
        unguard;
    }

    friend FArchive& operator<<(FArchive& Ar, TLazyArray& Array)
    {
        guardtext("TLazyArray<<");
        if (Ar.IsTrans())
            Array.SerializeValue(Ar);
        else if (Ar.IsLoading())
            Array.LoadFrom(Ar);
        else if (Ar.IsSaving())
            Array.SaveTo(Ar);
        else
            Ar << static_cast<TArray<T>&>(Array);
        return Ar;
        unguard;
    }

private:
    // The last package version in which an array starts with the number of its elements. In newer packages,
    // it starts with the position where the elements end, so that loading can skip them.
    static constexpr INT LastVerWithoutEnd = 61;

    // Serialises the array for an undo record, which stores the elements instead of their file position. An
    // array that was restored from such a record must not be unloaded, because its elements can't be loaded
    // from the file again.
    void SerializeValue(FArchive& Ar)
    {
        if (Ar.IsLoading())
            Detach();
        else
            Load();
        Ar << static_cast<TArray<T>&>(*this);
    }

    void LoadFrom(FArchive& Ar)
    {
        Detach();
        this->Empty();
        INT End = 0;
        if (Ar.Ver() > LastVerWithoutEnd)
            Ar << End;
        Ar.AttachLazyLoader(this);
        if (SavedAr != &Ar)
        {
            // Loads the elements at once, because this archive doesn't support lazy loading.
            Ar << static_cast<TArray<T>&>(*this);
            return;
        }
        SQWORD Left = SQWORD(End) - Ar.Tell();
        if (Ar.Ver() <= LastVerWithoutEnd)
        {
            INT Count = 0;
            Ar << AR_INDEX(Count);
            Left = SQWORD(Count) * INT(sizeof(T));
            End = INT(Ar.Tell() + Left);
        }
        if (!Ar.CheckCount(Left))
        {
            Detach();
            return;
        }
        if (!GLazyLoad)
            Load();
        Ar.Seek(End);
    }

    void SaveTo(FArchive& Ar)
    {
        Load();
        if (Ar.Ver() <= LastVerWithoutEnd)
        {
            Ar << static_cast<TArray<T>&>(*this);
            return;
        }
        const INT Start = Ar.Tell();
        INT End = 0;
        Ar << End << static_cast<TArray<T>&>(*this);
        End = Ar.Tell();
        Ar.Seek(Start);
        Ar << End;
        Ar.Seek(End);
    }

    void CopyAttachment(const TLazyArray& Other)
    {
        if (!Other.SavedAr)
            return;
        Other.SavedAr->AttachLazyLoader(this);
        SavedPos = Other.SavedPos;
    }
    void MoveAttachment(TLazyArray& Other)
    {
        CopyAttachment(Other);
        Other.Detach();
    }
    void Detach()
    {
        if (SavedAr)
            SavedAr->DetachLazyLoader(this);
    }
};
static_assert(sizeof(TLazyArray<BYTE>) == 24);
