// Tests the editor's commands that build the geometry, the light and the paths of a level.

#include <map>
#include <set>
#include "KvEditorTest.h"
#include "KvLightUpdate.h"

class FBuildCommandsTest : public FEditorTest
{
protected:
    UBOOL IsSolid(const FVector& Point)
    {
        FCheckResult Hit;
        return !Editor->EditLevel->Model->PointCheck(Hit, nullptr, Point, FVector(0, 0, 0), 0);
    }
    INT CountLitSurfaces() const
    {
        INT Count = 0;
        for (const FBspSurf& Surf : Editor->EditLevel->Model->Surfs)
            Count += Surf.iLightMap != INDEX_NONE;
        return Count;
    }

    // How much light arrives at each point of a surface, separately for each lamp
    struct FSurfaceLight
    {
        INT NumU = 0, NumV = 0;
        std::map<const AActor*, std::vector<BYTE>> Shares;

        bool operator==(const FSurfaceLight&) const = default;
    };
    // the light on each surface; the key is a brush and the index of one of its polygons
    using FLight = std::map<std::pair<const AActor*, INT>, FSurfaceLight>;
    FLight GetLight() const
    {
        const UModel* Model = Editor->EditLevel->Model;
        FLight Result;
        const auto Add = [&](const AActor* Brush, INT iPoly, INT iLightMap)
        {
            if (!Model->LightMap.IsValidIndex(iLightMap))
                return;
            const FLightMapIndex& Index = Model->LightMap(iLightMap);
            FSurfaceLight& Surface = Result[{Brush, iPoly}];
            Surface = {Index.IndexU, Index.IndexV, {}};
            AActor* Light;
            for (INT i = 0; const BYTE* Shares = Model->GetLight(Index, i, Light); i++)
                Surface.Shares[Light] = {Shares, Shares + Surface.NumU * Surface.NumV};
        };
        for (const FBspSurf& Surf : Model->Surfs)
            Add(Surf.Actor, Surf.iBrushPoly, Surf.iLightMap);
        for (const AActor* Actor : Editor->EditLevel->Actors)
            if (Actor && Actor->IsMovingBrush())
                for (INT i = 0; i < Actor->Brush->Polys->PolyArray.Num(); i++)
                    Add(Actor, i, Actor->Brush->Polys->PolyArray(i).MoverLightMap());
        return Result;
    }

    // Returns the surfaces whose light is wrong. To find out the right light, lights the whole level, and
    // undoes this afterwards. A surface counts as wrong only if over a third of its points differ. A few
    // differences at its edges are normal: the light there depends on how the build has cut the surface into
    // pieces.
    std::vector<std::string> FindWrongLight()
    {
        FLight Light = GetLight();
        Run(*FString::Printf(TEXT("LIGHT APPLY VISIBLEONLY=%d"), Editor->EditState.IgnoresHiddenLights));
        std::vector<std::string> Wrong;
        for (const auto& [Surface, Whole] : GetLight())
        {
            FSurfaceLight& Found = Light[Surface];
            const size_t NumPoints = Whole.NumU * Whole.NumV;
            std::vector<BYTE> IsWrong(NumPoints, Found.NumU != Whole.NumU || Found.NumV != Whole.NumV);
            for (const auto& [Lamp, Shares] : Whole.Shares)
                // Adds an empty entry to Found.Shares if this lamp has none. The loop below compares only the
                // lamps in Found.Shares, and would otherwise overlook a lamp whose light is missing.
                Found.Shares[Lamp];
            for (auto& [Lamp, Shares] : Found.Shares)
            {
                const auto It = Whole.Shares.find(Lamp);
                Shares.resize(NumPoints);
                for (size_t i = 0; i < NumPoints; i++)
                    IsWrong[i] |= std::abs(Shares[i] - (It != Whole.Shares.end() ? It->second[i] : 0)) > 4;
            }
            if (std::count(IsWrong.begin(), IsWrong.end(), 1) > INT(NumPoints) / 3)
                Wrong.push_back(appToUtf8(Surface.first->GetName()) + " " + std::to_string(Surface.second));
        }
        Run(TEXT("TRANSACTION UNDO"));
        return Wrong;
    }
};

// Each room without a way to the others is a zone. Zones beyond the limit share their properties, such as water.
TEST_F(FBuildCommandsTest, TheUserLearnsThatThereAreNoMoreZones)
{
    const auto CutRooms = [&](INT Num, FLOAT Y)
    {
        TArray<FPoly> Rooms;
        for (INT i = 0; i < Num; i++)
            Rooms += MakeBox(FVector(i * 64, Y, 0), FVector(i * 64 + 32, Y + 32, 32));
        Editor->SetBuilderBrush(Rooms, TEXT("Rooms"));
        Run(TEXT("BRUSH SUBTRACT"));
    };
    // Windows are drawn while a message is open. So the undo step must have ended.
    class FWarnAfterStep : public FTestWarn
    {
    public:
        void Serialize(const TCHAR* Text, EName Event) override
        {
            EXPECT_FALSE(GUndo);
            FTestWarn::Serialize(Text, Event);
        }
    } Prompts;
    const TScopedValue<FFeedbackContext*> Used(GWarn, &Prompts);
    CutRooms(61, 1000);
    EXPECT_THAT(Prompts.Take(), testing::IsEmpty());
    CutRooms(2, 2000);
    EXPECT_THAT(Prompts.Take(), testing::ElementsAre(testing::HasSubstr("63 zones")));
    CutRooms(1, 3000);
    EXPECT_THAT(Prompts.Take(), testing::IsEmpty()); // once is enough
}

