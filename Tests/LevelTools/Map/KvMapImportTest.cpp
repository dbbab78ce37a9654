// Importing maps from text, and copying actors as text.

#include "KvEngineTest.h"
#include "KvMapText.h"
#include "KvMathTest.h"

using FMapImportTest = FEngineTest;

TEST_F(FMapImportTest, ATextBecomesALevel)
{
    GIsEditor = 1;
    UPackage* Map = UObject::CreatePackage(nullptr, TEXT("Map"));
    TArray<FMapMistake> Mistakes;
    ULevel* Level =
        ImportMap(Map,
                  TEXT("Class=LevelInfo Name=LevelInfo0 Title=\"In // \\\"out\\\"\\nC:\\\\\" // with a door\n"
                       "Class=Brush Name=Room Operation=Subtract Box=(0,0,0,512,256,128)\n"
                       "Class=Mover Name=Door Box=(240,0,0,272,256,128) KeyOffsets(1)=(X=0, Z = 100)\n"
                       "Class=PlayerStart Name=Start Location=(6.4e1,128,45)\n"
                       "\n"
                       "Class=Nothing Name=Nobody\n"
                       "Class=PathNode Name=Far Location=(400,128,45) NoSuchMember=1\n"),
                  Mistakes);
    ASSERT_EQ(Mistakes.Num(), 2);
    EXPECT_EQ(Mistakes(0).Line, 6);
    EXPECT_EQ(Mistakes(1).Line, 7);

    EXPECT_EQ(Level->GetLevelInfo()->Title, TEXT("In // \"out\"\nC:\\"));
    const AMover* Door = FindObject<AMover>(Map, TEXT("Door"));
    ASSERT_TRUE(Door);
    EXPECT_THAT(Door->Location, IsNear(FVector(256, 128, 64)));
    EXPECT_THAT(Door->KeyBase, IsNear(FVector(256, 128, 64)));
    EXPECT_THAT(Door->KeyOffsets[1], IsNear(FVector(0, 0, 100)));
    EXPECT_THAT(FindObject<AActor>(Map, TEXT("Start"))->Location, IsNear(FVector(64, 128, 45)));
    EXPECT_GT(Door->Brush->Nodes.Num(), 0); // the imported door has a collision model
    EXPECT_TRUE(Level->Model->FastLineCheck(FVector(64, 128, 45), FVector(400, 128, 45)));
    EXPECT_FALSE(Level->Model->FastLineCheck(FVector(64, 128, 45), FVector(64, 128, 200)));
}

// The import reports unknown words and incomplete shapes. If it ignored them, the brush would silently get
// another shape.
TEST_F(FMapImportTest, UnknownWordsAndIncompleteShapesAreMistakes)
{
    GIsEditor = 1;
    TArray<FMapMistake> Mistakes;
    ImportMap(
        UObject::CreatePackage(nullptr, TEXT("Map")),
        TEXT("Class=Brush Operation=Substract Box=(0,0,0,256,256,128)\n"
             "Class=Brush Operation=Substract\nBegin Polygon\nVertex 0,0,0\nVertex 9,0,0\nVertex 0,9,0\n"
             "End Polygon\n"
             "Class=Brush Operation=Add Fit=Yes Box=(0,0,0,64,64,64)\n"
             "Class=Brush Operation=Add Flags=Unlitt Box=(0,0,0,64,64,64)\n"
             "Class=Light LightType=LT_Stedy\n"
             "Class=Brush operation=subtract fit=true Box=(0,0,0,256,256,128)\n"
             "Class=Light Lit LightRadius=3\n"
             "Class=Brush Operation=Sheet Box=(0,0,0,64,64,64)\n"
             "Class=Brush Operation=Add Z=(0,64) Outline=(0,0, 64,0, 64,64, 0)\n"),
        Mistakes);
    std::vector<INT> Lines;
    for (const FMapMistake& Mistake : Mistakes)
        Lines.push_back(Mistake.Line);
    EXPECT_THAT(Lines, testing::ElementsAre(1, 2, 8, 9, 10, 12, 13, 14));
}

