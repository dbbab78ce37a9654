/*
 * Holds the class implementation of UTestEngine, for test programs to link.
 */
#include "KvTestEngine.h"

KV_IMPLEMENT_CLASS(UTestEngine)
