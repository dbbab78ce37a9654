#pragma once
// The echo of the zone in which the listener is.

#include <AL/al.h>

#include "Engine.h"

// The library's reverb effect. All sounds but music are sent through its slot.
class FEcho
{
public:
    void Init(struct ALCdevice_struct* Device); // without the extension, there is no echo
    void Exit();

    ALuint GetSlot() const { return Slot; }
    void SetZone(const AZoneInfo* Zone); // null: none

private:
    void Load(const UI3DL2Listener* Listener);

    ALuint Slot = 0, Effect = 0;
    UBOOL IsOn = 0;
    const UI3DL2Listener* Current = nullptr; // only compared: it may be gone
};
