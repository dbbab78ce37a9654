// Spawning and destroying actors.

#include <unordered_map>
#include "Actor/KvBrush.h"
#include "Actor/KvDecoration.h"
#include "Actor/KvInventory.h"
#include "Actor/KvPawn.h"
#include "Actor/KvScriptList.h"
#include "Actor/KvZoneInfo.h"
#include "Game/KvEngine.h"
#include "Game/KvPlayer.h"
#include "Level/KvDestroyActors.h"
#include "Net/KvNetDriver.h"
#include "Path/KvPathBuilder.h"
#include "Sound/KvAudio.h"
#include "World/KvBrushTracker.h"
#include "World/KvCollisionHash.h"
#include "World/KvModel.h"

// ---- Spawning actors ---------------------------------------------------------------------------------------

static UBOOL CanSpawn(UClass* Class)
{
    const auto Refuse = [](const auto&... Text)
    {
        GLog->Logf(NAME_Warning, Text...);
        return 0;
    };
    if (!Class)
        return Refuse(TEXT("SpawnActor failed because no class was specified"));
    if (Class->ClassFlags & CLASS_Abstract)
        return Refuse(TEXT("SpawnActor failed because class %s is abstract"), Class->GetName());
    if (!Class->IsChildOf(AActor::StaticClass()))
        return Refuse(TEXT("SpawnActor failed because %s is not an actor class"), Class->GetName());
    const AActor* Default = Class->GetDefaultActor();
    if (!GIsEditor && (Default->bStatic || Default->bNoDelete))
        return Refuse(TEXT("SpawnActor failed because class %s has bStatic or bNoDelete"), Class->GetName());
    return 1;
}

// Clears the relations to other actors that a new actor has copied from its template. They belong to the
// template alone.
static void ForgetRelations(AActor* Actor)
{
    Actor->bDeleteMe = Actor->bDestroying = 0;
    Actor->Owner = Actor->Base = Actor->Deleted = Actor->PendingTouch = nullptr;
    Actor->AnimChannel1 = Actor->AnimChannel2 = nullptr;
    Actor->AnimChannels.Empty();
    Actor->BasedCount = 0;
    Actor->OwnedHelperObject = nullptr;
    Actor->Brush = nullptr;
    std::fill(std::begin(Actor->Touching), std::end(Actor->Touching), nullptr);
}

// Passes a new actor to the level's spawn notifiers, and returns the actor or its replacement: each notifier
// can replace it. Actors that a notifier spawns aren't passed to any notifier.
static AActor* NotifySpawned(ALevelInfo* Info, AActor* Actor)
{
    static UBOOL IsNotifying = 0;
    if (IsNotifying || !Info->bPlayStarted)
        return Actor;
    const TScopedValue<UBOOL> Scope(IsNotifying, 1);
    for (ASpawnNotify* Notify : GetScriptList(Info->SpawnNotify, &ASpawnNotify::Next))
        if (Actor && !Notify->bDeleteMe && Notify->ActorClass && Actor->IsA(Notify->ActorClass))
            Actor = Notify->eventSpawnNotification(Actor);
    return Actor;
}

