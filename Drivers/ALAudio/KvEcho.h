#pragma once
// The reverb of the zone in which the listener is.

#include <AL/al.h>
#include <AL/alc.h>

#include "Engine.h"

// A reverb effect of the OpenAL library. All sounds except music are routed through its slot.
class FEcho
{
public:
    void Init(ALCdevice* Device); // does nothing if OpenAL lacks the effects extension
    void Exit();

    ALuint GetSlot() const { return Slot; }
    void SetZone(const AZoneInfo* Zone); // sets the reverb of a zone; null turns it off

private:
    void Load(const UI3DL2Listener* Listener);

    ALuint Slot = 0, Effect = 0;
    // The reverb settings in use. SetZone compares this pointer with that of the new zone. Never read the
    // object through it, because it may have been deleted.
    const UI3DL2Listener* Current = nullptr;
};
