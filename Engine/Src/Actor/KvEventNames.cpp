// The names of the events that native code raises.

#include "Actor/KvActor.h"

#define KV_EVENT_NAME(Name) FName ENGINE_##Name;
#include "Actor/KvEventNames.h"

void MakeEventNames()
{
#define KV_EVENT_NAME(Name) ENGINE_##Name = FName(TEXT(#Name), NAMEFIND_AddNative);
#include "Actor/KvEventNames.h"
}
