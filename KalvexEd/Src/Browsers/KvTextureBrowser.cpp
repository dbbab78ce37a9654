/*
 * Shows the textures of a package as thumbnails and runs commands on the current one. The tables
 * at the top describe menus, toolbar, file types and commands; they are gathered in one
 * description that the constructor hands to the base class. A change of filter, scroll position or
 * zoom ends in RefreshList, which sends the whole state to the editor engine as one CAMERA UPDATE
 * command and then reads the resulting scroll position back. The selection itself is not kept
 * here: the methods read GEditor->CurrentTexture, and the frame's reports tell the browser when to
 * update its caption and view.
 */
#include "KvTextureBrowser.h"
#include "Frame/KvEditorFiles.h"
#include "Frame/KvFrameCommands.h"
#include "Main/KvCommandIds.h"
#include "Main/KvControlIds.h"
#include "Pictures/KvPictures.h"

// ---- Menu, toolbar and command tables ----------------------------------------------------------------------

struct FZoom
{
    INT Command;
    INT Zoom; // thumbnail size in pixels, or 1000 + percent of the texture's own size
    const TCHAR* Text;
};
// BrowserMenu takes these rows by index, 0 to 3 for "Set Size" and 4 to 7 for "Variable Size", so
// a row inserted in the middle would move the others into the wrong submenu. A size of 1050, for
// example, is 1000 + 50 and shows textures at half their own size.
static constexpr FZoom Zooms[] = {
    {CMD_TextureZoom32, 32, TEXT("32")},         {CMD_TextureZoom64, 64, TEXT("64")},
    {CMD_TextureZoom128, 128, TEXT("128")},      {CMD_TextureZoom256, 256, TEXT("256")},
    {CMD_TextureZoomDouble, 1200, TEXT("200%")}, {CMD_TextureZoomFull, 1100, TEXT("100%")},
    {CMD_TextureZoomHalf, 1050, TEXT("50%")},    {CMD_TextureZoomQuarter, 1025, TEXT("25%")}};

// Builds the menu row from the zoom table, so that the command and its text are written down only
// once.
static constexpr FMenuRow GetRow(const FZoom& Zoom)
{
    return {Zoom.Command, Zoom.Text};
}

// Each MENU_Popup needs its own MENU_End. The two size menus are nested in "View", which is why
// the table ends with two MENU_End rows in succession.
static constexpr FMenuRow BrowserMenu[] = {
    {MENU_Popup, TEXT("&File")},
    {CMD_TextureNew, TEXT("&New...")},
    {CMD_TextureOpenPackage, TEXT("&Open...")},
    {CMD_TextureSavePackage, TEXT("&Save")},
    {MENU_Separator},
    {CMD_TextureImport, TEXT("&Import...")},
    {CMD_TextureExport, TEXT("&Export...")},
    {MENU_Separator},
    {MENU_End},
    {MENU_Popup, TEXT("&Edit")},
    {CMD_TextureProperties, TEXT("&Properties")},
    {CMD_TextureDelete, TEXT("&Delete")},
    {CMD_TextureRename, TEXT("&Rename...")},
    {MENU_Separator},
    {CMD_TexturePreviousGroup, TEXT("&Prev Group")},
    {CMD_TextureNextGroup, TEXT("&Next Group")},
    {MENU_End},
    {MENU_Popup, TEXT("&View")},
    {CMD_Dock, TEXT("&Docked")},
    {MENU_Separator},
    {MENU_Popup, TEXT("Set Size")},
    GetRow(Zooms[0]),
    GetRow(Zooms[1]),
    GetRow(Zooms[2]),
    GetRow(Zooms[3]),
    {MENU_End},
    {MENU_Popup, TEXT("Variable Size")},
    GetRow(Zooms[4]),
    GetRow(Zooms[5]),
    GetRow(Zooms[6]),
    GetRow(Zooms[7]),
    {MENU_End},
    {MENU_End},
};

