// The classes of this folder and their natives.

#include "Sound/KvAudio.h"
#include "Sound/KvSound.h"

KV_IMPLEMENT_CLASS(UI3DL2Listener)
KV_IMPLEMENT_CLASS(USoundContainer)
KV_IMPLEMENT_CLASS(UImpactSoundSet)
KV_IMPLEMENT_CLASS(USound)
