#include "KvGestureDrawFrame.h"
#include "KvGestureTestFrame.h"
#include "KvTemplateFile.h"

#include <QAbstractButton>
#include <QApplication>
#include <QLineEdit>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

#include <gmock/gmock.h>

#include <csignal>
#include <cstdlib>
#include <sys/resource.h>

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

// Makes the next allocation of 1 KB or more fail. In this program, only the lists of drawn points and lines
// grow that large.
static bool GFailLargeAllocation = false;

void* operator new(std::size_t Size)
{
    if (Size >= 1024 && std::exchange(GFailLargeAllocation, false))
        throw std::bad_alloc();
    void* Memory = std::malloc(Size);
    return Memory ? Memory : throw std::bad_alloc();
}

void* operator new(std::size_t Size, const std::nothrow_t&) noexcept
{
    return std::malloc(Size);
}

void operator delete(void* Memory) noexcept
{
    std::free(Memory);
}

void operator delete(void* Memory, std::size_t) noexcept
{
    std::free(Memory);
}

static const bool GOffscreen = qputenv("QT_QPA_PLATFORM", "offscreen");

// The base of all tests in this file. It starts the toolkit, and simulates a user who draws with the mouse,
// presses keys and answers dialogs. In a file dialog, he chooses FileName, or cancels the dialog if FileName
// is empty. He answers each message with "Yes" or "OK".
class GestureWindows : public testing::Test
{
protected:
    GestureWindows()
    {
        qputenv("HOME", Folder.path().toUtf8());
        AnswerDialogs();
    }

    void Show(GestureFrame& Frame)
    {
        Frame.show();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&Frame));
        Window = &Frame;
        Area = Frame.centralWidget()->childAt(Frame.centralWidget()->rect().center());
    }

    // These functions send mouse events to points of the drawing area.
    void Press(QPoint Point)
    {
        QTest::mousePress(Window->windowHandle(), Qt::LeftButton, {}, ToWindow(Point));
    }
    void Move(QPoint Point) { QTest::mouseMove(Window->windowHandle(), ToWindow(Point)); }
    void Release(QPoint Point)
    {
        QTest::mouseRelease(Window->windowHandle(), Qt::LeftButton, {}, ToWindow(Point));
    }

    void Key(int Key, Qt::KeyboardModifiers Modifiers = {})
    {
        // A dialog that was open earlier in the test may have taken the keyboard focus. The tested window
        // must be active again to receive the key.
        Window->activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(Window));
        QTest::keyClick(Window, Qt::Key(Key), Modifiers);
    }
    void Ctrl(char Letter) { Key(Letter, Qt::ControlModifier); }

    // Simulates a user who draws connected lines from point to point in the program GestureDraw.
    void DrawChain(const std::vector<QPoint>& Points)
    {
        for (std::size_t i = 1; i < Points.size(); i++)
        {
            Press(Points[i - 1]);
            Move(Points[i]);
            if (i + 1 == Points.size())
                Ctrl('E');
            Release(Points[i]);
        }
    }

    // Simulates a user who draws a stroke in the program GestureTest: he moves the mouse from point to point
    // while he holds its button.
    void DrawStroke(const std::vector<QPoint>& Points)
    {
        Press(Points[0]);
        for (QPoint Point : Points)
            Move(Point);
        Release(Points.back());
    }

    // Returns whether a line runs through a point of the drawing area.
    bool IsBlack(int X, int Y) { return Area->grab().toImage().pixelColor(X, Y) == Qt::black; }

    std::string Saved()
    {
        QFile File(FileName);
        File.open(QIODevice::ReadOnly);
        return File.readAll().toStdString();
    }

    QTemporaryDir Folder;
    QString FileName = Folder.filePath("wave.vtg");
    std::vector<std::string> Messages;
    int FilesAsked = 0;

private:
    QPoint ToWindow(QPoint Point) { return Area->mapTo(Window, Point); }

    void AnswerDialogs()
    {
        // Schedules the next call of this function before answering the open dialog, because the answer can
        // open a second dialog. For example, a file dialog asks whether to replace an existing file. The next
        // call must answer this question, because the current call doesn't return until the second dialog is
        // closed.
        QTimer::singleShot(5, &Answers, [this] { AnswerDialogs(); });
        QWidget* Dialog = QApplication::activeModalWidget();
        if (auto* Box = qobject_cast<QMessageBox*>(Dialog))
        {
            Messages.push_back((Box->windowTitle() + ": " + Box->text()).toStdString());
            Box->button(Box->standardButtons() & QMessageBox::Yes ? QMessageBox::Yes : QMessageBox::Ok)
                ->click();
        }
        else if (auto* Files = qobject_cast<QFileDialog*>(Dialog))
        {
            FilesAsked++;
            if (FileName.isEmpty())
                return Files->reject();
            auto* Name = Files->findChild<QLineEdit*>();
            Name->setText(FileName);
            QTest::keyClick(Name, Qt::Key_Return);
        }
    }

    int ArgCount = 1;
    char Name[8] = "Gesture";
    char* Args[2] = {Name, nullptr};
    QApplication App{ArgCount, Args};
    QObject Answers;
    GestureFrame* Window = nullptr;
    QWidget* Area = nullptr;
};

