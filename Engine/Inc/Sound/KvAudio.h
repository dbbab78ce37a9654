#pragma once
// The audio device, echo and sound collections.

#include "KvEngineTypes.h"
#include "KvEvent.h"

// Plays all sounds and music. The engine makes one of the class that the settings name as AudioDevice, and calls it
// where the comments say. A sound's Id tells its actor and slot; its lowest bit keeps what plays there already.
class ENGINE_API KV_RECORD UAudioSubsystem : public USubsystem
{
    KV_ABSTRACT_CLASS(UAudioSubsystem, USubsystem, CLASS_Abstract | CLASS_Config)
public:
    virtual UBOOL Init() = 0;                          // 0: there is no sound
    virtual void SetViewport(UViewport* Viewport) = 0; // who listens; null: nobody
    virtual void Update(FSceneNode* Frame) = 0;        // before each frame is drawn
    virtual void Reserved1() {}
    virtual void ForgetSound(USound* Sound,
                             INT Instance) = 0; // -1: all of them. The sound is being destroyed

    // Sounds. The actor may be null. Flags are the sound's own, and those of the play (ESoundFlags).
    virtual void PlaySound(AActor* Actor, INT Id, USound* Sound, FVector Location, FLOAT Volume, FLOAT Radius,
                           FLOAT Pitch, INT Flags, INT Unused1, INT Unused2) = 0;
    virtual void StopSound(AActor* Actor, INT Id, FLOAT FadeTime, INT Unused) = 0;
    virtual void Reserved2() {}

    // Music. Songs are named as their files are, without path and extension.
    virtual INT PlayMusic(FString Song, FLOAT FadeTime) = 0; // gives a handle, 0 if it can't be played
    virtual void StopMusic(INT Handle, FLOAT FadeTime) = 0;
    virtual void StopAllMusic(FLOAT FadeTime) = 0;

    virtual void ActorDestroyed(AActor* Actor) = 0;
    virtual UViewport* GetViewport() = 0;
    virtual void CleanUp() {} // after a change of level. The old level's actors are gone already
    virtual void PostRender(FSceneNode* Frame) = 0;

    // Brings a playing sound's volume (What is 0), pitch (1) or radius (2) to a new value.
    virtual UBOOL ModifySound(AActor* Actor, INT Id, FLOAT Seconds, INT What, FLOAT Value) = 0;
    virtual void Reserved3() {}

protected:
    UAudioSubsystem() = default;
};

// The echo of a zone.
class ENGINE_API KV_RECORD UI3DL2Listener : public UObject
{
    KV_OBJECT_CLASS(UI3DL2Listener, UObject, 0)
public:
#define KV_MEMBERS "Members/KvI3DL2ListenerMembers.h"
#include "KvMembers.h"

    void PostEditChange() override; // marks the values as changed for the device
};
static_assert(sizeof(UI3DL2Listener) == 100);

// The base of sound collections.
class ENGINE_API KV_RECORD USoundContainer : public UObject
{
    KV_OBJECT_CLASS(USoundContainer, UObject, 0)
};
static_assert(sizeof(USoundContainer) == 40);

// The sounds of one thing striking another.
class ENGINE_API KV_RECORD UImpactSoundSet : public USoundContainer
{
    KV_OBJECT_CLASS(UImpactSoundSet, USoundContainer, 0)
public:
#define KV_MEMBERS "Members/KvImpactSoundSetMembers.h"
#include "KvMembers.h"
};
static_assert(sizeof(UImpactSoundSet) == 1320);
