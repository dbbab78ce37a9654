// Commands of the "View" menu: the log, the script editor, and the views of the level.

#include "Dialogs/KvFrameDialogs.h"
#include "KvBrowserCommands.h"
#include "KvEditorFiles.h"
#include "KvEditorFrame.h"
#include "KvFrameCommands.h"
#include "Level/KvLevelFrame.h"
#include "Script/KvCodeFrame.h"
#include "Main/KvCommandIds.h"

// Raises the log window and moves the keyboard to it, if the window exists.
static void ShowLog(INT)
{
    if (!GLogWindow)
        return;
    GLogWindow->Show(1);
    GLogWindow->OnShowWindow(1); // scrolls the log to its latest lines, even if its window was already open
    GLogWindow->BringWindowToTop();
    GLogWindow->SetFocus();
}

// The frame object may be there while its window is not, so both are tested before the window is
// brought to the front.
void ShowCodeFrame()
{
    if (!GCodeFrame || !GCodeFrame->hWnd)
        return;
    ShowInFront(*GCodeFrame);
}

// Shows the script editor, and the class browser, where the user chooses the scripts to edit.
static void ShowScripts(INT)
{
    // Keep this order: the script editor is brought to the front after the browser, so the browser
    // does not cover it.
    ShowBrowser(BROWSER_Actor);
    ShowCodeFrame();
}

// ---- Viewports ---------------------------------------------------------------------------------------------

void UpdateMenu()
{
    // The function can be called before the menu exists and then does nothing. ChooseStyle calls
    // it after each change, so that the check marks follow GViewportStyle.
    if (!GFrameMenu)
        return;
    // The two tests exclude each other, so at most one style has a check mark. With style 0,
    // "floating" is checked and the command for a new viewport is enabled; with style 1, "fixed"
    // is checked and that command is disabled.
    GFrameMenu->Check(CMD_ViewportsFloating, GViewportStyle == 0);
    GFrameMenu->Check(CMD_ViewportsFixed, GViewportStyle == 1);
    GFrameMenu->Enable(CMD_ViewportNew, GViewportStyle == 0);
}

// Without a level frame neither the style nor the menu changes, so they cannot disagree with the
// views. The new style must be stored before the two calls at the end, as UpdateMenu reads the
// global variable.
static void ChooseStyle(INT Style)
{
    if (!GLevelFrame)
        return;
    GViewportStyle = Style;
    UpdateMenu();
    GLevelFrame->ChangeViewportStyle();
}

static void OpenViewport(INT)
{
    // Only the floating style (0) allows extra viewports. The test repeats the condition that
    // disables the menu item, in case the command arrives another way. The new view starts in the
    // corner at 0, 0 with a size of 320 x 200.
    if (GLevelFrame && !GViewportStyle)
        GLevelFrame->OpenFrameViewport(VIEW_Top, 0, 0, 320, 200);
}

static void ConfigureViewports(INT)
{
    if (!GLevelFrame)
        return;
    WDlgViewportConfig Dialog(GEditorFrame);
    // Dialog.Config is used only after the user has confirmed. Cancelling keeps the existing
    // viewports, but the level is still redrawn below.
    if (Dialog.DoModal(GViewportConfig))
        GLevelFrame->CreateNewViewports(GViewportStyle, Dialog.Config);
    RedrawLevel();
}

static void CloseViewports(INT)
{
    if (GLevelFrame)
        GLevelFrame->CloseAll();
}

// ---- Background image --------------------------------------------------------------------------------------

static void OpenBackground(INT)
{
    static constexpr FFileKind Kinds[] = {{TEXT("Bitmaps"), TEXT("*.bmp")}, AllFiles};
    if (!GLevelFrame)
        return;
    const FString File = AskForFile(GEditorFrame, {.Title = TEXT("Open Image"),
                                                   .Kinds = Kinds,
                                                   .Extension = TEXT("bmp"),
                                                   .Folder = GLastDirs[DIR_Textures]});
    // The user may cancel, which gives an empty path. Returning here keeps the old image and the
    // old folder.
    if (!File)
        return;
    GLevelFrame->LoadBackgroundImage(File);
    // The next dialog for an image starts from this entry, DIR_Textures, so it opens where the
    // last image was found.
    RememberFolder(DIR_Textures, File);
}

static void ClearBackground(INT)
{
    if (GLevelFrame)
        GLevelFrame->ClearBackgroundImage();
}

// Mode counts from 0 at CMD_BackgroundCenter, and its row in Actions allows three values.
static void ChooseBackgroundMode(INT Mode)
{
    if (GLevelFrame)
        GLevelFrame->SetBackgroundMode(Mode);
}

// ---- Actor labels ------------------------------------------------------------------------------------------

static void ToggleLabel(INT Id, UBOOL& Flag)
{
    // The flag changes first, because the menu shows its new value and the redraw has to use it.
    // Id must be the menu item that belongs to Flag.
    Flag = !Flag;
    GFrameMenu->Check(Id, Flag);
    RedrawLevel();
}

// Rows with a third value cover that many consecutive ids. So CMD_ViewportsFixed must directly
// follow CMD_ViewportsFloating, and the two ids after CMD_BackgroundCenter belong to the other
// background modes. If these ids are renumbered with gaps, the functions get wrong values.
static constexpr FFrameAction Actions[] = {
    {CMD_ShowLog, ShowLog},
    {CMD_ShowScripts, ShowScripts},
    {CMD_ViewportsFloating, ChooseStyle, 2},
    {CMD_ViewportNew, OpenViewport},
    {CMD_BackgroundOpen, OpenBackground},
    {CMD_BackgroundClear, ClearBackground},
    {CMD_BackgroundCenter, ChooseBackgroundMode, 3},
    {CMD_ViewportsConfigure, ConfigureViewports},
    {CMD_ViewportsClose, CloseViewports},
    {CMD_ViewportsNotImplemented, [](INT) { appMsgf(TEXT("Not implemented yet.")); }},
    {CMD_LabelPawns, [](INT) { ToggleLabel(CMD_LabelPawns, GPawnsLabel); }},
    {CMD_LabelTriggers, [](INT) { ToggleLabel(CMD_LabelTriggers, GTriggersLabel); }},
    {CMD_LabelLights, [](INT) { ToggleLabel(CMD_LabelLights, GLightsLabel); }},
    {CMD_LabelMovers, [](INT) { ToggleLabel(CMD_LabelMovers, GMoversLabel); }},
    {CMD_LabelSpecial, [](INT) { ToggleLabel(CMD_LabelSpecial, GSlabelLabel); }},
};
static const FFrameTables Tables({}, Actions);
