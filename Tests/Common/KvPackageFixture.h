#pragma once
// An object system that saves packages to a scratch folder and loads them from there.

#include "KvAssembler.h"
#include "KvPropertyFixture.h"
#include "KvFilesFolder.h"
#include "KvInProcess.h"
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
