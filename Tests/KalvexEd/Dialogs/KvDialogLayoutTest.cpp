// All dialogs of the program, in several font sizes: no text is cut off, and no control covers another one.

#include <QApplication>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>
#include "KvWindowFixture.h"

namespace
{
// Opens the dialogs of all window tables at three font sizes and checks their visible controls.
// GetNeededSize estimates the room for a control's text by the kind of widget. CheckLayout
// compares it with the real size, then tests whether the control stays inside its parent and
// whether it overlaps another one. Describe names the dialog and the control in the message of a
// failed check.
std::string Describe(const WWindow& Dialog, const QWidget& Control)
{
    const QVariant Text = Control.property(qobject_cast<const QGroupBox*>(&Control) ? "title" : "text");
    return appToUtf8(*const_cast<WWindow&>(Dialog).GetText()) + ", control " +
           std::to_string(Control.property("Id").toInt()) + " \"" + Text.toString().toStdString() + "\"";
}

// The size that the control's text needs
QSize GetNeededSize(const QWidget& Control)
{
    const QFontMetrics Metrics = Control.fontMetrics();
    // With this flag, the & that marks a shortcut is not measured: "&Build" is as wide as "Build".
    const auto GetTextSize = [&](QString Text) { return Metrics.size(Qt::TextShowMnemonic, Text); };
    // A label with word wrap fits its text to the width it has, so only the height can be too
    // small.
    if (const QLabel* Label = qobject_cast<const QLabel*>(&Control))
        return Label->wordWrap() ? QSize(0, Label->heightForWidth(Label->width())) : Label->sizeHint();
    if (const QPushButton* Button = qobject_cast<const QPushButton*>(&Control))
        return GetTextSize(Button->text()) + QSize(6, 2);
    if (const QGroupBox* Box = qobject_cast<const QGroupBox*>(&Control))
        return GetTextSize(Box->title()) + QSize(8, 0);
    // The hint's width includes the box beside the text. For the height, a line of text is enough.
    if (qobject_cast<const QAbstractButton*>(&Control) && Control.inherits("QCheckBox"))
        return QSize(Control.sizeHint().width(), Metrics.height());
    // Other buttons, such as radio buttons, pass with any size. The remaining controls need the
    // height of one line.
    return QSize(0, qobject_cast<const QAbstractButton*>(&Control) ? 0 : Metrics.height());
}

void CheckLayout(const WWindow& Dialog)
{
    std::vector<QWidget*> Controls;
    // Finds the widgets by the handle they share with the dialog's controls. Hidden ones can't
    // cover anything and are left out.
    for (const WControl* Control : Dialog.Controls)
        for (QWidget* Widget : QApplication::allWidgets())
            if (Widget->property("Handle") == Control->hWnd && !Widget->isHidden())
                Controls.push_back(Widget);
    for (const QWidget* Control : Controls)
    {
        const QSize Needed = GetNeededSize(*Control);
        EXPECT_TRUE(Needed.width() <= Control->width() && Needed.height() <= Control->height())
            << Describe(Dialog, *Control) << " needs " << Needed.width() << " x " << Needed.height()
            << " and has " << Control->width() << " x " << Control->height();
        EXPECT_TRUE(Control->parentWidget()->rect().contains(Control->geometry()))
            << Describe(Dialog, *Control);
        for (const QWidget* Other : Controls)
        {
            if (Other == Control || !Other->geometry().intersects(Control->geometry()))
                continue;
            // A group box may surround other controls, but only completely. One that crosses its
            // border is reported.
            const bool IsFrame =
                qobject_cast<const QGroupBox*>(Control) && Control->geometry().contains(Other->geometry());
            const bool IsFramed =
                qobject_cast<const QGroupBox*>(Other) && Other->geometry().contains(Control->geometry());
            EXPECT_TRUE(IsFrame || IsFramed)
                << Describe(Dialog, *Control) << " and " << Describe(Dialog, *Other) << " cover each other";
        }
    }
}
} // namespace

TEST_F(FWindowTest, DialogsHaveRoomForTheirTexts)
{
    Run(
        []
        {
            INT Count = 0;
            for (const INT Points : {8, 11, 16})
            {
                QFont Font = QApplication::font();
                Font.setPointSize(Points);
                // The font must be set before the dialog is created below, so that the dialog is
                // laid out with it.
                QApplication::setFont(Font);
                for (const FWindowTables* Tables = FirstProgramTables; Tables; Tables = Tables->Next)
                    for (const FDialogTemplate& Template : Tables->Dialogs)
                    {
                        WDialog Dialog(NAME_None, Template.Id);
                        Dialog.DoModeless();
                        PumpMessages();
                        CheckLayout(Dialog);
                        Count++;
                    }
            }
            // Without any template the loops would check nothing and the test would pass.
            EXPECT_GT(Count, 0);
        });
}
