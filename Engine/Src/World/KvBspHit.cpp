// Finds the BSP node that a trace has hit.

#include "Engine.h"

// Returns whether a point lies in a BSP node's polygon. Vertices can be in either order.
static UBOOL IsInPolygon(const UModel& Model, const FBspNode& Node, const FVector& Point, FLOAT Tolerance)
{
    FLOAT Sign = 1.f;
    // Starting at the last corner makes the first pass test the edge that closes the polygon.
    FVector Last = Model.GetCorner(Node, Node.NumVertices - 1);
    for (INT i = 0; i < Node.NumVertices; i++)
    {
        const FVector Next = Model.GetCorner(Node, i);
        // This lies in the node's plane at right angles to the edge. At unit length, the dot
        // product below is a distance that can be compared with Tolerance.
        FVector Inside = Node.Plane ^ (Next - Last);
        Inside.Normalize();
        if (((Point - Next) | Inside) * Sign < -Tolerance)
        {
            // Only the first edge may flip the sign, which sets the vertex order that later edges
            // must agree with.
            if (i)
                return 0;
            Sign = -1.f;
        }
        Last = Next;
    }
    return 1;
}

FBspNode* FCheckResult::BspNode(FLOAT Tolerance) const
{
    guard(FCheckResult::BspNode);
    UModel* Model = Cast<UModel>(Primitive);
    if (!Model || !Model->Nodes.IsValidIndex(Item))
        return nullptr;
    FVector Point = Location, Facing = Normal;
    if (Actor && Actor->IsA(AMover::StaticClass()))
    {
        Point = Point.TransformPointBy(Actor->ToLocal());
        // If the mover is scaled, its normals have the inverse scale.
        Facing = Facing.TransformVectorBy(Actor->ToWorld().Transpose()).SafeNormal();
    }
    FBspNode* Last = nullptr;
    INT NumSeen = 0;
    // NumSeen ends the walk even if the iPlane links form a loop.
    for (INT iNode = Item; iNode != INDEX_NONE && NumSeen < Model->Nodes.Num(); NumSeen++)
    {
        FBspNode* Node = &Model->Nodes(iNode);
        // Nodes without vertices have no corners to test. For unit normals, 0.99 allows about 8
        // degrees of difference.
        if (Node->NumVertices && (Node->Plane | Facing) >= 0.99f)
        {
            Last = Node;
            if (IsInPolygon(*Model, *Node, Point, Tolerance))
                return Node;
        }
        checktext(Node->iPlane != iNode, "Node->iPlane != iNode");
        iNode = Node->iPlane;
    }
    // With zero tolerance, the last node facing the right way serves as fallback, though the point
    // is outside its polygon.
    return Tolerance != 0.f ? nullptr : Last;
    unguard;
}

FBspSurf* FCheckResult::BspSurf(FLOAT Tolerance) const
{
    guard(FCheckResult::BspSurf);
    const FBspNode* Node = BspNode(Tolerance);
    // Primitive may be no UModel, but Node is then null and Model stays unused.
    UModel* Model = static_cast<UModel*>(Primitive);
    return Node && Model->Surfs.IsValidIndex(Node->iSurf) ? &Model->Surfs(Node->iSurf) : nullptr;
    unguard;
}
