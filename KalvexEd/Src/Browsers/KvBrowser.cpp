/*
 * Provides what the browser windows have in common: creation, docking, stored placement, tool bar,
 * menu, caption, and loading and saving of packages. An FBrowserKind describes each browser, and
 * the functions here read its tables instead of being overridden for each case. Commands go first
 * to the kind's own table, then to docking and the recent files. A floating browser has its own
 * menu and caption, while docked browsers share those of GBrowserMaster and may change them only
 * while they are the current one.
 */
#include "KvBrowser.h"
#include <algorithm>
#include "Frame/KvClassQueries.h"
#include "Frame/KvEditorFiles.h"
#include "Frame/KvFrameCommands.h"
#include "KvBrowserMaster.h"
#include "Main/KvCommandIds.h"
#include "Object/KvObjectName.h"

// This null is in place before constructors of static objects run, so entries defined in other
// source files can rely on it in whatever order they are constructed.
const FBrowserEntry* FBrowserEntry::First = nullptr;

const FBrowserKind* FBrowserEntry::Find(INT Index)
{
    for (const FBrowserEntry* Entry = First; Entry; Entry = Entry->Next)
        if (Entry->Kind.Index == Index)
            return &Entry->Kind;
    return nullptr;
}

WBrowser::WBrowser(const FBrowserKind& InKind, WWindow* InOwner)
    : WWindow(InKind.Name, InOwner)
    , Kind(InKind)
    , ToolBar(this, InKind.ToolPictures)
    , PackageMRU(InKind.Name)
{
    // OpenWindow reads the owner's window handle, so a browser can't do without an owner.
    checktext(InOwner, "InOwnerWindow");
}

// ---- Browser window ----------------------------------------------------------------------------------------

void WBrowser::OpenWindow(UBOOL InDocked)
{
    guard(WBrowser::OpenWindow);
    // Must be set before the window is created, because OnCreate runs during the creation and
    // reads it.
    bDocked = InDocked;
    GConfig->SetInt(Kind.Name, TEXT("Docked"), bDocked, GetEditorIni());
    PerformCreateWindowEx(Kind.Description, bDocked ? WS_Child : WS_Menu, 0, 0, 512, 384, OwnerWindow->hWnd);
    if (!bDocked && Kind.MenuID)
        SetMenu(std::make_unique<FMenu>(Kind.MenuID));
    UpdateMenu();
    SetCaption();
    unguard;
}

void WBrowser::OnCreate()
{
    guard(WBrowser::OnCreate);
    if (!bDocked)
    {
        LoadPlacement(GetEditorIni());
        const FWindowRect Rect = GetWindowRect();
        // A stored width or height of 0 would give a window that can't be seen, so 320 and 200
        // replace them, each on its own.
        MoveWindow(Rect.X, Rect.Y, Rect.XL > 0 ? Rect.XL : 320, Rect.YL > 0 ? Rect.YL : 200);
    }
    if (ListsRecentFiles())
        PackageMRU.ReadINI();
    // Without tools the tool bar's window is never created; OnSize and GetBody therefore test
    // ToolBar.hWnd.
    if (Kind.Tools.empty())
        return;
    ToolBar.OpenWindow();
    ToolBar.SetButtons(Kind.Tools, LoadPicture(Kind.ToolPictures), 16);
    unguard;
}

// Saves the window's position. For a docked browser, this is its position on the screen, so that it opens
// there when it is undocked.
void WBrowser::OnDestroy()
{
    guard(WBrowser::OnDestroy);
    if (ListsRecentFiles())
        PackageMRU.WriteINI();
    // A minimized or maximized window has no useful normal position to store, so the settings keep
    // the earlier one. The recent files are written before this, as they don't depend on it.
    if (IsMinimized() || IsMaximized())
        return;
    GConfig->SetInt(Kind.Name, TEXT("Active"), IsShown, GetEditorIni());
    SavePlacement(GetEditorIni());
    if (!bDocked)
        return;
    // A docked browser is a child window, whose own position is relative to its parent, so the
    // screen position has to be worked out.
    const FWindowPoint Point = ClientToScreen();
    GConfig->SetInt(Kind.Name, TEXT("X"), Point.X, GetEditorIni());
    GConfig->SetInt(Kind.Name, TEXT("Y"), Point.Y, GetEditorIni());
    unguard;
}

