#pragma once
// The base class of all serialisation streams.

#include "Base/KvTypes.h"
#include "Base/KvMemory.h"

constexpr INT PACKAGE_FILE_VERSION = 79;
constexpr INT PACKAGE_MIN_VERSION = 60;
constexpr INT PACKAGE_LICENSEE_VERSION = 0;
constexpr INT ENGINE_VERSION = 433;
constexpr DWORD ENGINE_NET_VERSION = 400;
constexpr DWORD ARCHIVE_NET_FLAG = 0x80000000;

class FLazyLoader;

// A serialiser is written once, as a sequence of <<, and works for loading, saving and counting alike:
// the archive's flags tell which way the data flows.
class CORE_API FArchive
{
public:
    virtual ~FArchive() noexcept(false) {} // the destructor may throw: closing a package file can fail

    // Transfer data between the stream and memory
    virtual void Serialize(void* V, INT Length) {}
    virtual void SerializeBits(void* V, INT LengthBits);
    virtual void SerializeInt(DWORD& Value, DWORD Max);
    virtual void Preload(UObject* Object) {}
    virtual void CountBytes(DWORD Num, DWORD Max) {}
    virtual FArchive& operator<<(UObject*& Object) { return *this; }
    virtual FArchive& operator<<(FName& Name) { return *this; }
    virtual INT MapName(FName* Name) { return 0; }
    virtual INT MapObject(UObject* Object) { return 0; }

    // Position in the stream, and its size
    virtual INT Tell() { return INDEX_NONE; }
    virtual INT TotalSize() { return INDEX_NONE; }
    virtual UBOOL AtEnd();
    virtual void Seek(INT Pos) {}

    // Used by lazily loaded arrays, which remember where their data is in the stream
    virtual void AttachLazyLoader(FLazyLoader* Loader) {}
    virtual void DetachLazyLoader(FLazyLoader* Loader) {}

    // Functions for the stream's buffering, closing and errors
    virtual FArchive* StreamAr() { return this; }
    virtual void Precache(INT Bytes) {}
    virtual void Flush() {}
    virtual UBOOL Close() { return !ArIsError; }
    virtual UBOOL GetError() { return ArIsError; }

    // What the stream is used for, and the version of its data
    INT Ver() const { return ArVer; }
    INT NetVer() const { return INT(ArNetVer & ~ARCHIVE_NET_FLAG); }
    UBOOL IsNet() const { return (ArNetVer & ARCHIVE_NET_FLAG) != 0; }
    INT LicenseeVer() const { return ArLicenseeVer; }
    UBOOL IsLoading() const { return ArIsLoading; }
    UBOOL IsSaving() const { return ArIsSaving; }
    UBOOL IsTrans() const { return ArIsTrans; }
    UBOOL IsPersistent() const { return ArIsPersistent; }
    UBOOL IsError() const { return ArIsError; }
    UBOOL ForEdit() const { return ArForEdit; }
    UBOOL ForClient() const { return ArForClient; }
    UBOOL ForServer() const { return ArForServer; }
    void SetError() { ArIsError = 1; }

    // Serialises a number. It needs no byte order conversion, because streams and the processor are both
    // little-endian.
    FArchive& ByteOrderSerialize(void* V, INT Length)
    {
        Serialize(V, Length);
        return *this;
    }

    // Returns whether a count read from this stream is plausible: each element needs at least ElementSize of
    // the remaining bytes. Sets the error flag if not. A stream of unknown size accepts any count that fits
    // into memory, until an error has occurred.
    UBOOL CheckCount(SQWORD Count, INT ElementSize = 1);
    // Returns how many bytes of an array to allocate at a time while loading it. With a damaged element
    // count, loading then reaches the end of the stream before it has allocated much memory.
    INT GetLoadChunkSize() { return TotalSize() == INDEX_NONE ? 0x1000 : 0x1000000; }

    KV_OPERATOR_NEW

protected:
    INT ArVer = PACKAGE_FILE_VERSION;
    DWORD ArNetVer = ENGINE_NET_VERSION;
    INT ArLicenseeVer = PACKAGE_LICENSEE_VERSION;
    UBOOL ArIsLoading = 0;
    UBOOL ArIsSaving = 0;
    UBOOL ArIsTrans = 0;
    UBOOL ArIsPersistent = 0;
    UBOOL ArForEdit = 1;
    UBOOL ArForClient = 1;
    UBOOL ArForServer = 1;
    UBOOL ArIsError = 0;
};

template<class T>
requires(std::is_arithmetic_v<T> && !std::is_same_v<T, bool>) inline FArchive& operator<<(FArchive& Ar,
                                                                                          T& Value)
{
    return Ar.ByteOrderSerialize(&Value, sizeof(T));
}

CORE_API void appFailCast(const UObject* Object, const UClass* Class);

// Serialises a reference to an object of class T. Loading an object of another class, which only a damaged
// stream contains, is an error.
template<class T>
requires std::is_convertible_v<T*, UObject*>
inline FArchive& operator<<(FArchive& Ar, T*& Object)
{
    Ar << reinterpret_cast<UObject*&>(Object);
    if (Ar.IsLoading() && Object && !Object->UObject::IsA(T::StaticClass())) [[unlikely]]
        appFailCast(std::exchange(Object, nullptr), T::StaticClass());
    return Ar;
}

// Serialises a signed integer in one to five bytes, depending on its size: Ar << AR_INDEX(Count).
class CORE_API FCompactIndex
{
public:
    INT Value;
    friend CORE_API FArchive& operator<<(FArchive& Ar, FCompactIndex& Index);
};
#define AR_INDEX(IntValue) (*reinterpret_cast<FCompactIndex*>(&(IntValue)))

// A stream that discards everything written to it.
class CORE_API FArchiveDummySave : public FArchive
{
public:
    FArchiveDummySave() { ArIsSaving = 1; }
};
extern CORE_API FArchive* GDummySave;
