#include "FArchiveFile.h"

#include <cerrno>
#include <exception>
#include <unistd.h>

static constexpr INT ClosedHandle = -1;

// Returns the output device for reporting an error after which the program must go on. This is normally the
// device Error. But GError and GThrow throw an exception for each message, so the log replaces them.
static FOutputDevice* GetNonThrowingDevice(FOutputDevice* Error)
{
    return Error == GError || Error == GThrow ? GLog : Error;
}

// Reads until all bytes are there, or to the end of the file or an error. Returns the number of bytes read.
static INT ReadAt(INT Handle, void* Data, INT Length, INT Pos)
{
    INT Done = 0;
    errno = 0;
    while (Done < Length)
    {
        const ssize_t Count =
            pread(Handle, static_cast<BYTE*>(Data) + Done, Length - Done, off_t(Pos) + Done);
        if (Count > 0)
            Done += INT(Count);
        else if (Count == 0 || errno != EINTR)
            break;
    }
    return Done;
}

static UBOOL WriteAll(INT Handle, const void* Data, INT Length)
{
    for (INT Done = 0; Done < Length;)
    {
        const ssize_t Count = write(Handle, static_cast<const BYTE*>(Data) + Done, Length - Done);
        if (Count > 0)
            Done += INT(Count);
        else if (Count == 0 || errno != EINTR)
            return 0;
    }
    return 1;
}

// The archive that reads a file

FArchiveFileReader::FArchiveFileReader(INT Handle, INT Size, FOutputDevice* Error)
    : Handle(Handle)
    , Error(Error)
    , Size(Size)
{
    ArIsLoading = ArIsPersistent = 1;
}

FArchiveFileReader::~FArchiveFileReader()
{
    guard(FArchiveFileReader::~FArchiveFileReader);
    Close();
    unguard;
}

// Reads a part of the file into the buffer, unless the buffer still has unread bytes. The part begins at the
// current position, and ends where the position in the file is a multiple of 1024, the size of the buffer. So
// the next call begins at such a multiple, and reads a whole buffer.
void FArchiveFileReader::Precache(INT HintCount)
{
    guard(FArchiveFileReader::Precache);
    if (GetBufferedCount())
        return;
    const INT Wanted = Max(0, Min(INT(sizeof(Buffer)) - Pos % INT(sizeof(Buffer)), Size - Pos));
    BufferBase = Pos;
    BufferCount = ReadAt(Handle, Buffer, Wanted, Pos);
    if (BufferCount != Wanted)
    {
        ArIsError = 1;
        Error->Logf(TEXT("ReadFile failed: Count=%i BufferCount=%i Error=%s"), BufferCount, Wanted,
                    appGetSystemErrorMessage(errno));
    }
    unguard;
}

void FArchiveFileReader::Serialize(void* V, INT Length)
{
    guard(FArchiveFileReader::Serialize);
    if (Length <= GetBufferedCount() && !ArIsError) [[likely]]
    {
        appMemcpy(V, Buffer + (Pos - BufferBase), Length);
        Pos += Length;
        return;
    }
    BYTE* Dest = static_cast<BYTE*>(V);
    while (Length > 0 && !ArIsError)
    {
        INT Count = Min(Length, GetBufferedCount());
        if (Count > 0)
            appMemcpy(Dest, Buffer + (Pos - BufferBase), Count);
        else if (Length >= INT(sizeof(Buffer)))
        {
            Count = ReadAt(Handle, Dest, Length, Pos);
            if (Count != Length)
            {
                ArIsError = 1;
                Error->Logf(TEXT("ReadFile failed: Count=%i Length=%i Error=%s"), Count, Length,
                            appGetSystemErrorMessage(errno));
            }
        }
        else
        {
            Precache(MAXINT);
            if (BufferCount == 0 && !ArIsError)
            {
                ArIsError = 1;
                Error->Logf(TEXT("ReadFile beyond EOF %i+%i/%i"), Pos, Length, Size);
            }
            continue;
        }
        Dest += Count;
        Pos += Count;
        Length -= Count;
    }
    if (Length > 0)
        appMemzero(Dest, Length);
    unguard;
}

