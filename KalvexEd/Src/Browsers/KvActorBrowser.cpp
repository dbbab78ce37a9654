/*
 * Shows the classes as a tree whose rows are filled from the back-end's answers, with an optional
 * check list of packages below it. GEditor->CurrentClass is the state that everything shares:
 * selecting a row changes it, and the commands for scripts, default properties, resetting and
 * deletion work on it. Commands arrive in WBrowser::OnCommand, which finds their functions in the
 * Commands table. RefreshActorList and OnTreeViewSelChanged both end in SetCaption, which brings
 * the caption and the tree back in line with the current class.
 */
#include "KvActorBrowser.h"
#include "Frame/KvClassQueries.h"
#include "Frame/KvEditorFiles.h"
#include "Frame/KvFrameCommands.h"
#include "KvNewClassDialog.h"
#include "Main/KvControlIds.h"
#include "Pictures/KvPictures.h"
#include "Script/KvCodeFrame.h"
#include "Main/KvCommandIds.h"

// ---- Menu, toolbar and command tables ----------------------------------------------------------------------

// Menu rows that the class browser's own menu and its context menu share
// clang-format off
#define CLASS_ROWS \
    {CMD_ClassNew, TEXT("&New...")}, \
    {CMD_ClassEditScript, TEXT("&Edit Script...")}, \
    {MENU_Separator}, \
    {CMD_ClassDefaultProperties, TEXT("&Default Properties...")}, \
    {CMD_ClassResetActors, TEXT("&Reset All Actors")}
// clang-format on

static constexpr FMenuRow BrowserMenu[] = {
    {MENU_Popup, TEXT("&File")},
    {CMD_ClassOpenPackage, TEXT("&Open Package...")},
    {CMD_ClassSavePackages, TEXT("&Save Selected Packages")},
    {MENU_Separator},
    {CMD_ClassExportChanged, TEXT("&Export Changed Scripts")},
    {CMD_ClassExportAll, TEXT("&Export All Scripts")},
    {MENU_Separator},
    {MENU_End},
    {MENU_Popup, TEXT("&View")},
    {CMD_Dock, TEXT("&Docked")},
    {MENU_Separator},
    {CMD_ClassShowPackages, TEXT("&Show Packages")},
    {MENU_End},
    {MENU_Popup, TEXT("&Class")},
    CLASS_ROWS,
    {MENU_End},
};
static constexpr FMenuRow ContextMenu[] = {
    {MENU_Popup, TEXT("Context")},
    CLASS_ROWS,
    {MENU_End},
};
// These numbers are how the menus are found again: 15104 is also the MenuID in ActorClasses, and
// ShowContextMenu asks for 15111. Change them in both places.
static constexpr FMenuTemplate Menus[] = {{15104, BrowserMenu}, {15111, ContextMenu}};
static const FProgramTables Tables({.Menus = Menus});

static constexpr FToolButton ActorTools[] = {
    {0, CMD_Dock, TEXT("Toggle Dock Status")},
    {},
    {1, CMD_ClassOpenPackage, TEXT("Open Package")},
    {2, CMD_ClassSavePackages, TEXT("Save Selected Packages")},
    {},
    {3, CMD_ClassNew, TEXT("New Script")},
    {4, CMD_ClassEditScript, TEXT("Edit Script")},
    {5, CMD_ClassDefaultProperties, TEXT("Edit Default Properties")}};

static constexpr FFileKind FileKinds[] = {{TEXT("Class Packages"), TEXT("*.kv")}, AllFiles};
// Because Folder is set, the file dialog starts there each time, and WBrowser::OpenPackages
// doesn't remember the folder that the user chose.
static constexpr FPackageFiles PackageFiles = {.OpenTitle = TEXT("Open Class Package"),
                                               .SaveTitle = TEXT(""),
                                               .Kinds = FileKinds,
                                               .Extension = TEXT("kv"),
                                               .Folder = TEXT("..\\system"),
                                               .LoadCommand = TEXT("CLASS LOAD"),
                                               .ListsRecent = 0};

