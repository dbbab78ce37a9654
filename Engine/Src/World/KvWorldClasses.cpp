// The classes of this folder and their natives.

#include "World/KvModel.h"

KV_IMPLEMENT_CLASS(UModel)