// Sets the error flag if the position is outside of the file, but doesn't throw: the position may come from a
// damaged file.
void FArchiveFileReader::Seek(INT InPos)
{
    guard(FArchiveFileReader::Seek);
    if (InPos < 0 || InPos > Size)
    {
        ArIsError = 1;
        GetNonThrowingDevice(Error)->Logf(TEXT("SetFilePointer Failed %i/%i: %i %s"), InPos, Size, Pos,
                                          appGetSystemErrorMessage(EINVAL));
        return;
    }
    Pos = InPos;
    unguard;
}

UBOOL FArchiveFileReader::Close()
{
    guard(FArchiveFileReader::Close);
    if (Handle != ClosedHandle)
        close(std::exchange(Handle, ClosedHandle));
    return !ArIsError;
    unguard;
}

FArchive& FArchiveFileReader::operator<<(FName& Name)
{
    guardtext("FArchiveFileReader<<Name");
    TCHAR Text[NAME_SIZE] = {};
    INT Bytes = 0;
    *this << Bytes;
    if (Bytes < 0 || Bytes > INT(sizeof(Text)))
        ArIsError = 1;
    else
        Serialize(Text, Bytes);
    if (ArIsError)
        return *this;
    Text[NAME_SIZE - 1] = 0;
    const FName Read(Text);
    if (Read.IsValid())
        Name = Read;
    return *this;
    unguard;
}

// The archive that writes a file

FArchiveFileWriter::FArchiveFileWriter(INT Handle, INT Pos, FOutputDevice* Error)
    : Handle(Handle)
    , Error(Error)
    , Pos(Pos)
{
    ArIsSaving = ArIsPersistent = 1;
}

FArchiveFileWriter::~FArchiveFileWriter()
{
    guard(FArchiveFileWriter::~FArchiveFileWriter);
    if (std::uncaught_exceptions())
        Error = GetNonThrowingDevice(Error);
    Close();
    unguard;
}

void FArchiveFileWriter::Fail(const ANSICHAR* Message)
{
    ArIsError = 1;
    // Doesn't report errors of the log file itself, because looking up the message could write to the log
    // again.
    if (!Error->IsDiscarding())
        Error->Logf(TEXT("%s"), LocalizeError(Message, TEXT("Core")));
}

void FArchiveFileWriter::Serialize(void* V, INT Length)
{
    guard(FArchiveFileWriter::Serialize);
    const BYTE* Src = static_cast<const BYTE*>(V);
    Pos += Length;
    while (Length > 0)
    {
        const INT Count = Min(Length, INT(sizeof(Buffer)) - BufferCount);
        appMemcpy(Buffer + BufferCount, Src, Count);
        BufferCount += Count;
        Src += Count;
        Length -= Count;
        if (Length > 0)
            Flush();
    }
    unguard;
}

void FArchiveFileWriter::Flush()
{
    guard(FArchiveFileWriter::Flush);
    if (!WriteAll(Handle, Buffer, std::exchange(BufferCount, 0)))
        Fail("WriteFailed");
    unguard;
}

void FArchiveFileWriter::Seek(INT InPos)
{
    guard(FArchiveFileWriter::Seek);
    Flush();
    if (lseek(Handle, InPos, SEEK_SET) < 0)
        Fail("SeekFailed");
    else
        Pos = InPos;
    unguard;
}

UBOOL FArchiveFileWriter::Close()
{
    guard(FArchiveFileWriter::Close);
    if (Handle == ClosedHandle)
        return !ArIsError;
    // Closes the handle before reporting an error, because the report may throw.
    const UBOOL Written = WriteAll(Handle, Buffer, std::exchange(BufferCount, 0));
    const UBOOL Closed = close(std::exchange(Handle, ClosedHandle)) == 0;
    if (!Written || !Closed)
        Fail("WriteFailed");
    return !ArIsError;
    unguard;
}

FArchive& FArchiveFileWriter::operator<<(FName& Name)
{
    guardtext("FArchiveFileWriter<<Name");
    INT Bytes = (appStrlen(*Name) + 1) * INT(sizeof(TCHAR));
    *this << Bytes;
    Serialize(const_cast<TCHAR*>(*Name), Bytes);
    return *this;
    unguard;
}
