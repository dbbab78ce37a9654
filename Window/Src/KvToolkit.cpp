// The toolkit: how it starts, and how everything looks.

#include <QApplication>
#include <QProxyStyle>
#include <QScreen>
#include <QThread>
#include <clocale>
#include "KvNative.h"

// Messages of the toolkit go to the log, which its own threads can't write to.
static void LogToolkitMessage(QtMsgType, const QMessageLogContext&, const QString& Text)
{
    if (!qApp || QThread::currentThread() == qApp->thread())
        GLog->Log(FromNativeText(Text));
}

// The Alt key alone doesn't lead into the menu: it is held with others in views. Scroll bars have no menu, as that would run
// a loop of the toolkit's own. Tool tips come up also while another window of the program has the keys.
class FQuietStyle : public QProxyStyle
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
    // Without a display the first of them fails. The program's own switches are none of the toolkit's.
    static std::string Args[] = {appToUtf8(appPackage()), "-platform", "xcb;offscreen"};
    static char* ArgList[] = {Args[0].data(), Args[1].data(), Args[2].data(), nullptr};
    static int ArgCount = qEnvironmentVariableIsSet("QT_QPA_PLATFORM") ? 1 : 3;
    qInstallMessageHandler(LogToolkitMessage);
    // Else a child window that is moved takes its picture along, with pieces of whatever lay over it.
    qputenv("QT_NO_FAST_MOVE", "1");
    new QApplication(ArgCount, ArgList); // stays: static objects may use it until the process has ended
    setlocale(LC_NUMERIC, "C");          // which it changed
    QApplication::setQuitOnLastWindowClosed(false);
    QApplication::setStartDragDistance(MAXINT); // dragging a text would run a loop of its own
    QApplication::setStyle(new FQuietStyle(QStringLiteral("Fusion")));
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
