/*
 * Reads raw, Ogg Vorbis and ADPCM data in chunks into buffers of the caller, mostly on a
 * background thread. Init allocates a table of stream slots and StartThread starts the thread.
 * CreateStream claims a slot and reads the first chunks on the caller's thread; after that,
 * RequestChunks names a buffer and wakes the streaming thread, which turns requested chunks into
 * available ones. The caller polls that count and lowers it when it has used chunks. Each slot has
 * its own lock, which the public functions and the thread hold while they use the slot.
 */
#include "Platform/KvStream.h"
#include <vorbis/vorbisfile.h>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <thread>
#include "Core.h"
#include "Platform/KvAdpcm.h"

FFileStream* FFileStream::Instance = nullptr;
FStream* FFileStream::Streams = nullptr;
INT FFileStream::MaxStreams = 0;
std::atomic<INT> FFileStream::Destroyed = 0;

static std::thread* Thread = nullptr;
static std::atomic<INT> WakeUps = 0; // the streaming thread sleeps until this changes

static void WakeThread()
{
    WakeUps++;
    WakeUps.notify_one();
}

// These two functions serve the ADPCM decoder objects only; the sound data goes through appMalloc.
// They have to match, and mustn't be exchanged while an ADPCM stream is open, because its decoder
// is released with whatever function is set at that time.
static void* (*AdpcmAlloc)(size_t) = std::malloc;
static void (*AdpcmFree)(void*) = std::free;

void appSetAdpcmAlloc(void* (*Alloc)(size_t))
{
    AdpcmAlloc = Alloc;
}

void appSetAdpcmFree(void (*Free)(void*))
{
    AdpcmFree = Free;
}

// Start and shutdown of the streaming service, and its thread

FFileStream* FFileStream::Init(INT InMaxStreams)
{
    // A second call returns the existing service and ignores its argument, so the table keeps its
    // first size.
    if (Instance)
        return Instance;
    MaxStreams = InMaxStreams;
    Streams = static_cast<FStream*>(appMalloc(MaxStreams * sizeof(FStream), TEXT("new")));
    // The table is raw memory. Zeroing it is what makes every slot start unused, unlocked and
    // without a handle.
    appMemzero(Streams, MaxStreams * sizeof(FStream));
    return Instance = new FFileStream;
}

void FFileStream::StartThread()
{
    if (Thread || !Instance)
        return;
    // An earlier shutdown leaves this nonzero. The new thread would then end at once, and Enter
    // wouldn't wait for locks.
    Destroyed = 0;
    Thread = new std::thread(ThreadProc);
}

void FFileStream::Destroy()
{
    if (!Instance)
        return;
    if (Thread)
    {
        // Must be set before the wake-up. Otherwise the thread could wake, find no reason to stop
        // and go back to sleep, and the join would never return.
        Destroyed = 1;
        WakeThread();
        GLog->Log(TEXT("Waiting for file streaming thread to finish..."));
        // The thread closes the remaining streams before it ends, so the table and the instance
        // can only be released after the join.
        Thread->join();
        delete std::exchange(Thread, nullptr);
    }
    appFree(std::exchange(Streams, nullptr));
    MaxStreams = 0;
    delete std::exchange(Instance, nullptr);
}

// Repeatedly reads one chunk for each stream that needs data. As there is only one chunk per round, no stream
// has to wait long. Sleeps while no stream needs data.
void FFileStream::ThreadProc()
{
    while (!Destroyed)
    {
        // Taken before the slots are examined. If a request arrives for a slot that was already
        // passed in this round, the counter no longer equals this value and the wait below returns
        // immediately, so no request is missed.
        const INT OldWakeUps = WakeUps;
        UBOOL IsBusy = 0;
        for (INT i = 0; i < MaxStreams; i++)
        {
            FStream& Stream = Streams[i];
            Instance->Enter(i);
            if (Stream.Used && Stream.ChunksRequested)
            {
                Instance->Read(i, Stream.ChunkSize);
                // The chunk counts as delivered whatever Read returned. So a stream at its end
                // still works off its requests instead of keeping the thread busy forever.
                Stream.ChunksRequested--;
                Stream.ChunksAvailable++;
                // Only one chunk was read, so a stream that wants more forces another round after
                // a short pause instead of the wait.
                IsBusy |= Stream.ChunksRequested;
            }
            Instance->Leave(i);
        }
        if (IsBusy)
            appSleep(0.001f);
        else if (!Destroyed)
            WakeUps.wait(OldWakeUps);
    }
    // Streams that their owners left open are closed here. The test uses Handle because Destroy
    // sets it to null, so a closed stream isn't closed twice.
    for (INT i = 0; i < MaxStreams; i++)
        if (Streams[i].Handle)
            Instance->Destroy(i);
    Destroyed = 2;
}

