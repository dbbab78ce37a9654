// Messages, questions and the clipboard, for programs with windows.

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QClipboard>
#include <QMessageBox>
#include "KvNative.h"

// Overrides the base desktop's message box, clipboard and quitting with toolkit calls. The single
// static instance takes effect once InitWindowing stores it in GDesktop.
class FWindowDesktop : public FDesktop
{
public:
    UBOOL MessageBox(const TCHAR* Text, const TCHAR* Caption, EMessageBox Kind) override;
    void ClipboardCopy(const TCHAR* Text) override { QApplication::clipboard()->setText(ToNativeText(Text)); }
    FString ClipboardPaste() override { return FromNativeText(QApplication::clipboard()->text()); }
    // Only wakes the event dispatcher, so that a loop blocked waiting for events runs again and
    // can test its condition.
    void Quit() override { QAbstractEventDispatcher::instance(qApp->thread())->wakeUp(); }
};
static FWindowDesktop WindowDesktop;

UBOOL FWindowDesktop::MessageBox(const TCHAR* Text, const TCHAR* Caption, EMessageBox Kind)
{
    if (!HasScreen()) // nobody could answer
        return FDesktop::MessageBox(Text, Caption, Kind);
    struct FKind
    {
        QMessageBox::Icon Icon;
        QMessageBox::StandardButtons Buttons;
    };
    // Indexed by Kind, so the rows must keep the order of EMessageBox.
    static const FKind Kinds[] = {{QMessageBox::Information, QMessageBox::Ok},
                                  {QMessageBox::Critical, QMessageBox::Ok},
                                  {QMessageBox::Question, QMessageBox::Yes | QMessageBox::No},
                                  {QMessageBox::Question, QMessageBox::Ok | QMessageBox::Cancel}};
    QMessageBox Box(Kinds[Kind].Icon, ToNativeText(Caption), ToNativeText(Text), Kinds[Kind].Buttons,
                    QApplication::activeWindow());
    Box.setTextFormat(Qt::PlainText);
    Box.setTextInteractionFlags(Qt::TextSelectableByMouse);
    Box.setWindowModality(Qt::ApplicationModal);
    // Returns at once. The program's own message loop then runs until the box is hidden, which
    // also happens when the user closes it without pressing a button.
    Box.show();
    PumpMessagesUntil([&] { return !Box.isVisible(); });
    return Box.result() == QMessageBox::Ok || Box.result() == QMessageBox::Yes;
}

void InitWindowing()
{
    guard(InitWindowing);
    StartToolkit();
    StartWindowManager();
    // Set last, so that a message raised by the two calls above still goes to the previous
    // desktop.
    GDesktop = &WindowDesktop;
    unguard;
}
