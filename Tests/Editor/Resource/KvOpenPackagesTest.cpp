// Saving packages and maps in the editor loses nothing of either.

#include "KvMapText.h"
#include "KvResourceTest.h"

class FOpenPackagesTest : public FEditorResourceTest
{
protected:
    // Gives all walls of the map this texture, and saves the map.
    void SaveMap(const TCHAR* Texture)
    {
        Editor->CurrentTexture = FindObject<UTexture>(nullptr, Texture);
        Run(TEXT("POLY SELECT ALL"));
        Run(TEXT("POLY SETTEXTURE"));
        Run(TEXT("MAP SAVE FILE=\"@Maps/Cellar.kvnr\""));
    }
    std::string GetWallTexture() const
    {
        const UTexture* Texture = Editor->EditLevel->Model->Surfs(0).Texture;
        return Texture ? appToUtf8(Texture->GetPathName()) : "bare";
    }
    size_t CountTextures(const TCHAR* Package)
    {
        const FString Names =
            Ask(TEXT("OBJ"), *FString::Printf(TEXT("QUERY TYPE=Texture PACKAGE=%s"), Package));
        return Names ? std::count(*Names, *Names + Names.Len(), ' ') + 1 : 0;
    }
    AActor* FindLast(const TCHAR* Class) const
    {
        AActor* Found = nullptr;
        for (AActor* Actor : Editor->EditLevel->Actors)
            if (Actor && FString(Actor->GetClass()->GetName()) == Class)
                Found = Actor;
        return Found;
    }
};

// The files are made in another process, so that their objects aren't loaded in this one.
TEST_F(FOpenPackagesTest, WhatAMapDoesNotUseSurvivesSaving)
{
    RunInChildProcess(
        [&]
        {
            for (INT i = 0; i < 30; i++)
                Import(TEXT("Walls"), *FString::Printf(TEXT("Wall%i"), i));
            Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Walls"));
            SaveMap(TEXT("Walls.Wall7"));
        });
    RunInChildProcess(
        [&]
        {
            Run(TEXT("MAP LOAD FILE=\"@Maps/Cellar.kvnr\""));
            Import(TEXT("Walls"), TEXT("New"));
            Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Walls FILE=\"@Textures/Walls.kvtx\""));
        });
    Run(TEXT("OBJ LOAD FILE=Walls.kvtx"));
    EXPECT_EQ(CountTextures(TEXT("Walls")), 31);
    Run(TEXT("MAP NEW"));
    EXPECT_EQ(CountTextures(TEXT("Walls")), 31);
}

TEST_F(FOpenPackagesTest, AMapGetsItsUnsavedTextures)
{
    for (const UBOOL MustSave : {0, 1})
    {
        RunInChildProcess(
            [&]
            {
                Import(TEXT("Walls"), TEXT("Brick"));
                EXPECT_EQ(Editor->GetUnsavedPackages().Num(), 1);
                EXPECT_EQ(Editor->GetUnsavedPackages(Editor->EditLevel).Num(),
                          0); // the map uses no package yet
                Warn.Answer = MustSave;
                SaveMap(TEXT("Walls.Brick"));
                EXPECT_EQ(Warn.Take().size(), 1u); // asks whether to save the package
                EXPECT_EQ(Editor->GetUnsavedPackages(Editor->EditLevel).Num(), !MustSave);
                Run(TEXT("MAP NEW"));
                Run(TEXT("MAP LOAD FILE=\"@Maps/Cellar.kvnr\""));
                EXPECT_EQ(GetWallTexture(), "Walls.Brick");
            });
        EXPECT_EQ(Exists("Textures/Walls.kvtx"), MustSave);
        RunInChildProcess(
            [&]
            {
                Run(TEXT("MAP LOAD FILE=\"@Maps/Cellar.kvnr\""));
                EXPECT_EQ(GetWallTexture(), MustSave ? "Walls.Brick" : "bare");
            });
    }
}

