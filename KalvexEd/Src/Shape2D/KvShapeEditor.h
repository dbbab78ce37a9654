#pragma once
// The 2D shape editor: draws outlines on a grid and builds the builder brush from them.

#include "KvShape2D.h"
#include "Main/KvEditorGlobals.h"

class W2DShapeEditor : public WWindow
{
    KV_WINDOW_CLASS(W2DShapeEditor, "Window")
public:
    W2DShapeEditor(FName InPersistentName, WWindow* InOwnerWindow);
    void OpenWindow();

    FShapeDrawing Drawing;

    // ---- Event handlers -----------------------------------------------------------------------------------

    void OnCreate() override;
    void OnSize(DWORD Flags, INT NewX, INT NewY) override;
    void OnCommand(INT Command) override;
    void OnKeyDown(INT Key) override;
    void OnPaint() override;
    void OnMouseMove(DWORD Flags, INT X, INT Y) override;
    void OnLeftButtonDown(DWORD Flags, INT X, INT Y) override;
    void OnLeftButtonUp(DWORD Flags, INT X, INT Y) override;
    void OnRightButtonDown(DWORD Flags, INT X, INT Y) override;
    void OnRightButtonUp(DWORD Flags, INT X, INT Y) override;

    // ---- Menu commands ------------------------------------------------------------------------------------

    void New();
    void Open();
    void Save();
    void SaveAs();
    void OpenPicture();
    void UseCurrentTexture();
    void DeletePicture();

    void Magnify(FLOAT Factor);
    void SetOrigin(); // moves the shape's origin to the point where the context menu was opened
    void ResizeViewToTexture();
    void SaveView();

    void ProcessSheet();
    void ProcessExtrude();
    void ProcessExtrudeToPoint();
    void ProcessExtrudeToBevel();
    void ProcessRevolve();

private:
    void OpenContextMenu();
    void UpdateCaption();
    UBOOL WriteTo(const FString& File);
    void Process(const std::function<FString()>& MakeBrush);

    // Functions that draw the view. GetCentre returns the pixel of the world's origin: the window's middle,
    // moved by Pan.
    FWindowPoint GetCentre();
    FWindowPoint ToView(const FVector& Point);
    void DrawView(FPainter& Painter);
    void DrawGrid(FPainter& Painter);
    void DrawPicture(FPainter& Painter);
    void DrawSegments(FPainter& Painter);
    void DrawMarkers(FPainter& Painter);
    void DrawMarker(FPainter& Painter, const FVector& Point, DWORD Color, INT Width);

    WToolBar ToolBar;
    FString ShapeFilename; // file of the drawing; empty if it has no file yet
    CBitmap Picture;       // background picture, drawn behind the shapes
    FWindowPoint Pan{0, 0}, LastMouse{0, 0}, ContextMenuPos{0, 0};
    FLOAT Zoom = 1; // screen pixels for each world unit
    UBOOL bLeftButtonDown = 0, bRightButtonDown = 0;
    UBOOL bDragging = 0;   // whether the mouse has moved far enough since a button was pressed
    UBOOL bMouseMoved = 0; // whether the mouse has moved since the right (not the left) button was pressed
};
