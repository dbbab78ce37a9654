// Natives that move, turn and measure actors, and look along lines.

#include "Actor/KvActor.h"
#include "Level/KvLevel.h"
#include "Mesh/KvMesh.h"
#include "World/KvModel.h"

// ---- Movement ----------------------------------------------------------------------------------------------

void AActor::execMove(FFrame& Stack, void* Result)
{
    const FVector Delta = Stack.Parm<FVector>();
    Stack.FinishParms();
    FCheckResult Hit;
    *static_cast<UBOOL*>(Result) = XLevel->MoveActor(this, Delta, Rotation, Hit);
}

void AActor::execSetLocation(FFrame& Stack, void* Result)
{
    const FVector NewLocation = Stack.Parm<FVector>();
    Stack.FinishParms();
    *static_cast<UBOOL*>(Result) = XLevel->FarMoveActor(this, NewLocation);
}

void AActor::execSetRotation(FFrame& Stack, void* Result)
{
    const FRotator NewRotation = Stack.Parm<FRotator>();
    Stack.FinishParms();
    FCheckResult Hit;
    *static_cast<UBOOL*>(Result) = XLevel->MoveActor(this, FVector(0, 0, 0), NewRotation, Hit);
}

// ---- Relations and collision -------------------------------------------------------------------------------

void AActor::execSetOwner(FFrame& Stack, void* Result)
{
    AActor* NewOwner = Stack.Parm<AActor*>();
    Stack.FinishParms();
    SetOwner(NewOwner);
}

void AActor::execSetBase(FFrame& Stack, void* Result)
{
    AActor* NewBase = Stack.Parm<AActor*>();
    Stack.FinishParms();
    SetBase(NewBase, 1);
}

void AActor::execSetCollision(FFrame& Stack, void* Result)
{
    const UBOOL NewCollideActors = Stack.Parm<UBOOL>(bCollideActors);
    const UBOOL NewBlockActors = Stack.Parm<UBOOL>(bBlockActors);
    const UBOOL NewBlockPlayers = Stack.Parm<UBOOL>(bBlockPlayers);
    Stack.FinishParms();
    SetCollision(NewCollideActors, NewBlockActors, NewBlockPlayers);
}

void AActor::execSetCollisionSize(FFrame& Stack, void* Result)
{
    const FLOAT NewRadius = Stack.Parm<FLOAT>();
    const FLOAT NewHeight = Stack.Parm<FLOAT>();
    const FLOAT NewRadiusY = Stack.Parm<FLOAT>(CollisionRadiusY);
    Stack.FinishParms();
    XLevel->RemoveFromHash(this);
    CollisionRadiusY = NewRadiusY;
    XLevel->AddToHash(this);
    SetCollisionSize(NewRadius, NewHeight);
    *static_cast<UBOOL*>(Result) = 1;
}

// ---- Measures ----------------------------------------------------------------------------------------------

static UPrimitive* GetVisualPrimitive(AActor* Actor)
{
    if (Actor->Mesh)
        return Actor->Mesh;
    return Actor->Brush ? Actor->Brush : Actor->GetPrimitive();
}

void AActor::execGetWorldCollisionBox(FFrame& Stack, void* Result)
{
    const UBOOL bVisualPrimitive = Stack.Parm<UBOOL>();
    Stack.FinishParms();
    UPrimitive* Primitive = bVisualPrimitive ? GetVisualPrimitive(this) : GetPrimitive();
    *static_cast<FBox*>(Result) = Primitive->GetCollisionBoundingBox(this, 1);
}

void AActor::execGetRenderExtent(FFrame& Stack, void* Result)
{
    Stack.FinishParms();
    const FBox Box = GetVisualPrimitive(this)->GetCollisionBoundingBox(this, 0);
    *static_cast<FVector*>(Result) = Box.Max - Box.Min;
}

// ---- Lines -------------------------------------------------------------------------------------------------

void AActor::execTrace(FFrame& Stack, void* Result)
{
    TParmRef<FVector> HitLocation = Stack.ParmRef<FVector>();
    TParmRef<FVector> HitNormal = Stack.ParmRef<FVector>();
    const FVector TraceEnd = Stack.Parm<FVector>();
    const FVector TraceStart = Stack.Parm<FVector>(Location);
    const UBOOL bTraceActors = Stack.Parm<UBOOL>(bCollideActors);
    const FVector Extent = Stack.Parm<FVector>();
    Stack.FinishParms();

    const DWORD Flags = TRACE_Movers | TRACE_Level | (bTraceActors ? TRACE_Blocking | TRACE_Others : 0);
    FCheckResult Hit;
    XLevel->SingleLineCheck(Hit, this, TraceEnd, TraceStart, Flags, Extent);
    *HitLocation = Hit.Location;
    *HitNormal = Hit.Normal;
    *static_cast<AActor**>(Result) = Hit.Actor;
}

void AActor::execFastTrace(FFrame& Stack, void* Result)
{
    const FVector TraceEnd = Stack.Parm<FVector>();
    const FVector TraceStart = Stack.Parm<FVector>(Location);
    Stack.FinishParms();
    *static_cast<UBOOL*>(Result) = XLevel->Model->FastLineCheck(TraceEnd, TraceStart);
}
