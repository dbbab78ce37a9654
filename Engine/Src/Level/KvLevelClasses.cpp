// Registers the classes of this folder.

#include "Level/KvLevel.h"

KV_IMPLEMENT_CLASS(ULevelBase)
KV_IMPLEMENT_CLASS(ULevel)
