#pragma once
// Sounds that are played through the streaming service.

#include <AL/al.h>

#include "Engine.h"

// Feeds an OpenAL source. The service decodes one chunk at a time, which then goes to the source's queue.
class FSoundStream
{
public:
    FSoundStream() = default;
    FSoundStream(const FSoundStream&) = delete;
    FSoundStream& operator=(const FSoundStream&) = delete;

    // Both return 0 if the data can't be played or no stream is free.
    UBOOL OpenSong(const TCHAR* Filename, UMusic* Music = nullptr); // a file, or the song of a package
    UBOOL OpenSound(USound* Sound, UBOOL IsLooping);

    INT GetIndex() const { return Stream; } // index in the streaming service; INDEX_NONE while closed
    void Feed(ALuint Source);               // refills the queue, and restarts the source if it ran empty
    UBOOL HasMore() const { return BytesLeft > 0; }
    void Close(ALuint Source);

private:
    UBOOL Start(INT InStream, INT Channels, INT Rate, INT SampleCount);
    void QueueChunk(ALuint Source);
    static void FreeChunks(ALuint Source);

    INT Stream = INDEX_NONE;
    TArray<BYTE> Chunk;
    UBOOL IsRequested = 0; // a chunk is being decoded
    INT BytesLeft = 0;     // bytes until the end; not used for loops
    UBOOL IsLooped = 0;
    ALenum Format = 0;
    ALsizei Rate = 0;
    INT MaxQueued = 0;
};