// The faces of an L-shaped room stand between the room and the rock, whatever the axis of its outline. Turned
// inside out, the room would have its floor's texture on the ceiling.
TEST_F(FMapImportTest, AnOutlineCanHaveACornerThatPointsInwards)
{
    GIsEditor = 1;
    for (const TCHAR* Axis : {TEXT("X"), TEXT("Y"), TEXT("Z")})
    {
        UPackage* Map = UObject::CreatePackage(nullptr, Axis);
        TArray<FMapMistake> Mistakes;
        ULevel* Level =
            ImportMap(Map,
                      FString::Printf(TEXT("Class=LevelInfo Name=LevelInfo0\n"
                                           "Class=Brush Name=Room Operation=Subtract %s=(0,256) "
                                           "Outline=(0,0, 512,0, 512,256, 256,256, 256,512, 0,512)\n"),
                                      Axis),
                      Mistakes);
        const auto IsOpen = [&](const FVector& Point)
        { return Level->Model->PointRegion(Level->GetLevelInfo(), Point).ZoneNumber != 0; };
        for (const FPoly& Poly : FindObject<ABrush>(Map, TEXT("Room"))->Brush->Polys->PolyArray)
        {
            FVector Middle(0, 0, 0);
            for (INT i = 0; i < Poly.NumVertices; i++)
                Middle += Poly.Vertex[i] / FLOAT(Poly.NumVertices);
            EXPECT_TRUE(IsOpen(Middle - Poly.Normal * 8)) << appToUtf8(Axis);
            EXPECT_FALSE(IsOpen(Middle + Poly.Normal * 8)) << appToUtf8(Axis);
        }
    }
}

// The import drops an actor with an incomplete polygon: without the polygon, its brush would have a hole.
TEST_F(FMapImportTest, APolygonWithoutAnEndIsAMistakeOfItsActor)
{
    GIsEditor = 1;
    UPackage* Map = UObject::CreatePackage(nullptr, TEXT("Map"));
    TArray<FMapMistake> Mistakes;
    ImportMap(Map,
              TEXT("Class=LevelInfo Name=LevelInfo0\n"
                   "Class=Brush Name=Room Operation=Subtract\n"
                   "Begin Polygon\nVertex 0,0,0\nVertex 9,0,0\nVertex 0,9,0\n"
                   "Class=PathNode Name=Far Location=(400,128,45)\n"),
              Mistakes);
    ASSERT_EQ(Mistakes.Num(), 1);
    EXPECT_EQ(Mistakes(0).Line, 2);
    EXPECT_FALSE(FindObject<ABrush>(Map, TEXT("Room")));
    EXPECT_TRUE(FindObject<APathNode>(Map, TEXT("Far")));
}

// Copies a gate, its trigger and a lamp, and pastes them twice. The originals refer to each other. The actors
// of each copy must refer to each other in the same way, and not to the originals.
//
// The gate is a mover. It is rotated, and stands at its second keyframe instead of the first. The copies must
// nevertheless get the right base position, from which all keyframes are measured.
TEST_F(FMapImportTest, CopiesLeadToEachOther)
{
    GIsEditor = 1;
    MakeClass(TEXT("class Torch expands Light; edit Actor Friend; edit string Text;"));
    const auto Open = [](const TCHAR* Name, const TCHAR* Text)
    {
        TArray<FMapMistake> Mistakes;
        ULevel* Level = ImportMap(UObject::CreatePackage(nullptr, Name), Text, Mistakes);
        EXPECT_EQ(Mistakes.Num(), 0);
        return Level;
    };
    ULevel* Old = Open(TEXT("Old"),
                       TEXT("Class=Mover Name=Gate Tag=Gate Box=(0,0,0,64,8,96) Rotation=(Yaw=16384) "
                            "KeyOffsets(1)=(Z=100) TargetKey=1 PrePivot=(X=8)\n"
                            "Class=Trigger Name=Call Event=Gate\n"
                            "Class=Torch Name=Lamp Friend=Mover'Gate' Event=Far Text=\"a \\22b\\22 \\\\\"\n"
                            "Class=Torch Name=Far Tag=Far Friend=Torch'Lamp'\n"));
    TArray<AActor*> Chosen;
    for (const TCHAR* Name : {TEXT("Gate"), TEXT("Call"), TEXT("Lamp")})
        Chosen.AddItem(FindObject<AActor>(Old->GetOuter(), Name));
    const FString Text = ExportActors(Chosen);

    ULevel* Level = Open(TEXT("New"), TEXT("Class=Torch Name=Lamp\n"));
    AMover* Gates[2];
    for (AMover*& Gate : Gates)
    {
        TArray<FMapMistake> Mistakes;
        const TArray<AActor*> Copies = AddMapText(Level, Text, Mistakes);
        ASSERT_EQ(Mistakes.Num(), 0) << appToUtf8(*Mistakes(0).Text);
        ASSERT_EQ(Copies.Num(), 3);
        Gate = static_cast<AMover*>(Copies(0));
        EXPECT_THAT(Gate->KeyBase, IsNear(static_cast<AMover*>(Chosen(0))->KeyBase));
        EXPECT_THAT(Gate->KeyOffsets[1], IsNear(FVector(0, 0, 100)));
        EXPECT_THAT(Gate->PrePivot, IsNear(FVector(8, 0, 0)));
        EXPECT_EQ(Gate->Rotation.Yaw, 16384);
        EXPECT_EQ(Copies(1)->Event, Gate->Tag);
        // The lamp's Event is the tag of an actor that wasn't copied, so it stays unchanged.
        EXPECT_EQ(Copies(2)->Event, FName(TEXT("Far")));
        TArray<AActor*> LampAlone;
        LampAlone.AddItem(Copies(2));
        const FString Lamp = ExportActors(LampAlone);
        EXPECT_GE(Lamp.InStr(FString(TEXT("Friend=Mover'")) + Gate->GetPathName()), 0) << appToUtf8(*Lamp);
        EXPECT_GE(Lamp.InStr(TEXT("Text=\"a \\22b\\22 \\\\\"")), 0) << appToUtf8(*Lamp);
    }
    EXPECT_FALSE(Gates[0]->Tag == Gates[1]->Tag);
    TArray<FMapMistake> Mistakes;
    EXPECT_EQ(AddMapText(Level, TEXT("Dear Sir or Madam"), Mistakes).Num(), 0);
    EXPECT_EQ(Mistakes.Num(), 1);
}

