// Geometry, light and ways, as they follow from what is in the level.

#include <set>
#include "KvEditorTest.h"

// Both helpers read the built model of the open level, not its brushes, so a brush counts here
// only once a build has taken it in.
class FBuildCommandsTest : public FEditorTest
{
protected:
    UBOOL IsSolid(const FVector& Place)
    {
        FCheckResult Hit;
        // PointCheck returns nonzero for a free place, so the result is negated. The zero extent
        // tests a single point.
        return !Editor->EditLevel->Model->PointCheck(Hit, nullptr, Place, FVector(0, 0, 0), 0);
    }
    INT CountLitSurfaces() const
    {
        INT Count = 0;
        for (const FBspSurf& Surf : Editor->EditLevel->Model->Surfs)
            Count += Surf.iLightMap != INDEX_NONE;
        return Count;
    }
};

TEST_F(FBuildCommandsTest, HiddenBrushesCanBeLeftOut)
{
    const FVector InPillar(0, 0, 100);
    ASSERT_TRUE(IsSolid(InPillar));
    Editor->EditLevel->Actors(3)->bHiddenInEditor = 1;
    Run(TEXT("MAP REBUILD VISIBLEONLY=1"));
    EXPECT_FALSE(IsSolid(InPillar));
    // The new box lies away from the pillar, so the point stays open only if BRUSH ADD keeps
    // VISIBLEONLY=1 from the command before.
    SetBox(FVector(300, 300, 0), FVector(400, 400, 100));
    Run(TEXT("BRUSH ADD")); // builds the same way
    EXPECT_FALSE(IsSolid(InPillar));
    Run(TEXT("MAP REBUILD VISIBLEONLY=0"));
    EXPECT_TRUE(IsSolid(InPillar));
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
        // GWarn points to Failure only within this block. The BRUSH ADD below needs the usual
        // context back, or its build would throw too.
        const TScopedValue<FFeedbackContext*> Fails(GWarn, &Failure);
        EXPECT_EQ(Fail(TEXT("MAP REBUILD VISIBLEONLY=1")), TEXT("out of walls"));
    }
    SetBox(FVector(300, 300, 0), FVector(400, 400, 100));
    Run(TEXT("BRUSH ADD"));
    // The brush is still hidden, so the pillar would be missing here if the failed command had
    // left VISIBLEONLY=1 behind.
    EXPECT_TRUE(IsSolid(InPillar));
}

// The sheet sends one after the other.
TEST_F(FBuildCommandsTest, NothingIsBuiltTwice)
{
    // Returns whether the command changed the undo state. Its options are the same at each call,
    // so the result depends on what was built before.
    const auto CountChanges = [this]
    {
        const INT State = Editor->UndoTracker->GetState();
        Run(TEXT("BSP REBUILD OPTIMAL OPTGEOM ZONES BALANCE=40 PORTALBIAS=70"));
        return Editor->UndoTracker->GetState() != State;
    };
    Run(TEXT("MAP REBUILD VISIBLEONLY=0"));
    EXPECT_TRUE(CountChanges()); // another balance
    EXPECT_FALSE(CountChanges());
    // This command names no balance. It has to keep the one from the BSP command, or the next call
    // would find something to build.
    Run(TEXT("MAP REBUILD VISIBLEONLY=0"));
    EXPECT_FALSE(CountChanges());
    Run(TEXT("TRANSACTION UNDO; TRANSACTION UNDO")); // before the balance
    EXPECT_TRUE(CountChanges());
}

TEST_F(FBuildCommandsTest, LightComesFromTheLightsThatAreMeant)
{
    const auto Darkness = [this](const TCHAR* Command)
    {
        Run(Command);
        return !Editor->EditLevel->Model->LightBits.Num();
    };
    EXPECT_FALSE(Darkness(TEXT("LIGHT APPLY SELECTED=0 VISIBLEONLY=0")));
    EXPECT_TRUE(Darkness(TEXT("SELECT NONE; LIGHT APPLY SELECTED=1 VISIBLEONLY=0")));
    EXPECT_FALSE(Darkness(TEXT("ACTOR SELECT OFCLASS CLASS=Light; LIGHT APPLY SELECTED=1 VISIBLEONLY=1")));

    // A zone info stands for the lights in its zone.
    Editor->ClickLocation = FVector(200, 0, 100);
    Run(TEXT("ACTOR ADD CLASS=ZoneInfo; MAP REBUILD"));
    EXPECT_FALSE(Darkness(TEXT("ACTOR SELECT OFCLASS CLASS=ZoneInfo; LIGHT APPLY SELECTED=1 VISIBLEONLY=0")));
}

// A room without lights would be black.
TEST_F(FBuildCommandsTest, SurfacesAreBrightUntilThereIsALight)
{
    Run(TEXT("BRUSH SUBTRACT"));
    EXPECT_GT(CountLitSurfaces(), 0);
    {
        // One step holds both the deletion and the change of light, so the single undo below
        // brings back the light maps too.
        FUndoStep Step(Editor->UndoTracker, TEXT("Delete Lights"));
        Run(TEXT("ACTOR SELECT OFCLASS CLASS=Light; ACTOR DELETE"));
        Editor->NoteLightChange();
        Step.Keep();
    }
    EXPECT_EQ(CountLitSurfaces(), 0);
    Run(TEXT("TRANSACTION UNDO"));
    EXPECT_GT(CountLitSurfaces(), 0);
}

TEST_F(FBuildCommandsTest, Numbers)
{
    EXPECT_EQ(Ask(TEXT("MAP"), TEXT("BRUSHES")), TEXT("2"));
    EXPECT_EQ(Ask(TEXT("MAP"), TEXT("ZONES")), TEXT("1"));
    EXPECT_EQ(Ask(TEXT("BSP"), TEXT("POLYS")), TEXT("10")); // six walls, four sides of the pillar
    // Planes can cut a surface into several nodes, so only a lower bound is checked.
    EXPECT_GE(appAtoi(*Ask(TEXT("bsp"), TEXT("Nodes"))), 10);
    EXPECT_GE(appAtoi(*Ask(TEXT("BSP"), TEXT("MAXDEPTH"))), appAtoi(*Ask(TEXT("BSP"), TEXT("AVGDEPTH"))));
    EXPECT_GT(appAtoi(*Ask(TEXT("BSP"), TEXT("AVGDEPTH"))), 1);
    EXPECT_EQ(Ask(TEXT("LIGHT"), TEXT("COUNT")), TEXT("1"));
    EXPECT_EQ(Ask(TEXT("LIGHT"), TEXT("WEIGHT")), TEXT(""));
}

// The network that the builder makes by itself leads through a narrow door, also a closed one.
TEST_F(FBuildCommandsTest, PointsLeadFromRoomToRoom)
{
    SetBox(FVector(528, -512, 0), FVector(1552, 512, 256));
    Run(TEXT("BRUSH SUBTRACT"));
    // This pillar is as high as the room and stands across the straight line from the door, so the
    // ways must lead around it.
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
    // Follows the ways from start to end until a pass finds nothing new. One pass may not be
    // enough: if B to C is listed before A to B, C is found only in the second.
    for (size_t Before = 0; Before != Reached.size();)
    {
        Before = Reached.size();
        for (const FReachSpec& Way : Level->ReachSpecs)
            if (Reached.count(Way.Start))
                Reached.insert(Way.End);
    }
    EXPECT_TRUE(std::any_of(Reached.begin(), Reached.end(),
                            [](const AActor* Point)
                            { return Point->Location.X > 900; })); // behind the pillar
}
