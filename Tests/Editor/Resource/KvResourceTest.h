#pragma once
// The editor with folders of packages that belong to the test alone.

#include "KvEditorViewTest.h"
#include "KvInProcess.h"

class FResourceTest : public FEditorViewTest
{
protected:
    FResourceTest()
    {
        GSys->Paths.Remove(1, GSys->Paths.Num() - 1); // the first one leads to the modules
        for (const auto& [Folder, Ending] :
             {std::pair("Maps", "kvnr"), {"Textures", "kvtx"}, {"Sounds", "kvax"}})
        {
            std::filesystem::create_directories(Scratch / Folder);
            GSys->Paths.AddItem(appFromHostPath((Scratch / Folder / "*.").string() + Ending));
        }
    }

    // The whole path of a file in the test's folder. Commands have %s in its place.
    FString In(const std::string& Name) { return appFromHostPath((Scratch / Name).string()); }
    void Run(const TCHAR* Cmd) { FEditorViewTest::Run(Cmd); }
    void Run(const TCHAR* Cmd, const std::string& File) { Run(*FString::Printf(Cmd, *In(File))); }

    // Why a command fails. It must.
    std::string Fail(const TCHAR* Cmd, const std::string& File = "")
    {
        const FString Line = FString::Printf(Cmd, *In(File));
        EXPECT_TRUE(Editor->Exec(*Line)) << appToUtf8(*Line);
        EXPECT_NE(Editor->LastError, TEXT("")) << appToUtf8(*Line);
        return appToUtf8(*Editor->LastError);
    }
    std::string Ask(const TCHAR* Topic, const TCHAR* Item)
    {
        FStringOutputDevice Answer;
        Editor->Get(Topic, Item, Answer);
        return appToUtf8(*Answer);
    }

    // A picture of Size x Size equal texels: red and green make GetColor of the texel
    void WritePicture(const std::string& Name, INT Size = 8, BYTE Texel = 1)
    {
        std::string File = {10, 5, 1, 8, 0, 0, 0, 0, char(Size - 1), 0, char(Size - 1), 0};
        File.resize(65);
        File += {1, char(Size), 0, 1};
        File.resize(128);
        File.append(Size * Size, char(Texel));
        File += 12;
        for (INT i = 0; i < 256; i++)
            File += {char(i), char(255 - i), 0};
        WriteFile(Name, File);
    }
    static DWORD GetColor(INT Texel) { return Texel << 16 | (255 - Texel) << 8; }
    void Import(const TCHAR* Package, const TCHAR* Name, INT Size = 8, BYTE Texel = 1)
    {
        WritePicture("Picture.pcx", Size, Texel);
        Run(*FString::Printf(TEXT("TEXTURE IMPORT FILE=\"%s\" NAME=\"%s\" PACKAGE=\"%s\" MIPS=0 FLAGS=0"),
                             *In("Picture.pcx"), Name, Package));
    }
};
