#include "KvSoundStream.h"

#include <vorbis/vorbisfile.h>

#include "Platform/KvStream.h"

static constexpr INT ChunkBytes = 0x20000;
static constexpr INT SecondsQueued = 4; // seconds of sound in the queue; must last while a map loads

static INT GetValue(ALuint Source, ALenum Name)
{
    ALint Value = 0;
    alGetSourcei(Source, Name, &Value);
    return Value;
}

// ---- Opening and closing streams ---------------------------------------------------------------------------

// Stores the index, format and length of a stream that the streaming service has opened. The service has
// already decoded its first chunk. SampleCount is INDEX_NONE for a looping sound.
UBOOL FSoundStream::Start(INT InStream, INT Channels, INT InRate, INT SampleCount)
{
    Stream = InStream;
    if (Stream == INDEX_NONE || InRate <= 0 || Channels < 1 || Channels > 2)
        return 0;
    Format = Channels == 1 ? AL_FORMAT_MONO16 : AL_FORMAT_STEREO16;
    Rate = InRate;
    MaxQueued = SecondsQueued * Rate * Channels * 2 / ChunkBytes + 2;
    IsLooped = SampleCount == INDEX_NONE;
    BytesLeft = IsLooped ? ChunkBytes : SampleCount * 2;
    return 1;
}

UBOOL FSoundStream::OpenSong(const TCHAR* Filename, UMusic* Music)
{
    guard(FSoundStream::OpenSong);
    Chunk.Add(ChunkBytes);
    auto* Decoder = static_cast<OggVorbis_File*>(appMalloc(sizeof(OggVorbis_File), TEXT("Song")));
    const INT Index = Music ? GFileStream->CreateStream(&Music->Data, -1, ChunkBytes, 1, Chunk.GetData(),
                                                        FILESTREAM_VorbisLooping, Decoder)
                            : GFileStream->CreateStream(Filename, ChunkBytes, 1, Chunk.GetData(),
                                                        FILESTREAM_VorbisLooping, Decoder);
    if (Index == INDEX_NONE)
    {
        appFree(Decoder);
        return 0;
    }
    const vorbis_info* Info = ov_info(Decoder, -1);
    return Start(Index, Info->channels, INT(Info->rate), INDEX_NONE);
    unguard;
}

// Opens the stream of a sound. Compressed sounds always have one channel, in blocks of 15 bytes with 28
// samples.
UBOOL FSoundStream::OpenSound(USound* Sound, UBOOL IsLooping)
{
    guard(FSoundStream::OpenSound);
    Sound->Data.Load();
    const INT SampleCount = Clamp(Sound->NumSamples, 0, Sound->Data.Num() / 15 * 28);
    if (!SampleCount)
        return 0;
    Chunk.Add(ChunkBytes);
    const INT Index = GFileStream->CreateStream(&Sound->Data, SampleCount, ChunkBytes, 1, Chunk.GetData(),
                                                IsLooping ? FILESTREAM_AdpcmLooping : FILESTREAM_Adpcm);
    return Start(Index, 1, Sound->SampleRate, IsLooping ? INDEX_NONE : SampleCount);
    unguard;
}

// Stops streaming, and frees the queued chunks. Source must have been stopped before.
void FSoundStream::Close(ALuint Source)
{
    FreeChunks(Source);
    if (Stream != INDEX_NONE && FFileStream::Instance)
        GFileStream->DestroyStream(Stream, 0);
    Stream = INDEX_NONE;
}

// ---- Queue of sound chunks ---------------------------------------------------------------------------------

void FSoundStream::QueueChunk(ALuint Source)
{
    const INT Count = Min(ChunkBytes, BytesLeft);
    ALuint Buffer = 0;
    alGenBuffers(1, &Buffer);
    alBufferData(Buffer, Format, Chunk.GetData(), Count, Rate);
    alSourceQueueBuffers(Source, 1, &Buffer);
    if (!IsLooped)
        BytesLeft -= Count;
}

void FSoundStream::FreeChunks(ALuint Source)
{
    for (INT Played = GetValue(Source, AL_BUFFERS_PROCESSED); Played > 0; Played--)
    {
        ALuint Buffer = 0;
        alSourceUnqueueBuffers(Source, 1, &Buffer);
        alDeleteBuffers(1, &Buffer);
    }
}

void FSoundStream::Feed(ALuint Source)
{
    guard(FSoundStream::Feed);
    FreeChunks(Source);
    const UBOOL IsReady = !IsRequested || GFileStream->ChunksRemaining(Stream) > 0;
    if (IsReady && HasMore() && GetValue(Source, AL_BUFFERS_QUEUED) < MaxQueued)
    {
        QueueChunk(Source);
        if (IsRequested)
            GFileStream->DecrementChunkCount(Stream, 1);
        IsRequested = HasMore();
        if (IsRequested)
            GFileStream->RequestChunks(Stream, 1, Chunk.GetData());
    }
    if (GetValue(Source, AL_SOURCE_STATE) != AL_PLAYING && GetValue(Source, AL_BUFFERS_QUEUED) > 0)
        alSourcePlay(Source);
    unguard;
}
