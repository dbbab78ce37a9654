// The shape editor's window: commands and mouse input.

#include "KvShapeEditor.h"
#include "Frame/KvEditorFrame.h"
#include "Main/KvToolWindow.h"
#include "Frame/KvEditorFiles.h"
#include "Frame/KvFrameCommands.h"
#include "KvKeys.h"
#include "KvShapeDialogs.h"

constexpr INT ID_ToolBar = 29002, IDMENU_Editor = 15150, IDMENU_Context = 15102, PICTURE_ToolBar = 450;
constexpr INT ToolBarHeight = 31;

// ---- Tables ------------------------------------------------------------------------------------------------

// Rows that the menu and the context menu share
#define KV_SHAPE_ROWS                                                                                        \
    {MENU_Popup, TEXT("&Grid")}, {40213, TEXT("1")}, {40214, TEXT("2")}, {40215, TEXT("4")},                 \
        {40216, TEXT("8")}, {40217, TEXT("16")}, {40218, TEXT("32")}, {40219, TEXT("64")}, {MENU_End},       \
        {MENU_Popup, TEXT("Se&gment")}, {40341, TEXT("&Linear")}, {40342, TEXT("&Bezier")},                  \
        {MENU_Popup, TEXT("Detail Level")}, {40343, TEXT("1")}, {40344, TEXT("2")}, {40345, TEXT("3")},      \
        {40346, TEXT("4")}, {40347, TEXT("5")}, {40348, TEXT("10")}, {40351, TEXT("15")},                    \
        {40349, TEXT("20")}, {40350, TEXT("&Custom...")}, {MENU_End},                                        \
    {                                                                                                        \
        MENU_End                                                                                             \
    }

static constexpr FMenuRow EditorRows[] = {
    {MENU_Popup, TEXT("&File")},
    {40206, TEXT("&New")},
    {40202, TEXT("&Open...")},
    {40203, TEXT("&Save")},
    {40204, TEXT("Save &As...")},
    {MENU_Line},
    {MENU_Popup, TEXT("&Image")},
    {16000, TEXT("&Open From Disk...")},
    {40373, TEXT("&Get From Current Texture")},
    {40220, TEXT("&Delete")},
    {MENU_End},
    {MENU_Line},
    {40300, TEXT("E&xit")},
    {MENU_End},
    {MENU_Popup, TEXT("&Edit")},
    {40267, TEXT("&Insert New Shape")},
    {40207, TEXT("&Split Side\tCtrl+I")},
    {40208, TEXT("&Delete\tDel")},
    {MENU_Line},
    {40360, TEXT("Scale &Up")},
    {40363, TEXT("Scale &Down")},
    {40272, TEXT("Rotate &45")},
    {40271, TEXT("Rotate &90")},
    {40274, TEXT("Flip &Horizontally")},
    {40275, TEXT("Flip &Vertically")},
    {MENU_Line},
    KV_SHAPE_ROWS,
    {MENU_End},
    {MENU_Popup, TEXT("&View")},
    {40371, TEXT("Zoom &In")},
    {40372, TEXT("Zoom &Out")},
    {40376, TEXT("&Pixel (1:1) at (256x256)")},
    {40378, TEXT("&Save as Bitmap")},
    {MENU_End},
    {MENU_Popup, TEXT("&Process")},
    {40209, TEXT("&Sheet")},
    {40211, TEXT("&Revolve...")},
    {40210, TEXT("&Extrude...")},
    {40325, TEXT("Extrude to &Point...")},
    {40326, TEXT("Extrude to Bevel...")},
    {MENU_End},
};
constexpr INT IDMN_SetOrigin = 65535;
static constexpr FMenuRow ContextRows[] = {
    {MENU_Popup, TEXT("")},
    {IDMN_SetOrigin, TEXT("Set &Origin")},
    {MENU_Line},
    {40207, TEXT("&Split Side\tCtrl+I")},
    {40208, TEXT("&Delete\tDel")},
    {MENU_Line},
    KV_SHAPE_ROWS,
    {MENU_End},
};
static constexpr FMenuTemplate Menus[] = {{IDMENU_Editor, EditorRows}, {IDMENU_Context, ContextRows}};
static const FProgramTables Tables({.Menus = Menus});

