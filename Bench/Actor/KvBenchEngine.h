#pragma once

#include "KvTestEngine.h"

// There is one at a time.
class FBenchEngine
{
public:
    FBenchEngine() { Engine->Init(); }
    ~FBenchEngine() { Engine->ConditionalDestroy(); }
    operator UEngine*() { return Engine; }

private:
    UEngine* Engine = new (UObject::GetTransientPackage()) UTestEngine;
};
