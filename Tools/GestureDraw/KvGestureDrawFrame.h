#pragma once

#include "KvGestureFrame.h"

// Draws a gesture as a chain of straight lines, tidies it and saves it as a template.
class GestureDrawFrame : public GestureFrame
{
public:
    GestureDrawFrame();

private:
    // Mouse and paint
    void Paint(QPainter& Painter) override;
    void LeftButtonDown(QPoint Point) override;
    void MouseMove(QPoint Point) override;
    void LeftButtonUp(QPoint Point) override;
    void ContextMenu(QPoint ScreenPoint) override;

    // File commands
    void New();
    void Save();
    void SaveAs();
    void Open();

    // Gesture commands
    void Center();
    void Flip();
    void Reflect();
    void End();

    void AddMenus();
    bool AddLine(const GestureLine& Line);
    GesturePointList BuildPoints() const;
    void DrawingChanged();

    // The chain being drawn: its next line follows the mouse from LineStart to LineEnd until the chain ends,
    // whether or not a button is held.
    QPoint LineStart, LineEnd;
    bool bDrawing = false;

    std::vector<GestureLine> Lines;

    // The lines that Reflect added last: ReflectedCount of them, from ReflectedStart on.
    bool bReflect = false;
    std::size_t ReflectedStart = 0;
    std::size_t ReflectedCount = 0;

    // The file that the drawing came from or went to; empty while it has none
    QString FilePath;

    QAction* NewCommand;
    QAction* SaveCommand;
    QAction* SaveAsCommand;
    QAction* ReflectCommand;
    QMenu* PopupMenu;
};
