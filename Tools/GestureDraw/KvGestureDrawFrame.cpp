/*
 * Keeps the drawing in Lines, which the mouse, the menu commands and opened files change.
 * Functions that change it then call DrawingChanged, which updates the commands, the start of the
 * current line and the picture. Releasing the button appends a line through AddLine, and the chain
 * goes on until End, New or an opened file stops it. Saving scales the lines to points from 0 to 1
 * and derives the grid cells from them; opening turns such points back into lines.
 */
#include "KvGestureDrawFrame.h"

#include "KvGestureFile.h"

#include <QAction>
#include <QMenu>
#include <QMenuBar>
#include <QPainter>
#include <QSaveFile>

// Paint gives the first line, the vertical centre, a colour of its own, so it must stay first.
static constexpr GestureLine Guides[] = {
    {150, 0, 150, 300}, {100, 0, 100, 300}, {200, 0, 200, 300}, {0, 100, 300, 100}, {0, 200, 300, 200}};

GestureDrawFrame::GestureDrawFrame()
{
    // DrawingChanged uses the commands that AddMenus creates, so the menus come first.
    AddMenus();
    DrawingChanged();
}

void GestureDrawFrame::AddMenus()
{
    NewCommand = AddCommand("&New", {Qt::CTRL | Qt::Key_N}, [this] { New(); });
    SaveCommand = AddCommand("&Save", {Qt::CTRL | Qt::Key_S}, [this] { Save(); });
    SaveAsCommand = AddCommand("S&ave As...\t", {Qt::CTRL | Qt::Key_A}, [this] { SaveAs(); });
    QAction* OpenCommand = AddCommand("&Open", {Qt::CTRL | Qt::Key_O}, [this] { Open(); });
    QAction* ExitCommand = AddCommand("E&xit", {}, [this] { close(); });
    QAction* CenterCommand = AddCommand("&Center", {Qt::Key_F6, Qt::CTRL | Qt::Key_C}, [this] { Center(); });
    QAction* FlipCommand = AddCommand("&Flip", {Qt::Key_F7, Qt::CTRL | Qt::Key_F}, [this] { Flip(); });
    ReflectCommand = AddCommand("&Reflect", {Qt::Key_F8, Qt::CTRL | Qt::Key_R}, [this] { Reflect(); });
    ReflectCommand->setCheckable(true);
    QAction* EndCommand = AddCommand("&End", {Qt::CTRL | Qt::Key_E}, [this] { End(); });

    QMenu* File = menuBar()->addMenu("&File");
    File->addAction(NewCommand);
    File->addSeparator();
    File->addActions({SaveCommand, SaveAsCommand, OpenCommand});
    File->addSeparator();
    File->addAction(ExitCommand);

    QMenu* Gesture = menuBar()->addMenu("&Gesture");
    Gesture->addActions({CenterCommand, FlipCommand});
    Gesture->addSeparator();
    Gesture->addAction(ReflectCommand);

    PopupMenu = new QMenu(this);
    PopupMenu->addActions({NewCommand, EndCommand});
    PopupMenu->addSeparator();
    PopupMenu->addActions({CenterCommand, FlipCommand});
    PopupMenu->addSeparator();
    PopupMenu->addAction(ReflectCommand);
}

void GestureDrawFrame::DrawingChanged()
{
    for (QAction* Command : {NewCommand, SaveCommand, SaveAsCommand})
        Command->setEnabled(!Lines.empty());
    ReflectCommand->setChecked(bReflect);
    // A command may have moved the last line, or added one. The next line begins at its end.
    if (IsDrawing && !Lines.empty())
        LineStart = {Lines.back().X2, Lines.back().Y2};
    Repaint();
}

// ---- Painting and mouse input -----------------------------------------------------------------------------

void GestureDrawFrame::Paint(QPainter& Painter)
{
    DrawLines(Painter, std::span(Guides).first(1), QColor(255, 100, 100));
    DrawLines(Painter, std::span(Guides).subspan(1), QColor(255, 255, 100));
    DrawLines(Painter, Lines, Qt::black);

    // Inverts the pixels under the line that follows the mouse.
    if (IsDrawing && LineStart != LineEnd)
    {
        Painter.setCompositionMode(QPainter::CompositionMode_Difference);
        Painter.setPen(Qt::white);
        Painter.drawLine(LineStart, LineEnd);
    }
}

void GestureDrawFrame::LeftButtonDown(QPoint Point)
{
    // The chain goes on after a release, so a further press must not move the start of the current
    // line.
    if (IsDrawing)
        return;
    LineStart = LineEnd = Point;
    IsDrawing = true;
}

void GestureDrawFrame::MouseMove(QPoint Point)
{
    if (!IsDrawing)
        return;
    LineEnd = Point;
    Repaint();
}

void GestureDrawFrame::LeftButtonUp(QPoint Point)
{
    if (!IsDrawing)
        return;
    AddLine({LineStart.x(), LineStart.y(), LineEnd.x(), LineEnd.y()});
    LineStart = LineEnd = Point;
}

void GestureDrawFrame::ContextMenu(QPoint ScreenPoint)
{
    PopupMenu->popup(ScreenPoint);
}

void GestureDrawFrame::End()
{
    if (!IsDrawing)
        return;
    // Cleared first, so that the chain ends even if memory runs out, and the repaint shows no line
    // at the mouse.
    IsDrawing = false;
    AddLine({LineStart.x(), LineStart.y(), LineEnd.x(), LineEnd.y()});
}

