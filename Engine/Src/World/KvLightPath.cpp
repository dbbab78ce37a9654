// Light rays between a light and the surfaces and actors that it reaches.

#include "World/KvLightPath.h"
#include "Actor/KvBrush.h"
#include "KvLineWalk.h"
#include "Level/KvLevel.h"
#include "World/KvBrushTracker.h"

// Returns whether a wall belongs to a mover that is visible
static UBOOL IsVisibleMover(const ULevel& Level, INT iSurf)
{
    const ABrush* Mover = Level.Model->Surfs(iSurf).Actor;
    return Level.BrushTracker && Level.BrushTracker->IsMovingSurf(iSurf) && !(Mover && Mover->bHidden);
}

// The state of a descent through the BSP tree, which tells at its end whether light passes through the leaf. A solid
// leaf that has a zone is inside a transparent brush. This isn't true for the leaves inside a mover: their zone is that
// of the space around it.
struct FLightWay
{
    const ULevel* Level;
    INT iWall = INDEX_NONE; // surface of the last node that separates solid from open space
    UBOOL IsOpen;           // whether the way leads to the open side of that node
    BYTE iZone = 0;         // the zone on the side of the last node

    FLightWay Enter(const FBspNode& Node, BYTE Side) const
    {
        return Node.NodeFlags & NF_NotSolid ? FLightWay{Level, iWall, IsOpen, Node.iZone[Side]}
                                            : FLightWay{Level, Node.iSurf, Side, Node.iZone[Side]};
    }
    UBOOL IsClear() const
    {
        return IsOpen || (iZone && (iWall == INDEX_NONE || !IsVisibleMover(*Level, iWall)));
    }
};

UBOOL HasLightPath(const ULevel& Level, const FVector& Start, const FVector& End)
{
    guard(HasLightPath);
    const UModel& Model = *Level.Model;
    return IsLineClear(Model.Nodes.GetData(), End, Start, Model.Nodes.Num() ? 0 : INDEX_NONE,
                       FLightWay{&Level, INDEX_NONE, Model.RootOutside != 0, 0});
    unguard;
}

FVector FindOpenPoint(const ULevel& Level, const FVector& Point, const FVector& Reach)
{
    guard(FindOpenPoint);
    if (HasLightPath(Level, Point, Point))
        return Point;
    for (const FLOAT Part : {0.125f, 0.25f, 0.5f, 1.f})
        for (const FLOAT X : {0.f, Part, -Part})
            for (const FLOAT Y : {0.f, Part, -Part})
                for (const FLOAT Z : {0.f, Part, -Part})
                    if (const FVector Beside = Point + FVector(X, Y, Z) * Reach;
                        HasLightPath(Level, Beside, Beside))
                        return Beside;
    return Point;
    unguard;
}

FVector FLitSurface::GetLitNormal(const AActor* Light, const FVector& Point) const
{
    const UBOOL IsFromBehind = ((Light->Location - Point) | Normal) < 0.f;
    return IsFromBehind && (PolyFlags & (PF_TwoSided | PF_Portal)) == PF_TwoSided ? -Normal : Normal;
}

FLOAT FLitSurface::GetShare(AActor* Light, const FVector& Point) const
{
    return GetLightShare(Light, Point, GetLitNormal(Light, Point));
}

FVector FLitSurface::GetRayEnd(const AActor* Light, const FVector& Point) const
{
    return Point - Normal + GetLitNormal(Light, Point);
}
