/*
 * Shows one group of picture buttons below a header and carries out their clicks. OnCommand
 * receives left clicks, right clicks and choices from the mover menu, and hands them to an edit
 * mode, a text command, a brush builder or a dialog. Collapsing changes only the height that
 * GetFullHeight returns; the owner is told and then moves all groups. Builders can be dropped and
 * made again around a change of their classes: ForgetBuilders keeps their properties as text, and
 * RecreateBuilders puts them into the new objects.
 */
#include "KvButtonGroup.h"
#include "Frame/KvFrameCommands.h"
#include "Main/KvControlIds.h"
#include "Pictures/KvPictures.h"
#include "Main/KvCommandIds.h"

constexpr INT HeaderHeight = 20, ButtonSize = 32, Columns = 2;

WButtonGroup::WButtonGroup(const TCHAR* InGroupName, WWindow* InOwnerWindow)
    : WBar(NAME_None, InOwnerWindow)
    , GroupName(InGroupName)
    , ExpandButton(this, ID_CollapseGroup, FDelegate(this, &WButtonGroup::OnExpandButton))
{
}

// The buttons aren't known to the base class, so their object pointers are passed to the archive
// here. Otherwise an archive that looks for references, such as the garbage collector's, would
// miss them.
void WButtonGroup::Serialize(FArchive& Ar)
{
    WBar::Serialize(Ar);
    for (WBButton& Button : Buttons)
        Ar << Button.BuilderClass << Button.Builder;
}

// ---- Adding buttons ----------------------------------------------------------------------------------------

// Loads "editorres\NAME.bmp" from the user's folder, or else from the game's. Without a file, the built-in
// drawing is used. Name may include the extension.
static CBitmap LoadButtonPicture(const TCHAR* Name)
{
    const TCHAR* Extension = TEXT(".bmp");
    FString File = FString(TEXT("editorres\\")) + Name;
    if (File.Right(appStrlen(Extension)) != Extension)
        File += Extension;
    CBitmap Bitmap;
    // The user's file wins over the game's, because the second load runs only if the first fails.
    // An empty name returns an empty bitmap and doesn't search at all.
    if (!*Name || Bitmap.LoadFile(*(FString(appUserDir()) + File)) || Bitmap.LoadFile(*File))
        return Bitmap;
    constexpr INT Size = 26;
    for (const FNamedPicture& Picture : GetButtonPictures())
        if (appStricmp(Picture.Name, Name) == 0)
            return LoadDrawing(Picture.Drawing, Size, Size);
    // The generic picture must exist as a file or a built-in drawing, since that is what ends this
    // recursion.
    return LoadButtonPicture(TEXT("BBGeneric"));
}

void WButtonGroup::AddButtons(std::span<const FBarButton> Rows)
{
    for (const FBarButton& Row : Rows)
        AddButton(Row);
}

void WButtonGroup::AddButton(const FBarButton& Row)
{
    // Taken before the button is added, so it is the new button's index. Index 5 is in column 1
    // and row 2, which gives X 2 + 32 = 34 and Y 20 + 64 = 84.
    const INT Position = INT(Buttons.size());
    WBButton& Button = Buttons.emplace_back(Row.Id, Row.Mode, FString(Row.Command ? Row.Command : TEXT("")),
                                            nullptr, nullptr, std::make_unique<WCheckBox>(this, Row.Id));
    WCheckBox& Box = *Button.CheckBox;
    Box.OpenWindow(TEXT(""), CONTROL_Picture | CONTROL_NoTabStop);
    Box.MoveWindow(2 + Position % Columns * ButtonSize, HeaderHeight + Position / Columns * ButtonSize,
                   ButtonSize, ButtonSize);
    Box.SetBitmap(LoadButtonPicture(Row.BitmapName));
    Box.SetToolTip(Row.ToolTip);
}

// The new object starts with the property values of Template, or with the defaults of the class if
// that is null. It lives in the transient package, so it isn't saved.
static UBrushBuilder* MakeBuilder(UClass* Class, UBrushBuilder* Template = nullptr)
{
    return static_cast<UBrushBuilder*>(
        UObject::StaticConstructObject(Class, UObject::GetTransientPackage(), NAME_None, 0, Template));
}

void WButtonGroup::AddBuilder(INT Id, UClass* Class)
{
    guard(WButtonGroup::AddBuilder);
    UBrushBuilder* Builder = MakeBuilder(Class);
    AddButton({Id, *Builder->BitmapName, *Builder->ToolTip});
    // AddButton has just appended the button, so it is the last one. It has no command, and a
    // click finds the builder through this entry.
    Buttons.back().BuilderClass = Class;
    Buttons.back().Builder = Builder;
    unguard;
}

