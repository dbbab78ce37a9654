// Chooses the collision shapes of actors.

#include "Engine.h"

template<class T>
static T* NewShape()
{
    T* Shape = new (UObject::GetTransientPackage()) T;
    // The pointer ends up in a static variable, where the garbage collector doesn't see it; the
    // root set keeps the shape alive.
    Shape->AddToRoot();
    return Shape;
}

const FCollisionShapes& FCollisionShapes::Get()
{
    // Built once, on the first call. The order must match the members of FCollisionShapes.
    static const FCollisionShapes Shapes{NewShape<UPrimitive>(), NewShape<UOrientedCylinder>(),
                                         NewShape<UAlignedOvalCylinder>(), NewShape<UOrientedOvalCylinder>(),
                                         NewShape<UBox>()};
    return Shapes;
}

UPrimitive* AActor::GetPrimitive()
{
    // A mesh wins over a brush. COLLIDE_Mesh with neither ends in the default case below, the
    // plain cylinder.
    if (CollisionShape == COLLIDE_Mesh && Mesh)
        return Mesh;
    if (CollisionShape == COLLIDE_Mesh && Brush)
        return Brush;
    const FCollisionShapes& Shapes = FCollisionShapes::Get();
    switch (CollisionShape)
    {
    case COLLIDE_OrientedCylinder: return Shapes.OrientedCylinder;
    case COLLIDE_Box: return Shapes.Box;
    case COLLIDE_AlignedOvalCylinder: return Shapes.AlignedOvalCylinder;
    case COLLIDE_OrientedOvalCylinder: return Shapes.OrientedOvalCylinder;
    default: return Shapes.Cylinder;
    }
}

UPrimitive* ABrush::GetPrimitive()
{
    // A brush collides with its own model, whatever CollisionShape says.
    return Brush ? Brush : AActor::GetPrimitive();
}

FVector AActor::GetCylinderExtent()
{
    if (CollisionShape == COLLIDE_Mesh && Mesh)
        return Mesh->GetCollisionExtent(this);
    if (CollisionShape == COLLIDE_Mesh && Brush)
        return Brush->GetCollisionExtent(this);
    // CollisionRadiusY counts only for a box, and 0 means unset: with CollisionRadius 40, the box
    // is then as wide in Y, 40.
    const FLOAT RadiusY =
        CollisionShape == COLLIDE_Box && CollisionRadiusY != 0.f ? CollisionRadiusY : CollisionRadius;
    return FVector(CollisionRadius, RadiusY, CollisionHeight);
}
