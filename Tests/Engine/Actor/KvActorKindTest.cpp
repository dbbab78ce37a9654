// Tests which actors block each other, how actors slide along walls, and the coordinates of brushes.

#include "KvEngineTest.h"
#include "KvMathTest.h"
#include "KvTestLevel.h"

// Each test sets up its own input and compares engine results with values worked out by hand, or
// with the starting point after a round trip. Blocking and brush coordinates are checked on actors
// in a fresh test level, while the wall slide is pure vector arithmetic and needs no level.
class FActorKindTest : public FEngineTest
{
};

TEST_F(FActorKindTest, BothMustBlockEachOther)
{
    UClass* Door = MakeClass(TEXT("class Door expands Mover;\ndefault\n{\n    bNoDelete=False\n}\n"));
    FTestLevel Level(Engine);
    enum
    {
        Nothing = 0,
        World = 1,
        Actors = 2,
        Players = 4,
    };
    const auto Make = [&](UClass* Class, INT Flags)
    {
        AActor* Actor = Level.Spawn(FVector(0, 0, 0), Class);
        Actor->bCollideWorld = (Flags & World) != 0;
        // Collision with actors stays off, because all actors spawn at the origin; only the
        // blocking flags matter here.
        Actor->SetCollision(0, (Flags & Actors) != 0, (Flags & Players) != 0);
        if (Class == Door)
            Actor->Brush = new (Level->GetOuter()) UModel(nullptr, 1);
        return Actor;
    };
    UClass *Thing = ADecoration::StaticClass(), *Shot = AProjectile::StaticClass(), *Lift = Door;
    // Each side needs the flag that suits the other's kind. A shot with Actors and a thing with
    // Players block each other, but two Actors flags don't. Against a lift, the thing needs World
    // and the lift Actors, whichever is asked.
    const struct
    {
        UClass* A;
        INT FlagsA;
        UClass* B;
        INT FlagsB;
        UBOOL IsBlocked;
    } Pairs[] = {
        {Thing, Actors, Thing, Actors, 1},  {Thing, Actors, Thing, Players, 0},
        {Thing, Players, Thing, Actors, 0}, {Shot, Actors, Thing, Players, 1},
        {Shot, Actors, Thing, Actors, 0},   {Shot, Players, Shot, Players, 1},
        {Thing, World, Lift, Actors, 1},    {Thing, Actors, Lift, Actors, 0},
        {Thing, World, Lift, Players, 0},   {Lift, Actors, Thing, World, 1},
        {Lift, Actors, Thing, Actors, 0},
    };
    for (const auto& [A, FlagsA, B, FlagsB, IsBlocked] : Pairs)
        EXPECT_EQ(Make(A, FlagsA)->IsBlockedBy(Make(B, FlagsB)), IsBlocked)
            << appToUtf8(A->GetName()) << FlagsA << appToUtf8(B->GetName()) << FlagsB;
    EXPECT_TRUE(Make(Thing, World)->IsBlockedBy(Level->GetLevelInfo()));
    EXPECT_FALSE(Make(Thing, Actors)->IsBlockedBy(Level->GetLevelInfo()));

    APawn* Pawn = Level.Spawn<APawn>(FVector(0, 0, 0));
    // With these abilities cleared, each result below is a single bit: 2 from bCanFly, 64 from
    // bIsPlayer.
    Pawn->bCanWalk = Pawn->bCanSwim = Pawn->bCanJump = Pawn->bCanOpenDoors = Pawn->bCanDoSpecial = 0;
    Pawn->bCanFly = 1;
    EXPECT_EQ(Pawn->calcMoveFlags(), 2);
    Pawn->bCanFly = 0;
    Pawn->bIsPlayer = 1;
    EXPECT_EQ(Pawn->calcMoveFlags(), 64);
}

TEST_F(FActorKindTest, ASlideGoesOnAlongTheSecondWall)
{
    const FVector Ahead(1, 0, 0), Side(0, 1, 0);
    const struct
    {
        FVector Move, Wall, OldWall;
        FLOAT Time;
        FVector Result;
    } Slides[] = {
        // At an obtuse corner, the actor slides along the second wall.
        {{10, 4, 0}, {0, -1, 0}, {-0.6f, -0.8f, 0}, 0.5f, {5, 0, 0}},
        {{10, 4, 3}, {-1, 0, 0}, {0, -1, 0}, 0, {0, 0, 3}},         // the actor slides along an acute corner
        {{-10, 4, 0}, {0, -1, 0}, {-0.6f, -0.8f, 0}, 0, {0, 0, 0}}, // the actor stops, and doesn't slide back
    };
    // In the first row, removing the part into the wall turns (10, 4, 0) into (10, 0, 0), and the
    // remaining half of the move gives (5, 0, 0). In the last, (-10, 0, 0) would oppose Ahead, so
    // it becomes zero.
    for (const auto& [Move, Wall, OldWall, Time, Result] : Slides)
    {
        FVector Delta = Move;
        AActor::TwoWallAdjust(Ahead, Delta, Wall, OldWall, Time);
        EXPECT_THAT(Delta, IsNear(Result));
    }
}

TEST_F(FActorKindTest, ABrushTakesPointsToTheWorldAndBack)
{
    FTestLevel Level(Engine);
    ABrush* Brush = Level->Brush();
    Brush->Location = FVector(100, 200, 300);
    Brush->Rotation = FRotator(4000, 16384, -3000);
    Brush->PrePivot = FVector(5, 6, 7);
    Brush->BrushScale = FScale(FVector(2, 1, 0.5f), 0.3f, SHEER_XY);
    Brush->OuterScale = FScale(FVector(1, 3, 1), -0.7f, SHEER_ZX);
    // PrePivot is subtracted before scaling and rotation, so that point lands exactly on Location
    // whatever they are.
    EXPECT_THAT(Brush->PrePivot.TransformPointBy(Brush->ToWorld()), IsNear(Brush->Location));
    for (const FVector& Point : {FVector(5, 6, 7), FVector(10, 0, 0), FVector(-3, 40, 9)})
        EXPECT_LT(
            (Point.TransformPointBy(Brush->ToWorld()).TransformPointBy(Brush->ToLocal()) - Point).Size(),
            0.01f);
}
