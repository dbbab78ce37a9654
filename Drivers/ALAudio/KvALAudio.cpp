#include "KvALAudio.h"

#include <AL/alc.h>
#include <fcntl.h>
#include <unistd.h>

#include "Package/KvPackageVersions.h"

TCHAR GPackage[64] = TEXT("ALAudio");

KV_IMPLEMENT_CLASS(UALAudioSubsystem)

// ---- Setup, commands and shutdown --------------------------------------------------------------------------

void UALAudioSubsystem::StaticConstructor()
{
    KV_SETTING(UBoolProperty, UseEAX, TEXT("Audio"));
    KV_SETTING(UFloatProperty, SoundVolume, TEXT("Audio"));
    KV_SETTING(UFloatProperty, MusicVolume, TEXT("Audio"));
    SoundVolume = MusicVolume = 1;
}

// Opens the sound device. Silences the sound libraries, which would print long messages to the terminal if
// there is no sound card.
static ALCdevice* OpenDevice()
{
    const INT Terminal = dup(STDERR_FILENO), Nowhere = open("/dev/null", O_WRONLY | O_CLOEXEC);
    dup2(Nowhere, STDERR_FILENO);
    ALCdevice* Device = alcOpenDevice(nullptr);
    dup2(Terminal, STDERR_FILENO);
    close(Terminal);
    close(Nowhere);
    return Device;
}

UBOOL UALAudioSubsystem::Init()
{
    guard(UALAudioSubsystem::Init);
    Device = OpenDevice();
    Context = Device ? alcCreateContext(Device, nullptr) : nullptr;
    if (!Context || !alcMakeContextCurrent(Context))
    {
        Close();
        return 0;
    }
    GLog->Logf(NAME_Init, TEXT("Sound: %s"), *appFromUtf8(alcGetString(Device, ALC_DEVICE_SPECIFIER)));
    alDistanceModel(AL_LINEAR_DISTANCE_CLAMPED);
    if (UseEAX)
        Echo.Init(Device);
    LastUpdate = appSeconds();
    USound::Audio = this;
    return 1;
    unguard;
}

void UALAudioSubsystem::Close()
{
    alcMakeContextCurrent(nullptr);
    if (Context)
        alcDestroyContext(std::exchange(Context, nullptr));
    if (Device)
        alcCloseDevice(std::exchange(Device, nullptr));
}

// Closes the audio device. Clears USound::Audio, because some sounds are destroyed after the device at exit.
void UALAudioSubsystem::Destroy()
{
    guard(UALAudioSubsystem::Destroy);
    if (Device)
    {
        EndVoices([](const FVoice*) { return 1; });
        for (FObjectCursor It(USound::StaticClass()); It; ++It)
            FreeBuffer(static_cast<USound*>(*It));
        Echo.Exit();
        Close();
        USound::Audio = nullptr;
    }
    UAudioSubsystem::Destroy();
    unguard;
}

UBOOL UALAudioSubsystem::Exec(const TCHAR* Cmd, FOutputDevice& Ar)
{
    guard(UALAudioSubsystem::Exec);
    if (!ParseCommand(&Cmd, TEXT("RestartSounds")))
        return 0;
    for (FVoice* Voice : Voices)
        Voice->Feed();
    return 1;
    unguard;
}

// Sets the viewport whose player hears the sounds. The engine also calls this function before it destroys a
// level. So afterwards, no sound may refer to the level's actors: ambient sounds end, and others go on at
// their last place.
void UALAudioSubsystem::SetViewport(UViewport* InViewport)
{
    guard(UALAudioSubsystem::SetViewport);
    if (InViewport != Viewport)
        EndSounds();
    EndVoices([](const FVoice* Voice) { return Voice->Kind == VOICE_Ambient; });
    for (FVoice* Voice : Voices)
        if (Voice->Actor)
            Voice->LeaveActor();
    Viewport = InViewport;
    unguard;
}

void UALAudioSubsystem::CleanUp()
{
    guard(UALAudioSubsystem::CleanUp);
    EndSounds();
    Echo.SetZone(nullptr);
    unguard;
}

