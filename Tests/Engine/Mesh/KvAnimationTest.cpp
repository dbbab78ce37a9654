// Tests animations of actors: the pose in which an actor's mesh is drawn, how an animation moves the actor,
// and what a server tells its clients about it.

#include "KvMeshFixture.h"

// The test bends the arm by 45 degrees. The mesh's vertices must follow the bones at any location, rotation
// and scale of the actor.
TEST_F(FMeshTest, TheSkinFollowsTheBones)
{
    Actor->PlayAnim(TEXT("Bend"), 0, 1, 0, 0, ANIM_Whole, NAME_None);
    Actor->AnimPosition = 0.5f;
    Actor->DrawScale = 2;
    Actor->Rotation.Yaw = 16384;
    Actor->Location = FVector(100, 0, 50);
    const std::vector<FVector> Points = GetPoints(Arm, Actor);
    const FLOAT Far = 19 * std::sqrt(0.5f), Near = 13 * std::sqrt(0.5f);
    EXPECT_LT(GetDistance(Points, FVector(100 - 2 * Near, 2 * (20 + Far), 50 + 6)), 0.05f);
    EXPECT_LT(GetDistance(Points, FVector(100 - 2 * Far, 2 * (20 + Near), 50 - 6)), 0.05f);
    EXPECT_NEAR(GetBend(Actor), 90 + 45, 0.1f);

    // An object that is attached to the hand points the same way as the hand, and isn't mirrored.
    const FVector Ahead = FVector(1, 0, 0).TransformPointBy(Arm->AttachCoords) -
                          FVector(0, 0, 0).TransformPointBy(Arm->AttachCoords);
    const FVector Up = FVector(0, 0, 1).TransformVectorBy(Arm->AttachCoords);
    EXPECT_LT((Ahead - FVector(-std::sqrt(0.5f), std::sqrt(0.5f), 0)).Size(), 0.01f);
    EXPECT_LT((Up - FVector(0, 0, 1)).Size(), 0.01f);
}

// At any frame rate, a tween is half finished after half of its time.
TEST_F(FMeshTest, TweensTakeTheirTimeAtAnyRate)
{
    for (const INT Rate : {10, 30, 200})
    {
        Actor->PlayAnim(TEXT("Rest"), 0, 1, 0, 0, ANIM_Whole, NAME_None);
        GetPoints(Arm, Actor);
        Actor->PlayAnim(TEXT("Bent"), 0, 0, 1, 0, ANIM_Whole, NAME_None);
        for (INT i = 0; i < Rate / 2; i++)
        {
            Level.Run(1.f / Rate, 1.f / Rate);
            GetPoints(Arm, Actor);
            GetPoints(Arm, Actor);
        }
        EXPECT_NEAR(GetBend(Actor), 45, 1) << Rate;
        Level.Run(0.7f, 0.1f);
        EXPECT_NEAR(GetBend(Actor), 90, 0.1f) << Rate;
    }
}

TEST_F(FMeshTest, AnimationsOfTheRootBoneMoveTheActor)
{
    for (const INT Rate : {7, 30, 200})
    {
        Level->FarMoveActor(Actor, FVector(0, 0, 0));
        for (const TCHAR* Name : {TEXT("Lunge"), TEXT("Dodge"), TEXT("Rest")})
        {
            Actor->PlayAnim(Name, 0, 1, 0, 0, ANIM_Whole,
                            FName(Name) == FName(TEXT("Rest")) ? FName(NAME_None) : FName(TEXT("Move")));
            Level.Run(1, 1.f / Rate);
        }
        EXPECT_LT((Actor->Location - FVector(80, 60, 0)).Size(), 0.1f) << Rate;
    }

    // The looping animation "Lunge" moves the actor forward. When it is stopped and started again, the mesh
    // returns to its first pose. The actor must stay where the lunge has taken it.
    Level->FarMoveActor(Actor, FVector(0, 0, 0));
    for (const INT Round : {1, 2})
    {
        Actor->PlayAnim(TEXT("Lunge"), 1, 1, 0, 0, ANIM_Whole, TEXT("Move"));
        GetPoints(Arm, Actor); // the player sees the first pose, then looks away
        Level.Run(0.25f, 0.05f);
        Actor->PlayAnim(NAME_None, 0, 1, 0, 0, ANIM_Whole, NAME_None);
        EXPECT_GT(Actor->Location.X, 30.f * FLOAT(Round));
    }

    // The actor lunges on the spot while nobody looks. When it begins to move, it must not jump.
    Level->FarMoveActor(Actor, FVector(0, 0, 0));
    for (const FName Bone : {FName(NAME_None), FName(TEXT("Move"))})
    {
        EXPECT_EQ(Actor->Location.X, 0);
        Actor->PlayAnim(TEXT("Lunge"), 1, 1, 0, 0, ANIM_Whole, Bone);
        Level.Run(0.2f, 0.05f);
    }
    EXPECT_NEAR(Actor->Location.X, 36, 1);
}