TEST_F(FBuildCommandsTest, HiddenBrushesCanBeLeftOut)
{
    const FVector InPillar(0, 0, 100);
    ASSERT_TRUE(IsSolid(InPillar));
    Editor->EditLevel->Actors(3)->bHiddenInEditor = 1;
    Run(TEXT("MAP REBUILD VISIBLEONLY=1"));
    EXPECT_FALSE(IsSolid(InPillar));
    SetBox(FVector(300, 300, 0), FVector(400, 400, 100));
    Run(TEXT("BRUSH ADD")); // builds the level again, and must still leave out the hidden brushes
    EXPECT_FALSE(IsSolid(InPillar));
    Run(TEXT("MAP REBUILD VISIBLEONLY=0"));
    EXPECT_TRUE(IsSolid(InPillar));

    // A brush that was left out has no surfaces, but its textures aren't unused.
    Run(TEXT("TEXTURE NEW NAME=Moss CLASS=Texture USIZE=8 VSIZE=8 PACKAGE=Walls; POLY SELECT ALL; POLY "
             "SETTEXTURE"));
    const auto CountTextures = [this]
    {
        const TArray<FPoly>& Polys = Editor->EditLevel->Actors(3)->Brush->Polys->PolyArray;
        return std::ranges::count(Polys, Editor->CurrentTexture, &FPoly::Texture);
    };
    EXPECT_EQ(CountTextures(), 4); // the sides of the pillar
    Run(TEXT("MAP REBUILD VISIBLEONLY=1; POLY PURGEUNUSEDTEXTURES"));
    EXPECT_EQ(CountTextures(), 4);
    EXPECT_FALSE(IsSolid(InPillar));

    // Paths must not lead through a hidden pillar.
    for (const FLOAT X : {-200, 200})
    {
        Editor->ClickLocation = FVector(X, 0, 60);
        Run(TEXT("ACTOR ADD CLASS=PathNode"));
    }
    const TArray<FReachSpec>& Ways = Editor->EditLevel->ReachSpecs;
    Run(TEXT("PATHS DEFINE"));
    EXPECT_FALSE(IsSolid(InPillar));
    const INT NumWays = Ways.Num();
    EXPECT_GT(NumWays, 0);
    Run(TEXT("MAP REBUILD; PATHS DEFINE"));
    EXPECT_EQ(Ways.Num(), NumWays);

    Warn.Answer = 0; // the package Walls isn't saved
    // The game needs the hidden brushes, too, so a saved map has them. In the editor, nothing changes.
    for (const TCHAR* Commands : {TEXT("MAP REBUILD VISIBLEONLY=1"),
                                  TEXT("MAP REBUILD VISIBLEONLY=1; ACTOR ADD CLASS=Light; TRANSACTION UNDO")})
    {
        Run(Commands);
        const UBOOL CanRedo = Editor->UndoTracker->CanRedo();
        Run(TEXT("MAP SAVE FILE=@Map.kvnr"));
        EXPECT_EQ(Editor->UndoTracker->CanRedo(), CanRedo);
        EXPECT_FALSE(IsSolid(InPillar));
        EXPECT_FALSE(Editor->UndoTracker->IsChanged());
        Run(TEXT("MAP NEW; MAP LOAD FILE=@Map.kvnr"));
        EXPECT_TRUE(IsSolid(InPillar));
        EXPECT_FALSE(HasBrightSurfaces(Editor->EditLevel));
    }
}

// A portal divides the room into two zones. Views draw an actor only if they know its zone.
TEST_F(FBuildCommandsTest, ActorsAreInTheRightZoneAfterEachBuild)
{
    const auto ExpectRightZones = [this](INT NumZones)
    {
        ULevel* Level = Editor->EditLevel;
        EXPECT_EQ(Ask(TEXT("MAP"), TEXT("ZONES")), FString::Printf(TEXT("%i"), NumZones));
        for (INT i = 1; i < Level->Actors.Num(); i++)
            if (const AActor* Actor = Level->Actors(i))
            {
                EXPECT_EQ(Actor->Region.ZoneNumber,
                          Level->Model->PointRegion(Level->GetLevelInfo(), Actor->Location).ZoneNumber)
                    << appToUtf8(Actor->GetName());
            }
    };
    Editor->Exec(TEXT("BRUSH SET\n\nBegin Polygon Flags=8\nVertex -512, -100, 0\nVertex 512, -100, 0\n"
                      "Vertex 512, -100, 256\nVertex -512, -100, 256\nEnd Polygon\n"));
    Run(*FString::Printf(TEXT("BRUSH ADD FLAGS=%i"), PF_Portal | PF_NotSolid));
    ExpectRightZones(2);
    Run(TEXT("TRANSACTION UNDO"));
    ExpectRightZones(1);
    Run(TEXT("TRANSACTION REDO"));
    ExpectRightZones(2);
    {
        // The window "Build" runs several commands as one undo step.
        FUndoStep Step(Editor->UndoTracker, TEXT("Build"));
        Run(TEXT("BSP REBUILD OPTIMAL")); // without zones
        Step.Keep();
    }
    ExpectRightZones(1);
    Run(TEXT("TRANSACTION UNDO"));
    {
        FUndoStep Failed(Editor->UndoTracker, TEXT("Build"));
        Run(TEXT("BSP REBUILD OPTIMAL"));
    }
    ExpectRightZones(2);
}

