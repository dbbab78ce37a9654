// Packages lose nothing in the editor, and maps lose nothing of packages.

#include "KvResourceTest.h"

class FOpenPackagesTest : public FResourceTest
{
protected:
    // Makes packages and maps in another process: this one knows nothing of them yet.
    void Prepare(const std::function<void()>& Work)
    {
        InProcess(
            [&]
            {
                for (const char* Picture : {"A.pcx", "B.pcx"})
                    WritePicture(Picture);
                Work();
            });
    }
    void Import(const TCHAR* Package, const TCHAR* Name)
    {
        Run(*FString::Printf(TEXT("TEXTURE IMPORT FILE=\"%s\" NAME=\"%s\" PACKAGE=\"%s\" MIPS=0 FLAGS=0"),
                             *In("A.pcx"), Name, Package));
    }
    // A map whose walls have that texture
    void SaveMap(const char* File, const TCHAR* Texture)
    {
        Editor->CurrentTexture = FindObject<UTexture>(nullptr, Texture);
        Run(TEXT("POLY SELECT ALL"));
        Run(TEXT("POLY SETTEXTURE"));
        RunWith(TEXT("MAP SAVE FILE=\"%s\""), File);
    }
    INT CountTextures(const TCHAR* Package)
    {
        const FString Names =
            Ask(TEXT("OBJ"), *FString::Printf(TEXT("QUERY TYPE=Texture PACKAGE=%s"), Package));
        return Names ? INT(std::count(*Names, *Names + Names.Len(), ' ')) + 1 : 0;
    }
};

TEST_F(FOpenPackagesTest, WhatAMapDoesNotUseSurvivesSaving)
{
    Prepare(
        [&]
        {
            for (INT i = 0; i < 30; i++)
                Import(TEXT("Walls"), *FString::Printf(TEXT("Wall%i"), i));
            RunWith(TEXT("OBJ SAVEPACKAGE PACKAGE=Walls FILE=\"%s\""), "Textures/Walls.kvtx");
            SaveMap("Maps/Cellar.kvnr", TEXT("Walls.Wall7"));
        });
    InProcess(
        [&]
        {
            RunWith(TEXT("MAP LOAD FILE=\"%s\""), "Maps/Cellar.kvnr");
            Import(TEXT("Walls"), TEXT("New"));
            RunWith(TEXT("OBJ SAVEPACKAGE PACKAGE=Walls FILE=\"%s\""), "Textures/Walls.kvtx");
        });
    RunWith(TEXT("OBJ LOAD FILE=\"%s\""), "Textures/Walls.kvtx");
    EXPECT_EQ(CountTextures(TEXT("Walls")), 31);
    Run(TEXT("MAP NEW"));
    EXPECT_EQ(CountTextures(TEXT("Walls")), 31);
}
