#include "Engine.h"
#include "KvMathTest.h"
#include "KvObjectFixture.h"

class FPrimitiveTest : public FObjectTest
{
protected:
    // Makes an actor at (100, 0, 0) with a collision radius of 20 and a collision height of 40. RadiusY is
    // only for shapes that can have different widths along X and Y: it is the second radius of an oval
    // cylinder, or half the width of a box along Y.
    AActor* Make(ECollisionShape Shape, FLOAT RadiusY = 0, INT Yaw = 0)
    {
        AActor* Actor = new (Package) AActor;
        Actor->Location = FVector(100, 0, 0);
        Actor->Rotation = FRotator(0, Yaw, 0);
        Actor->CollisionRadius = 20;
        Actor->CollisionRadiusY = RadiusY;
        Actor->CollisionHeight = 40;
        Actor->CollisionShape = Shape;
        return Actor;
    }
    static UBOOL Touches(AActor* Actor, const FVector& Point, const FVector& Extent = FVector(0.f))
    {
        FCheckResult Hit;
        return !Actor->GetPrimitive()->PointCheck(Hit, Actor, Point, Extent, 0);
    }
    // Returns how far a moving body gets along X before it hits the actor, or -1 if it misses the actor.
    static FLOAT Reach(AActor* Actor, FVector Start, const FVector& Extent = FVector(0.f))
    {
        FCheckResult Hit;
        const FVector Movement(200, 0, 0);
        if (Actor->GetPrimitive()->LineCheck(Hit, Actor, Start + Movement, Start, Extent, 0))
            return -1;
        EXPECT_EQ(Hit.Actor, Actor);
        return Hit.Time * Movement.X;
    }
};

TEST_F(FPrimitiveTest, EachShapeHasItsSize)
{
    constexpr INT Quarter = 16384;
    const struct
    {
        ECollisionShape Shape;
        FLOAT RadiusY;
        INT Yaw;
        FVector Extent; // half the size of the bounding box
        UBOOL HasCorner;
    } Cases[] = {
        {COLLIDE_Cylinder, 0, Quarter, {20, 20, 40}, 0},
        {COLLIDE_OrientedCylinder, 0, Quarter, {20, 20, 40}, 0},
        {COLLIDE_Box, 0, 0, {20, 20, 40}, 1},
        {COLLIDE_Box, 60, 0, {20, 60, 40}, 1},
        {COLLIDE_Box, 60, Quarter, {60, 20, 40}, 1},
        {COLLIDE_Mesh, 0, 0, {20, 20, 40}, 0},
        {COLLIDE_AlignedOvalCylinder, 60, Quarter, {60, 20, 40}, 0},
        {COLLIDE_OrientedOvalCylinder, 60, 0, {60, 20, 40}, 0},
        {COLLIDE_OrientedOvalCylinder, 60, Quarter, {20, 60, 40}, 0},
    };
    for (const auto& Case : Cases)
    {
        AActor* Actor = Make(Case.Shape, Case.RadiusY, Case.Yaw);
        SCOPED_TRACE(testing::Message() << INT(Case.Shape) << " " << Case.RadiusY << " " << Case.Yaw);
        const FVector &Centre = Actor->Location, &Extent = Case.Extent;
        // To check a box against an oval, the engine scales space along X until the oval is a circle. This
        // also changes the width of the box, so its hits on ovals are less exact.
        const UBOOL IsOval = Case.Shape >= COLLIDE_AlignedOvalCylinder;
        const FBox Box = Actor->GetPrimitive()->GetCollisionBoundingBox(Actor, 1);
        EXPECT_LT((Box.Min - Centre + Extent).Size(), 0.1f);
        EXPECT_LT((Box.Max - Centre - Extent).Size(), 0.1f);
        for (const FVector& Axis : {FVector(1, 0, 0), FVector(0, -1, 0), FVector(0, 0, 1)})
        {
            const FLOAT Size = std::abs(Axis | Extent);
            EXPECT_TRUE(Touches(Actor, Centre + Axis * (Size - 0.1f)));
            EXPECT_FALSE(Touches(Actor, Centre + Axis * (Size + 0.1f)));
            EXPECT_TRUE(IsOval || Touches(Actor, Centre + Axis * (Size + 9.9f), FVector(10.f)));
        }
        EXPECT_EQ(Touches(Actor, Centre + Extent * 0.9f), Case.HasCorner);
        EXPECT_NEAR(Reach(Actor, FVector(0.f)), 100 - Extent.X, 0.3f);
        EXPECT_NEAR(Reach(Actor, FVector(0.f), FVector(10.f)), 90 - Extent.X, IsOval ? 10 : 0.3f);
        EXPECT_EQ(Reach(Actor, FVector(0, 0, 40)), -1);
        EXPECT_TRUE(Actor->Location == FVector(100, 0, 0) && Actor->CollisionRadiusY == Case.RadiusY);
    }
}

