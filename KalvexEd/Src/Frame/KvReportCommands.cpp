// What the main window does when it receives a report (EEditorReport). Reports come from the editor engine
// (UEditorEngine) and from other windows, for example when the selection has changed.

#include "Browsers/KvBrowserMaster.h"
#include "KvBrowserCommands.h"
#include "KvFrameCommands.h"
#include "Level/KvLevelFrame.h"
#include "Main/KvCommandIds.h"
#include "Main/KvSheets.h"

// ---- Object property buttons -------------------------------------------------------------------------------

// A class of objects, and the browser that lists them. In a property window, each property that refers to an
// object has two buttons: one opens the browser for such objects, and the other assigns the object that is
// selected there. When the user presses one, the main window asks the editor engine which class of objects
// the property needs (FindBrowseClass). The answer is the Name in one of these rows.
struct FBrowseClass
{
    const TCHAR* Name;
    EBrowser Browser;
    FString (*GetCurrent)(); // returns the path of the browser's selected object, or an empty text
};

static FString GetPath(const UObject* Object)
{
    return Object ? FString(Object->GetPathName()) : FString();
}

template<EBrowser Browser>
static FString GetBrowserSelection()
{
    return GBrowsers[Browser] ? GBrowsers[Browser]->GetCurrentPathName() : FString();
}

static constexpr FBrowseClass BrowseClasses[] = {
    {TEXT("Texture"), BROWSER_Texture, [] { return GetPath(GEditor->CurrentTexture); }},
    {TEXT("Palette"), BROWSER_Texture,
     [] { return GetPath(GEditor->CurrentTexture ? GEditor->CurrentTexture->Palette : nullptr); }},
    {TEXT("Sound"), BROWSER_Sound, GetBrowserSelection<BROWSER_Sound>},
    {TEXT("Music"), BROWSER_Music, GetBrowserSelection<BROWSER_Music>},
    {TEXT("Class"), BROWSER_Actor, [] { return GetPath(GEditor->CurrentClass); }},
    {TEXT("Mesh"), BROWSER_Mesh, GetBrowserSelection<BROWSER_Mesh>},
};

static const FBrowseClass* FindBrowseClass()
{
    const FString Answer = AskEditor(TEXT("OBJ"), TEXT("BROWSECLASS"));
    for (const FBrowseClass& Class : BrowseClasses)
        if (appStrcmp(Class.Name, *Answer) == 0)
            return &Class;
    return nullptr;
}

static void Browse(INT)
{
    if (const FBrowseClass* Class = FindBrowseClass())
        ShowBrowser(Class->Browser);
}

static void UseCurrent(INT)
{
    const FBrowseClass* Class = FindBrowseClass();
    if (const FString Path = Class ? Class->GetCurrent() : FString())
        GEditor->Set(TEXT("OBJ"), TEXT("NOTECURRENT"),
                     *FString::Printf(TEXT("CLASS=%s OBJECT=\"%s\""), Class->Name, *Path));
}

// ---- Viewports, edit mode and settings ---------------------------------------------------------------------

static void RepaintViews(INT)
{
    if (GLevelFrame)
        for (const auto& Frame : GLevelFrame->Frames)
            if (Frame->hWnd)
                Frame->UpdateWindow();
}

static void OnViewportChange(INT)
{
    const DWORD Viewport = WWindow::GetCommandValue();
    if (!GLevelFrame)
        return;
    if (Viewport && GCurrentViewport != Viewport)
    {
        GCurrentViewport = Viewport;
        for (const auto& Frame : GLevelFrame->Frames)
            if (Frame->Viewport && DWORD(size_t(Frame->Viewport)) == Viewport)
                GCurrentViewportFrameWindow = Frame->hWnd;
    }
    GLevelFrame->RedrawAllViewports();
}

// Updates the bars and the cut scene window after the edit mode or the selection has changed.
static void OnModeChange(INT)
{
    if (GButtonBar)
    {
        GEditor->Exec(TEXT("BRUSHCLIP DELETE"), *GLog);
        RefreshBars();
    }
    if (!GCinerollSheet)
        return;
    const UBOOL IsCutScene = GEditor->EditMode == EDIT_CutScene;
    if (IsCutScene)
        GCinerollSheet->RefreshPages();
    // Only a change of the mode shows windows, because this takes the keyboard from the view.
    if (IsCutScene == GCinerollSheet->IsShown)
        return;
    if (IsCutScene)
        GCinerollSheet->OpenProperties();
    GCinerollSheet->Show(IsCutScene);
}

static void OnSettingsChange(INT)
{
    RedrawLevel();
    RefreshBars();
}

// ---- Surface and cut scene windows -------------------------------------------------------------------------

static void RefreshSurfaces(INT)
{
    if (!GSurfaceSheet)
        return;
    GSurfaceSheet->RefreshFlagsPage();
    GSurfaceSheet->RefreshStats();
}

static void RefreshCutScene(INT)
{
    if (GCinerollSheet)
        GCinerollSheet->RefreshPages();
}

static void RefreshActors(INT)
{
    RefreshSurfaces(0);
    RefreshCutScene(0);
}

static constexpr FFrameAction Actions[] = {
    {REPORT_Browse, Browse},
    {REPORT_UseCurrent, UseCurrent},
    {REPORT_Surfaces, RefreshSurfaces},
    {REPORT_Actors, RefreshActors},
    {CMD_UnusedReport, [](INT) {}},
    {REPORT_Repaint, RepaintViews},
    {REPORT_Mode, OnModeChange},
    {REPORT_Viewport, OnViewportChange},
    {REPORT_Settings, OnSettingsChange},
    {REPORT_CutScene, RefreshCutScene},
};
static const FFrameTables Tables({}, Actions);