TEST_F(FBuildCommandsTest, AFailedBuildLeavesNoSettingsBehind)
{
    struct FFailure final : FFeedbackContextWindows
    {
        UBOOL StatusUpdate(INT, INT, const TCHAR*) override { appThrowf(TEXT("out of walls")); }
    } Failure;
    const FVector InPillar(0, 0, 100);
    Editor->EditLevel->Actors(3)->bHiddenInEditor = 1;
    {
        const TScopedValue<FFeedbackContext*> Fails(GWarn, &Failure);
        EXPECT_EQ(ExpectFailure(TEXT("MAP REBUILD VISIBLEONLY=1")), TEXT("out of walls"));
    }
    SetBox(FVector(300, 300, 0), FVector(400, 400, 100));
    Run(TEXT("BRUSH ADD"));
    EXPECT_TRUE(IsSolid(InPillar));
}

// The build dialog sends several commands in a row. None of them may build again what an earlier one has
// already built.
TEST_F(FBuildCommandsTest, NothingIsBuiltTwice)
{
    const auto BuildChangesLevel = [this]
    {
        const INT State = Editor->UndoTracker->GetState();
        Run(TEXT("BSP REBUILD OPTIMAL OPTGEOM ZONES BALANCE=40 PORTALBIAS=70"));
        return Editor->UndoTracker->GetState() != State;
    };
    Run(TEXT("MAP REBUILD VISIBLEONLY=0"));
    EXPECT_TRUE(BuildChangesLevel()); // builds the geometry again, as the BALANCE setting has changed
    EXPECT_FALSE(BuildChangesLevel());
    Run(TEXT("MAP REBUILD VISIBLEONLY=0"));
    EXPECT_FALSE(BuildChangesLevel());
    // returns to the geometry that was built with the old BALANCE setting
    Run(TEXT("TRANSACTION UNDO; TRANSACTION UNDO"));
    EXPECT_TRUE(BuildChangesLevel());
}

TEST_F(FBuildCommandsTest, OnlySelectedLightsAreAppliedOnRequest)
{
    const auto IsDarkAfter = [this](const TCHAR* Command)
    {
        Run(Command);
        return !Editor->EditLevel->Model->LightBits.Num();
    };
    EXPECT_FALSE(IsDarkAfter(TEXT("LIGHT APPLY SELECTED=0 VISIBLEONLY=0")));
    EXPECT_TRUE(IsDarkAfter(TEXT("SELECT NONE; LIGHT APPLY SELECTED=1 VISIBLEONLY=0")));
    EXPECT_FALSE(IsDarkAfter(TEXT("ACTOR SELECT OFCLASS CLASS=Light; LIGHT APPLY SELECTED=1 VISIBLEONLY=1")));

    // When only selected lights are applied, a selected zone info stands for all lights in its zone.
    Editor->ClickLocation = FVector(200, 0, 100);
    Run(TEXT("ACTOR ADD CLASS=ZoneInfo; MAP REBUILD"));
    EXPECT_FALSE(
        IsDarkAfter(TEXT("ACTOR SELECT OFCLASS CLASS=ZoneInfo; LIGHT APPLY SELECTED=1 VISIBLEONLY=0")));

    // The window "Build" sends these commands as one undo step.
    Run(TEXT("ACTOR SELECT OFCLASS CLASS=Light; ACTOR HIDE SELECTED"));
    {
        FUndoStep Step(Editor->UndoTracker, TEXT("Build"));
        Run(TEXT("MAP REBUILD VISIBLEONLY=1; LIGHT APPLY SELECTED=0 VISIBLEONLY=1; PATHS DEFINE"));
        Step.Keep();
    }
    EXPECT_EQ(Editor->EditLevel->Model->LightBits.Num(), 0);
    // Each change lights the level again, and must still leave out the hidden lights.
    EXPECT_TRUE(IsDarkAfter(TEXT("BRUSH ADD")));
    EXPECT_FALSE(IsDarkAfter(TEXT("LIGHT APPLY VISIBLEONLY=0; BRUSH ADD")));
    EXPECT_TRUE(IsDarkAfter(TEXT("MAP REBUILD; LIGHT APPLY VISIBLEONLY=1; BRUSH ADD")));
    // The game needs them.
    EXPECT_TRUE(IsDarkAfter(TEXT("MAP SAVE FILE=@Map.kvnr")));
    EXPECT_FALSE(IsDarkAfter(TEXT("MAP LOAD FILE=@Map.kvnr")));
}

// A level without lights would be black, so its surfaces are shown at full brightness.
TEST_F(FBuildCommandsTest, SurfacesAreBrightUntilThereIsALight)
{
    Run(TEXT("BRUSH SUBTRACT"));
    EXPECT_GT(CountLitSurfaces(), 0);
    {
        FUndoStep Step(Editor->UndoTracker, TEXT("Delete Lights"));
        Run(TEXT("ACTOR SELECT OFCLASS CLASS=Light; ACTOR DELETE"));
        Editor->NoteLightChange();
        Step.Keep();
    }
    EXPECT_EQ(CountLitSurfaces(), 0);
    Run(TEXT("TRANSACTION UNDO"));
    EXPECT_GT(CountLitSurfaces(), 0);
}

