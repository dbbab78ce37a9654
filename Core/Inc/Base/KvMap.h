#pragma once
// Hashed maps. The key type supplies GetTypeHash and ==.

#include "Base/KvOutput.h"
#include "Base/KvTemplate.h"

inline DWORD GetTypeHash(INT Value)
{
    return DWORD(Value);
}
inline DWORD GetTypeHash(DWORD Value)
{
    return Value;
}

// Base of TMap and TMultiMap. Pairs are stored in the order of insertion and chained by hash bucket, the
// newest first.
template<class TK, class TI>
class TMapBase
{
public:
    struct TPair
    {
        INT HashNext;
        TK Key;
        TI Value;

        friend FArchive& operator<<(FArchive& Ar, TPair& Pair) { return Ar << Pair.Key << Pair.Value; }
    };

    TMapBase() = default;
    TMapBase(const TMapBase& Other) : Pairs(Other.Pairs), HashCount(Other.HashCount)
    {
        if (Other.Hash)
            Rehash();
    }
    TMapBase(TMapBase&& Other) noexcept { Swap(Other); }
    ~TMapBase() { FreeHash(); }
    TMapBase& operator=(TMapBase Other) noexcept
    {
        Swap(Other);
        return *this;
    }

    INT Num() const { return Pairs.Num(); }
    TArray<TPair>& GetPairs() { return Pairs; }
    const TArray<TPair>& GetPairs() const { return Pairs; }
    auto begin() const { return Pairs.begin(); }
    auto end() const { return Pairs.end(); }
    auto begin() { return Pairs.begin(); }
    auto end() { return Pairs.end(); }

    TI* Find(const TK& Key)
    {
        if (!Hash)
            return nullptr;
        for (INT i = Hash[Bucket(Key)]; i != INDEX_NONE; i = Pairs(i).HashNext)
            if (Pairs(i).Key == Key)
                return &Pairs(i).Value;
        return nullptr;
    }
    const TI* Find(const TK& Key) const { return const_cast<TMapBase*>(this)->Find(Key); }

    // Removes every pair of the key and returns how many there were.
    INT Remove(const TK& Key)
    {
        const TK Copy(Key); // copied, as the key may be a reference into this map
        const INT OldNum = Pairs.Num();
        for (INT i = Pairs.Num() - 1; i >= 0; i--)
            if (Pairs(i).Key == Copy)
                Pairs.Remove(i);
        if (Pairs.Num() != OldNum)
        {
            while (HashCount > Pairs.Num() * 2 + 8)
                HashCount /= 2;
            Rehash();
        }
        return OldNum - Pairs.Num();
    }
    void Empty()
    {
        Pairs.Empty();
        HashCount = 8;
        FreeHash();
    }

    // Call this after you have changed keys through GetPairs.
    void Rehash()
    {
        INT* NewHash = static_cast<INT*>(appMalloc(HashCount * sizeof(INT), TEXT("HashMapHash")));
        for (INT i = 0; i < HashCount; i++)
            NewHash[i] = INDEX_NONE;
        FreeHash();
        Hash = NewHash;
        for (INT i = 0; i < Pairs.Num(); i++)
            Link(i);
    }

    // Prints the lengths of the hash chains.
    void Dump(FOutputDevice& Ar) const
    {
        Ar.Logf(TEXT("TMapBase: %i items, %i hash slots"), Pairs.Num(), HashCount);
        for (INT Slot = 0; Slot < HashCount; Slot++)
        {
            INT Count = 0;
            for (INT i = Hash ? Hash[Slot] : INDEX_NONE; i != INDEX_NONE; i = Pairs(i).HashNext)
                Count++;
            Ar.Logf(TEXT("   Hash[%i] = %i"), Slot, Count);
        }
    }

    friend FArchive& operator<<(FArchive& Ar, TMapBase& Map)
    {
        Ar << Map.Pairs;
        if (Ar.IsLoading())
        {
            while (HashTooSmall(Map.HashCount, Map.Pairs.Num()))
                Map.HashCount *= 2;
            Map.Rehash();
        }
        return Ar;
    }

    KV_OPERATOR_NEW

protected:
    TI& AddPair(const TK& Key, const TI& Value)
    {
        if (!Hash)
            Rehash();
        INT Index = Pairs.AddItem(TPair{INDEX_NONE, Key, Value});
        Link(Index);
        if (HashTooSmall(HashCount, Pairs.Num()))
        {
            HashCount *= 2;
            Rehash();
        }
        return Pairs(Index).Value;
    }

private:
    void Swap(TMapBase& Other) noexcept
    {
        std::swap(Pairs, Other.Pairs);
        std::swap(Hash, Other.Hash);
        std::swap(HashCount, Other.HashCount);
    }
    void FreeHash()
    {
        if (Hash)
            appFree(Hash);
        Hash = nullptr;
    }
    static UBOOL HashTooSmall(INT HashCount, INT Num) { return HashCount * 2 + 8 < Num; }
    INT Bucket(const TK& Key) const { return GetTypeHash(Key) & (HashCount - 1); }
    void Link(INT Index)
    {
        INT& First = Hash[Bucket(Pairs(Index).Key)];
        Pairs(Index).HashNext = First;
        First = Index;
    }

    TArray<TPair> Pairs;
    INT* Hash = nullptr; // the hash table, allocated when the first pair is added
    INT HashCount = 8;
};

// A map with one value for each key.
template<class TK, class TI>
class TMap : public TMapBase<TK, TI>
{
public:
    TI& Set(const TK& Key, const TI& Value)
    {
        if (TI* Old = this->Find(Key))
            return *Old = Value;
        return this->AddPair(Key, Value);
    }
};

// A map that can have several values for a key. Find returns the value that was added last.
template<class TK, class TI>
class TMultiMap : public TMapBase<TK, TI>
{
public:
    TI& Add(const TK& Key, const TI& Value) { return this->AddPair(Key, Value); }
};