// Used both for registering the menu below and for opening it on REPORT_TextureMenu.
static constexpr INT ContextMenuID = 15109;
// Uses the same command ids as the browser's menu, so both menus run the same functions.
static constexpr FMenuRow ContextMenu[] = {
    {MENU_Popup, TEXT("Context")},
    {CMD_TextureProperties, TEXT("&Properties")},
    {CMD_TextureDelete, TEXT("&Delete")},
    {CMD_TextureRename, TEXT("&Rename...")},
    {MENU_Separator},
    {CMD_TextureExport, TEXT("&Export to PCX...")},
    {MENU_End},
};
// The first number is the menu's id. 15105 must agree with MenuID in Textures below.
static constexpr FMenuTemplate Menus[] = {{15105, BrowserMenu}, {ContextMenuID, ContextMenu}};
static const FProgramTables Tables({.Menus = Menus});

// The buttons share their commands with the menu. CMD_Dock has no row in Commands, so it is left
// to the base class.
static constexpr FToolButton Tools[] = {{0, CMD_Dock, TEXT("Toggle Dock Status")},
                                        {},
                                        {1, CMD_TextureOpenPackage, TEXT("Open Package")},
                                        {2, CMD_TextureSavePackage, TEXT("Save Package")},
                                        {},
                                        {3, CMD_TextureProperties, TEXT("Texture Properties")},
                                        {},
                                        {4, CMD_TexturePreviousGroup, TEXT("Previous Group")},
                                        {5, CMD_TextureNextGroup, TEXT("Next Group")}};

// The pattern must agree with the extension in Files, or saved packages would not be listed when
// opening.
static constexpr FFileKind PackageKinds[] = {{TEXT("Texture Packages"), TEXT("*.kvtx")}, AllFiles};
static constexpr FFileKind ImportKinds[] = {{TEXT("PCX Files"), TEXT("*.pcx")}, AllFiles};
static constexpr FFileKind ExportKinds[] = {{TEXT("PCX Files"), TEXT("*.pcx")}, AllFiles};
// Packages use the folder DIR_Textures, while imported and exported pictures use DIR_Pcx, so each
// kind of file keeps its own last folder.
static constexpr FPackageFiles Files = {.OpenTitle = TEXT("Open Texture Package"),
                                        .SaveTitle = TEXT("Save Texture Package"),
                                        .Kinds = PackageKinds,
                                        .Extension = TEXT("kvtx"),
                                        .FolderIndex = DIR_Textures,
                                        .ShowsFirst = 1};

// Connects command ids with member functions. The zoom commands are absent because OnCommand
// handles them before it asks the base class.
static const FBrowserCommand Commands[] = {{CMD_TextureNew, &WBrowserTexture::OnNew},
                                           {CMD_TextureOpenPackage, &WBrowserTexture::OpenPackages},
                                           {CMD_TextureSavePackage, &WBrowserTexture::SavePackage},
                                           {CMD_TextureImport, &WBrowserTexture::OnImport},
                                           {CMD_TextureExport, &WBrowserTexture::OnExport},
                                           {CMD_TextureProperties, &WBrowserTexture::OnProperties},
                                           {CMD_TextureDelete, &WBrowserTexture::OnDelete},
                                           {CMD_TextureRename, &WBrowserTexture::OnRename},
                                           {CMD_TexturePreviousGroup, &WBrowserTexture::OnPreviousGroup},
                                           {CMD_TextureNextGroup, &WBrowserTexture::OnNextGroup}};

// Name is also the section of the editor's ini file in which the zoom is stored, so a changed name
// would lose the saved zoom.
static const FBrowserKind Textures = {.Index = BROWSER_Texture,
                                      .Name = TEXT("Texture Browser"),
                                      .Description = TEXT("Textures"),
                                      .Make = MakeBrowser<WBrowserTexture>,
                                      .MenuID = 15105,
                                      .ToolPictures = PICTURE_TextureTools,
                                      .Tools = Tools,
                                      .Commands = Commands,
                                      .Files = &Files};
static const FBrowserEntry Entry(Textures);

// ---- Browser window ----------------------------------------------------------------------------------------

static constexpr DWORD SheetFlags = 0x2280;