AActor* ULevel::SpawnActor(UClass* Class, FName Name, AActor* Owner, APawn* Instigator, FVector Location,
                           FRotator Rotation, AActor* Template, UBOOL bNoFit, UBOOL bSwapRoles)
{
    guard(ULevel::SpawnActor);
    if (!CanSpawn(Class))
        return nullptr;
    if (!Template)
        Template = Class->GetDefaultActor();
    const UBOOL MustFit =
        Template->bCollideWorld || (Template->bFitOnSpawn && GetLevelInfo()->NetMode != NET_Client);
    if (!bNoFit && MustFit && !FindSpot(Template->GetCylinderExtent(), Location, 0, 1))
    {
        GLog->Logf(NAME_Warning, TEXT("SpawnActor failed because %s will not fit in location"),
                   Class->GetName());
        return nullptr;
    }

    // Fails if the name is taken: the new object would replace the existing one.
    if (Name != NAME_None && StaticFindObject(nullptr, GetOuter(), *Name))
        Name = NAME_None;
    AActor* Actor =
        static_cast<AActor*>(StaticConstructObject(Class, GetOuter(), Name, RF_Undoable, Template));
    ForgetRelations(Actor);
    Actors.AddItem(Actor);
    Actor->Tag = Class->GetFName();
    Actor->Level = GetLevelInfo();
    Actor->XLevel = this;
    Actor->bTickMark = !TickMark; // includes the new actor in the current tick
    Actor->Region = GetDefaultRegion();
    if (APawn* Pawn = Cast<APawn>(Actor))
        Pawn->FootRegion = Pawn->HeadRegion = GetDefaultRegion();
    Actor->Location = Actor->PrevLocation = Location;
    Actor->Rotation = Rotation;
    checktext(Actor->Role == ROLE_Authority, "Actor->Role==ROLE_Authority");
    if (bSwapRoles)
        std::swap(Actor->Role, Actor->RemoteRole);
    AddToHash(Actor);

    Actor->SetOwner(Owner);
    Actor->Instigator = Instigator;
    Actor->InitExecution();
    Actor->Spawned();
    Actor->eventSpawned();
    Actor->eventPreBeginPlay();
    Actor->eventBeginPlay();
    if (Actor->bDeleteMe)
        return nullptr;
    SetActorZone(Actor, Actors(0) == Actor, 1);
    Actor->eventPostBeginPlay();

    if (!bNoFit && !Actor->bDeleteMe && CheckEncroachment(Actor, Actor->Location, Actor->Rotation, 0))
        DestroyActor(Actor);
    if (Actor->bDeleteMe)
        return nullptr;
    Actor->eventSetInitialState();
    if (!Actor->bDeleteMe && !Actor->Base && Actor->NeedsBase())
        Actor->FindBase();
    if (bInTick && !Actor->bDeleteMe)
        NewlySpawned.AddItem(Actor);
    if (!Actor->bDeleteMe)
        Actor = NotifySpawned(GetLevelInfo(), Actor);
    return Actor && !Actor->bDeleteMe ? Actor : nullptr;
    unguardf((TEXT("(%s)"), Class ? Class->GetName() : TEXT("None")));
}

ABrush* ULevel::SpawnBrush()
{
    guard(ULevel::SpawnBrush);
    AActor* Result = SpawnActor(ABrush::StaticClass());
    checkthat(Result);
    return static_cast<ABrush*>(Result);
    unguard;
}

// ---- Destroying actors -------------------------------------------------------------------------------------

static UBOOL CanDestroy(AActor* Actor, UBOOL IsForced)
{
    if (Actor->bStatic || Actor->bNoDelete)
        return 0;
    if (Actor->Role != ROLE_Authority && !IsForced && !Actor->bNetTemp)
        return 0;
    const APlayerPawn* Pawn = Cast<APlayerPawn>(Actor);
    return !Pawn || !Pawn->Player || Pawn->Player->RequestPawnRelease();
}

static void EndState(AActor* Actor)
{
    const FStateFrame* Frame = Actor->GetStateFrame();
    if (Frame && Frame->StateNode != Actor->GetClass() && Actor->IsProbing(NAME_EndState) &&
        !(Actor->GetFlags() & RF_EndingState))
        Actor->eventEndState();
}

// Clears the references that the actors in Others have to Actor, which is being destroyed. Loops by index,
// because script events can change the list.
static void Disown(const TArray<AActor*>& Others, AActor* Actor)
{
    for (INT i = 0; i < Others.Num(); i++)
    {
        AActor* Other = Others(i);
        if (!Other || Other == Actor || Other->bDeleteMe)
            continue;
        if (Other->AnimChannel1 == Actor)
            Other->AnimChannel1 = nullptr;
        if (Other->AnimChannel2 == Actor)
            Other->AnimChannel2 = nullptr;
        if (Other->Owner == Actor)
            Other->SetOwner(nullptr);
        if (Other->IsTouching(Actor))
            Actor->EndTouch(Other, 1);
    }
}

