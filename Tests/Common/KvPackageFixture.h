#pragma once
// An object system that saves packages to a scratch folder and loads them from there.

#include "Script/KvAssembler.h"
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

        // Saves a file for package Core, which every package imports. It can be empty, as native code
        // declares all classes of Core.
        EXPECT_TRUE(Save(UObject::CreatePackage(nullptr, TEXT("Core"))));
        Log.Lines.clear();
    }

    // These functions create and save packages. Only objects with RF_KeepUnref are saved.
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
