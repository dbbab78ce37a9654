#pragma once
// An object system with what a host program provides: files, settings, and a user who answers questions.

#include "FConfigCacheIni.h"
#include "KvObjectFixture.h"
#include "KvFilesFolder.h"
#include "KvTestWarn.h"

class FHostedTest : public FObjectTest, protected FFilesFolder
{
protected:
    FHostedTest()
    {
        GWarn = &User;
        GIsStarted = 1;
        Package->AddToRoot();
    }

    // Starts reading the settings. Write all settings files before.
    void StartConfig()
    {
        GConfig = FConfigCacheIni::Factory();
        GConfig->Init(TEXT("Test.ini"), TEXT("TestUser.ini"), 0);
    }

    FTestWarn User;
};
