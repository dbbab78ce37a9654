#pragma once

#include "KvGestureFrame.h"

// Shows a gesture template and tells how well a stroke drawn with the mouse follows it.
class GestureTestFrame : public GestureFrame
{
public:
    GestureTestFrame();

private:
    // Mouse and paint
    void Paint(QPainter& Painter) override;
    void LeftButtonDown(QPoint Point) override;
    void MouseMove(QPoint Point) override;
    void LeftButtonUp(QPoint Point) override;
    bool event(QEvent* Event) override;

    // Commands
    void Open();
    void Close();
    void ClearPoints();

    void AddMenus();
    bool AddPoint(QPoint Point);
    void ScoreGesture();
    void TemplateChanged();

    // The template; empty while none is open
    std::vector<GestureLine> TemplateLines;
    GestureCells TemplateCells;
    int ComplexityLevel = 1;

    // Every stroke since the last clear, while bDrawing with one to come
    std::vector<QPoint> DrawnPoints;
    bool bDrawing = false;

    QAction* CloseCommand;
    QAction* ClearPointsCommand;
};
