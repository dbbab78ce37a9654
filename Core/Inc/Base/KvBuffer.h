#pragma once
// Archives that read and write byte arrays, and an output device that collects text. IsTrans returns 1 for
// these archives, as for undo records: objects then store their properties in a compact form, without names
// and types. Derived classes can change that.

#include "Base/KvOutput.h"
#include "Base/KvString.h"

// Reads from a byte array that belongs to the caller.
class CORE_API FBufferReader : public FArchive
{
public:
    explicit FBufferReader(const TArray<BYTE>& Bytes);
    void Serialize(void* V, INT Num) override;
    INT Tell() override { return Pos; }
    INT TotalSize() override { return Bytes.Num(); }
    UBOOL AtEnd() override { return Pos >= Bytes.Num(); }
    void Seek(INT InPos) override;

private:
    const TArray<BYTE>& Bytes;
    INT Pos = 0;
};

// Reads bytes that may be damaged, such as those of a file. Behind their end, it returns zeros and sets the error flag,
// while FBufferReader stops the program.
class CORE_API FDamagedReader : public FBufferReader
{
public:
    using FBufferReader::FBufferReader;
    void Serialize(void* V, INT Num) override;
};

// Writes into a byte array that belongs to the caller. A gap that a seek leaves is filled with zeros.
class CORE_API FByteArrayWriter : public FArchive
{
public:
    explicit FByteArrayWriter(TArray<BYTE>& Bytes);
    void Serialize(void* V, INT Num) override;
    INT Tell() override { return Pos; }
    INT TotalSize() override { return Bytes.Num(); }
    void Seek(INT InPos) override { Pos = InPos; }

private:
    TArray<BYTE>& Bytes;
    INT Pos = 0;
};

// A string that also is an output device: text written to it is appended unchanged, without line ends.
class CORE_API FStringOutputDevice : public FString, public FOutputDevice
{
public:
    explicit FStringOutputDevice(const TCHAR* Text = TEXT("")) : FString(Text) {}
    void Serialize(const TCHAR* Text, EName Event) override { *this += Text; }
};