// ---- Playback voices ---------------------------------------------------------------------------------------

void UALAudioSubsystem::EndSounds()
{
    EndVoices([](const FVoice* Voice) { return Voice->Kind != VOICE_Music; });
}

// Finds the voice that plays in one of an actor's sound slots. Also compares the actor, because the number of
// a slot isn't unique: an actor's slots from 8 on have the same numbers as the first slots of the next actor.
FVoice* UALAudioSubsystem::FindVoice(EVoiceKind Kind, const AActor* Actor, INT Slot)
{
    for (FVoice* Voice : Voices)
        if (Voice->Kind == Kind && Voice->Actor == Actor && Voice->Slot == Slot && !Voice->IsEnding())
            return Voice;
    return nullptr;
}

// Starts a sound. Returns null if the sound can't be played.
FVoice* UALAudioSubsystem::AddVoice(const FVoiceParms& Parms)
{
    FVoice* Voice = new FVoice(Parms);
    if (Voice->Open(Echo.GetSlot()))
        return Voices(Voices.AddItem(Voice));
    delete Voice;
    return nullptr;
}

// ---- Sound effects -----------------------------------------------------------------------------------------

// flag in a sound's Id: ignores the new sound while the slot's previous one still plays
static constexpr INT KeepPlaying = 1;

// Returns whether a sound with the flag SOUND_Own comes from an actor away from the listener. For example, the player
// owns a bomb that he has thrown, and a cut scene shows him from afar. Hidden items are in his inventory, and always
// near. If the player doesn't own the actor, script has set the flag, for example for a voice on the radio.
static UBOOL IsAway(const AActor* Actor, const AActor* Player, const FVector& ListenerLocation)
{
    static constexpr FLOAT Near = 250; // the view from behind is 160 units away from the player's eyes
    return Actor && !Actor->bHidden && Actor->IsOwnedBy(Player) &&
           (Actor->Location - ListenerLocation).SizeSquared() > Near * Near;
}

void UALAudioSubsystem::PlaySound(AActor* Actor, INT Id, USound* Sound, FVector Location, FLOAT Volume,
                                  FLOAT Radius, FLOAT Pitch, INT Flags, INT Unused1, INT Unused2)
{
    guard(UALAudioSubsystem::PlaySound);
    const INT Slot = Id & ~KeepPlaying;
    const FVoice* Playing = FindVoice(VOICE_Sound, Actor, Slot);
    if (!Sound || !Viewport || (Playing && !Playing->IsOver() && (Id & KeepPlaying)))
        return;
    EndVoices([&](const FVoice* Voice) { return Voice == Playing; });
    const UBOOL IsAtListener = (Flags & SOUND_Own) && !IsAway(Actor, Viewport->Actor, ListenerLocation);
    AddVoice({VOICE_Sound, Actor, Slot, Sound, Location, IsAtListener, Volume, Radius, Pitch});
    unguard;
}

void UALAudioSubsystem::StopSound(AActor* Actor, INT Id, FLOAT FadeTime, INT Unused)
{
    guard(UALAudioSubsystem::StopSound);
    if (FVoice* Voice = FindVoice(VOICE_Sound, Actor, Id & ~KeepPlaying))
        Voice->FadeOut(FadeTime);
    unguard;
}

UBOOL UALAudioSubsystem::ModifySound(AActor* Actor, INT Id, FLOAT Seconds, INT What, FLOAT Value)
{
    guard(UALAudioSubsystem::ModifySound);
    FVoice* Voice = FindVoice(VOICE_Sound, Actor, Id & ~KeepPlaying);
    return Voice && Voice->Modify(What, Value, Seconds);
    unguard;
}

void UALAudioSubsystem::ForgetSound(USound* Sound, INT Instance)
{
    guard(UALAudioSubsystem::ForgetSound);
    EndVoices([&](const FVoice* Voice)
              { return Voice->Sound == Sound && (Instance == INDEX_NONE || Voice->Slot == Instance); });
    if (Instance == INDEX_NONE)
        FreeBuffer(Sound);
    unguard;
}

