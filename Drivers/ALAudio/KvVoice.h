#pragma once
// A sound that is playing.

#include "KvSoundStream.h"

// A value, such as a volume, that changes linearly to a target
class FRamp
{
public:
    explicit FRamp(FLOAT InValue) : Value(InValue), Target(InValue) {}

    void MoveTo(FLOAT InTarget, FLOAT Seconds);
    void Advance(FLOAT DeltaSeconds);
    FLOAT Get() const { return Value; }

private:
    FLOAT Value, Target;
    FLOAT Speed = 0; // amount by which Value moves towards Target per second
};

enum EVoiceKind
{
    VOICE_Sound,
    VOICE_Ambient, // the AmbientSound of an actor
    VOICE_Music
};

// A sound, its position, and its initial volume, pitch and radius
struct FVoiceParms
{
    EVoiceKind Kind = VOICE_Sound;
    AActor* Actor = nullptr; // the sound moves with this actor; null for a fixed position
    // The number of the sound slot in which the sound plays. This is PlaySound's Id without the lowest bit,
    // which is a separate flag (KeepPlaying). For music, it is the song's handle.
    INT Slot = 0;
    USound* Sound = nullptr; // the sound to play; null for music
    FVector Location{0, 0, 0};
    UBOOL IsAtListener = 0;
    FLOAT Volume = 1, Radius = 1, Pitch = 1;
    FString Song{}; // the song's name; empty for other sounds
};

// A playing sound. Owns a source of the OpenAL library, and the stream that feeds it.
class FVoice : public FVoiceParms
{
public:
    explicit FVoice(const FVoiceParms& Parms);
    ~FVoice();
    FVoice(const FVoice&) = delete;
    FVoice& operator=(const FVoice&) = delete;

    // Open prepares the sound in the member Sound. OpenSong prepares the song Music, which comes from a
    // package, or the file Filename if Music is null. Both functions return 0 if the sound can't be played.
    // It becomes audible at the first Update.
    UBOOL Open(ALuint EchoSlot);
    UBOOL OpenSong(const TCHAR* Filename, UMusic* Music = nullptr);

    void FadeIn(FLOAT Seconds);
    void FadeOut(FLOAT Seconds); // fades the sound out, then ends it
    UBOOL IsEnding() const { return Ending; }
    void Resume(FLOAT Seconds); // cancels FadeOut, and fades back to full volume
    void LeaveActor(); // the sound goes on at the actor's last place, and no longer occupies its slot
    // Changes the sound's volume (if What is 0), pitch (1) or radius (2) to Value. The change is gradual and
    // takes the time Seconds. For any other value of What, the function changes nothing and returns 0.
    UBOOL Modify(INT What, FLOAT Value, FLOAT Seconds);
    // Sets how walls and the zone affect an ambient sound. Walls muffle it if IsAudible is 0. InZoneFactor
    // scales the distance at which it can be heard.
    void SetSurroundings(UBOOL IsAudible, FLOAT InZoneFactor);

    void Update(FLOAT DeltaSeconds, FLOAT MasterVolume);
    void Feed(); // refills the queue of streamed sound data
    UBOOL IsOver() const;

    KV_OPERATOR_NEW

private:
    void SetUpSpatialization();

    ALuint Source = 0;
    FSoundStream Stream;
    FRamp VolumeRamp, RadiusRamp, PitchRamp;
    FRamp Muffling{1}, Fade{1};
    FLOAT ZoneFactor = 1;
    UBOOL IsStarted = 0, Ending = 0;
};

// Frees the OpenAL buffer of a sound. No voice may be playing the sound.
void FreeBuffer(USound* Sound);

// Converts coordinates: the world's (X, Y, Z) is (Y, Z, -X) in OpenAL.
struct FOpenALVector
{
    ALfloat Values[3];
    explicit FOpenALVector(const FVector& V) : Values{V.Y, V.Z, -V.X} {}
};
