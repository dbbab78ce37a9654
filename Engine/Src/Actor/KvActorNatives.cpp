// Natives that make and destroy actors, set timers, and search the level.

#include "Actor/KvActor.h"
#include "Actor/KvZoneInfo.h"
#include "Level/KvLevel.h"
#include "World/KvCollisionHash.h"
#include "World/KvModel.h"

// ---- Life --------------------------------------------------------------------------------------------------

void AActor::execSpawn(FFrame& Stack, void* Result)
{
    UClass* SpawnClass = Stack.Parm<UClass*>();
    AActor* SpawnOwner = Stack.Parm<AActor*>();
    const FName SpawnTag = Stack.Parm<FName>();
    const FVector SpawnLocation = Stack.Parm<FVector>(Location);
    const FRotator SpawnRotation = Stack.Parm<FRotator>(Rotation);
    Stack.FinishParms();

    AActor* Spawned = nullptr;
    if (SpawnClass)
        Spawned =
            XLevel->SpawnActor(SpawnClass, NAME_None, SpawnOwner, Instigator, SpawnLocation, SpawnRotation);
    if (Spawned)
        Spawned->Tag = SpawnTag;
    *static_cast<AActor**>(Result) = Spawned;
}

void AActor::execDestroy(FFrame& Stack, void* Result)
{
    Stack.FinishParms();
    *static_cast<UBOOL*>(Result) = XLevel->DestroyActor(this);
}

void AActor::execSetTimer(FFrame& Stack, void* Result)
{
    TimerInterval = Stack.Parm<FLOAT>();
    bLoopTimer = Stack.Parm<UBOOL>();
    Stack.FinishParms();
    TimerCounter = 0;
}

void AActor::execSaveGameExists(FFrame& Stack, void* Result)
{
    Stack.FinishParms();
    constexpr INT QuickSlot = 9;
    const FString File = FString::Printf(TEXT("%s\\Save%i.kvsa"), *GSys->SavePath, QuickSlot);
    *static_cast<UBOOL*>(Result) = GFileManager->FileSize(*File) > 0;
}

// ---- Searches ----------------------------------------------------------------------------------------------

// The level's actors of a class that fulfil a condition. The list may change with every turn of the loop.
template<class T>
static void IterateActors(FFrame& Stack, ULevel* Level, UClass* BaseClass, TParmRef<AActor*>& Out, T Matches)
{
    INT i = 0;
    const auto FindNext = [&]() -> AActor*
    {
        while (i < Level->Actors.Num())
            if (AActor* Actor = Level->Actors(i++); Actor && Actor->IsA(BaseClass) && Matches(Actor))
                return Actor;
        return nullptr;
    };
    FIteratorLoop Loop(Stack);
    while (AActor* Next = FindNext())
    {
        Out = Next;
        if (!Loop.RunBody())
            return;
    }
    Out = nullptr;
}

// Hits lie on the memory stack while the loop runs; some may be destroyed by then.
template<class T>
static void IterateHits(FFrame& Stack, const FCheckResult* Hits, UClass* BaseClass, TParmRef<AActor*>& Out,
                        T Matches)
{
    FIteratorLoop Loop(Stack);
    for (const FCheckResult* Hit = Hits; Hit; Hit = Hit->Next)
        if (!Hit->Actor->bDeleteMe && Hit->Actor->IsA(BaseClass) && Matches(*Hit))
        {
            Out = Hit->Actor;
            if (!Loop.RunBody())
                return;
        }
    Out = nullptr;
}

static UClass* ReadBaseClass(FFrame& Stack)
{
    UClass* Class = Stack.Parm<UClass*>();
    return Class ? Class : AActor::StaticClass();
}

void AActor::execAllActors(FFrame& Stack, void* Result)
{
    UClass* BaseClass = ReadBaseClass(Stack);
    TParmRef<AActor*> Out = Stack.ParmRef<AActor*>();
    const FName MatchTag = Stack.Parm<FName>();
    Stack.FinishParms();
    IterateActors(Stack, XLevel, BaseClass, Out,
                  [&](AActor* Actor) { return MatchTag == NAME_None || Actor->Tag == MatchTag; });
}

void AActor::execChildActors(FFrame& Stack, void* Result)
{
    UClass* BaseClass = ReadBaseClass(Stack);
    TParmRef<AActor*> Out = Stack.ParmRef<AActor*>();
    Stack.FinishParms();
    IterateActors(Stack, XLevel, BaseClass, Out, [&](AActor* Actor) { return Actor->IsOwnedBy(this); });
}

void AActor::execBasedActors(FFrame& Stack, void* Result)
{
    UClass* BaseClass = ReadBaseClass(Stack);
    TParmRef<AActor*> Out = Stack.ParmRef<AActor*>();
    Stack.FinishParms();
    IterateActors(Stack, XLevel, BaseClass, Out, [&](AActor* Actor) { return Actor->Base == this; });
}

