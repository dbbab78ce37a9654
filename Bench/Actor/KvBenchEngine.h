#pragma once

#include "KvTestEngine.h"

// Starts an engine for a benchmark. Only one instance can exist at a time.
class FBenchEngine
{
public:
    FBenchEngine() { Engine->Init(); }
    ~FBenchEngine() { Engine->ConditionalDestroy(); }
    operator UEngine*() { return Engine; }

private:
    UEngine* Engine = new (UObject::GetTransientPackage()) UTestEngine;
};
