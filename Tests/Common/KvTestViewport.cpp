/*
 * Holds the class implementations for the client and viewport of the header.
 */
#include "KvTestViewport.h"

KV_IMPLEMENT_CLASS(UTestClient)
KV_IMPLEMENT_CLASS(UTestViewport)