void AActor::execTouchingActors(FFrame& Stack, void* Result)
{
    UClass* BaseClass = ReadBaseClass(Stack);
    TParmRef<AActor*> Out = Stack.ParmRef<AActor*>();
    Stack.FinishParms();
    FIteratorLoop Loop(Stack);
    for (AActor*& Touched : Touching)
        if (Touched && Touched->IsA(BaseClass))
        {
            Out = Touched;
            if (!Loop.RunBody())
                return;
        }
    Out = nullptr;
}

void AActor::execTraceActors(FFrame& Stack, void* Result)
{
    UClass* BaseClass = ReadBaseClass(Stack);
    TParmRef<AActor*> Out = Stack.ParmRef<AActor*>();
    TParmRef<FVector> HitLoc = Stack.ParmRef<FVector>();
    TParmRef<FVector> HitNorm = Stack.ParmRef<FVector>();
    const FVector End = Stack.Parm<FVector>();
    const FVector Start = Stack.Parm<FVector>(Location);
    const FVector Extent = Stack.Parm<FVector>();
    Stack.FinishParms();

    const FMemScope Memory(GMem);
    IterateHits(Stack, XLevel->MultiLineCheck(GMem, End, Start, Extent, 1, Level, 0), BaseClass, Out,
                [&](const FCheckResult& Hit)
                {
                    *HitLoc = Hit.Location;
                    *HitNorm = Hit.Normal;
                    return 1;
                });
}

void AActor::execRadiusActors(FFrame& Stack, void* Result)
{
    UClass* BaseClass = ReadBaseClass(Stack);
    TParmRef<AActor*> Out = Stack.ParmRef<AActor*>();
    const FLOAT Radius = Stack.Parm<FLOAT>();
    const FVector Loc = Stack.Parm<FVector>(Location);
    Stack.FinishParms();
    IterateActors(Stack, XLevel, BaseClass, Out,
                  [&](AActor* Actor)
                  {
                      const FLOAT Reach = Radius + Actor->CollisionRadius;
                      return (Actor->Location - Loc).SizeSquared() < Reach * Reach;
                  });
}

void AActor::execVisibleActors(FFrame& Stack, void* Result)
{
    UClass* BaseClass = ReadBaseClass(Stack);
    TParmRef<AActor*> Out = Stack.ParmRef<AActor*>();
    const FLOAT Radius = Stack.Parm<FLOAT>();
    const FVector Loc = Stack.Parm<FVector>(Location);
    Stack.FinishParms();
    IterateActors(Stack, XLevel, BaseClass, Out,
                  [&](AActor* Actor)
                  {
                      return !Actor->bHidden &&
                             (Radius == 0 || (Actor->Location - Loc).SizeSquared() < Radius * Radius) &&
                             XLevel->Model->FastLineCheck(Actor->Location, Loc);
                  });
}

void AActor::execVisibleCollidingActors(FFrame& Stack, void* Result)
{
    UClass* BaseClass = ReadBaseClass(Stack);
    TParmRef<AActor*> Out = Stack.ParmRef<AActor*>();
    const FLOAT Radius = Stack.Parm<FLOAT>();
    const FVector Loc = Stack.Parm<FVector>(Location);
    const UBOOL bIgnoreHidden = Stack.Parm<UBOOL>();
    Stack.FinishParms();

    const FMemScope Memory(GMem);
    const FCheckResult* Hits =
        XLevel->Hash ? XLevel->Hash->ActorRadiusCheck(GMem, Loc, Radius ? Radius : 1000, 0) : nullptr;
    IterateHits(Stack, Hits, BaseClass, Out,
                [&](const FCheckResult& Hit) {
                    return !(bIgnoreHidden && Hit.Actor->bHidden) &&
                           XLevel->Model->FastLineCheck(Hit.Actor->Location, Loc);
                });
}

void AZoneInfo::execZoneActors(FFrame& Stack, void* Result)
{
    UClass* BaseClass = ReadBaseClass(Stack);
    TParmRef<AActor*> Out = Stack.ParmRef<AActor*>();
    Stack.FinishParms();
    IterateActors(Stack, XLevel, BaseClass, Out, [&](AActor* Actor) { return Actor->IsInZone(this); });
}

// ---- Warp zones --------------------------------------------------------------------------------------------

// Brings a place, a speed and a direction into another frame.
static void ChangeFrame(FFrame& Stack, const FCoords& Frame)
{
    TParmRef<FVector> Loc = Stack.ParmRef<FVector>();
    TParmRef<FVector> Vel = Stack.ParmRef<FVector>();
    TParmRef<FRotator> R = Stack.ParmRef<FRotator>();
    Stack.FinishParms();
    *Loc = (*Loc).TransformPointBy(Frame);
    *Vel = (*Vel).TransformVectorBy(Frame);
    *R = (GMath.UnitCoords / *R * Frame).OrthoRotation();
}

void AWarpZoneInfo::execUnWarp(FFrame& Stack, void* Result)
{
    ChangeFrame(Stack, WarpFrame);
}

void AWarpZoneInfo::execWarp(FFrame& Stack, void* Result)
{
    ChangeFrame(Stack, WarpFrame.Transpose());
}