TEST_F(FPrimitiveTest, WhoStartsInsideIsOnlyHeldFromGoingFurtherIn)
{
    for (const ECollisionShape Shape : {COLLIDE_Cylinder, COLLIDE_Box})
    {
        AActor* Actor = Make(Shape);
        FCheckResult Hit;
        const FVector Start(85, 0, 0);
        const auto IsFree = [&](const FVector& End)
        { return Actor->GetPrimitive()->LineCheck(Hit, Actor, End, Start, FVector(5.f), 0); };
        EXPECT_TRUE(IsFree(FVector(0, 0, 0)));
        EXPECT_FALSE(IsFree(FVector(90, 0, 0)));
        EXPECT_EQ(Hit.Time, 0);
    }
}

TEST_F(FPrimitiveTest, AHitTellsWhereAndWhichWay)
{
    // For a plain cylinder, CollisionRadiusY isn't a radius: it raises the cylinder above the actor's
    // location. Here it is 5, and the collision height is 40, so the cylinder's top is at Z = 45.
    AActor* Raised = Make(COLLIDE_Cylinder, 5);
    FCheckResult Hit;
    EXPECT_FALSE(Raised->GetPrimitive()->LineCheck(Hit, Raised, FVector(100, 0, 0), FVector(100, 0, 200),
                                                   FVector(0.f), 0));
    EXPECT_NEAR(Hit.Location.Z, 45, 0.3f);
    EXPECT_THAT(Hit.Normal, IsNear(FVector(0, 0, 1)));
    EXPECT_FALSE(Raised->GetPrimitive()->PointCheck(Hit, Raised, FVector(75, 0, 0), FVector(10.f), 0));
    EXPECT_THAT(Hit.Location, IsNear(FVector(80, 0, 0)));

    // A box is hit on the side that faces the moving body, from either direction.
    AActor* Box = Make(COLLIDE_Box, 0, 16384);
    for (const FLOAT Sign : {-1.f, 1.f})
    {
        const FVector Start(100 + Sign * 100, 0, 0);
        EXPECT_FALSE(Box->GetPrimitive()->LineCheck(Hit, Box, FVector(100, 0, 0), Start, FVector(10.f), 0));
        EXPECT_NEAR(Hit.Location.X, 100 + Sign * 20, 0.2f);
        EXPECT_NEAR(Hit.Normal.X, Sign, 1e-3f);
    }
    EXPECT_FALSE(Box->GetPrimitive()->PointCheck(Hit, Box, FVector(100, 0, 45), FVector(10.f), 0));
    EXPECT_THAT(Hit.Normal, IsNear(FVector(0, 0, 1)));
    EXPECT_NEAR(Hit.Time, 5, 1e-3f);
}

TEST_F(FPrimitiveTest, ActorsTakeTheSizeOfTheirModel)
{
    AActor* Actor = Make(COLLIDE_Mesh);
    Actor->Brush = new (Package) UModel;
    Actor->Brush->BoundingBox = FBox(FVector(10, 30, 5));
    Actor->GetPrimitive()->ValidateActor(Actor);
    EXPECT_EQ(Actor->CollisionRadius, 30);
    EXPECT_EQ(Actor->CollisionRadiusY, 30);
    EXPECT_EQ(Actor->CollisionHeight, 5);
    EXPECT_TRUE(Actor->GetCylinderExtent() == FVector(10, 30, 5));
}
