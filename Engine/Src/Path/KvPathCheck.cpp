// Repairs path networks: those of loaded levels, and those that have lost a point.

#include "KvPathList.h"
#include "Path/KvPathBuilder.h"

static UBOOL IsNavigationPoint(const AActor* Actor)
{
    return Actor && !Actor->bDeleteMe && Actor->IsA(ANavigationPoint::StaticClass());
}

// Removes edges of the path network without a valid start or end, and their indices in the nodes' lists.
// Deleting nodes leaves such edges.
static INT DropBrokenEdges(ULevel* Level)
{
    TArray<INT> NewIndices;
    INT Num = 0;
    for (const FReachSpec& Spec : Level->ReachSpecs)
        NewIndices.AddItem(IsNavigationPoint(Spec.Start) && IsNavigationPoint(Spec.End) ? Num++ : INDEX_NONE);
    INT NumDropped = NewIndices.Num() - Num;
    for (AActor* Actor : Level->Actors)
        if (ANavigationPoint* Point = Cast<ANavigationPoint>(Actor))
            for (auto* List : {&Point->OutPaths, &Point->InPaths, &Point->PrunedOutPaths})
            {
                INT Used = 0;
                for (INT i = 0; i < PATH_LIST_SIZE && (*List)[i] != INDEX_NONE; i++)
                {
                    const INT Old = (*List)[i];
                    const INT New = NewIndices.IsValidIndex(Old) ? NewIndices(Old) : INDEX_NONE;
                    if (New == INDEX_NONE)
                        NumDropped++;
                    else
                        (*List)[Used++] = New;
                }
                for (; Used < PATH_LIST_SIZE; Used++)
                    (*List)[Used] = INDEX_NONE;
            }
    for (INT i = 0; i < NewIndices.Num(); i++)
        if (NewIndices(i) != INDEX_NONE)
            Level->ReachSpecs(NewIndices(i)) = Level->ReachSpecs(i);
    Level->ReachSpecs.Remove(Num, Level->ReachSpecs.Num() - Num);
    return NumDropped;
}

UBOOL RepairPaths(ULevel* Level)
{
    const UBOOL HadBrokenEdges = DropBrokenEdges(Level) > 0;
    // Route searches only reset the points of the list. If it were incomplete, they might never end.
    ListNavigationPoints(Level);
    return HadBrokenEdges;
}

void CheckPaths(ULevel* Level)
{
    if (RepairPaths(Level))
        GLog->Logf(NAME_Warning,
                   TEXT("The path network of %s was damaged, so monsters may not find some routes. Rebuild "
                        "the paths in the level editor"),
                   Level->GetPathName());
}