// Makes an actor's values the defaults of its class, but doesn't save the class. Its package then still has the old
// defaults, so the map must store the values, although they equal the defaults in memory. This is also the case after the
// class was compiled.
TEST_F(FOpenPackagesTest, AMapKeepsValuesThatBecameUnsavedDefaults)
{
    GSys->Paths.AddItem(appFromHostPath((Scratch / "Maps/*.kv").string()));
    const auto GetCandle = [&] { return FindLast(TEXT("Candle")); };
    for (const UBOOL MustSave : {0, 1})
    {
        RunInChildProcess(
            [&]
            {
                Run(TEXT("CLASS NEW NAME=Candle PACKAGE=Lights PARENT=Light"));
                Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Lights FILE=@Maps/Lights.kv; ACTOR ADD CLASS=Candle"));
                GetCandle()->LightBrightness = 220;
                Run(TEXT("ACTOR SETASDEFAULT"));
                Editor->Set(TEXT("SCRIPT"), TEXT("Candle"),
                            TEXT("class Candle expands Light;\nedit int Wax;"));
                Run(TEXT("SCRIPT MAKE"));
                EXPECT_THAT(appToUtf8(*ExportMap(Editor->EditLevel)),
                            testing::HasSubstr("LightBrightness=220"));
                Warn.Answer = MustSave;
                Run(TEXT("MAP SAVE FILE=@Maps/Cellar.kvnr"));
            });
        RunInChildProcess(
            [&]
            {
                Run(TEXT("MAP LOAD FILE=@Maps/Cellar.kvnr"));
                ASSERT_TRUE(GetCandle());
                EXPECT_EQ(GetCandle()->LightBrightness, 220);
                EXPECT_EQ(GetCandle()->GetClass()->GetDefaultActor()->LightBrightness == 220, MustSave);
            });
        std::filesystem::remove(Scratch / "Maps/Lights.kv");
    }
}

// The command SET also changes the default value, but not that in the class's file. Settings are in no package.
TEST_F(FOpenPackagesTest, ValuesThatWereSetAreUnsavedChanges)
{
    Run(TEXT("ACTOR ADD CLASS=Light; MAP SAVE FILE=@Maps/Cellar.kvnr; SET Engine UseSound False"));
    EXPECT_FALSE(Editor->UndoTracker->IsChanged());
    EXPECT_EQ(Editor->GetUnsavedPackages().Num(), 0);
    Run(TEXT("SET Light LightBrightness 200"));
    EXPECT_THAT(appToUtf8(*ExportMap(Editor->EditLevel)), testing::HasSubstr("LightBrightness=200"));
    EXPECT_TRUE(Editor->UndoTracker->IsChanged());
    EXPECT_EQ(Editor->GetUnsavedPackages().Num(), 1);
}

// Values of a class whose new defaults are saved aren't stored in the map, even if another class has unsaved ones. So the
// actors follow later changes of their class.
TEST_F(FOpenPackagesTest, ActorsFollowSavedDefaults)
{
    GSys->Paths.AddItem(appFromHostPath((Scratch / "Maps/*.kv").string()));
    const auto SetDefault = [&](const TCHAR* Class, BYTE Brightness)
    {
        Run(*FString::Printf(TEXT("SELECT NONE; ACTOR ADD CLASS=%s"), Class));
        FindLast(Class)->LightBrightness = Brightness;
        Run(TEXT("ACTOR SETASDEFAULT"));
    };
    RunInChildProcess(
        [&]
        {
            Run(TEXT("CLASS NEW NAME=Candle PACKAGE=Lights PARENT=Light; "
                     "CLASS NEW NAME=Brazier PACKAGE=Fires PARENT=Light; "
                     "OBJ SAVEPACKAGE PACKAGE=Fires FILE=@Maps/Fires.kv"));
            SetDefault(TEXT("Candle"), 220);
            SetDefault(TEXT("Brazier"), 150);
            Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Lights FILE=@Maps/Lights.kv"));
            Warn.Answer = 0;
            Run(TEXT("MAP SAVE FILE=@Maps/Cellar.kvnr"));
        });
    RunInChildProcess(
        [&]
        {
            Run(TEXT("CLASS LOAD FILE=@Maps/Lights.kv"));
            SetDefault(TEXT("Candle"), 100);
            Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Lights FILE=@Maps/Lights.kv"));
        });
    RunInChildProcess(
        [&]
        {
            Run(TEXT("MAP LOAD FILE=@Maps/Cellar.kvnr"));
            ASSERT_TRUE(FindLast(TEXT("Candle")) && FindLast(TEXT("Brazier")));
            EXPECT_EQ(FindLast(TEXT("Candle"))->LightBrightness, 100);
            EXPECT_EQ(FindLast(TEXT("Brazier"))->LightBrightness, 150);
        });
}

