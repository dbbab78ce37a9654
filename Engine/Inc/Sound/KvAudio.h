#pragma once
// The audio device, the reverb of zones, and collections of sounds.

#include "KvEngineTypes.h"
#include "Script/KvEvent.h"

// The audio device: plays all sounds and music. The setting AudioDevice names its class. A playing sound is
// identified by its Id, which combines the actor and the sound slot. If the lowest bit of a new sound's Id is
// set, the new sound doesn't replace one that is already playing in the slot.
class ENGINE_API KV_RECORD UAudioSubsystem : public USubsystem
{
    KV_ABSTRACT_CLASS(UAudioSubsystem, USubsystem, CLASS_Abstract | CLASS_Config)
public:
    virtual UBOOL Init() = 0; // starts the audio device; returns 0 if the computer has no sound output
    virtual void SetViewport(UViewport* Viewport) = 0; // sets the listening player's viewport; null for none
    virtual void Update(FSceneNode* Frame) = 0;        // called before each frame is drawn
    virtual void Reserved1() {}
    // Stops a sound in the sound slot Instance. If Instance is -1, stops the sound in all slots and frees its
    // data, because the sound is being destroyed.
    virtual void ForgetSound(USound* Sound, INT Instance) = 0;

    // Functions for sounds. Actor may be null. Id is the number of a sound slot, where a new sound replaces
    // the previous one. If the lowest bit of Id is set, PlaySound does nothing while the previous sound
    // plays. Flags are ESoundFlags: those of the sound, and those for this playback only.
    virtual void PlaySound(AActor* Actor, INT Id, USound* Sound, FVector Location, FLOAT Volume, FLOAT Radius,
                           FLOAT Pitch, INT Flags, INT Unused1, INT Unused2) = 0;
    virtual void StopSound(AActor* Actor, INT Id, FLOAT FadeTime, INT Unused) = 0;
    virtual void Reserved2() {}

    // Functions for music. A song is named by its file name without path and extension. PlayMusic returns a
    // handle for StopMusic, or 0 if the song can't be played.
    virtual INT PlayMusic(FString Song, FLOAT FadeTime) = 0;
    virtual void StopMusic(INT Handle, FLOAT FadeTime) = 0;
    virtual void StopAllMusic(FLOAT FadeTime) = 0;

    virtual void ActorDestroyed(AActor* Actor) = 0;
    virtual UViewport* GetViewport() = 0;
    // Called after a change of level, to stop the sounds of the old level. The actors of that level no longer
    // exist then.
    virtual void CleanUp() {}
    virtual void PostRender(FSceneNode* Frame) = 0;

    // Changes a playing sound gradually: its volume (What is 0), pitch (1) or radius (2) reaches Value after
    // Seconds.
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
#include "Members/KvMembers.h"

    void PostEditChange() override; // passes the changed reverb settings to the audio device
};
static_assert(sizeof(UI3DL2Listener) == 100);

// The base class of sound collections, such as the sounds that materials make.
class ENGINE_API KV_RECORD USoundContainer : public UObject
{
    KV_OBJECT_CLASS(USoundContainer, UObject, 0)
};
static_assert(sizeof(USoundContainer) == 40);

// The sounds that materials make when they hit each other.
class ENGINE_API KV_RECORD UImpactSoundSet : public USoundContainer
{
    KV_OBJECT_CLASS(UImpactSoundSet, USoundContainer, 0)
public:
#define KV_MEMBERS "Members/KvImpactSoundSetMembers.h"
#include "Members/KvMembers.h"
};
static_assert(sizeof(UImpactSoundSet) == 1320);
