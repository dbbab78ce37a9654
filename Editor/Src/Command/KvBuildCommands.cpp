// Builds the level's geometry, light and navigation paths, and answers queries about the result.

#include "../Level/KvLevelLight.h"
#include "KvEditorCommand.h"

// ---- Geometry ----------------------------------------------------------------------------------------------

static void RebuildMap(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    INT VisibleOnly = 0;
    Parse(Parms, TEXT("VISIBLEONLY="), VisibleOnly);
    Editor.EditState.BuildOptions.IgnoresHiddenBrushes = VisibleOnly != 0;
    Editor.NoteBrushChange();
}

// Rebuilds the BSP tree if the options or the level have changed. Always builds the best tree: ignores the
// quality options LAME, GOOD, OPTIMAL and OPTGEOM.
static void RebuildTree(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    FBuildOptions& Options = Editor.EditState.BuildOptions;
    const FBuildOptions Old = Options;
    Options.SeparatesZones = appStrfind(Parms, TEXT("ZONES")) != nullptr;
    Parse(Parms, TEXT("BALANCE="), Options.Balance);
    Parse(Parms, TEXT("PORTALBIAS="), Options.PortalBias);
    Options.Balance = Clamp(Options.Balance, 0, 100);
    Options.PortalBias = Clamp(Options.PortalBias, 0, 100);
    if (!(Options == Old) || !Editor.IsBuilt())
        Editor.NoteBrushChange();
}

// ---- Lighting ----------------------------------------------------------------------------------------------

static void ApplyLight(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    INT Selected = 0, VisibleOnly = 0;
    Parse(Parms, TEXT("SELECTED="), Selected);
    Parse(Parms, TEXT("VISIBLEONLY="), VisibleOnly);
    Editor.EditState.IgnoresHiddenLights = VisibleOnly != 0;
    ULevel* Level = Editor.EditLevel;
    Editor.ApplyLight(
        [=](const AActor* Light) -> UBOOL
        {
            return !Selected || Light->bSelected ||
                   Level->Model->PointRegion(Level->GetLevelInfo(), Light->Location).Zone->bSelected;
        });
}

// ---- Navigation paths --------------------------------------------------------------------------------------

// Calls a function of the path builder. Records for undo the actors that it changes, because the path builder itself
// records only the actor list. The paths also lead through hidden rooms, because the game has them.
template<void (*Change)(ULevel*)>
static void ChangePaths(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    ULevel* Level = Editor.EditLevel;
    Level->UObject::Modify();
    for (AActor* Actor : Level->Actors)
        for (UClass* Class : {ANavigationPoint::StaticClass(), AInventory::StaticClass(),
                              APawn::StaticClass(), ALevelInfo::StaticClass()})
            if (Actor && Actor->IsA(Class))
                Actor->Modify();
    Editor.RunWithAllBrushes([=] { Change(Level); });
}

static constexpr DWORD SlowLevelCommand = LevelCommand | COMMAND_Slow;
static constexpr FEditorCommand Commands[] = {
    {TEXT("MAP REBUILD"), RebuildMap, SlowLevelCommand, TEXT("Rebuild Geometry")},
    {TEXT("BSP REBUILD"), RebuildTree, SlowLevelCommand, TEXT("Rebuild BSP")},
    {TEXT("LIGHT APPLY"), ApplyLight, SlowLevelCommand, TEXT("Rebuild Lighting")},
    {TEXT("PATHS DEFINE"), ChangePaths<LinkPoints>, SlowLevelCommand, TEXT("Define Paths")},
    {TEXT("PATHS BUILD"), ChangePaths<PlacePoints>, SlowLevelCommand, TEXT("Build Paths")},
};

// ---- Level statistics --------------------------------------------------------------------------------------

static FString Describe(INT Number)
{
    return FString::Printf(TEXT("%i"), Number);
}

// Counts the actors for which a function returns true. Skips the level info and the builder brush.
template<class T>
static FString Count(ULevel* Level, T IsWanted)
{
    INT Number = 0;
    for (INT i = 2; i < Level->Actors.Num(); i++)
        Number += Level->Actors(i) && IsWanted(Level->Actors(i));
    return Describe(Number);
}

static FString CountBrushes(UEditorEngine& Editor, const TCHAR* Parms)
{
    return Count(Editor.EditLevel, [](const AActor* Actor) { return Actor->IsBrush(); });
}
static FString CountLights(UEditorEngine& Editor, const TCHAR* Parms)
{
    return Count(Editor.EditLevel,
                 [](const AActor* Actor) { return Actor->LightType != LT_None && Actor->LightRadius; });
}
static FString CountZones(UEditorEngine& Editor, const TCHAR* Parms)
{
    // doesn't count zone 0, which is the solid space
    return Describe(Max(Editor.EditLevel->Model->NumZones - 1, 0));
}
static FString CountSurfaces(UEditorEngine& Editor, const TCHAR* Parms)
{
    return Describe(Editor.EditLevel->Model->Surfs.Num());
}
static FString CountNodes(UEditorEngine& Editor, const TCHAR* Parms)
{
    return Describe(Editor.EditLevel->Model->Nodes.Num());
}

// Measures how many nodes lie above each leaf of the BSP tree
struct FTreeDepth
{
    explicit FTreeDepth(const UModel& InModel) : Model(InModel)
    {
        if (Model.Nodes.Num())
            Walk(0, 1);
    }
    INT GetAverage() const { return NumLeaves ? INT((Sum + NumLeaves / 2) / NumLeaves) : 0; }
    INT Deepest = 0;

private:
    void Walk(INT iNode, INT Depth)
    {
        for (const INT iChild : Model.Nodes(iNode).iChild)
        {
            if (iChild != INDEX_NONE)
            {
                Walk(iChild, Depth + 1);
                continue;
            }
            Deepest = Max(Deepest, Depth);
            Sum += Depth;
            NumLeaves++;
        }
    }

    const UModel& Model;
    SQWORD Sum = 0;
    INT NumLeaves = 0;
};
static FString GetMaxDepth(UEditorEngine& Editor, const TCHAR* Parms)
{
    return Describe(FTreeDepth(*Editor.EditLevel->Model).Deepest);
}
static FString GetAverageDepth(UEditorEngine& Editor, const TCHAR* Parms)
{
    return Describe(FTreeDepth(*Editor.EditLevel->Model).GetAverage());
}

static constexpr FEditorQuery Queries[] = {
    {TEXT("MAP"), TEXT("BRUSHES"), CountBrushes}, {TEXT("MAP"), TEXT("ZONES"), CountZones},
    {TEXT("BSP"), TEXT("POLYS"), CountSurfaces},  {TEXT("BSP"), TEXT("NODES"), CountNodes},
    {TEXT("BSP"), TEXT("MAXDEPTH"), GetMaxDepth}, {TEXT("BSP"), TEXT("AVGDEPTH"), GetAverageDepth},
    {TEXT("LIGHT"), TEXT("COUNT"), CountLights},
};
static const FEditorTables Tables(Commands, Queries);