// WBrowser::OnCommand searches this table before it handles docking and recent files itself, so a
// row added here takes precedence over those.
static const FBrowserCommand Commands[] = {
    {CMD_ClassOpenPackage, &WBrowserActor::OpenClassPackages},
    {CMD_ClassSavePackages, &WBrowserActor::SaveSelectedPackages},
    {CMD_ClassExportChanged, &WBrowserActor::ExportChangedScripts},
    {CMD_ClassExportAll, &WBrowserActor::ExportAllScripts},
    {CMD_ClassShowPackages, &WBrowserActor::ToggleShowPackages},
    {CMD_ClassNew, &WBrowserActor::NewClass},
    {CMD_ClassEditScript, &WBrowserActor::EditScript},
    {CMD_ClassDefaultProperties, &WBrowserActor::EditDefaults},
    {CMD_ClassResetActors, &WBrowserActor::ResetActors},
    {CMD_ClassDelete, &WBrowserActor::DeleteClass},
    {WC_TreeRightClick, &WBrowserActor::ShowContextMenu},
};

// Name is also the section of the editor's settings file that holds ShowPackages, Docked and the
// window's position. With another name, the stored settings would no longer be found.
static const FBrowserKind ActorClasses = {.Index = BROWSER_Actor,
                                          .Name = TEXT("Actor Browser"),
                                          .Description = TEXT("Actor Classes"),
                                          .Make = MakeBrowser<WBrowserActor>,
                                          .MenuID = 15104,
                                          .ToolPictures = PICTURE_ActorTools,
                                          .Tools = ActorTools,
                                          .Commands = Commands,
                                          .Files = &PackageFiles};
static const FBrowserEntry Entry(ActorClasses);

// ---- Browser window ----------------------------------------------------------------------------------------

WBrowserActor::WBrowserActor(WWindow* InOwner)
    : WBrowser(ActorClasses, InOwner)
    , ActorClassesOnlyCheck(this, ID_ActorClassesOnly, FDelegate(this, &WBrowserActor::RefreshActorList))
    , ClassTree(this, ID_ClassTree)
    , PackageList(this, ID_ClassPackages)
{
}

void WBrowserActor::OnCreate()
{
    guard(WBrowserActor::OnCreate);
    WBrowser::OnCreate();
    ActorClassesOnlyCheck.OpenWindow(TEXT("Actor classes only"));
    // This must come before RefreshAll, because RefreshActorList reads the check box to choose the
    // root. The tree thus starts at Actor and not at Object.
    ActorClassesOnlyCheck.SetCheck(CHECK_On);
    ClassTree.OpenWindow();
    // The tree gets its rows through this function, so it has to be in place before RefreshAll
    // adds the root and expands it.
    ClassTree.OnFill = [this](INT Item) { AddChildren(Item); };
    ClassTree.SelectionChangeDelegate = FDelegate(this, &WBrowserActor::OnTreeViewSelChanged);
    ClassTree.DoubleClickDelegate = FDelegate(this, &WBrowserActor::EditScript);
    PackageList.OpenWindow();
    // Read before the first layout that depends on it; OnDestroy writes the value back under the
    // same key.
    GConfig->GetInt(Kind.Name, TEXT("ShowPackages"), bShowPackages, GetEditorIni());
    RefreshAll();
    unguard;
}

void WBrowserActor::OnDestroy()
{
    guard(WBrowserActor::OnDestroy);
    GConfig->SetInt(Kind.Name, TEXT("ShowPackages"), bShowPackages, GetEditorIni());
    WBrowser::OnDestroy();
    unguard;
}

void WBrowserActor::PositionChildControls()
{
    constexpr INT CheckHeight = 20;
    const FWindowRect Body = GetBody();
    const INT Top = Body.Y + CheckHeight, Bottom = Body.Y + Body.YL;
    // The list begins at two thirds of the whole client area, tool bar included, not of the body.
    // With a client height of 600 and a tool bar of 28, the body starts at 32 and ends at 596. The
    // tree then reaches from 52 to 400 (348 high) and the list from 400 to 596 (196 high). Without
    // the list, the tree takes everything down to Bottom.
    const INT ListTop = bShowPackages ? GetClientRect().YL / 3 * 2 : Bottom;
    ActorClassesOnlyCheck.MoveWindow(Body.X, Body.Y, Body.XL, CheckHeight);
    // In a very low window ListTop can lie above Top; Max then gives the tree a height of 0
    // instead of a negative one.
    ClassTree.MoveWindow(Body.X, Top, Body.XL, Max(ListTop - Top, 0));
    PackageList.Show(bShowPackages);
    if (!bShowPackages)
        return;
    const FWindowRect List = {Body.X, ListTop, Body.XL, Max(Bottom - ListTop, 0)};
    PackageList.MoveWindow(List.X, List.Y, List.XL, List.YL);
    GLog->Logf(TEXT("%1.2f %1.2f %1.2f %1.2f"), FLOAT(List.X), FLOAT(List.Y), FLOAT(List.XL), FLOAT(List.YL));
}

