#pragma once
// What collides: the shapes that actors, models and meshes answer with when something runs into them.

#include "KvEngineTypes.h"

// One hit of a point, line or encroachment check. Lists of hits lie on a memory stack until it is popped.
struct ENGINE_API FCheckResult
{
    FCheckResult* Next = nullptr;
    AActor* Actor = nullptr;
    FVector Location{0.f};
    FVector Normal{0.f};
    UPrimitive* Primitive = nullptr;
    FLOAT Time = 1.f; // the part of the way that was free; 1 means no hit
    INT Item = INDEX_NONE;

    FCheckResult() = default;
    explicit FCheckResult(FLOAT InTime, FCheckResult* InNext = nullptr) : Next(InNext), Time(InTime) {}

    // Of a hit against a BSP model: the node whose polygon holds the place, and its surface. Null when there is none.
    // Without a tolerance, a place just beyond every edge still finds a node.
    FBspNode* BspNode(FLOAT Tolerance) const;
    FBspSurf* BspSurf(FLOAT Tolerance) const;
};
static_assert(sizeof(FCheckResult) == 44);

// The base of everything that collides, and itself an upright cylinder. The plain shapes are shared by all actors: they
// hold nothing and read the actor's collision members. Every check answers 0 when it hits, with the result filled.
class ENGINE_API KV_RECORD UPrimitive : public UObject
{
    KV_OBJECT_CLASS(UPrimitive, UObject, 0)
public:
    FBox BoundingBox;
    FSphere BoundingSphere;

    UPrimitive() : BoundingBox(0), BoundingSphere(0) {}
    void Serialize(FArchive& Ar) override;

    // Extent is half the size of the box that is placed at Location, or moves from Start to End.
    virtual INT PointCheck(FCheckResult& Result, AActor* Owner, FVector Location, FVector Extent,
                           DWORD ExtraNodeFlags);
    virtual INT LineCheck(FCheckResult& Result, AActor* Owner, FVector End, FVector Start, FVector Extent,
                          DWORD ExtraNodeFlags);

    // bExact: in the world, else in the actor's own space
    virtual FBox GetCollisionBoundingBox(const AActor* Owner, UBOOL bExact) const;
    virtual FVector GetCollisionExtent(const AActor* Owner) const;
    virtual void DrawCollisionBounds(AActor* Owner, URenderBase* Render, FSceneNode* Frame, FPlane Color,
                                     DWORD LineFlags);
    virtual void ValidateActor(AActor* Owner); // fits the actor's collision size to the primitive
};

// A cylinder that turns with the actor.
class ENGINE_API KV_RECORD UOrientedCylinder : public UPrimitive
{
    KV_OBJECT_CLASS(UOrientedCylinder, UPrimitive, 0)
public:
    INT PointCheck(FCheckResult& Result, AActor* Owner, FVector Location, FVector Extent,
                   DWORD ExtraNodeFlags) override;
    INT LineCheck(FCheckResult& Result, AActor* Owner, FVector End, FVector Start, FVector Extent,
                  DWORD ExtraNodeFlags) override;
    FBox GetCollisionBoundingBox(const AActor* Owner, UBOOL bExact) const override;
    void DrawCollisionBounds(AActor* Owner, URenderBase* Render, FSceneNode* Frame, FPlane Color,
                             DWORD LineFlags) override;
};

// An upright cylinder on an ellipse: CollisionRadiusY along X, CollisionRadius along Y.
class ENGINE_API KV_RECORD UAlignedOvalCylinder : public UPrimitive
{
    KV_OBJECT_CLASS(UAlignedOvalCylinder, UPrimitive, 0)
public:
    INT PointCheck(FCheckResult& Result, AActor* Owner, FVector Location, FVector Extent,
                   DWORD ExtraNodeFlags) override;
    INT LineCheck(FCheckResult& Result, AActor* Owner, FVector End, FVector Start, FVector Extent,
                  DWORD ExtraNodeFlags) override;
    FBox GetCollisionBoundingBox(const AActor* Owner, UBOOL bExact) const override;
    void DrawCollisionBounds(AActor* Owner, URenderBase* Render, FSceneNode* Frame, FPlane Color,
                             DWORD LineFlags) override;
};

// The same, turning with the actor.
class ENGINE_API KV_RECORD UOrientedOvalCylinder : public UAlignedOvalCylinder
{
    KV_OBJECT_CLASS(UOrientedOvalCylinder, UAlignedOvalCylinder, 0)
public:
    INT PointCheck(FCheckResult& Result, AActor* Owner, FVector Location, FVector Extent,
                   DWORD ExtraNodeFlags) override;
    INT LineCheck(FCheckResult& Result, AActor* Owner, FVector End, FVector Start, FVector Extent,
                  DWORD ExtraNodeFlags) override;
    FBox GetCollisionBoundingBox(const AActor* Owner, UBOOL bExact) const override;
    void DrawCollisionBounds(AActor* Owner, URenderBase* Render, FSceneNode* Frame, FPlane Color,
                             DWORD LineFlags) override;
};

// A box that turns with the actor.
class ENGINE_API KV_RECORD UBox : public UPrimitive
{
    KV_OBJECT_CLASS(UBox, UPrimitive, 0)
public:
    INT PointCheck(FCheckResult& Result, AActor* Owner, FVector Location, FVector Extent,
                   DWORD ExtraNodeFlags) override;
    INT LineCheck(FCheckResult& Result, AActor* Owner, FVector End, FVector Start, FVector Extent,
                  DWORD ExtraNodeFlags) override;
    FBox GetCollisionBoundingBox(const AActor* Owner, UBOOL bExact) const override;
    FVector GetCollisionExtent(const AActor* Owner) const override;
    void DrawCollisionBounds(AActor* Owner, URenderBase* Render, FSceneNode* Frame, FPlane Color,
                             DWORD LineFlags) override;
};

// A primitive with a box of its own, BoundingBox: the base of models and meshes.
class ENGINE_API KV_RECORD UBoxPrim : public UBox
{
    KV_OBJECT_CLASS(UBoxPrim, UBox, 0)
public:
    FBox GetCollisionBoundingBox(const AActor* Owner, UBOOL bExact) const override;
    FVector GetCollisionExtent(const AActor* Owner) const override;
    void ValidateActor(AActor* Owner) override;
};

// The plain shapes hold nothing of their own, so all actors share one of each.
struct ENGINE_API FCollisionShapes
{
    UPrimitive* Cylinder;
    UOrientedCylinder* OrientedCylinder;
    UAlignedOvalCylinder* AlignedOvalCylinder;
    UOrientedOvalCylinder* OrientedOvalCylinder;
    UBox* Box;

    static const FCollisionShapes& Get(); // makes them when first asked
};