WBrowserTexture::WBrowserTexture(WWindow* InOwner)
    : WPackageBrowser(Textures, InOwner, TEXT("Texture"), 1)
    , View(TEXT("TextureBrowser"))
    , FilterLabel(this, 18108)
    , FilterEdit(this, ID_TextureFilter)
    , ScrollBar(this, 18110)
{
    // Each change of the filter's text updates the thumbnails at once, without a button to confirm
    // it.
    FilterEdit.ChangeDelegate = FDelegate(this, &WBrowserTexture::RefreshList);
    ScrollBar.ChangeDelegate = FDelegate(this, &WBrowserTexture::OnVScroll);
}

// The order matters: the base class comes first, then the child controls, then the view.
// RefreshAll comes last, because RefreshList does nothing while the view is not open.
void WBrowserTexture::OnCreate()
{
    guard(WBrowserTexture::OnCreate);
    WPackageBrowser::OnCreate();
    FilterLabel.OpenWindow(TEXT("Filter : "), CONTROL_OneLine);
    FilterEdit.OpenWindow();
    ScrollBar.OpenWindow();
    ScrollBar.SetSteps(64, 256);
    // Read before the first refresh, which already sends the zoom to the engine.
    GConfig->GetInt(Kind.Name, TEXT("Zoom"), Zoom, GetEditorIni());
    // This rectangle is only provisional. PositionChildControls replaces it in the next step.
    View.Open(*this, VIEW_TextureSheet, SheetFlags, {0, 0, 320, 200});
    PositionChildControls();
    RefreshAll();
    unguard;
}

void WBrowserTexture::OnDestroy()
{
    guard(WBrowserTexture::OnDestroy);
    GConfig->SetInt(Kind.Name, TEXT("Zoom"), Zoom, GetEditorIni());
    // The browser owns the property dialogs, so this also destroys those that are still open.
    PropertyDialogs.clear();
    View.Close();
    WBrowser::OnDestroy();
    unguard;
}

// Places the view and its scroll bar side by side below the combo boxes, and the filter in a row
// at the bottom.
void WBrowserTexture::PositionChildControls()
{
    constexpr INT BarWidth = 16, LabelWidth = 48, FilterHeight = 22;
    const FWindowRect Rect = PositionCombos();
    // With Rect.YL = 300, the view is 300 - 22 - 4 = 274 high and the filter row starts at 278, so
    // it ends exactly at 300. Max keeps the height from becoming negative in a very small window.
    const INT Height = Max(Rect.YL - FilterHeight - 4, 0), Y = Rect.Y + Height + 4;
    View.MoveWindow({Rect.X, Rect.Y, Rect.XL - BarWidth, Height});
    ScrollBar.MoveWindow(Rect.X + Rect.XL - BarWidth, Rect.Y, BarWidth, Height);
    FilterLabel.MoveWindow(Rect.X, Y, LabelWidth, FilterHeight);
    FilterEdit.MoveWindow(Rect.X + LabelWidth, Y, Max(Rect.XL - LabelWidth, 0), FilterHeight);
}

// Checks the row of the current zoom and unchecks the others. If the ini file holds a size that is
// not in Zooms, no row is checked.
void WBrowserTexture::UpdateMenu()
{
    WBrowser::UpdateMenu();
    if (FMenu* Menu = GetShownMenu())
        for (const FZoom& Row : Zooms)
            Menu->Check(Row.Command, Row.Zoom == Zoom);
}

// For a texture Brick of 128 by 64 pixels, the text is "Brick (128x64)". Without a current
// texture, the text is empty.
void WBrowserTexture::SetCaption()
{
    const UTexture* Texture = GEditor->CurrentTexture;
    ShowCaption(Texture
                    ? FString::Printf(TEXT("%s (%dx%d)"), Texture->GetName(), Texture->USize, Texture->VSize)
                    : FString());
}

