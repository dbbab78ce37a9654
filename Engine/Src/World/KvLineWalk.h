#pragma once
// Follows a line through the leaves of a BSP tree.

#include "World/KvModel.h"

// Returns whether all leaves on a line are clear. Descends the BSP tree from the node iNode, and cuts the line at each
// plane that it crosses, so each part of the line finally lies in one leaf. TWay is the state of the descent: Enter
// returns the state on one side of a node, and IsClear tells at the end whether the leaf is clear.
template<class TWay>
static UBOOL IsLineClear(const FBspNode* Nodes, FVector End, const FVector& Start, INT iNode, TWay Way)
{
    while (iNode != INDEX_NONE)
    {
        const FBspNode& Node = Nodes[iNode];
        const FLOAT StartDistance = Node.Plane.PlaneDot(Start), EndDistance = Node.Plane.PlaneDot(End);
        const BYTE StartSide = StartDistance >= 0.f, EndSide = EndDistance >= 0.f;
        if (StartSide != EndSide)
        {
            const FVector Middle = Start + (End - Start) * (StartDistance / (StartDistance - EndDistance));
            if (!IsLineClear(Nodes, End, Middle, Node.iChild[EndSide], Way.Enter(Node, EndSide)))
                return 0;
            End = Middle;
        }
        Way = Way.Enter(Node, StartSide);
        iNode = Node.iChild[StartSide];
    }
    return Way.IsClear();
}
