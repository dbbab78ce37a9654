#include "KvGestureFrame.h"

#include "KvGestureFile.h"

#include <QAction>
#include <QContextMenuEvent>
#include <QHBoxLayout>
#include <QPainter>

// Draws the program's icon: a zigzag stroke on a grid of 3 x 3 cells. The program describes every gesture by
// the cells of such a grid that it crosses.
static QIcon FrameIcon()
{
    constexpr int Size = 64;
    QPixmap Picture(Size, Size);
    Picture.fill(Qt::white);

    QPainter Painter(&Picture);
    Painter.setPen(QPen(QColor(170, 170, 170), 2));
    Painter.drawRect(1, 1, Size - 2, Size - 2);
    for (int Position : {Size / 3, 2 * Size / 3})
    {
        Painter.drawLine(Position, 0, Position, Size);
        Painter.drawLine(0, Position, Size, Position);
    }

    Painter.setRenderHint(QPainter::Antialiasing);
    Painter.setPen(QPen(QColor(200, 40, 40), 7, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    Painter.drawPolyline(QPolygon({{11, 11}, {53, 11}, {11, 53}, {53, 53}}));
    return Picture;
}

GestureFrame::GestureFrame() : Area(new QWidget)
{
    setWindowTitle("Gesture Drawing Tool");
    setWindowIcon(FrameIcon());
    setWindowFlags(Qt::Window | Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowSystemMenuHint |
                   Qt::WindowMinimizeButtonHint | Qt::WindowCloseButtonHint);
    setFixedSize(310, 348);
    move(100, 100);

    // Coordinates in the drawing area go from 0 to GestureArea, and both ends are included. So the area has
    // GestureArea + 1 pixels in each direction.
    Area->setFixedSize(GestureArea + 1, GestureArea + 1);

    // The background is always white, whatever the desktop's theme, because drawings have fixed colours.
    Area->setPalette(QPalette(Qt::white));
    Area->setAutoFillBackground(true);
    Area->setCursor(Qt::CrossCursor);
    Area->setMouseTracking(true);
    Area->installEventFilter(this);

    auto* Client = new QWidget;
    auto* Layout = new QHBoxLayout(Client);
    Layout->setContentsMargins({});
    Layout->addWidget(Area);
    setCentralWidget(Client);
}

bool GestureFrame::eventFilter(QObject* Object, QEvent* Event)
{
    const auto Mouse = [Event] { return static_cast<QMouseEvent*>(Event); };
    switch (Event->type())
    {
    case QEvent::Paint:
    {
        QPainter Painter(Area);
        Paint(Painter);
        return true;
    }
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
        if (Mouse()->button() == Qt::LeftButton)
            LeftButtonDown(Mouse()->position().toPoint());
        return true;
    case QEvent::MouseMove: MouseMove(Mouse()->position().toPoint()); return true;
    case QEvent::MouseButtonRelease:
        if (Mouse()->button() == Qt::LeftButton)
            LeftButtonUp(Mouse()->position().toPoint());
        return true;
    case QEvent::ContextMenu: ContextMenu(static_cast<QContextMenuEvent*>(Event)->globalPos()); return true;
    default: return QMainWindow::eventFilter(Object, Event);
    }
}

QAction* GestureFrame::AddCommand(const QString& Text, const QList<QKeySequence>& Keys,
                                  std::function<void()> Handler)
{
    auto* Command = new QAction(Text, this);
    Command->setShortcuts(Keys);
    Command->setShortcutVisibleInContextMenu(false);
    connect(Command, &QAction::triggered, this, std::move(Handler));
    addAction(Command);
    return Command;
}

QString GestureFrame::AskForFile(QFileDialog::AcceptMode Mode)
{
    QFileDialog Dialog(this);
    Dialog.setAcceptMode(Mode);
    Dialog.setFileMode(Mode == QFileDialog::AcceptOpen ? QFileDialog::ExistingFile : QFileDialog::AnyFile);
    // In a filter such as "All Files (*.*) (*)", the last parentheses contain the pattern that selects the
    // files. This option hides them, so the user sees "All Files (*.*)". The real pattern is "*", because
    // "*.*" would leave out files without a dot in their names.
    Dialog.setOption(QFileDialog::HideNameFilterDetails);
    Dialog.setNameFilters({"VT Gestures (*.vtg) (*.vtg)", "All Files (*.*) (*)"});
    Dialog.setDefaultSuffix("vtg");

    while (Dialog.exec() == QDialog::Accepted)
    {
        const QString Path = Dialog.selectedFiles().value(0);
        if (QFileInfo(Path).dir().exists())
            return Path;
        ShowMessage(QMessageBox::Warning, "Error", "The folder does not exist:\n" + QFileInfo(Path).path());
    }
    return {};
}

std::string GestureFrame::ReadTemplate(const QString& Path)
{
    QFile File(Path);
    if (!File.open(QIODevice::ReadOnly))
        return {};
    return File.read(MaxTemplateFileSize).toStdString();
}

void GestureFrame::ShowNoTemplate(const QString& Path)
{
    ShowMessage(QMessageBox::Warning, "Error",
                Path + (QFileInfo(Path).isReadable() ? " is no gesture template." : " can't be read."));
}

void GestureFrame::ShowMessage(QMessageBox::Icon Icon, const QString& Title, const QString& Text)
{
    QMessageBox Box(Icon, Title, Text, QMessageBox::Ok, this);
    Box.setTextFormat(Qt::PlainText);
    Box.exec();
}

void DrawLines(QPainter& Painter, std::span<const GestureLine> Lines, QColor Colour)
{
    Painter.setPen(Colour);
    for (const GestureLine& Line : Lines)
        Painter.drawLine(Line.X1, Line.Y1, Line.X2, Line.Y2);
}
