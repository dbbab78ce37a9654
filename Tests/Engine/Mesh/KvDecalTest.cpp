/*
 * Checks which surfaces and BSP nodes a decal marks, and that its marks follow a mover and vanish
 * with the decal. The fixture builds a room with a pit and a lift. Each test places a decal with
 * MakeMark and calls Attach, which fills the decal's SurfList and the Decals of the surfaces. The
 * results are then read straight from the level's model.
 */
#include <set>
#include "KvEngineTest.h"
#include "KvTestLevel.h"
#include "KvTestViewport.h"

// A room with a pit, which splits the floor into several BSP nodes
class FDecalTest : public FEngineTest
{
protected:
    FDecalTest()
        : Level(Engine, {u"#"},
                [this](FTestLevel& New)
                {
                    New.Cut(FVector(0, 0, 0), FVector(512, 512, 256));
                    New.Cut(FVector(200, 200, -64), FVector(300, 300, 0));
                    Lift = New.AddMover(FVector(400, 100, 20), FVector(50, 50, 10));
                })
    {
        Engine->Client = new (UObject::GetTransientPackage()) UTestClient;
        Engine->Client->Decals = 1;
        Picture = new (UObject::GetTransientPackage()) UTexture;
        Picture->Init(64, 64);
        // The garbage collector doesn't see a plain C++ member such as Picture, so the texture has
        // to be rooted.
        Picture->AddToRoot();
    }

    // Spawns a decal above the floor. The decal faces up, away from the surface that it marks.
    ADecal* MakeMark(const FVector& Point, INT Spread = 0)
    {
        ADecal* Mark = Level.Spawn<ADecal>(Point);
        Mark->Rotation.Pitch = 16384;
        Mark->Texture = Picture;
        Mark->MultiDecalLevel = Spread;
        return Mark;
    }
    INT CountMarks()
    {
        INT Count = 0;
        for (const FBspSurf& Surf : Level->Model->Surfs)
            Count += Surf.Decals.Num();
        return Count;
    }
    // A point is inside a convex polygon if it lies on the same side of every edge, so NumLeft
    // must be 0 or NumVertices; this accepts both windings. The last edge asks for corner
    // NumVertices, which has to be corner 0 again. A node without vertices would pass as 0 == 0,
    // hence the first check.
    UBOOL IsInNode(const FBspNode& Node, const FVector& Point)
    {
        const auto Corner = [&](INT i) { return Level->Model->GetCorner(Node, i); };
        INT NumLeft = 0;
        for (INT i = 0; i < Node.NumVertices; i++)
            NumLeft += (((Corner(i + 1) - Corner(i)) ^ (Point - Corner(i))) | Node.Plane) > 0;
        return Node.NumVertices && (NumLeft == 0 || NumLeft == Node.NumVertices);
    }

    // The function passed to Level's constructor sets this pointer. It stands before Level because
    // members are initialized in order: an initializer on a later member would overwrite the
    // pointer.
    AMover* Lift;
    FTestLevel Level;
    UTexture* Picture;
};

TEST_F(FDecalTest, AMarkListsTheNodesThatItOverlaps)
{
    size_t MostNodes = 0;
    for (const FVector& Location : {FVector(190, 190, 10), FVector(310, 310, 10), FVector(60, 60, 10)})
    {
        ADecal* Mark = MakeMark(Location);
        Mark->Attach(64, FVector(1, 0.3f, 0));
        ASSERT_EQ(Mark->SurfList.Num(), 1);
        const FBspSurf& Floor = Level->Model->Surfs(Mark->SurfList(0));
        const FDecal& Decal = Floor.Decals(0);
        EXPECT_NEAR((Decal.Vertices[1] - Decal.Vertices[0]).Size(), 64, 0.01f);
        EXPECT_NEAR(Decal.Vertices[0].Z, 0, 0.01f);

        // Finds the expected nodes by brute force: 50 x 50 points at the centers of a grid's
        // cells. For example, i = 51 is row 1, column 1, which is 1.5 / 50 = 0.03 along both
        // edges.
        std::set<INT> Expected;
        constexpr INT Steps = 50;
        for (INT i = 0; i < Steps * Steps; i++)
        {
            const FVector Point = Decal.Vertices[0] +
                                  (Decal.Vertices[1] - Decal.Vertices[0]) * ((i / Steps + 0.5f) / Steps) +
                                  (Decal.Vertices[3] - Decal.Vertices[0]) * ((i % Steps + 0.5f) / Steps);
            for (const INT iNode : Floor.Nodes)
                if (IsInNode(Level->Model->Nodes(iNode), Point))
                    Expected.insert(iNode);
        }
        EXPECT_EQ(std::set<INT>(Decal.Nodes.begin(), Decal.Nodes.end()), Expected);
        MostNodes = Max(MostNodes, Expected.size());
        Level->DestroyActor(Mark);
    }
    // Without a mark that spans two nodes, the comparison above would prove little.
    EXPECT_GE(MostNodes, 2u);
}