TEST_F(GestureWindows, GestureIsDrawnSavedAndTested)
{
    {
        GestureDrawFrame Frame;
        Show(Frame);
        // In GestureDraw, the next line follows the mouse, whether or not a button is held.
        Press({10, 10});
        Move({100, 10});
        Release({100, 10});
        Move({100, 200});
        Press({100, 200});
        Release({100, 200});
        Move({200, 200});
        Ctrl('E');
        Ctrl('S');
    }
    EXPECT_EQ(Saved(), TemplateFile(4, {0, 0, 90.0f / 190, 0, 90.0f / 190, 1, 1, 1}, Padded({1, 2, 8, 9})));

    GestureTestFrame Frame;
    Show(Frame);
    Ctrl('O');
    for (int Level : {Qt::Key_F6, Qt::Key_F7, Qt::Key_F8})
    {
        Key(Level);
        DrawStroke({{10, 10}, {100, 10}, {100, 200}, {200, 200}});
        Ctrl('L');
    }
    // Closes the template file: the next stroke is compared with an empty template.
    Ctrl('C');
    DrawStroke({{150, 150}});
    EXPECT_THAT(
        Messages,
        ElementsAre(
            "Gesture Results: Drawn:\t 1289\nExpected: 1289\nErrors: 0\tCorrectSpots: 4\tPercentage: 100.00 "
            "%",
            "Gesture Results: Drawn:\t 1289\nExpected: 1289821\nErrors: 3\tCorrectSpots: 1\tPercentage: "
            "25.00 %",
            "Gesture Results: Drawn:\t 1289\nExpected: 1289821289\nErrors: 6\tCorrectSpots: 0\tPercentage: "
            "0.00 "
            "%",
            "Gesture Results: Drawn:\t 1\nExpected: \nErrors: 1\tCorrectSpots: 0\tPercentage: 0.00 %"));
}

// If a gesture is a horizontal or vertical line, the coordinate that doesn't change is stored as 0.
TEST_F(GestureWindows, StraightGesturesFillTheOtherAxis)
{
    const struct
    {
        std::vector<QPoint> Chain;
        std::string File;
    } Cases[] = {
        {{{50, 100}, {150, 100}}, TemplateFile(2, {0, 0, 1, 0}, Padded({1, 3}))},
        {{{200, 250}, {200, 150}, {200, 50}}, TemplateFile(3, {0, 1, 0, 0.5, 0, 0}, Padded({7, 4, 1}))},
        {{{250, 20}, {50, 220}}, TemplateFile(2, {1, 0, 0, 1}, Padded({3, 7}))},
    };
    GestureDrawFrame Frame;
    Show(Frame);
    for (const auto& Case : Cases)
    {
        DrawChain(Case.Chain);
        Ctrl('S');
        EXPECT_EQ(Saved(), Case.File);
        Ctrl('N');
    }
}

// The mirrored half continues the stroke, so it is saved whole.
TEST_F(GestureWindows, AReflectedGestureIsSavedToItsEnd)
{
    GestureDrawFrame Frame;
    Show(Frame);
    DrawChain({{50, 100}, {150, 50}});
    Key(Qt::Key_F8);
    Ctrl('S');
    EXPECT_EQ(Saved(), TemplateFile(3, {0, 1, 0.5, 0, 1, 1}, Padded({7, 2, 9})));
}

TEST_F(GestureWindows, GestureIsTidied)
{
    GestureDrawFrame Frame;
    Show(Frame);
    DrawChain({{20, 50}, {80, 50}, {80, 90}});
    Key(Qt::Key_F8);
    EXPECT_TRUE(IsBlack(50, 50) && IsBlack(250, 50));

    // The command Reflect (F8) has added a mirrored copy of each line. The user now draws another line, and
    // then turns Reflect off. This must remove only the mirrored copies, and not the line that was drawn
    // after them.
    DrawChain({{20, 200}, {120, 200}});
    Key(Qt::Key_F8);
    EXPECT_TRUE(IsBlack(50, 50) && IsBlack(80, 70) && IsBlack(50, 200));
    EXPECT_FALSE(IsBlack(250, 50) || IsBlack(220, 70));

    Key(Qt::Key_F7);
    EXPECT_TRUE(IsBlack(250, 50) && IsBlack(250, 200));
    EXPECT_FALSE(IsBlack(50, 50));

    // The lines start at X = 220 and X = 280, so their middle is at 250. The middle of the drawing area is at
    // 150. Centring therefore moves all lines to the left by 100.
    Key(Qt::Key_F6);
    EXPECT_TRUE(IsBlack(180, 50) && IsBlack(121, 50) && IsBlack(81, 200));
    EXPECT_FALSE(IsBlack(182, 50));

    // The command Reflect (F8) is a switch. Turning it on adds a mirrored copy of each line, and turning it
    // off removes these copies. The command New (Ctrl+N) leaves the switch on, but the new drawing contains
    // no copies. So turning the switch off must not remove any line of the new drawing.
    Key(Qt::Key_F8);
    Ctrl('N');
    DrawChain({{20, 50}, {80, 50}});
    Key(Qt::Key_F8);
    EXPECT_TRUE(IsBlack(50, 50) && !IsBlack(250, 50));
    Key(Qt::Key_F8);
    EXPECT_TRUE(IsBlack(50, 50) && IsBlack(250, 50));

    // The user mirrors the drawing before he has finished the chain: the next line begins at the end of the
    // mirrored one.
    Ctrl('N');
    Press({20, 50});
    Move({80, 50});
    Release({80, 50});
    Key(Qt::Key_F7);
    Move({220, 200});
    Ctrl('E');
    EXPECT_TRUE(IsBlack(250, 50) && IsBlack(220, 120));

    // While the user draws a line, its end follows the mouse. If he chooses the command New before the line
    // is finished, this line must not appear in the new drawing.
    Press({20, 250});
    Move({180, 250});
    EXPECT_TRUE(IsBlack(120, 250));
    Ctrl('N');
    Move({280, 250});
    EXPECT_FALSE(IsBlack(120, 250));
}

