#pragma once
// Globals that the editor's windows share. The pointer to a window is null while the window doesn't exist.

#include "KvEditorEngine.h"
#include "Window.h"

// The main window with its menu and bars
extern class WEditorFrame* GEditorFrame;
extern FWindowHandle GEditorFrameWindow; // the main window; tool bars and browsers send commands to it
extern FMenu* GFrameMenu;
extern class WButtonBar* GButtonBar;
extern class WBottomBar* GBottomBar;
extern class WTopBar* GTopBar;

// The window with the level's views, and the current view
extern class WLevelFrame* GLevelFrame;
extern FWindowHandle GCurrentViewportFrameWindow;

// The kinds of browsers, and their windows. The browser master is the window that holds the docked browsers
// as tabs. It finds the browsers through GBrowsers, so code that creates a browser again must store the new
// pointer there.
enum EBrowser : INT
{
    BROWSER_Mesh,
    BROWSER_Music,
    BROWSER_Sound,
    BROWSER_Actor,
    BROWSER_Group,
    BROWSER_Texture,
    BROWSER_Count
};
extern class WBrowserMaster* GBrowserMaster;
extern class WBrowser* GBrowsers[BROWSER_Count];
inline WBrowser*& GBrowserMesh = GBrowsers[BROWSER_Mesh];
inline WBrowser*& GBrowserMusic = GBrowsers[BROWSER_Music];
inline WBrowser*& GBrowserSound = GBrowsers[BROWSER_Sound];
inline WBrowser*& GBrowserActor = GBrowsers[BROWSER_Actor];
inline WBrowser*& GBrowserGroup = GBrowsers[BROWSER_Group];
inline WBrowser*& GBrowserTexture = GBrowsers[BROWSER_Texture];

// The editor's other windows: the surface properties, the build options, the cut scene window, the script
// editor, the 2D shape editor, and several dialogs
extern class SurfaceSheet* GSurfaceSheet;
extern class BuildSheet* GBuildSheet;
extern class WCinerollSheet* GCinerollSheet;
extern class WCodeFrame* GCodeFrame;
extern WWindow* G2DShapeEditor;
extern WDialog* GDlgAddSpecial;
extern WDialog* GDlgProgress;
extern WDialog* GDlgSearchActors;
extern WDialog* GDlgScaleLights;
extern WDialog* GDlgTexReplace;

// The kinds of files for which the editor remembers the last used folder, these folders, and the extension of
// map files without its dot
enum ELastDir : INT
{
    DIR_Maps,
    DIR_Textures, // folder of texture packages
    DIR_Pcx,
    DIR_Sounds, // folder of sound packages
    DIR_Wav,
    DIR_Brushes,
    DIR_Shapes,
    DIR_Count
};
extern FString GLastDirs[DIR_Count];
extern FString GMapExtension;
extern class MRUList* GRecentMaps;

// Returns the path of "KalvexEd.ini" in the user's folder, which keeps window positions and other settings of
// the editor. The first start copies the default file.
const TCHAR* GetEditorIni();

FString GetSetting(const TCHAR* Section, const TCHAR* Key, const TCHAR* Default,
                   const TCHAR* Filename = GetEditorIni());

// Receives the back-end's answers to queries (see AskEditor)
extern FStringOutputDevice* GetPropResult;
