// Updates the playing sounds in every frame: the listener's position, ambient sounds of actors, and muffling
// by walls.

#include <AL/alc.h>

#include "KvALAudio.h"
#include "Sound/KvSoundPath.h"

// In each frame, at most this many ambient sounds are checked for walls between them and the listener.
static constexpr INT TracesPerFrame = 4;

const AActor* UALAudioSubsystem::GetListener() const
{
    const APlayerPawn* Player = Viewport ? Viewport->Actor : nullptr;
    return Player && Player->ViewTarget ? Player->ViewTarget : Player;
}

void UALAudioSubsystem::UpdateListener(const FSceneNode* Frame)
{
    ListenerLocation = Frame->Coords.Origin;
    const FOpenALVector Ahead(Frame->Coords.ZAxis), Up(-Frame->Coords.YAxis);
    ALfloat Orientation[6];
    std::copy(std::begin(Ahead.Values), std::end(Ahead.Values), Orientation);
    std::copy(std::begin(Up.Values), std::end(Up.Values), Orientation + 3);
    alListenerfv(AL_POSITION, FOpenALVector(ListenerLocation).Values);
    alListenerfv(AL_ORIENTATION, Orientation);
    const AActor* Listener = GetListener();
    Echo.SetZone(Listener ? Listener->Region.Zone : nullptr);
}

// ---- Ambient sounds ----------------------------------------------------------------------------------------

static FLOAT GetReach(const AActor* Actor)
{
    return 25.f * (Actor->SoundRadius + 1);
}

// Returns whether the listener is within the range of an actor's ambient sound, ignoring walls and zones.
static UBOOL IsNear(const AActor* Actor, const FVector& ListenerLocation)
{
    const FLOAT Reach = GetReach(Actor);
    return Actor->AmbientSound && (Actor->Location - ListenerLocation).SizeSquared() < Reach * Reach;
}

void UALAudioSubsystem::UpdateSurroundings(ULevel* Level, FVoice* Voice)
{
    const AActor* Listener = GetListener();
    const INT iZone = Voice->Actor->Region.ZoneNumber,
              iListenerZone = Listener ? Listener->Region.ZoneNumber : 0;
    // Zone 0 is solid space: the middle of a machine can be in the floor, and that of a lamp in a wall.
    Voice->SetSurroundings(HasSoundPath(Voice->Actor, ListenerLocation, Voice->Actor->SoundOcclusion),
                           iZone && iListenerZone ? Level->CalculateRadiusMultiplier(iZone, iListenerZone)
                                                  : 1);
}

// Updates an ambient sound from its actor's properties, which script can change at any time.
static void UpdateFromActor(FVoice* Voice, const AActor* Actor)
{
    Voice->Modify(0, Actor->SoundVolume / 255.f, 0);
    Voice->Modify(1, Actor->SoundPitch / 64.f, 0);
    Voice->Modify(2, GetReach(Actor), 0);
}

void UALAudioSubsystem::UpdateAmbient(ULevel* Level)
{
    guard(UALAudioSubsystem::UpdateAmbient);
    EndVoices(
        [&](const FVoice* Voice)
        {
            return Voice->Kind == VOICE_Ambient &&
                   (!IsNear(Voice->Actor, ListenerLocation) || Voice->Actor->AmbientSound != Voice->Sound);
        });
    INT TracesLeft = TracesPerFrame;
    for (AActor* Actor : Level->Actors)
    {
        if (!Actor || !Actor->AmbientSound || Actor->bDeleteMe || !IsNear(Actor, ListenerLocation))
            continue;
        FVoice* Voice = FindVoice(VOICE_Ambient, Actor, 0);
        if (!Voice && TracesLeft > 0)
        {
            Voice = AddVoice({VOICE_Ambient, Actor, 0, Actor->AmbientSound});
            if (Voice)
            {
                UpdateSurroundings(Level, Voice);
                TracesLeft--;
            }
        }
        if (Voice)
            UpdateFromActor(Voice, Actor);
    }
    for (INT i = 0; i < Voices.Num() && TracesLeft > 0; i++)
    {
        NextTraced = (NextTraced + 1) % Voices.Num();
        if (FVoice* Voice = Voices(NextTraced); Voice->Kind == VOICE_Ambient)
        {
            UpdateSurroundings(Level, Voice);
            TracesLeft--;
        }
    }
    unguard;
}

// ---- Per-frame update --------------------------------------------------------------------------------------

void UALAudioSubsystem::Update(FSceneNode* Frame)
{
    guard(UALAudioSubsystem::Update);
    if (!Viewport || Frame->Viewport != Viewport)
        return;
    const FTime Now = appSeconds();
    // Limits the time since the last update, so that a fade doesn't end at once after a long loading time.
    const FLOAT DeltaSeconds = Clamp((Now - LastUpdate).GetFloat(), 0.f, 0.25f);
    LastUpdate = Now;

    alcSuspendContext(Context); // delays the following changes, so that all take effect at the same time
    UpdateListener(Frame);
    if (Viewport->Actor && Viewport->Actor->XLevel)
        UpdateAmbient(Viewport->Actor->XLevel);
    for (FVoice* Voice : Voices)
        Voice->Update(DeltaSeconds, Voice->Kind == VOICE_Music ? MusicVolume : SoundVolume);
    alcProcessContext(Context);
    EndVoices([](const FVoice* Voice) { return Voice->IsOver(); });
    unguard;
}
