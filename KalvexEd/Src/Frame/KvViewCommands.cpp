// Commands of the "View" menu: the log, the script editor, and the views of the level.

#include "Bars/KvFrameDialogs.h"
#include "KvBrowserCommands.h"
#include "KvEditorFiles.h"
#include "KvEditorFrame.h"
#include "KvFrameCommands.h"
#include "Level/KvLevelFrame.h"
#include "Script/KvCodeFrame.h"

// Does nothing as long as there is no log window. Otherwise it shows the window, raises it above
// the others and gives it the keyboard.
static void ShowLog(INT)
{
    if (!GLogWindow)
        return;
    GLogWindow->Show(1);
    GLogWindow->OnShowWindow(1); // scrolls to the latest lines, even if the window was already open
    GLogWindow->BringWindowToTop();
    GLogWindow->SetFocus();
}

// Needs both the frame object and its window handle, because the object can exist without an open
// window. It is not static, so other files can call it too.
void ShowCodeFrame()
{
    if (!GCodeFrame || !GCodeFrame->hWnd)
        return;
    GCodeFrame->Show(1);
    GCodeFrame->BringWindowToTop();
}

// Also shows the class browser, where scripts are chosen.
static void ShowScripts(INT)
{
    // The browser comes first, so that the script editor, which is raised last, ends up on top.
    ShowBrowser(BROWSER_Actor);
    ShowCodeFrame();
}

// ---- Views -------------------------------------------------------------------------------------------------

void UpdateMenu()
{
    // Copies GViewportStyle to the menu, so call it after each change of the style. Without a menu
    // there is nothing to update.
    if (!GFrameMenu)
        return;
    // The same ids stand in Actions below, so a change of one must be made in both places.
    constexpr INT Floating = 40293, Fixed = 40294, NewViewport = 40044;
    GFrameMenu->Check(Floating, GViewportStyle == 0);
    GFrameMenu->Check(Fixed, GViewportStyle == 1);
    // New viewports can be opened only in the floating style (0). OpenViewport tests the same
    // condition itself.
    GFrameMenu->Enable(NewViewport, GViewportStyle == 0);
}

// Style is 0 for floating and 1 for fixed, as in UpdateMenu. It is stored first, because
// UpdateMenu reads it from GViewportStyle.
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
    constexpr INT TopView = 13, ShowFlags = 0x7C9;
    if (GLevelFrame && !GViewportStyle)
        GLevelFrame->OpenFrameViewport(TopView, 0, 0, 320, 200, ShowFlags);
}

// A new layout is made only if the user confirms the dialog. It keeps the current style and takes
// the configuration from the dialog. The level is redrawn in both cases.
static void ConfigureViewports(INT)
{
    if (!GLevelFrame)
        return;
    WDlgViewportConfig Dialog(GEditorFrame);
    if (Dialog.DoModal(GViewportConfig))
        GLevelFrame->CreateNewViewports(GViewportStyle, Dialog.Config);
    RedrawLevel();
}

static void CloseViewports(INT)
{
    if (GLevelFrame)
        GLevelFrame->CloseAll();
}

// ---- The picture behind them -------------------------------------------------------------------------------

static void OpenBackground(INT)
{
    static constexpr FFileKind Kinds[] = {{TEXT("Bitmaps"), TEXT("*.bmp")}, AllFiles};
    if (!GLevelFrame)
        return;
    const FString File = AskForFile(GEditorFrame, {.Title = TEXT("Open Image"),
                                                   .Kinds = Kinds,
                                                   .Extension = TEXT("bmp"),
                                                   .Folder = GLastDirs[DIR_Textures]});
    // An empty path means that no file was chosen, and then both the image and the remembered
    // folder stay as they are.
    if (!File)
        return;
    GLevelFrame->LoadBackgroundImage(File);
    // Stored under DIR_Textures, the entry where the dialog above starts.
    RememberFolder(DIR_Textures, File);
}

static void ClearBackground(INT)
{
    if (GLevelFrame)
        GLevelFrame->ClearBackgroundImage();
}

static void PlaceBackground(INT Mode)
{
    if (GLevelFrame)
        GLevelFrame->SetBackgroundMode(Mode);
}

// ---- Names beside actors -----------------------------------------------------------------------------------

static void ToggleLabel(INT Id, UBOOL& Flag)
{
    // Flag is a reference to one of the global label settings, so the change lasts after the call.
    // The menu gets the new value, and the redraw makes it visible in the views.
    Flag = !Flag;
    GFrameMenu->Check(Id, Flag);
    RedrawLevel();
}

// A third value lets one row serve several consecutive ids, and the function gets the distance
// from the first. So 40293 with 2 also covers 40294 and calls ChooseStyle with 0 or 1, and 40286
// with 3 calls PlaceBackground with 0 to 2. The label rows repeat their id in the lambda, because
// ToggleLabel needs it for the check mark.
static constexpr FFrameAction Actions[] = {
    {40069, ShowLog},
    {40253, ShowScripts},
    {40293, ChooseStyle, 2},
    {40044, OpenViewport},
    {40284, OpenBackground},
    {40285, ClearBackground},
    {40286, PlaceBackground, 3},
    {40292, ConfigureViewports},
    {40295, CloseViewports},
    {40316, [](INT) { appMsgf(TEXT("Not implemented yet.")); }},
    {40379, [](INT) { ToggleLabel(40379, GPawnsLabel); }},
    {40380, [](INT) { ToggleLabel(40380, GTriggersLabel); }},
    {40381, [](INT) { ToggleLabel(40381, GLightsLabel); }},
    {40382, [](INT) { ToggleLabel(40382, GMoversLabel); }},
    {40394, [](INT) { ToggleLabel(40394, GSlabelLabel); }},
};
static const FFrameTables Tables({}, Actions);