void WBrowser::OnSize(DWORD, INT, INT)
{
    guard(WBrowser::OnSize);
    if (ToolBar.hWnd)
        ToolBar.MoveWindow(0, 0, GetClientRect().XL, ToolBar.GetHeight());
    PositionChildControls();
    unguard;
}

FWindowRect WBrowser::GetBody()
{
    constexpr INT Border = 4;
    const FWindowRect Rect = GetClientRect();
    const INT Top = Border + (ToolBar.hWnd ? ToolBar.GetHeight() : 0);
    // A client area of 300 by 200 with a tool bar of 28 gives Top = 32 and the body {4, 32, 292,
    // 164}. Max keeps the sizes at 0 or above in tiny windows.
    return {Border, Top, Max(Rect.XL - 2 * Border, 0), Max(Rect.YL - Top - Border, 0)};
}

void WBrowser::OnCommand(INT Command)
{
    guard(WBrowser::OnCommand);
    for (const FBrowserCommand& Row : Kind.Commands)
        if (Row.Id == Command)
            return (this->*Row.Run)(); // this call may delete the browser
    if (Command == CMD_Dock)
        return SendCommand(GEditorFrameWindow, bDocked ? CMD_UndockBrowser : CMD_DockBrowser,
                           Kind.Index); // docking or undocking deletes this browser
    // The numbers from CMD_FirstRecent on stand for the recent files: CMD_FirstRecent + 2 loads
    // Entries[2]. The range check protects this index, as all other unhandled commands end up here
    // too.
    if (Command < CMD_FirstRecent || Command >= CMD_FirstRecent + PackageMRU.EntryCount)
        return;
    TArray<FString> Files;
    Files.AddItem(PackageMRU.Entries[Command - CMD_FirstRecent]);
    LoadPackages(Files);
    unguardf((TEXT("(%i)"), Command));
}

// ---- Menu and caption --------------------------------------------------------------------------------------

FMenu* WBrowser::GetShownMenu()
{
    if (!bDocked)
        return GetMenu();
    // The shared menu shows the state of the current browser, so the others get null and leave it
    // alone. The same holds if the master window doesn't exist yet.
    return GBrowserMaster && GBrowserMaster->GetCurrent() == Kind.Index ? GBrowserMaster->GetMenu() : nullptr;
}

void WBrowser::UpdateMenu()
{
    FMenu* Menu = GetShownMenu();
    if (!Menu)
        return;
    Menu->Check(CMD_Dock, bDocked);
    if (ListsRecentFiles())
        PackageMRU.AddToMenu(*Menu, 0);
}

void WBrowser::ShowCaption(const FString& Object)
{
    const FString Text =
        Object ? FString::Printf(TEXT("%s - %s"), Kind.Description, *Object) : FString(Kind.Description);
    // A docked browser in the background skips the caption; otherwise it would replace the one of
    // the browser that the user sees.
    if (!bDocked)
        SetText(*Text);
    else if (GBrowserMaster->GetCurrent() == Kind.Index)
        GBrowserMaster->SetText(*Text);
}

// ---- Opening and saving packages ---------------------------------------------------------------------------

FFileDialog WBrowser::MakeFileDialog(const TCHAR* Title) const
{
    const FPackageFiles& Files = *Kind.Files;
    // FolderIndex matters only if the kind has no fixed Folder. OpenPackages and SavePackage make
    // the same distinction before they remember a folder.
    return {.Title = Title,
            .Kinds = Files.Kinds,
            .Extension = Files.Extension,
            .Folder = Files.Folder ? FString(Files.Folder) : GLastDirs[Files.FolderIndex]};
}

void WBrowser::AddRecentFile(const FString& File)
{
    PackageMRU.AddItem(File);
    UpdateMenu();
}

void WBrowser::OpenPackages()
{
    guard(WBrowser::OpenPackages);
    const TArray<FString> Files = AskForFiles(this, MakeFileDialog(Kind.Files->OpenTitle));
    // An empty list means that no file was chosen, so neither the folder nor the browsers change.
    if (!Files.Num())
        return;
    if (!Kind.Files->Folder)
        RememberFolder(Kind.Files->FolderIndex, Files(0));
    LoadPackages(Files);
    unguard;
}

