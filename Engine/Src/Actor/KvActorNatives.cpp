// Native functions, called by script, that spawn and destroy actors, set timers, and search the level.

#include "Actor/KvActor.h"
#include "Actor/KvZoneInfo.h"
#include "Level/KvLevel.h"
#include "Script/KvNativeFunction.h"
#include "World/KvCollisionHash.h"
#include "World/KvModel.h"

// ---- Spawning, destruction, timers and saved games ---------------------------------------------------------

KV_FUNCTION(AActor*, AActor, Spawn,
            (UClass * SpawnClass, AActor* SpawnOwner, FName SpawnTag, std::optional<FVector> SpawnLocation,
             std::optional<FRotator> SpawnRotation))
{
    // Stays null if no class is given or if SpawnActor fails, and script gets that null as the
    // result.
    AActor* Spawned = nullptr;
    // A location or rotation that script leaves out is taken from this actor. The optional type
    // keeps an omitted location apart from an explicit (0, 0, 0). The new actor also takes over
    // this actor's Instigator.
    if (SpawnClass)
        Spawned = XLevel->SpawnActor(SpawnClass, NAME_None, SpawnOwner, Instigator,
                                     SpawnLocation.value_or(Location), SpawnRotation.value_or(Rotation));
    // The tag is set only after SpawnActor returns, so code that runs during the spawn doesn't see
    // it yet.
    if (Spawned)
        Spawned->Tag = SpawnTag;
    return Spawned;
}

KV_FUNCTION(UBOOL, AActor, Destroy, (FFrame & Stack))
{
    // Only logs. DestroyActor is called in either case, and its result is what script receives.
    if (bStatic || bNoDelete)
        Stack.Logf(NAME_ScriptWarning, TEXT("%s can't be destroyed, because it has bStatic or bNoDelete"),
                   GetName());
    return XLevel->DestroyActor(this);
}

KV_FUNCTION(void, AActor, SetTimer, (FLOAT NewInterval, UBOOL bLoop))
{
    TimerInterval = NewInterval;
    bLoopTimer = bLoop;
    // Restarts the count, so a call while the timer is running discards the time that has already
    // passed. An actor has a single timer, and a new call replaces its interval and loop setting.
    TimerCounter = 0;
}

KV_FUNCTION(UBOOL, AActor, SaveGameExists, ())
{
    constexpr INT QuickSlot = 9;
    // With the save path "Saves", this gives "Saves\Save9.kvsa".
    const FString File = FString::Printf(TEXT("%s\\Save%i.kvsa"), *GSys->SavePath, QuickSlot);
    // An empty file doesn't count as a saved game.
    return GFileManager->FileSize(*File) > 0;
}

// ---- Actor iterators ---------------------------------------------------------------------------------------

// Iterates over the level's actors of a class that fulfil a condition. The actor list can change in each
// iteration.
template<class T>
static void IterateActors(FFrame& Stack, ULevel* Level, UClass* BaseClass, TParmRef<AActor*>& Out, T Matches)
{
    FIteratorLoop Loop(Stack);
    // Num() is read again in each pass, because the loop body can spawn or destroy actors. Entries
    // can be null.
    for (INT i = 0; i < Level->Actors.Num(); i++)
        if (AActor* Actor = Level->Actors(i); Actor && Actor->IsA(BaseClass) && Matches(Actor))
        {
            // Out must be set before the body runs, since the body reads the current actor from
            // it.
            Out = Actor;
            // When the body ends the loop early, Out keeps the current actor, so script can go on
            // using it. Only a loop that runs to its end sets Out to null.
            if (!Loop.RunBody())
                return;
        }
    Out = nullptr;
}

// Iterates over the actors in a list of collision hits, which is on the memory stack. Skips actors that were
// destroyed in the meantime.
template<class T>
static void IterateHits(FFrame& Stack, const FCheckResult* Hits, UClass* BaseClass, TParmRef<AActor*>& Out,
                        T Matches)
{
    FIteratorLoop Loop(Stack);
    // An empty list is a null pointer and goes straight to the end. The caller must keep its
    // FMemScope open during the whole loop, because the hits lie in that memory.
    for (const FCheckResult* Hit = Hits; Hit; Hit = Hit->Next)
        if (!Hit->Actor->bDeleteMe && Hit->Actor->IsA(BaseClass) && Matches(*Hit))
        {
            Out = Hit->Actor;
            if (!Loop.RunBody())
                return;
        }
    Out = nullptr;
}

KV_FUNCTION(void, AActor, AllActors,
            (FFrame & Stack, UClass* BaseClass, TParmRef<AActor*>& Out, FName MatchTag))
{
    // The tag None matches every actor.
    IterateActors(Stack, XLevel, BaseClass, Out,
                  [&](AActor* Actor) { return MatchTag == NAME_None || Actor->Tag == MatchTag; });
}

KV_FUNCTION(void, AActor, ChildActors, (FFrame & Stack, UClass* BaseClass, TParmRef<AActor*>& Out))
{
    // IsOwnedBy follows the whole chain of owners and starts at the actor itself. If this actor
    // owns A and A owns B, the loop yields A, B and this actor too, as far as they are of
    // BaseClass.
    IterateActors(Stack, XLevel, BaseClass, Out, [&](AActor* Actor) { return Actor->IsOwnedBy(this); });
}

KV_FUNCTION(void, AActor, BasedActors, (FFrame & Stack, UClass* BaseClass, TParmRef<AActor*>& Out))
{
    // Compares the direct base only. An actor that stands on a based actor isn't included.
    IterateActors(Stack, XLevel, BaseClass, Out, [&](AActor* Actor) { return Actor->Base == this; });
}

