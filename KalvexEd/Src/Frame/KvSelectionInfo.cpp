/*
 * Answers questions about the current selection of a level: GetInfo runs only the loops that its
 * flags ask for, CountActors over the actors and CountSurfaces over the surfaces of the level's
 * model, and copies the results into an FSelectionInfo.
 */
#include "KvSelectionInfo.h"

static void CountActors(const ULevel* Level, INT& Count, UClass*& Class)
{
    // The first selected actor sets Class, and a later one of another class turns it into null.
    // Null then stays, because Count is no longer 0 and no actor has a null class. For example,
    // two lights and a mover give Count 3 and a null Class. Empty places in the list are skipped.
    for (const AActor* Actor : Level->Actors)
        if (Actor && Actor->bSelected)
            Class = Count++ == 0 || Class == Actor->GetClass() ? Actor->GetClass() : nullptr;
}

static INT CountSurfaces(const ULevel* Level)
{
    INT Count = 0;
    for (const FBspSurf& Surf : Level->Model->Surfs)
        Count += (Surf.PolyFlags & PF_Selected) != 0;
    return Count;
}

FSelectionInfo GetInfo(const ULevel* Level, DWORD Item)
{
    guard(GetInfo);
    FSelectionInfo Info;
    INT Count = 0;
    UClass* Class = nullptr;
    if (Item & (InfoSelectedActorCount | InfoSelectedClassName | InfoSelectedClass))
        CountActors(Level, Count, Class);
    if (Item & InfoSelectedActorCount)
        Info.Count = Count;
    // Class is null both for mixed classes and when nothing is selected, so "Actor" is the name in
    // both cases.
    if (Item & InfoSelectedClassName)
        Info.ClassName = Class ? Class->GetName() : TEXT("Actor");
    if (Item & InfoSelectedClass)
        Info.Class = Class;
    if (Item & InfoSelectedSurfaceCount)
        Info.Count = CountSurfaces(Level);
    return Info;
    unguard;
}