void WBrowserActor::UpdateMenu()
{
    WBrowser::UpdateMenu();
    // There is no menu to update while this browser is docked behind another one, as the shared
    // menu then belongs to that browser.
    if (FMenu* Menu = GetShownMenu())
        Menu->Check(CMD_ClassShowPackages, bShowPackages);
}

void WBrowserActor::SetCaption()
{
    const UClass* Class = GEditor->CurrentClass;
    ShowCaption(Class ? Class->GetPathName() : FString());
    // The caption shows the full path, but the rows of the tree hold bare class names, so the
    // selection goes by GetName.
    ClassTree.SetCurrentText(Class ? Class->GetName() : TEXT(""));
}

void WBrowserActor::RefreshAll()
{
    RefreshPackages();
    RefreshActorList();
}

// ---- Class tree --------------------------------------------------------------------------------------------

void WBrowserActor::RefreshActorList()
{
    const TCHAR* Root = ActorClassesOnlyCheck.IsChecked() ? TEXT("Actor") : TEXT("Object");
    // The root's text tells which tree is shown now. If it still fits the check box, refilling is
    // enough and keeps the expanded rows; if the user has just switched between Actor and Object,
    // the tree has to be built anew from the other root.
    if (ClassTree.GetItemText(RootItem) == Root)
        ClassTree.Refill();
    else
    {
        ClassTree.Empty();
        // The last argument marks the row as having children, as AddChildren does for the prefix
        // "C".
        RootItem = ClassTree.AddItem(Root, 0, 1);
        ClassTree.Expand(RootItem);
    }
    SetCaption(); // shows the current class, which may have changed
}

// Adds the subclasses of an item's class to the tree. In the back-end's answer, each class name has a prefix:
// "C" if the class has subclasses, else "_".
void WBrowserActor::AddChildren(INT Item)
{
    guard(WBrowserActor::AddChildren);
    FString Answer;
    Query(GEditor->EditLevel, *FString::Printf(TEXT("Query Parent=\"%s\""), *ClassTree.GetItemText(Item)),
          &Answer);
    // The prefix is cut off before the name becomes a row: "CPawn" gives the row Pawn, which has
    // children, and "_Light" gives the row Light, which has none. AddChildren later uses the row's
    // text as the parent in its query, so it must be the bare class name.
    for (const FString& Child : SplitNames(Answer))
        ClassTree.AddItem(*Child.Mid(1), Item, Child.Left(1) == TEXT("C"));
    unguard;
}

void WBrowserActor::OnTreeViewSelChanged()
{
    guard(WBrowserActor::OnTreeViewSelChanged);
    // With no row selected the name is empty, and the editor keeps its current class.
    if (const FString Name = ClassTree.GetItemText(ClassTree.GetCurrentItem()))
        SendToEditor(*FString::Printf(TEXT("SETCURRENTCLASS CLASS=\"%s\""), *Name));
    SetCaption();
    unguard;
}

void WBrowserActor::ShowContextMenu()
{
    FMenu::OpenContextMenu(std::make_unique<FMenu>(15111), *this);
}

// ---- Packages and script export ----------------------------------------------------------------------------

void WBrowserActor::RefreshPackages()
{
    guard(WBrowserActor::RefreshPackages);
    // The checked names must be collected before the list is emptied, since the check marks exist
    // only in its rows. A package that is new in the answer starts unchecked.
    const TArray<FString> Checked = GetCheckedPackages();
    PackageList.Empty();
    for (const FString& Package : AskForNames(TEXT("PACKAGES CLASS=Class"), TEXT(",")))
        PackageList.SetItemData(PackageList.AddString(*Package), Checked.IndexOf(Package) != INDEX_NONE);
    unguard;
}

// Each row's item data is its check mark, as RefreshPackages sets it: nonzero means checked.
TArray<FString> WBrowserActor::GetCheckedPackages()
{
    TArray<FString> Names;
    for (INT i = 0; i < PackageList.GetCount(); i++)
        if (PackageList.GetItemData(i))
            Names.AddItem(PackageList.GetString(i));
    return Names;
}