TEST_F(FBuildCommandsTest, LightFollowsTheFlagsOfSurfaces)
{
    Editor->EditLevel->Model->Surfs(0).PolyFlags |= PF_Selected;
    const FLight Before = GetLight();
    for (const DWORD Flag :
         {PF_HighShadowDetail, PF_LowShadowDetail, PF_SpecialLit, PF_Unlit, PF_Invisible, PF_FakeBackdrop})
    {
        Run(*FString::Printf(TEXT("POLY SET SETFLAGS=%d CLEARFLAGS=0"), Flag));
        const FLight Flagged = GetLight();
        EXPECT_NE(Flagged, Before) << Flag;
        Run(TEXT("LIGHT APPLY"));
        EXPECT_EQ(Flagged, GetLight()) << Flag;
        Run(*FString::Printf(TEXT("POLY SET SETFLAGS=0 CLEARFLAGS=%d"), Flag));
        EXPECT_EQ(GetLight(), Before) << Flag;
    }
}

// A lamp is behind a banner, and above a semisolid block. The banner gets its light once it is visible from both sides,
// and the floor below the block once the block is transparent.
TEST_F(FBuildCommandsTest, LightReachesWhatFlagsOfSurfacesLetItReach)
{
    Editor->ClickLocation = FVector(-300, 0, 200);
    Run(TEXT("ACTOR ADD CLASS=Light"));
    TArray<FVector> Outline;
    for (const FVector& Corner :
         {FVector(-400, -50, 0), FVector(-400, 50, 0), FVector(-400, 50, 100), FVector(-400, -50, 100)})
        Outline.AddItem(Corner);
    TArray<FPoly> Banner = MakePrism(Outline, FVector(0.f));
    if (Banner(0).Normal.X > 0)
        Banner(0).Reverse();
    Editor->SetBuilderBrush(Banner, TEXT("Sheet"));
    Run(*FString::Printf(TEXT("BRUSH ADD FLAGS=%i"), INT(PF_NotSolid)));
    SetBox(FVector(-350, -50, 50), FVector(-250, 50, 60));
    Run(*FString::Printf(TEXT("BRUSH ADD FLAGS=%i"), INT(PF_Semisolid)));
    const TArray<AActor*>& Actors = Editor->EditLevel->Actors;
    for (const auto& [Brush, Flag] :
         {std::pair(Actors(Actors.Num() - 2), PF_TwoSided), {Actors.Last(), PF_Translucent}})
    {
        for (FBspSurf& Surf : Editor->EditLevel->Model->Surfs)
            if (Surf.Actor == Brush)
                Surf.PolyFlags |= PF_Selected;
        const FLight Before = GetLight();
        Run(*FString::Printf(TEXT("POLY SET SETFLAGS=%i CLEARFLAGS=0"), INT(Flag)));
        EXPECT_NE(GetLight(), Before) << Flag;
        EXPECT_THAT(FindWrongLight(), testing::IsEmpty()) << Flag;
        Run(*FString::Printf(TEXT("POLY SET SETFLAGS=0 CLEARFLAGS=%i"), INT(Flag)));
        EXPECT_EQ(GetLight(), Before) << Flag;
        Run(TEXT("POLY SELECT NONE"));
    }
}

TEST_F(FBuildCommandsTest, GeometryFollowsTheFlagsOfSurfaces)
{
    const FVector InPillar(0, 0, 100);
    for (FBspSurf& Surf : Editor->EditLevel->Model->Surfs)
        if (Surf.Actor == Editor->EditLevel->Actors(3))
            Surf.PolyFlags |= PF_Selected;
    Run(*FString::Printf(TEXT("POLY SET SETFLAGS=%i CLEARFLAGS=0"), INT(PF_NotSolid)));
    EXPECT_FALSE(IsSolid(InPillar));
    Run(*FString::Printf(TEXT("POLY SET SETFLAGS=0 CLEARFLAGS=%i"), INT(PF_NotSolid)));
    EXPECT_TRUE(IsSolid(InPillar));
}