// If a package can't be saved, the map isn't saved either, and the user is told so.
TEST_F(FOpenPackagesTest, AMapIsntSavedIfItsPackageCantBeSaved)
{
    Import(TEXT("Walls"), TEXT("Brick"));
    // a folder with the package's name prevents saving it
    std::filesystem::create_directories(Scratch / "Textures/Walls.kvtx");
    Editor->CurrentTexture = FindObject<UTexture>(nullptr, TEXT("Walls.Brick"));
    Run(TEXT("POLY SELECT ALL; POLY SETTEXTURE"));
    EXPECT_THAT(appToUtf8(*ExpectFailure(TEXT("MAP SAVE FILE=\"@Maps/Cellar.kvnr\""))),
                testing::HasSubstr("The map isn't saved"));
    EXPECT_FALSE(Exists("Maps/Cellar.kvnr"));
    Warn.Answer = 0;
    Run(TEXT("MAP SAVE FILE=\"@Maps/Cellar.kvnr\""));
    EXPECT_TRUE(Exists("Maps/Cellar.kvnr"));
}

// The file of an open package is outdated: it contains an old value and a texture that was deleted in the
// editor. Opening a map must not bring either of them back.
TEST_F(FOpenPackagesTest, AnOpenPackageIsNotReadAgain)
{
    Import(TEXT("Walls"), TEXT("Brick"));
    Import(TEXT("Walls"), TEXT("Plaster"));
    Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Walls"));
    SaveMap(TEXT("Walls.Brick"));
    Run(TEXT("MAP NEW"));

    UTexture* Brick = FindObject<UTexture>(nullptr, TEXT("Walls.Brick"));
    Editor->NotePackageChange(static_cast<UPackage*>(Brick->GetOuter()));
    Brick->Scale = 3;
    EXPECT_EQ(Ask(TEXT("OBJ"), TEXT("DELETE CLASS=TEXTURE OBJECT=Plaster")), TEXT(""));
    Run(TEXT("OBJ LOAD FILE=\"@Textures/Walls.kvtx\""));
    Run(TEXT("MAP LOAD FILE=\"@Maps/Cellar.kvnr\""));
    EXPECT_FALSE(UObject::StaticLoadObject(UTexture::StaticClass(), nullptr, TEXT("Walls.Plaster")));
    EXPECT_EQ(Editor->EditLevel->Model->Surfs(0).Texture, Brick);
    EXPECT_EQ(Brick->Scale, 3);
    EXPECT_EQ(CountTextures(TEXT("Walls")), 1);
}

// Deletes the only texture of a package, whose file still contains the texture. Opening a map that used the
// texture must not load it again.
TEST_F(FOpenPackagesTest, AnEmptiedPackageStaysOpen)
{
    for (const UBOOL WasOpened : {0, 1})
    {
        RunInChildProcess(
            [&]
            {
                if (WasOpened)
                    Run(TEXT("OBJ LOAD FILE=Walls.kvtx"));
                else
                    Import(TEXT("Walls"), TEXT("Brick"));
                Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Walls"));
                SaveMap(TEXT("Walls.Brick"));
                Run(TEXT("MAP NEW"));
                EXPECT_EQ(Ask(TEXT("OBJ"), TEXT("DELETE CLASS=TEXTURE OBJECT=Brick")), TEXT(""));
                Run(TEXT("MAP LOAD FILE=\"@Maps/Cellar.kvnr\""));
                EXPECT_EQ(GetWallTexture(), "bare");
                Import(TEXT("Walls"), TEXT("Plaster"));
                EXPECT_EQ(CountTextures(TEXT("Walls")), 1);
            });
    }
}

// The user deletes the only texture of a package, and is asked whether to save the package.
TEST_F(FOpenPackagesTest, TheLastTextureOfAPackageCanBeDeleted)
{
    RunInChildProcess(
        [&]
        {
            Import(TEXT("Walls"), TEXT("Brick"));
            Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Walls"));
            EXPECT_EQ(Ask(TEXT("OBJ"), TEXT("DELETE CLASS=TEXTURE OBJECT=Brick")), TEXT(""));
            ASSERT_EQ(Editor->GetUnsavedPackages().Num(), 1);
            Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Walls"));
            EXPECT_EQ(Editor->GetUnsavedPackages().Num(), 0);
        });
    Run(TEXT("OBJ LOAD FILE=Walls.kvtx"));
    EXPECT_EQ(CountTextures(TEXT("Walls")), 0);
    Import(TEXT("Walls"), TEXT("Brick"));
}

