/*
 * Records mouse strokes over a template and scores them. Open loads the template's lines for
 * display and its cells for the comparison. A press starts a stroke, moves add points, and the
 * release scales all of DrawnPoints to the range from 0 to 1, derives the grid cells and compares
 * them with those expected at the chosen level. The points stay until ClearPoints or Close, so
 * several strokes can form one gesture.
 */
#include "KvGestureTestFrame.h"

#include "KvGestureFile.h"
#include "KvGestureScore.h"

#include <QActionGroup>
#include <QEvent>
#include <QMenu>
#include <QMenuBar>
#include <QPainter>

static constexpr std::size_t MaxDrawnCells = 95;

GestureTestFrame::GestureTestFrame()
{
    AddMenus();
    TemplateChanged();
}

void GestureTestFrame::AddMenus()
{
    QMenu* File = menuBar()->addMenu("&File");
    CloseCommand = AddCommand("&Close", {Qt::CTRL | Qt::Key_C}, [this] { Close(); });
    ClearPointsCommand = AddCommand("C&lear Points", {Qt::CTRL | Qt::Key_L}, [this] { ClearPoints(); });
    File->addAction(AddCommand("&Open", {Qt::CTRL | Qt::Key_O}, [this] { Open(); }));
    File->addActions({CloseCommand, ClearPointsCommand});
    File->addSeparator();
    File->addAction(AddCommand("E&xit\t", {Qt::CTRL | Qt::Key_X}, [this] { close(); }));

    QMenu* Complexity = menuBar()->addMenu("&Complexity");
    auto* Levels = new QActionGroup(this);
    for (int Level = 1; Level <= 3; Level++)
    {
        // Levels 1 to 3 get the keys F6 to F8. The handler holds a copy of Level, as the loop
        // variable is gone when it runs.
        QAction* Command = AddCommand("Level &" + QString::number(Level), {Qt::Key_F5 + Level},
                                      [this, Level] { ComplexityLevel = Level; });
        Command->setCheckable(true);
        Command->setChecked(Level == ComplexityLevel);
        Levels->addAction(Command);
        Complexity->addAction(Command);
    }
}

void GestureTestFrame::TemplateChanged()
{
    for (QAction* Command : {CloseCommand, ClearPointsCommand})
        Command->setEnabled(!TemplateLines.empty());
    Repaint();
}

void GestureTestFrame::Open()
{
    const QString Path = AskForFile(QFileDialog::AcceptOpen);
    if (Path.isEmpty())
        return;
    // Comes before the file is read, so a file that isn't a template leaves none open. Cancelling
    // the dialog keeps the old one.
    Close();

    const std::string File = ReadTemplate(Path);
    std::string_view Rest = File;
    const std::optional<GesturePointList> Points = ReadGesturePoints(Rest);
    const std::optional<GestureCells> Cells = Points ? ReadGestureCells(Rest) : std::nullopt;
    if (!Cells)
        return ShowNoTemplate(Path);
    TemplateLines = GestureLines(*Points);
    TemplateCells = *Cells;
    TemplateChanged();
}

void GestureTestFrame::Close()
{
    TemplateLines.clear();
    TemplateCells.clear();
    ClearPoints();
    TemplateChanged();
}

void GestureTestFrame::ClearPoints()
{
    DrawnPoints.clear();
    Repaint();
}

void GestureTestFrame::Paint(QPainter& Painter)
{
    DrawLines(Painter, TemplateLines, QColor(255, 100, 100));
    Painter.setPen(QPen(Qt::black, 3, Qt::SolidLine, Qt::RoundCap));
    Painter.drawPoints(DrawnPoints.data(), static_cast<int>(DrawnPoints.size()));
}

void GestureTestFrame::LeftButtonDown(QPoint Point)
{
    // A new stroke starts only if its first point could be stored.
    IsDrawing = IsDrawing || AddPoint(Point);
}

void GestureTestFrame::MouseMove(QPoint Point)
{
    if (IsDrawing)
        AddPoint(Point);
}

void GestureTestFrame::LeftButtonUp(QPoint Point)
{
    if (!IsDrawing)
        return;
    // Cleared before the message box of ScoreGesture opens, so that later mouse moves add no
    // points.
    IsDrawing = false;
    ScoreGesture();
}

// Ends the stroke when a dialog opens, because the release of the button won't be received.
bool GestureTestFrame::event(QEvent* Event)
{
    if (Event->type() == QEvent::WindowBlocked)
        IsDrawing = false;
    return GestureFrame::event(Event);
}

bool GestureTestFrame::AddPoint(QPoint Point)
{
    Repaint();
    return Append(DrawnPoints, Point,
                  "Out of memory. You must clear the drawing area before drawing your Gesture.");
}

// Scales the points as GestureDraw does when it saves, so that both give comparable cells. A
// stroke from (100, 100) through (150, 150) to (200, 200) gives "159". A perfectly horizontal
// stroke has a flat height, which Normalise turns into 0, so its cells are in the top row.
void GestureTestFrame::ScoreGesture()
{
    GestureExtent Width, Height;
    for (QPoint Point : DrawnPoints)
    {
        Width.Add(Point.x());
        Height.Add(Point.y());
    }
    std::vector<GesturePoint> Points;
    for (QPoint Point : DrawnPoints)
        Points.push_back({Width.Normalise(Point.x()), Height.Normalise(Point.y())});

    const GestureCells Drawn = CellSequence(Points);
    // A drawing with 96 or more cells gets no score.
    const QString Text =
        Drawn.size() > MaxDrawnCells
            ? "Point Overflow"
            : QString::fromStdString(DescribeScore(Drawn, ExpectedCells(TemplateCells, ComplexityLevel)));
    ShowMessage(QMessageBox::NoIcon, "Gesture Results", Text);
}
