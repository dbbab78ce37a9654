#pragma once
// Buffered archives over an open file, which they own and close.

#include "Core.h"

// Reads a file. After an error, all reads return zeros.
class FArchiveFileReader : public FArchive
{
public:
    FArchiveFileReader(INT Handle, INT Size, FOutputDevice* Error);
    ~FArchiveFileReader() override;

    using FArchive::operator<<;
    FArchive& operator<<(FName& Name) override;
    void Serialize(void* V, INT Length) override;
    void Precache(INT HintCount) override;
    void Seek(INT InPos) override;
    INT Tell() override { return Pos; }
    INT TotalSize() override { return Size; }
    UBOOL Close() override;

    void* operator new(size_t Bytes) { return appMalloc(DWORD(Bytes), TEXT("WindowsFileReader")); }
    void operator delete(void* Block) { appFree(Block); }

private:
    // Returns how many bytes can be read from the buffer, beginning at the current position. Returns 0 if the
    // position is outside of the buffer. This can happen because Seek changes only the position, and not the
    // buffer.
    INT GetBufferedCount() const { return Pos >= BufferBase ? Max(0, BufferBase + BufferCount - Pos) : 0; }

    INT Handle;
    FOutputDevice* Error;
    INT Size;
    INT Pos = 0;
    INT BufferBase = 0;
    INT BufferCount = 0;
    BYTE Buffer[1024];
};

class FArchiveFileWriter : public FArchive
{
public:
    FArchiveFileWriter(INT Handle, INT Pos, FOutputDevice* Error);
    ~FArchiveFileWriter() override;

    using FArchive::operator<<;
    FArchive& operator<<(FName& Name) override;
    void Serialize(void* V, INT Length) override;
    void Seek(INT InPos) override;
    INT Tell() override { return Pos; }
    void Flush() override;
    UBOOL Close() override;

    void* operator new(size_t Bytes) { return appMalloc(DWORD(Bytes), TEXT("WindowsFileWriter")); }
    void operator delete(void* Block) { appFree(Block); }

private:
    void Fail(const ANSICHAR* Message);

    INT Handle;
    FOutputDevice* Error;
    INT Pos;
    INT BufferCount = 0;
    BYTE Buffer[4096];
};