static constexpr FToolButton Tools[] = {
    {0, 40206, TEXT("New")},
    {1, 40202, TEXT("Open")},
    {2, 40203, TEXT("Save")},
    {},
    {3, 40271, TEXT("Rotate 90 Degrees")},
    {4, 40272, TEXT("Rotate 45 Degrees")},
    {},
    {5, 40275, TEXT("Flip Vertically")},
    {6, 40274, TEXT("Flip Horizontally")},
    {},
    {7, 40360, TEXT("Scale Up")},
    {8, 40363, TEXT("Scale Down")},
    {},
    {9, 40371, TEXT("Zoom In")},
    {10, 40372, TEXT("Zoom Out")},
    {},
    {11, 40207, TEXT("Split Segment(s)")},
    {12, 40208, TEXT("Delete")},
    {},
    {13, 40341, TEXT("Linear Segment")},
    {14, 40342, TEXT("Bezier Segment")},
    {},
    {15, 40209, TEXT("Create a Sheet")},
    {16, 40211, TEXT("Revolved Shape")},
    {17, 40210, TEXT("Extruded Shape")},
    {18, 40325, TEXT("Extude to Point")},
    {19, 40326, TEXT("Extude to Bevel")},
};

static constexpr INT FirstGrid = 40213, NumGrids = 7; // grid sizes 1, 2, 4 ... 64

static constexpr struct
{
    INT Id, Detail;
} Details[] = {{40343, 1}, {40344, 2},  {40345, 3},  {40346, 4},
               {40347, 5}, {40348, 10}, {40351, 15}, {40349, 20}};

static constexpr struct
{
    INT Id;
    void (*Run)(W2DShapeEditor& Editor);
} Commands[] = {
    {40206, [](W2DShapeEditor& Editor) { Editor.New(); }},
    {40202, [](W2DShapeEditor& Editor) { Editor.Open(); }},
    {40203, [](W2DShapeEditor& Editor) { Editor.Save(); }},
    {40204, [](W2DShapeEditor& Editor) { Editor.SaveAs(); }},
    {16000, [](W2DShapeEditor& Editor) { Editor.OpenPicture(); }},
    {40373, [](W2DShapeEditor& Editor) { Editor.TakeCurrentTexture(); }},
    {40220, [](W2DShapeEditor& Editor) { Editor.DeletePicture(); }},
    {40300, [](W2DShapeEditor& Editor) { Editor._CloseWindow(); }},
    {40267, [](W2DShapeEditor& Editor) { Editor.Drawing.InsertNewShape(); }},
    {40207, [](W2DShapeEditor& Editor) { Editor.Drawing.SplitSides(); }},
    {40208, [](W2DShapeEditor& Editor) { Editor.Drawing.Delete(); }},
    {40360, [](W2DShapeEditor& Editor) { Editor.Drawing.ScaleShapes(2); }},
    {40363, [](W2DShapeEditor& Editor) { Editor.Drawing.ScaleShapes(0.5f); }},
    {40272, [](W2DShapeEditor& Editor) { Editor.Drawing.RotateShape(45); }},
    {40271, [](W2DShapeEditor& Editor) { Editor.Drawing.RotateShape(90); }},
    {40274, [](W2DShapeEditor& Editor) { Editor.Drawing.Flip(1); }},
    {40275, [](W2DShapeEditor& Editor) { Editor.Drawing.Flip(0); }},
    {40341, [](W2DShapeEditor& Editor) { Editor.Drawing.ChangeSegmentTypes(SEGTYPE_Linear); }},
    {40342, [](W2DShapeEditor& Editor) { Editor.Drawing.ChangeSegmentTypes(SEGTYPE_Bezier); }},
    {40350,
     [](W2DShapeEditor& Editor)
     {
         if (WDlgCustomDetail Dialog(&Editor); Dialog.DoModal())
             Editor.Drawing.SetSegmentDetail(Dialog.DetailValue);
     }},
    {40371, [](W2DShapeEditor& Editor) { Editor.Magnify(2); }},
    {40372, [](W2DShapeEditor& Editor) { Editor.Magnify(0.5f); }},
    {40376, [](W2DShapeEditor& Editor) { Editor.ShowPixels(); }},
    {40378, [](W2DShapeEditor& Editor) { Editor.SaveView(); }},
    {40209, [](W2DShapeEditor& Editor) { Editor.ProcessSheet(); }},
    {40210, [](W2DShapeEditor& Editor) { Editor.ProcessExtrude(); }},
    {40325, [](W2DShapeEditor& Editor) { Editor.ProcessExtrudeToPoint(); }},
    {40326, [](W2DShapeEditor& Editor) { Editor.ProcessExtrudeToBevel(); }},
    {40211, [](W2DShapeEditor& Editor) { Editor.ProcessRevolve(); }},
    {IDMN_SetOrigin, [](W2DShapeEditor& Editor) { Editor.SetOrigin(); }},
};