void WBrowserActor::OpenClassPackages()
{
    OpenPackages();
    RefreshPackages(); // lists the packages again: opening a map may have loaded some
}

void WBrowserActor::SaveSelectedPackages()
{
    guard(WBrowserActor::SaveSelectedPackages);
    // Errors are collected, one per line, so a package that can't be saved doesn't keep the others
    // from being saved.
    FString Errors;
    {
        // The inner block ends the slow task before the error message opens.
        const FSlowTask Task(TEXT("Saving Packages"));
        for (const FString& Name : GetCheckedPackages())
            if (const FString Error = ExecFile(
                    *FString::Printf(TEXT("OBJ SAVEPACKAGE PACKAGE=\"%s\""), *Name), Name + TEXT(".kv")))
                Errors += Error + TEXT("\n");
    }
    if (Errors)
        ShowError(*Errors);
    unguard;
}

void WBrowserActor::ExportChangedScripts()
{
    ExportScripts(0);
}

void WBrowserActor::ExportAllScripts()
{
    ExportScripts(1);
}

void WBrowserActor::ToggleShowPackages()
{
    // Only the member changes here; the setting reaches the settings file in OnDestroy.
    // PositionChildControls then shows or hides the list and gives the tree the remaining height.
    bShowPackages = !bShowPackages;
    PositionChildControls();
    UpdateMenu();
}

// ---- Class commands ----------------------------------------------------------------------------------------

void WBrowserActor::NewClass()
{
    guard(WBrowserActor::NewClass);
    const UClass* Class = GEditor->CurrentClass;
    WDlgNewClass Dialog(this);
    // The dialog starts with the current class as parent and that class's package. Without a
    // current class, it proposes Actor in Engine.
    if (!Dialog.DoModal(Class ? Class->GetName() : TEXT("Actor"),
                        Class ? Class->GetOuter()->GetPathName() : TEXT("Engine")))
        return;
    // EditScript opens the current class, so this relies on the dialog having made the new class
    // current. The package list is refreshed as well, because the class may be the first one in
    // its package.
    EditScript();
    RefreshActorList();
    RefreshPackages();
    unguard;
}

void WBrowserActor::EditScript()
{
    GCodeFrame->AddClass(GEditor->CurrentClass, -1, -1);
}

static void SendWithClass(const TCHAR* Command)
{
    // The test keeps a command from being sent without a class name, so the callers need no check
    // of their own.
    if (GEditor->CurrentClass)
        SendToEditor(*FString::Printf(TEXT("%s CLASS=\"%s\""), Command, GEditor->CurrentClass->GetName()));
}

void WBrowserActor::EditDefaults()
{
    SendWithClass(TEXT("HOOK CLASSPROPERTIES"));
}

void WBrowserActor::ResetActors()
{
    SendWithClass(TEXT("ACTOR SETTOCLASSDEFAULT"));
}

void WBrowserActor::DeleteClass()
{
    guard(WBrowserActor::DeleteClass);
    if (!GEditor->CurrentClass)
        return;
    // The name is copied because the class object may be gone after the deletion, while the name
    // is still needed to find the row in the tree.
    const FString Name = GEditor->CurrentClass->GetName();
    // Another class is made current first, so that the editor doesn't hold the class as its
    // current one while it is being deleted.
    SendToEditor(TEXT("SETCURRENTCLASS Class=Light"));
    if (!DeleteObject(FString::Printf(TEXT("DELETE CLASS=CLASS OBJECT=\"%s\""), *Name)))
    {
        // The class still exists, so it becomes current again, and the tree and caption, which
        // weren't touched, still fit.
        SendToEditor(*FString::Printf(TEXT("SETCURRENTCLASS CLASS=\"%s\""), *Name));
        return;
    }
    const INT Item = ClassTree.GetCurrentItem();
    // If the tree's current row is the deleted class, removing that one row is enough. Otherwise,
    // or if the row can't be removed, the whole tree is filled again.
    if (ClassTree.GetItemText(Item) != Name || !ClassTree.DeleteItem(Item))
        RefreshActorList();
    OnTreeViewSelChanged(); // makes the tree view's new selection the current class
    unguard;
}
