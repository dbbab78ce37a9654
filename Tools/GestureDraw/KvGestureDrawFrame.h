#pragma once

#include "KvGestureFrame.h"

// Draws a gesture as a chain of straight lines, with commands to clean it up, and saves it as a template.
class GestureDrawFrame : public GestureFrame
{
public:
    GestureDrawFrame();

private:
    // Functions that paint the drawing area, and handle the mouse in it
    void Paint(QPainter& Painter) override;
    void LeftButtonDown(QPoint Point) override;
    void MouseMove(QPoint Point) override;
    void LeftButtonUp(QPoint Point) override;
    void ContextMenu(QPoint ScreenPoint) override;

    // Menu commands that open and save the drawing's file
    void New();
    void Save();
    void SaveAs();
    void Open();

    // Menu commands that change the drawn gesture
    void Center();
    void Flip();
    void Reflect();
    void End();

    void AddMenus();
    bool AddLine(const GestureLine& Line);
    GesturePointList BuildPoints() const;
    void DrawingChanged();

    // The user draws a gesture as a chain of connected lines. The current line goes from LineStart to the
    // mouse, at LineEnd. Releasing the mouse button finishes this line, and the next one begins at its end.
    // The command "End" finishes the last line and the chain.
    QPoint LineStart, LineEnd;
    bool IsDrawing = false;

    std::vector<GestureLine> Lines;

    // Whether the drawing is reflected. Reflect then adds ReflectedCount lines, beginning at ReflectedStart.
    bool bReflect = false;
    std::size_t ReflectedStart = 0;
    std::size_t ReflectedCount = 0;

    // The path of the drawing's file; empty if it has none
    QString FilePath;

    QAction* NewCommand;
    QAction* SaveCommand;
    QAction* SaveAsCommand;
    QAction* ReflectCommand;
    QMenu* PopupMenu;
};