void WBrowserTexture::OnCommand(INT Command)
{
    guard(WBrowserTexture::OnCommand);
    // Zoom commands are recognized by searching the table, so a new row in Zooms needs no further
    // code here.
    for (const FZoom& Row : Zooms)
        if (Row.Command == Command)
        {
            Zoom = Row.Zoom;
            // Another size moves every row of thumbnails, so the old position would point to
            // unrelated textures.
            ScrollPos = 0;
            return RefreshList();
        }
    WBrowser::OnCommand(Command);
    unguard;
}

// ---- Thumbnail view ----------------------------------------------------------------------------------------

void WBrowserTexture::RefreshList()
{
    guard(WBrowserTexture::RefreshList);
    // The controls can ask for a refresh while the view is closed. There is nothing to update
    // then.
    if (!View)
        return;
    const FString Group = IsAllGroups() ? FString(TEXT("(All)")) : GetGroup();
    // Returns to the top only when the package or group differs from the last one shown. Going
    // from "Walls.Brick" to "Walls.Stone" resets the position, but a new filter within
    // "Walls.Brick" keeps it.
    if (const FString Sheet = GetPackage() + TEXT(".") + Group; Sheet != ShownSheet)
    {
        ShownSheet = Sheet;
        ScrollPos = 0;
    }
    std::u16string Filter(*FilterEdit.GetText());
    // The command below contains the filter between quotes, so a quote within the filter would end it too
    // early.
    std::erase(Filter, '"');
    // NAME must be the name that the constructor gives to View, because it selects the camera to
    // update. MISC1 carries the zoom and MISC2 the scroll position, which RefreshScrollBar later
    // reads back as ViewMisc2.
    GEditor->Exec(*FString::Printf(TEXT("CAMERA UPDATE FLAGS=%d MISC1=%d MISC2=%d REN=%d NAME=TextureBrowser "
                                        "PACKAGE=\"%s\" GROUP=\"%s\" NAMEFILTER=\"%s\""),
                                   SheetFlags, Zoom, ScrollPos, VIEW_TextureSheet, *GetPackage(), *Group,
                                   Filter.c_str()),
                  *GLog);
    // Must follow the command, because only then do the camera and GLastScroll describe the new
    // layout.
    RefreshScrollBar();
    UpdateMenu();
    unguard;
}

void WBrowserTexture::ClearFilterThatHides(const FString& Name)
{
    // Compares in capitals, so case does not matter: the filter "bri" is kept for "Brick01",
    // because "BRICK01" contains "BRI".
    if (Name.Caps().InStr(FilterEdit.GetText().Caps()) != INDEX_NONE)
        return;
    FilterEdit.SetText(TEXT(""));
    RefreshList();
}

// Updates the range and the position of the scroll bar. GLastScroll is the greatest possible position, which
// the editor's engine computes when it lays out the thumbnails. The current position is stored in the view's
// camera, because the mouse wheel changes it there.
void WBrowserTexture::RefreshScrollBar()
{
    if (!View)
        return;
    ScrollPos = View.GetCamera()->ViewMisc2;
    // The range is set before the position, since a Windows scroll bar limits its position to the
    // current range.
    ScrollBar.SetRange(0, GLastScroll);
    ScrollBar.SetPos(ScrollPos);
}

// The position takes a round trip: RefreshList sends it to the engine, then RefreshScrollBar sets
// the bar to what the camera holds.
void WBrowserTexture::OnVScroll()
{
    ScrollPos = ScrollBar.GetPos();
    RefreshList();
}

// A redraw is enough here, because package, group, filter and zoom are unchanged and need not be
// sent again.
void WBrowserTexture::OnTextureChange()
{
    SetCaption();
    RefreshScrollBar();
    View.Redraw();
}

// Returns null while there is no texture browser, so callers must test the result.
static WBrowserTexture* GetBrowser()
{
    return static_cast<WBrowserTexture*>(GBrowserTexture);
}
// Handlers for reports from the rest of the editor. Both do nothing without a browser, as reports
// can arrive when none is open.
static constexpr FFrameAction Actions[] = {
    {REPORT_Texture,
     [](INT)
     {
         if (GetBrowser())
             GetBrowser()->OnTextureChange();
     }},
    {REPORT_TextureMenu,
     [](INT)
     {
         if (GetBrowser())
             FMenu::OpenContextMenu(std::make_unique<FMenu>(ContextMenuID), *GetBrowser());
     }},
};
static const FFrameTables FrameTables({}, Actions);

