// Only unused objects can be deleted. For a used one, an error message says what uses it.

#include "KvResourceTest.h"

// Tests the editor's command for deleting textures and classes. A shared helper sends the command
// and returns the answer as text: empty means that the object was deleted, otherwise it is the
// reason for refusing. Several tests give an object a user, such as a surface, an actor, another
// texture or a subclass, expect the refusal, then remove the user and try again. The order of the
// calls matters, since each successful deletion changes what the next one may do.
class FDeleteTest : public FEditorResourceTest
{
protected:
    std::string Delete(const TCHAR* What)
    {
        return appToUtf8(*Ask(TEXT("Obj"), *(FString(TEXT("DELETE ")) + What)));
    }
};

TEST_F(FDeleteTest, TheErrorNamesWhatUsesTheObject)
{
    for (const TCHAR* Name : {TEXT("Wall"), TEXT("Sign"), TEXT("Frame1"), TEXT("Frame2"), TEXT("Free")})
        Import(TEXT("Stock"), Name);
    const auto Find = [](const TCHAR* Name)
    { return FindObject<UTexture>(FindObject<UPackage>(nullptr, TEXT("Stock")), Name); };
    // Three textures get a user of a different kind each: Frame2 another texture, Sign an actor,
    // and Wall the surfaces.
    Find(TEXT("Frame1"))->NextFrame = Find(TEXT("Frame2"));
    AActor* Lamp = FindActor(TEXT("Light"));
    Lamp->Texture = Find(TEXT("Sign"));
    Editor->CurrentTexture = Find(TEXT("Wall"));
    // The second command names no texture. It gives the current one to the selected surfaces, so
    // both must be set before it.
    Run(TEXT("POLY SELECT ALL"));
    Run(TEXT("POLY SETTEXTURE"));

    EXPECT_EQ(Delete(TEXT("CLASS=TEXTURE OBJECT=\"Wall\"")), "Wall is used by surfaces of the level");
    EXPECT_EQ(Delete(TEXT("CLASS=TEXTURE OBJECT=\"Sign\"")), "Sign is used by " + appToUtf8(Lamp->GetName()));
    EXPECT_EQ(Delete(TEXT("CLASS=TEXTURE OBJECT=\"Frame2\"")), "Frame2 is used by Texture Stock.Frame1");
    // Nothing uses Frame1, so it goes, and its link to Frame2 goes with it. Only then can Frame2
    // be deleted, which was refused just before.
    EXPECT_EQ(Delete(TEXT("CLASS=TEXTURE PACKAGE=Stock OBJECT=Frame1")), "");
    EXPECT_EQ(Delete(TEXT("CLASS=TEXTURE OBJECT=Frame2")), "");
    // An unknown name must give an error, not the empty answer that stands for success.
    EXPECT_NE(Delete(TEXT("CLASS=TEXTURE OBJECT=Nothing")), "");
    EXPECT_TRUE(Editor->UndoTracker->CanUndo()); // no undo step needs the deleted textures, so undo works
    EXPECT_EQ(Ask(TEXT("OBJ"), TEXT("QUERY TYPE=Texture PACKAGE=Stock")), TEXT("Free Sign Wall"));
}

// A texture can be deleted although the undo history, the editor's current texture and a view refer to it.
TEST_F(FDeleteTest, ReferencesOfTheEditorDontPreventDeleting)
{
    Import(TEXT("Stock"), TEXT("Old"));
    Import(TEXT("Stock"), TEXT("New"));
    Run(TEXT("POLY SELECT ALL"));
    // The surfaces get Old first and New second. The level then no longer uses Old, but undoing
    // the second step would need it.
    for (const TCHAR* Name : {TEXT("Stock.Old"), TEXT("Stock.New")})
    {
        Editor->CurrentTexture = FindObject<UTexture>(nullptr, Name);
        Run(TEXT("POLY SETTEXTURE"));
    }
    Editor->CurrentTexture = FindObject<UTexture>(nullptr, TEXT("Stock.Old"));
    View->ShownObject = Editor->CurrentTexture;
    EXPECT_EQ(Delete(TEXT("CLASS=TEXTURE OBJECT=Old")), "");
    EXPECT_FALSE(Editor->CurrentTexture);
    EXPECT_FALSE(View->ShownObject);
    // The undo steps that need Old are dropped with it. The level was edited all the same, so it
    // must still count as changed.
    EXPECT_FALSE(Editor->UndoTracker->CanUndo());
    EXPECT_TRUE(Editor->UndoTracker->IsChanged());
    EXPECT_FALSE(FindObject<UTexture>(nullptr, TEXT("Stock.Old")));
}

