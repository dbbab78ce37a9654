#pragma once
// Brushes and movers.

#include "Actor/KvActor.h"

// A shape that adds to or cuts from the world. The first one of a level is the editor's builder brush.
class ENGINE_API KV_RECORD ABrush : public AActor
{
    KV_OBJECT_CLASS(ABrush, AActor, 0)
public:
#define KV_MEMBERS "Members/KvBrushMembers.h"
#include "KvRecordMembers.h"

    FCoords ToLocal() const override;
    FCoords ToWorld() const override;
    UPrimitive* GetPrimitive() const override;
    void InitPosRotScale();

    // The way into the world and back, for points and for directions. Returns -1 for a mirrored brush, 0 for a flat one.
    FLOAT BuildCoords(FModelCoords* Coords, FModelCoords* Uncoords) const;
};
static_assert(sizeof(ABrush) == 776);

// A brush that moves between up to eight places: doors, lifts.
class ENGINE_API KV_RECORD AMover : public ABrush
{
    KV_OBJECT_CLASS(AMover, ABrush, CLASS_NativeReplication)
public:
#define KV_MEMBERS "Members/KvMoverMembers.h"
#include "KvRecordMembers.h"
};
static_assert(sizeof(AMover) == 1320);
