// The menus, the tool bar and the commands of the 2D shape editor.

#include "Frame/KvEditorFrame.h"
#include "Frame/KvFrameCommands.h"
#include "KvKeys.h"
#include "KvShapeDialogs.h"
#include "KvShapeEditor.h"
#include "Main/KvCommandIds.h"
#include "Pictures/KvPictures.h"

constexpr INT IDMENU_Editor = 15150, IDMENU_Context = 15102;

// ---- Tables -------------------------------------------------------------------------------------------------

// Menu rows that the shape editor's main menu and its context menu have in common
#define KV_SHAPE_ROWS                                                                                        \
    {MENU_Popup, TEXT("&Grid")}, {CMD_ShapeGrid1, TEXT("1")}, {CMD_ShapeGrid2, TEXT("2")},                   \
        {CMD_ShapeGrid4, TEXT("4")}, {CMD_ShapeGrid8, TEXT("8")}, {CMD_ShapeGrid16, TEXT("16")},             \
        {CMD_ShapeGrid32, TEXT("32")}, {CMD_ShapeGrid64, TEXT("64")}, {MENU_End},                            \
        {MENU_Popup, TEXT("Se&gment")}, {CMD_ShapeLinear, TEXT("&Linear")},                                  \
        {CMD_ShapeBezier, TEXT("&Bezier")}, {MENU_Popup, TEXT("Detail Level")},                              \
        {CMD_ShapeDetail1, TEXT("1")}, {CMD_ShapeDetail2, TEXT("2")}, {CMD_ShapeDetail3, TEXT("3")},         \
        {CMD_ShapeDetail4, TEXT("4")}, {CMD_ShapeDetail5, TEXT("5")}, {CMD_ShapeDetail10, TEXT("10")},       \
        {CMD_ShapeDetail15, TEXT("15")}, {CMD_ShapeDetail20, TEXT("20")},                                    \
        {CMD_ShapeDetailCustom, TEXT("&Custom...")}, {MENU_End},                                             \
    {                                                                                                        \
        MENU_End                                                                                             \
    }

static constexpr FMenuRow EditorRows[] = {
    {MENU_Popup, TEXT("&File")},
    {CMD_ShapeNew, TEXT("&New")},
    {CMD_ShapeOpen, TEXT("&Open...")},
    {CMD_ShapeSave, TEXT("&Save")},
    {CMD_ShapeSaveAs, TEXT("Save &As...")},
    {MENU_Separator},
    {MENU_Popup, TEXT("&Image")},
    {CMD_ShapePictureOpen, TEXT("&Open From Disk...")},
    {CMD_ShapePictureFromTexture, TEXT("&Get From Current Texture")},
    {CMD_ShapePictureDelete, TEXT("&Delete")},
    {MENU_End},
    {MENU_Separator},
    {CMD_Exit, TEXT("E&xit")},
    {MENU_End},
    {MENU_Popup, TEXT("&Edit")},
    {CMD_ShapeInsert, TEXT("&Insert New Shape")},
    {CMD_ShapeSplitSide, TEXT("&Split Side\tCtrl+I")},
    {CMD_ShapeDelete, TEXT("&Delete\tDel")},
    {MENU_Separator},
    {CMD_ShapeScaleUp, TEXT("Scale &Up")},
    {CMD_ShapeScaleDown, TEXT("Scale &Down")},
    {CMD_ShapeRotate45, TEXT("Rotate &45")},
    {CMD_ShapeRotate90, TEXT("Rotate &90")},
    {CMD_ShapeFlipHorizontally, TEXT("Flip &Horizontally")},
    {CMD_ShapeFlipVertically, TEXT("Flip &Vertically")},
    {MENU_Separator},
    KV_SHAPE_ROWS,
    {MENU_End},
    {MENU_Popup, TEXT("&View")},
    {CMD_ShapeZoomIn, TEXT("Zoom &In")},
    {CMD_ShapeZoomOut, TEXT("Zoom &Out")},
    {CMD_ShapePicturePixels, TEXT("&Pixel (1:1) at (256x256)")},
    {CMD_ShapeSaveAsBitmap, TEXT("&Save as Bitmap")},
    {MENU_End},
    {MENU_Popup, TEXT("&Process")},
    {CMD_ShapeSheet, TEXT("&Sheet")},
    {CMD_ShapeRevolve, TEXT("&Revolve...")},
    {CMD_ShapeExtrude, TEXT("&Extrude...")},
    {CMD_ShapeExtrudeToPoint, TEXT("Extrude to &Point...")},
    {CMD_ShapeExtrudeToBevel, TEXT("Extrude to Bevel...")},
    {MENU_End},
};
static constexpr FMenuRow ContextRows[] = {
    {MENU_Popup, TEXT("")},
    {CMD_ShapeSetOrigin, TEXT("Set &Origin")},
    {MENU_Separator},
    {CMD_ShapeSplitSide, TEXT("&Split Side\tCtrl+I")},
    {CMD_ShapeDelete, TEXT("&Delete\tDel")},
    {MENU_Separator},
    KV_SHAPE_ROWS,
    {MENU_End},
};
static constexpr FMenuTemplate Menus[] = {{IDMENU_Editor, EditorRows}, {IDMENU_Context, ContextRows}};
static const FProgramTables Tables({.Menus = Menus});

