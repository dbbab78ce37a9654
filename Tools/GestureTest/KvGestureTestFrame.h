#pragma once

#include "KvGestureFrame.h"

// Shows a gesture template, and measures how well a stroke drawn with the mouse matches it.
class GestureTestFrame : public GestureFrame
{
public:
    GestureTestFrame();

private:
    // Functions that paint the drawing area, and handle the mouse in it
    void Paint(QPainter& Painter) override;
    void LeftButtonDown(QPoint Point) override;
    void MouseMove(QPoint Point) override;
    void LeftButtonUp(QPoint Point) override;
    bool event(QEvent* Event) override;

    // Menu commands. Open and Close are for the file with the gesture template, with which the user's strokes
    // are compared. ClearPoints removes the drawn strokes.
    void Open();
    void Close();
    void ClearPoints();

    void AddMenus();
    bool AddPoint(QPoint Point);
    void ScoreGesture();
    void TemplateChanged();

    // The open gesture template: its lines, and the cells of a 3 x 3 grid that they cross. Both are empty if
    // no template is open.
    std::vector<GestureLine> TemplateLines;
    GestureCells TemplateCells;
    int ComplexityLevel = 1;

    // The points of all strokes since the last Clear. While IsDrawing is set, the last stroke isn't finished.
    std::vector<QPoint> DrawnPoints;
    bool IsDrawing = false;

    QAction* CloseCommand;
    QAction* ClearPointsCommand;
};