// An animation channel moves its own bones only. When it ends, the actor's animation moves them again.
TEST_F(FMeshTest, AChannelMovesItsBonesAlone)
{
    Actor->PlayAnim(TEXT("Rest"), 0, 1, 0, 0, ANIM_Whole, NAME_None);
    Actor->PlayAnim(TEXT("Bend"), 0, 1, 0, 0, ANIM_Last, TEXT("Lower"));
    ASSERT_EQ(Actor->AnimChannels.Num(), 1);
    AActor* Channel = Actor->AnimChannels(0);
    EXPECT_EQ(Actor->AnimSequence, FName(TEXT("Rest")));
    Level.Run(0.25f, 0.05f);
    GetPoints(Arm, Actor);
    EXPECT_NEAR(GetBend(Actor), 45, 1);

    // A dedicated server draws nothing, so here it is enough to ask for a bone. The notify of "Bend" does so before
    // the animation ends, which must not prevent the event AnimEnd.
    Level.Run(0.5f, 0.03f);
    EXPECT_EQ(Field<INT>(Actor, TEXT("NumEnds")), 2);
    EXPECT_NEAR(GetBend(Actor), 0, 0.1f);
    EXPECT_TRUE(Channel->bDeleteMe);
    EXPECT_EQ(Actor->AnimChannels.Num(), 0);

    // A new animation channel replaces the channels of the same bone and of the bones below it, unless its
    // type is ANIM_First.
    for (const auto& [Type, Bone, Count] : {std::tuple(ANIM_Last, TEXT("Hand"), 1),
                                            {ANIM_Last, TEXT("Lower"), 1},
                                            {ANIM_First, TEXT("Hand"), 2}})
    {
        Actor->PlayAnim(TEXT("Bend"), 1, 1, 0, 0, Type, Bone);
        EXPECT_EQ(Actor->AnimChannels.Num(), Count);
    }
    EXPECT_EQ(Actor->AnimChannels(0)->ChannelBone, 2);
    Actor->PlayAnim(TEXT("Rest"), 0, 1, 0, 0, ANIM_Whole, NAME_None);
    EXPECT_EQ(Actor->AnimChannels.Num(), 0);
}

// The cache finds an actor's pose by the index of the actor's object. A new actor can get the index of a
// destroyed one. It must not be drawn in the pose that was cached for the destroyed actor.
TEST_F(FMeshTest, NewActorsDontGetTheCachedPoseOfADestroyedOne)
{
    UClass* Class = Actor->GetClass();
    for (INT Round = 0; Round < 2; Round++)
    {
        std::vector<AActor*> Actors;
        for (INT i = 0; i < 50; i++)
        {
            Actors.push_back(MakeActor(Class));
            Actors.back()->PlayAnim(Round ? TEXT("Rest") : TEXT("Bent"), 0, 1, 0.5f, 0, ANIM_Whole,
                                    NAME_None);
            EXPECT_NEAR(GetBend(Actors.back()), Round ? 0 : 90, 0.1f);
        }
        for (AActor* Each : Actors)
            Level->DestroyActor(Each);
        Level->CleanupDestroyed(1);
    }
}