static void OpenShapeEditor()
{
    auto* Editor = new W2DShapeEditor(TEXT("2D Shape Editor"), GEditorFrame);
    G2DShapeEditor = Editor;
    Editor->OpenWindow();
}
static const FToolWindow Tool(TOOL_2DShapeEditor, OpenShapeEditor,
                              [] { delete std::exchange(G2DShapeEditor, nullptr); });

// ---- The window --------------------------------------------------------------------------------------------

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
    SetText(*FString::Printf(TEXT("2D Shape Editor - [%s]"), *ToReadableFile(ShapeFilename)));
}

void W2DShapeEditor::OnCreate()
{
    guard(W2DShapeEditor::OnCreate);
    SetMenu(std::make_unique<FMenu>(IDMENU_Editor));
    LoadPlace(GetEditorIni()); // by default beside the main window's menu
    SetPointer(POINTER_Cross);
    ToolBar.OpenWindow();
    ToolBar.SetButtons(Tools, LoadPicture(PICTURE_ToolBar), 18);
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
            return Row.Run(*this); // the command may close this window
    unguardf((TEXT("(%i)"), Command));
}

void W2DShapeEditor::OnKeyDown(INT Key)
{
    guard(W2DShapeEditor::OnKeyDown);
    if (Key == 'I' && (GetKeyFlags() & MOUSE_Ctrl))
        OnCommand(40207);
    else if (Key == WK_Delete)
        OnCommand(40208);
    else if (IsKeyForMainWindow(Key))
        CallDefaultProc();
    unguard;
}

// ---- The mouse ---------------------------------------------------------------------------------------------

void W2DShapeEditor::OnLeftButtonDown(DWORD Flags, INT X, INT Y)
{
    guard(W2DShapeEditor::OnLeftButtonDown);
    bLeftButtonDown = 1;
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
    bMouseMoved = 0;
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
    FMenu::Track(std::move(Menu), *this);
    unguard;
}

void W2DShapeEditor::OnMouseMove(DWORD Flags, INT X, INT Y)
{
    guard(W2DShapeEditor::OnMouseMove);
    bMouseMoved = 1;
    const INT MoveX = X - LastMouse.X, MoveY = Y - LastMouse.Y;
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

// ---- Files -------------------------------------------------------------------------------------------------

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
        return ShowError(*FString::Printf(TEXT("%s: %s"), *ToReadableFile(File), Error));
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
        ShowError(*FString::Printf(TEXT("%s: %s"), *ToReadableFile(File), Error));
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

// ---- The picture below -------------------------------------------------------------------------------------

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

void W2DShapeEditor::TakeCurrentTexture()
{
    guard(W2DShapeEditor::TakeCurrentTexture);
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

// ---- The view ----------------------------------------------------------------------------------------------

void W2DShapeEditor::Magnify(FLOAT Factor)
{
    Zoom = Clamp(Zoom * Factor, 0.125f, 8.f);
}

// Moves the origin to the clicked point, snapped to the grid towards zero.
void W2DShapeEditor::SetOrigin()
{
    const FWindowPoint Centre = GetCentre();
    const auto Snap = [](INT Place) { return FLOAT(Place - Place % FShapeDrawing::GridSize); };
    Drawing.Origin = FVector(Snap(INT((ContextMenuPos.X - Centre.X) / Zoom)),
                             -Snap(INT((ContextMenuPos.Y - Centre.Y) / Zoom)), Drawing.Origin.Z);
    InvalidateWindow();
}

// Resizes the window so that the area below the tool bar has the size of a texture, 256 x 256 pixels.
// SaveView can then save it as a picture.
void W2DShapeEditor::ShowPixels()
{
    guard(W2DShapeEditor::ShowPixels);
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
        ShowError(*FString::Printf(TEXT("%s can't be written"), *ToReadableFile(File)));
    unguard;
}

// ---- Brushes -----------------------------------------------------------------------------------------------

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
    catch (const TCHAR* Refusal)
    {
        return ShowError(*FString(Refusal));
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