// A light follows the default values of its class. Undo doesn't restore default values, so after each undone
// or redone step, the surfaces must be lit with the current ones.
TEST_F(FBuildCommandsTest, LightFollowsDefaultValues)
{
    Run(TEXT("CLASS NEW NAME=Lantern PACKAGE=Lamps PARENT=Light; ACTOR ADD CLASS=Lantern"));
    const auto CompileLantern = [this](const TCHAR* Members, INT Radius)
    {
        const FString Text = FString::Printf(
            TEXT("class Lantern expands Light;\n%s\ndefault\n{\n    LightRadius=%i\n}\n"), Members, Radius);
        Editor->Set(TEXT("SCRIPT"), TEXT("Lantern"), *Text);
        Run(TEXT("SCRIPT MAKE"));
        EXPECT_EQ(Editor->EditLevel->Actors.Last()->LightRadius, Radius);
    };
    CompileLantern(TEXT(""), 12);
    EXPECT_THAT(FindWrongLight(), testing::IsEmpty());
    // The class gets a new variable. Existing actors have no room for it, so compiling the class saves the
    // level and loads it again.
    CompileLantern(TEXT("edit int Oil;"), 30);
    EXPECT_THAT(FindWrongLight(), testing::IsEmpty());
    Run(TEXT("TRANSACTION UNDO")); // nothing to undo, as compiling has reloaded the level
    EXPECT_THAT(FindWrongLight(), testing::IsEmpty());

    Editor->EditLevel->Actors.Last()->LightRadius = 10;
    Run(TEXT("ACTOR DUPLICATE; ACTOR SETASDEFAULT"));
    EXPECT_THAT(FindWrongLight(), testing::IsEmpty());
    CompileLantern(TEXT("edit int Oil;"), 40);
    FString LastStep;
    Editor->UndoTracker->CanUndo(&LastStep);
    EXPECT_EQ(LastStep, TEXT("Duplicate Actors"));
    for (const TCHAR* Command : {TEXT("UNDO"), TEXT("UNDO"), TEXT("REDO"), TEXT("UNDO"), TEXT("REDO"),
                                 TEXT("REDO"), TEXT("UNDO"), TEXT("UNDO")})
    {
        Run(*(FString(TEXT("TRANSACTION ")) + Command));
        const FLight Light = GetLight();
        {
            FUndoStep Probe(Editor->UndoTracker,
                            // Keep isn't called for the undo step Probe, so the end of this block rolls it
                            // back. If the step were kept, it would delete the undone steps, but the next
                            // commands must be able to redo them.
                            TEXT("Probe"));
            BuildLights(Editor->EditLevel);
            EXPECT_TRUE(GetLight() == Light) << appToUtf8(Command);
        }
    }
}

// Each change computes only the light that it can affect. The result must equal lighting the whole level.
TEST_F(FBuildCommandsTest, LightIsRightAfterEachChange)
{
    const auto AddRoom = [this](FLOAT X)
    {
        SetBox(FVector(X - 300, -300, 0), FVector(X + 300, 300, 256));
        Run(TEXT("BRUSH SUBTRACT"));
        for (const FLOAT Y : {-150.f, 200.f})
        {
            Editor->ClickLocation = FVector(X, Y, 100);
            Run(TEXT("ACTOR ADD CLASS=Light"));
        }
        SetBox(FVector(X - 100, 0, 0), FVector(X - 60, 60, 128));
        Run(TEXT("BRUSH ADD"));
    };
    AddRoom(812); // this room adjoins the first one, without a wall between them
    AddRoom(2000);
    SetBox(FVector(800, -16, 0), FVector(900, 16, 100));
    Run(TEXT("BRUSH ADDMOVER; SELECT NONE"));
    const TArray<AActor*>& Actors = Editor->EditLevel->Actors;
    const auto Find = [&](const FVector& Point, UBOOL IsForBrush)
    {
        AActor* Nearest = nullptr;
        for (INT i = 2; i < Actors.Num(); i++)
            if (AActor* Actor = Actors(i); Actor && (IsForBrush ? Actor->IsBrush() : IsStaticLight(Actor)))
            {
                const auto GetPlace = [&](const AActor* Each)
                { return Each->IsBrush() ? Each->Location + Each->Brush->BoundingBox.Min : Each->Location; };
                if (!Nearest || (GetPlace(Actor) - Point).Size() < (GetPlace(Nearest) - Point).Size())
                    Nearest = Actor;
            }
        return Nearest;
    };
    const auto Move = [&](AActor* Actor, const FVector& Offset)
    {
        FUndoStep Step(Editor->UndoTracker, TEXT("Move"));
        Actor->Modify();
        Actor->Location += Offset;
        if (AMover* Mover = Cast<AMover>(Actor))
            Mover->KeyBase += Offset;
        Actor->IsStaticBrush() ? Editor->NoteBrushChange() : Editor->NoteLightChange();
        Step.Keep();
    };
    struct FCase
    {
        FVector Location;
        UBOOL IsForBrush;
        const TCHAR* Command;
        FVector Offset = FVector(0.f); // if Command is null, the test moves the actor by this vector instead
    };
    const FCase Cases[] = {
        {FVector(712, 0, 0), 1, nullptr, FVector(64, 32, 0)},
        {FVector(712, 0, 0), 1, TEXT("ACTOR DELETE")},
        {FVector(812, 200, 100), 0, nullptr, FVector(0, -64, 32)},
        {FVector(1900, 0, 0), 1, TEXT("ACTOR DUPLICATE")},
        {FVector(800, -16, 0), 1, nullptr, FVector(0, 64, 0)}, // moves the door between the rooms
        {FVector(800, -16, 0), 1, TEXT("ACTOR DELETE")},
        // Moves the pillar to the start of the build order. The room is then cut out after the pillar was
        // added, and removes it.
        {FVector(-64, -64, 0), 1, TEXT("MAP SENDTO FIRST")},
        {FVector(2000, 200, 100), 0, TEXT("ACTOR DELETE")},
    };
    for (const FCase& Case : Cases)
    {
        Run(TEXT("SELECT NONE"));
        AActor* Actor = Find(Case.Location, Case.IsForBrush);
        Actor->bSelected = 1;
        if (Case.Command)
            Run(Case.Command);
        else
            Move(Actor, Case.Offset);
        FLight Light = GetLight();
        Run(TEXT("LIGHT APPLY"));
        INT NumPoints = 0, NumWrong = 0;
        for (const auto& [Surface, Whole] : GetLight())
        {
            EXPECT_EQ(Light[Surface].NumU * Light[Surface].NumV, Whole.NumU * Whole.NumV);
            for (const auto& [Lamp, Shares] : Whole.Shares)
            {
                std::vector<BYTE>& Found = Light[Surface].Shares[Lamp];
                Found.resize(Shares.size());
                for (size_t i = 0; i < Shares.size(); i++)
                    NumWrong += std::abs(Shares[i] - Found[i]) > 4;
                NumPoints += INT(Shares.size());
            }
        }
        EXPECT_GT(NumPoints, 1000);
        // After a change, the editor computes only the light that the change can affect. It copies the rest
        // from the old light maps. So a few values may differ from those of lighting the whole level. The
        // reason is that the build cuts walls into pieces. Near the edge of a piece, the light is computed at
        // a slightly shifted position. If the change has moved this edge, the copied value belongs to the old
        // position.
        EXPECT_LE(NumWrong, NumPoints / 500) << &Case - Cases;
        Run(TEXT("TRANSACTION UNDO"));
    }
}

