#pragma once
// The reverb of the zone in which the listener is.

#include <AL/al.h>

#include "Engine.h"

// A reverb effect of the OpenAL library. All sounds except music are routed through its slot.
class FEcho
{
public:
    void Init(struct ALCdevice_struct* Device); // does nothing if OpenAL lacks the effects extension
    void Exit();

    ALuint GetSlot() const { return Slot; }
    void SetZone(const AZoneInfo* Zone); // sets the reverb of a zone; null turns it off

private:
    void Load(const UI3DL2Listener* Listener);

    ALuint Slot = 0, Effect = 0;
    UBOOL IsOn = 0;
    const UI3DL2Listener* Current = nullptr; // reverb settings in use; only compared, as they may be deleted
};
