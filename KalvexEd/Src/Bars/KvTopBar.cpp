#include "KvTopBar.h"
#include "Main/KvCommandIds.h"

struct FTopButton
{
    INT Command, Picture;
    const TCHAR* ToolTip;
};

// An empty row makes a gap between buttons.
static constexpr FTopButton GTB_Buttons[] = {
    {CMD_MapNew, 121, TEXT("New Map")},
    {CMD_MapOpen, 414, TEXT("Open Map")},
    {CMD_MapSave, 415, TEXT("Save Map")},
    {},
    {CMD_Undo, 430, TEXT("Undo")},
    {CMD_Redo, 431, TEXT("Redo")},
    {},
    {CMD_SearchActors, 416, TEXT("Search for Actors")},
    {},
    {CMD_ShowActorBrowser, 418, TEXT("Actor Class Browser")},
    {CMD_ShowGroupBrowser, 29757, TEXT("Group Browser")},
    {CMD_ShowMusicBrowser, 419, TEXT("Music Browser")},
    {CMD_ShowSoundBrowser, 420, TEXT("Sound Browser")},
    {CMD_ShowTextureBrowser, 417, TEXT("Texture Browser")},
    {CMD_ShowMeshBrowser, 421, TEXT("Mesh Browser")},
    {},
    {CMD_ShowShapeEditor, 432, TEXT("2D Shape Editor")},
    {CMD_ShowScripts, 422, TEXT("KalvexScript Editor")},
    {},
    {CMD_ShowActorProperties, 423, TEXT("Actor Properties")},
    {CMD_ShowSurfaceProperties, 424, TEXT("Surface Properties")},
    {},
    {CMD_BuildGeometry, 425, TEXT("Build Geometry")},
    {CMD_BuildLighting, 426, TEXT("Build Lighting")},
    {CMD_BuildPaths, 427, TEXT("Build Paths")},
    {CMD_BuildAll, 29764, TEXT("Build All (as per current build settings)")},
    {CMD_ShowBuildOptions, 428, TEXT("Build Options")},
    {},
    {CMD_PlayMap, 429, TEXT("Play Map!")},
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
