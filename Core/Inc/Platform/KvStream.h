#pragma once
// Streaming: a thread reads music and long sounds piece by piece, and decodes them to 16-bit samples.

#include <atomic>
#include "Base/KvLazyArray.h"

struct OggVorbis_File;

enum EFileStreamType : INT
{
    FILESTREAM_Raw,
    FILESTREAM_Vorbis,
    FILESTREAM_VorbisLooping,
    // Sound that is compressed in ADPCM format. CreateStream accepts it only as an array in memory, not as a
    // file.
    FILESTREAM_Adpcm,
    FILESTREAM_AdpcmLooping
};

struct FStream
{
    // Where the streaming thread writes the next chunk. If Type is FILESTREAM_Raw, this moves behind each
    // chunk that was read. For the other types it stays the same, so the caller must request one chunk at a
    // time, and pass the buffer with each request.
    BYTE* Dest;
    void* Handle;  // the open file, or the stream's own copy of the data
    void* Decoder; // an OggVorbis_File or FAdpcmDecoder, which the stream owns
    INT Section;
    INT ChunkSize;
    INT ChunksRequested; // number of chunks that the thread must still read
    INT ChunksAvailable; // number of chunks that were read, but not yet fetched by the caller
    std::atomic<INT> Busy;
    UBOOL Used;
    UBOOL EndOfStream;
    INT SampleCount; // number of samples that the ADPCM data contains; -1 for other types
    EFileStreamType Type;
};

// The streaming service. A thread of its own reads the data of all streams, while the main thread requests
// the data and fetches it. The array Streams has a slot for each stream. The slot's Busy flag is a lock: a
// thread must hold it while it uses the slot.
//
// Most functions lock the slot themselves. Only Create, Destroy(Index) and Read don't. Their caller must
// first lock the slot with Enter, and unlock it afterwards with Leave.
class CORE_API FFileStream
{
public:
    // Start and stop the streaming service
    static FFileStream* Init(INT MaxStreams);
    static void StartThread();
    static void Destroy();

    // Create and destroy streams. CreateStream returns the index of the new stream, or -1 on failure. On
    // success, the stream takes ownership of the Vorbis decoder, and later frees it with appFree. So the
    // caller must allocate the decoder with appMalloc.
    INT CreateStream(const TCHAR* Filename, INT ChunkSize, INT InitialChunks, void* Buffer,
                     EFileStreamType Type, OggVorbis_File* VorbisFile);
    INT CreateStream(TLazyArray<BYTE>* Array, INT SampleCount, INT ChunkSize, INT InitialChunks, void* Buffer,
                     EFileStreamType Type, void* VorbisFile = nullptr);
    void DestroyStream(INT Index, UBOOL ReadPending);
    UBOOL IsStreamAlive(INT Index); // returns false once all data of the stream was read

    // Request chunks of a stream's data, and count the chunks that were read
    void RequestChunks(INT Index, INT Count, void* Buffer);
    INT ChunksRemaining(INT Index);
    void DecrementChunkCount(INT Index, INT Count);

    // Functions that lock, open, close and read a stream, for the functions above
    void Enter(INT Index);
    void Leave(INT Index);
    UBOOL Create(INT Index, const TCHAR* Filename);
    UBOOL Create(INT Index, TLazyArray<BYTE>* Array, INT SampleCount);
    UBOOL Destroy(INT Index);
    UBOOL Read(INT Index, INT Bytes);

    static FFileStream* Instance;
    static FStream* Streams;
    static INT MaxStreams;
    static std::atomic<INT> Destroyed; // state of the streaming thread: 0 running, 1 asked to stop, 2 stopped

    KV_OPERATOR_NEW

private:
    template<class... T>
    INT OpenStream(INT ChunkSize, INT InitialChunks, void* Buffer, EFileStreamType Type, void* Decoder,
                   T... Source);
    static void ThreadProc();
};

// Sets the allocator for ADPCM decoders.
CORE_API void appSetAdpcmAlloc(void* (*Alloc)(size_t));
CORE_API void appSetAdpcmFree(void (*Free)(void*));
