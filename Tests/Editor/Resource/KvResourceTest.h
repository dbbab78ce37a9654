#pragma once
// The editor with folders of packages that belong to the test alone.

#include "KvEditorTest.h"
#include "KvInProcess.h"

class FResourceTest : public FEditorTest
{
protected:
    FResourceTest()
    {
        GSys->Paths.Remove(1, GSys->Paths.Num() - 1); // the first one leads to the modules
        for (const auto& [Folder, Ending] :
             {std::pair("Maps", "kvnr"), {"Textures", "kvtx"}, {"Sounds", "kvax"}, {"Music", "kvmx"}})
        {
            std::filesystem::create_directories(Scratch / Folder);
            GSys->Paths.AddItem(appFromHostPath((Scratch / Folder / "*.").string() + Ending));
        }
    }

    // A file in the test's folder, as commands name it
    FString In(const char* Name) { return appFromHostPath((Scratch / Name).string()); }
    void RunWith(const TCHAR* Cmd, const char* File) { Run(*FString::Printf(Cmd, *In(File))); }

    // Why a command fails. It must.
    FString Fail(const FString& Cmd)
    {
        EXPECT_TRUE(Editor->Exec(*Cmd)) << appToUtf8(*Cmd);
        EXPECT_NE(Editor->LastError, TEXT("")) << appToUtf8(*Cmd);
        return Editor->LastError;
    }
    FString Ask(const TCHAR* Topic, const TCHAR* Item)
    {
        FStringOutputDevice Answer;
        Editor->Get(Topic, Item, Answer);
        return Answer;
    }

    // An 8 x 8 picture with palette
    void WritePicture(const char* Name, BYTE Texel = 1) { WriteFile(Name, MakePicture(8, Texel)); }
    static std::string MakePicture(INT Size, BYTE Texel)
    {
        std::string File = {10, 5, 1, 8, 0, 0, 0, 0, char(Size - 1), 0, char(Size - 1), 0};
        File.resize(65);
        File += {1, char(Size), 0, 1};
        File.resize(128);
        File.append(Size * Size, char(Texel));
        File += 12;
        for (INT i = 0; i < 256; i++)
            File.append(3, char(i));
        return File;
    }
};
