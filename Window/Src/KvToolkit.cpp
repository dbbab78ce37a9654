// Starts the GUI toolkit, and defines the look of all windows.

#include <QApplication>
#include <QProxyStyle>
#include <QScreen>
#include <QThread>
#include <QWindow>
#include <clocale>
#include <cstdlib>
#include "KvNative.h"

// Writes the toolkit's messages to the log. Drops messages from other threads, because only the main thread
// may write to the log.
static void LogToolkitMessage(QtMsgType, const QMessageLogContext&, const QString& Text)
{
    if (!qApp || QThread::currentThread() == qApp->thread())
        GLog->Log(FromNativeText(Text));
}

// Adjusts the toolkit's style:
// - The Alt key alone doesn't activate the menu, because the editor's views use Alt with other keys.
// - Scroll bars have no context menu. While it is open, the toolkit would run an event loop of its own.
//   If the program throws an error during such a loop, no window reacts until the loop ends.
// - Tool tips also appear while another window of the program is active.
class FProgramStyle : public QProxyStyle
{
public:
    using QProxyStyle::polish;
    using QProxyStyle::QProxyStyle;
    void polish(QWidget* Widget) override
    {
        QProxyStyle::polish(Widget);
        Widget->setAttribute(Qt::WA_AlwaysShowToolTips);
    }
    int styleHint(StyleHint Hint, const QStyleOption* Option, const QWidget* Widget,
                  QStyleHintReturn* Data) const override
    {
        return Hint == SH_MenuBar_AltKeyNavigation || Hint == SH_ScrollBar_ContextMenu
                   ? 0
                   : QProxyStyle::styleHint(Hint, Option, Widget, Data);
    }
};

void StartToolkit()
{
    if (QCoreApplication::instance())
        return;
    // Tries the platform "xcb" only if a display is set, as the toolkit would log errors otherwise. Uses
    // "offscreen" if there is no display. The program's own switches aren't passed to the toolkit.
    static std::string Args[] = {appToUtf8(appPackage()), "-platform",
                                 qEnvironmentVariableIsEmpty("DISPLAY") ? "offscreen" : "xcb;offscreen"};
    static char* ArgList[] = {Args[0].data(), Args[1].data(), Args[2].data(), nullptr};
    static int ArgCount = qEnvironmentVariableIsSet("QT_QPA_PLATFORM") ? 1 : 3;
    qInstallMessageHandler(LogToolkitMessage);
    // Makes child windows repaint when they are moved, instead of copying their old pixels, which can contain
    // parts of other windows.
    qputenv("QT_NO_FAST_MOVE", "1");
    // Turns off machine code for regular expressions. File dialogs compile their name filters again for each
    // file. Generating machine code for a filter takes longer than using it once.
    qputenv("QT_ENABLE_REGEXP_JIT", "0");
    new QApplication(ArgCount, ArgList); // never deleted, as static objects can use it until the process ends
    setlocale(LC_NUMERIC, "C");          // restores the locale that the toolkit has changed
    // Newer versions of the toolkit still delete menus at the end of the process, when they can't be deleted any
    // more.
    std::atexit([] { QCoreApplication::removePostedEvents(nullptr, QEvent::DeferredDelete); });
    QApplication::setQuitOnLastWindowClosed(false);
    QObject::connect(qApp, &QGuiApplication::focusWindowChanged,
                     [](const QWindow* Active)
                     {
                         if (Active)
                             FNative::NextActiveWindow = nullptr;
                     });
    // Disables dragging of text. Otherwise the toolkit would run an event loop of its own while the user
    // drags. If the program throws an error during such a loop, no window reacts until the loop ends.
    QApplication::setStartDragDistance(MAXINT);
    QApplication::setStyle(new FProgramStyle(QStringLiteral("Fusion")));
}

void SetWindowColors(DWORD Window, DWORD Field, DWORD Text)
{
    StartToolkit();
    const QColor Back = ToNativeColor(Window), Base = ToNativeColor(Field), Ink = ToNativeColor(Text);
    QPalette Palette(Back, Back);
    for (const QPalette::ColorRole Role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
    {
        Palette.setColor(Role, Ink);
        QColor Faint = Ink;
        Faint.setAlpha(110);
        Palette.setColor(QPalette::Disabled, Role, Faint);
    }
    Palette.setColor(QPalette::Base, Base);
    Palette.setColor(QPalette::AlternateBase, Base.lightness() > 128 ? Base.darker(105) : Base.lighter(112));
    Palette.setColor(QPalette::Highlight, QColor(48, 110, 190));
    Palette.setColor(QPalette::HighlightedText, Qt::white);
    Palette.setColor(QPalette::ToolTipBase, QColor(255, 250, 220));
    Palette.setColor(QPalette::ToolTipText, Qt::black);
    QApplication::setPalette(Palette);
}

QFont GetNativeFont(EWindowFont Font)
{
    if (Font == FONT_Program)
        return QApplication::font();
    QFont Fixed(QStringLiteral("DejaVu Sans Mono"), QApplication::font().pointSize());
    Fixed.setStyleHint(QFont::Monospace);
    return Fixed;
}

UBOOL HasScreen()
{
    StartToolkit();
    return QGuiApplication::platformName() != "offscreen" || qEnvironmentVariableIsSet("QT_QPA_PLATFORM");
}

FWindowRect GetScreenRect()
{
    StartToolkit();
    const QRect Rect = QGuiApplication::primaryScreen()->geometry();
    return {Rect.x(), Rect.y(), Rect.width(), Rect.height()};
}

UBOOL IsInForeground()
{
    return QGuiApplication::applicationState() == Qt::ApplicationActive;
}