// ---- Button group window -----------------------------------------------------------------------------------

INT WButtonGroup::GetFullHeight() const
{
    // Rounds up to full rows: 7 buttons give (7 + 1) / 2 = 4 rows and a height of 20 + 128 = 148.
    // A collapsed group is 20 high, and its buttons are cut off by the window's edge without being
    // hidden.
    const INT Rows = INT(Buttons.size() + Columns - 1) / Columns;
    return HeaderHeight + (bCollapsed ? 0 : Rows * ButtonSize);
}

void WButtonGroup::OnCreate()
{
    guard(WButtonGroup::OnCreate);
    SetPointer(POINTER_Cross);
    GConfig->GetInt(TEXT("Groups"), *GroupName, bCollapsed, GetEditorIni());
    ExpandButton.OpenWindow(TEXT(""), CONTROL_Picture | CONTROL_NoTabStop);
    ExpandButton.SetToolTip(*GroupName);
    UpdateButton();
    unguard;
}

void WButtonGroup::UpdateButton()
{
    ExpandButton.SetBitmap(LoadPicture(bCollapsed ? PICTURE_GroupCollapsed : PICTURE_GroupExpanded));
}

// The new state must be set before the owner is told, because the owner asks for GetFullHeight
// while it handles the command.
void WButtonGroup::OnExpandButton()
{
    bCollapsed = !bCollapsed;
    WriteSettings();
    UpdateButton();
    SendCommand(OwnerWindow->hWnd, WC_GroupSize);
}

void WButtonGroup::WriteSettings() const
{
    GConfig->SetInt(TEXT("Groups"), *GroupName, bCollapsed, GetEditorIni());
}

void WButtonGroup::OnSize(DWORD, INT NewX, INT)
{
    constexpr INT Size = 19;
    ExpandButton.MoveWindow(NewX - Size, 0, Size, Size);
}

void WButtonGroup::OnPaint()
{
    WBar::OnPaint();
    // The grip lines end at XL - 22, three pixels before the expand button, which starts at XL -
    // 19.
    const INT GripXL = GetClientRect().XL - 25;
    FPainter Painter(*this);
    for (const INT Y : {6, 12})
        Painter.DrawEdge({3, Y, GripXL, 3}, 1);
}

// ---- Button clicks and states ------------------------------------------------------------------------------

WButtonGroup::WBButton* WButtonGroup::FindButton(INT Id)
{
    for (WBButton& Button : Buttons)
        if (Button.Id == Id)
            return &Button;
    return nullptr;
}

void WButtonGroup::OnCommand(INT Command)
{
    guard(WButtonGroup::OnCommand);
    // Choices from the mover menu are tested first, as they are no button IDs. The index refers to
    // the list made when the menu was opened.
    if (Command >= ID_FirstMoverType && Command <= ID_LastMoverType &&
        MoverTypes.IsValidIndex(Command - ID_FirstMoverType))
    {
        SendToEditor(
            *FString::Printf(TEXT("BRUSH ADDMOVER CLASS=%s"), *MoverTypes(Command - ID_FirstMoverType)));
        return;
    }
    if (Command != WC_RightClick)
        return ButtonClicked(Command);
    // After a right click, the command's value holds the ID of the button. Buttons whose builder
    // is null at the moment open no dialog.
    WBButton* Button = FindButton(GetCommandValue());
    if (Button && Button->Id == ID_AddMover)
        ShowMoverTypes();
    else if (Button && Button->Builder)
        ShowBuilderDialog(*Button);
    unguard;
}

// Steps through the speeds 1, 4 and 16 and back to 1. Any other speed also leads to 1.
static void ChangeCameraSpeed()
{
    const FLOAT Speed = GEditor->CameraSpeed;
    SendToEditor(*FString::Printf(TEXT("MODE SPEED=%d"), Speed == 1 ? 4 : Speed == 4 ? 16 : 1));
}

// The special IDs are tested before modes and commands. IDs from ID_FirstBuilder on are taken for
// builders, so other buttons need lower ones. A button with both a mode and a command, such as
// Cineroll, sends the command, and its mode only decides whether it looks pressed.
void WButtonGroup::ButtonClicked(INT Id)
{
    guard(WButtonGroup::ButtonClicked);
    const WBButton* Button = FindButton(Id);
    if (!Button)
        return;
    if (Id == ID_AddSpecial)
        RunFrameCommand(CMD_BrushAddSpecial);
    else if (Id == ID_CameraSpeed)
        ChangeCameraSpeed();
    else if (Id >= ID_FirstBuilder)
        RunBrushBuilder(Button->Builder);
    else if (Button->Mode && !Button->ExecCommand)
        GEditor->SetEditMode(Button->Mode);
    else
        SendToEditor(*Button->ExecCommand);
    UpdateButtons();
    unguard;
}

