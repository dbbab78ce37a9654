// Native functions, called by script, that move and rotate actors, change their size, and trace lines.

#include "Actor/KvActor.h"
#include "Level/KvLevel.h"
#include "Mesh/KvSkeletalMesh.h"
#include "Script/KvNativeFunction.h"
#include "World/KvModel.h"

// ---- Movement ----------------------------------------------------------------------------------------------

KV_FUNCTION(UBOOL, AActor, Move, (FVector Delta))
{
    // Hit only gives MoveActor somewhere to put its result. Script gets the return value alone, so
    // what was hit is lost here.
    FCheckResult Hit;
    return XLevel->MoveActor(this, Delta, Rotation, Hit);
}

KV_FUNCTION(UBOOL, AActor, SetLocation, (FVector NewLocation))
{
    return XLevel->FarMoveActor(this, NewLocation);
}

KV_FUNCTION(UBOOL, AActor, SetRotation, (FRotator NewRotation))
{
    FCheckResult Hit;
    // A turn is a move over no distance, so it takes the same way through the level as Move does.
    return XLevel->MoveActor(this, FVector(0, 0, 0), NewRotation, Hit);
}

// ---- Owner, base and collision -----------------------------------------------------------------------------

KV_FUNCTION(void, AActor, SetOwner, (AActor * NewOwner))
{
    SetOwner(NewOwner);
}

KV_FUNCTION(void, AActor, SetBase, (AActor * NewBase))
{
    SetBase(NewBase, 1);
}

KV_FUNCTION(void, AActor, SetCollision,
            (std::optional<UBOOL> NewCollideActors, std::optional<UBOOL> NewBlockActors,
             std::optional<UBOOL> NewBlockPlayers))
{
    // An argument that script leaves out keeps the actor's present flag. A call with only
    // NewCollideActors, for example, passes on bBlockActors and bBlockPlayers as they are.
    SetCollision(NewCollideActors.value_or(UBOOL(bCollideActors)),
                 NewBlockActors.value_or(UBOOL(bBlockActors)),
                 NewBlockPlayers.value_or(UBOOL(bBlockPlayers)));
}

KV_FUNCTION(UBOOL, AActor, SetCollisionSize,
            (FLOAT NewRadius, FLOAT NewHeight, std::optional<FLOAT> NewRadiusY))
{
    // The actor is out of the hash while CollisionRadiusY changes, and enters it again with the
    // new value. This field is written directly, because SetCollisionSize below takes only a
    // radius and a height.
    XLevel->RemoveFromHash(this);
    CollisionRadiusY = NewRadiusY.value_or(CollisionRadiusY);
    XLevel->AddToHash(this);
    SetCollisionSize(NewRadius, NewHeight);
    return 1;
}

// ---- Bounding boxes ----------------------------------------------------------------------------------------

static UPrimitive* GetVisualPrimitive(AActor* Actor)
{
    // A mesh comes before a brush, and GetPrimitive is asked only if the actor has neither.
    if (Actor->Mesh)
        return Actor->Mesh;
    return Actor->Brush ? Actor->Brush : Actor->GetPrimitive();
}

KV_FUNCTION(FBox, AActor, GetWorldCollisionBox, (UBOOL bVisualPrimitive))
{
    UPrimitive* Primitive = bVisualPrimitive ? GetVisualPrimitive(this) : GetPrimitive();
    return Primitive->GetCollisionBoundingBox(this, 1);
}

KV_FUNCTION(FVector, AActor, GetRenderExtent, ())
{
    const USkeletalMesh* Skeletal = Cast<USkeletalMesh>(Mesh);
    // A skeletal mesh gives its MeanBox, whatever the actor's own state. Everything else is asked
    // for a box for this actor.
    const FBox Box =
        Skeletal ? Skeletal->MeanBox : GetVisualPrimitive(this)->GetCollisionBoundingBox(this, 0);
    return Box.Max - Box.Min;
}

// ---- Line traces -------------------------------------------------------------------------------------------

KV_FUNCTION(AActor*, AActor, Trace,
            (FVector & HitLocation, FVector& HitNormal, FVector TraceEnd, std::optional<FVector> TraceStart,
             std::optional<UBOOL> bTraceActors, FVector Extent))
{
    // Level geometry is always traced. If script doesn't say whether actors count too, the tracing
    // actor's own bCollideActors decides.
    const DWORD Flags =
        TRACE_Solid | (bTraceActors.value_or(UBOOL(bCollideActors)) ? TRACE_Blocking | TRACE_NonBlocking : 0);
    FCheckResult Hit;
    // The end comes before the start here. Without a given start, the line begins at the actor's
    // Location.
    XLevel->SingleLineCheck(Hit, this, TraceEnd, TraceStart.value_or(Location), Flags, Extent);
    HitLocation = Hit.Location;
    HitNormal = Hit.Normal;
    return Hit.Actor;
}

KV_FUNCTION(UBOOL, AActor, FastTrace, (FVector TraceEnd, std::optional<FVector> TraceStart))
{
    // Asks only the level's model, and gives script a plain yes or no, without a place or normal
    // as Trace does.
    return XLevel->Model->FastLineCheck(TraceEnd, TraceStart.value_or(Location));
}