// Functions that create, destroy and use streams

template<class... T>
INT FFileStream::OpenStream(INT ChunkSize, INT InitialChunks, void* Buffer, EFileStreamType Type,
                            void* Decoder, T... Source)
{
    // Claims the first unused slot. The types in Source select the matching overload of Create. If
    // that fails, no other slot is tried, as the cause is the source and not the slot.
    for (INT i = 0; i < MaxStreams; i++)
    {
        Enter(i);
        FStream& Stream = Streams[i];
        if (Stream.Used)
        {
            Leave(i);
            continue;
        }
        // Type and decoder have to be stored before Create, which reads both to decide how to open
        // the source.
        Stream.Type = Type;
        Stream.Decoder = Decoder;
        Stream.Used = Create(i, Source...);
        if (Stream.Used)
        {
            Stream.Dest = static_cast<BYTE*>(Buffer);
            Stream.ChunkSize = ChunkSize;
            Stream.ChunksRequested = Stream.ChunksAvailable = 0;
            Stream.EndOfStream = 0;
            // Reads all initial chunks in one go, for example 2 * 4096 = 8192 bytes, so the buffer
            // must have room for them. They aren't added to ChunksAvailable.
            Read(i, ChunkSize * InitialChunks);
        }
        else
        {
            Stream.Decoder = nullptr;
            Stream.Type = FILESTREAM_Raw;
        }
        // Copied while the lock is held, because another thread may change the slot as soon as it
        // is released.
        const UBOOL Opened = Stream.Used;
        Leave(i);
        return Opened ? i : INDEX_NONE;
    }
    return INDEX_NONE;
}

// On success the stream owns VorbisFile and later releases it with appFree, so it must come from
// appMalloc. On failure it still belongs to the caller.
INT FFileStream::CreateStream(const TCHAR* Filename, INT ChunkSize, INT InitialChunks, void* Buffer,
                              EFileStreamType Type, OggVorbis_File* VorbisFile)
{
    return OpenStream(ChunkSize, InitialChunks, Buffer, Type, VorbisFile, Filename);
}

// For the ADPCM types VorbisFile has no effect, as Create replaces it with a decoder of its own.
INT FFileStream::CreateStream(TLazyArray<BYTE>* Array, INT SampleCount, INT ChunkSize, INT InitialChunks,
                              void* Buffer, EFileStreamType Type, void* VorbisFile)
{
    return OpenStream(ChunkSize, InitialChunks, Buffer, Type, VorbisFile, Array, SampleCount);
}

void FFileStream::DestroyStream(INT Index, UBOOL ReadPending)
{
    Enter(Index);
    FStream& Stream = Streams[Index];
    if (Stream.Used)
    {
        // Reads all outstanding chunks at once, so the last requested buffer must hold them: 3
        // chunks of 4096 bytes need 12288.
        if (ReadPending)
            Read(Index, Stream.ChunksRequested * Stream.ChunkSize);
        Destroy(Index);
    }
    Leave(Index);
}

UBOOL FFileStream::IsStreamAlive(INT Index)
{
    Enter(Index);
    // A looping stream stays alive until reading fails or its data turns out to be empty.
    const UBOOL Alive = Streams[Index].Used && !Streams[Index].EndOfStream;
    Leave(Index);
    return Alive;
}

void FFileStream::RequestChunks(INT Index, INT Count, void* Buffer)
{
    Enter(Index);
    // Count and buffer change under one lock, so the thread can't write a new chunk to the old
    // buffer. Chunks still outstanding from earlier requests go to the new buffer too.
    Streams[Index].ChunksRequested += Count;
    Streams[Index].Dest = static_cast<BYTE*>(Buffer);
    Leave(Index);
    WakeThread();
}

INT FFileStream::ChunksRemaining(INT Index)
{
    Enter(Index);
    const INT Count = Streams[Index].ChunksAvailable;
    Leave(Index);
    return Count;
}

void FFileStream::DecrementChunkCount(INT Index, INT Count)
{
    Enter(Index);
    Streams[Index].ChunksAvailable -= Count;
    Leave(Index);
}

// Waits for the stream's lock, but not during shutdown: code that failed may have left the stream locked.
void FFileStream::Enter(INT Index)
{
    // The exchange returns 0 only to the caller that obtains the lock. The lock isn't recursive: a
    // thread that enters the same slot twice waits for itself. Therefore Create, Read and
    // Destroy(Index) don't lock but rely on their callers.
    while (Streams[Index].Busy.exchange(1, std::memory_order_acquire) && !Destroyed)
        appSleep(0.f);
}

