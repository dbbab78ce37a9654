// Commands of the sheets, tools and dialogs, and those that build the level.

#include "KvFrameCommands.h"
#include "Main/KvSheets.h"
#include "Main/KvToolWindow.h"

template<class T>
static void Show(T* Window)
{
    if (Window)
        Window->Show(1);
}

static void ShowAddSpecial(INT)
{
    if (GDlgAddSpecial)
        GDlgAddSpecial->Show(1);
    else
        FToolWindow::Open(TOOL_AddSpecial);
}

// Each time it begins anew.
static void Open2DShapeEditor(INT)
{
    FToolWindow::Close(TOOL_2DShapeEditor);
    FToolWindow::Open(TOOL_2DShapeEditor);
}

// ---- Building ----------------------------------------------------------------------------------------------

static void RefreshStats()
{
    if (GBuildSheet)
        GBuildSheet->RefreshStats();
}

static void BuildGeometry(INT)
{
    const INT bVisibleOnly = GBuildSheet && GBuildSheet->IsVisibleOnly();
    SendToEditor(*FString::Printf(TEXT("MAP REBUILD VISIBLEONLY=%d"), bVisibleOnly));
    RefreshStats();
}

static void BuildLighting(INT)
{
    const INT bVisibleOnly = GBuildSheet && GBuildSheet->IsVisibleOnly();
    const INT bSelectedOnly = GBuildSheet && GBuildSheet->IsSelectedOnly();
    SendToEditor(
        *FString::Printf(TEXT("LIGHT APPLY SELECTED=%d VISIBLEONLY=%d"), bSelectedOnly, bVisibleOnly));
    RefreshStats();
}

static void BuildPaths(INT)
{
    SendToEditor(TEXT("PATHS DEFINE"));
    RefreshStats();
}

static void BuildAll(INT)
{
    if (GBuildSheet)
        GBuildSheet->Build();
}

static constexpr FFrameAction Actions[] = {
    {40038, BuildAll},
    {40041, [](INT) { Show(GSurfaceSheet); }},
    {40051, ShowAddSpecial},
    {40068, Open2DShapeEditor},
    {40130, [](INT) { Show(GSurfaceSheet); }},
    {40160, BuildGeometry},
    {40162, BuildLighting},
    {40163, BuildPaths},
    {40239, [](INT) { Show(GBuildSheet); }},
    {40280, [](INT) { Show(GDlgSearchActors); }},
    {40283, [](INT) { Show(GDlgScaleLights); }},
    {40370, [](INT) { Show(GDlgTexReplace); }},
    {REPORT_SurfaceProperties, [](INT) { Show(GSurfaceSheet); }},
};
static const FFrameTables Tables({}, Actions);
