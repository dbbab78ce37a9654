#include <QApplication>
#include <QPointer>
#include <QTimer>
#include "KvControls.h"
#include "KvMenu.h"
#include "KvNative.h"

TArray<WWindow*> WWindow::_Windows;
// PumpMessages deletes these window objects, because their native windows were destroyed.
static TArray<WWindow*> DestroyedWindows;

void MakeWindowClassName(TCHAR* Result, const TCHAR* Name)
{
    guard(MakeWindowClassName);
    appSprintf(Result, WINDOW_ClassNameSize, TEXT("%sKalvex%s"), appPackage(), Name);
    unguard;
}

// Functions that construct, destroy and find window objects

WWindow::WWindow(FName InPersistentName, WWindow* InOwnerWindow)
    : PersistentName(InPersistentName)
    , OwnerWindow(InOwnerWindow)
{
    // Makes the name permanent. Otherwise the garbage collector could free it while the window is closed,
    // because it looks for used names only in open windows.
    PersistentName.SetFlags(RF_Native);
}

WWindow::~WWindow()
{
    MaybeDestroy();
    for (WControl* Control : Controls)
        Control->OwnerWindow = nullptr;
    FNative::RemoveFromList(DestroyedWindows, this);
}

void WWindow::Serialize(FArchive& Ar)
{
    Ar << PersistentName;
}

WWindow* WWindow::Find(FWindowHandle Handle)
{
    for (WWindow* Window : _Windows)
        if (Window->hWnd == Handle)
            return Window;
    return nullptr;
}

void FNative::RemoveFromList(TArray<WWindow*>& Windows, WWindow* Window)
{
    Windows.RemoveItem(Window);
    if (!Windows.Num())
        Windows.Empty(); // frees the list's memory now, as the allocator can be destroyed before this library
}

WWindow* FNative::Find(const QWidget* Widget)
{
    for (WWindow* Window : WWindow::_Windows)
        if (Window->Native == Widget)
            return Window;
    return nullptr;
}

// Returns a window inside of the widget, or null if there is none. If windows are nested, returns the outer
// one. Callers destroy the returned window, and a window must be destroyed before those inside of it.
WWindow* FNative::FindChildWindow(const QWidget* Widget)
{
    for (const QWidget* Inner : Widget->findChildren<QWidget*>())
        if (WWindow* Window = Find(Inner))
            return Window;
    return nullptr;
}

QWidget* FNative::Get(FWindowHandle Handle)
{
    WWindow* Window = Handle ? WWindow::Find(Handle) : nullptr;
    return Window ? Get(*Window) : nullptr;
}

// Functions that create and destroy the native window

void WWindow::PerformCreateWindowEx(const TCHAR* Title, DWORD Style, INT X, INT Y, INT XL, INT YL,
                                    FWindowHandle Parent)
{
    guard(WWindow::PerformCreateWindowEx);
    checktext(!hWnd, "!hWnd");
    static FWindowHandle LastHandle = 0;
    const UBOOL IsFramed = Style & (WS_Menu | WS_Caption);
    QWidget* Widget = static_cast<QWidget*>(
        CreateNative(IsFramed ? nullptr : FNative::Get(Parent), IsFramed ? Style | WS_Child : Style));
    if (IsFramed)
        FNative::PutIntoFrame(Widget, FNative::Get(Parent), Style);
    Native = Widget;
    hWnd = ++LastHandle;
    _Windows.AddItem(this);

    TCHAR ClassName[WINDOW_ClassNameSize];
    GetWindowClassName(ClassName);
    Widget->setObjectName(ToNativeText(ClassName));
    Widget->setProperty("Handle", hWnd); // tests find windows by this property, and controls by "Id"
    SetText(Title);
    QWidget* Frame = FNative::GetFrame(*this);
    Frame->resize(XL, YL);
    if (X != WINDOW_DefaultPosition)
        Frame->move(X, Y);
    OnCreate();
    if (Style & WS_Visible)
        Show(1);
    unguard;
}

void* WWindow::CreateNative(void* Parent, DWORD Style)
{
    return new FNativeWindow(static_cast<QWidget*>(Parent), Style);
}

// Calls OnDestroy while the window still exists, first for this window, then for its children. Stores
// exceptions for PumpMessages, as the caller can be a destructor.
void WWindow::MaybeDestroy()
{
    if (!hWnd)
        return;
    const FWindowHandle Handle = hWnd;
    QWidget* Widget = FNative::Get(*this);
    QWidget* Frame = FNative::GetFrame(*this);
    if (!std::exchange(IsBeingDestroyed, 1))
    {
        FNative::Dispatch(Widget, QEvent::Close, [](WWindow& Window) { Window.OnDestroy(); });
        while (WWindow* Inner = Find(Handle) ? FNative::FindChildWindow(Widget) : nullptr)
            Inner->MaybeDestroy();
        if (!Find(Handle))
            return; // a handler has deleted this window object
    }
    IsBeingDestroyed = 0;
    IsShown = 0;
    hWnd = 0;
    Native = nullptr;
    FNative::RemoveFromList(_Windows, this);
    Menu.reset();
    TopLevelState.reset();
    if (Frame != Widget)
        if (FNativeWindow* Inner = dynamic_cast<FNativeWindow*>(Widget))
            Inner->Detach();
    FNative::Discard(Frame);
    if (IsAutoDeleted)
        DestroyedWindows.AddItem(this);
    if (NotifyHook)
        NotifyHook->NotifyDestroy(this);
}