// A mover that the game hides throws no shadow.
TEST_F(FBuildCommandsTest, LightFollowsMoversThatTheGameHides)
{
    SetBox(FVector(100, -300, 0), FVector(120, 300, 200));
    Run(TEXT("BRUSH ADDMOVER; SELECT NONE"));
    AMover* Mover = Cast<AMover>(Editor->EditLevel->Actors.Last());
    Mover->WorldRaytraceKey = 0;
    Run(TEXT("LIGHT APPLY"));
    {
        FUndoStep Step(Editor->UndoTracker, TEXT("Hide"));
        Mover->Modify();
        Mover->bHidden = 1;
        Editor->NoteLightChange();
        Step.Keep();
    }
    EXPECT_THAT(FindWrongLight(), testing::IsEmpty());
}

// Hiding or showing a brush changes the geometry only with the next build.
TEST_F(FBuildCommandsTest, LightFollowsBrushesThatWereHidden)
{
    const auto HidePillar = [this]
    {
        Run(TEXT("SELECT NONE"));
        Editor->EditLevel->Actors(3)->bSelected = 1;
        Run(TEXT("ACTOR HIDE SELECTED"));
    };
    SetBox(FVector(2000, 0, 0), FVector(2100, 100, 100));
    // place for a new light beside the pillar, so that the pillar casts a shadow on a wall
    Editor->ClickLocation = FVector(100, 0, 100);
    Run(TEXT("ACTOR ADD CLASS=Light"));
    Editor->EditLevel->Actors.Last()->LightRadius = 255;
    HidePillar();
    Run(TEXT("MAP REBUILD VISIBLEONLY=1; MAP SAVE FILE=@Map.kvnr; MAP LOAD FILE=@Map.kvnr"));
    Run(TEXT("BRUSH SUBTRACT")); // builds all brushes, also the hidden pillar
    EXPECT_THAT(FindWrongLight(), testing::IsEmpty());

    // Hides the pillar, builds the level without it, and then shows it again. So the map is saved with a
    // pillar that is visible, but isn't part of the built geometry yet. After the map was loaded, the next
    // build adds the pillar, and must also compute its shadow.
    HidePillar();
    Run(TEXT(
        "MAP REBUILD VISIBLEONLY=1; ACTOR UNHIDE ALL; MAP SAVE FILE=@Map.kvnr; MAP LOAD FILE=@Map.kvnr"));
    Run(TEXT("BRUSH SUBTRACT"));
    EXPECT_THAT(FindWrongLight(), testing::IsEmpty());

    Run(TEXT("ACTOR UNHIDE ALL; MAP REBUILD VISIBLEONLY=1"));
    HidePillar();
    Run(TEXT("ACTOR ADD CLASS=Light; BRUSH SUBTRACT"));
    EXPECT_THAT(FindWrongLight(), testing::IsEmpty());
}

