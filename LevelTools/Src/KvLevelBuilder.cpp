#include "KvLevelBuilder.h"
#include "Build/KvTree.h"

void BuildModel(UModel* Model, const TArray<FBuildBrush>& Brushes, const FBuildOptions& Options)
{
    guard(BuildModel);
    Model->UObject::Modify();
    Model->EmptyModel(1, 0);
    const FBrushSpace Space(Brushes, Model->RootOutside);
    FSpaceTree Tree(Space, Options);
    Tree.MakeZones(Options.SeparatesZones);
    WriteModel(Model, Brushes, Space, Tree);
    unguard;
}

// Converts a brush actor to the builder's input, in world coordinates.
static FBuildBrush MakeBuildBrush(ABrush* Brush)
{
    FBuildBrush Result{Brush->Brush->Polys->PolyArray, Brush->BrushOperation, Brush->PolyFlags, Brush};
    FModelCoords Coords;
    const FLOAT Orientation = Brush->BuildCoords(&Coords, nullptr);
    for (FPoly& Poly : Result.Polys)
        Poly.Transform(Coords, Brush->PrePivot, Brush->Location, Orientation);
    return Result;
}

// Clears the light map references of a mover's polygons, because the light maps of the old model are gone.
static void ForgetLight(TTransArray<FPoly>& MoverPolys)
{
    for (INT i = 0; i < MoverPolys.Num(); i++)
        if (MoverPolys(i).MoverLightMap() != INDEX_NONE)
        {
            MoverPolys.ModifyItem(i);
            MoverPolys(i).MoverLightMap() = INDEX_NONE;
        }
}

// Assigns zone infos to the zones. If a zone contains several, the first one is used.
static void FindZoneActors(ULevel* Level)
{
    UModel* Model = Level->Model;
    for (AActor* Actor : Level->Actors)
    {
        AZoneInfo* Info = Cast<AZoneInfo>(Actor);
        if (!Info || Info->IsA(ALevelInfo::StaticClass()))
            continue;
        const BYTE Zone = Model->PointRegion(Info, Info->Location).ZoneNumber;
        if (Zone && !Model->Zones[Zone].ZoneActor)
            Model->Zones[Zone].ZoneActor = Info;
    }
}

void BuildLevel(ULevel* Level, const FBuildOptions& Options)
{
    guard(BuildLevel);
    checkthat(!Level->BrushTracker);
    constexpr INT iFirstBrush = 2; // the first two actors are the level info and the builder brush
    TArray<FBuildBrush> Brushes;
    for (INT i = iFirstBrush; i < Level->Actors.Num(); i++)
        if (AActor* Actor = Level->Actors(i); Actor && Actor->IsBrush() && Actor->Brush->Polys)
        {
            if (!Actor->bStatic)
                ForgetLight(Actor->Brush->Polys->PolyArray);
            else if (!(Options.IgnoresHiddenBrushes && Actor->bHiddenInEditor))
                Brushes.AddItem(MakeBuildBrush(static_cast<ABrush*>(Actor)));
        }
    BuildModel(Level->Model, Brushes, Options);
    FindZoneActors(Level);
    unguard;
}

void BuildMover(ABrush* Mover)
{
    guard(BuildMover);
    UModel* Model = Mover->Brush;
    Model->RootOutside = 1;
    FBuildBrush Brush{Model->Polys->PolyArray, BRUSH_Add, Mover->PolyFlags, Mover};
    FBuildOptions Options;
    Options.SeparatesZones = 0;
    TArray<FBuildBrush> Brushes;
    Brushes.AddItem(Brush);
    BuildModel(Model, Brushes, Options);
    Model->BuildBound();
    unguard;
}
