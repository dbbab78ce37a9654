#include "KvTopBar.h"

struct FTopButton
{
    INT Command, Picture;
    const TCHAR* ToolTip;
};

// An empty row makes a gap between buttons.
static constexpr FTopButton GTB_Buttons[] = {
    {40004, 121, TEXT("New Map")},
    {40005, 414, TEXT("Open Map")},
    {40007, 415, TEXT("Save Map")},
    {},
    {40019, 430, TEXT("Undo")},
    {40020, 431, TEXT("Redo")},
    {},
    {40280, 416, TEXT("Search for Actors")},
    {},
    {19004, 418, TEXT("Actor Class Browser")},
    {40327, 29757, TEXT("Group Browser")},
    {40262, 419, TEXT("Music Browser")},
    {19006, 420, TEXT("Sound Browser")},
    {19001, 417, TEXT("Texture Browser")},
    {40268, 421, TEXT("Mesh Browser")},
    {},
    {40068, 432, TEXT("2D Shape Editor")},
    {40253, 422, TEXT("KalvexScript Editor")},
    {},
    {40040, 423, TEXT("Actor Properties")},
    {40041, 424, TEXT("Surface Properties")},
    {},
    {40160, 425, TEXT("Build Geometry")},
    {40162, 426, TEXT("Build Lighting")},
    {40163, 427, TEXT("Build Paths")},
    {40038, 29764, TEXT("Build All (as per current build settings)")},
    {40239, 428, TEXT("Build Options")},
    {},
    {40015, 429, TEXT("Play Map!")},
};

void WTopBar::OnCreate()
{
    guard(WTopBar::OnCreate);
    constexpr INT Size = 24, Gap = 12;
    INT X = 2;
    for (const FTopButton& Row : GTB_Buttons)
    {
        if (!Row.Command)
        {
            X += Gap;
            continue;
        }
        WButton& Button = *Buttons.emplace_back(std::make_unique<WButton>(this, Row.Command));
        Button.OpenWindow(TEXT(""), CONTROL_Picture | CONTROL_NoFocus);
        Button.MoveWindow(X, 4, Size, Size);
        Button.SetBitmap(LoadPicture(Row.Picture));
        Button.SetToolTip(Row.ToolTip);
        X += Size;
    }
    unguard;
}

void WTopBar::OnCommand(INT Command)
{
    if (Command == WC_Click)
        PostCommand(GEditorFrameWindow, GetCommandValue());
}
