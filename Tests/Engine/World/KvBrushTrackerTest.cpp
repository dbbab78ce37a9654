#include "KvLevelFixture.h"

class FTrackerTest : public FLevelTest
{
protected:
    void Move(AMover* Door, const FVector& Location)
    {
        Level->Hash->RemoveActor(Door, 0);
        Door->Location = Location;
        Level->Hash->AddActor(Door);
        Level->BrushTracker->Update(Door);
    }
    UBOOL IsClear(FLOAT Y, FLOAT Z = 64) const
    {
        return Level->Model->FastLineCheck(FVector(200, Y, Z), FVector(-200, Y, Z));
    }
    std::vector<INT> Counts() const
    {
        const UModel& Model = *Level->Model;
        return {Model.Nodes.Num(), Model.Surfs.Num(), Model.Verts.Num(), Model.Points.Num(),
                Model.Vectors.Num()};
    }
};

TEST_F(FTrackerTest, ADoorBlocksSightUntilItHasMoved)
{
    const FVector Closed(0, 0, 64), Open(0, 0, 192);
    const std::vector<INT> OldCounts = Counts();
    // Tests a door that is thinner than the wall, and one as thick as the wall.
    for (const FLOAT Thickness : {8.f, 16.f})
    {
        AMover* Door = AddDoor(Closed, FVector(48, Thickness, 64));
        Level->BrushTracker = GNewBrushTracker(Level);
        for (const FLOAT Y : {-40.f, 0.f, 40.f})
            EXPECT_FALSE(IsClear(Y));
        EXPECT_EQ(HitsAlong(FVector(-Thickness - 1, 0, 64), FVector(200, 0, 64))[0], Door);
        Move(Door, Open);
        EXPECT_TRUE(IsClear(0));
        EXPECT_THAT(HitsAlong(FVector(-200, 0, 64), FVector(200, 0, 64)), testing::IsEmpty());
        Move(Door, Closed);
        EXPECT_FALSE(IsClear(0));
        delete std::exchange(Level->BrushTracker, nullptr);
        EXPECT_TRUE(IsClear(0));
        EXPECT_EQ(Counts(), OldCounts);
        Level->Hash->RemoveActor(Door, 0);
        Level->Actors.RemoveItem(Door);
    }
}

// Script hides a wall that has been blown up. Monsters behind it see the player through the hole.
TEST_F(FTrackerTest, AWallThatIsGoneBlocksNoSight)
{
    AMover* Wall = AddDoor(FVector(0, 0, 64), FVector(48, 16, 64));
    Level->BrushTracker = GNewBrushTracker(Level);
    Wall->bHidden = 1;
    EXPECT_FALSE(IsClear(0));
    Wall->SetCollision(0, 0, 0);
    EXPECT_TRUE(IsClear(0));
    Wall->SetCollision(1, 1, 1);
    EXPECT_FALSE(IsClear(0));
    for (const UBOOL IsHidden : {0, 1}) // script can also hide the wall last
    {
        Wall->bHidden = IsHidden;
        Wall->SetCollision(0, 0, 0);
        Wall->bHidden = !IsHidden;
        Level->BrushTracker->Update(Wall); // as before the next frame
        EXPECT_EQ(IsClear(0), !IsHidden);
    }
    EXPECT_TRUE(Level->DestroyActor(Wall));
    Wall->SetCollision(1, 1, 1); // script can go on after the call of Destroy
    EXPECT_TRUE(IsClear(0));
    delete std::exchange(Level->BrushTracker, nullptr);
}

// Two halves of a door touch in the middle. The second half is added later, and uses the model of the first
// half.
TEST_F(FTrackerTest, DoorsThatTouchDontDisturbEachOther)
{
    const FVector Left(0, -24, 64), Right(0, 24, 64), Up(0, 0, 128);
    AMover* First = AddDoor(Left, FVector(24, 8, 64));
    Level->BrushTracker = GNewBrushTracker(Level);
    AMover* Second = Add<AMover>(Right);
    Second->Brush = First->Brush;
    Second->BrushScale = Second->OuterScale = GMath.UnitScale;
    Second->Rotation = First->Rotation;
    Level->BrushTracker->Update(Second);
    const auto IsShut = [&](UBOOL LeftShut, UBOOL RightShut)
    {
        EXPECT_EQ(IsClear(-24), !LeftShut);
        EXPECT_EQ(IsClear(24), !RightShut);
    };
    IsShut(1, 1);
    Level->BrushTracker->Flush(First);
    IsShut(0, 1);
    Level->BrushTracker->Update(nullptr);
    IsShut(1, 1);
    Second->Location = Right + Up;
    Level->BrushTracker->Update(Second);
    IsShut(1, 0);
    Second->Location = Right;
    Level->BrushTracker->Update(Second);
    IsShut(1, 1);

    // Each half of the door has surfaces of its own, at its own location.
    const UModel& World = *Level->Model;
    for (const FBspSurf& Surf : World.Surfs)
        for (const INT iNode : Surf.Nodes)
            if (Surf.Actor)
            {
                EXPECT_TRUE(Level->BrushTracker->IsMovingSurf(World.Nodes(iNode).iSurf));
                const FVector& Corner = World.GetCorner(World.Nodes(iNode), 0);
                EXPECT_LE(std::abs(Corner.Y - Surf.Actor->Location.Y), 24.1f);
            }
    delete std::exchange(Level->BrushTracker, nullptr);
}

// The faces of each crate divide the space in which the others stand.
TEST_F(FTrackerTest, CratesStayVisibleWhenAnotherOneMoves)
{
    const AMover* Large = AddDoor(FVector(56, 32, 32), FVector(32, 32, 32));
    const AMover* Small = AddDoor(FVector(24, -16, 16), FVector(16, 16, 16));
    AMover* Moved = AddDoor(FVector(-16, 48, 32), FVector(16, 16, 24));
    Level->BrushTracker = GNewBrushTracker(Level);
    Move(Moved, FVector(-48, 48, 32));
    for (const AMover* Crate : {Large, Small, static_cast<const AMover*>(Moved)})
        for (const FLOAT Y : {-14.f, 0.f, 14.f})
        {
            const FVector Inside = Crate->Location + FVector(0, Y, 0);
            EXPECT_FALSE(Level->Model->FastLineCheck(Inside, Inside));
        }
    delete std::exchange(Level->BrushTracker, nullptr);
}

TEST_F(FTrackerTest, ALevelWithoutWallsTakesMoversToo)
{
    Level->Model->EmptyModel(1, 0);
    Level->Model->RootOutside = 1;
    AMover* Door = AddDoor(FVector(0.f), FVector(10.f));
    Level->BrushTracker = GNewBrushTracker(Level);
    Level->BrushTracker->Update(Door);
    EXPECT_EQ(Level->Model->Nodes.Num(), 0);
    EXPECT_TRUE(IsClear(0, 0));
    delete std::exchange(Level->BrushTracker, nullptr);
}