TEST_F(FDeleteTest, TexturesOfTheSameNameAreToldApartByGroup)
{
    WritePicture("Picture.pcx");
    for (const TCHAR* Group : {TEXT("Left"), TEXT("Right")})
        Run(*FString::Printf(
            TEXT("TEXTURE IMPORT FILE=\"@Picture.pcx\" NAME=Door PACKAGE=Stock GROUP=%s MIPS=1 FLAGS=2"),
            Group));
    // Without a group the name fits both textures, so the command must refuse instead of picking
    // one.
    EXPECT_NE(Delete(TEXT("CLASS=TEXTURE PACKAGE=Stock OBJECT=Door")), "");
    EXPECT_EQ(Delete(TEXT("CLASS=TEXTURE PACKAGE=Stock OBJECT=Left.Door")), "");
    EXPECT_EQ(Ask(TEXT("OBJ"), TEXT("QUERY TYPE=Texture PACKAGE=Stock")), TEXT("Right.Door"));
}

TEST_F(FDeleteTest, OnlyUnusedClassesAreDeleted)
{
    Run(TEXT("CLASS NEW NAME=Lantern PACKAGE=Lamps PARENT=Light; CLASS NEW NAME=BlueLantern PACKAGE=Lamps "
             "PARENT=Lantern"));
    Editor->ClickLocation = FVector(200, 0, 60);
    Run(TEXT("ACTOR ADD CLASS=BlueLantern"));
    // The actor keeps BlueLantern, and BlueLantern keeps its parent Lantern. They can only go in
    // that order: actor, subclass, parent.
    EXPECT_EQ(Delete(TEXT("CLASS=CLASS OBJECT=\"Lantern\"")), "Lantern is used by Class Lamps.BlueLantern");
    EXPECT_EQ(Delete(TEXT("CLASS=CLASS OBJECT=\"BlueLantern\"")), "BlueLantern is used by BlueLantern0");
    Run(TEXT("ACTOR DELETE"));
    EXPECT_EQ(Delete(TEXT("CLASS=CLASS OBJECT=\"BlueLantern\"")), "");
    EXPECT_EQ(Delete(TEXT("CLASS=CLASS OBJECT=\"Lantern\"")), "");
    EXPECT_FALSE(FindObject<UClass>(nullptr, TEXT("Lamps.Lantern")));
    EXPECT_NE(Delete(TEXT("CLASS=CLASS OBJECT=\"Light\"")), "");
}

// Loads a map of the installed game, and tries to delete each texture of the package VTextures. Only the
// texture Spare, which nothing uses, may be deleted. The walls of the map must keep their textures.
TEST_F(FDeleteTest, AMapKeepsItsTextures)
{
    GSys->Paths.Empty();
    for (const TCHAR* Path : {TEXT("..\\System\\*.kv"), TEXT("..\\Maps\\*.kvnr"),
                              TEXT("..\\Textures\\*.kvtx"), TEXT("..\\Sounds\\*.kvax")})
        GSys->Paths.AddItem(Path);
    Run(TEXT("MAP LOAD FILE=\"..\\Maps\\Wyldmoor.kvnr\""));
    const auto GetWalls = [&]
    {
        std::vector<std::string> Walls;
        // Names are compared rather than pointers, and a wall that lost its texture shows up as
        // "bare".
        for (const FBspSurf& Surf : Editor->EditLevel->Model->Surfs)
            Walls.push_back(Surf.Texture ? appToUtf8(Surf.Texture->GetPathName()) : "bare");
        return Walls;
    };
    const std::vector<std::string> Before = GetWalls();
    Import(TEXT("VTextures"), TEXT("Spare"));
    // The list is taken before the loop, so deleting doesn't disturb the walk through it. Spare
    // was imported earlier and is in it.
    const FString Names = Ask(TEXT("OBJ"), TEXT("QUERY TYPE=Texture PACKAGE=VTextures"));
    INT NumKept = 0, NumGone = 0;
    const TCHAR* Rest = *Names;
    for (FString Name; ParseToken(Rest, Name, 0);)
    {
        const std::string Reason =
            Delete(*FString::Printf(TEXT("CLASS=TEXTURE PACKAGE=VTextures OBJECT=%s"), *Name));
        (Reason.empty() ? NumGone : NumKept)++;
        EXPECT_TRUE(Reason.empty() || Reason.find(" is used by ") != Reason.npos) << Reason;
    }
    // Proves that the loop met many used textures. With an empty list, the walls would stay the
    // same too.
    EXPECT_GT(NumKept, 30);
    EXPECT_EQ(NumGone, 1);
    EXPECT_EQ(GetWalls(), Before);
}