TEST_F(FMeshTest, ClientsAreToldOfEachAnimation)
{
    const auto Play = [this](const TCHAR* Name, UBOOL MustLoop, FLOAT Rate = 1)
    {
        EXPECT_TRUE(Actor->PlayAnim(Name, MustLoop, Rate, -1, 0, ANIM_Whole, NAME_None));
        return Actor->SimAnim;
    };
    EXPECT_EQ(Play(TEXT("Bend"), 0), FPlane(0, 10000, 2000, 8750));
    // When the same animation is played again, only the last number in SimAnim changes, which the server
    // sends to its clients. This tells clients to play the animation again, too.
    EXPECT_EQ(Play(TEXT("Bend"), 0), FPlane(0, 10000, 2000, 8751));
    EXPECT_EQ(Play(TEXT("Bend"), 1, 100), FPlane(0, 32767, 2000, -8750));
    Actor->AnimPosition = 0.3f;
    EXPECT_EQ(Play(TEXT("Bend"), 1, 0.5f), FPlane(0, 5000, 2000, -8750));
    EXPECT_EQ(Actor->AnimPosition, 0.3f); // a looping animation that already plays isn't restarted
    Play(TEXT("None"), 0);
    EXPECT_FALSE(Actor->IsAnimating());
    EXPECT_FALSE(Actor->PlayAnim(TEXT("Dance"), 0, 1, -1, 0, ANIM_Whole, NAME_None));
}

// Tests VMeshes.Walker, from which all two-legged characters of the game are made.
TEST_F(FMeshTest, SolesStayOnTheFloor)
{
    Actor->Mesh = Cast<UMesh>(UObject::StaticLoadObject(USkeletalMesh::StaticClass(), nullptr,
                                                        TEXT("VMeshes.Walker"), nullptr, LOAD_Fatal));
    Actor->bAlignMeshToFloor = Actor->bCollideWorld = 1;
    Actor->Physics = PHYS_Walking;
    Actor->CollisionHeight = 39;
    for (const TCHAR* Name : {TEXT("Stand"), TEXT("Walk"), TEXT("Strike"), TEXT("Die")})
    {
        ASSERT_TRUE(Actor->PlayAnim(Name, 0, 1, 0, 0, ANIM_Whole, NAME_None));
        for (; Actor->AnimPosition < Actor->AnimEndPosition; Actor->AnimPosition += 0.013f)
        {
            const std::vector<FVector> Points = GetPoints(Actor->Mesh, Actor);
            const FBox Box(Points.data(), INT(Points.size()));
            EXPECT_NEAR(Box.Min.Z, -41.5f, 0.5f) << appToUtf8(Name) << " " << Actor->AnimPosition;
            const FBox Seen(Actor->Mesh->GetRenderBoundingBox(Actor, 0));
            EXPECT_TRUE(Seen.Min.X <= Box.Min.X + 0.1f && Seen.Max.Z >= Box.Max.Z - 0.1f);
        }
    }
}

// The bounding box decides whether a figure is drawn at the edge of the picture.
TEST_F(FMeshTest, BorrowedAnimationsStayInTheBoundingBox)
{
    FFigure Lender;
    const INT Upper = Lender.Bone(TEXT("Upper"), INDEX_NONE, FVector(0, 0, 0));
    const INT Lower = Lender.Bone(TEXT("Lower"), Upper, FVector(20, 0, 0));
    Lender.Box(Lower, FVector(0, -3, -3), FVector(16, 3, 3));
    Lender.Sequence(TEXT("Salute"), 2, 10, [=](FLOAT, FPose& Pose) { Pose.Turn(Lower).Pitch = 16384; });
    Lender.Sequence(TEXT("Rest"), 2, 10, [=](FLOAT, FPose& Pose) { Pose.Turn(Lower).Yaw = 16384; });
    Actor->LinkedSkelAnim = Lender.Make(Package, TEXT("Lender"))->DefaultAnim;
    ASSERT_TRUE(Actor->PlayAnim(TEXT("Salute"), 0, 1, 0, 0, ANIM_Whole, NAME_None));
    const std::vector<FVector> Points = GetPoints(Arm, Actor);
    const FBox Box(Points.data(), INT(Points.size())), Seen(Arm->GetRenderBoundingBox(Actor, 0));
    EXPECT_NEAR(Seen.Max.Z, Box.Max.Z, 0.1f);
    EXPECT_NEAR(Seen.Min.X, Box.Min.X, 0.1f);

    // Back to the figure's own animations, while it holds still: all bones move, although the bounding box only needs
    // the root.
    Actor->PlayAnim(TEXT("Rest"), 0, 0, 0, 0, ANIM_Whole, NAME_None);
    EXPECT_NEAR(GetBend(Actor), 90, 0.1f);
    Actor->LinkedSkelAnim = Arm->DefaultAnim;
    Arm->GetRenderBoundingBox(Actor, 0);
    EXPECT_NEAR(GetBend(Actor), 0, 0.1f);
}
