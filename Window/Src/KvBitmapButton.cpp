/*
 * Shows pictures on labels and on buttons. A label hands its picture to Qt, which draws it. A
 * bitmap button paints itself: its native widget refers to the window object and reads the picture
 * and the caption's colour from there at each repaint, so a new picture needs only a repaint to
 * appear.
 */
#include <QAbstractButton>
#include <QLabel>
#include <QPainter>
#include "KvControls.h"
#include "KvNative.h"

// Functions of labels that show a picture

void WLabel::SetBitmap(const CBitmap& Bitmap)
{
    // An empty bitmap leaves the label's earlier picture in place.
    QLabel* Label = static_cast<QLabel*>(FNative::Get(*this));
    if (!Label || !Bitmap)
        return;
    Label->setScaledContents(true);
    Label->setPixmap(QPixmap::fromImage(*FNative::Get(Bitmap)));
}

// Buttons that show a picture

class FNativeBitmapButton : public QAbstractButton
{
public:
    FNativeBitmapButton(QWidget* Parent, const WBitmapButton& InButton)
        : QAbstractButton(Parent)
        , Button(InButton)
    {
        setFocusPolicy(Qt::StrongFocus);
        setAttribute(Qt::WA_Hover); // repaints when the mouse enters or leaves
    }

protected:
    void paintEvent(QPaintEvent*) override;

private:
    // The widget doesn't own this object and can outlive it. Code that reads it must first check
    // FNative::Find, as paintEvent does.
    const WBitmapButton& Button;
};

void FNativeBitmapButton::paintEvent(QPaintEvent*)
{
    if (!FNative::Find(this))
        return; // draws nothing, as the window's object has already been destroyed
    const QColor Light(255, 255, 255, 40), Dark(0, 0, 0, 90), Frame(255, 220, 160);
    QPainter Painter(this);
    if (Button.Bitmap)
        Painter.drawImage(rect(), *FNative::Get(Button.Bitmap));
    if (isDown())
        Painter.fillRect(rect(), Dark);
    else if (underMouse() && isEnabled())
        Painter.fillRect(rect(), Light);
    if (hasFocus())
    {
        Painter.setPen(Frame);
        // The outline extends one pixel beyond the rectangle's size, so a button 100 pixels wide
        // needs a width of 99 to keep the right edge visible.
        Painter.drawRect(rect().adjusted(0, 0, -1, -1));
    }

    // Draws a shadow of the caption, which makes it readable on any picture.
    const INT Shift = isDown() ? 1 : 0, Flags = Qt::AlignCenter | Qt::TextWordWrap | Qt::TextShowMnemonic;
    // Shift moves all four edges, so the caption moves without changing its line breaks: a button
    // of 100 x 30 pixels leaves 92 x 26 for it, at (4, 2), or at (5, 3) while pressed.
    const QRect Rect = rect().adjusted(4 + Shift, 2 + Shift, -4 + Shift, -2 + Shift);
    QColor Color = ToNativeColor(Button.TextColor);
    Color.setAlphaF(isEnabled() ? 1.f : 0.4f);
    // The shadow takes over the caption's alpha, so that both fade together on a disabled button.
    Painter.setPen(QColor(0, 0, 0, Color.alpha()));
    Painter.drawText(Rect.translated(1, 1), Flags, text());
    Painter.setPen(Color);
    Painter.drawText(Rect, Flags, text());
}

WBitmapButton::WBitmapButton(WWindow* InOwner, INT InId, FDelegate InClickDelegate, DWORD InTextColor)
    : WButton(InOwner, InId, std::move(InClickDelegate))
    , TextColor(InTextColor)
{
}

void* WBitmapButton::CreateNative(void* Parent, DWORD Style)
{
    QAbstractButton* Native = new FNativeBitmapButton(static_cast<QWidget*>(Parent), *this);
    ConnectClicks(Native);
    return Native;
}

void WBitmapButton::SetBitmap(const CBitmap& InBitmap)
{
    Bitmap = InBitmap;
    InvalidateWindow();
}
