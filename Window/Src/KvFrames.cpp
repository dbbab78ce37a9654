// Frames of windows (menu bars and borders), and moving a window into another one.

#include <QCloseEvent>
#include <QGuiApplication>
#include <QPointer>
#include <QScreen>
#include "KvNative.h"

// Functions for window frames. A frame is a widget around the widget of a window. It adds a menu bar to a
// top-level window, or a border with a title bar to a child window.

QWidget* FNative::GetFrame(const WWindow& Window)
{
    QWidget* Widget = Get(Window);
    QWidget* Parent = Widget ? Widget->parentWidget() : nullptr;
    return Parent && Parent->property(FNativeFrame::FrameProperty).isValid() ? Parent : Widget;
}

template<class TBase>
QWidget* TNativeFrame<TBase>::GetInner()
{
    if constexpr (std::is_same_v<TBase, QMainWindow>)
        return this->centralWidget();
    else
        return this->widget();
}

// Keeps the keyboard focus where it is when the top-level window is activated or deactivated. Otherwise each
// frame inside of that window would take the focus.
template<class TBase>
bool TNativeFrame<TBase>::event(QEvent* Event)
{
    const UBOOL IsActivation =
        Event->type() == QEvent::WindowActivate || Event->type() == QEvent::WindowDeactivate;
    if (!IsActivation || this->isWindow())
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
void TNativeFrame<TBase>::keyPressEvent(QKeyEvent* Event)
{
    TBase::keyPressEvent(Event);
    if (!Event->isAccepted() && this->isWindow())
        FNative::PassKeyToOwner(this, Event);
}

template<class TBase>
void TNativeFrame<TBase>::mousePressEvent(QMouseEvent* Event)
{
    if (!this->isWindow())
        this->raise();
    TBase::mousePressEvent(Event);
}

void FNative::PutIntoFrame(QWidget* Widget, QWidget* Parent, DWORD Style)
{
    if (Style & WS_Caption)
    {
        FNativeChildFrame* Frame = new FNativeChildFrame(Parent);
        Frame->setSystemMenu(nullptr); // shortcuts of the system menu would conflict with the program's
        Frame->setProperty(FNativeFrame::FrameProperty, true);
        Frame->setWidget(Widget);
        Frame->setAttribute(Qt::WA_DeleteOnClose, false);
        return;
    }
    FNativeFrame* Frame = new FNativeFrame(Parent, GetFlags(Parent, Style));
    Frame->setProperty(FNativeFrame::FrameProperty, true);
    Frame->setCentralWidget(Widget);
}

void WWindow::SetCaptioned(UBOOL Captioned)
{
    QWidget* Frame = FNative::GetFrame(*this);
    if (!Frame || Frame == FNative::Get(*this))
        return;
    Frame->setWindowFlag(Qt::FramelessWindowHint, !Captioned);
    Frame->show();
}

// Functions that move a window into another one and out again

// Makes the parent widgets forget that Widget, or a widget inside of it, had the focus last. Otherwise the
// toolkit would give the focus to that widget even after it was moved to another window or destroyed.
void FNative::ForgetFocus(QWidget* Widget)
{
    for (const QWidget* Ancestor = Widget->parentWidget(); Ancestor; Ancestor = Ancestor->parentWidget())
        if (QWidget* Focused = Ancestor->focusWidget(); Focused && Widget->isAncestorOf(Focused))
            Focused->clearFocus();
}

struct FTopLevelState
{
    QPointer<QWidget> Parent;
    Qt::WindowFlags Flags;
    QPoint Position;
    QSize Size;
};

void WWindow::SetParent(FWindowHandle Parent)
{
    QWidget* Frame = FNative::GetFrame(*this);
    QWidget* NewParent = FNative::Get(Parent);
    if (!Frame || (!NewParent && !TopLevelState))
        return;
    const bool IsShown = !Frame->isHidden();
    FNative::ForgetFocus(Frame);
    if (NewParent)
    {
        if (!TopLevelState)
            TopLevelState = std::make_shared<FTopLevelState>(Frame->parentWidget(), Frame->windowFlags(),
                                                             Frame->pos(), Frame->size());
        Frame->setParent(NewParent, Qt::Widget);
    }
    else
    {
        const auto Before = std::exchange(TopLevelState, nullptr);
        Frame->setParent(Before->Parent, Before->Flags);
        Frame->resize(Before->Size);
        Frame->move(Before->Position);
    }
    Frame->setVisible(IsShown);
    FNative::ThrowCaughtError();
}

// Functions that save and restore a window's position

void WWindow::LoadPlacement(const TCHAR* Filename)
{
    FWindowRect Rect = GetWindowRect();
    const UBOOL HasPosition = GConfig->GetInt(*PersistentName, TEXT("X"), Rect.X, Filename) &&
                              GConfig->GetInt(*PersistentName, TEXT("Y"), Rect.Y, Filename);
    GConfig->GetInt(*PersistentName, TEXT("W"), Rect.XL, Filename);
    GConfig->GetInt(*PersistentName, TEXT("H"), Rect.YL, Filename);
    QWidget* Widget = FNative::GetFrame(*this);
    if (!Widget)
        return;
    // Ignores a stored window position on a screen that no longer exists, and fits a size from a larger screen.
    const QScreen* Screen =
        HasPosition ? QGuiApplication::screenAt(QPoint(Rect.X + Rect.XL / 2, Rect.Y)) : nullptr;
    Widget->resize(QSize(Rect.XL, Rect.YL).boundedTo((Screen ? Screen : Widget->screen())->availableSize()));
    if (Screen)
        Widget->move(Rect.X, Rect.Y);
}

void WWindow::SavePlacement(const TCHAR* Filename)
{
    const QWidget* Widget = FNative::GetFrame(*this);
    if (!Widget || Widget->windowState() != Qt::WindowNoState)
        return;
    const FWindowRect Rect = TopLevelState
                                 ? FWindowRect{TopLevelState->Position.x(), TopLevelState->Position.y(),
                                               TopLevelState->Size.width(), TopLevelState->Size.height()}
                                 : GetWindowRect();
    GConfig->SetInt(*PersistentName, TEXT("X"), Rect.X, Filename);
    GConfig->SetInt(*PersistentName, TEXT("Y"), Rect.Y, Filename);
    GConfig->SetInt(*PersistentName, TEXT("W"), Rect.XL, Filename);
    GConfig->SetInt(*PersistentName, TEXT("H"), Rect.YL, Filename);
}
