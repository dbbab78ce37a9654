#pragma once
// Compiles class texts in memory, with only package Core loaded.

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include "Host/KvProgram.h"
#include "KvCompiler.h"
#include "KvGameCopy.h"
#include "KvLab.h"
#include "KvScratchFolder.h"
#include "Script/KvClassTable.h"

class FCompilerFixture : public testing::Test, protected FScratchFolder
{
protected:
    FCompilerFixture()
    {
        setenv("HOME", Scratch.c_str(), 1);
        GIsClient = GIsServer = GIsScriptable = 1;
    }

    // Starts the core and runs some code. A process can do this only once, so each test needs one of its own.
    // Packages are loaded from the folder that contains the core's module.
    template<class T>
    static void RunInCore(T Action)
    {
        const INT ExitCode = RunProgram({.CommandLine = TEXT("test"),
                                         .Main = [&]
                                         {
                                             UseMadeFiles();
                                             EXPECT_TRUE(UObject::LoadPackage(nullptr, TEXT("Core")));
                                             Action();
                                             return 0;
                                         }});
        EXPECT_EQ(ExitCode, 0);
    }

    static std::string ReadText(const std::string& Name)
    {
        std::ifstream File(TEXTS + Name);
        EXPECT_TRUE(File) << Name;
        return std::string(std::istreambuf_iterator<char>(File), {});
    }

    // Compiles class texts, and returns the messages as "kvcc make" prints them, one per line.
    static std::string Compile(const TCHAR* Package, const std::vector<std::string>& Texts)
    {
        TArray<FClassSource> Sources;
        for (const std::string& Text : Texts)
            Sources.AddItem({FString::Printf(TEXT("%i"), Sources.Num()), appFromUtf8(Text)});
        UPackage* Made = UObject::CreatePackage(nullptr, Package);
        std::string Result;
        for (const FCompilerMessage& Message : CompileClasses(Made, Sources))
            Result +=
                appToUtf8(*FString::Printf(TEXT("%i:%i: %s%s\n"), Message.Line, Message.Column,
                                           Message.IsWarning ? TEXT("warning: ") : TEXT(""), *Message.Text));
        return Result;
    }

    // Saves a package to the scratch folder.
    void Save(const TCHAR* Package) const
    {
        const FString File = appFromHostPath((Scratch / (appToUtf8(Package) + ".kv")).string());
        EXPECT_TRUE(
            UObject::SavePackage(UObject::CreatePackage(nullptr, Package), nullptr, RF_KeepUnref, *File));
    }

    // Compiles the class text of the native class Lab.
    static void MakeLab()
    {
        DeclareNativeClasses(ULab::StaticClass()->GetOuterUPackage());
        EXPECT_EQ(Compile(ULab::StaticClass()->GetOuter()->GetName(), {ReadText("Lab.kvc")}), "");
    }
    // Compiles two classes that use every construct of the language.
    static void MakeForms()
    {
        MakeLab();
        EXPECT_EQ(Compile(TEXT("Forms"), {ReadText("Device.kvc"), ReadText("Machine.kvc")}), "");
    }
};