void FFileStream::Leave(INT Index)
{
    Streams[Index].Busy.store(0, std::memory_order_release);
}

// Functions that open and close a stream's data

static UBOOL IsVorbis(EFileStreamType Type)
{
    return Type == FILESTREAM_Vorbis || Type == FILESTREAM_VorbisLooping;
}

// Makes a stream read from an open file. Takes ownership of the file, or closes it on failure.
static UBOOL OpenFile(FStream& Stream, FILE* File)
{
    if (!File)
        return 0;
    // ov_open takes over the file only if it succeeds. After a failure it must be closed here.
    if (IsVorbis(Stream.Type) && ov_open(File, static_cast<OggVorbis_File*>(Stream.Decoder), nullptr, 0) != 0)
    {
        std::fclose(File);
        return 0;
    }
    Stream.Handle = File;
    Stream.SampleCount = -1;
    return 1;
}

UBOOL FFileStream::Create(INT Index, const TCHAR* Filename)
{
    FStream& Stream = Streams[Index];
    const std::string Path = appToHostPath(Filename);
    std::error_code Error;
    // ADPCM types are refused, as a file brings no sample count. The check for a regular file also
    // excludes directories, which fopen can open for reading, and the error code keeps it from
    // throwing.
    if ((Stream.Type != FILESTREAM_Raw && !IsVorbis(Stream.Type)) ||
        !std::filesystem::is_regular_file(Path, Error))
        return 0;
    // the letter "e" in the mode keeps child processes from inheriting the file handle
    return OpenFile(Stream, std::fopen(Path.c_str(), "rbe"));
}

// Copies a sound's data to a temporary file, as the streaming thread must not access the caller's array or
// its package.
static FILE* CopyToFile(TLazyArray<BYTE>& Array)
{
    // The file exists only in memory: fmemopen allocates the buffer and fclose releases it. An
    // empty array gives null, which OpenFile treats as a failure.
    FILE* File = Array.Num() ? fmemopen(nullptr, Array.Num(), "w+") : nullptr;
    if (File)
    {
        std::fwrite(Array.GetData(), 1, Array.Num(), File);
        // Without this, the decoder would start reading at the end of the data just written.
        std::rewind(File);
    }
    return File;
}

UBOOL FFileStream::Create(INT Index, TLazyArray<BYTE>* Array, INT SampleCount)
{
    FStream& Stream = Streams[Index];
    Array->Load();
    if (IsVorbis(Stream.Type))
        return OpenFile(Stream, CopyToFile(*Array));
    if (Stream.Type != FILESTREAM_Adpcm && Stream.Type != FILESTREAM_AdpcmLooping)
        return 0;
    auto* Decoder = static_cast<FAdpcmDecoder*>(AdpcmAlloc(sizeof(FAdpcmDecoder)));
    if (!Decoder)
        return 0;
    // The decoder works on this private copy, which must live as long as the stream. ReadAdpcm
    // starts from it again when the sound loops.
    BYTE* Data = static_cast<BYTE*>(appMalloc(Array->Num(), TEXT("new")));
    appMemcpy(Data, Array->GetData(), Array->Num());
    *Decoder = {};
    Decoder->Init(Data, Array->Num(), SampleCount);
    // For ADPCM, the handle is this memory block and not a FILE, so Destroy has to choose the
    // release function by the stream's type.
    Stream.Handle = Data;
    Stream.Decoder = Decoder;
    Stream.SampleCount = SampleCount;
    return 1;
}

UBOOL FFileStream::Destroy(INT Index)
{
    FStream& Stream = Streams[Index];
    switch (Stream.Type)
    {
    case FILESTREAM_Raw: std::fclose(static_cast<FILE*>(Stream.Handle)); break;
    case FILESTREAM_Vorbis:
    case FILESTREAM_VorbisLooping:
        ov_clear(static_cast<OggVorbis_File*>(Stream.Decoder)); // ov_clear also closes the file
        appFree(Stream.Decoder);
        break;
    case FILESTREAM_Adpcm:
    case FILESTREAM_AdpcmLooping:
        AdpcmFree(Stream.Decoder);
        appFree(Stream.Handle);
        break;
    default: return 0;
    }
    // A null handle makes Read refuse the slot, and clearing Used lets OpenStream claim it again.
    Stream.Decoder = Stream.Handle = nullptr;
    Stream.Used = 0;
    Stream.ChunksRequested = Stream.ChunksAvailable = 0;
    return 1;
}

