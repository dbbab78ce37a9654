#pragma once
// The audio device, echo and sound collections.

#include "KvEngineTypes.h"
#include "KvEvent.h"

// Plays all sounds and music. The settings name its class as AudioDevice. A sound's Id combines its actor and
// slot; if the lowest bit is set, it doesn't interrupt a sound that is playing in the slot.
class ENGINE_API KV_RECORD UAudioSubsystem : public USubsystem
{
    KV_ABSTRACT_CLASS(UAudioSubsystem, USubsystem, CLASS_Abstract | CLASS_Config)
public:
    virtual UBOOL Init() = 0;                          // returns 0 if there is no sound device
    virtual void SetViewport(UViewport* Viewport) = 0; // the viewport of the listener; null for none
    virtual void Update(FSceneNode* Frame) = 0;        // called before each frame is drawn
    virtual void Reserved1() {}
    virtual void ForgetSound(USound* Sound,
                             // called when a sound is destroyed; Instance -1 stands for all instances
                             INT Instance) = 0;

    // Sounds. The actor may be null. Flags (ESoundFlags) combine those of the sound and those of this
    // playback.
    virtual void PlaySound(AActor* Actor, INT Id, USound* Sound, FVector Location, FLOAT Volume, FLOAT Radius,
                           FLOAT Pitch, INT Flags, INT Unused1, INT Unused2) = 0;
    virtual void StopSound(AActor* Actor, INT Id, FLOAT FadeTime, INT Unused) = 0;
    virtual void Reserved2() {}

    // Music. A song's name is its file name without path and extension.
    // returns a handle, or 0 if the song can't be played
    virtual INT PlayMusic(FString Song, FLOAT FadeTime) = 0;
    virtual void StopMusic(INT Handle, FLOAT FadeTime) = 0;
    virtual void StopAllMusic(FLOAT FadeTime) = 0;

    virtual void ActorDestroyed(AActor* Actor) = 0;
    virtual UViewport* GetViewport() = 0;
    virtual void CleanUp() {} // called after a change of level, when the old actors are destroyed
    virtual void PostRender(FSceneNode* Frame) = 0;

    // Fades the volume (What 0), pitch (1) or radius (2) of a playing sound to a new value.
    virtual UBOOL ModifySound(AActor* Actor, INT Id, FLOAT Seconds, INT What, FLOAT Value) = 0;
    virtual void Reserved3() {}

protected:
    UAudioSubsystem() = default;
};

// The reverb settings of a zone.
class ENGINE_API KV_RECORD UI3DL2Listener : public UObject
{
    KV_OBJECT_CLASS(UI3DL2Listener, UObject, 0)
public:
#define KV_MEMBERS "Members/KvI3DL2ListenerMembers.h"
#include "KvMembers.h"

    void PostEditChange() override; // tells the device that the values have changed
};
static_assert(sizeof(UI3DL2Listener) == 100);

// The base of sound collections.
class ENGINE_API KV_RECORD USoundContainer : public UObject
{
    KV_OBJECT_CLASS(USoundContainer, UObject, 0)
};
static_assert(sizeof(USoundContainer) == 40);

// The sounds of impacts between materials.
class ENGINE_API KV_RECORD UImpactSoundSet : public USoundContainer
{
    KV_OBJECT_CLASS(UImpactSoundSet, USoundContainer, 0)
public:
#define KV_MEMBERS "Members/KvImpactSoundSetMembers.h"
#include "KvMembers.h"
};
static_assert(sizeof(UImpactSoundSet) == 1320);
