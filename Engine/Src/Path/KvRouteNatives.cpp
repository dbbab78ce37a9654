// Native functions, called by script, that find routes for pawns.

#include "KvPathList.h"
#include "Script/KvNativeFunction.h"

// Asks the first point of the route whether the pawn must go elsewhere first, for example to the button of a
// lift. Changes BestPath accordingly.
void APawn::HandleSpecial(AActor*& BestPath)
{
    guard(APawn::HandleSpecial);
    AActor* First = BestPath;
    AActor* Next = BestPath = First->eventSpecialHandling(this);
    // BestPath already holds the answer here: null cancels the route, and First confirms it.
    if (!Next || Next == First)
        return;
    // From here on, the route counts as failed unless a way to Next is found. A pawn without
    // bCanDoSpecial therefore gets no path.
    BestPath = nullptr;
    if (!bCanDoSpecial)
        return;
    RouteGoal = Next;
    if (!actorReachable(Next, 0))
    {
        AActor* Path = nullptr;
        // A route that begins with First is rejected, because First has just sent the pawn
        // elsewhere.
        if (findPathToward(Next, 0, Path, 1) && Path != First)
        {
            RouteGoal = Next;
            BestPath = Path;
        }
        return;
    }
    // Next may redirect the pawn as well, but it is asked only once, so this can't go round in
    // circles. A new target must be directly reachable; otherwise BestPath stays null.
    AActor* Last = Next->IsProbing(ENGINE_SpecialHandling) ? Next->eventSpecialHandling(this) : Next;
    if (Last == Next || (Last && actorReachable(Last, 0)))
        BestPath = Last;
    unguard;
}

// Completes a search for the script functions below; Path is null if the search failed. The
// comparison with RouteGoal must come after HandleSpecial, which can change both. If the first
// step is already the goal, RouteGoal is cleared.
static AActor* FinishSearch(APawn* Pawn, AActor* Path)
{
    Pawn->RouteTimer = 0;
    Pawn->bRouteFlag = 0;
    if (Path && Path->IsProbing(ENGINE_SpecialHandling))
        Pawn->HandleSpecial(Path);
    if (Path == Pawn->RouteGoal)
        Pawn->RouteGoal = nullptr;
    return Path;
}

KV_FUNCTION(AActor*, APawn, FindPathToward,
            (AActor * Goal, std::optional<UBOOL> bSinglePath, std::optional<UBOOL> bClearPaths))
{
    if (!Goal)
        return nullptr;
    const FCycleCounter Cycles(XLevel->FindPathCycles);
    AActor* Path;
    // Path has no initial value, so it is read only if the search succeeds. By default, old route
    // data is cleared and bSinglePath is off.
    return FinishSearch(
        this, findPathToward(Goal, bSinglePath.value_or(0), Path, bClearPaths.value_or(1)) ? Path : nullptr);
}

KV_FUNCTION(AActor*, APawn, FindPathTo,
            (FVector Point, std::optional<UBOOL> bSinglePath, std::optional<UBOOL> bClearPaths))
{
    const FCycleCounter Cycles(XLevel->FindPathCycles);
    AActor* Path;
    return FinishSearch(
        this, findPathTo(Point, bSinglePath.value_or(0), Path, bClearPaths.value_or(1)) ? Path : nullptr);
}

// MinWeight is both input and output: the weight to beat, and then the weight found.
KV_FUNCTION(AActor*, APawn, FindBestInventoryPath, (FLOAT & MinWeight, std::optional<UBOOL> bPredictRespawns))
{
    const FCycleCounter Cycles(XLevel->FindPathCycles);
    AActor* Path;
    const FLOAT Weight = findPathTowardBestInventory(Path, 1, MinWeight, bPredictRespawns.value_or(0));
    // An equal weight isn't enough: with a limit of 0.5, a result of 0.5 returns null and leaves
    // MinWeight unchanged. Path is read only after this check.
    if (Weight <= MinWeight)
        return nullptr;
    MinWeight = Weight;
    return FinishSearch(this, Path);
}

KV_FUNCTION(ANavigationPoint*, APawn, FindRandomDest, (std::optional<UBOOL> bClearPaths))
{
    const FCycleCounter Cycles(XLevel->FindPathCycles);
    if (bClearPaths.value_or(1))
        clearPaths();
    AActor* Path = nullptr;
    // Doesn't go through FinishSearch, so no special handling takes place and RouteGoal isn't
    // touched here. The cast requires findRandomDest to deliver a navigation point.
    return findRandomDest(Path) ? static_cast<ANavigationPoint*>(Path) : nullptr;
}

KV_FUNCTION(void, APawn, ClearPaths, ())
{
    const FCycleCounter Cycles(XLevel->FindPathCycles);
    clearPaths();
}

KV_FUNCTION(ANavigationPoint*, APawn, FindPath, (AActor * Start, FName PointName))
{
    ANavigationPoint* Path;
    findPath(Path, Start, PointName);
    return Path;
}

KV_FUNCTION(void, ANavigationPoint, describeSpec,
            (INT SpecIndex, AActor*& Start, AActor*& End, INT& ReachFlags, INT& Distance))
{
    const UBOOL IsValidSpec = XLevel->ReachSpecs.IsValidIndex(SpecIndex);
    // An invalid index yields the values of a default edge instead of an access outside the array,
    // so the four outputs are assigned in either case.
    const FReachSpec Spec = IsValidSpec ? XLevel->ReachSpecs(SpecIndex) : FReachSpec();
    Start = Spec.Start;
    End = Spec.End;
    ReachFlags = Spec.ReachFlags;
    Distance = Spec.Distance;
}
