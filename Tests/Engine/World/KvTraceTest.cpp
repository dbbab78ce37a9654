#include "KvLevelFixture.h"

static const FVector NoExtent(0.f);

// ---- Empty models and points on planes ---------------------------------------------------------------------

TEST_F(FWorldTest, AModelWithoutNodesIsAllOpenOrAllSolid)
{
    for (const UBOOL IsOpen : {0, 1})
    {
        UModel* Model = Build(IsOpen);
        FCheckResult Hit;
        EXPECT_EQ(Model->PointCheck(Hit, nullptr, FVector(1.f), FVector(10.f), 0), IsOpen);
        EXPECT_EQ(Model->FastLineCheck(FVector(1.f), FVector(9.f)), IsOpen);
        const auto Stop = Trace(Model, FVector(1.f), FVector(9.f));
        EXPECT_EQ(!Stop, IsOpen);
        EXPECT_TRUE(!Stop ||
                    (Stop->Time == 0 && Stop->Location == FVector(1.f) && Stop->Normal == FVector(0, 0, 1)));
        EXPECT_EQ(ZoneAt(Model, FVector(0.f)), 0);
    }
}

TEST_F(FWorldTest, APlaneBelongsToItsFront)
{
    Cut(MakeBox(FVector(-100, -100, 0), FVector(100, 100, 100)));
    UModel* Model = Build();
    const FVector OnFloor(10, 10, 0);
    FCheckResult Hit;
    EXPECT_NE(ZoneAt(Model, OnFloor), 0);
    EXPECT_TRUE(Model->FastLineCheck(OnFloor, FVector(10, 10, 50)));
    EXPECT_TRUE(Model->FastLineCheck(FVector(20, 20, 0), OnFloor));
    // The point is exactly on the plane of the floor. The line checks above count such a point as open space,
    // but a point check counts it as solid.
    EXPECT_FALSE(Model->PointCheck(Hit, nullptr, OnFloor, NoExtent, 0));
}

// ---- Line and box traces -----------------------------------------------------------------------------------

TEST_F(FWorldTest, LinesStopHalfAUnitBeforeTheWall)
{
    Cut(MakeBox(FVector(-100, -100, 0), FVector(100, 100, 100)));
    UModel* Model = Build();
    const FVector Start(0, 0, 50);
    const auto Hit = Trace(Model, Start, FVector(200, 0, 50));
    ASSERT_TRUE(Hit);
    EXPECT_THAT(Hit->Location, IsNear(FVector(99.5f, 0, 50)));
    EXPECT_THAT(Hit->Normal, IsNear(FVector(-1, 0, 0)));
    EXPECT_TRUE(Hit->BspSurf(0.1f));

    // Traces that start in solid space hit at once, even with zero length. Flag 0x10 makes them ignore the
    // solid space at their start.
    const FVector Outside(-150, 0, 50);
    EXPECT_EQ(Trace(Model, Outside, Outside)->Time, 0);
    EXPECT_EQ(Trace(Model, Outside, Start)->Time, 0);
    FCheckResult FromSolid;
    EXPECT_TRUE(Model->LineCheck(FromSolid, nullptr, Start, Outside, NoExtent, 0x10));
    EXPECT_FALSE(Model->LineCheck(FromSolid, nullptr, FVector(200, 0, 50), Outside, NoExtent, 0x10));
    EXPECT_NEAR(FromSolid.Location.X, 99.5f, 0.01f);

    // The member Item of an FCheckResult depends on the kind of check. A line check stores the index of the
    // BSP node that it has hit. A point check stores the number of a leaf of the BSP tree, which can be
    // larger than the index of any node. The function BspNode expects the index of a node, and must return
    // null for such a large number.
    FCheckResult InLeaf;
    Model->PointCheck(InLeaf, nullptr, Start, NoExtent, 0);
    InLeaf.Item = Model->Nodes.Num();
    EXPECT_EQ(InLeaf.BspNode(0), nullptr);
}

// A box that falls onto the ridge of a roof must rest on it, whether the roof is nearly flat or steep.
TEST_F(FWorldTest, BoxesRestOnRidges)
{
    for (const FLOAT Height : {0.05f, 1.f, 100.f})
    {
        Brushes.Empty();
        CutRoom();
        Add(Prism({FVector(-200, -100, 0), FVector(200, -100, 0), FVector(200, -100, 50),
                   FVector(0, -100, 50 + Height), FVector(-200, -100, 50)},
                  FVector(0, 200, 0)));
        UModel* Model = Build();
        const auto Hit = Trace(Model, FVector(0, 0, 240), FVector(0, 0, 10), FVector(10.f));
        ASSERT_TRUE(Hit);
        EXPECT_NEAR(Hit->Location.Z, 60.5f + Height, 0.2f);
        FCheckResult Deep;
        EXPECT_FALSE(Model->PointCheck(Deep, nullptr, FVector(0, 0, 51 + Height), FVector(10.f), 0));
    }
}

// ---- Scaled brushes and nearest vertices -------------------------------------------------------------------

TEST_F(FLevelTest, AScaledBrushIsHitWhereItStands)
{
    AMover* Door = AddDoor(FVector(0.f), FVector(10, 20, 30));
    Door->Location = FVector(100, 0, 0);
    Door->Rotation = FRotator(0, 0, 0);
    Door->BrushScale.Scale = FVector(2, 1, 1);
    const auto Reach = [&](const FVector& Start, const FVector& End, const FVector& Extent) -> FVector
    {
        FCheckResult Hit;
        if (Door->Brush->LineCheck(Hit, Door, End, Start, Extent, 0))
            return End;
        EXPECT_TRUE(Hit.BspSurf(Extent.X + 1));
        return Hit.Location;
    };
    for (const FVector& Extent : {FVector(0.f), FVector(5.f)})
    {
        EXPECT_THAT(Reach(FVector(300, 0, 0), FVector(0, 0, 0), Extent),
                    IsNear(FVector(120.5f + Extent.X, 0, 0)));
        EXPECT_THAT(Reach(FVector(100, 200, 0), FVector(100, 0, 0), Extent),
                    IsNear(FVector(100, 20.5f + Extent.Y, 0)));
    }
    FCheckResult Hit;
    EXPECT_FALSE(Door->Brush->PointCheck(Hit, Door, FVector(118, 0, 0), NoExtent, 0));
    EXPECT_TRUE(Door->Brush->PointCheck(Hit, Door, FVector(122, 0, 0), NoExtent, 0));
    const FBox Box = Door->Brush->GetRenderBoundingBox(Door, 1);
    EXPECT_THAT(Box.Max, IsNear(FVector(120, 20, 30)));
}

TEST_F(FLevelTest, TheNearestCornerIsFound)
{
    FVector Corner(0.f);
    INT Index = 77;
    EXPECT_EQ(Level->Model->FindNearestVertex(FVector(-300, 0, 100), Corner, 50, Index), -1);
    EXPECT_TRUE(Corner == FVector(0.f) && Index == 77);
    EXPECT_NEAR(Level->Model->FindNearestVertex(FVector(-500, -500, 240), Corner, 50, Index),
                std::sqrt(544.f), 0.01f);
    EXPECT_THAT(Corner, IsNear(FVector(-512, -512, 256)));
    EXPECT_TRUE(Level->Model->Points(Index) == Corner);
}
