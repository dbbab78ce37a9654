#pragma once
// Sounds that are played through the streaming service.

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

    // OpenSong and OpenSound return 0 if the data can't be played or the streaming service has no free
    // stream.
    UBOOL OpenSong(const TCHAR* Filename, UMusic* Music = nullptr); // opens a song's file or a package's song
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
    INT BytesLeft = 0;     // bytes until the sound ends; constant if it loops
    UBOOL IsLooped = 0;
    ALenum Format = 0;
    ALsizei Rate = 0;
    INT MaxQueued = 0;
};