void FNative::DeleteDestroyedWindows()
{
    while (DestroyedWindows.Num())
        delete DestroyedWindows.Last(); // the destructor removes the window from the list
}

void WWindow::_CloseWindow()
{
    if (hWnd)
        OnClose();
}

// Functions for a window's text, position and visibility

// Returns the name of the widget's text property, which depends on its class.
static const char* GetTextProperty(const QWidget& Widget)
{
    for (const char* Name : {"text", "plainText", "currentText", "title"})
        if (Widget.metaObject()->indexOfProperty(Name) >= 0)
            return Name;
    return "windowTitle";
}

void WWindow::SetText(const TCHAR* Text)
{
    if (QWidget* Widget = FNative::GetFrame(*this))
        Widget->setProperty(GetTextProperty(*Widget), ToNativeText(Text));
}

FString WWindow::GetText()
{
    const QWidget* Widget = FNative::GetFrame(*this);
    return Widget ? FromNativeText(Widget->property(GetTextProperty(*Widget)).toString()) : FString();
}

// Centres a window without a given position over its owner, as some desktops would place it in a corner, over
// the owner's menu.
static void CentreOverOwner(QWidget& Widget)
{
    if (Widget.isWindow() && Widget.parentWidget() && !Widget.isVisible() &&
        !Widget.testAttribute(Qt::WA_Moved))
        Widget.move(Widget.parentWidget()->window()->geometry().center() - Widget.rect().center());
}

static constexpr const char* PreviousActiveWindow = "PreviousActiveWindow";

void WWindow::Show(UBOOL Show)
{
    QWidget* Widget = FNative::GetFrame(*this);
    if (!Widget)
        return;
    if (IsShown != Show)
    {
        IsShown = Show;
        OnShowWindow(Show);
    }
    if (Show)
        CentreOverOwner(*Widget);
    if (Show && !Widget->isVisible())
        Widget->setProperty(PreviousActiveWindow, QVariant::fromValue(QPointer(FNative::GetActiveWindow())));
    Show ? Widget->show() : FNative::Hide(Widget);
    FNative::ThrowCaughtError();
}

QWidget* FNative::GetActiveWindow()
{
    if (QWidget* Active = QApplication::activeWindow())
        return Active;
    return NextActiveWindow && NextActiveWindow->isVisible() ? NextActiveWindow.data() : nullptr;
}

// Hides a window. If it was active, activates the previously active window, or else its owner: the desktop
// may do this too late, or choose another window.
void FNative::Hide(QWidget* Widget)
{
    const UBOOL WasActive = Widget == GetActiveWindow();
    Widget->hide();
    if (!WasActive)
        return;
    NextActiveWindow = Widget->property(PreviousActiveWindow).value<QPointer<QWidget>>();
    if (!NextActiveWindow || !NextActiveWindow->isVisible())
        NextActiveWindow = Widget->parentWidget() ? Widget->parentWidget()->window() : nullptr;
    if (NextActiveWindow)
        NextActiveWindow->activateWindow();
}

void WWindow::MoveWindow(INT X, INT Y, INT XL, INT YL)
{
    QWidget* Widget = FNative::GetFrame(*this);
    if (!Widget)
        return;
    Widget->move(X, Y);
    Widget->resize(XL, YL);
    FNative::ThrowCaughtError();
}

FWindowRect WWindow::GetWindowRect()
{
    const QWidget* Widget = FNative::GetFrame(*this);
    return Widget ? FWindowRect{Widget->x(), Widget->y(), Widget->width(), Widget->height()} : FWindowRect();
}

FWindowRect WWindow::GetClientRect()
{
    const QWidget* Widget = FNative::Get(*this);
    return Widget ? FWindowRect{0, 0, Widget->width(), Widget->height()} : FWindowRect();
}

void WWindow::ScreenToClient(INT& X, INT& Y)
{
    if (const QWidget* Widget = FNative::Get(*this))
    {
        const QPoint Point = Widget->mapFromGlobal(QPoint(X, Y));
        X = Point.x();
        Y = Point.y();
    }
}

FWindowPoint WWindow::ClientToScreen(FWindowPoint Point)
{
    const QWidget* Widget = FNative::Get(*this);
    const QPoint Found = Widget ? Widget->mapToGlobal(QPoint(Point.X, Point.Y)) : QPoint();
    return {Found.x(), Found.y()};
}

