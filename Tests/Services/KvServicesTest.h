#pragma once
// Objects with files, settings and a user who answers questions.

#include "FConfigCacheIni.h"
#include "FFileManagerWindows.h"
#include "../Common/KvObjectFixture.h"
#include "../Common/KvScratchFolder.h"
#include "../Common/KvTestWarn.h"

class FServicesTest : public FObjectTest, protected FScratchFolder
{
protected:
    FServicesTest()
    {
        static FFileManagerWindows Files;
        GFileManager = &Files;
        GWarn = &User;
        std::filesystem::current_path(Scratch);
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
