/*
 * Builds a row of picture buttons from a constant table and turns a click on one of them into a
 * command for the main window. Each button gets its row's Command as its control number, so
 * OnCommand needs no lookup: it posts the number that came with the click. A new button therefore
 * takes only a new row in the table, placed where it should appear.
 */
#include "KvTopBar.h"
#include "Main/KvCommandIds.h"
#include "Pictures/KvPictures.h"

struct FTopButton
{
    INT Command, Picture;
    const TCHAR* ToolTip;
};

// The buttons of the tool bar below the menu, from left to right. An empty row in this table makes a gap
// between two buttons.
static constexpr FTopButton GTB_Buttons[] = {
    {CMD_MapNew, PICTURE_MapNew, TEXT("New Map")},
    {CMD_MapOpen, PICTURE_MapOpen, TEXT("Open Map")},
    {CMD_MapSave, PICTURE_MapSave, TEXT("Save Map")},
    {},
    {CMD_Undo, PICTURE_Undo, TEXT("Undo")},
    {CMD_Redo, PICTURE_Redo, TEXT("Redo")},
    {},
    {CMD_SearchActors, PICTURE_SearchActors, TEXT("Search for Actors")},
    {},
    {CMD_ShowActorBrowser, PICTURE_ActorBrowser, TEXT("Actor Class Browser")},
    {CMD_ShowGroupBrowser, PICTURE_GroupBrowser, TEXT("Group Browser")},
    {CMD_ShowMusicBrowser, PICTURE_MusicBrowser, TEXT("Music Browser")},
    {CMD_ShowSoundBrowser, PICTURE_SoundBrowser, TEXT("Sound Browser")},
    {CMD_ShowTextureBrowser, PICTURE_TextureBrowser, TEXT("Texture Browser")},
    {CMD_ShowMeshBrowser, PICTURE_MeshBrowser, TEXT("Mesh Browser")},
    {},
    {CMD_ShowShapeEditor, PICTURE_ShapeEditor, TEXT("2D Shape Editor")},
    {CMD_ShowScripts, PICTURE_Scripts, TEXT("KalvexScript Editor")},
    {},
    {CMD_ShowActorProperties, PICTURE_ActorProperties, TEXT("Actor Properties")},
    {CMD_ShowSurfaceProperties, PICTURE_SurfaceProperties, TEXT("Surface Properties")},
    {},
    {CMD_BuildGeometry, PICTURE_BuildGeometry, TEXT("Build Geometry")},
    {CMD_BuildLighting, PICTURE_BuildLighting, TEXT("Build Lighting")},
    {CMD_BuildPaths, PICTURE_BuildPaths, TEXT("Build Paths")},
    {CMD_BuildAll, PICTURE_BuildAll, TEXT("Build All (as per current build settings)")},
    {CMD_ShowBuildOptions, PICTURE_BuildOptions, TEXT("Build Options")},
    {},
    {CMD_PlayMap, PICTURE_PlayMap, TEXT("Play Map!")},
};

void WTopBar::OnCreate()
{
    guard(WTopBar::OnCreate);
    constexpr INT Size = 24, Gap = 12;
    INT X = 2;
    for (const FTopButton& Row : GTB_Buttons)
    {
        // A gap is told by its command number 0, so a row for a real button can't use that number.
        if (!Row.Command)
        {
            // The first three buttons stand at X = 2, 26 and 50, which leaves X at 74. The gap
            // moves it to 86, where the fourth button begins.
            X += Gap;
            continue;
        }
        // The vector owns the buttons through pointers, so this reference stays valid even if a
        // later row makes the vector grow.
        WButton& Button = *Buttons.emplace_back(std::make_unique<WButton>(this, Row.Command));
        Button.OpenWindow(TEXT(""), CONTROL_Picture | CONTROL_NoTabStop);
        Button.MoveWindow(X, 4, Size, Size);
        Button.SetBitmap(LoadPicture(Row.Picture));
        Button.SetToolTip(Row.ToolTip);
        X += Size;
    }
    unguard;
}

void WTopBar::OnCommand(INT Command)
{
    // Other notifications from the buttons are dropped; without this test they would run the
    // command too.
    if (Command == WC_Click)
        PostCommand(GEditorFrameWindow, GetCommandValue());
}
