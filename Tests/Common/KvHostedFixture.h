#pragma once
// Starts the object system with the services of a host program: files, settings, and simulated answers to
// questions.

#include "Host/FConfigCacheIni.h"
#include "KvObjectFixture.h"
#include "KvFilesFolder.h"
#include "KvTestWarn.h"

class FHostedTest : public FObjectTest, protected FFilesFolder
{
protected:
    FHostedTest()
    {
        GWarn = &Warn;
        GIsStarted = 1;
        Package->AddToRoot();
    }

    // Loads the settings. Tests must write their settings files before this call.
    void StartConfig()
    {
        GConfig = FConfigCacheIni::Factory();
        GConfig->Init(TEXT("Test.ini"), TEXT("TestUser.ini"), 0);
    }

    FTestWarn Warn;
};