// Updates the window even if the line couldn't be stored. Reflect stops adding lines when this
// returns false.
bool GestureDrawFrame::AddLine(const GestureLine& Line)
{
    const bool WasAdded =
        Append(Lines, Line, "Out of memory. You must clear the drawing area before adding more lines.");
    DrawingChanged();
    return WasAdded;
}

// ---- Gesture files ----------------------------------------------------------------------------------------

void GestureDrawFrame::New()
{
    Lines.clear();
    FilePath.clear();
    IsDrawing = false;
    // bReflect keeps its value, so the next Reflect may be one that removes lines. With an empty
    // range, it removes none.
    ReflectedStart = ReflectedCount = 0;
    DrawingChanged();
}

void GestureDrawFrame::Open()
{
    const QString Path = AskForFile(QFileDialog::AcceptOpen);
    if (Path.isEmpty())
        return;
    const std::string File = ReadTemplate(Path);
    std::string_view Rest = File;
    const std::optional<GesturePointList> Points = ReadGesturePoints(Rest);
    if (!Points)
        return ShowNoTemplate(Path);
    // Runs only after the points were read, so a bad file leaves the drawing as it was. Must
    // precede the assignments, because it clears the path and the lines.
    New();
    FilePath = Path;
    Lines = GestureLines(*Points);
    DrawingChanged();
}

void GestureDrawFrame::SaveAs()
{
    const QString Path = AskForFile(QFileDialog::AcceptSave);
    if (Path.isEmpty())
        return;
    // Save calls SaveAs if the path is empty. Setting the path first keeps the two from calling
    // each other again.
    FilePath = Path;
    Save();
}

void GestureDrawFrame::Save()
{
    if (FilePath.isEmpty())
        return SaveAs();

    const GesturePointList Points = BuildPoints();
    const std::string Bytes = WriteGesture(Points, CellSequence(Points));

    // QSaveFile replaces the old file when the new one is complete. Flushes first, because commit alone
    // doesn't detect a full disk.
    QSaveFile File(FilePath);
    // Each step runs only if the one before succeeded. A failed write or flush thus skips commit,
    // and the old file stays.
    const bool WasSaved = File.open(QIODevice::WriteOnly) &&
                          File.write(Bytes.data(), Bytes.size()) == qint64(Bytes.size()) && File.flush() &&
                          File.commit();
    if (!WasSaved)
        ShowMessage(QMessageBox::Warning, "Error",
                    "The gesture could not be saved to " + FilePath + ".\n" + File.errorString());
}

// Takes the start of the first line, then the end of each line. Needs at least one line, which
// holds because the save commands are disabled without any. Lines from (50, 50) to (250, 50) and
// on to (250, 150) give the points (0, 0), (1, 0) and (1, 1).
GesturePointList GestureDrawFrame::BuildPoints() const
{
    // The starts and the ends of the lines count, because GestureTest scales a drawn gesture by all its points.
    // With the starts alone, a gesture that is drawn again wouldn't match its own template.
    GestureExtent Width, Height;
    for (const GestureLine& Line : Lines)
    {
        Width.Add(Line.X1);
        Width.Add(Line.X2);
        Height.Add(Line.Y1);
        Height.Add(Line.Y2);
    }

    GesturePointList Points;
    Points.Add({Width.Normalise(Lines[0].X1), Height.Normalise(Lines[0].Y1)});
    for (const GestureLine& Line : Lines)
        Points.Add({Width.Normalise(Line.X2), Height.Normalise(Line.Y2)});
    return Points;
}

// ---- Centring and mirroring -------------------------------------------------------------------------------

void GestureDrawFrame::Center()
{
    GestureExtent Width;
    for (const GestureLine& Line : Lines)
        Width.Add(Line.X1);

    // Moves the middle of the range to the middle of the area. A range from 20 to 120 gives 150 -
    // 50 - 20 = 80, and becomes 100 to 200. Without lines, Low is 300 and High is 0, so the shift
    // is 0.
    const int Shift = GestureArea / 2 - (Width.High() - Width.Low()) / 2 - Width.Low();
    for (GestureLine& Line : Lines)
    {
        Line.X1 += Shift;
        Line.X2 += Shift;
    }
    DrawingChanged();
}

// Returns a line that ends where this one begins.
static GestureLine Reversed(const GestureLine& Line)
{
    return {Line.X2, Line.Y2, Line.X1, Line.Y1};
}

static GestureLine Mirrored(const GestureLine& Line)
{
    return {GestureArea - Line.X1, Line.Y1, GestureArea - Line.X2, Line.Y2};
}

// Changes the lines in place, so the reflected ones keep their positions and Reflect can still
// remove them.
void GestureDrawFrame::Flip()
{
    std::ranges::transform(Lines, Lines.begin(), Mirrored);
    DrawingChanged();
}

// Switches between adding a mirrored way back and removing it. A single line from (50, 0) to (150,
// 100) gets a second one from (150, 100) to (250, 0).
void GestureDrawFrame::Reflect()
{
    bReflect = !bReflect;
    if (bReflect)
    {
        ReflectedStart = Lines.size();
        // Goes back along the mirrored lines, so that they continue the stroke.
        for (std::size_t i = ReflectedStart; i > 0 && AddLine(Reversed(Mirrored(Lines[i - 1]))); i--)
            ;
        // Counts the lines that were really added, which are fewer if memory ran out.
        ReflectedCount = Lines.size() - ReflectedStart;
    }
    else
    {
        // Lines drawn after the reflection lie behind this range and remain.
        const auto First = Lines.begin() + ReflectedStart;
        Lines.erase(First, First + ReflectedCount);
    }
    DrawingChanged();
}
