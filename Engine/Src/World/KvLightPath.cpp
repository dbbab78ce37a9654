// Light rays between a light and the surfaces and actors that it reaches.

#include "World/KvLightPath.h"
#include "Actor/KvBrush.h"
#include "Level/KvLevel.h"
#include "World/KvBrushTracker.h"
#include "World/KvModel.h"

// The last steps on the way down the BSP tree
struct FWayDown
{
    INT iWall = INDEX_NONE; // the last node that separates solid from open space
    UBOOL IsOpen;           // whether the way leads to the open side of that node
    BYTE iZone = 0;         // the zone on the side of the last node

    FWayDown Enter(const FBspNode* Nodes, INT iNode, INT Side) const
    {
        const FBspNode& Node = Nodes[iNode];
        return Node.NodeFlags & NF_NotSolid ? FWayDown{iWall, IsOpen, Node.iZone[Side]}
                                            : FWayDown{iNode, Side, Node.iZone[Side]};
    }
};

// Returns whether a wall belongs to a mover that is visible
static UBOOL IsVisibleMover(const ULevel& Level, INT iSurf)
{
    const ABrush* Mover = Level.Model->Surfs(iSurf).Actor;
    return Level.BrushTracker && Level.BrushTracker->IsMovingSurf(iSurf) && !(Mover && Mover->bHidden);
}

// Cuts a line at the planes of the BSP tree, as UModel::FastLineCheck does, and returns whether light passes
// through all leaves on the way. A solid leaf that has a zone is inside a transparent brush. This isn't true
// for the leaves inside a mover: their zone is that of the space around it.
static UBOOL IsLineClear(const ULevel& Level, const FBspNode* Nodes, FVector End, const FVector& Start,
                         INT iNode, FWayDown Way)
{
    while (iNode != INDEX_NONE)
    {
        const FBspNode& Node = Nodes[iNode];
        const FLOAT StartDistance = Node.Plane.PlaneDot(Start), EndDistance = Node.Plane.PlaneDot(End);
        const INT StartSide = StartDistance >= 0.f, EndSide = EndDistance >= 0.f;
        if (StartSide != EndSide)
        {
            const FVector Middle = Start + (End - Start) * (StartDistance / (StartDistance - EndDistance));
            if (!IsLineClear(Level, Nodes, End, Middle, Node.iChild[EndSide],
                             Way.Enter(Nodes, iNode, EndSide)))
                return 0;
            End = Middle;
        }
        Way = Way.Enter(Nodes, iNode, StartSide);
        iNode = Node.iChild[StartSide];
    }
    return Way.IsOpen ||
           (Way.iZone && (Way.iWall == INDEX_NONE || !IsVisibleMover(Level, Nodes[Way.iWall].iSurf)));
}

UBOOL HasLightPath(const ULevel& Level, const FVector& Start, const FVector& End)
{
    guard(HasLightPath);
    const UModel& Model = *Level.Model;
    const FWayDown Root{INDEX_NONE, Model.RootOutside != 0, 0};
    return Model.Nodes.Num() ? IsLineClear(Level, Model.Nodes.GetData(), End, Start, 0, Root) : Root.IsOpen;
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
    const UBOOL bFromBehind = ((Light->Location - Point) | Normal) < 0.f;
    return bFromBehind && (PolyFlags & (PF_TwoSided | PF_Portal)) == PF_TwoSided ? -Normal : Normal;
}

FLOAT FLitSurface::GetShare(AActor* Light, const FVector& Point) const
{
    return GetLightShare(Light, Point, GetLitNormal(Light, Point));
}

FVector FLitSurface::GetRayEnd(const AActor* Light, const FVector& Point) const
{
    return Point - Normal + GetLitNormal(Light, Point);
}
