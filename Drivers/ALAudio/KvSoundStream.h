#pragma once
// Sound that comes piece by piece from the streaming service.

#include <AL/al.h>

#include "Engine.h"

// Feeds a source. The service decodes one chunk at a time; from there it goes to the source's queue.
class FSoundStream
{
public:
    FSoundStream() = default;
    FSoundStream(const FSoundStream&) = delete;
    FSoundStream& operator=(const FSoundStream&) = delete;

    // Each returns 0 if it can't be played, or no stream is left.
    UBOOL OpenSong(const TCHAR* Filename, UMusic* Music = nullptr); // a file, or the song of a package
    UBOOL OpenSound(USound* Sound, UBOOL IsLooping);

    INT GetIndex() const { return Stream; } // in the streaming service; INDEX_NONE while closed
    void Feed(ALuint Source);               // and starts it again if it ran dry
    UBOOL HasMore() const { return BytesLeft > 0; }
    void Close(ALuint Source);

private:
    UBOOL Start(INT InStream, INT Channels, INT Rate, INT SampleCount);
    void QueueChunk(ALuint Source);
    static void FreeChunks(ALuint Source);

    INT Stream = INDEX_NONE;
    TArray<BYTE> Chunk;
    UBOOL IsRequested = 0; // whether the chunk is being decoded
    INT BytesLeft = 0;     // until the sound's end; looped ones have none
    UBOOL IsLooped = 0;
    ALenum Format = 0;
    ALsizei Rate = 0;
    INT MaxQueued = 0;
};
