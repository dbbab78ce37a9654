#pragma once
// A sound that is playing.

#include "KvSoundStream.h"

// A value on its way to another
class FRamp
{
public:
    explicit FRamp(FLOAT InValue) : Value(InValue), Target(InValue) {}

    void MoveTo(FLOAT InTarget, FLOAT Seconds);
    void Advance(FLOAT DeltaSeconds);
    FLOAT Get() const { return Value; }

private:
    FLOAT Value, Target;
    FLOAT Speed = 0; // a second
};

enum EVoiceKind
{
    VOICE_Sound,
    VOICE_Ambient, // an actor's AmbientSound
    VOICE_Music
};

// A sound, its place and how it begins
struct FVoiceParms
{
    EVoiceKind Kind = VOICE_Sound;
    AActor* Actor = nullptr; // carries the sound with it; null for one that stays where it is
    INT Slot = 0;            // the sound's Id, without its lowest bit
    USound* Sound = nullptr; // null for music
    FVector Location{0, 0, 0};
    UBOOL IsAtListener = 0;
    FLOAT Volume = 1, Radius = 1, Pitch = 1;
};

// Owns a source of the OpenAL library and what feeds it.
class FVoice : public FVoiceParms
{
public:
    explicit FVoice(const FVoiceParms& Parms);
    ~FVoice();
    FVoice(const FVoice&) = delete;
    FVoice& operator=(const FVoice&) = delete;

    // Each returns 0 if it can't be played. Nothing is heard before the first Update.
    UBOOL Open(ALuint EchoSlot);
    UBOOL OpenSong(const TCHAR* Filename, UMusic* Music = nullptr); // a file, or the song of a package

    void FadeIn(FLOAT Seconds);
    void FadeOut(FLOAT Seconds); // and ends then
    UBOOL IsEnding() const { return Ending; }
    UBOOL Modify(INT What, FLOAT Value, FLOAT Seconds);        // see UAudioSubsystem::ModifySound
    void SetSurroundings(UBOOL IsAudible, FLOAT InZoneFactor); // what walls and zones take away

    void Update(FLOAT DeltaSeconds, FLOAT MasterVolume);
    void Feed(); // a stream that may have run dry
    UBOOL IsOver() const;

    KV_OPERATOR_NEW

private:
    void SetUpPlace();

    ALuint Source = 0;
    FSoundStream Stream;
    FRamp VolumeRamp, RadiusRamp, PitchRamp;
    FRamp Muffling{1}, Fade{1};
    FLOAT ZoneFactor = 1;
    UBOOL IsStarted = 0, Ending = 0;
};

// Frees the buffer that the library has of a sound. No voice may play it.
void FreeBuffer(USound* Sound);

// (X, Y, Z) of the world is (Y, Z, -X) there: else left and right are swapped.
struct FOpenALVector
{
    ALfloat Values[3];
    explicit FOpenALVector(const FVector& V) : Values{V.Y, V.Z, -V.X} {}
};
