// The shape editor's window: mouse input, files and the making of brushes.

#include "KvShapeEditor.h"
#include <cmath>
#include "Frame/KvEditorFrame.h"
#include "Main/KvToolWindow.h"
#include "Frame/KvEditorFiles.h"
#include "Frame/KvFrameCommands.h"
#include "KvShapeDialogs.h"

constexpr INT ID_ToolBar = 29002;
constexpr INT ToolBarHeight = 31;

static void OpenShapeEditor()
{
    auto* Editor = new W2DShapeEditor(TEXT("2D Shape Editor"), GEditorFrame);
    G2DShapeEditor = Editor;
    Editor->OpenWindow();
}
static const FToolWindow Tool(TOOL_2DShapeEditor, OpenShapeEditor,
                              [] { delete std::exchange(G2DShapeEditor, nullptr); });

// ---- Window ------------------------------------------------------------------------------------------------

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

void W2DShapeEditor::OnSize(DWORD Flags, INT NewX, INT NewY)
{
    if (ToolBar.hWnd)
        ToolBar.MoveWindow(0, 0, GetClientRect().XL, ToolBarHeight);
    InvalidateWindow();
}

// ---- Mouse input -------------------------------------------------------------------------------------------

void W2DShapeEditor::OnLeftButtonDown(DWORD Flags, INT X, INT Y)
{
    guard(W2DShapeEditor::OnLeftButtonDown);
    bLeftButtonDown = 1;
    bDragging = 0;
    LastMouse = {X, Y};
    const FWindowPoint Centre = GetCentre();
    const auto Hit = [&](UBOOL IsTestOnly, UBOOL KeepsSelection)
    { return Drawing.ProcessHits(X - Centre.X, Y - Centre.Y, Zoom, IsTestOnly, KeepsSelection); };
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
    OpenContextMenu();
    unguard;
}

void W2DShapeEditor::OnMouseMove(DWORD Flags, INT X, INT Y)
{
    guard(W2DShapeEditor::OnMouseMove);
    constexpr INT MinDragDistance = 4;
    const INT MoveX = X - LastMouse.X, MoveY = Y - LastMouse.Y;
    const UBOOL IsPressed = bLeftButtonDown || bRightButtonDown;
    if (IsPressed && !bDragging && std::hypot(MoveX, MoveY) < MinDragDistance)
        return; // the mouse often moves a little during a click
    bDragging = IsPressed;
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
