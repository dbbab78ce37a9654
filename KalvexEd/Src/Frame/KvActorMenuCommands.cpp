// Commands of the context menus for actors, surfaces and the level that do more than send a text command.

#include "Browsers/KvBrowser.h"
#include "KvBrowserCommands.h"
#include "KvContextMenus.h"
#include "KvFavorites.h"
#include "KvFrameCommands.h"
#include "KvSelectionInfo.h"
#include "Script/KvCodeFrame.h"
#include "Main/KvCommandIds.h"

// ---- Adding actors -----------------------------------------------------------------------------------------

// Adds an actor and deselects all surfaces. Returns whether the actor was added; if not, the selection stays.
static UBOOL AddActor(const TCHAR* Class)
{
    return SendToEditor(*FString::Printf(TEXT("ACTOR ADD CLASS=%s"), Class)) &&
           SendToEditor(TEXT("POLY SELECT NONE"));
}

static void AddCurrentClass(INT)
{
    if (GEditor->CurrentClass && AddActor(GEditor->CurrentClass->GetName()))
        CountFavoriteUse(GEditor->CurrentClass);
}

static void AddFavorite(INT Slot)
{
    if (const UClass* Class = UseFavorite(Slot))
        AddActor(Class->GetName());
}

static void AddLight(INT)
{
    AddActor(TEXT("LIGHT"));
}

// ---- Classes of selected actors ----------------------------------------------------------------------------

static void SelectAllOfClass(INT)
{
    const FSelectionInfo Info = GetInfo(GEditor->EditLevel, InfoSelectedActorCount | InfoSelectedClassName);
    SendToEditor(*FString::Printf(TEXT("ACTOR SELECT OFCLASS CLASS=%s"), *Info.ClassName));
}

static void MakeClassCurrent(INT)
{
    if (const UClass* Class = GetInfo(GEditor->EditLevel, InfoSelectedClass).Class)
        SendToEditor(*FString::Printf(TEXT("SETCURRENTCLASS CLASS=%s"), Class->GetName()));
    if (GBrowserActor)
        GBrowserActor->SetCaption();
}

static void EditScript(INT)
{
    ShowBrowser(BROWSER_Actor);
    UClass* Class = GetInfo(GEditor->EditLevel, InfoSelectedClass).Class;
    if (Class && GCodeFrame)
        GCodeFrame->AddClass(Class, INDEX_NONE, INDEX_NONE);
}

// ---- Brush polygons ----------------------------------------------------------------------------------------

template<class T>
static void ForSelectedBrushes(T Action)
{
    const ULevel* Level = GEditor->EditLevel;
    for (INT i = 0; i < Level->Actors.Num(); i++)
        if (AActor* Actor = Level->Actors(i); Actor && Actor->bSelected && Actor->IsBrush())
            Action(static_cast<ABrush*>(Actor), i);
}

static void ChangeFaces(const TCHAR* Task, void (*Change)(UModel* Model))
{
    {
        const FSlowTask Slow(Task);
        FUndoStep Step(GEditor->UndoTracker, Task);
        ForSelectedBrushes(
            [&](ABrush* Brush, INT i)
            {
                GWarn->StatusUpdatef(i, GEditor->EditLevel->Actors.Num(), TEXT("%s"), Task);
                Change(Brush->Brush);
            });
        Step.Keep();
    }
    RedrawLevel();
}

static void MergeFaces(INT)
{
    ChangeFaces(TEXT("Merging Faces"), [](UModel* Model) { GEditor->ModelMergeFaces(Model, 1, 1); });
}

static void SeparateFaces(INT)
{
    ChangeFaces(TEXT("Separating Faces"), [](UModel* Model) { GEditor->ModelSeparateFaces(Model); });
}

static void ShowMoverPolys(INT)
{
    FUndoStep Step(GEditor->UndoTracker, TEXT("Show Polys"));
    ForSelectedBrushes(
        [](ABrush* Brush, INT)
        {
            if (!Brush->IsMovingBrush())
                return;
            UModel* Model = Brush->Brush;
            // Records the whole model for undo, because Model->Modify() leaves out some arrays.
            Model->UObject::Modify();
            Model->Modify();
            Model->EmptyModel(1, 0);
            Model->BuildBound();
            GEditor->ModelBuild(Model, 1, 15, 1, 0);
            GEditor->ModelRefresh(Model, 1);
            GEditor->ModelMergeFaces(Model, 1, 1);
            GEditor->ModelBuildPolys(Model);
            GEditor->ModelPrepareMover(Brush, GEditor->EditLevel->Model, 0, 1, 1, 1);
        });
    Step.Keep();
    RedrawLevel();
}

static constexpr FFrameAction Actions[] = {
    {CMD_AddClassAtPoint, AddCurrentClass},
    {CMD_AddLightAtPoint, AddLight},
    {CMD_AddClassOnSurface, AddCurrentClass},
    {CMD_AddLightOnSurface, AddLight},
    {CMD_AddFavorite, AddFavorite, FavoriteCount},
    {CMD_AddFavoriteOnSurface, AddFavorite, FavoriteCount},
    {CMD_SelectAllOfClass, SelectAllOfClass},
    {CMD_ActorEditScript, EditScript},
    {CMD_ActorMakeClassCurrent, MakeClassCurrent},
    {CMD_MergeFaces, MergeFaces},
    {CMD_SeparateFaces, SeparateFaces},
    {CMD_MoverShowPolys, ShowMoverPolys},
    {REPORT_SurfaceMenu, [](INT) { ShowSurfaceMenu(); }},
    {REPORT_ActorMenu, [](INT) { ShowActorMenu(); }},
    {REPORT_LevelMenu, [](INT) { ShowLevelMenu(); }, 2},
};
static const FFrameTables Tables({}, Actions);
