// Native functions, called by script, for sounds and music. The actor that makes a sound determines who hears
// it and sends each listener an event; the listener's own machine plays the sound.

#include "Script/KvNativeFunction.h"
#include "Engine.h"
#include "Net/KvNetDriver.h"
#include "Sound/KvSoundPath.h"

static UAudioSubsystem* GetAudio(const AActor* Actor)
{
    return Actor->XLevel && Actor->XLevel->Engine ? Actor->XLevel->Engine->Audio : nullptr;
}

// Returns the audio device's id for an actor's sound. The lowest bit means: don't interrupt a sound in the
// same slot.
static INT GetSoundId(const AActor* Actor, BYTE Slot, UBOOL KeepsOldSound = 0)
{
    return Actor->GetIndex() * 16 + Slot * 2 + (KeepsOldSound != 0);
}

// ---- Finding and notifying listeners -----------------------------------------------------------------------

// The parameters of a sound that script plays
struct FSoundCall
{
    AActor* Maker;
    USound* Sound;
    BYTE Slot;
    FLOAT Volume;
    UBOOL KeepsOldSound;
    FLOAT Radius, Pitch;
    UBOOL IsOwnSound, HasExtraFlag;

    FSoundCall(AActor* InMaker, USound* InSound, std::optional<BYTE> InSlot, std::optional<FLOAT> InVolume,
               std::optional<UBOOL> InNoReplace, std::optional<FLOAT> InRadius, std::optional<FLOAT> InPitch,
               std::optional<UBOOL> InOwnSound, std::optional<UBOOL> InExtraFlag)
        : Maker(InMaker)
        , Sound(InSound)
        , Slot(InSlot.value_or(1))
        , Volume(InVolume.value_or(InMaker->DefaultSoundVolume))
        , KeepsOldSound(InNoReplace.value_or(0))
        , Radius(InRadius.value_or(InMaker->DefaultSoundRadius))
        , Pitch(InPitch.value_or(InMaker->DefaultSoundPitch / 64))
        , IsOwnSound(InOwnSound.value_or(0))
        , HasExtraFlag(InExtraFlag.value_or(0))
    {
    }

    void RecordDemo() const
    {
        if (Maker->XLevel->IsRecordingDemo())
            Maker->eventDemoPlaySound(Sound, Slot, Volume, KeepsOldSound, Radius, Pitch, IsOwnSound,
                                      HasExtraFlag);
    }
    void NotifyHearer(APawn* Hearer) const
    {
        const FLOAT Reach = Radius ? Radius : 1600;
        Maker->CheckHearSound(Hearer, GetSoundId(Maker, Slot, KeepsOldSound), Sound,
                              FVector(Volume * 100, Reach, Pitch * 100), Reach * Reach, IsOwnSound,
                              HasExtraFlag);
    }
    // Notifies the local players of the sound
    void NotifyViewports() const
    {
        const UEngine* Engine = Maker->XLevel->Engine;
        if (Engine && Engine->Client)
            for (INT i = 0; i < Engine->Client->Viewports.Num(); i++)
                if (APlayerPawn* Player = Engine->Client->Viewports(i)->Actor;
                    Player && Player->XLevel == Maker->XLevel)
                    NotifyHearer(Player);
    }
    void NotifyPlayers(const AActor* Excluded) const
    {
        for (APawn *Pawn = Maker->Level->FirstPawn, *Next; Pawn; Pawn = Next)
        {
            // Reads the pointer to the next pawn before NotifyHearer sends an event to this one. The event
            // can remove this pawn from the list, and the pointer would be lost.
            Next = Pawn->PawnNext;
            if (Pawn->bIsPlayer && Pawn != Excluded)
                NotifyHearer(Pawn);
        }
    }
};

// Returns whether the script function that plays the sound is declared with the word "simulated". Not only
// the server runs such a function, but also each client. So each machine plays the sound for its own players,
// and the server doesn't send it to the clients.
static UBOOL IsSimulated(const FFrame& Stack)
{
    const UFunction* Function = Cast<UFunction>(Stack.Node);
    return Function && (Function->FunctionFlags & FUNC_Simulated);
}

// Returns the player who controls or owns the actor from another machine, or null if there is none.
// PlayOwnedSound doesn't send the actor's sounds to this player, because his own machine has already played
// them.
static const AActor* GetRemotePlayer(const AActor* Actor)
{
    for (const AActor* Candidate : {Actor, static_cast<const AActor*>(Actor->Owner)})
        if (const APlayerPawn* Player = Cast<APlayerPawn>(Candidate);
            Player && Player->Player && !Player->Player->IsA(UViewport::StaticClass()))
            return Player;
    return nullptr;
}

// Sends the hearer an event if the sound reaches him. Walls make it quieter. This is decided when the sound
// starts. For ambient sounds, the audio device decides it while they play.
void AActor::CheckHearSound(APawn* Hearer, INT Id, USound* Sound, FVector Parameters, FLOAT RadiusSquared,
                            UBOOL bOwnSound, UBOOL bExtraFlag)
{
    guard(AActor::CheckHearSound);
    static constexpr FLOAT Heard = 1 / 1.3f, BehindWalls = 0.6f; // factors of the squared radius
    static constexpr FLOAT VolumeBehindWalls = 0.35f;
    const APlayerPawn* Player = Cast<APlayerPawn>(Hearer);
    const FVector ListenerLocation = (Player && Player->ViewTarget ? Player->ViewTarget : Hearer)->Location;
    const FLOAT Distance2 = (ListenerLocation - Location).SizeSquared();
    FLOAT Limit2 = RadiusSquared * Heard;
    if (Distance2 >= Limit2)
        return;
    if (!HasSoundPath(this, ListenerLocation, OCCLUDE_World))
    {
        Parameters.X *= VolumeBehindWalls;
        if (Hearer != Instigator)
            Limit2 *= BehindWalls;
        if (Distance2 > Limit2)
            return;
    }
    Hearer->eventClientHearSound(this, Id, Sound, Location, Parameters, bOwnSound, bExtraFlag);
    unguard;
}

