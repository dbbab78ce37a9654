#pragma once
// Starts the core with its packages, and an engine without a game.
//
//     class FLampTest : public FEngineTest
//     {
//         UClass* Lamp = MakeClass(TEXT("class Lamp expands Actor; int Turns; void Turn() { Turns++; }"));
//     };

#include <stdexcept>
#include "Host/FConfigCacheIni.h"
#include "Host/FFileManagerWindows.h"
#include "Host/KvProgram.h"
#include "KvCompiler.h"
#include "KvCoreTest.h"
#include "KvField.h"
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
        Engine = new (UObject::GetTransientPackage()) UTestEngine;
        Engine->Init();
        Log.Lines.clear();
    }

    // Compiles classes into the test's Package. Each text begins with "class NAME". Returns the last class.
    UClass* MakeClasses(std::initializer_list<const TCHAR*> Texts)
    {
        Package = UObject::CreatePackage(nullptr, *FString::Printf(TEXT("TestClasses%i"), NumPackages++));
        Package->AddToRoot();
        TArray<FClassSource> Sources;
        FString Name;
        for (const TCHAR* Text : Texts)
        {
            Name = FString(Text).Mid(appStrlen(TEXT("class ")));
            Name = Name.Left(Name.InStr(TEXT(" ")));
            Sources.AddItem({Name, Text});
        }
        for (const FCompilerMessage& Message : CompileClasses(Package, Sources, {&Package, 1}))
            if (!Message.IsWarning)
                throw std::runtime_error(appToUtf8(
                    *FString::Printf(TEXT("%s:%i: %s"), *Message.File, Message.Line, *Message.Text)));
        return FindObject<UClass>(Package, *Name);
    }
    UClass* MakeClass(const TCHAR* Text) { return MakeClasses({Text}); }

    FTestLog Log;
    FTestWarn Warn;
    UPackage* Package = nullptr;
    INT NumPackages = 0;
    UTestEngine* Engine;
};
