// The shape editor's window: commands and mouse input.

#include "KvShapeEditor.h"
#include <cmath>
#include "Frame/KvEditorFrame.h"
#include "Main/KvToolWindow.h"
#include "Frame/KvEditorFiles.h"
#include "Frame/KvFrameCommands.h"
#include "KvKeys.h"
#include "KvShapeDialogs.h"
#include "Main/KvCommandIds.h"
#include "Pictures/KvPictures.h"

constexpr INT ID_ToolBar = 29002, IDMENU_Editor = 15150, IDMENU_Context = 15102;
constexpr INT ToolBarHeight = 31;

// ---- Menu, tool bar and command tables ---------------------------------------------------------------------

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

static void OpenShapeEditor()
{
    auto* Editor = new W2DShapeEditor(TEXT("2D Shape Editor"), GEditorFrame);
    G2DShapeEditor = Editor;
    Editor->OpenWindow();
}
static const FToolWindow Tool(TOOL_2DShapeEditor, OpenShapeEditor,
                              [] { delete std::exchange(G2DShapeEditor, nullptr); });

// ---- Window events and commands ----------------------------------------------------------------------------

W2DShapeEditor::W2DShapeEditor(FName InPersistentName, WWindow* InOwnerWindow)
    : WWindow(InPersistentName, InOwnerWindow)
    , ToolBar(this, ID_ToolBar)
{
}

void W2DShapeEditor::OpenWindow()
{
    guard(W2DShapeEditor::OpenWindow);
    PerformCreateWindowEx(TEXT(""), WS_Menu | WS_Opaque | WS_Visible, 0, 0, 320, 200,
                          OwnerWindow ? OwnerWindow->hWnd : 0);
    UpdateCaption();
    unguard;
}

void W2DShapeEditor::UpdateCaption()
{
    SetText(*FString::Printf(TEXT("2D Shape Editor - [%s]"), *appToDisplayPath(ShapeFilename)));
}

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