static constexpr FToolButton Tools[] = {
    {0, CMD_ShapeNew, TEXT("New")},
    {1, CMD_ShapeOpen, TEXT("Open")},
    {2, CMD_ShapeSave, TEXT("Save")},
    {},
    {3, CMD_ShapeRotate90, TEXT("Rotate 90 Degrees")},
    {4, CMD_ShapeRotate45, TEXT("Rotate 45 Degrees")},
    {},
    {5, CMD_ShapeFlipVertically, TEXT("Flip Vertically")},
    {6, CMD_ShapeFlipHorizontally, TEXT("Flip Horizontally")},
    {},
    {7, CMD_ShapeScaleUp, TEXT("Scale Up")},
    {8, CMD_ShapeScaleDown, TEXT("Scale Down")},
    {},
    {9, CMD_ShapeZoomIn, TEXT("Zoom In")},
    {10, CMD_ShapeZoomOut, TEXT("Zoom Out")},
    {},
    {11, CMD_ShapeSplitSide, TEXT("Split Segment(s)")},
    {12, CMD_ShapeDelete, TEXT("Delete")},
    {},
    {13, CMD_ShapeLinear, TEXT("Linear Segment")},
    {14, CMD_ShapeBezier, TEXT("Bezier Segment")},
    {},
    {15, CMD_ShapeSheet, TEXT("Create a Sheet")},
    {16, CMD_ShapeRevolve, TEXT("Revolved Shape")},
    {17, CMD_ShapeExtrude, TEXT("Extruded Shape")},
    {18, CMD_ShapeExtrudeToPoint, TEXT("Extude to Point")},
    {19, CMD_ShapeExtrudeToBevel, TEXT("Extude to Bevel")},
};

static constexpr INT FirstGrid = CMD_ShapeGrid1, NumGrids = 7; // grid sizes 1, 2, 4 ... 64

static constexpr struct
{
    INT Id, Detail;
} Details[] = {{CMD_ShapeDetail1, 1},   {CMD_ShapeDetail2, 2},  {CMD_ShapeDetail3, 3},
               {CMD_ShapeDetail4, 4},   {CMD_ShapeDetail5, 5},  {CMD_ShapeDetail10, 10},
               {CMD_ShapeDetail15, 15}, {CMD_ShapeDetail20, 20}};