TEST_F(FBuildCommandsTest, LightIsRightAfterAnySeriesOfChanges)
{
    const TCHAR* const Commands[] = {
        TEXT("BRUSH SUBTRACT"),
        TEXT("BRUSH SUBTRACT"),
        TEXT("BRUSH ADD"),
        TEXT("BRUSH ADD FLAGS=32"),
        TEXT("BRUSH ADDMOVER"),
        TEXT("ACTOR ADD CLASS=Light"),
        TEXT("ACTOR ADD CLASS=Light"),
        TEXT("ACTOR DELETE"),
        TEXT("ACTOR DUPLICATE"),
        TEXT("ACTOR MIRROR X=-1"),
        TEXT("ACTOR MIRROR Y=-1; ACTOR APPLYTRANSFORM"),
        TEXT("ACTOR KEYFRAME NUM=1"),
        TEXT("ACTOR HIDE SELECTED"),
        TEXT("ACTOR UNHIDE ALL"),
        TEXT("MAP REBUILD VISIBLEONLY=1"),
        TEXT("MAP REBUILD VISIBLEONLY=0"),
        TEXT("MAP SENDTO FIRST"),
        TEXT("MAP BRUSH PUT"),
        TEXT("MAP SETBRUSH CSGOPER=2"),
        TEXT("POLY SELECT ALL; POLY SET SETFLAGS=128 CLEARFLAGS=0"),
        TEXT("POLY SELECT ALL; POLY SET SETFLAGS=0 CLEARFLAGS=128"),
        TEXT("TRANSACTION UNDO"),
        TEXT("TRANSACTION REDO"),
        TEXT("MAP SAVE FILE=@Map.kvnr"),
        TEXT("MAP LOAD FILE=@Map.kvnr"),
    };
    const auto Choose = [](FLOAT Low, FLOAT High) { return FLOAT(16 * appRound(appFrand(Low, High) / 16)); };
    const auto ChoosePlace = [&] { return FVector(Choose(-800, 800), Choose(-800, 800), Choose(-128, 224)); };
    Run(TEXT("MAP SAVE FILE=@Map.kvnr"));
    appSRand(38);
    for (INT i = 0; i < 2 * INT(std::size(Commands)); i++)
    {
        const FVector Corner = ChoosePlace();
        SetBox(Corner, Corner + FVector(Choose(32, 500), Choose(32, 500), Choose(32, 300)));
        Editor->ClickLocation = ChoosePlace();
        Editor->Exec(TEXT("SELECT NONE"));
        const TArray<AActor*>& Actors = Editor->EditLevel->Actors;
        for (INT j = 0; j < 2; j++)
            if (AActor* Actor = Actors(2 + appRand() % (Actors.Num() - 2)))
                Actor->bSelected = 1;
        // Runs each command twice, in a mixed order: a random choice would leave some of them out.
        const FString Command = Commands[i * 7 % std::size(Commands)];
        FString First, Second;
        if (Command.Split(TEXT("; "), &First, &Second))
            Editor->Exec(*First);
        // a command that finds nothing to change may fail
        Editor->Exec(*InFolder(Second.Len() ? *Second : *Command));
        const TArray<AActor*>& NewActors = Editor->EditLevel->Actors; // the command may have loaded a map
        if (std::any_of(NewActors.begin(), NewActors.end(),
                        [](const AActor* Actor) { return Actor && IsStaticLight(Actor); }))
        {
            EXPECT_THAT(FindWrongLight(), testing::IsEmpty()) << i << " " << appToUtf8(*Command);
        }
    }
}

// After a large map was opened and one brush moved, only the light near that brush is computed.
TEST_F(FBuildCommandsTest, LightThatAChangeDoesntReachIsNotComputed)
{
    // The test writes this brightness into all light maps. Computed light varies across a surface. So a light
    // map that still contains only this value later wasn't computed again.
    constexpr BYTE Mark = 77;
    SetBox(FVector(2000, -300, 0), FVector(2600, 300, 256));
    Run(TEXT("BRUSH SUBTRACT"));
    Editor->ClickLocation = FVector(2300, 0, 100);
    Run(TEXT("ACTOR ADD CLASS=Light; LIGHT APPLY; MAP SAVE FILE=@Map.kvnr; MAP LOAD FILE=@Map.kvnr"));
    for (BYTE& Share : Editor->EditLevel->Model->LightBits)
        Share = Mark;
    SetBox(FVector(100, 100, 0), FVector(200, 200, 100));
    Run(TEXT("BRUSH ADD"));
    // Counts the light maps that weren't computed again: they still contain only the value Mark, which the
    // test has written into all light maps. Counts only those of the brush whose smallest X coordinate is
    // MinX.
    const auto CountMarked = [&](FLOAT MinX)
    {
        INT Count = 0;
        for (const auto& [Surface, Light] : GetLight())
            for (const auto& [Lamp, Shares] : Light.Shares)
                Count += Surface.first->Brush->BoundingBox.Min.X == MinX &&
                         std::count(Shares.begin(), Shares.end(), Mark) == INT(Shares.size());
        return Count;
    };
    EXPECT_EQ(CountMarked(2000), 6);
    EXPECT_EQ(CountMarked(100), 0);

    // If computing the light would take long, it is computed only on request or when the map is saved.
    SetBox(FVector(-3000, -3000, 20000), FVector(3000, 3000, 20256));
    Run(TEXT("BRUSH SUBTRACT; SELECT NONE"));
    const INT NumLit = CountLitSurfaces();
    ABrush* Hall = static_cast<ABrush*>(Editor->EditLevel->Actors.Last());
    {
        FUndoStep Step(Editor->UndoTracker, TEXT("Fine Light"));
        Hall->Modify();
        Hall->PolyFlags |= PF_HighShadowDetail;
        Editor->NoteBrushChange();
        Editor->ClickLocation = FVector(0, 0, 20100);
        Run(TEXT("ACTOR ADD CLASS=Light"));
        Editor->EditLevel->Actors.Last()->LightRadius = 255;
        Step.Keep();
    }
    EXPECT_EQ(CountLitSurfaces(), NumLit - 6);
    EXPECT_TRUE(HasBrightSurfaces(Editor->EditLevel));
    EXPECT_EQ(CountMarked(2000), 6);
    Run(TEXT("ACTOR ADD CLASS=PathNode; TRANSACTION UNDO; MAP SAVE FILE=@BeforeRedo.kvnr"));
    EXPECT_FALSE(Editor->UndoTracker->IsChanged());
    EXPECT_TRUE(Editor->UndoTracker->CanRedo());
    Run(TEXT("TRANSACTION REDO"));
    Run(TEXT("MAP SAVE FILE=@Map.kvnr"));
    EXPECT_EQ(CountLitSurfaces(), NumLit);
    EXPECT_EQ(CountMarked(2000), 6);
    // The first undo takes back the last change, not only the light that saving has added.
    Run(TEXT("TRANSACTION UNDO; TRANSACTION UNDO"));
    EXPECT_FALSE(Hall->PolyFlags & PF_HighShadowDetail);
    Run(TEXT("TRANSACTION REDO; TRANSACTION REDO"));
    EXPECT_EQ(CountLitSurfaces(), NumLit);
    EXPECT_FALSE(Editor->UndoTracker->IsChanged());
    Run(TEXT("MAP LOAD FILE=@BeforeRedo.kvnr"));
    EXPECT_EQ(CountLitSurfaces(), NumLit);

    // The hall also keeps its light when saving builds a hidden wall there.
    SetBox(FVector(100, -2900, 20000), FVector(110, 2900, 20200));
    Run(TEXT("BRUSH ADD"));
    AActor* Wall = Editor->EditLevel->Actors.Last();
    Run(TEXT("ACTOR SELECT OFCLASS CLASS=Light; ACTOR DUPLICATE; ACTOR DUPLICATE; SELECT NONE"));
    Wall->bSelected = 1;
    Run(TEXT("ACTOR HIDE SELECTED; MAP REBUILD VISIBLEONLY=1; LIGHT APPLY"));
    EXPECT_EQ(CountLitSurfaces(), NumLit);
    Run(TEXT("MAP SAVE FILE=@Map.kvnr"));
    EXPECT_EQ(CountLitSurfaces(), NumLit);
}