void W2DShapeEditor::OnSize(DWORD Flags, INT NewX, INT NewY)
{
    if (ToolBar.hWnd)
        ToolBar.MoveWindow(0, 0, GetClientRect().XL, ToolBarHeight);
    InvalidateWindow();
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

// ---- Mouse input -------------------------------------------------------------------------------------------

void W2DShapeEditor::OnLeftButtonDown(DWORD Flags, INT X, INT Y)
{
    guard(W2DShapeEditor::OnLeftButtonDown);
    bLeftButtonDown = 1;
    bDragging = 0;
    LastMouse = {X, Y};
    const FWindowPoint Centre = GetCentre();
    const auto Hit = [&](UBOOL bTestOnly, UBOOL bKeepSelection)
    { return Drawing.ProcessHits(X - Centre.X, Y - Centre.Y, Zoom, bTestOnly, bKeepSelection); };
    if (Flags & MOUSE_Ctrl)
        Hit(0, 1);
    else if (Hit(1, 1))
        Hit(0, 0);
    else
        Drawing.DeselectAllVerts();
    Drawing.BeginDrag();
    InvalidateWindow();
    unguard;
}

void W2DShapeEditor::OnLeftButtonUp(DWORD Flags, INT X, INT Y)
{
    guard(W2DShapeEditor::OnLeftButtonUp);
    bLeftButtonDown = 0;
    if (!bMouseMoved && !(Flags & MOUSE_Ctrl))
        Drawing.DeselectAllVerts();
    Drawing.ComputeHandlePositions(0);
    InvalidateWindow();
    unguard;
}

void W2DShapeEditor::OnRightButtonDown(DWORD Flags, INT X, INT Y)
{
    bRightButtonDown = 1;
    LastMouse = {X, Y};
    bDragging = bMouseMoved = 0;
}

void W2DShapeEditor::OnRightButtonUp(DWORD Flags, INT X, INT Y)
{
    guard(W2DShapeEditor::OnRightButtonUp);
    bRightButtonDown = 0;
    if (bMouseMoved)
        return;
    ContextMenuPos = {X, Y};
    auto Menu = std::make_unique<FMenu>(IDMENU_Context);
    for (INT i = 0; i < NumGrids; i++)
        Menu->Check(FirstGrid + i, FShapeDrawing::GridSize == 1 << i);
    FMenu::OpenContextMenu(std::move(Menu), *this);
    unguard;
}

void W2DShapeEditor::OnMouseMove(DWORD Flags, INT X, INT Y)
{
    guard(W2DShapeEditor::OnMouseMove);
    constexpr INT MinDragDistance = 4;
    const INT MoveX = X - LastMouse.X, MoveY = Y - LastMouse.Y;
    const UBOOL bPressed = bLeftButtonDown || bRightButtonDown;
    if (bPressed && !bDragging && std::hypot(MoveX, MoveY) < MinDragDistance)
        return; // the mouse often moves a little during a click
    bDragging = bPressed;
    bMouseMoved = 1;
    LastMouse = {X, Y};
    if (bRightButtonDown)
    {
        Pan.X += MoveX;
        Pan.Y += MoveY;
    }
    else if (bLeftButtonDown)
    {
        const FLOAT Factor = Zoom > 2 ? 0.5f : Zoom < 0.5f ? 4.f : 1.f;
        Drawing.DragSelected(MoveX * Factor, -MoveY * Factor);
    }
    else
        return;
    InvalidateWindow();
    unguard;
}

// ---- Shape files -------------------------------------------------------------------------------------------

static constexpr FFileKind ShapeKinds[] = {{TEXT("2D Shapes"), TEXT("*.2ds")}, AllFiles};

void W2DShapeEditor::New()
{
    ShapeFilename.Empty();
    UpdateCaption();
    Pan = {0, 0};
    Drawing.New();
}

void W2DShapeEditor::Open()
{
    guard(W2DShapeEditor::Open);
    const FString File = AskForFile(this, {.Title = TEXT("Open 2D Shape"),
                                           .Kinds = ShapeKinds,
                                           .Extension = TEXT("2ds"),
                                           .Folder = GLastDirs[DIR_Shapes]});
    if (!File)
        return;
    if (const TCHAR* Error = Drawing.ReadShapeFile(*File))
        return ShowError(*FString::Printf(TEXT("%s: %s"), *appToDisplayPath(File), Error));
    Pan = {0, 0};
    ShapeFilename = File;
    RememberFolder(DIR_Shapes, File);
    UpdateCaption();
    InvalidateWindow();
    unguard;
}

UBOOL W2DShapeEditor::WriteTo(const FString& File)
{
    const TCHAR* Error = Drawing.WriteShapeFile(*File);
    if (Error)
        ShowError(*FString::Printf(TEXT("%s: %s"), *appToDisplayPath(File), Error));
    return !Error;
}

void W2DShapeEditor::Save()
{
    if (ShapeFilename.Len())
        WriteTo(ShapeFilename);
    else
        SaveAs();
}

void W2DShapeEditor::SaveAs()
{
    guard(W2DShapeEditor::SaveAs);
    const FString File = AskForNewFile(this, {.Title = TEXT("Save 2D Shape"),
                                              .Kinds = ShapeKinds,
                                              .Extension = TEXT("2ds"),
                                              .Folder = GLastDirs[DIR_Shapes],
                                              .Name = ShapeFilename});
    if (!File || !WriteTo(File))
        return;
    ShapeFilename = File;
    RememberFolder(DIR_Shapes, File);
    UpdateCaption();
    unguard;
}

// ---- Background picture ------------------------------------------------------------------------------------

void W2DShapeEditor::OpenPicture()
{
    guard(W2DShapeEditor::OpenPicture);
    static constexpr FFileKind Kinds[] = {{TEXT("Bitmaps"), TEXT("*.bmp")}, AllFiles};
    static FString Folder = TEXT("..\\Textures");
    const FString File = AskForFile(
        this, {.Title = TEXT("Open Image"), .Kinds = Kinds, .Extension = TEXT("bmp"), .Folder = Folder});
    if (!File)
        return;
    Folder = File.Left(File.InStr(TEXT("\\"), 1));
    if (!Picture.LoadFile(*File))
        ShowError(TEXT("Error loading bitmap."));
    InvalidateWindow();
    unguard;
}

void W2DShapeEditor::UseCurrentTexture()
{
    guard(W2DShapeEditor::UseCurrentTexture);
    UTexture* Texture = GEditor ? GEditor->CurrentTexture : nullptr;
    if (!Texture)
        return ShowError(TEXT("Select a texture in the browser first."));
    FTextureInfo Info;
    Texture->Lock(Info, appSeconds(), 0, nullptr);
    std::vector<DWORD> Pixels;
    if (Info.NumMips && Info.Palette && Info.Mips[0]->DataPtr)
        for (INT i = 0; i < Info.Mips[0]->USize * Info.Mips[0]->VSize; i++)
        {
            const FColor& Color = Info.Palette[Info.Mips[0]->DataPtr[i]];
            Pixels.push_back(Color.B | Color.G << 8 | Color.R << 16 | 0xFF000000);
        }
    if (Pixels.empty())
        ShowError(TEXT("This texture has no picture that can be shown here."));
    else
        Picture.Create(Info.Mips[0]->USize, Info.Mips[0]->VSize, Pixels.data());
    Texture->Unlock(Info);
    InvalidateWindow();
    unguard;
}

void W2DShapeEditor::DeletePicture()
{
    Picture.Destroy();
}

// ---- View commands -----------------------------------------------------------------------------------------

void W2DShapeEditor::Magnify(FLOAT Factor)
{
    Zoom = Clamp(Zoom * Factor, 0.125f, 8.f);
}

// Moves the shape's origin to the clicked point, snapped to the grid towards zero.
void W2DShapeEditor::SetOrigin()
{
    const FWindowPoint Centre = GetCentre();
    const auto Snap = [](INT Position) { return FLOAT(Position - Position % FShapeDrawing::GridSize); };
    Drawing.Origin = FVector(Snap(INT((ContextMenuPos.X - Centre.X) / Zoom)),
                             -Snap(INT((ContextMenuPos.Y - Centre.Y) / Zoom)), Drawing.Origin.Z);
    InvalidateWindow();
}

// Resizes the window so that the area below the tool bar has the size of a texture, 256 x 256 pixels.
// SaveView can then save it as a picture.
void W2DShapeEditor::ResizeViewToTexture()
{
    guard(W2DShapeEditor::ResizeViewToTexture);
    constexpr INT Size = 256;
    Zoom = 1;
    Pan = {0, (ToolBarHeight + 1) / 2};
    const FWindowRect Outside = GetWindowRect(), Inside = GetClientRect();
    MoveWindow(Outside.X, Outside.Y, Outside.XL - Inside.XL + Size,
               Outside.YL - Inside.YL + Size + ToolBarHeight);
    unguard;
}

void W2DShapeEditor::SaveView()
{
    guard(W2DShapeEditor::SaveView);
    const FWindowRect Rect = GetClientRect();
    CBitmap All, View;
    if (!All.Create(Rect.XL, Rect.YL) || !View.Create(Rect.XL, Rect.YL - ToolBarHeight))
        return;
    {
        FPainter Painter(All);
        DrawView(Painter);
    }
    {
        FPainter Painter(View);
        Painter.DrawBitmapPart(0, 0, All, {0, ToolBarHeight, Rect.XL, Rect.YL - ToolBarHeight});
    }
    static constexpr FFileKind Kinds[] = {{TEXT(".bmp files"), TEXT("*.bmp")}};
    const FString File = AskForNewFile(this, {.Title = TEXT("Save Bitmap"),
                                              .Kinds = Kinds,
                                              .Extension = TEXT("bmp"),
                                              .Name = TEXT("viewport.bmp")});
    if (File.Len() && !View.SaveFile(*File))
        ShowError(*FString::Printf(TEXT("%s can't be written"), *appToDisplayPath(File)));
    unguard;
}

// ---- Creating brushes --------------------------------------------------------------------------------------

void W2DShapeEditor::Process(const std::function<FString()>& MakeBrush)
{
    guard(W2DShapeEditor::Process);
    Drawing.ComputeHandlePositions(1);
    InvalidateWindow();
    FString Brush;
    try
    {
        Brush = MakeBrush();
    }
    catch (const TCHAR* Error)
    {
        return ShowError(*FString(Error));
    }
    SendToEditor(*Brush);
    unguard;
}

void W2DShapeEditor::ProcessSheet()
{
    Process([&] { return Drawing.MakeSheet(); });
}

void W2DShapeEditor::ProcessExtrude()
{
    if (WDlgExtrude Dialog(this); Dialog.DoModal())
        Process([&] { return Drawing.MakeExtrusion(Dialog.Depth); });
}

void W2DShapeEditor::ProcessExtrudeToPoint()
{
    if (WDlgExtrudeToPoint Dialog(this); Dialog.DoModal())
        Process([&] { return Drawing.MakePyramid(Dialog.Depth); });
}

void W2DShapeEditor::ProcessExtrudeToBevel()
{
    if (WDlgExtrudeToBevel Dialog(this); Dialog.DoModal())
        Process([&] { return Drawing.MakeBevel(Dialog.Depth, Dialog.CapHeight); });
}

void W2DShapeEditor::ProcessRevolve()
{
    WDlgRevolve Dialog(this);
    if (!Dialog.DoModal())
        return;
    if (!Drawing.IsBesideOrigin())
        return ShowError(TEXT("Origin must be completely to the left or right side of the shape."));
    Process([&] { return Drawing.MakeRevolution(Dialog.SidesPer360, Dialog.SidesUse); });
}