// ---- Importing and exporting -----------------------------------------------------------------------

void WBrowserTexture::OnImport()
{
    guard(WBrowserTexture::OnImport);
    const TArray<FString> Pictures = AskForFiles(this, {.Title = TEXT("Import Textures"),
                                                        .Kinds = ImportKinds,
                                                        .Extension = TEXT("pcx"),
                                                        .Folder = GLastDirs[DIR_Pcx]});
    if (!Pictures.Num())
        return;
    // Remembers the folder as soon as files are chosen, even if the user then cancels the import
    // dialog.
    RememberFolder(DIR_Pcx, Pictures(0));
    WDlgImportTexture Dialog(this);
    Import(Dialog, Pictures);
    // Checks each new texture, since the filter may match some of the imported names and hide
    // others.
    for (const FString& Name : Dialog.Imported)
        ClearFilterThatHides(Name);
    unguard;
}

void WBrowserTexture::OnExport()
{
    guard(WBrowserTexture::OnExport);
    if (!GEditor->CurrentTexture)
        return;
    const FString Name = GEditor->CurrentTexture->GetName();
    const FString File = AskForNewFile(this, {.Title = TEXT("Export Texture"),
                                              .Kinds = ExportKinds,
                                              .Extension = TEXT("pcx"),
                                              .Folder = GLastDirs[DIR_Pcx],
                                              .Name = Name});
    // An empty file name means that there is nothing to export. The folder is remembered only
    // after a successful export.
    if (File && SendFile(*FString::Printf(TEXT("OBJ EXPORT TYPE=TEXTURE NAME=\"%s\""), *Name), File))
        RememberFolder(DIR_Pcx, File);
    unguard;
}

// ---- Creating, editing and deleting textures ---------------------------------------------------------------

void WBrowserTexture::OnNew()
{
    guard(WBrowserTexture::OnNew);
    WDlgNewTexture Dialog(this);
    if (!Dialog.DoModal(GetPackage(), GetGroup()))
        return;
    // The texture may be in a new package or group, so the lists are refreshed before Select looks
    // for it.
    RefreshAll();
    Select(Dialog.Package, Dialog.Group);
    // A texture without a group cannot be found by choosing a group, so all groups are shown.
    if (!Dialog.Group)
        ShowAllGroups();
    // Relies on the dialog having made the new texture the current one. OnProperties below uses it
    // too.
    ClearFilterThatHides(GEditor->CurrentTexture->GetName());
    OnProperties();
    unguard;
}

void WBrowserTexture::OnProperties()
{
    guard(WBrowserTexture::OnProperties);
    // The dialog is modeless and outlives this call, so PropertyDialogs keeps it. A repeated
    // command opens a further dialog.
    if (GEditor->CurrentTexture)
        PropertyDialogs.emplace_back(std::make_unique<WDlgTexProp>(OwnerWindow, GEditor->CurrentTexture))
            ->DoModeless();
    unguard;
}

void WBrowserTexture::OnRename()
{
    guard(WBrowserTexture::OnRename);
    UTexture* Texture = GEditor->CurrentTexture;
    if (!Texture)
        return;
    WDlgRename Dialog(this);
    // An unchanged name needs no renaming. The refresh below runs in any case, even after Cancel.
    if (Dialog.DoModal(Texture) && Dialog.NewName != Texture->GetName())
        GEditor->RenameObject(Texture, *Dialog.NewName);
    RefreshList();
    SetCaption();
    unguard;
}

void WBrowserTexture::OnDelete()
{
    guard(WBrowserTexture::OnDelete);
    // Refreshes only if DeleteObject reports success; otherwise the lists are still correct.
    if (GEditor->CurrentTexture && DeleteObject(FString::Printf(TEXT("DELETE CLASS=TEXTURE OBJECT=\"%s\""),
                                                                GEditor->CurrentTexture->GetName())))
        RefreshAll();
    unguard;
}