// Ends an actor's ambient sound. Its other sounds go on at its last place. For example, a projectile plays
// the sound of its impact, and is destroyed at the same moment.
void UALAudioSubsystem::ActorDestroyed(AActor* Actor)
{
    guard(UALAudioSubsystem::ActorDestroyed);
    if (!Actor)
        return;
    EndVoices([&](const FVoice* Voice) { return Voice->Actor == Actor && Voice->Kind == VOICE_Ambient; });
    for (FVoice* Voice : Voices)
        if (Voice->Actor == Actor)
            Voice->LeaveActor();
    unguard;
}

// ---- Music -------------------------------------------------------------------------------------------------

// Returns whether a song's name contains no path. Even the script of a remote server can choose the name, and
// it must not reach files outside of the music folder.
static UBOOL IsPlainName(const FString& Song)
{
    for (const TCHAR* Separator : {TEXT("\\"), TEXT("/"), TEXT(":")})
        if (Song.InStr(Separator) != INDEX_NONE)
            return 0;
    return Song.Len() > 0;
}

// Returns whether there is a package with this name. The file of a package that was downloaded from a server
// isn't found by name, but the package is open during the visit.
static UBOOL HasPackage(const FString& Name)
{
    TCHAR File[256];
    const UPackage* Package = FindObject<UPackage>(nullptr, *Name);
    return (Package && FindLoader(Package)) || appFindPackageFile(*Name, nullptr, File);
}

// Opens a song: a file in the music folder, or else the song in a package of that name.
static UBOOL OpenSong(FVoice& Voice, const FString& Song)
{
    if (Voice.OpenSong(*FString::Printf(TEXT("..\\Music\\%s.ogg"), *Song)))
        return 1;
    const FString Path = Song + TEXT(".") + Song;
    UMusic* Music = FindObject<UMusic>(nullptr, *Path);
    if (!Music && HasPackage(Song))
        Music = static_cast<UMusic*>(
            UObject::StaticLoadObject(UMusic::StaticClass(), nullptr, *Path, nullptr, LOAD_NoWarnDevice));
    return Music && Voice.OpenSong(nullptr, Music);
}

INT UALAudioSubsystem::PlayMusic(FString Song, FLOAT FadeTime)
{
    guard(UALAudioSubsystem::PlayMusic);
    // A song that still fades out goes on, instead of being heard twice. Script stops and starts the level's song
    // when a saved game is loaded and when a dead player returns.
    for (FVoice* Voice : Voices)
        if (Voice->Kind == VOICE_Music && Voice->Song == Song && Voice->IsEnding() && !Voice->IsOver())
        {
            Voice->Resume(FadeTime);
            return Voice->Slot = ++LastSong;
        }
    FVoiceParms Parms;
    Parms.Kind = VOICE_Music;
    Parms.Slot = LastSong + 1;
    Parms.IsAtListener = 1;
    Parms.Song = Song;
    FVoice* Voice = new FVoice(Parms);
    if (!IsPlainName(Song) || !OpenSong(*Voice, Song))
    {
        GLog->Logf(NAME_Warning, TEXT("The song %s can't be played"), *Song);
        delete Voice;
        return 0;
    }
    Voice->FadeIn(FadeTime);
    Voices.AddItem(Voice);
    return ++LastSong;
    unguard;
}

void UALAudioSubsystem::StopMusic(INT Handle, FLOAT FadeTime)
{
    guard(UALAudioSubsystem::StopMusic);
    if (FVoice* Voice = FindVoice(VOICE_Music, nullptr, Handle))
        Voice->FadeOut(FadeTime);
    unguard;
}

void UALAudioSubsystem::StopAllMusic(FLOAT FadeTime)
{
    guard(UALAudioSubsystem::StopAllMusic);
    for (FVoice* Voice : Voices)
        if (Voice->Kind == VOICE_Music && !Voice->IsEnding())
            Voice->FadeOut(FadeTime);
    unguard;
}
