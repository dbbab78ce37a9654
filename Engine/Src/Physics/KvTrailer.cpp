// Physics of actors that follow their owner.

#include "KvPhysics.h"

static void PlaceSprite(AActor* Trailer, const AActor* Owner)
{
    FVector Point = Owner->Location;
    if (Trailer->bTrailerPrePivot)
        Point += Trailer->PrePivot;
    else if (Trailer->bTrailerSameRotation) // places the trailing sprite behind its owner
        Point -= (GMath.UnitCoords / Owner->Rotation).XAxis * Trailer->Mass;
    Trailer->XLevel->FarMoveActor(Trailer, Point, 0, 1);
}

void AActor::physTrailer(FLOAT DeltaTime)
{
    guard(APawn::physTrailer);
    if (!Owner)
        return;
    if (DrawType == DT_Sprite)
    {
        PlaceSprite(this, Owner);
        return;
    }
    FVector Point = Owner->Location;
    FRotator NewRotation;
    if (TrailerBone && Owner->Mesh)
    {
        const FCoords Bone = Owner->Mesh->GetBoneCoords(Owner, TrailerBone - 1);
        Point = Bone.Origin;
        NewRotation = Bone.OrthoRotation();
    }
    else
    {
        if (bTrailerPrePivot || bTrailerSameRotation)
            Point += PrePivot.TransformVectorBy(GMath.UnitCoords * Owner->Rotation);
        if (bTrailerSameRotation)
            NewRotation = Owner->Rotation;
        else
            NewRotation =
                Owner->Velocity.IsNearlyZero() ? FRotator(16384, 0, 0) : (-Owner->Velocity).Rotation();
    }
    FCheckResult Hit;
    if (!bCollideWorld && !bBlockActors)
    {
        XLevel->MoveActor(this, Point - Location, NewRotation, Hit);
        return;
    }
    XLevel->FarMoveActor(this, Point, 0, 1);
    if (!bDeleteMe)
        // FarMoveActor has moved this actor without rotating it and without sending touch events. MoveActor
        // does both. But it sends no touch events if it only rotates the actor. So this call also moves the
        // actor by a tiny distance.
        XLevel->MoveActor(this, FVector(0.01f, 0, 0), NewRotation, Hit);
    unguard;
}