void WButtonGroup::UpdateButtons()
{
    if (!GEditor)
        return;
    for (const WBButton& Button : Buttons)
    {
        Button.CheckBox->SetCheck(Button.Mode && Button.Mode == GEditor->EditMode);
        if (Button.Id == ID_CameraSpeed)
            Button.CheckBox->SetBitmap(LoadPicture(GEditor->CameraSpeed == 1   ? PICTURE_CameraSpeed1
                                                   : GEditor->CameraSpeed == 4 ? PICTURE_CameraSpeed4
                                                                               : PICTURE_CameraSpeed16));
    }
}

// ---- Mover type menu ---------------------------------------------------------------------------------------

void WButtonGroup::CreateMoverTypeList()
{
    MoverTypes.Empty();
    // The base class comes first, and only its direct subclasses follow. An entry's index is also
    // its offset from ID_FirstMoverType in the menu, so the order must not change while the menu
    // is open.
    MoverTypes.AddItem(TEXT("Mover"));
    const UClass* Mover = FindObject<UClass>(ANY_OUTER, TEXT("Mover"));
    for (FObjectCursor It(UClass::StaticClass()); It && Mover; ++It)
        if (static_cast<UClass*>(*It)->GetSuperClass() == Mover)
            MoverTypes.AddItem(It->GetName());
}

void WButtonGroup::ShowMoverTypes()
{
    CreateMoverTypeList();
    auto Menu = std::make_unique<FMenu>();
    for (INT i = 0; i < MoverTypes.Num(); i++)
        Menu->Append(ID_FirstMoverType + i, *MoverTypes(i));
    FMenu::OpenContextMenu(std::move(Menu), *this);
}

// ---- Brush builders ----------------------------------------------------------------------------------------

void WButtonGroup::ShowBuilderDialog(WBButton& Button)
{
    BuilderDialog = nullptr; // deletes the old dialog first: it saves its position, where the new one opens
    BuilderDialog = std::make_unique<WDlgBrushBuilder>(Button.Builder, this);
    BuilderDialog->DoModeless();
    DialogId = Button.Id;
}

void WButtonGroup::RecreateBuilders()
{
    guard(WButtonGroup::RecreateBuilders);
    for (WBButton& Button : Buttons)
    {
        if (!Button.BuilderClass)
            continue;
        // The old builder, if there still is one, serves as the template. After ForgetBuilders it
        // is null, and the stored text brings the settings back instead.
        Button.Builder = MakeBuilder(Button.BuilderClass, Button.Builder);
        // Taking the text out of the button keeps a later call from applying old settings again.
        Button.Builder->ParseParms(*std::exchange(Button.BuilderSettings, FString()));
        // The dialog object remains after its window is closed, so the window handle is checked
        // too.
        if (BuilderDialog && BuilderDialog->hWnd && Button.Id == DialogId)
            BuilderDialog->SetBuilder(Button.Builder);
    }
    unguard;
}

void WButtonGroup::ForgetBuilders()
{
    // The dialog works on one of the builders, so it goes before they are dropped.
    BuilderDialog = nullptr;
    // A button whose builder is already null is skipped, so a second call doesn't overwrite the
    // stored settings.
    for (WBButton& Button : Buttons)
        if (UBrushBuilder* Builder = std::exchange(Button.Builder, nullptr))
        {
            UClass* Class = Builder->GetClass();
            FStringOutputDevice Text;
            UObject::ExportProperties(Text, Class, reinterpret_cast<BYTE*>(Builder), 0, Class,
                                      reinterpret_cast<BYTE*>(Class->GetDefaultObject()));
            Button.BuilderSettings = Text;
        }
}

void WButtonGroup::ForgetClass(const UObject* Class)
{
    for (WBButton& Button : Buttons)
    {
        // The test for null matters because ordinary buttons have a null BuilderClass and would
        // match it.
        if (!Class || Button.BuilderClass != Class)
            continue;
        if (Button.Id == DialogId)
            BuilderDialog = nullptr;
        // Without a class, RecreateBuilders skips this button from now on.
        Button.BuilderClass = nullptr;
        Button.Builder = nullptr;
    }
}