// After a change whose light would have taken too long, the surfaces are bright. Further changes must not be slow.
TEST_F(FBuildCommandsTest, BrightSurfacesDontDelayChanges)
{
    FString Text;
    for (INT X = 0; X < 6 * 512; X += 512)
        for (INT Y = 0; Y < 6 * 512; Y += 512)
            Text += FString::Printf(TEXT("Class=Brush Operation=Subtract Box=(%i,%i,0,%i,%i,256)\n")
                                        TEXT("Class=Light Location=(%i,%i,200) LightRadius=80\n"),
                                    X, Y, X + 480, Y + 480, X + 240, Y + 240);
    WriteFile("Rooms.t3d", appToUtf8(*Text));
    Run(TEXT("MAP IMPORT FILE=@Rooms.t3d"));
    const auto Measure = [&](const TCHAR* Command)
    {
        const FTime Start = appSeconds();
        Run(Command);
        return (appSeconds() - Start).GetDouble();
    };
    RemoveLight(Editor->EditLevel);
    DOUBLE Quickest = 60;
    for (INT i = 0; i < 3; i++) // other programs may slow down one of the changes
        Quickest = Min(Quickest, Measure(TEXT("ACTOR ADD CLASS=Light")));
    EXPECT_TRUE(HasBrightSurfaces(Editor->EditLevel));
    EXPECT_LT(Quickest, Measure(TEXT("LIGHT APPLY")) / 8);
}

TEST_F(FBuildCommandsTest, QueriesReturnStatistics)
{
    EXPECT_EQ(Ask(TEXT("MAP"), TEXT("BRUSHES")), TEXT("2"));
    EXPECT_EQ(Ask(TEXT("MAP"), TEXT("ZONES")), TEXT("1"));
    EXPECT_EQ(Ask(TEXT("BSP"), TEXT("POLYS")), TEXT("10")); // sides: six of the room, and four of the pillar
    EXPECT_GE(appAtoi(*Ask(TEXT("bsp"), TEXT("Nodes"))), 10);
    EXPECT_GE(appAtoi(*Ask(TEXT("BSP"), TEXT("MAXDEPTH"))), appAtoi(*Ask(TEXT("BSP"), TEXT("AVGDEPTH"))));
    EXPECT_GT(appAtoi(*Ask(TEXT("BSP"), TEXT("AVGDEPTH"))), 1);
    EXPECT_EQ(Ask(TEXT("LIGHT"), TEXT("COUNT")), TEXT("1"));
    EXPECT_EQ(Ask(TEXT("LIGHT"), TEXT("WEIGHT")), TEXT(""));
}

// The navigation points that are placed automatically connect rooms through a narrow door, even if it is
// closed.
TEST_F(FBuildCommandsTest, NavigationPointsConnectRooms)
{
    SetBox(FVector(528, -512, 0), FVector(1552, 512, 256));
    Run(TEXT("BRUSH SUBTRACT"));
    SetBox(FVector(800, -200, 0), FVector(900, 100, 256));
    Run(TEXT("BRUSH ADD"));
    SetBox(FVector(512, -32, 0), FVector(528, 32, 112));
    Run(TEXT(
        "BRUSH SUBTRACT; BRUSH ADDMOVER; ACTOR SELECT OFCLASS CLASS=PathNode; ACTOR DELETE; PATHS BUILD"));
    const ULevel* Level = Editor->EditLevel;
    std::set<const AActor*> Reached;
    for (const AActor* Actor : Level->Actors)
        if (Actor && Actor->IsA(APlayerStart::StaticClass()))
            Reached.insert(Actor);
    for (size_t Before = 0; Before != Reached.size();)
    {
        Before = Reached.size();
        for (const FReachSpec& Way : Level->ReachSpecs)
            if (Reached.count(Way.Start))
                Reached.insert(Way.End);
    }
    EXPECT_TRUE(std::any_of(Reached.begin(), Reached.end(),
                            [](const AActor* Point)
                            { return Point->Location.X > 900; })); // a navigation point behind the pillar
}
