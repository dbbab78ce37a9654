/*
 * Defines the pointers that the editor's windows share, and reads the editor's settings. The
 * pointers start null, and whatever opens a window sets them. GetEditorIni settles the path of the
 * settings file on its first call, and GetSetting reads that file unless its caller names another.
 */
#include "KvEditorGlobals.h"

WEditorFrame* GEditorFrame = nullptr;
FWindowHandle GEditorFrameWindow = 0;
FMenu* GFrameMenu = nullptr;
WButtonBar* GButtonBar = nullptr;
WBottomBar* GBottomBar = nullptr;
WTopBar* GTopBar = nullptr;

WLevelFrame* GLevelFrame = nullptr;
FWindowHandle GCurrentViewportFrameWindow = 0;

WBrowserMaster* GBrowserMaster = nullptr;
WBrowser* GBrowsers[BROWSER_Count] = {};

SurfaceSheet* GSurfaceSheet = nullptr;
BuildSheet* GBuildSheet = nullptr;
WCinerollSheet* GCinerollSheet = nullptr;
WCodeFrame* GCodeFrame = nullptr;
WWindow* G2DShapeEditor = nullptr;
WDialog* GDlgAddSpecial = nullptr;
WDialog* GDlgProgress = nullptr;
WDialog* GDlgSearchActors = nullptr;
WDialog* GDlgScaleLights = nullptr;
WDialog* GDlgTexReplace = nullptr;

FString GLastDirs[DIR_Count];
FString GMapExtension;
MRUList* GRecentMaps = nullptr;
FStringOutputDevice* GetPropResult = nullptr;

const TCHAR* GetEditorIni()
{
    // Runs once, on the first call, which needs GFileManager to exist. Being static, the string
    // keeps the returned pointer valid.
    static const FString Filename = []
    {
        const TCHAR* Shipped = TEXT("KalvexEd.ini");
        const FString Result = FString(appUserDir()) + Shipped;
        // Never overwrites the user's own file, and copies only if there is a default file.
        if (!appFileExists(*Result) && GFileManager->FileSize(Shipped) >= 0)
            GFileManager->Copy(*Result, Shipped, 0);
        return Result;
    }();
    return *Filename;
}

FString GetSetting(const TCHAR* Section, const TCHAR* Key, const TCHAR* Default, const TCHAR* Filename)
{
    FString Value;
    return GConfig->GetString(Section, Key, Value, Filename) ? Value : FString(Default);
}