// Removes all references to a zone info that is being destroyed. A zone info is an actor that stores the
// properties of a zone, such as its gravity. The actors in the zone stay where they are, and use the
// properties of the level info from then on.
static void ClearZoneReferences(ULevel* Level, AZoneInfo* Zone)
{
    for (FZoneProperties& Properties : Level->Model->Zones)
        if (Properties.ZoneActor == Zone)
        {
            Level->Model->UObject::Modify();
            Properties.ZoneActor = nullptr;
        }
    const auto ResetRegion = [&](AActor* Actor, FPointRegion& Region)
    {
        if (Region.Zone != Zone)
            return;
        Actor->Modify();
        Region.Zone = Level->GetLevelInfo();
    };
    for (AActor* Actor : Level->Actors)
    {
        if (Actor)
            ResetRegion(Actor, Actor->Region);
        if (APawn* Pawn = Cast<APawn>(Actor))
        {
            ResetRegion(Pawn, Pawn->FootRegion);
            ResetRegion(Pawn, Pawn->HeadRegion);
        }
    }
}

// Calls Visit for each actor that Actor refers to as its owner, base, animation channel or touching actor.
template<class T>
static void ForEachRelation(const AActor* Actor, T Visit)
{
    for (AActor* Other : {Actor->Owner, Actor->Base, Actor->AnimChannel1, Actor->AnimChannel2})
        if (Other)
            Visit(Other);
    for (AActor* Other : Actor->Touching)
        if (Other)
            Visit(Other);
}

// An actor that is about to be destroyed
struct FDyingActor
{
    INT Index = INDEX_NONE; // the actor's index in the level's actor list
    TArray<AActor*> Referrers;
};
using FDyingActors = std::unordered_map<const AActor*, FDyingActor>;

// Finds the indices of all dying actors, and the actors that refer to them, in one pass over the level's
// actor list.
static void FindReferrers(const TArray<AActor*>& Actors, FDyingActors& Dying)
{
    for (INT i = 0; i < Actors.Num(); i++)
    {
        AActor* Actor = Actors(i);
        if (!Actor)
            continue;
        if (const auto Found = Dying.find(Actor); Found != Dying.end())
            Found->second.Index = i;
        ForEachRelation(Actor,
                        [&](const AActor* Other)
                        {
                            if (const auto Found = Dying.find(Other); Found != Dying.end())
                                Found->second.Referrers.AddUnique(Actor);
                        });
    }
}

// Records the actors that change when Actor is destroyed, so that undo can restore them: its owner, its base,
// and the actors that refer to it (Referrers).
static void RecordRelations(const AActor* Actor, const TArray<AActor*>& Referrers)
{
    for (AActor* Other : {Actor->Owner, Actor->Base})
        if (Other)
            Other->Modify();
    for (AActor* Other : Referrers)
        if (!Other->bDeleteMe)
            Other->Modify();
}

// The actors that DestroyActors is destroying; null while it isn't running.
static const FDyingActors* KnownDying = nullptr;

static FDyingActor FindDying(const TArray<AActor*>& Actors, AActor* Actor)
{
    if (KnownDying)
        if (const auto Found = KnownDying->find(Actor); Found != KnownDying->end())
            return Found->second;
    FDyingActors Dying = {{Actor, {}}};
    FindReferrers(Actors, Dying);
    return Dying[Actor];
}

// whether the editor has deleted actors since CleanupDestroyed last cleared the references to them
static UBOOL HasDeleted = 0;