void WBrowser::LoadPackages(const TArray<FString>& Files)
{
    guard(WBrowser::LoadPackages);
    FString Messages, Shown;
    {
        // The inner block ends the slow task before the browsers are refreshed and a message may
        // open.
        const FSlowTask Task(TEXT(""));
        for (INT i = 0; i < Files.Num(); i++)
        {
            GWarn->StatusUpdatef(i, Files.Num(), TEXT("Loading %s"), *appToDisplayPath(Files(i)));
            FStringOutputDevice Answer; // such as that a class package is open already
            // A file that fails adds its error and the loop goes on. Such a file is neither added
            // to the recent files nor chosen for display.
            if (const FString Error = ExecFile(Kind.Files->LoadCommand, Files(i), FString(), Answer))
                AddName(Messages, Error, TEXT("\n"));
            else
            {
                if (Answer)
                    AddName(Messages, Answer, TEXT("\n"));
                AddRecentFile(Files(i));
                // If A, B and C load, ShowsFirst keeps A; without it each file replaces the one
                // before, and C is shown.
                Shown = Kind.Files->ShowsFirst && Shown ? Shown : Files(i);
            }
        }
    }
    // The refresh comes before ShowPackage, so that the new package is already listed when it is
    // to be shown. The messages come last, over an up-to-date browser.
    RefreshBrowsers();
    if (Shown)
        ShowPackage(GetFilenameOnly(Shown));
    if (Messages)
        ShowError(*Messages);
    unguard;
}

void WBrowser::SavePackage()
{
    guard(WBrowser::SavePackage);
    const FString Package = GetPackage();
    if (!Package)
        return;
    FFileDialog Dialog = MakeFileDialog(Kind.Files->SaveTitle);
    // Proposes the package's own name: package Base with the extension kv gives "Base.kv".
    Dialog.Name = Package + TEXT(".") + Kind.Files->Extension;
    const FString File = AskForNewFile(this, Dialog);
    // If the user cancels or the saving fails, the file isn't added to the recent ones and its
    // folder isn't remembered.
    if (!File || !SendFile(*FString::Printf(TEXT("OBJ SAVEPACKAGE PACKAGE=\"%s\""), *Package), File))
        return;
    AddRecentFile(File);
    if (!Kind.Files->Folder)
        RememberFolder(Kind.Files->FolderIndex, File);
    unguard;
}

// ---- Listing and deleting objects --------------------------------------------------------------------------

TArray<FString> AskForNames(const TCHAR* Question, const TCHAR* Separator)
{
    return SplitNames(AskEditor(TEXT("OBJ"), Question), Separator);
}

void RefreshBrowsers()
{
    GBrowserMaster->RefreshAll();
}

UBOOL DeleteObject(const FString& Command)
{
    const FString Error = AskEditor(TEXT("OBJ"), *Command);
    // The back-end answers with text only if it refuses, so an empty answer means success. The
    // user has seen the reason by the time this returns 0; callers need only undo their own
    // preparations, as WBrowserActor::DeleteClass does.
    if (Error)
        ShowError(*FString::Printf(TEXT("Can't delete: %s"), *Error));
    return !Error;
}

// ---- Valid object names ------------------------------------------------------------------------------------

UBOOL IsUsableName(const FString& Name)
{
    const std::u16string_view Letters(*Name);
    // The test for an empty name is needed because all_of is true for no letters at all. The
    // length must stay below NAME_SIZE to leave room for the terminating zero.
    return Name && Name != TEXT("None") && Name.Len() < NAME_SIZE &&
           std::ranges::all_of(Letters, appIsNameLetter);
}

UBOOL CheckNames(const FString& Package, const FString& Group, const FString& Name)
{
    // The group may be empty, but a package and a name are required.
    if (!Package || !Name)
    {
        ShowError(TEXT("Invalid input."));
        return 0;
    }
    for (const FString* Each : {&Package, &Group, &Name})
        if (*Each && !IsUsableName(*Each))
        {
            ShowError(*FString::Printf(LocalizeError("BadName", TEXT("KalvexEd")), **Each));
            return 0;
        }
    return 1;
}
