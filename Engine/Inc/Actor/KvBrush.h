#pragma once
// The actors that have a shape made of polygons: brushes and movers.

#include "Actor/KvActor.h"

// How a brush changes the level's space: values of ABrush::BrushOperation
enum EBrushOperation : BYTE
{
    BRUSH_Add = 1,
    BRUSH_Subtract = 2,
};

// A shape that adds solid space to the level or subtracts it. The first brush of a level is the editor's
// builder brush.
class ENGINE_API KV_RECORD ABrush : public AActor
{
    KV_OBJECT_CLASS(ABrush, AActor, 0)
public:
#define KV_MEMBERS "Members/KvBrushMembers.h"
#include "Members/KvMembers.h"

    void PostLoad() override;
    FCoords ToLocal() const override;
    FCoords ToWorld() const override;
    UPrimitive* GetPrimitive() override;
    virtual void CopyPosRotScaleFrom(ABrush* Other);
    virtual void InitPosRotScale();

    // Computes the transformations from the brush to the world (Coords) and back (Uncoords). Either pointer
    // may be null. Returns a negative value if the brush is mirrored.
    FLOAT BuildCoords(FModelCoords* Coords, FModelCoords* Uncoords);
};
static_assert(sizeof(ABrush) == 776);

// A brush that moves between up to eight key positions, such as a door or a lift.
class ENGINE_API KV_RECORD AMover : public ABrush
{
    KV_OBJECT_CLASS(AMover, ABrush, CLASS_NativeReplication)
public:
#define KV_MEMBERS "Members/KvMoverMembers.h"
#include "Members/KvMembers.h"

    INT* GetOptimizedRepList(BYTE* Recent, void* Retirement, INT* Out, UPackageMap* Map, INT Count) override;
    void PreNetReceive() override;
    void PostNetReceive() override;
    void PostLoad() override;
    void Spawned() override;

    // Update the mover's key positions after the user has edited its properties or moved it
    void PostEditChange() override;
    void PostEditMove() override;

    // Used by the light builder: place the mover at the key where it casts shadows, then at the key where it
    // is lit, and finally back at its current key
    void PreRaytrace() override;
    void PostRaytrace() override;
    virtual void SetWorldRaytraceKey();
    virtual void SetBrushRaytraceKey();

    void MoveToKey(FLOAT& DeltaTime); // moves the mover to its target key; sets DeltaTime to the time left

private:
    void PlaceAtKey(BYTE& Key); // also limits Key to the existing keys
    UBOOL Fall(FLOAT DeltaTime, INT Key);
};
static_assert(sizeof(AMover) == 1320);
