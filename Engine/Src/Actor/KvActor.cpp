// Actors as objects: events, loading and destruction.

#include "Actor/KvPawn.h"
#include "Actor/KvZoneInfo.h"
#include "Game/KvEngine.h"
#include "Mesh/KvMesh.h"
#include "World/KvModel.h"

void AActor::ProcessEvent(UFunction* Function, void* Parms, void* Result)
{
    if (Level && Level->bPlayStarted)
        Super::ProcessEvent(Function, Parms, Result);
}

void AActor::Serialize(FArchive& Ar)
{
    guard(AActor::Serialize);
    Super::Serialize(Ar);
    unguard;
}

void AActor::Destroy()
{
    guard(AActor::Destroy);
    if (OwnedHelperObject)
    {
        OwnedHelperObject->RemoveFromRoot();
        OwnedHelperObject->ConditionalDestroy();
        delete OwnedHelperObject;
        OwnedHelperObject = nullptr;
    }
    for (AActor* Channel : AnimChannels)
        if (Channel)
            Channel->ConditionalDestroy();
    ForgetPoses(this);
    Super::Destroy();
    unguard;
}

void AActor::PostLoad()
{
    guard(AActor::PostLoad);
    Super::PostLoad();
    if (GetClass()->ClassFlags & CLASS_Localized)
        LoadLocalized();
    if (Brush)
        Brush->SetFlags(RF_Undoable);
    if (Brush && Brush->Polys)
        Brush->Polys->SetFlags(RF_Undoable);
    if (CollisionShape == COLLIDE_Mesh && (Brush || Mesh))
        GetPrimitive()->ValidateActor(this);
    unguard;
}

void AActor::Spawned()
{
    if (CollisionShape == COLLIDE_Mesh)
        GetPrimitive()->ValidateActor(this);
}

// Reads or writes the state of an actor with bPersistent. Such an actor keeps its state when the player
// leaves the map and returns later. Meanwhile, the state is stored in a file.
void AActor::SerializePersistence(FArchive& Ar)
{
    guard(AActor::SerializePersistence);
    SetFlags(RF_SerializeRouted);
    BYTE* Data = reinterpret_cast<BYTE*>(this);
    UClass* Class = GetClass();
    Ar.Preload(Class);
    if (Ar.IsTrans() || (!Ar.IsLoading() && !Ar.IsSaving()))
        Class->SerializeBin(Ar, Data);
    else
        Class->SerializeTaggedPersistentProperties(Ar, Data, Class);
    Ar.CountBytes(Class->GetPropertiesSize(), Class->GetPropertiesSize());
    unguard;
}

void AActor::PostEditChange()
{
    guard(AActor::PostEditChange);
    Super::PostEditChange();
    if (GIsEditor)
        bEditChanged = 1;
    unguard;
}

void AZoneInfo::PostEditChange()
{
    guard(AZoneInfo::PostEditChange);
    Super::PostEditChange();
    if (GIsEditor)
        GCache.Flush(); // drops cached light maps
    unguard;
}

UTexture* AActor::GetSkin(INT Index)
{
    return Index >= 0 && Index < INT(std::size(MultiSkins)) ? MultiSkins[Index] : nullptr;
}

// Returns the actor's bounding box as a corner (Origin) and the three edges that meet there (the axes).
FCoords AActor::GetRenderBoundingBox(INT Flags)
{
    guard(AActor::GetRenderBoundingBox);
    if (Mesh)
        return Mesh->GetRenderBoundingBox(this, Flags);
    if (!Brush)
        return FCoords(0.f);
    return Brush->GetRenderBoundingBox(this, Flags).GetCoords();
    unguard;
}
