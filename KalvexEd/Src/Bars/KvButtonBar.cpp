/*
 * Builds a column of button groups from fixed tables, the brush builder classes in memory and the
 * user's settings, and scrolls it. When a group reports a new height with WC_GroupSize, or the
 * window changes its size, RefreshScrollBar sets the range and goes through ScrollTo to
 * PositionChildControls. The wheel and the scroll bar also enter at ScrollTo, so ScrollPos and the
 * places of the groups change together. A static listener passes the editor's reports about
 * classes and builders on to the groups while there is a bar.
 */
#include "KvButtonBar.h"
#include "Frame/KvClassQueries.h"
#include "Frame/KvEditorReports.h"
#include "Main/KvControlIds.h"

// ---- Button definitions ------------------------------------------------------------------------------------

static constexpr FBarButton Modes[] = {
    {ID_ModeCamera, TEXT("ModeCamera"), TEXT("Camera Movement"), nullptr, EDIT_Camera},
    {ID_ModeVertex, TEXT("ModeVertex"), TEXT("Vertex Editing"), nullptr, EDIT_Vertex},
    {ID_ModeScale, TEXT("ModeScale"), TEXT("Brush Scaling"), nullptr, EDIT_BrushScale},
    {ID_ModeRotate, TEXT("ModeRotate"), TEXT("Brush Rotate"), nullptr, EDIT_BrushRotate},
    {ID_ModeTexturePan, TEXT("TexturePan"), TEXT("Texture Pan"), nullptr, EDIT_TexturePan},
    {ID_ModeTextureRotate, TEXT("TextureRotate"), TEXT("Texture Rotate"), nullptr, EDIT_TextureRotate},
    {ID_ModeBrushClip, TEXT("ModeBrushClip"), TEXT("Brush Clipping"), nullptr, EDIT_BrushClip},
    {ID_ModeCutScene, TEXT("ModeCineroll"), TEXT("Cineroll"), TEXT("MODE CINEROLL"), EDIT_CutScene},
};
// These rows name no edit mode, so a click just sends the command.
static constexpr FBarButton Clipping[] = {
    {ID_ClipBrushes, TEXT("BrushClip"), TEXT("Clip Selected Brushes"), TEXT("BRUSHCLIP")},
    {ID_SplitBrushes, TEXT("BrushClipSplit"), TEXT("Split Selected Brushes"), TEXT("BRUSHCLIP SPLIT")},
    {ID_FlipClipPlane, TEXT("BrushClipFlip"), TEXT("Flip Clipping Normal"), TEXT("BRUSHCLIP FLIP")},
    {ID_DeleteClipPlane, TEXT("BrushClipDelete"), TEXT("Delete Clipping Markers"), TEXT("BRUSHCLIP DELETE")},
};
// "Add Special" has no command, because the button group recognises its ID and runs a frame
// command instead. The mover button sends its command on a left click, and a right click opens the
// menu of mover types.
static constexpr FBarButton Csg[] = {
    {ID_AddBrush, TEXT("ModeAdd"), TEXT("Add"), TEXT("BRUSH ADD")},
    {ID_SubtractBrush, TEXT("ModeSubtract"), TEXT("Subtract"), TEXT("BRUSH SUBTRACT")},
    {ID_IntersectBrush, TEXT("ModeIntersect"), TEXT("Intersect"), TEXT("BRUSH FROM INTERSECTION")},
    {ID_DeintersectBrush, TEXT("ModeDeintersect"), TEXT("Deintersect"), TEXT("BRUSH FROM DEINTERSECTION")},
    {ID_AddSpecial, TEXT("AddSpecial"), TEXT("Add Special Brush")},
    {ID_AddMover, TEXT("AddMover"), TEXT("Add Mover Brush (right click for all mover types)"),
     TEXT("BRUSH ADDMOVER")},
};
// The camera speed button also works by its ID. Its picture from this table is replaced as soon as
// UpdateButtons runs, by one that shows the current speed.
static constexpr FBarButton Misc[] = {
    {ID_ShowSelectedOnly, TEXT("ShowSelected"), TEXT("Show Selected Actors Only"),
     TEXT("ACTOR HIDE UNSELECTED")},
    {ID_HideSelected, TEXT("HideSelected"), TEXT("Hide Selected Actors"), TEXT("ACTOR HIDE SELECTED")},
    {ID_ShowAllActors, TEXT("ShowAll"), TEXT("Show All Actors"), TEXT("ACTOR UNHIDE ALL")},
    {ID_InvertSelection, TEXT("InvertSelections"), TEXT("Invert Selection"), TEXT("ACTOR SELECT INVERT")},
    {ID_CameraSpeed, TEXT("ModeCamera"), TEXT("Change Camera Speed")},
};

