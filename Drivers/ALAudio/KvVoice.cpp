#include "KvVoice.h"

#include <AL/alext.h>
#include <AL/efx.h>

#include "Sound/KvWave.h"

// ---- Parameter smoothing -----------------------------------------------------------------------------------

void FRamp::MoveTo(FLOAT InTarget, FLOAT Seconds)
{
    Target = InTarget;
    if (Seconds > 0)
        Speed = std::fabs(Target - Value) / Seconds;
    else
        Value = Target;
}

void FRamp::Advance(FLOAT DeltaSeconds)
{
    const FLOAT Step = Speed * DeltaSeconds;
    Value = Value < Target ? Min(Value + Step, Target) : Max(Value - Step, Target);
}

// ---- Sound buffers -----------------------------------------------------------------------------------------

// Returns the OpenAL buffer of a sound that isn't streamed, or 0 if there is nothing to play. The sound keeps
// its buffer until FreeBuffer is called.
static ALuint GetBuffer(USound* Sound)
{
    static constexpr ALenum Formats[2][2] = {{AL_FORMAT_MONO8, AL_FORMAT_MONO16},
                                             {AL_FORMAT_STEREO8, AL_FORMAT_STEREO16}};
    if (Sound->DeviceData)
        return ALuint(Sound->DeviceData);
    Sound->Data.Load();
    FWaveModInfo Info;
    if (!Info.ReadWaveInfo(Sound->Data))
        return 0;
    const INT Channels = *Info.ChannelsPtr, Bits = *Info.BitsPtr;
    if (Channels < 1 || Channels > 2 || (Bits != 8 && Bits != 16))
        return 0;
    ALuint Buffer = 0;
    alGenBuffers(1, &Buffer);
    alBufferData(Buffer, Formats[Channels - 1][Bits / 8 - 1], Info.SampleStart,
                 ALsizei(Info.SampleBytes - Info.SampleBytes % Info.SampleSize()), ALsizei(*Info.RatePtr));
    Sound->Data.Unload();
    Sound->DeviceData = INT(Buffer);
    return Buffer;
}

void FreeBuffer(USound* Sound)
{
    const ALuint Buffer = ALuint(std::exchange(Sound->DeviceData, 0));
    if (Buffer)
        alDeleteBuffers(1, &Buffer);
}

// ---- Voice setup and destruction ---------------------------------------------------------------------------

FVoice::FVoice(const FVoiceParms& Parms)
    : FVoiceParms(Parms)
    , VolumeRamp(Parms.Volume)
    , RadiusRamp(Parms.Radius)
    , PitchRamp(Parms.Pitch)
{
    alGetError();
    alGenSources(1, &Source);
    if (alGetError() != AL_NO_ERROR)
        Source = 0; // OpenAL has no free source
}

FVoice::~FVoice()
{
    if (!Source)
        return;
    alSourceStop(Source);
    if (Stream.GetIndex() != INDEX_NONE && Sound)
    {
        Sound->UnbindStream(INT(Source));
        Sound->DeleteStreamHandle(Stream.GetIndex() + 1);
    }
    Stream.Close(Source);
    alDeleteSources(1, &Source);
}

void FVoice::SetUpSpatialization()
{
    alSourcef(Source, AL_REFERENCE_DISTANCE, 0);
    if (IsAtListener)
    {
        alSourcei(Source, AL_SOURCE_RELATIVE, AL_TRUE);
        alSourcef(Source, AL_ROLLOFF_FACTOR, 0);
    }
    else
        alSourcei(Source, AL_SOURCE_SPATIALIZE_SOFT, AL_TRUE); // lets stereo sounds come from a position
}

