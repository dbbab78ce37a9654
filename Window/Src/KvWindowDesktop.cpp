// Shows messages and questions, and accesses the clipboard, for programs with windows.

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QClipboard>
#include <QCloseEvent>
#include <QKeyEvent>
#include <QMessageBox>
#include "KvNative.h"

// Implements the desktop services with Qt. InitWindowing() installs the single static instance in
// GDesktop, once the toolkit and the window manager have been started. A question goes from
// MessageBox(), which picks icon and buttons by kind, to FNative::RunMessage(), which pumps
// messages until the dialog is hidden; the button pressed then becomes a yes or no result.
class FWindowDesktop : public FDesktop
{
public:
    UBOOL MessageBox(const TCHAR* Text, const TCHAR* Caption, EMessageBox Kind) override;
    void ClipboardCopy(const TCHAR* Text) override { QApplication::clipboard()->setText(ToNativeText(Text)); }
    FString ClipboardPaste() override { return FromNativeText(QApplication::clipboard()->text()); }
    // Sets no flag itself: it only wakes the application thread's event dispatcher, so that a wait
    // for events returns. wakeUp() may be called from any thread.
    void Quit() override { QAbstractEventDispatcher::instance(qApp->thread())->wakeUp(); }
};
static FWindowDesktop WindowDesktop;

// A message box. If MustAnswer is set, only its buttons can close it.
class FNativeMessageBox : public QMessageBox
{
public:
    using QMessageBox::QMessageBox;
    UBOOL MustAnswer = 0;

protected:
    void closeEvent(QCloseEvent* Event) override
    {
        // An ignored close event leaves the box visible, so RunMessage() keeps waiting.
        MustAnswer ? Event->ignore() : QMessageBox::closeEvent(Event);
    }
    void keyPressEvent(QKeyEvent* Event) override
    {
        if (!MustAnswer || Event->key() != Qt::Key_Escape)
            QMessageBox::keyPressEvent(Event);
    }
};

void FNative::RunMessage(QDialog& Dialog)
{
    Dialog.setWindowModality(Qt::ApplicationModal);
    Dialog.show();
    PumpMessagesUntil([&] { return !Dialog.isVisible(); });
    // If no window of the program is active now, the dialog's parent, which may be null, is noted
    // as the next one.
    NextActiveWindow = QApplication::activeWindow() ? nullptr : Dialog.parentWidget();
}

UBOOL FWindowDesktop::MessageBox(const TCHAR* Text, const TCHAR* Caption, EMessageBox Kind)
{
    // Without a display, the user couldn't see or answer a message box. The base class prints the text to the
    // terminal instead, and reads the answer there.
    if (!HasScreen())
        return FDesktop::MessageBox(Text, Caption, Kind);
    struct FKind
    {
        QMessageBox::Icon Icon;
        QMessageBox::StandardButtons Buttons;
    };
    // Indexed by Kind, so the rows must stay in the order of EMessageBox's values.
    static const FKind Kinds[] = {{QMessageBox::Information, QMessageBox::Ok},
                                  {QMessageBox::Critical, QMessageBox::Ok},
                                  {QMessageBox::Question, QMessageBox::Yes | QMessageBox::No},
                                  {QMessageBox::Question, QMessageBox::Ok | QMessageBox::Cancel},
                                  {QMessageBox::Question, QMessageBox::Yes | QMessageBox::No},
                                  {QMessageBox::Warning, QMessageBox::Yes | QMessageBox::No}};
    FNativeMessageBox Box(Kinds[Kind].Icon, ToNativeText(Caption), ToNativeText(Text), Kinds[Kind].Buttons,
                          FNative::GetActiveWindow());
    // Enter then chooses No, and the function returns 0.
    if (Kind == MESSAGEBOX_NoYes)
        Box.setDefaultButton(QMessageBox::No);
    Box.MustAnswer = Kind == MESSAGEBOX_MustAnswer;
    // Otherwise Qt could take text that looks like HTML for markup.
    Box.setTextFormat(Qt::PlainText);
    Box.setTextInteractionFlags(Qt::TextSelectableByMouse);
    FNative::RunMessage(Box);
    return Box.result() == QMessageBox::Ok || Box.result() == QMessageBox::Yes;
}

void InitWindowing()
{
    guard(InitWindowing);
    StartToolkit();
    StartWindowManager();
    GDesktop = &WindowDesktop;
    unguard;
}