// Adds a button for each brush builder class in memory.
void WButtonBar::AddBuilders()
{
    // Control IDs up to this one belong to the buttons of brush builders. The next IDs belong to the menu
    // that lists the types of movers.
    constexpr INT LastId = 19199;
    WButtonGroup& Group = AddGroup(TEXT("Builders"));
    INT Id = ID_FirstBuilder;
    // The loop also ends when the IDs run out, so classes found after that get no button.
    for (FObjectCursor It(UClass::StaticClass()); It && Id <= LastId; ++It)
    {
        UClass* Class = static_cast<UClass*>(*It);
        // Abstract classes are left out because AddBuilder creates an object of the class. Id
        // advances only for a class that gets a button, so the IDs have no holes.
        if (Class->IsChildOf(UBrushBuilder::StaticClass()) && !(Class->ClassFlags & CLASS_Abstract))
            Group.AddBuilder(Id++, Class);
    }
}

// Adds the user's own buttons. Each setting has the form "Tool tip,Picture,Command".
void WButtonBar::AddUserButtons()
{
    // There are only 50 control numbers for the user's buttons, because the next ones belong to the buttons
    // of brush builders.
    constexpr INT MaxButtons = 50;
    const TCHAR* Section = TEXT("UserDefinedGroup");
    WButtonGroup& Group = AddGroup(TEXT("UserDefined"));
    INT Count = 0;
    GConfig->GetInt(Section, TEXT("NumButtons"), Count, GetEditorIni());
    for (INT i = 0; i < Min(Count, MaxButtons); i++)
    {
        FString Text;
        GConfig->GetString(Section, *FString::Printf(TEXT("Button%d"), i), Text, GetEditorIni());
        TArray<FString> Fields = SplitNames(Text);
        // Missing fields become empty, so that the three accesses below are valid. "Cube,MyCube"
        // gives a tool tip, a picture and an empty command.
        while (Fields.Num() < 3)
            Fields.AddItem(FString());
        // The setting starts with the tool tip, but the row wants the picture first, hence the
        // order 1, 0, 2. The row only points into Fields, which must live until AddButton returns.
        Group.AddButton({ID_FirstUserButton + i, *Fields(1), *Fields(0), *Fields(2)});
    }
}

// ---- Button bar window -------------------------------------------------------------------------------------

constexpr INT LineHeight = 64, PageHeight = 256;

WButtonBar::WButtonBar(FName InPersistentName, WWindow* InOwnerWindow)
    : WBar(InPersistentName, InOwnerWindow)
    , ScrollBar(this, 19024)
{
}

WButtonGroup& WButtonBar::AddGroup(const TCHAR* Name)
{
    // Each group is allocated on its own, so the returned reference and the addresses that its
    // child controls keep stay valid when the vector grows.
    WButtonGroup& Group = *Groups.emplace_back(std::make_unique<WButtonGroup>(Name, this));
    Group.OpenWindow();
    return Group;
}

