#pragma once
// Objects with what a host program gives them: files, settings and a user who answers questions.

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

    // Call it when all files are written.
    void StartConfig()
    {
        GConfig = FConfigCacheIni::Factory();
        GConfig->Init(TEXT("Test.ini"), TEXT("TestUser.ini"), 0);
    }

    FTestWarn User;
};
