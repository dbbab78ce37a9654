#pragma once
// The base of all browsers. A browser lists objects of one kind, from packages or the level. It is either a
// floating window, or a tab in the window that contains all docked browsers (KvBrowserMaster.h). Docking and
// undocking create the browser again.
//
// Each browser is declared by tables in its own file:
//
//     static constexpr FToolButton Tools[] = {{0, CMD_Dock, TEXT("Toggle Dock Status")}, ...};
//     static const FBrowserKind Sounds = {.Index = BROWSER_Sound, .Name = TEXT("Sound Browser"), .Tools = Tools, ...};
//     static const FBrowserEntry Entry(Sounds);

#include "Frame/KvRecentFiles.h"
#include "Main/KvEditorGlobals.h"
#include "Main/KvCommandIds.h"

class WBrowser;

// How a browser opens and saves packages
struct FPackageFiles
{
    const TCHAR *OpenTitle, *SaveTitle;
    std::span<const FFileKind> Kinds;
    const TCHAR* Extension;
    ELastDir FolderIndex = DIR_Count; // file dialogs start in the folder last used for this kind of file
    const TCHAR* Folder = nullptr;    // if set, file dialogs always start here, not in the last used folder
    const TCHAR* LoadCommand = TEXT("OBJ LOAD");
    UBOOL ShowsFirst = 0;  // after opening several packages: shows the first one, not the last
    UBOOL ListsRecent = 1; // the browser's menu lists recently opened packages
};

// A command of a browser, and the function of the browser's class that runs it
struct FBrowserCommand
{
    using FRun = void (WBrowser::*)();
    template<class T>
    FBrowserCommand(INT InId, T InRun)
    {
        Id = InId;
        Run = static_cast<FRun>(InRun);
    }

    INT Id;
    FRun Run;
};

struct FBrowserKind
{
    INT Index;                // the kind of browser (EBrowser); INDEX_NONE: the window for docked browsers
    const TCHAR* Name;        // name of the browser, and of its section in the editor's ini file
    const TCHAR* Description; // title of the browser's tab, and start of its window's caption
    // Creates the browser. For example, the music browser sets this pointer to MakeBrowser<WBrowserMusic>.
    WBrowser* (*Make)(WWindow* Owner) = nullptr;
    INT MenuID = 0; // 0: the browser has no menu
    INT ToolPictures = 0;
    std::span<const FToolButton> Tools = {};
    std::span<const FBrowserCommand> Commands = {};
    const FPackageFiles* Files = nullptr; // how the browser opens and saves packages; null if it doesn't
};

template<class T>
WBrowser* MakeBrowser(WWindow* Owner)
{
    return new T(Owner);
}

// Registers a kind of browser, so that the main window can create it by its index.
class FBrowserEntry
{
public:
    explicit FBrowserEntry(const FBrowserKind& InKind) : Kind(InKind), Next(First) { First = this; }
    static const FBrowserKind* Find(INT Index);

private:
    const FBrowserKind& Kind;
    const FBrowserEntry* const Next;
    static const FBrowserEntry* First;
};

class WBrowser : public WWindow
{
    KV_WINDOW_CLASS(WBrowser, "Window")
public:
    WBrowser(const FBrowserKind& InKind, WWindow* InOwner);
    void OpenWindow(UBOOL InDocked); // creates the browser's window without showing it

    const FBrowserKind& Kind;
    UBOOL bDocked = 0;

    // Functions that each kind of browser overrides
    virtual void RefreshAll() {}            // asks the editor engine for the objects, and fills all lists
    virtual void PositionChildControls() {} // places the browser's controls below its tool bar
    virtual void UpdateMenu();              // updates the menu's check marks and recent files
    virtual void SetCaption() { ShowCaption(FString()); } // updates the caption
    virtual FString GetCurrentPathName() { return FString(); }
    virtual FString GetPackage() { return FString(); } // returns the package that SavePackage saves

    // Creates the tool bar. Overrides call this first, then create their controls, and end with RefreshAll.
    void OnCreate() override;
    void OnDestroy() override;
    void OnClose() override { Show(0); }
    void OnSize(DWORD Flags, INT NewX, INT NewY) override;
    void OnCommand(INT Command) override;

    // Functions that load and save packages. They show failures in a message box.
    void OpenPackages(); // shows a file dialog, and loads the chosen packages
    void LoadPackages(const TArray<FString>& Files);
    void SavePackage(); // asks for a file name, and saves the browser's current package
    virtual void ShowPackage(const FString& Package) {} // shows a package that LoadPackages has opened

protected:
    void ShowCaption(const FString& Object); // shows a caption that ends with the object's name, if not empty
    FWindowRect GetBody();                   // returns the browser's client area below the tool bar
    FMenu* GetShownMenu(); // returns the menu with this browser's commands; null if another tab is selected

    WToolBar ToolBar;

private:
    UBOOL ListsRecentFiles() const { return Kind.Files && Kind.Files->ListsRecent; }
    FFileDialog MakeFileDialog(const TCHAR* Title) const;
    void AddRecentFile(const FString& File);

    MRUList PackageMRU;
};

// Asks the editor engine for objects, and returns their names. For example, the question "PACKAGES
// CLASS=Sound" asks for all packages that contain sounds. Separator is the character that separates the names
// in the answer.
TArray<FString> AskForNames(const TCHAR* Question, const TCHAR* Separator);

void RefreshBrowsers(); // call this after packages were loaded or changed

// Sends a command that deletes an object. If the object is still referenced, a message names the referencers.
// Returns whether it was deleted.
UBOOL DeleteObject(const FString& Command);

// Returns whether the name is free of blanks, commas, dots, quotes and the like: these separate names in
// lists, paths and commands.
UBOOL IsUsableName(const FString& Name);

// Checks names that the user typed, and shows a message if one is invalid. Group may be empty.
UBOOL CheckNames(const FString& Package, const FString& Group, const FString& Name);
