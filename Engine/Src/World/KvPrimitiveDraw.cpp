// Collision shapes as the renderer outlines them. Nothing is drawn before there is a renderer.

#include "World/KvPrimitive.h"

void UPrimitive::DrawCollisionBounds(AActor*, URenderBase*, FSceneNode*, FPlane, DWORD) {}
void UOrientedCylinder::DrawCollisionBounds(AActor*, URenderBase*, FSceneNode*, FPlane, DWORD) {}
void UAlignedOvalCylinder::DrawCollisionBounds(AActor*, URenderBase*, FSceneNode*, FPlane, DWORD) {}
void UOrientedOvalCylinder::DrawCollisionBounds(AActor*, URenderBase*, FSceneNode*, FPlane, DWORD) {}
void UBox::DrawCollisionBounds(AActor*, URenderBase*, FSceneNode*, FPlane, DWORD) {}
