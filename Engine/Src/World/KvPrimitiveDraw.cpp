// Draws the outlines of collision shapes.

#include "Engine.h"
#include "View/KvRender.h"

// Hands the renderer the outline of an actor's collision shape, with one override for each kind of
// shape. The cylinders differ in two choices: their coordinates follow either the actor's position
// alone or its ToLocal transform, and the last argument is either a second radius or -1 for a
// round cylinder. The box passes its bounds together with the same transform.
void UPrimitive::DrawCollisionBounds(AActor* Owner, URenderBase* Render, FSceneNode* Frame, FPlane Color,
                                     DWORD LineFlags)
{
    guard(UPrimitive::DrawCollisionBounds);
    // CollisionRadiusY isn't a radius here but raises the centre of the cylinder along Z, so it
    // must not be passed as the last argument too.
    Render->DrawCylinder(Frame, Color, LineFlags,
                         FCoords(Owner->Location + FVector(0.f, 0.f, Owner->CollisionRadiusY)),
                         Owner->CollisionRadius, Owner->CollisionHeight, -1.f);
    unguard;
}

void UOrientedCylinder::DrawCollisionBounds(AActor* Owner, URenderBase* Render, FSceneNode* Frame,
                                            FPlane Color, DWORD LineFlags)
{
    guard(UOrientedCylinder::DrawCollisionBounds);
    Render->DrawCylinder(Frame, Color, LineFlags, Owner->ToLocal(), Owner->CollisionRadius,
                         Owner->CollisionHeight, -1.f);
    unguard;
}

void UAlignedOvalCylinder::DrawCollisionBounds(AActor* Owner, URenderBase* Render, FSceneNode* Frame,
                                               FPlane Color, DWORD LineFlags)
{
    guard(UAlignedOvalCylinder::DrawCollisionBounds);
    // The coordinates are built from the location alone, so turning the actor doesn't turn the
    // oval.
    Render->DrawCylinder(Frame, Color, LineFlags, FCoords(Owner->Location), Owner->CollisionRadius,
                         Owner->CollisionHeight, Owner->CollisionRadiusY);
    unguard;
}

void UOrientedOvalCylinder::DrawCollisionBounds(AActor* Owner, URenderBase* Render, FSceneNode* Frame,
                                                FPlane Color, DWORD LineFlags)
{
    guard(UOrientedOvalCylinder::DrawCollisionBounds);
    Render->DrawCylinder(Frame, Color, LineFlags, Owner->ToLocal(), Owner->CollisionRadius,
                         Owner->CollisionHeight, Owner->CollisionRadiusY);
    unguard;
}

void UBox::DrawCollisionBounds(AActor* Owner, URenderBase* Render, FSceneNode* Frame, FPlane Color,
                               DWORD LineFlags)
{
    guard(UBox::DrawCollisionBounds);
    Render->DrawBox(Frame, Color, LineFlags, GetCollisionBoundingBox(Owner, 0), Owner->ToLocal());
    unguard;
}
