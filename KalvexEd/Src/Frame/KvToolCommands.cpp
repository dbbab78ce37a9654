// Commands that open sheets, tools and dialogs, and commands that build the level.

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

// Always starts with an empty drawing.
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
    {40038, Run<&BuildSheet::Build>},
    {40041, [](INT) { Show(GSurfaceSheet); }},
    {40051, ShowAddSpecial},
    {40068, Open2DShapeEditor},
    {40130, [](INT) { Show(GSurfaceSheet); }},
    {40160, Run<&BuildSheet::BuildGeometry>},
    {40162, Run<&BuildSheet::BuildLighting>},
    {40163, Run<&BuildSheet::BuildPaths>},
    {40239, [](INT) { Show(GBuildSheet); }},
    {40280, [](INT) { Show(GDlgSearchActors); }},
    {40283, [](INT) { Show(GDlgScaleLights); }},
    {40370, [](INT) { Show(GDlgTexReplace); }},
    {REPORT_SurfaceProperties, [](INT) { Show(GSurfaceSheet); }},
};
static const FFrameTables Tables({}, Actions);
