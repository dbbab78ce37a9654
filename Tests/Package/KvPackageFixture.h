#pragma once
// An object system that saves packages to a scratch folder and loads them from there.

#include "FFileManagerWindows.h"
#include "../Common/KvObjectFixture.h"
#include "../Common/KvScratchFolder.h"

class FTestWarn : public FFeedbackContext
{
public:
    void Serialize(const TCHAR* Text, EName Event) override { Lines.push_back(Narrow(Text)); }
    UBOOL YesNo(const TCHAR* Question) override { return Answer; }
    UBOOL BeginSlowTask(const TCHAR* Task, UBOOL StatusWindow, UBOOL Cancelable) override { return 1; }
    void EndSlowTask() override {}
    UBOOL StatusUpdate(INT Numerator, INT Denominator, const TCHAR* Text) override { return 1; }
    void SetContext(void* Context) override {}

    std::vector<std::string> Lines;
    UBOOL Answer = 1;
};

class FPackageTest : public FObjectTest, protected FScratchFolder
{
protected:
    FPackageTest()
    {
        static FFileManagerWindows Files;
        GFileManager = &Files;
        GWarn = &Warn;
        GIsEditor = GIsClient = GIsServer = 1;
        std::filesystem::current_path(Scratch);
        GSys = ConstructObject<USystem>(USystem::StaticClass());
        GSys->Paths.AddItem(TEXT("*.kv"));

        // Every package refers to Core. Empty, it leaves all classes to native code.
        EXPECT_TRUE(
            UObject::SavePackage(UObject::CreatePackage(nullptr, TEXT("Core")), nullptr, 0, TEXT("Core.kv")));
        Log.Lines.clear();
    }

    FTestWarn Warn;
};
