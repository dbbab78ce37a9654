#include <QCloseEvent>
#include <QGuiApplication>
#include <QPointer>
#include <QScreen>
#include <QTimer>
#include "KvControls.h"
#include "KvMenu.h"
#include "KvNative.h"

TArray<WWindow*> WWindow::_Windows;
static TArray<WWindow*> GoneWindows; // that nobody owns

void MakeWindowClassName(TCHAR* Result, const TCHAR* Name)
{
    guard(MakeWindowClassName);
    appSprintf(Result, WINDOW_ClassNameSize, TEXT("%sKalvex%s"), appPackage(), Name);
    unguard;
}

// Objects

WWindow::WWindow(FName InPersistentName, WWindow* InOwnerWindow)
    : PersistentName(InPersistentName)
    , OwnerWindow(InOwnerWindow)
{
}

WWindow::~WWindow()
{
    MaybeDestroy();
    for (WControl* Control : Controls)
        Control->OwnerWindow = nullptr;
    FNative::Forget(GoneWindows, this);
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

void FNative::Forget(TArray<WWindow*>& Windows, WWindow* Window)
{
    Windows.RemoveItem(Window);
    if (!Windows.Num())
        Windows.Empty(); // frees the memory: the allocator may end before this library does
}

WWindow* FNative::Find(const QWidget* Widget)
{
    for (WWindow* Window : WWindow::_Windows)
        if (Window->Native == Widget)
            return Window;
    return nullptr;
}

// The first that lies inside, before those in that one
WWindow* FNative::FindInside(const QWidget* Widget)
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

QWidget* FNative::GetFrame(const WWindow& Window)
{
    QWidget* Widget = Get(Window);
    QWidget* Around = Widget ? Widget->parentWidget() : nullptr;
    return Around && Around->property(FNativeFrame::Mark).isValid() ? Around : Widget;
}

template<class TBase>
QWidget* TNativeFrame<TBase>::GetInner()
{
    if constexpr (std::is_same_v<TBase, QMainWindow>)
        return this->centralWidget();
    else
        return this->widget();
}

// When the program's window loses the keys or gets them back, each frame inside it would take them from the one that has them.
template<class TBase>
bool TNativeFrame<TBase>::event(QEvent* Event)
{
    const UBOOL bActivation =
        Event->type() == QEvent::WindowActivate || Event->type() == QEvent::WindowDeactivate;
    if (!bActivation || this->isWindow())
        return TBase::event(Event);
    const QPointer<QWidget> Focused = this->window()->focusWidget();
    const bool Result = TBase::event(Event);
    if (Focused)
        Focused->setFocus();
    return Result;
}

template<class TBase>
void TNativeFrame<TBase>::closeEvent(QCloseEvent* Event)
{
    Event->ignore();
    FNative::Dispatch(GetInner(), Event->type(), [](WWindow& Window) { Window.OnClose(); });
}

template<class TBase>
void TNativeFrame<TBase>::moveEvent(QMoveEvent* Event)
{
    TBase::moveEvent(Event);
    FNative::HandleMove(GetInner());
}

template<class TBase>
void TNativeFrame<TBase>::keyPressEvent(QKeyEvent* Event)
{
    TBase::keyPressEvent(Event);
    if (!Event->isAccepted() && this->isWindow())
        FNative::HandOnKey(this, Event);
}

template<class TBase>
void TNativeFrame<TBase>::mousePressEvent(QMouseEvent* Event)
{
    if (!this->isWindow())
        this->raise();
    TBase::mousePressEvent(Event);
}

void FNative::HandleMove(QWidget* Widget)
{
    Dispatch(Widget, QEvent::Move,
             [](WWindow& Window)
             {
                 const FWindowRect Rect = Window.GetWindowRect();
                 Window.OnMove(Rect.X, Rect.Y);
             });
}

void FNative::PutIntoFrame(QWidget* Widget, QWidget* Parent, DWORD Style)
{
    if (Style & WS_Caption)
    {
        FNativeChildFrame* Frame = new FNativeChildFrame(Parent);
        Frame->setSystemMenu(nullptr); // its keys are commands of the program
        Frame->setProperty(FNativeFrame::Mark, true);
        Frame->setWidget(Widget);
        Frame->setAttribute(Qt::WA_DeleteOnClose, false);
        return;
    }
    FNativeFrame* Frame = new FNativeFrame(Parent, Style & WS_Tool ? Qt::Tool : Qt::Window);
    Frame->setProperty(FNativeFrame::Mark, true);
    Frame->setCentralWidget(Widget);
}

// The native window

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
    Widget->setProperty("Handle", hWnd); // tests find windows by it, and controls by their Id
    SetText(Title);
    QWidget* Frame = FNative::GetFrame(*this);
    Frame->resize(XL, YL);
    if (X != WINDOW_AnyPlace)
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

// OnDestroy is called while the window still stands, then those of the windows inside it. Nobody could catch an error
// where the object is being deleted: the pump throws it.
void WWindow::MaybeDestroy()
{
    if (!hWnd)
        return;
    const FWindowHandle Handle = hWnd;
    QWidget* Widget = FNative::Get(*this);
    QWidget* Frame = FNative::GetFrame(*this);
    if (!std::exchange(bDestroying, 1))
    {
        FNative::Dispatch(Widget, QEvent::Close, [](WWindow& Window) { Window.OnDestroy(); });
        while (WWindow* Inner = Find(Handle) ? FNative::FindInside(Widget) : nullptr)
            Inner->MaybeDestroy();
        if (!Find(Handle))
            return; // a handler has deleted this object
    }
    bDestroying = 0;
    bShow = 0;
    hWnd = 0;
    Native = nullptr;
    FNative::Forget(_Windows, this);
    Menu.reset();
    Outside.reset();
    if (Frame != Widget)
        if (FNativeWindow* Inner = dynamic_cast<FNativeWindow*>(Widget))
            Inner->Detach();
    FNative::Discard(Frame);
    if (bDeleteWhenGone)
        GoneWindows.AddItem(this);
    if (NotifyHook)
        NotifyHook->NotifyDestroy(this);
}

void FNative::DeleteGoneWindows()
{
    while (GoneWindows.Num())
        delete GoneWindows.Last(); // which takes itself from the list
}

void WWindow::_CloseWindow()
{
    if (hWnd)
        OnClose();
}

// Text, place and visibility

// Controls keep their text under different names.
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

// Where the program names no place, some desktops take a corner, over the menu of the window that this one belongs to.
static void ChoosePlace(QWidget& Widget)
{
    if (Widget.isWindow() && Widget.parentWidget() && !Widget.isVisible() &&
        !Widget.testAttribute(Qt::WA_Moved))
        Widget.move(Widget.parentWidget()->window()->geometry().center() - Widget.rect().center());
}

void WWindow::Show(UBOOL Show)
{
    QWidget* Widget = FNative::GetFrame(*this);
    if (!Widget)
        return;
    if (bShow != Show)
    {
        bShow = Show;
        OnShowWindow(Show);
    }
    if (Show)
        ChoosePlace(*Widget);
    Show ? Widget->show() : FNative::Hide(Widget);
    FNative::ThrowKeptError();
}

// Who hides the active window works on in the one that it belongs to. The desktop may not notice in time.
void FNative::Hide(QWidget* Widget)
{
    QWidget* Owner = Widget->isWindow() && Widget->isActiveWindow() ? Widget->parentWidget() : nullptr;
    Widget->hide();
    if (Owner)
        Owner->window()->activateWindow();
}

void WWindow::MoveWindow(INT X, INT Y, INT XL, INT YL)
{
    QWidget* Widget = FNative::GetFrame(*this);
    if (!Widget)
        return;
    Widget->move(X, Y);
    Widget->resize(XL, YL);
    FNative::ThrowKeptError();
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
        const QPoint Place = Widget->mapFromGlobal(QPoint(X, Y));
        X = Place.x();
        Y = Place.y();
    }
}

