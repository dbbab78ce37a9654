#pragma once
// Starts the core with its packages, and an engine without a game.
//
//     class FLampTest : public FEngineTest
//     {
//         UClass* Lamp = MakeClass(TEXT("class Lamp expands Actor; var int Turns; void Turn() { Turns++; }"));
//     };

#include "FConfigCacheIni.h"
#include "FFileManagerWindows.h"
#include "KvCompiler.h"
#include "KvCoreTest.h"
#include "KvProgram.h"
#include "KvScratchFolder.h"
#include "KvTestEngine.h"
#include "KvTestWarn.h"

class FEngineTest : public testing::Test, protected FScratchFolder
{
protected:
    FEngineTest()
    {
        static FTestError Error;
        setenv("HOME", Scratch.c_str(), 1);
        GIsClient = GIsServer = GIsScriptable = GIsStarted = 1;
        appInit(TEXT("Test"), TEXT("test"), &GProgramMalloc, &Log, &Error, &Warn, &GProgramFileManager,
                FConfigCacheIni::Factory, 1);
        UObject::LoadPackage(nullptr, TEXT("Core"), LOAD_Fatal);
        UObject::LoadPackage(nullptr, TEXT("Engine"), LOAD_Fatal);
        Package = UObject::CreatePackage(nullptr, TEXT("TestClasses"));
        Package->AddToRoot();
        Engine = new (UObject::GetTransientPackage()) UTestEngine;
        Engine->Init();
        Log.Lines.clear();
    }

    // Compiles classes, each a text of its own. Returns the last one.
    UClass* MakeClasses(std::initializer_list<const TCHAR*> Texts)
    {
        TArray<FClassSource> Sources;
        for (const TCHAR* Text : Texts)
            Sources.AddItem({FString::Printf(TEXT("Text %i"), Sources.Num()), Text});
        for (const FCompilerMessage& Message : CompileClasses(Package, Sources))
            ADD_FAILURE() << appToUtf8(*Message.File) << ":" << Message.Line << ": "
                          << appToUtf8(*Message.Text);
        UClass* Result = nullptr;
        for (FObjectCursor It(UClass::StaticClass()); It; ++It)
            if (It->GetOuter() == Package)
                Result = static_cast<UClass*>(*It);
        return Result;
    }
    UClass* MakeClass(const TCHAR* Text) { return MakeClasses({Text}); }

    // A variable that only script knows
    template<class T>
    static T& Field(UObject* Object, const TCHAR* Name)
    {
        for (TFieldCursor<UProperty> It(Object->GetClass()); It; ++It)
            if (It->GetFName() == FName(Name))
                return *reinterpret_cast<T*>(reinterpret_cast<BYTE*>(Object) + It->Offset);
        throw std::runtime_error("no variable " + appToUtf8(Name));
    }

    FTestLog Log;
    FTestWarn Warn;
    UPackage* Package;
    UTestEngine* Engine;
};
