#pragma once
// An object system that saves packages to a scratch folder and loads them from there.

#include <functional>
#include <sys/wait.h>
#include <unistd.h>

#include "KvAssembler.h"
#include "KvPropertyFixture.h"
#include "KvFilesFolder.h"
#include "KvTestWarn.h"

class FPackageTest : public FPropertyTest, protected FFilesFolder
{
protected:
    FPackageTest()
    {
        GWarn = &Warn;
        GIsEditor = GIsClient = GIsServer = 1;
        GSys = ConstructObject<USystem>(USystem::StaticClass());
        GSys->AddToRoot();
        GSys->Paths.AddItem(TEXT("*.kv"));

        // Every package refers to Core. Empty, it leaves all classes to native code.
        EXPECT_TRUE(Save(UObject::CreatePackage(nullptr, TEXT("Core"))));
        Log.Lines.clear();
    }

    // Runs some code in a process of its own, which knows no object that is made later. Returns how it ended.
    static INT StatusOf(const std::function<void()>& Code)
    {
        std::fflush(nullptr);
        const pid_t Process = fork();
        if (Process == 0)
        {
            Code();
            std::fflush(nullptr);
            _exit(testing::Test::HasFailure());
        }
        INT Status = -1;
        waitpid(Process, &Status, 0);
        return Status;
    }
    // The same where the test can't go on after a failure
    static void InProcess(const std::function<void()>& Code)
    {
        if (StatusOf(Code) != 0)
            throw std::runtime_error("it went wrong in the other process");
    }

    // Packages. What is to be saved carries RF_KeepUnref.
    static UPackage* NewPackage(const TCHAR* Name) { return UObject::CreatePackage(nullptr, Name); }
    static UBOOL Save(UPackage* InPackage, const TCHAR* Filename = nullptr, ULinkerLoad* Conform = nullptr)
    {
        const FString Default = FString(InPackage->GetName()) + TEXT(".kv");
        return UObject::SavePackage(InPackage, nullptr, RF_KeepUnref, Filename ? Filename : *Default, GLog,
                                    Conform);
    }

    static UObject* NewObject(UClass* Class, UObject* Outer, const TCHAR* Name)
    {
        return UObject::StaticConstructObject(Class, Outer, Name, RF_Public | RF_KeepUnref);
    }

    FTestWarn Warn;
};
