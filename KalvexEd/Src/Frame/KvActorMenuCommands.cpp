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

// Counts the use only after the actor was added, so failed attempts don't affect the favorites.
// Without a current class, does nothing.
static void AddCurrentClass(INT)
{
    if (GEditor->CurrentClass && AddActor(GEditor->CurrentClass->GetName()))
        CountFavoriteUse(GEditor->CurrentClass);
}

// Slot is the favorite's index, the same one by which NameFavorites labels the menu rows. A slot
// for which UseFavorite returns no class adds nothing.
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

// Refreshes the caption of the actor browser after the command, and also if there was no class to
// send. The browser may not exist, hence the check.
static void MakeClassCurrent(INT)
{
    if (const UClass* Class = GetInfo(GEditor->EditLevel, InfoSelectedClass).Class)
        SendToEditor(*FString::Printf(TEXT("SETCURRENTCLASS CLASS=%s"), Class->GetName()));
    if (GBrowserActor)
        GBrowserActor->SetCaption();
}

// Shows the actor browser even if no class is found; the script opens only if there are both a
// class and a code window.
static void EditScript(INT)
{
    ShowBrowser(BROWSER_Actor);
    UClass* Class = GetInfo(GEditor->EditLevel, InfoSelectedClass).Class;
    if (Class && GCodeFrame)
        GCodeFrame->AddClass(Class, INDEX_NONE, INDEX_NONE);
}

// ---- Brush polygons ----------------------------------------------------------------------------------------

static void ChangeFaces(const TCHAR* Task, UBOOL (AActor::*IsWanted)() const,
                        void (UEditorEngine::*Change)(ABrush* Brush), UBOOL IsSlow)
{
    // The loop is passed to ChangeLevel as a function instead of being run here, so that the whole
    // pass over the actors is one change of the level, named by Task.
    const auto ChangeSelected = [=]
    {
        const ULevel* Level = GEditor->EditLevel;
        for (INT i = 0; i < Level->Actors.Num(); i++)
        {
            GWarn->StatusUpdatef(i, Level->Actors.Num(), TEXT("%s"), Task);
            // Actors can contain null entries. The cast is valid only if IsWanted accepts nothing
            // but brushes, so a new caller must pass a test that guarantees this.
            if (AActor* Actor = Level->Actors(i); Actor && Actor->bSelected && (Actor->*IsWanted)())
                (GEditor->*Change)(static_cast<ABrush*>(Actor));
        }
    };
    GEditor->ChangeLevel(Task, ChangeSelected, IsSlow);
}

static void MergeFaces(INT)
{
    ChangeFaces(TEXT("Merging Faces"), &AActor::IsBrush, &UEditorEngine::ModelMergeFaces, 1);
}

static void SeparateFaces(INT)
{
    ChangeFaces(TEXT("Separating Faces"), &AActor::IsBrush, &UEditorEngine::ModelSeparateFaces, 1);
}

static void ShowMoverPolys(INT)
{
    ChangeFaces(TEXT("Show Polys"), &AActor::IsMovingBrush, &UEditorEngine::ModelPrepareMover, 0);
}

// The third value is the number of consecutive ids that share a handler. It must cover the rows
// that NameFavorites fills, which have the ids FirstId + 0 to FirstId + FavoriteCount - 1.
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
