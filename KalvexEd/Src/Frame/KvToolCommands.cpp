// Commands of the main window that open other windows, such as the build options or the 2D shape editor, and
// commands that build the level.

#include "KvFrameCommands.h"
#include "Main/KvSheets.h"
#include "Main/KvToolWindow.h"
#include "Main/KvCommandIds.h"

template<class T>
static void Show(T* Window)
{
    if (Window)
        ShowInFront(*Window);
}

static void ShowAddSpecial(INT)
{
    if (!GDlgAddSpecial)
        FToolWindow::Open(TOOL_AddSpecial);
    ShowInFront(*GDlgAddSpecial);
}

// Opens the 2D shape editor, always with an empty drawing.
static void Open2DShapeEditor(INT)
{
    FToolWindow::Close(TOOL_2DShapeEditor);
    FToolWindow::Open(TOOL_2DShapeEditor);
}

template<void (BuildSheet::*Build)()>
static void Run(INT)
{
    if (GBuildSheet)
        (GBuildSheet->*Build)();
}

static constexpr FFrameAction Actions[] = {
    {CMD_BuildAll, Run<&BuildSheet::Build>},
    {CMD_ShowSurfaceProperties, [](INT) { Show(GSurfaceSheet); }},
    {CMD_BrushAddSpecial, ShowAddSpecial},
    {CMD_ShowShapeEditor, Open2DShapeEditor},
    {CMD_SurfaceProperties, [](INT) { Show(GSurfaceSheet); }},
    {CMD_BuildGeometry, Run<&BuildSheet::BuildGeometry>},
    {CMD_BuildLighting, Run<&BuildSheet::BuildLighting>},
    {CMD_BuildPaths, Run<&BuildSheet::BuildPaths>},
    {CMD_ShowBuildOptions, [](INT) { Show(GBuildSheet); }},
    {CMD_SearchActors, [](INT) { Show(GDlgSearchActors); }},
    {CMD_ShowScaleLights, [](INT) { Show(GDlgScaleLights); }},
    {CMD_ShowReplaceTextures, [](INT) { Show(GDlgTexReplace); }},
    {REPORT_SurfaceProperties, [](INT) { Show(GSurfaceSheet); }},
};
static const FFrameTables Tables({}, Actions);