// Tags, groups and the names of textures may contain any characters.
TEST_F(FMapImportTest, CopiesKeepNamesOfAnyLetters)
{
    GIsEditor = 1;
    ULevel* Level = new (UObject::CreatePackage(nullptr, TEXT("Map"))) ULevel(nullptr, 0);
    UPackage* Walls = UObject::CreatePackage(nullptr, TEXT("W\u00E4nde"));
    TArray<FMapMistake> Mistakes;
    TArray<AActor*> Chosen;
    Chosen.AddItem(Level->SpawnActor(ALight::StaticClass()));
    Chosen.AddItem(AddMapText(Level, TEXT("Class=Brush Box=(0,0,0,64,64,64)"), Mistakes)(0));
    const AActor *Light = Chosen(0), *Brush = Chosen(1);
    for (const TCHAR* Name : {TEXT("K\u00FCche"), TEXT("Door.2"), TEXT("#1"), TEXT("it's"), TEXT("a (b"),
                              TEXT("x=1"), TEXT("12\" pipe"), TEXT("a\\b, c)")})
    {
        SCOPED_TRACE(appToUtf8(Name));
        FPoly& Side = Brush->Brush->Polys->PolyArray(0);
        Side.ItemName = Name;
        Side.Texture = new (Walls, *FString::Printf(TEXT("Gr\u00FCn+(%i"), Level->Actors.Num())) UTexture;
        for (AActor* Actor : Chosen)
        {
            Actor->GroupName = Actor->Tag = FName(Name);
            Actor->Texture = Side.Texture;
        }
        const TArray<AActor*> Copies = AddMapText(Level, ExportActors(Chosen), Mistakes);
        ASSERT_EQ(Copies.Num(), 2) << appToUtf8(*Mistakes(0).Text);
        for (const AActor* Copy : Copies)
        {
            EXPECT_EQ(Copy->GroupName, Light->GroupName);
            EXPECT_EQ(Copy->Tag, Light->Tag);
        }
        EXPECT_EQ(Copies(0)->Texture, Light->Texture);
        const FPoly& Copied = Copies(1)->Brush->Polys->PolyArray(0);
        EXPECT_EQ(Copied.ItemName, Side.ItemName);
        EXPECT_EQ(Copied.Texture, Side.Texture);
    }
}

// The package of the texture is already open, but the texture itself isn't loaded yet. Another package has a
// texture of the same name. The clock's picture is a ScriptedTexture, which its name doesn't tell.
TEST_F(FMapImportTest, ATextureComesFromThePackageInItsPath)
{
    GIsEditor = 1;
    UPackage* Map = UObject::CreatePackage(nullptr, TEXT("Map"));
    new (UObject::CreatePackage(nullptr, TEXT("Other")), TEXT("Stone"), RF_Public) UTexture;
    TArray<FMapMistake> Mistakes;
    ImportMap(
        Map,
        TEXT("Class=LevelInfo Name=LevelInfo0\n"
             "Class=Brush Name=Room Operation=Subtract Box=(0,0,0,256,256,128) Texture=VTextures.Heart\n"
             "Class=Brush Name=Hall Operation=Subtract Box=(0,0,0,64,64,64) Texture=VTextures.Stone\n"
             "Class=Brush Name=Plate Box=(0,0,0,64,4,64) Texture=VTextures.Clock\n"
             "Class=Light Name=Lamp Texture=Texture'VTextures.Glow'\n"),
        Mistakes);
    ASSERT_EQ(Mistakes.Num(), 0) << appToUtf8(*Mistakes(0).Text);
    const FPoly& Side = FindObject<ABrush>(Map, TEXT("Hall"))->Brush->Polys->PolyArray(0);
    EXPECT_EQ(FString(Side.Texture->GetPathName()), TEXT("VTextures.Stone"));
}
