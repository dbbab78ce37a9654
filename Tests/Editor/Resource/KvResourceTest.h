#pragma once
// The editor with package folders that belong to this test alone.

#include "KvEditorViewTest.h"
#include "KvInProcess.h"
#include "KvTestPicture.h"

class FEditorResourceTest : public FEditorViewTest
{
protected:
    FEditorResourceTest()
    {
        GSys->Paths.Remove(1, GSys->Paths.Num() - 1); // keeps only the search path that leads to the modules
        for (const auto& [Folder, Ending] :
             {std::pair("Maps", "kvnr"), {"Textures", "kvtx"}, {"Sounds", "kvax"}})
        {
            std::filesystem::create_directories(Scratch / Folder);
            GSys->Paths.AddItem(appFromHostPath((Scratch / Folder / "*.").string() + Ending));
        }
    }

    // Loads a package of the installed game.
    void LoadGamePackage(const char* File)
    {
        const std::string Path = (std::filesystem::path(TREE) / File).string();
        Run(*FString::Printf(TEXT("OBJ LOAD FILE=\"%s\""), *appFromHostPath(Path)));
    }

    void WritePicture(const std::string& Name, INT Size = 8, BYTE Texel = 1)
    {
        WriteFile(Name, MakePictureFile(Size, Texel));
    }
    static DWORD GetColor(INT Texel) { return Texel << 16 | (255 - Texel) << 8; }
    void Import(const TCHAR* Package, const TCHAR* Name, INT Size = 8, BYTE Texel = 1)
    {
        WritePicture("Picture.pcx", Size, Texel);
        Run(*FString::Printf(
            TEXT("TEXTURE IMPORT FILE=\"@Picture.pcx\" NAME=\"%s\" PACKAGE=\"%s\" MIPS=0 FLAGS=0"), Name,
            Package));
    }
};
