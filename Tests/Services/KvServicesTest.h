#pragma once
// Objects with files, settings and a user who answers questions.

#include "FConfigCacheIni.h"
#include "FFileManagerWindows.h"
#include "../Common/KvObjectFixture.h"
#include "../Common/KvScratchFolder.h"

class FTestUser : public FFeedbackContext
{
public:
    void Serialize(const TCHAR* Text, EName Event) override { Lines.push_back(appToUtf8(Text)); }
    UBOOL YesNo(const TCHAR* Question) override
    {
        Lines.push_back(appToUtf8(Question));
        return Answer;
    }
    UBOOL BeginSlowTask(const TCHAR*, UBOOL, UBOOL) override { return 1; }
    void EndSlowTask() override {}
    UBOOL StatusUpdate(INT, INT, const TCHAR*) override { return 1; }
    void SetContext(void*) override {}
    std::vector<std::string> Take() { return std::exchange(Lines, {}); }

    UBOOL Answer = 1;

private:
    std::vector<std::string> Lines;
};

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

    FTestUser User;
};