TEST_F(FDecalTest, AMarkInAPitDoesNotReachTheFloorAbove)
{
    ADecal* Mark = MakeMark(FVector(205, 250, -60), 4); // its square goes on inside the pit's wall
    Mark->Attach(64, FVector(1, 0, 0));
    EXPECT_EQ(Mark->SurfList.Num(), 1);
}

TEST_F(FDecalTest, MarksOnALiftMoveWithIt)
{
    Level->BrushTracker = GNewBrushTracker(Level.Get());
    ADecal* Mark = MakeMark(FVector(400, 100, 50));
    Mark->Attach(64, FVector(1, 0, 0));
    ASSERT_EQ(Mark->SurfList.Num(), 1);
    const FBspSurf& Top = Level->Model->Surfs(Mark->SurfList(0));
    ASSERT_EQ(Top.Actor, Lift);
    // This must be a copy, as Update changes the vertices in place. Top stays a reference and
    // shows the new values.
    const FVector Corner = Top.Decals(0).Vertices[0];
    Lift->Location.Z += 40;
    Lift->Rotation.Yaw = 16384; // a quarter turn around (400, 100)
    Level->BrushTracker->Update(Lift);
    const FVector Moved = Top.Decals(0).Vertices[0];
    // A quarter turn takes the offset (x, y) to (-y, x): a corner at (432, 68) has the offset (32,
    // -32) and lands at (432, 132).
    EXPECT_NEAR(Moved.X, 400 - (Corner.Y - 100), 0.01f);
    EXPECT_NEAR(Moved.Y, 100 + (Corner.X - 400), 0.01f);
    EXPECT_NEAR(Moved.Z, Corner.Z + 40, 0.01f);
    ASSERT_EQ(Top.Nodes.Num(), 1);
    ASSERT_EQ(Top.Decals(0).Nodes.Num(), 1);
    EXPECT_EQ(Top.Decals(0).Nodes(0), Top.Nodes(0));
}

TEST_F(FDecalTest, DestroyedDecalsLeaveNoMarks)
{
    INT NumSeen = 0;
    for (INT i = 0; i < 1000; i++)
    {
        // As 31 and 37 have no common factor, all 1000 positions differ. At most 48 of them (6
        // values of X times 8 of Y) are above the pit.
        ADecal* Mark = MakeMark(FVector(FLOAT(i % 31 * 16 + 5), FLOAT(i % 37 * 13 + 5), 10), i % 5);
        Mark->Attach(64, FVector(0, 0, 0));
        NumSeen += CountMarks() > 0;
        Level->DestroyActor(Mark);
    }
    // Some decals are above the pit. They don't reach its floor, so they leave no mark.
    EXPECT_GE(NumSeen, 900);
    EXPECT_EQ(CountMarks(), 0);

    // Destroying a decal removes its marks even if script didn't.
    ADecal* Mark = MakeMark(FVector(60, 60, 10));
    // The decal is 10 above the floor, so a reach of 5 is too short and 64 is enough.
    EXPECT_FALSE(Mark->Attach(5, FVector(0, 0, 0)));
    Mark->Attach(64, FVector(0, 0, 0));
    EXPECT_EQ(CountMarks(), 1);
    Mark->ConditionalDestroy();
    EXPECT_EQ(CountMarks(), 0);
}
