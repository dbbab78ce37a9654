#pragma once
// What all browsers do. A browser looks through one kind of things that packages or the level hold. It floats, or lies as a tab
// in the master (KvBrowserMaster.h), and is made anew when it changes between the two.
//
// Each has a file of its own, and its tables stand there:
//
//     static constexpr FToolButton Tools[] = {{0, CMD_Dock, TEXT("Toggle Dock Status")}, ...};
//     static const FBrowserKind Sounds = {.Index = BROWSER_Sound, .Name = TEXT("Sound Browser"), .Tools = Tools, ...};
//     static const FBrowserEntry Entry(Sounds);

#include "Frame/KvRecentFiles.h"
#include "Main/KvEditorGlobals.h"

constexpr INT CMD_Dock = 40333; // of every browser's menu and tool bar

// Packages that a browser opens and saves
struct FPackageFiles
{
    const TCHAR *OpenTitle, *SaveTitle;
    std::span<const FFileKind> Kinds;
    const TCHAR* Extension;
    ELastDir LastDir = DIR_Count;  // where dialogs begin, unless
    const TCHAR* Folder = nullptr; // they always begin there
    const TCHAR* LoadCommand = TEXT("OBJ LOAD");
    UBOOL bShowsFirst = 0;  // of several that were opened, in place of the last
    UBOOL bListsRecent = 1; // the menu shows those that were opened last
};

struct FBrowserKind
{
    INT Index;                // EBrowser; INDEX_NONE: the master
    const TCHAR* Name;        // and the section of the editor's settings that keeps what it remembers
    const TCHAR* Description; // on its tab, and first in its caption
    class WBrowser* (*Make)(WWindow* Owner) = nullptr; // MakeBrowser
    INT MenuID = 0;                                    // 0: it has none
    INT ToolPictures = 0;
    std::span<const FToolButton> Tools = {};
    const FPackageFiles* Files = nullptr; // null: it opens no packages
};

template<class T>
WBrowser* MakeBrowser(WWindow* Owner)
{
    return new T(Owner);
}

// Enters a kind into the list from which the main window makes them.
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

// A row in a browser's table of commands
template<class T>
struct TBrowserCommand
{
    INT Id;
    void (T::*Run)();
};

class WBrowser : public WWindow
{
    KV_WINDOW_CLASS(WBrowser, "Window")
public:
    WBrowser(const FBrowserKind& InKind, WWindow* InOwner);
    void OpenWindow(UBOOL InDocked); // hidden

    const FBrowserKind& Kind;
    UBOOL bDocked = 0;

    // Each browser has its own
    virtual void RefreshAll() {}                           // asks the back-end for everything that it shows
    virtual void PositionChildControls() {}                // within GetBody
    virtual void UpdateMenu();                             // its marks and recent packages
    virtual void SetCaption(const TCHAR* Tail = TEXT("")); // what is chosen
    virtual FString GetCurrentPathName() { return FString(); }

    // OnCreate opens the tool bar. Those of browsers call it first, then open their controls, and end with RefreshAll.
    void OnCreate() override;
    void OnDestroy() override;
    void OnClose() override { Show(0); }
    void OnSize(DWORD Flags, INT NewX, INT NewY) override;
    void OnCommand(INT Command) override;

    // Packages. What can't be opened or saved is told in a message.
    void OpenPackages(); // asks for their files
    void LoadPackages(const TArray<FString>& Files);
    void SavePackage(const FString& Package);           // asks for the file's name
    virtual void ShowPackage(const FString& Package) {} // that LoadPackages has opened

protected:
    FWindowRect GetBody(); // the place below the tool bar
    FMenu* GetShownMenu(); // its own, or that of the master while its tab is selected; else null

    // Runs what a table says. Returns whether it has that command.
    template<class T, class TRows>
    static UBOOL RunCommand(T& Browser, const TRows& Rows, INT Command)
    {
        for (const TBrowserCommand<T>& Row : Rows)
            if (Row.Id == Command)
            {
                (Browser.*Row.Run)(); // may delete the browser
                return 1;
            }
        return 0;
    }

    WToolBar ToolBar;

private:
    UBOOL ListsRecentFiles() const { return Kind.Files && Kind.Files->bListsRecent; }
    FFileDialog MakeFileDialog(const TCHAR* Title) const;
    void NoteFile(const FString& File); // the menu shows it from now on

    MRUList PackageMRU;
};

// An answer about objects that lists names
TArray<FString> AskForNames(const TCHAR* Question, const TCHAR* Between);

void RefreshBrowsers(); // all of them, as packages have come or changed

// Deletes an object, or says in a message who needs it. Returns whether it is gone.
UBOOL DeleteObject(const FString& Command);

// Names stand in lists between blanks, commas or dots, and in commands between quotes. So none may have these in it.
UBOOL IsUsableName(const FString& Name);

// For texts that somebody typed: if one can't be a name, a message says so. Groups may be empty.
UBOOL CheckNames(const FString& Package, const FString& Group, const FString& Name);

// Proposes a name for what a file holds.
FString MakeNameOfFile(const FString& File);
