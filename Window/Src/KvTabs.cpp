// Tabs and tool bars.

#include <QAction>
#include <QMenu>
#include <QMouseEvent>
#include <QTabBar>
#include <QToolBar>
#include <QToolButton>
#include "KvConnect.h"
#include "KvLists.h"

// Functions of tab controls

void* WTabControl::CreateNative(void* Parent, DWORD Style)
{
    QTabBar* Bar = new QTabBar(AsParent(Parent));
    Bar->setExpanding(false);
    Bar->setDrawBase(false);
    // The delegate runs when the user selects another tab. The methods below block the bar's
    // signals, so their callers must themselves update whatever depends on the selection.
    Connect(Bar, &QTabBar::currentChanged, &WTabControl::SelectionChangeDelegate);
    return Bar;
}

void WTabControl::AddTab(const TCHAR* Text, INT Value)
{
    // The bar selects the first added tab by itself. Blocking the signals keeps this from running
    // the delegate.
    if (const TSignalBlockedWidget<QTabBar> Bar(*this); Bar)
        Bar->setTabData(Bar->addTab(ToNativeText(Text)), Value);
}

void WTabControl::Empty()
{
    if (const TSignalBlockedWidget<QTabBar> Bar(*this); Bar)
        while (Bar->count())
            Bar->removeTab(0);
}

INT WTabControl::GetCount()
{
    const TSignalBlockedWidget<QTabBar> Bar(*this);
    return Bar ? Bar->count() : 0;
}

FString WTabControl::GetString(INT Index)
{
    const TSignalBlockedWidget<QTabBar> Bar(*this);
    return Bar ? FromNativeText(Bar->tabText(Index)) : FString();
}

// An index without a tab gives 0, the same as a tab that stores 0.
INT WTabControl::GetlParam(INT Index)
{
    const TSignalBlockedWidget<QTabBar> Bar(*this);
    return Bar ? Bar->tabData(Index).toInt() : 0;
}

// If several tabs store the same value, the first one is found.
INT WTabControl::GetIndexFromlParam(INT Value)
{
    for (INT i = 0; i < GetCount(); i++)
        if (GetlParam(i) == Value)
            return i;
    return INDEX_NONE;
}

INT WTabControl::GetCurrent()
{
    const TSignalBlockedWidget<QTabBar> Bar(*this);
    return Bar ? Bar->currentIndex() : INDEX_NONE;
}

void WTabControl::SetCurrent(INT Index)
{
    if (const TSignalBlockedWidget<QTabBar> Bar(*this); Bar)
        Bar->setCurrentIndex(Index);
}

// Functions of tool bars

static QToolBar* GetBar(const WToolBar& Window)
{
    return static_cast<QToolBar*>(FNative::Get(Window));
}

// Opens the menu with the buttons for which a tool bar has no room, and returns at once. The toolkit itself
// would wait in an event loop until the menu is closed. Errors of event handlers would be reported only after
// that, because only PumpMessages reports them.
class FOverflowMenuFilter : public QObject
{
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject* Target, QEvent* Event) override
    {
        // The cast relies on CreateNative, which installs this filter on a QToolButton only.
        const QToolButton* Button = static_cast<QToolButton*>(Target);
        const UBOOL IsPress =
            Event->type() == QEvent::MouseButtonPress || Event->type() == QEvent::MouseButtonDblClick;
        if (!IsPress || !Button->menu())
            return false;
        if (static_cast<QMouseEvent*>(Event)->button() == Qt::LeftButton)
            Button->menu()->popup(Button->mapToGlobal(Button->rect().bottomLeft()));
        // Also swallows presses of the other mouse buttons, so the button's own handler gets no
        // press while it has a menu.
        return true;
    }
};

void* WToolBar::CreateNative(void* Parent, DWORD Style)
{
    QToolBar* Bar = new QToolBar(AsParent(Parent));
    Bar->setMovable(false);
    Bar->setAutoFillBackground(true); // covers anything that the owner window has drawn behind the tool bar
    // Finds the overflow button by the name that the toolkit gives it. Without a match, the
    // toolkit's own handling stays in place. The button owns the filter and deletes it.
    if (QToolButton* More = Bar->findChild<QToolButton*>(QStringLiteral("qt_toolbar_ext_button")))
        More->installEventFilter(new FOverflowMenuFilter(More));
    return Bar;
}

void WToolBar::SetButtons(std::span<const FToolButton> Buttons, const CBitmap& Strip, INT PictureSize)
{
    QToolBar* Bar = GetBar(*this);
    if (!Bar)
        return;
    Bar->clear();
    Bar->setIconSize(QSize(PictureSize, PictureSize));
    for (const FToolButton& Button : Buttons)
    {
        // Command 0 marks a separator, so no real button can use that number.
        if (!Button.Command)
        {
            Bar->addSeparator();
            continue;
        }
        // The strip holds square pictures side by side. With a PictureSize of 16, picture 3 starts
        // at x = 48.
        const QImage Cell =
            Strip ? FNative::Get(Strip)->copy(Button.Picture * PictureSize, 0, PictureSize, PictureSize)
                  : QImage();
        QAction* Action = Bar->addAction(QIcon(QPixmap::fromImage(Cell)), ToNativeText(Button.ToolTip));
        Action->setData(Button.Command);
        Bar->widgetForAction(Action)->setFocusPolicy(Qt::NoFocus);
        // Copies the command number, because the lambda outlives the loop and may outlive the
        // caller's array.
        const auto Post = [Command = Button.Command](WWindow& Window)
        {
            if (Window.OwnerWindow)
                PostCommand(Window.OwnerWindow->hWnd, Command);
        };
        // Bar is also the context object, so the connection ends when the bar is deleted.
        QObject::connect(Action, &QAction::triggered, Bar, [=] { FNative::Dispatch(Bar, 0, Post); });
    }
}

INT WToolBar::GetHeight()
{
    // This is the height that the bar asks for, which can differ from its present one.
    const QToolBar* Bar = GetBar(*this);
    return Bar ? Bar->sizeHint().height() : 0;
}
