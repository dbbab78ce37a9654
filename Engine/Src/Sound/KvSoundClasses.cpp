// Registers the classes of the folder Sound, and declares their members to script.

#include "Sound/KvAudio.h"
#include "Sound/KvSound.h"

// Registers the sound classes by macro, gives two of them script members through an include, and
// handles edits of a listener and the storage of music.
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

#define KV_CLASS UI3DL2Listener
#define KV_MEMBERS "Members/KvI3DL2ListenerMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS UImpactSoundSet
#define KV_MEMBERS "Members/KvImpactSoundSetMembers.h"
#include "Members/KvDeclareClass.h"

KV_IMPLEMENT_CLASS(UMusic)

void UMusic::Serialize(FArchive& Ar)
{
    guard(UMusic::Serialize);
    // The base class's part comes first in the archive, so Data must follow it.
    UObject::Serialize(Ar);
    Ar << Data;
    unguard;
}