KV_FUNCTION(void, AActor, TouchingActors, (FFrame & Stack, UClass* BaseClass, TParmRef<AActor*>& Out))
{
    FIteratorLoop Loop(Stack);
    // Reads the slots themselves, not a copy, so a touch that the body ends before its turn is
    // skipped.
    for (AActor*& Touched : Touching)
        if (Touched && Touched->IsA(BaseClass))
        {
            Out = Touched;
            if (!Loop.RunBody())
                return;
        }
    Out = nullptr;
}

KV_FUNCTION(void, AActor, TraceActors,
            (FFrame & Stack, UClass* BaseClass, TParmRef<AActor*>& Out, TParmRef<FVector>& HitLoc,
             TParmRef<FVector>& HitNorm, FVector End, std::optional<FVector> Start, FVector Extent))
{
    // Frees the hits on return, so it must be declared before the trace and outlive the loop.
    const FMemScope Memory(GMem);
    // The end of the line comes before its start in the argument list. Without a Start, the trace
    // begins at this actor.
    IterateHits(Stack, XLevel->MultiLineCheck(GMem, End, Start.value_or(Location), Extent, 1, Level, 0),
                BaseClass, Out,
                [&](const FCheckResult& Hit)
                {
                    *HitLoc = Hit.Location;
                    *HitNorm = Hit.Normal;
                    // Accepts each hit. The function is here for its side effect: IterateHits
                    // calls it just before the body, so location and normal belong to the actor in
                    // Out.
                    return 1;
                });
}

KV_FUNCTION(void, AActor, RadiusActors,
            (FFrame & Stack, UClass* BaseClass, TParmRef<AActor*>& Out, FLOAT Radius,
             std::optional<FVector> Loc))
{
    // Fixed before the loop, so the search stays in place even if the body moves this actor.
    const FVector Center = Loc.value_or(Location);
    IterateActors(Stack, XLevel, BaseClass, Out,
                  [&](AActor* Actor)
                  {
                      // The actor's own radius counts. With Radius 100 and a CollisionRadius of
                      // 20, an actor 110 away is found, because 12100 is less than 14400.
                      const FLOAT Reach = Radius + Actor->CollisionRadius;
                      return (Actor->Location - Center).SizeSquared() < Reach * Reach;
                  });
}

KV_FUNCTION(void, AActor, VisibleActors,
            (FFrame & Stack, UClass* BaseClass, TParmRef<AActor*>& Out, FLOAT Radius,
             std::optional<FVector> Loc))
{
    const FVector Center = Loc.value_or(Location);
    IterateActors(Stack, XLevel, BaseClass, Out,
                  [&](AActor* Actor)
                  {
                      // A Radius of 0 means no limit. Unlike in RadiusActors, the actor's own
                      // radius isn't added. The line check comes last, so it runs only for actors
                      // that pass the cheaper tests.
                      return !Actor->bHidden &&
                             (Radius == 0 || (Actor->Location - Center).SizeSquared() < Radius * Radius) &&
                             XLevel->Model->FastLineCheck(Actor->Location, Center);
                  });
}

KV_FUNCTION(void, AActor, VisibleCollidingActors,
            (FFrame & Stack, UClass* BaseClass, TParmRef<AActor*>& Out, FLOAT Radius,
             std::optional<FVector> Loc, UBOOL bIgnoreHidden))
{
    const FVector Center = Loc.value_or(Location);
    const FMemScope Memory(GMem);
    // Here a Radius of 0 means 1000, not unlimited. Without a collision hash there are no hits,
    // and Out becomes null.
    const FCheckResult* Hits =
        XLevel->Hash ? XLevel->Hash->ActorRadiusCheck(GMem, Center, Radius ? Radius : 1000, 0) : nullptr;
    IterateHits(Stack, Hits, BaseClass, Out,
                [&](const FCheckResult& Hit)
                {
                    // Hidden actors are left out only on request, whereas VisibleActors always
                    // skips them.
                    return !(bIgnoreHidden && Hit.Actor->bHidden) &&
                           XLevel->Model->FastLineCheck(Hit.Actor->Location, Center);
                });
}

KV_FUNCTION(void, AZoneInfo, ZoneActors, (FFrame & Stack, UClass* BaseClass, TParmRef<AActor*>& Out))
{
    // Also yields actors whose zone is the level info, because IsInZone counts them as being in
    // every zone.
    IterateActors(Stack, XLevel, BaseClass, Out, [&](AActor* Actor) { return Actor->IsInZone(this); });
}

// ---- Warp zones --------------------------------------------------------------------------------------------

// Transforms a location, a velocity and a rotation into another coordinate system.
static void ChangeFrame(const FCoords& Frame, FVector& Loc, FVector& Vel, FRotator& R)
{
    // The location is transformed as a point, which includes the frame's origin. The velocity is a
    // direction, so it is only turned.
    Loc = Loc.TransformPointBy(Frame);
    Vel = Vel.TransformVectorBy(Frame);
    // Turns the rotation into axes, moves these into the frame, and converts the result back to a
    // rotation.
    R = (GMath.UnitCoords / R * Frame).OrthoRotation();
}

KV_FUNCTION(void, AWarpZoneInfo, UnWarp, (FVector & Loc, FVector& Vel, FRotator& R))
{
    ChangeFrame(WarpFrame, Loc, Vel, R);
}

KV_FUNCTION(void, AWarpZoneInfo, Warp, (FVector & Loc, FVector& Vel, FRotator& R))
{
    // For axes at right angles and of length 1, the transposed frame is the inverse, so Warp and
    // UnWarp undo each other. Both change the caller's variables in place.
    ChangeFrame(WarpFrame.Transpose(), Loc, Vel, R);
}