TEST_F(GestureWindows, ForeignFilesAreNeitherUsedNorOverwritten)
{
    const QString Good = FileName;
    GestureDrawFrame Draw;
    Show(Draw);
    DrawChain({{10, 10}, {100, 100}});
    Ctrl('S');

    const QString Foreign = FileName = Folder.filePath("notes.txt");
    QFile File(Foreign);
    ASSERT_TRUE(File.open(QIODevice::WriteOnly) && File.write("Not a gesture") > 0);
    File.close();
    Ctrl('O');
    EXPECT_TRUE(IsBlack(50, 50));
    EXPECT_THAT(std::exchange(Messages, {}), ElementsAre(EndsWith("notes.txt is no gesture template.")));
    Ctrl('S');
    EXPECT_EQ(Saved(), "Not a gesture");
    Draw.close();

    GestureTestFrame Test;
    Show(Test);
    FileName = Good;
    Ctrl('O');
    FileName = Foreign;
    Ctrl('O');
    DrawStroke({{10, 10}, {100, 100}});
    EXPECT_THAT(Messages,
                ElementsAre(EndsWith("notes.txt is no gesture template."), HasSubstr("Expected: \n")));
}

TEST_F(GestureWindows, FailedSaveIsReportedAndKeepsTheOldFile)
{
    GestureDrawFrame Frame;
    Show(Frame);
    DrawChain({{10, 10}, {100, 100}});
    Ctrl('S');
    const std::string Old = Saved();
    EXPECT_THAT(Messages, IsEmpty());

    // Limits the size of files, which has the effect of a full disk.
    std::signal(SIGXFSZ, SIG_IGN);
    const rlimit Full{0, RLIM_INFINITY}, Free{RLIM_INFINITY, RLIM_INFINITY};
    ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &Full), 0);
    DrawChain({{100, 100}, {200, 50}});
    Ctrl('S');
    setrlimit(RLIMIT_FSIZE, &Free);
    EXPECT_THAT(Messages, ElementsAre(StartsWith("Error: ")));
    EXPECT_EQ(Saved(), Old);
    EXPECT_EQ(QDir(Folder.path()).entryList({"wave*"}), QStringList("wave.vtg"));
}

TEST_F(GestureWindows, OutOfMemoryCostsOneLineOrPoint)
{
    GestureDrawFrame Draw;
    Show(Draw);
    DrawChain(std::vector<QPoint>(65, {10, 10}));
    GFailLargeAllocation = true;
    DrawChain({{10, 100}, {100, 100}});
    DrawChain({{10, 200}, {100, 200}});
    EXPECT_FALSE(IsBlack(50, 100));
    EXPECT_TRUE(IsBlack(50, 200));
    Draw.close();

    GestureTestFrame Test;
    Show(Test);
    Press({10, 10});
    for (int i = 1; i < 128; i++)
        Move({10 + i, 10});
    GFailLargeAllocation = true;
    Move({100, 100});
    Release({100, 100});
    // The error message has ended the stroke: nothing is drawn until the mouse button is pressed again.
    Move({10, 200});
    DrawStroke({{10, 10}});
    EXPECT_THAT(
        Messages,
        ElementsAre("Error: Out of memory. You must clear the drawing area before adding more lines.",
                    "Error: Out of memory. You must clear the drawing area before drawing your Gesture.",
                    StartsWith("Gesture Results: Drawn:\t 1231\n")));
}

TEST_F(GestureWindows, LongStrokesOverflow)
{
    GestureTestFrame Frame;
    Show(Frame);
    std::vector<QPoint> Stroke;
    for (int i = 0; i < 95; i++)
        Stroke.push_back({i % 2 ? 200 : 100, 100});
    DrawStroke(Stroke);
    DrawStroke({{200, 100}});
    EXPECT_THAT(Messages,
                ElementsAre(StartsWith("Gesture Results: Drawn:"), "Gesture Results: Point Overflow"));
}
