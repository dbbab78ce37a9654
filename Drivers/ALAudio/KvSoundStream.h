#pragma once
// Plays songs and long sounds. A background thread (FFileStream) reads and decodes them piece by piece.

#include <AL/al.h>

#include "Engine.h"

// Feeds an OpenAL source with data from the streaming service. The service decodes one chunk at a time, which
// is then appended to the source's queue.
class FSoundStream
{
public:
    FSoundStream() = default;
    FSoundStream(const FSoundStream&) = delete;
    FSoundStream& operator=(const FSoundStream&) = delete;

    // Open a song or a sound. OpenSong plays the object Music, which comes from a package. If Music is null,
    // it plays the file Filename instead. Both functions return 0 if the data can't be played, or if too many
    // streams are already open. FFileStream, which reads the data in the background, has a fixed number of
    // streams.
    UBOOL OpenSong(const TCHAR* Filename, UMusic* Music = nullptr);
    UBOOL OpenSound(USound* Sound, UBOOL IsLooping);

    INT GetIndex() const { return Stream; } // the stream's index in the streaming service, or INDEX_NONE
    void Feed(ALuint Source); // refills the OpenAL source's queue, and restarts the source if it ran empty
    UBOOL HasMore() const { return BytesLeft > 0; }
    void Close(ALuint Source);

private:
    UBOOL Start(INT InStream, INT Channels, INT Rate, INT SampleCount);
    void QueueChunk(ALuint Source);
    static void FreeChunks(ALuint Source);

    INT Stream = INDEX_NONE;
    TArray<BYTE> Chunk;
    UBOOL IsRequested = 0; // whether the streaming service is decoding a chunk
    INT BytesLeft = 0;     // bytes that must still be queued; never changes if the sound loops
    UBOOL IsLooped = 0;
    ALenum Format = 0;
    ALsizei Rate = 0;
    INT MaxQueued = 0;
};