UBOOL FVoice::Open(ALuint EchoSlot)
{
    guard(FVoice::Open);
    if (!Source)
        return 0;
    const UBOOL IsLooped = Kind == VOICE_Ambient;
    if (Sound->Flags & SOUND_Compressed)
    {
        if (!Stream.OpenSound(Sound, IsLooped))
            return 0;
        Sound->AddStreamHandle(Stream.GetIndex() + 1); // stream handles start at 1
        Sound->BindStream(INT(Source));
    }
    else
    {
        const ALuint Buffer = GetBuffer(Sound);
        if (!Buffer)
            return 0;
        alSourcei(Source, AL_BUFFER, ALint(Buffer));
        alSourcei(Source, AL_LOOPING, IsLooped);
    }
    if (EchoSlot)
        alSource3i(Source, AL_AUXILIARY_SEND_FILTER, ALint(EchoSlot), 0, AL_FILTER_NULL);
    SetUpSpatialization();
    return 1;
    unguard;
}

UBOOL FVoice::OpenSong(const TCHAR* Filename, UMusic* Music)
{
    guard(FVoice::OpenSong);
    if (!Source || !Stream.OpenSong(Filename, Music))
        return 0;
    SetUpSpatialization();
    return 1;
    unguard;
}

// ---- Fades and playback updates ----------------------------------------------------------------------------

void FVoice::FadeIn(FLOAT Seconds)
{
    Fade = FRamp(0);
    Fade.MoveTo(1, Seconds);
}

void FVoice::FadeOut(FLOAT Seconds)
{
    Ending = 1;
    Fade.MoveTo(0, Seconds);
}

void FVoice::Resume(FLOAT Seconds)
{
    Ending = 0;
    Fade.MoveTo(1, Seconds);
}

void FVoice::LeaveActor()
{
    Location = Actor->Location;
    Actor = nullptr;
    Slot = INDEX_NONE;
}

UBOOL FVoice::Modify(INT What, FLOAT Value, FLOAT Seconds)
{
    FRamp* Ramps[] = {&VolumeRamp, &PitchRamp, &RadiusRamp};
    if (What < 0 || What >= INT(std::size(Ramps)))
        return 0;
    Ramps[What]->MoveTo(Value, Seconds);
    return 1;
}

void FVoice::SetSurroundings(UBOOL IsAudible, FLOAT InZoneFactor)
{
    static constexpr FLOAT BehindWalls = 0.35f, SecondsToChange = 0.3f;
    Muffling.MoveTo(IsAudible ? 1 : BehindWalls, IsStarted ? SecondsToChange : 0);
    ZoneFactor = InZoneFactor;
}

void FVoice::Update(FLOAT DeltaSeconds, FLOAT MasterVolume)
{
    guard(FVoice::Update);
    for (FRamp* Ramp : {&VolumeRamp, &RadiusRamp, &PitchRamp, &Muffling, &Fade})
        Ramp->Advance(DeltaSeconds);
    if (Actor)
        Location = Actor->Location;
    alSourcef(Source, AL_GAIN, Max(VolumeRamp.Get() * Muffling.Get() * Fade.Get() * MasterVolume, 0.f));
    alSourcef(Source, AL_PITCH, Clamp(PitchRamp.Get(), 0.01f, 100.f));
    if (!IsAtListener)
    {
        alSourcefv(Source, AL_POSITION, FOpenALVector(Location).Values);
        alSourcef(Source, AL_MAX_DISTANCE, Max(RadiusRamp.Get() * ZoneFactor, 1.f));
    }
    if (Stream.GetIndex() != INDEX_NONE)
        Feed();
    else if (!IsStarted)
        alSourcePlay(Source);
    IsStarted = 1;
    unguard;
}

void FVoice::Feed()
{
    if (Stream.GetIndex() != INDEX_NONE)
        Stream.Feed(Source);
}

UBOOL FVoice::IsOver() const
{
    ALint State = AL_PLAYING;
    alGetSourcei(Source, AL_SOURCE_STATE, &State);
    return (Ending && Fade.Get() <= 0) || (IsStarted && State == AL_STOPPED && !Stream.HasMore());
}
