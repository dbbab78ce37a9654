// Where actors and brushes stand, and the shapes that others collide with.

#include "Engine.h"

// The default bodies below give way to those of the actors' own code.
#define KV_DEFAULT __attribute__((weak))

// ---- Place -------------------------------------------------------------------------------------------------

KV_DEFAULT FCoords AActor::ToWorld() const
{
    return GMath.UnitCoords * Location * Rotation;
}

KV_DEFAULT FCoords AActor::ToLocal() const
{
    // Undoes the steps of ToWorld in the opposite order.
    return GMath.UnitCoords / Rotation / Location;
}

KV_DEFAULT FLOAT ABrush::BuildCoords(FModelCoords* Coords, FModelCoords* Uncoords) const
{
    const FCoords Forward = GMath.UnitCoords * OuterScale * Rotation * BrushScale;
    // The inverse of Forward: the same three steps, undone from last to first.
    const FCoords Back = GMath.UnitCoords / BrushScale / Rotation / OuterScale;
    // Normals need the transposed inverse to stay at right angles to their surfaces under uneven
    // scaling, so each result pairs one matrix with the transpose of the other.
    if (Coords)
        *Coords = FModelCoords(Forward, Back.Transpose());
    if (Uncoords)
        *Uncoords = FModelCoords(Back, Forward.Transpose());
    const FVector& Scale = BrushScale.Scale;
    const FLOAT Volume = Scale.X * Scale.Y * Scale.Z;
    // Tells whether the scales mirror the brush: a BrushScale of (1, -1, 1) turns the sign, and an
    // axis of 0 gives 0. The moving-brush tracker passes the result on when it transforms
    // polygons.
    return (Volume > 0.f ? 1.f : Volume < 0.f ? -1.f : 0.f) * OuterScale.Orientation();
}

// PrePivot is the point of the brush that stands at Location.
KV_DEFAULT FCoords ABrush::ToWorld() const
{
    FModelCoords Coords, Uncoords;
    BuildCoords(&Coords, &Uncoords);
    // The origin is subtracted before the axes apply. PrePivot minus this origin is Location taken
    // back to brush space, which the axes then turn into Location itself.
    Coords.PointXform.Origin = PrePivot - Location.TransformVectorBy(Uncoords.PointXform);
    return Coords.PointXform;
}

KV_DEFAULT FCoords ABrush::ToLocal() const
{
    FModelCoords Coords, Uncoords;
    BuildCoords(&Coords, &Uncoords);
    // The counterpart of ToWorld: here Location lands on PrePivot.
    Uncoords.PointXform.Origin = Location - PrePivot.TransformVectorBy(Coords.PointXform);
    return Uncoords.PointXform;
}

void ABrush::InitPosRotScale()
{
    guard(ABrush::InitPosRotScale);
    check(Brush);
    BrushScale = OuterScale = GMath.UnitScale;
    Location = PrePivot = FVector(0.f);
    Rotation = FRotator(0, 0, 0);
    unguard;
}

// ---- Shape -------------------------------------------------------------------------------------------------

KV_DEFAULT UBOOL AActor::IsBrush() const
{
    return Brush && IsA(ABrush::StaticClass());
}

KV_DEFAULT UBOOL AActor::IsMovingBrush() const
{
    // The moving-brush tracker takes only actors that pass this test.
    return IsBrush() && !bStatic;
}

// The plain shapes hold nothing of their own, so all actors share them.
template<class T>
static UPrimitive* GetSharedShape()
{
    // Each type T has its own pointer, filled on the first call. The garbage collector doesn't see
    // it, so the shape needs the root set to stay alive.
    static T* Shape = nullptr;
    if (!Shape)
    {
        Shape = new (UObject::GetTransientPackage()) T;
        Shape->AddToRoot();
    }
    return Shape;
}

UPrimitive* AActor::GetPrimitive() const
{
    if (CollisionShape == COLLIDE_Mesh && Mesh)
        return Mesh;
    if (CollisionShape == COLLIDE_Mesh && Brush)
        return Brush;
    switch (CollisionShape)
    {
    case COLLIDE_OrientedCylinder: return GetSharedShape<UOrientedCylinder>();
    case COLLIDE_Box: return GetSharedShape<UBox>();
    case COLLIDE_AlignedOvalCylinder: return GetSharedShape<UAlignedOvalCylinder>();
    case COLLIDE_OrientedOvalCylinder: return GetSharedShape<UOrientedOvalCylinder>();
    default: return GetSharedShape<UPrimitive>();
    }
}

UPrimitive* ABrush::GetPrimitive() const
{
    return Brush ? Brush : AActor::GetPrimitive();
}

FVector AActor::GetCylinderExtent() const
{
    // Asks GetPrimitive, so that the extent comes from the same shape that others collide with.
    if (CollisionShape == COLLIDE_Mesh && (Mesh || Brush))
        return GetPrimitive()->GetCollisionExtent(this);
    // A box with CollisionRadius 30 and CollisionRadiusY 10 gives 30 and 10; other shapes ignore
    // CollisionRadiusY.
    const FLOAT RadiusY =
        CollisionShape == COLLIDE_Box && CollisionRadiusY != 0.f ? CollisionRadiusY : CollisionRadius;
    return FVector(CollisionRadius, RadiusY, CollisionHeight);
}
