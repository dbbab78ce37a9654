// Track bars, scroll bars and progress bars.

#include <QProgressBar>
#include <QScrollBar>
#include <QSlider>
#include "KvConnect.h"

// Functions of track bars and scroll bars

void WSlider::SetRange(INT Min, INT Max)
{
    // Does nothing if there is no native slider. Qt also moves the current value into the new
    // range, so a position of 15 becomes 10 when the range is set to 0 to 10.
    if (const TSignalBlockedWidget<QAbstractSlider> Slider(*this); Slider)
        Slider->setRange(Min, Max);
}

void WSlider::SetPos(INT Pos)
{
    // Qt limits the value to the current range, so the range has to be set first: with a range of
    // 0 to 10, SetPos(15) ends at 10.
    if (const TSignalBlockedWidget<QAbstractSlider> Slider(*this); Slider)
        Slider->setValue(Pos);
}

INT WSlider::GetPos()
{
    const TSignalBlockedWidget<QAbstractSlider> Slider(*this);
    // A result of 0 can also mean that there is no native slider.
    return Slider ? Slider->value() : 0;
}

void* WTrackBar::CreateNative(void* Parent, DWORD Style)
{
    const bool IsVertical = Style & CONTROL_Vertical;
    QSlider* Slider = new QSlider(IsVertical ? Qt::Vertical : Qt::Horizontal, AsParent(Parent));
    Slider->setTickPosition(IsVertical ? QSlider::TicksBothSides : QSlider::TicksBelow);
    Slider->setInvertedAppearance(IsVertical); // a vertical track bar has its lowest value at the top
    Connect(Slider, &QSlider::valueChanged, &WTrackBar::ChangeDelegate);
    return Slider;
}

void WTrackBar::SetTicFreq(INT Steps)
{
    if (const TSignalBlockedWidget<QSlider> Slider(*this); Slider)
        Slider->setTickInterval(Steps);
}

void* WScrollBar::CreateNative(void* Parent, DWORD Style)
{
    QScrollBar* Bar =
        new QScrollBar(Style & CONTROL_Vertical ? Qt::Vertical : Qt::Horizontal, AsParent(Parent));
    Bar->setFocusPolicy(Qt::NoFocus);
    Connect(Bar, &QScrollBar::valueChanged, &WScrollBar::ChangeDelegate);
    return Bar;
}

void* WVScrollBar::CreateNative(void* Parent, DWORD Style)
{
    // Adding the flag here makes the bar vertical, whatever style the caller passes.
    return WScrollBar::CreateNative(Parent, Style | CONTROL_Vertical);
}

void WScrollBar::SetRange(INT Min, INT Max)
{
    WSlider::SetRange(Min, Max);
    // A range without length leaves nothing to scroll, so SetRange(0, 0) disables the bar and
    // SetRange(0, 5) enables it.
    EnableWindow(Min < Max);
}

void WScrollBar::SetSteps(INT Line, INT Page)
{
    if (const TSignalBlockedWidget<QScrollBar> Bar(*this); Bar)
    {
        Bar->setSingleStep(Line);
        // The page step also determines the handle's length: with a range of 0 to 90, a page of 10
        // gives 10 / (90 + 10), a tenth of the groove.
        Bar->setPageStep(Page);
    }
}

// Functions of progress bars

void* WProgressBar::CreateNative(void* Parent, DWORD Style)
{
    QProgressBar* Bar = new QProgressBar(AsParent(Parent));
    Bar->setTextVisible(false);
    return Bar;
}

void WProgressBar::SetRange(INT Min, INT Max)
{
    if (const TSignalBlockedWidget<QProgressBar> Bar(*this); Bar)
        Bar->setRange(Min, Max);
}

void WProgressBar::SetPos(INT Pos)
{
    // Unlike a slider, QProgressBar ignores a value outside of its range: with a range of 0 to
    // 100, SetPos(101) leaves the bar as it was.
    if (const TSignalBlockedWidget<QProgressBar> Bar(*this); Bar)
        Bar->setValue(Pos);
}
