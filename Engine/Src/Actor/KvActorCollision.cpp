// An actor's collision size, and overlap tests.

#include "Actor/KvZoneInfo.h"
#include "Level/KvLevel.h"
#include "Mesh/KvDecal.h"
#include "Script/KvNativeFunction.h"
#include "Texture/KvTexture.h"
#include "World/KvBrushTracker.h"
#include "World/KvModel.h"

void AActor::SetCollision(UBOOL NewCollideActors, UBOOL NewBlockActors, UBOOL NewBlockPlayers)
{
    guard(AActor::SetCollision);
    XLevel->RemoveFromHash(this);
    bCollideActors = NewCollideActors;
    bBlockActors = NewBlockActors;
    bBlockPlayers = NewBlockPlayers;
    XLevel->AddToHash(this);
    if (XLevel->BrushTracker && IsMovingBrush())
        XLevel->BrushTracker->Update(this);
    unguard;
}

void AActor::SetCollisionSize(FLOAT NewRadius, FLOAT NewHeight)
{
    guard(AActor::SetCollisionSize);
    XLevel->RemoveFromHash(this);
    CollisionRadius = NewRadius;
    CollisionHeight = NewHeight;
    XLevel->AddToHash(this);
    unguard;
}

// Returns whether this actor's bounding box would intersect the collision shape of Other if this actor were
// at Point. Touches use the same test.
UBOOL AActor::IsOverlappingAt(const FVector& Point, AActor* Other)
{
    if (IsBrush() || Other->IsBrush() || Other == Level)
        return 0;
    FCheckResult Hit;
    return !Other->GetPrimitive()->PointCheck(Hit, Other, Point, GetCylinderExtent(), 0);
}

FBox AActor::GetVisibilityBox() const
{
    const FVector Size(VisibilityRadius + 1, VisibilityRadius + 1, VisibilityHeight + 1);
    return FBox(Location - Size, Location + Size);
}

// ---- Texture traces ----------------------------------------------------------------------------------------

// Returns whether a point on a surface lies inside a decal: on the same side of all its edges
static UBOOL IsOnDecal(const FDecal& Decal, const FVector& Point, const FVector& Normal)
{
    INT Inside = 0;
    for (INT i = 0; i < 4; i++)
    {
        const FVector& Corner = Decal.Vertices[i];
        const FVector Side = (Decal.Vertices[(i + 1) % 4] - Corner) ^ Normal;
        Inside += ((Point - Corner) | Side) > 0;
    }
    return Inside == 0 || Inside == 4;
}

KV_FUNCTION(UTexture*, AActor, TraceTexture, (FVector End, FVector Start, INT& Flags, UBOOL bDecals))
{
    FCheckResult Hit;
    XLevel->SingleLineCheck(Hit, this, End, Start, TRACE_Level);
    const FBspSurf* Surf = Hit.Actor ? Hit.BspSurf(0) : nullptr;
    UTexture* Texture = nullptr;
    if (Surf)
    {
        Texture = Surf->Texture;
        Flags = INT(Surf->PolyFlags | (Texture ? Texture->PolyFlags : 0));
        if (bDecals)
            for (const FDecal& Decal : Surf->Decals)
                if (Decal.Actor && Decal.Actor->Texture && IsOnDecal(Decal, Hit.Location, Hit.Normal))
                    Texture = Decal.Actor->Texture;
    }
    return Texture;
}