// ---- Playing and controlling sounds ------------------------------------------------------------------------

#define SOUND_PARMS                                                                                          \
    USound *Sound, std::optional<BYTE> Slot, std::optional<FLOAT> Volume, std::optional<UBOOL> bNoReplace,   \
        std::optional<FLOAT> Radius, std::optional<FLOAT> Pitch, std::optional<UBOOL> bOwnSound,             \
        std::optional<UBOOL> bExtraFlag
#define SOUND_CALL FSoundCall(this, Sound, Slot, Volume, bNoReplace, Radius, Pitch, bOwnSound, bExtraFlag)

KV_FUNCTION(void, AActor, PlaySound, (FFrame & Stack, SOUND_PARMS))
{
    if (!Sound)
        return;
    const FSoundCall Call = SOUND_CALL;
    if (Level->NetMode != NET_Client)
        Call.RecordDemo();
    if (Level->NetMode == NET_Client || IsSimulated(Stack))
        Call.NotifyViewports();
    else
        Call.NotifyPlayers(nullptr);
}

KV_FUNCTION(void, AActor, PlayOwnedSound, (FFrame & Stack, SOUND_PARMS))
{
    if (!Sound)
        return;
    const FSoundCall Call = SOUND_CALL;
    Call.RecordDemo();
    if (Level->NetMode == NET_Client || IsSimulated(Stack))
        Call.NotifyViewports();
    else
        Call.NotifyPlayers(Level->NetMode == NET_Alone ? nullptr : GetRemotePlayer(this));
}

// Plays a sound that was recorded in a demo. While a demo is recorded, PlaySound calls this function, and the
// engine stores the call in the demo. The function plays nothing then, because PlaySound plays the sound
// itself. When the demo is shown, the engine repeats the call, and the function plays the sound.
KV_FUNCTION(void, AActor, DemoPlaySound, (SOUND_PARMS))
{
    if (Sound && XLevel->IsPlayingDemo())
        SOUND_CALL.NotifyViewports();
}

KV_FUNCTION(void, APawn, ClientHearSound,
            (AActor * Maker, INT Id, USound* Sound, FVector SoundLocation, FVector Parameters,
             UBOOL bOwnSound, UBOOL bExtraFlag))
{
    const APlayerPawn* Player = Cast<APlayerPawn>(this);
    const UViewport* Viewport = Player ? Cast<UViewport>(Player->Player) : nullptr;
    UAudioSubsystem* Audio = GetAudio(this);
    if (!Sound || !Viewport || !Audio) // the sound can be missing on a client
        return;
    if (Maker && Maker->bDeleteMe)
        Maker = nullptr;
    const UBOOL IsOwn = bOwnSound || (Maker && Maker->IsOwnedBy(Viewport->Actor));
    const INT Flags = Sound->Flags | (IsOwn ? SOUND_Own : 0) | (bExtraFlag ? SOUND_ExtraFlag : 0);
    Audio->PlaySound(Maker, Id, Sound, SoundLocation, Parameters.X * 0.01f,
                     Parameters.Y ? Parameters.Y : GAudioDefaultRadius, Parameters.Z * 0.01f, Flags, 0, 0);
}

KV_FUNCTION(UBOOL, AActor, ModifySound, (BYTE What, FLOAT Value, FLOAT Seconds, std::optional<BYTE> Slot))
{
    UAudioSubsystem* Audio = GetAudio(this);
    return Audio && Audio->ModifySound(this, GetSoundId(this, Slot.value_or(1)), Seconds, What, Value);
}

KV_FUNCTION(void, AActor, StopSound,
            (std::optional<FLOAT> FadeTime, std::optional<BYTE> Slot, std::optional<INT> Unused))
{
    if (UAudioSubsystem* Audio = GetAudio(this))
        Audio->StopSound(this, GetSoundId(this, Slot.value_or(1)), FadeTime.value_or(0), Unused.value_or(0));
}

KV_FUNCTION(FLOAT, AActor, GetSoundDuration, (USound * Sound))
{
    return Sound ? Sound->GetDuration() : 0;
}

// ---- Music -------------------------------------------------------------------------------------------------

KV_FUNCTION(INT, AActor, PlayMusic, (FString Song, std::optional<FLOAT> FadeTime))
{
    UAudioSubsystem* Audio = GetAudio(this);
    return Audio ? Audio->PlayMusic(Song, FadeTime.value_or(0)) : 0;
}

KV_FUNCTION(void, AActor, StopMusic, (INT Handle, FLOAT FadeTime))
{
    if (UAudioSubsystem* Audio = GetAudio(this))
        Audio->StopMusic(Handle, FadeTime);
}

KV_FUNCTION(void, AActor, StopAllMusic, (FLOAT FadeTime))
{
    if (UAudioSubsystem* Audio = GetAudio(this))
        Audio->StopAllMusic(FadeTime);
}
