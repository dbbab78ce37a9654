/*
 * Registers the engine class that makemap creates before building a map.
 */
#include "KvToolEngine.h"

KV_IMPLEMENT_CLASS(UToolEngine)
