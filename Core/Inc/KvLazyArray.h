#pragma once
// Arrays whose elements stay in their package file until they are first used.

#include "KvGlobals.h"
#include "KvTemplate.h"

// Knows where an array's data lies. The archive that it is attached to fills the two fields.
class FLazyLoader
{
public:
    virtual void Load() = 0;
    virtual INT Unload() = 0;

    FArchive* SavedAr = nullptr;
    INT SavedPos = 0; // above 0 while the data waits in the archive, below 0 once it is loaded
};

// Its archive knows it by its address, so it must not be moved as plain memory. TArray respects that.
template<class T>
class TLazyArray : public FLazyLoader, public TArray<T>
{
public:
    explicit TLazyArray(INT Count = 0) : TArray<T>(Count) {}
    TLazyArray(const TLazyArray& Other) : FLazyLoader(), TArray<T>(Other) { AttachAs(Other); }
    TLazyArray(TLazyArray&& Other) : FLazyLoader(), TArray<T>(std::move(Other)) { TakePlace(Other); }
    TLazyArray& operator=(const TLazyArray& Other)
    {
        if (this != &Other)
        {
            Detach();
            TArray<T>::operator=(Other);
            AttachAs(Other);
        }
        return *this;
    }
    TLazyArray& operator=(TLazyArray&& Other)
    {
        if (this != &Other)
        {
            Detach();
            TArray<T>::operator=(std::move(Other));
            TakePlace(Other);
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

    // Frees what can be loaded again, and returns where it lies.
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
    // Data begins with the position behind it, so that it can be skipped; old packages know only the count.
    static constexpr INT LastVerWithoutEnd = 61;

    // An undo record holds the elements, not their place in a file. Restored ones must not be unloaded.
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
            // The archive keeps no lazy arrays.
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

    void AttachAs(const TLazyArray& Other)
    {
        if (!Other.SavedAr)
            return;
        Other.SavedAr->AttachLazyLoader(this);
        SavedPos = Other.SavedPos;
    }
    void TakePlace(TLazyArray& Other)
    {
        AttachAs(Other);
        Other.Detach();
    }
    void Detach()
    {
        if (SavedAr)
            SavedAr->DetachLazyLoader(this);
    }
};
static_assert(sizeof(TLazyArray<BYTE>) == 24);
