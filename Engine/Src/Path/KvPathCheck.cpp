// Networks as files hold them.

#include "KvPathList.h"
#include "Path/KvPathBuilder.h"

static UBOOL IsPoint(const AActor* Actor)
{
    return Actor && Actor->IsA(ANavigationPoint::StaticClass());
}

static UBOOL HasValidPaths(ULevel* Level)
{
    for (const FReachSpec& Spec : Level->ReachSpecs)
        if (!IsPoint(Spec.Start) || !IsPoint(Spec.End))
            return 0;
    INT NumPoints = 0;
    for (AActor* Actor : Level->Actors)
    {
        const ANavigationPoint* Point = Cast<ANavigationPoint>(Actor);
        if (!Point)
            continue;
        NumPoints++;
        for (const auto* List : {&Point->OutPaths, &Point->InPaths, &Point->PrunedOutPaths})
            for (INT i = 0; i < PATH_LIST_SIZE && (*List)[i] != INDEX_NONE; i++)
                if (!Level->ReachSpecs.IsValidIndex((*List)[i]))
                    return 0;
    }
    for (const ANavigationPoint* Point = Level->GetLevelInfo()->NavigationPointList; Point;
         Point = Point->NextNavPoint)
        if (--NumPoints < 0) // a ring
            return 0;
    return 1;
}

void CheckPaths(ULevel* Level)
{
    if (!Level->Actors.Num() || !Level->Actors(0) || HasValidPaths(Level))
        return;
    GLog->Logf(NAME_Warning, TEXT("The path network of %s is damaged"), Level->GetPathName());
    Level->ReachSpecs.Empty();
    Level->GetLevelInfo()->NavigationPointList = nullptr;
}