static constexpr struct
{
    INT Id;
    void (*Run)(W2DShapeEditor& Editor);
} Commands[] = {
    {CMD_ShapeNew, [](W2DShapeEditor& Editor) { Editor.New(); }},
    {CMD_ShapeOpen, [](W2DShapeEditor& Editor) { Editor.Open(); }},
    {CMD_ShapeSave, [](W2DShapeEditor& Editor) { Editor.Save(); }},
    {CMD_ShapeSaveAs, [](W2DShapeEditor& Editor) { Editor.SaveAs(); }},
    {CMD_ShapePictureOpen, [](W2DShapeEditor& Editor) { Editor.OpenPicture(); }},
    {CMD_ShapePictureFromTexture, [](W2DShapeEditor& Editor) { Editor.UseCurrentTexture(); }},
    {CMD_ShapePictureDelete, [](W2DShapeEditor& Editor) { Editor.DeletePicture(); }},
    {CMD_Exit, [](W2DShapeEditor& Editor) { Editor._CloseWindow(); }},
    {CMD_ShapeInsert, [](W2DShapeEditor& Editor) { Editor.Drawing.InsertNewShape(); }},
    {CMD_ShapeSplitSide, [](W2DShapeEditor& Editor) { Editor.Drawing.SplitSides(); }},
    {CMD_ShapeDelete, [](W2DShapeEditor& Editor) { Editor.Drawing.Delete(); }},
    {CMD_ShapeScaleUp, [](W2DShapeEditor& Editor) { Editor.Drawing.ScaleShapes(2); }},
    {CMD_ShapeScaleDown, [](W2DShapeEditor& Editor) { Editor.Drawing.ScaleShapes(0.5f); }},
    {CMD_ShapeRotate45, [](W2DShapeEditor& Editor) { Editor.Drawing.RotateShape(45); }},
    {CMD_ShapeRotate90, [](W2DShapeEditor& Editor) { Editor.Drawing.RotateShape(90); }},
    {CMD_ShapeFlipHorizontally, [](W2DShapeEditor& Editor) { Editor.Drawing.Flip(1); }},
    {CMD_ShapeFlipVertically, [](W2DShapeEditor& Editor) { Editor.Drawing.Flip(0); }},
    {CMD_ShapeLinear, [](W2DShapeEditor& Editor) { Editor.Drawing.ChangeSegmentTypes(SEGTYPE_Linear); }},
    {CMD_ShapeBezier, [](W2DShapeEditor& Editor) { Editor.Drawing.ChangeSegmentTypes(SEGTYPE_Bezier); }},
    {CMD_ShapeDetailCustom,
     [](W2DShapeEditor& Editor)
     {
         if (WDlgCustomDetail Dialog(&Editor); Dialog.DoModal())
         {
             Editor.Drawing.SetSegmentDetail(Dialog.DetailValue);
             Editor.InvalidateWindow(); // the dialog has shown the old curve
         }
     }},
    {CMD_ShapeZoomIn, [](W2DShapeEditor& Editor) { Editor.Magnify(2); }},
    {CMD_ShapeZoomOut, [](W2DShapeEditor& Editor) { Editor.Magnify(0.5f); }},
    {CMD_ShapePicturePixels, [](W2DShapeEditor& Editor) { Editor.ResizeViewToTexture(); }},
    {CMD_ShapeSaveAsBitmap, [](W2DShapeEditor& Editor) { Editor.SaveView(); }},
    {CMD_ShapeSheet, [](W2DShapeEditor& Editor) { Editor.ProcessSheet(); }},
    {CMD_ShapeExtrude, [](W2DShapeEditor& Editor) { Editor.ProcessExtrude(); }},
    {CMD_ShapeExtrudeToPoint, [](W2DShapeEditor& Editor) { Editor.ProcessExtrudeToPoint(); }},
    {CMD_ShapeExtrudeToBevel, [](W2DShapeEditor& Editor) { Editor.ProcessExtrudeToBevel(); }},
    {CMD_ShapeRevolve, [](W2DShapeEditor& Editor) { Editor.ProcessRevolve(); }},
    {CMD_ShapeSetOrigin, [](W2DShapeEditor& Editor) { Editor.SetOrigin(); }},
};

// ---- Events ------------------------------------------------------------------------------------------------

void W2DShapeEditor::OnCreate()
{
    guard(W2DShapeEditor::OnCreate);
    SetMenu(std::make_unique<FMenu>(IDMENU_Editor));
    LoadPlacement(GetEditorIni());
    SetPointer(POINTER_Cross);
    ToolBar.OpenWindow();
    ToolBar.SetButtons(Tools, LoadPicture(PICTURE_ShapeTools), 18);
    ToolBar.SetPointer(POINTER_Arrow);
    unguard;
}

void W2DShapeEditor::OnCommand(INT Command)
{
    guard(W2DShapeEditor::OnCommand);
    bLeftButtonDown = 0; // ends dragging: the command may delete the dragged point
    if (Command >= FirstGrid && Command < FirstGrid + NumGrids)
        FShapeDrawing::GridSize = 1 << (Command - FirstGrid);
    for (const auto& Detail : Details)
        if (Detail.Id == Command)
            Drawing.SetSegmentDetail(Detail.Detail);
    InvalidateWindow();
    for (const auto& Row : Commands)
        if (Row.Id == Command)
            return Row.Run(*this); // don't use this window afterwards: the command may close it
    unguardf((TEXT("(%i)"), Command));
}

void W2DShapeEditor::OnKeyDown(INT Key)
{
    guard(W2DShapeEditor::OnKeyDown);
    if (Key == 'I' && (GetKeyFlags() & MOUSE_Ctrl))
        OnCommand(CMD_ShapeSplitSide);
    else if (Key == WK_Delete)
        OnCommand(CMD_ShapeDelete);
    else if (IsKeyForMainWindow(Key))
        CallDefaultProc();
    unguard;
}

void W2DShapeEditor::OpenContextMenu()
{
    auto Menu = std::make_unique<FMenu>(IDMENU_Context);
    for (INT i = 0; i < NumGrids; i++)
        Menu->Check(FirstGrid + i, FShapeDrawing::GridSize == 1 << i);
    FMenu::OpenContextMenu(std::move(Menu), *this);
}