// Destroys an actor. Sets bDestroying before raising any event, so that events can't give the dying actor new
// owners, bases or touches.
UBOOL ULevel::DestroyActor(AActor* Actor, UBOOL bForce)
{
    guard(ULevel::DestroyActor);
    checkthat(Actor);
    checkthat(Actor->IsValid());
    if (!GIsEditor && (Actor->bStatic || Actor->bNoDelete))
        return 0;
    if (Actor->bDeleteMe || Actor->bDestroying)
        return 1;
    if (!GIsEditor && !CanDestroy(Actor, bForce))
        return 0;

    const FDyingActor Dying = GUndo ? FindDying(Actors, Actor) : FDyingActor{GetActorIndex(Actor), {}};
    const INT Index = Dying.Index;
    Actors.ModifyItem(Index);
    Actor->Modify();
    if (GUndo)
        RecordRelations(Actor, Dying.Referrers);
    // The actors that are searched below for references to the destroyed actor, to clear these references.
    // Normally, these are all actors of the level. While undo records changes, the shorter list Referrers is
    // known, which contains exactly the actors with such references. But script in the events below could add
    // references that this list lacks. So the list is used only if no script can run.
    const TArray<AActor*>& Others = GUndo && !GIsScriptable ? Dying.Referrers : Actors;
    Actor->bDestroying = 1;
    EndState(Actor);
    Actor->SetBase(nullptr, 1);
    for (INT i = 0; i < Others.Num() && Actor->BasedCount; i++)
        if (Others(i) && Others(i)->Base == Actor)
            Others(i)->SetBase(nullptr, 1);
    RemoveFromHash(Actor);
    Actor->eventDestroyed();

    while (Actor->AnimChannels.Num())
        if (AActor* Channel = Actor->AnimChannels.Pop())
            DestroyActor(Channel, 1);
    Disown(Others, Actor);
    if (Actor->Owner)
    {
        Actor->Owner->AnimChannels.RemoveItem(Actor);
        Actor->Owner->eventLostChild(Actor);
    }

    RemoveFromHash(Actor); // removes the actor from the collision hash again, as an event may have added it
    if (Hash)
        Hash->CheckActorNotReferenced(Actor);
    Actors(Actors.IsValidIndex(Index) && Actors(Index) == Actor ? Index : GetActorIndex(Actor)) = nullptr;
    Actor->bDeleteMe = 1;
    if (AZoneInfo* Zone = Cast<AZoneInfo>(Actor))
        ClearZoneReferences(this, Zone);
    if (!GIsEditor && Actor->IsA(ANavigationPoint::StaticClass()))
        RepairPaths(this);
    if (BrushTracker && Actor->IsMovingBrush())
        BrushTracker->Flush(Actor);
    for (UNetDriver* Driver : {NetDriver, DemoRecDriver})
        if (Driver)
            Driver->NotifyActorDestroyed(Actor);
    if (Engine && Engine->Audio)
        Engine->Audio->ActorDestroyed(Actor);
    // The editor keeps the actor, because undo can restore it. The garbage collector frees it when nothing
    // refers to it.
    if (GIsEditor)
        HasDeleted = 1;
    else
    {
        Actor->ConditionalDestroy();
        Actor->Deleted = std::exchange(FirstDeleted, Actor);
    }
    return 1;
    unguardf((TEXT("(%s)"), Actor ? Actor->GetFullName() : TEXT("None")));
}

void DestroyActors(ULevel* Level, const TArray<AActor*>& List)
{
    guard(DestroyActors);
    FDyingActors Dying;
    if (GUndo && !GIsScriptable)
    {
        for (const AActor* Actor : List)
            Dying[Actor];
        FindReferrers(Level->Actors, Dying);
    }
    const TScopedValue<const FDyingActors*> Scope(KnownDying, &Dying);
    for (AActor* Actor : List)
        Level->DestroyActor(Actor);
    unguard;
}

// ---- Freeing destroyed actors ------------------------------------------------------------------------------

void ULevel::CompactActors()
{
    guard(ULevel::CompactActors);
    INT Free = FirstDynamicActor;
    for (INT i = FirstDynamicActor; i < Actors.Num(); i++)
    {
        AActor* Actor = Actors(i);
        if (Actor && Actor->bDeleteMe)
            GLog->Logf(TEXT("Undeleted %s"), Actor->GetFullName());
        else if (Actor && Free++ != i)
        {
            Actors.ModifyItem(Free - 1);
            Actors(Free - 1) = Actor;
        }
    }
    if (Free < Actors.Num())
        Actors.Remove(Free, Actors.Num() - Free);
    unguard;
}