TEST_F(FOpenPackagesTest, NoPackageGetsTheNameOfAnother)
{
    WritePicture("Picture.pcx");
    WritePicture("Wide.pcx", 7);
    Import(TEXT("Walls"), TEXT("Brick"));
    Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Walls"));
    Run(TEXT("MAP SAVE FILE=\"@Maps/Cellar.kvnr\""));
    std::filesystem::create_directories(Scratch / "Old");
    std::filesystem::copy(Scratch / "Textures/Walls.kvtx", Scratch / "Old/Walls.kvtx");
    std::filesystem::copy(Scratch / "Textures/Walls.kvtx", Scratch / "Old/Cellar.kvtx");
    const TCHAR* const Refused[] = {
        // Refused: a package can't have the name of the open map, Cellar.
        TEXT("TEXTURE IMPORT FILE=\"@Picture.pcx\" NAME=Stone PACKAGE=Cellar"),
        // Refused: a package can't have the name of a module, such as LevelTools.
        TEXT("TEXTURE IMPORT FILE=\"@Picture.pcx\" NAME=Stone PACKAGE=LevelTools"),
        TEXT("TEXTURE IMPORT FILE=\"@Picture.pcx\" NAME=Stone PACKAGE=\"My Walls\""),
        TEXT("TEXTURE IMPORT FILE=\"@Picture.pcx\" NAME=Brick PACKAGE=Walls"),
        TEXT("TEXTURE IMPORT FILE=\"@Picture.pcx\" NAME=Stone PACKAGE=Walls GROUP=Brick"),
        TEXT("TEXTURE IMPORT FILE=\"@Wide.pcx\" NAME=Stone PACKAGE=Walls"),
        TEXT("TEXTURE IMPORT FILE=\"@Nothing.pcx\" NAME=Stone PACKAGE=Walls"),
        TEXT("TEXTURE NEW NAME=Stone CLASS=Texture USIZE=48 VSIZE=32 PACKAGE=Walls"),
        TEXT("OBJ LOAD FILE=\"@Old/Walls.kvtx\""),  // refused: another package named Walls is open
        TEXT("OBJ LOAD FILE=\"@Old/Cellar.kvtx\""), // refused: the open map is also named Cellar
        TEXT("OBJ LOAD FILE=\"@Maps/Cellar.kvnr\""),
        TEXT("OBJ SAVEPACKAGE PACKAGE=Walls FILE=\"@Textures/Cellar.kvtx\""),
        TEXT("MAP SAVE FILE=\"@Maps/Walls.kvnr\""),
    };
    Warn.Answer = 0; // doesn't want to replace Brick
    for (const TCHAR* Cmd : Refused)
    {
        ExpectFailure(Cmd);
        EXPECT_EQ(Editor->LastError.InStr(TEXT("\\")), INDEX_NONE) << appToUtf8(*Editor->LastError);
    }
    EXPECT_EQ(Editor->GetUnsavedPackages().Num(), 0);
    EXPECT_EQ(CountTextures(TEXT("Walls")), 1);
}

TEST_F(FOpenPackagesTest, CopiesLeaveThePackageAsItWas)
{
    ExpectFailure(TEXT("TEXTURE IMPORT FILE=\"@Nothing.pcx\" NAME=Stone PACKAGE=Walls"));
    RunInChildProcess(
        [&]
        {
            Import(TEXT("Walls"), TEXT("Brick"));
            Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Walls"));
        });
    std::filesystem::create_directories(Scratch / "Old");
    Run(TEXT("OBJ LOAD FILE=Walls.kvtx"));
    Import(TEXT("Walls"), TEXT("Plaster"));
    for (const TCHAR* File : {TEXT("@Old/Walls.kvtx"), TEXT("@Textures/Ruins.kvtx")})
    {
        Run(*FString::Printf(TEXT("OBJ SAVEPACKAGE PACKAGE=Walls FILE=\"%s\""), File));
        EXPECT_EQ(Editor->GetUnsavedPackages().Num(), 1);
    }
    Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Walls"));
    EXPECT_EQ(Editor->GetUnsavedPackages().Num(), 0);
    EXPECT_EQ(ReadPackage("Textures/Walls.kvtx"), ReadPackage("Old/Walls.kvtx"));
}

// Saving an unchanged package must give the same bytes as before, so that players needn't download the
// package again.
TEST_F(FOpenPackagesTest, WithoutChangesAPackageHasTheSameBytes)
{
    for (const auto& [Name, File] : {std::pair(u"VTextures", "Textures/VTextures.kvtx"),
                                     {u"VSounds", "Sounds/VSounds.kvax"},
                                     {u"VMeshes", "System/VMeshes.kv"},
                                     {u"VGame", "System/VGame.kv"}})
    {
        LoadGamePackage(File);
        Ask(TEXT("OBJ"), TEXT("QUERY TYPE=Sound"));
        Run(TEXT("MAP NEW"));
        Run(*FString::Printf(TEXT("OBJ SAVEPACKAGE PACKAGE=%s FILE=\"@Copy.kv\""), Name));
        EXPECT_EQ(ReadFile("Copy.kv"), ReadFile(std::filesystem::path(TREE) / File)) << File;
    }
}