FWindowPoint WWindow::GetMousePosition()
{
    const QWidget* Widget = FNative::Get(*this);
    const QPoint Point = Widget ? Widget->mapFromGlobal(FNative::GetMousePosition()) : QPoint();
    return {Point.x(), Point.y()};
}

void WWindow::InvalidateWindow()
{
    if (QWidget* Widget = FNative::Get(*this))
        Widget->update();
}

void WWindow::UpdateWindow()
{
    if (QWidget* Widget = FNative::Get(*this))
        Widget->repaint();
    FNative::ThrowCaughtError();
}

UBOOL WWindow::IsVisible()
{
    const QWidget* Widget = FNative::Get(*this);
    return Widget && Widget->isVisible() && !Widget->window()->isMinimized() &&
           !Widget->visibleRegion().isEmpty();
}

void WWindow::EnableWindow(UBOOL Enable)
{
    if (QWidget* Widget = FNative::Get(*this))
        Widget->setEnabled(Enable);
}

void WWindow::SetFullscreen(UBOOL Fullscreen)
{
    QWidget* Widget = FNative::GetFrame(*this);
    if (Widget && Fullscreen != Widget->isFullScreen())
        Widget->setWindowState(Widget->windowState() ^ Qt::WindowFullScreen);
    FNative::ThrowCaughtError();
}

UBOOL WWindow::IsFullscreen()
{
    const QWidget* Widget = FNative::GetFrame(*this);
    return Widget && Widget->isFullScreen();
}

void WWindow::SetToolTip(const TCHAR* Text)
{
    if (QWidget* Widget = FNative::Get(*this))
        Widget->setToolTip(ToNativeText(Text));
}

UBOOL WWindow::IsMaximized()
{
    const QWidget* Frame = FNative::GetFrame(*this);
    return Frame && Frame->isMaximized();
}

UBOOL WWindow::IsMinimized()
{
    const QWidget* Frame = FNative::GetFrame(*this);
    return Frame && Frame->isMinimized();
}

void WWindow::SetMaximized(UBOOL Maximized)
{
    if (QWidget* Frame = FNative::GetFrame(*this))
        Maximized ? Frame->showMaximized() : Frame->showNormal();
    FNative::ThrowCaughtError();
}

void WWindow::SetMinimized(UBOOL Minimized)
{
    QWidget* Frame = FNative::GetFrame(*this);
    if (Frame && Minimized != IsMinimized())
        Frame->setWindowState(Frame->windowState() ^ Qt::WindowMinimized);
    FNative::ThrowCaughtError();
}

void WWindow::SetTimer(INT Milliseconds)
{
    QWidget* Widget = FNative::Get(*this);
    if (!Widget)
        return;
    const QString Name = QStringLiteral("WindowTimer");
    QTimer* Timer = Widget->findChild<QTimer*>(Name, Qt::FindDirectChildrenOnly);
    if (!Timer)
    {
        Timer = new QTimer(Widget);
        Timer->setObjectName(Name);
        QObject::connect(
            Timer, &QTimer::timeout, Widget,
            [=] { FNative::Dispatch(Widget, QEvent::Timer, [](WWindow& Window) { Window.OnTimer(); }); });
    }
    Milliseconds ? Timer->start(Milliseconds) : Timer->stop();
}

// Functions for a window's mouse and keyboard, and its font

void WWindow::OnButtonDown(DWORD Button, DWORD Flags, INT X, INT Y)
{
    if (Button == MOUSE_Left)
        OnLeftButtonDown(Flags, X, Y);
    else if (Button == MOUSE_Right)
        OnRightButtonDown(Flags, X, Y);
}

void WWindow::OnButtonUp(DWORD Button, DWORD Flags, INT X, INT Y)
{
    if (Button == MOUSE_Left)
        OnLeftButtonUp(Flags, X, Y);
    else if (Button == MOUSE_Right)
        OnRightButtonUp(Flags, X, Y);
}

void WWindow::BringWindowToTop()
{
    if (QWidget* Widget = FNative::GetFrame(*this))
    {
        SetMinimized(0);
        Widget->raise();
        Widget->activateWindow();
    }
}

void WWindow::SetFocus()
{
    if (QWidget* Widget = FNative::Get(*this))
        Widget->setFocus();
    FNative::ThrowCaughtError();
}

UBOOL WWindow::HasFocus()
{
    const QWidget* Widget = FNative::Get(*this);
    return Widget && Widget->hasFocus();
}

void WWindow::SetMouseCapture(UBOOL Capture)
{
    if (FNativeWindow* Widget = dynamic_cast<FNativeWindow*>(FNative::Get(*this)))
        Widget->SetMouseCapture(Capture);
}

void WWindow::SetPointer(EPointer Pointer)
{
    if (QWidget* Widget = FNative::Get(*this))
        Widget->setCursor(Pointer == POINTER_Cross ? Qt::CrossCursor : Qt::ArrowCursor);
}

void WWindow::SetFont(EWindowFont Font)
{
    if (QWidget* Widget = FNative::Get(*this))
        Widget->setFont(GetNativeFont(Font));
}
