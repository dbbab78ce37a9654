// The classes of this folder and their natives.

#include "Level/KvLevel.h"

KV_IMPLEMENT_CLASS(ULevel)
