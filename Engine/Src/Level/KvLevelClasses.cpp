// Registers the classes ULevelBase and ULevel.

#include "Level/KvLevel.h"

KV_IMPLEMENT_CLASS(ULevelBase)
KV_IMPLEMENT_CLASS(ULevel)
