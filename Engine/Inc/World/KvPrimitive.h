#pragma once
// Collision shapes of actors, models and meshes.

#include "KvEngineTypes.h"

// The result of a point, line or encroachment check. Lists of results are allocated on a memory stack, and
// are valid until that memory is popped.
struct ENGINE_API FCheckResult
{
    FCheckResult* Next = nullptr;
    AActor* Actor = nullptr;
    FVector Location{0.f};
    FVector Normal{0.f};
    UPrimitive* Primitive = nullptr;
    FLOAT Time = 1.f; // fraction of the line before the hit; 1 means no hit
    INT Item = INDEX_NONE;

    FCheckResult() = default;
    explicit FCheckResult(FLOAT InTime, FCheckResult* InNext = nullptr) : Next(InNext), Time(InTime) {}

    // Returns the BSP node that was hit, or null if the hit isn't on a BSP model. Several nodes can lie on
    // the plane that was hit. The result is the one whose polygon contains the hit location, or is at most
    // Tolerance away from it. If there is no such polygon, the result depends on Tolerance:
    // - If Tolerance is positive, returns null.
    // - If Tolerance is 0, returns any of the nodes on this plane. A tiny rounding error can put the
    //   location just outside of every polygon, and the caller still gets a node then.
    FBspNode* BspNode(FLOAT Tolerance) const;
    FBspSurf* BspSurf(FLOAT Tolerance) const;
};
static_assert(sizeof(FCheckResult) == 44);

// The base of all collision shapes. This class itself is an upright cylinder. All actors share one object of
// each simple shape, which reads the size from the actor's collision members. The checks return 0 if there is
// a hit, which Result then describes.
class ENGINE_API KV_RECORD UPrimitive : public UObject
{
    KV_OBJECT_CLASS(UPrimitive, UObject, 0)
public:
    FBox BoundingBox;
    FSphere BoundingSphere;

    UPrimitive() : BoundingBox(0), BoundingSphere(0) {}
    void Serialize(FArchive& Ar) override;

    // Check whether a box hits the collision shape of Owner. Extent is half the size of the box, which is at
    // Location, or moves from Start to End.
    virtual INT PointCheck(FCheckResult& Result, AActor* Owner, FVector Location, FVector Extent,
                           DWORD ExtraNodeFlags);
    virtual INT LineCheck(FCheckResult& Result, AActor* Owner, FVector End, FVector Start, FVector Extent,
                          DWORD ExtraNodeFlags);

    // Returns the bounding box of the collision shape: in world space if bExact is set, otherwise in the
    // actor's coordinate system.
    virtual FBox GetCollisionBoundingBox(const AActor* Owner, UBOOL bExact) const;
    virtual FVector GetCollisionExtent(const AActor* Owner) const;
    virtual void DrawCollisionBounds(AActor* Owner, URenderBase* Render, FSceneNode* Frame, FPlane Color,
                                     DWORD LineFlags);
    virtual void ValidateActor(AActor* Owner); // sets the actor's collision size to that of the shape
};

// A collision shape: a cylinder that rotates with the actor.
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

// A collision shape: an upright elliptic cylinder. Despite its name, CollisionRadiusY is the radius along X;
// CollisionRadius is the radius along Y.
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

// A collision shape: an elliptic cylinder that rotates with the actor.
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

// A collision shape: a box that rotates with the actor.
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

// A collision shape with its own bounding box: the base of models and meshes.
class ENGINE_API KV_RECORD UBoxPrim : public UBox
{
    KV_OBJECT_CLASS(UBoxPrim, UBox, 0)
public:
    FBox GetCollisionBoundingBox(const AActor* Owner, UBOOL bExact) const override;
    FVector GetCollisionExtent(const AActor* Owner) const override;
    void ValidateActor(AActor* Owner) override;
};

// One object for each simple collision shape: four kinds of cylinders, and a box. All actors with the same
// shape share its object. This is possible because the object doesn't store a size, but reads it from the
// actor.
struct ENGINE_API FCollisionShapes
{
    UPrimitive* Cylinder;
    UOrientedCylinder* OrientedCylinder;
    UAlignedOvalCylinder* AlignedOvalCylinder;
    UOrientedOvalCylinder* OrientedOvalCylinder;
    UBox* Box;

    static const FCollisionShapes& Get(); // returns the collision shapes, and creates them at the first call
};