// Functions that read one chunk of a stream. Behind the end of a decoded stream, they fill the chunk with
// silence.

static UBOOL EndStream(FStream& Stream, INT Done, INT Bytes)
{
    // Done is the number of bytes already written. With 1000 of 4096 bytes done, the last 3096
    // become zero.
    appMemzero(Stream.Dest + Done, Bytes - Done);
    Stream.EndOfStream = 1;
    return 0;
}

static UBOOL ReadRaw(FStream& Stream, INT Bytes)
{
    FILE* File = static_cast<FILE*>(Stream.Handle);
    const INT Done = INT(std::fread(Stream.Dest, 1, Bytes, File));
    if (std::ferror(File))
        return EndStream(Stream, Done, Bytes);
    // Moves on so that the next chunk of the same request lands behind this one.
    Stream.Dest += Done;
    // The end is only noticed by a short read. A file of 8192 bytes read in chunks of 4096 is
    // marked as ended by the third read, which returns nothing. At a normal end the rest of the
    // buffer isn't touched.
    Stream.EndOfStream |= Done < Bytes;
    return 1;
}

static UBOOL ReadVorbis(FStream& Stream, INT Bytes)
{
    auto* Decoder = static_cast<OggVorbis_File*>(Stream.Decoder);
    constexpr INT LittleEndian = 0, WordSize = 2, Signed = 1;
    // Whether the stream was rewound and has returned no data since then. Such a stream is empty. It must not
    // be rewound again, because that would never end.
    UBOOL Rewound = 0;
    for (INT Done = 0; Done < Bytes;)
    {
        // ov_read may return less than was asked for, so the loop continues until the chunk is
        // full.
        const INT Count = INT(ov_read(Decoder, reinterpret_cast<ANSICHAR*>(Stream.Dest) + Done, Bytes - Done,
                                      LittleEndian, WordSize, Signed, &Stream.Section));
        if (Count == OV_HOLE) // the decoder skipped damaged data
            continue;
        if (Count == OV_EINVAL) // the buffer's rest is smaller than one sample of all channels
        {
            appMemzero(Stream.Dest + Done, Bytes - Done);
            return 1;
        }
        if (Count > 0)
        {
            Done += Count;
            Rewound = 0;
            continue;
        }
        // Zero means the end of the data, and a negative count that gets here is an error. Only
        // the former may start a looping stream again.
        const UBOOL Repeats = Count == 0 && Stream.Type == FILESTREAM_VorbisLooping && !Rewound;
        if (!Repeats || ov_time_seek(Decoder, 0.0) != 0)
            return EndStream(Stream, Done, Bytes);
        Rewound = 1;
    }
    return 1;
}

static UBOOL ReadAdpcm(FStream& Stream, INT Bytes)
{
    auto* Decoder = static_cast<FAdpcmDecoder*>(Stream.Decoder);
    SWORD* Dest = reinterpret_cast<SWORD*>(Stream.Dest);
    // The decoder counts 16-bit samples, so a chunk of 4096 bytes has 2048. The count is doubled
    // again where EndStream expects bytes.
    const INT Samples = Bytes / 2;
    for (INT Done = 0; Done < Samples;)
    {
        Done += Decoder->Decode(Dest + Done, Samples - Done);
        if (Done == Samples)
            break;
        // The chunk isn't full although the decoder stopped, so a looping sound is set up again
        // from its first byte and continues within the same chunk.
        if (Stream.Type == FILESTREAM_AdpcmLooping)
            Decoder->Init(static_cast<BYTE*>(Stream.Handle), Decoder->SourceBytes, Stream.SampleCount);
        // Comes after the restart, so it ends a sound that doesn't loop as well as a looping one
        // that has nothing to play. The latter would otherwise keep this loop running forever.
        if (!Decoder->Remaining)
        {
            EndStream(Stream, Done * 2, Bytes);
            break;
        }
    }
    return 1;
}

UBOOL FFileStream::Read(INT Index, INT Bytes)
{
    FStream& Stream = Streams[Index];
    // A closed stream has no handle, and a stream without a buffer has nowhere to write. Nothing
    // is changed in these cases.
    if (!Stream.Handle || !Stream.Dest || Bytes < 0)
        return 0;
    switch (Stream.Type)
    {
    case FILESTREAM_Raw: return ReadRaw(Stream, Bytes);
    case FILESTREAM_Vorbis:
    case FILESTREAM_VorbisLooping: return ReadVorbis(Stream, Bytes);
    case FILESTREAM_Adpcm:
    case FILESTREAM_AdpcmLooping: return ReadAdpcm(Stream, Bytes);
    default: return 0;
    }
}
