// What happens to an actor as an object: its events, loading and its end.

#include "Actor/KvPawn.h"
#include "Actor/KvZoneInfo.h"
#include "Game/KvEngine.h"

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
    Super::Destroy();
    unguard;
}

void AActor::PostLoad()
{
    guard(AActor::PostLoad);
    Super::PostLoad();
    if (GetClass()->ClassFlags & CLASS_Localized)
        LoadLocalized();
    unguard;
}

void AActor::Spawned() {}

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
        GCache.Flush(); // lit surfaces
    unguard;
}

UTexture* AActor::GetSkin(INT Index)
{
    return Index >= 0 && Index < INT(std::size(MultiSkins)) ? MultiSkins[Index] : nullptr;
}