FWindowPoint WWindow::GetMousePlace()
{
    const QWidget* Widget = FNative::Get(*this);
    const QPoint Place = Widget ? Widget->mapFromGlobal(FNative::GetMousePlace()) : QPoint();
    return {Place.x(), Place.y()};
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
    FNative::ThrowKeptError();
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
    FNative::ThrowKeptError();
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

void WWindow::SetCaptioned(UBOOL Captioned)
{
    QWidget* Frame = FNative::GetFrame(*this);
    if (!Frame || Frame == FNative::Get(*this))
        return;
    Frame->setWindowFlag(Qt::FramelessWindowHint, !Captioned);
    Frame->show();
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
    FNative::ThrowKeptError();
}

void WWindow::SetMinimized(UBOOL Minimized)
{
    QWidget* Frame = FNative::GetFrame(*this);
    if (Frame && Minimized != IsMinimized())
        Frame->setWindowState(Frame->windowState() ^ Qt::WindowMinimized);
    FNative::ThrowKeptError();
}

// Into another window and out again

// The widgets around another one know which of all inside had the focus last. The toolkit lets them keep that one when it
// moves out, and turns to it even after its end.
void FNative::ForgetFocus(QWidget* Widget)
{
    for (const QWidget* Around = Widget->parentWidget(); Around; Around = Around->parentWidget())
        if (QWidget* Focused = Around->focusWidget(); Focused && Widget->isAncestorOf(Focused))
            Focused->clearFocus();
}

struct FOutside
{
    QPointer<QWidget> Parent;
    Qt::WindowFlags Flags;
    QPoint Place;
    QSize Size;
};

void WWindow::SetParent(FWindowHandle Parent)
{
    QWidget* Frame = FNative::GetFrame(*this);
    QWidget* Inside = FNative::Get(Parent);
    if (!Frame || (!Inside && !Outside))
        return;
    const bool IsShown = !Frame->isHidden();
    FNative::ForgetFocus(Frame);
    if (Inside)
    {
        if (!Outside)
            Outside = std::make_shared<FOutside>(Frame->parentWidget(), Frame->windowFlags(), Frame->pos(),
                                                 Frame->size());
        Frame->setParent(Inside, Qt::Widget);
    }
    else
    {
        const auto Before = std::exchange(Outside, nullptr);
        Frame->setParent(Before->Parent, Before->Flags);
        Frame->resize(Before->Size);
        Frame->move(Before->Place);
    }
    Frame->setVisible(IsShown);
    FNative::ThrowKeptError();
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

// Focus and mouse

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
    FNative::ThrowKeptError();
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

// Its place

void WWindow::LoadPlace(const TCHAR* Filename)
{
    FWindowRect Rect = GetWindowRect();
    const UBOOL HasPlace = GConfig->GetInt(*PersistentName, TEXT("X"), Rect.X, Filename) &&
                           GConfig->GetInt(*PersistentName, TEXT("Y"), Rect.Y, Filename);
    GConfig->GetInt(*PersistentName, TEXT("W"), Rect.XL, Filename);
    GConfig->GetInt(*PersistentName, TEXT("H"), Rect.YL, Filename);
    QWidget* Widget = FNative::GetFrame(*this);
    if (!Widget)
        return;
    Widget->resize(Rect.XL, Rect.YL);
    // The screen that it was on may be gone.
    if (HasPlace && QGuiApplication::screenAt(QPoint(Rect.X + Rect.XL / 2, Rect.Y)))
        Widget->move(Rect.X, Rect.Y);
}

void WWindow::SavePlace(const TCHAR* Filename)
{
    const QWidget* Widget = FNative::GetFrame(*this);
    if (!Widget || Widget->windowState() != Qt::WindowNoState)
        return;
    const FWindowRect Rect = Outside ? FWindowRect{Outside->Place.x(), Outside->Place.y(),
                                                   Outside->Size.width(), Outside->Size.height()}
                                     : GetWindowRect();
    GConfig->SetInt(*PersistentName, TEXT("X"), Rect.X, Filename);
    GConfig->SetInt(*PersistentName, TEXT("Y"), Rect.Y, Filename);
    GConfig->SetInt(*PersistentName, TEXT("W"), Rect.XL, Filename);
    GConfig->SetInt(*PersistentName, TEXT("H"), Rect.YL, Filename);
}
