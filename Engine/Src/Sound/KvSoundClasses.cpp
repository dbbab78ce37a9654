// The classes of this folder and their natives.

#include "Sound/KvAudio.h"
#include "Sound/KvSound.h"

KV_IMPLEMENT_CLASS(UI3DL2Listener)
KV_IMPLEMENT_CLASS(USoundContainer)
KV_IMPLEMENT_CLASS(UImpactSoundSet)
KV_IMPLEMENT_CLASS(USound)
KV_IMPLEMENT_CLASS(USoundFactory)
KV_IMPLEMENT_CLASS(UAudioSubsystem)

void UI3DL2Listener::PostEditChange()
{
    guard(UI3DL2Listener::PostEditChange);
    UObject::PostEditChange();
    Changed = 1;
    unguard;
}
