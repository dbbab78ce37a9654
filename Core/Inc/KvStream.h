#pragma once
// Streaming: music and long sounds are read, and decoded to 16-bit samples, piece by piece on a thread.

#include <atomic>
#include "KvLazyArray.h"

struct OggVorbis_File;

enum EFileStreamType : INT
{
    FILESTREAM_Raw,
    FILESTREAM_Vorbis,
    FILESTREAM_VorbisLooping,
    FILESTREAM_Adpcm, // from memory, where Vorbis can lie, too
    FILESTREAM_AdpcmLooping
};

struct FStream
{
    BYTE* Dest;    // where the next chunk goes; moves on for a raw file only
    void* Handle;  // the open file, or the stream's own copy of the data
    void* Decoder; // an OggVorbis_File or FAdpcmDecoder; owned
    INT Section;
    INT ChunkSize;
    INT ChunksRequested; // by the user, not yet read by the thread
    INT ChunksAvailable; // by the thread, not yet used by the user
    std::atomic<INT> Busy;
    UBOOL Used;
    UBOOL EndOfStream;
    INT SampleCount; // of a pass over the data; -1 for files
    EFileStreamType Type;
};

// The streaming service. One thread reads, another uses the streams; each stream's Busy flag says whose turn
// it is. The functions take it themselves, but for Create, Destroy(Index) and Read: those expect the caller
// to hold it.
class CORE_API FFileStream
{
public:
    // The service
    static FFileStream* Init(INT MaxStreams);
    static void StartThread();
    static void Destroy();

    // Streams. An index of -1 means that there is none. A Vorbis file's decoder comes from the engine's
    // allocator and belongs to the stream once that exists.
    INT CreateStream(const TCHAR* Filename, INT ChunkSize, INT InitialChunks, void* Buffer,
                     EFileStreamType Type, OggVorbis_File* VorbisFile);
    INT CreateStream(TLazyArray<BYTE>* Array, INT SampleCount, INT ChunkSize, INT InitialChunks, void* Buffer,
                     EFileStreamType Type, void* VorbisFile = nullptr);
    void DestroyStream(INT Index, UBOOL ReadPending);
    UBOOL IsStreamAlive(INT Index); // until its end has been read

    // Chunks
    void RequestChunks(INT Index, INT Count, void* Buffer);
    INT ChunksRemaining(INT Index);
    void DecrementChunkCount(INT Index, INT Count);

    // Steps
    void Enter(INT Index);
    void Leave(INT Index);
    UBOOL Create(INT Index, const TCHAR* Filename);
    UBOOL Create(INT Index, TLazyArray<BYTE>* Array, INT SampleCount);
    UBOOL Destroy(INT Index);
    UBOOL Read(INT Index, INT Bytes);

    static FFileStream* Instance;
    static FStream* Streams;
    static INT MaxStreams;
    static std::atomic<INT> Destroyed; // the thread: 0 running, 1 asked to stop, 2 stopped

    KV_OPERATOR_NEW

private:
    template<class... T>
    INT OpenStream(INT ChunkSize, INT InitialChunks, void* Buffer, EFileStreamType Type, void* Decoder,
                   T... Source);
    static void ThreadProc();
};

// Where the ADPCM decoders' memory comes from
CORE_API void appSetAdpcmAlloc(void* (*Alloc)(size_t));
CORE_API void appSetAdpcmFree(void (*Free)(void*));