// The order of the calls is the order of the groups from top to bottom. RefreshScrollBar needs the
// heights of all groups, so it follows the last one.
void WButtonBar::OnCreate()
{
    guard(WButtonBar::OnCreate);
    ScrollBar.OpenWindow();
    ScrollBar.SetSteps(LineHeight, PageHeight);
    ScrollBar.ChangeDelegate = FDelegate(this, &WButtonBar::OnVScroll);
    AddGroup(TEXT("Modes")).AddButtons(Modes);
    AddGroup(TEXT("Clipping")).AddButtons(Clipping);
    AddBuilders();
    AddGroup(TEXT("CSG")).AddButtons(Csg);
    AddGroup(TEXT("Misc")).AddButtons(Misc);
    AddUserButtons();
    RefreshScrollBar();
    UpdateButtons();
    unguard;
}

void WButtonBar::UpdateButtons()
{
    for (const auto& Group : Groups)
        Group->UpdateButtons();
}

void WButtonBar::WriteSettings() const
{
    for (const auto& Group : Groups)
        Group->WriteSettings();
}

void WButtonBar::OnCommand(INT Command)
{
    if (Command == WC_GroupSize)
        RefreshScrollBar();
}

// ---- Scrolling ---------------------------------------------------------------------------------------------

INT WButtonBar::GetHeightOfAllGroups() const
{
    INT Height = 0;
    for (const auto& Group : Groups)
        Height += Group->GetFullHeight();
    return Height;
}

// Updates the scroll bar, whose range ends at the bottom of the last button group.
void WButtonBar::RefreshScrollBar()
{
    // With groups of 900 pixels in a window of 600, the range is 0 to 300. If everything fits, it
    // is 0 to 0.
    ScrollBar.SetRange(0, Max(GetHeightOfAllGroups() - GetClientRect().YL, 0));
    ScrollTo(ScrollPos);
}

void WButtonBar::ScrollTo(INT Pos)
{
    ScrollBar.SetPos(Pos);
    // The position is read back from the scroll bar, so that the groups follow the one it has
    // accepted, for example after the range became shorter.
    ScrollPos = ScrollBar.GetPos();
    PositionChildControls();
}

void WButtonBar::OnMouseWheel(INT Steps)
{
    // A positive step moves towards the top, by 64 pixels.
    ScrollTo(ScrollPos - Steps * LineHeight);
}

void WButtonBar::PositionChildControls()
{
    constexpr INT ScrollBarWidth = 16;
    const FWindowRect Rect = GetClientRect();
    // The column starts above the window by the scrolled distance. At ScrollPos 64, a first group
    // 148 pixels high lies at -64 and the second at 84.
    INT Y = -ScrollPos;
    for (const auto& Group : Groups)
    {
        Group->MoveWindow(0, Y, Rect.XL - ScrollBarWidth, Group->GetFullHeight());
        Y += Group->GetFullHeight();
    }
    ScrollBar.MoveWindow(Rect.XL - ScrollBarWidth, 0, ScrollBarWidth, Rect.YL);
}

// ---- Brush builders ----------------------------------------------------------------------------------------

void WButtonBar::RecreateBuilders()
{
    for (const auto& Group : Groups)
        Group->RecreateBuilders();
}

void WButtonBar::ForgetBuilders()
{
    for (const auto& Group : Groups)
        Group->ForgetBuilders();
}

void WButtonBar::ForgetClass(const UObject* Class)
{
    for (const auto& Group : Groups)
        Group->ForgetClass(Class);
}

// The listener is static and can outlive the bar or exist before it, so each report checks
// GButtonBar first.
static class FBuilderListener : public FEditorListener
{
public:
    void ForgetBuilders() override
    {
        if (GButtonBar)
            GButtonBar->ForgetBuilders();
    }
    void RecreateBuilders() override
    {
        if (GButtonBar)
            GButtonBar->RecreateBuilders();
    }
    // Object can be of any class. The groups just compare its address with their builder classes,
    // so the cast-free call is enough.
    void ForgetObject(UObject* Object) override
    {
        if (GButtonBar)
            GButtonBar->ForgetClass(Object);
    }
} Listener;