// Replaces a link of a list to a destroyed actor by one to the next living actor.
template<class T, class TOwner>
static void SkipDestroyed(T*& Link, T* TOwner::*Next)
{
    if (!Link || !Link->bDeleteMe)
        return;
    const TArray<T*> List = GetScriptList(Link, Next);
    const auto Living =
        std::find_if(List.begin(), List.end(), [](const T* Actor) { return !Actor->bDeleteMe; });
    Link = Living == List.end() ? nullptr : *Living;
}

// Removes destroyed actors from the lists that script maintains. Script does that itself in the event
// Destroyed, unless a subclass has overridden it. The list would then end where the reference is cleared.
static void RepairLists(ULevel* Level)
{
    ALevelInfo* Info = Level->GetLevelInfo();
    SkipDestroyed(Info->FirstPawn, &APawn::PawnNext);
    SkipDestroyed(Info->SpawnNotify, &ASpawnNotify::Next);
    for (AActor* Actor : Level->Actors)
    {
        if (Actor)
            SkipDestroyed(Actor->Inventory, &AActor::Inventory);
        if (APawn* Pawn = Cast<APawn>(Actor))
            SkipDestroyed(Pawn->PawnNext, &APawn::PawnNext);
        else if (ASpawnNotify* Notify = Cast<ASpawnNotify>(Actor))
            SkipDestroyed(Notify->Next, &ASpawnNotify::Next);
    }
}

// Clears the references to destroyed actors in the variables of the level's actors. Script relies on this: a
// variable is None if its actor was destroyed in an earlier tick. Clears bDestroying, to mark these actors as done.
static void ForgetDestroyed(ULevel* Level)
{
    guard(ForgetDestroyed);
    RepairLists(Level);
    for (AActor* Actor : Level->Actors)
        if (Actor)
            Actor->GetClass()->CleanupDestroyed(reinterpret_cast<BYTE*>(Actor));
    for (AActor* Actor = Level->FirstDeleted; Actor && Actor->bDestroying; Actor = Actor->Deleted)
        Actor->bDestroying = 0;
    unguard;
}

// Clears all references to destroyed actors and then frees the actors, many at a time. Until then their
// memory stays valid for code that still refers to them, especially running script. The editor frees none,
// because undo can restore them.
void ULevel::CleanupDestroyed(UBOOL bForce)
{
    guard(ULevel::CleanupDestroyed);
    if (!GIsEditor)
    {
        if (bInTick || GScriptEntryTag)
            return;
        if (!bForce)
            CompactActors();
        INT Count = 0;
        for (const AActor* Actor = FirstDeleted; Actor; Actor = Actor->Deleted)
            Count++;
        if (!Count)
            return;
        if (FirstDeleted->bDestroying) // an actor was destroyed since the last call
            ForgetDestroyed(this);
        if (Count < 128 && !bForce)
            return;
    }
    else if (!bForce || !std::exchange(HasDeleted, 0))
        return;

    guard(CleanupRefs);
    for (FObjectCursor It(UObject::StaticClass()); It; ++It)
    {
        if (!It->IsPendingKill())
            It->GetClass()->CleanupDestroyed(reinterpret_cast<BYTE*>(*It));
        // Also clears references in the default values of classes, where script can store actors. The editor
        // doesn't need this, because it frees no actors.
        if (UClass* Class = GIsEditor ? nullptr : Cast<UClass>(*It); Class && Class->Defaults.Num())
            Class->CleanupDestroyed(Class->Defaults.GetData());
    }
    unguard;

    guard(FinishDestroyedActors);
    while (FirstDeleted && !GIsEditor)
    {
        AActor* Actor = FirstDeleted;
        checktext(Actor->bDeleteMe, "ActorToKill->bDeleteMe");
        FirstDeleted = Actor->Deleted;
        delete Actor;
    }
    unguard;
    unguard;
}
