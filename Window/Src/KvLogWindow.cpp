/*
 * Shows the engine's log in a window and runs the commands typed below it. Text collects in
 * PendingText, first from the log file and then from Serialize, and ShowLines moves it to the text
 * field in one go. While the window is shown, Serialize posts a command to itself for this;
 * otherwise the text waits for OnShowWindow. GLogHook points to the window from OpenWindow until
 * StopReceivingLog.
 */
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <QVBoxLayout>
#include "KvLogWindow.h"
#include "Base/KvNamedAddress.h"
#include "KvNative.h"

WLog* GLogWindow = nullptr;

// Commands that the log window sends to itself
enum ELogCommand : INT
{
    LOG_ShowLines,
    LOG_ExecTyped,
};

class FNativeLog : public FNativeWindow
{
public:
    FNativeLog(QWidget* Parent, DWORD Style) : FNativeWindow(Parent, Style)
    {
        constexpr INT MaxLines = 5000;
        QVBoxLayout* Layout = new QVBoxLayout(this);
        Layout->setContentsMargins({});
        Layout->setSpacing(0);
        Layout->addWidget(Lines = new QPlainTextEdit);
        Layout->addWidget(Typed = new QLineEdit);
        Lines->setReadOnly(true);
        // Beyond this number, the text field drops its oldest lines.
        Lines->setMaximumBlockCount(MaxLines);
        Lines->setFocusPolicy(Qt::ClickFocus);
        // Focus given to the window goes to the input line, so the user can type at once.
        setFocusProxy(Typed);
        // Goes through Dispatch, so that an exception thrown by a typed command is stored and
        // doesn't pass through the toolkit.
        QObject::connect(
            Typed, &QLineEdit::returnPressed, this,
            [this] { FNative::Dispatch(this, 0, [](WWindow& Window) { Window.OnCommand(LOG_ExecTyped); }); });
    }

    QPlainTextEdit* Lines;
    QLineEdit* Typed;
};

// The cast relies on CreateNative, which makes no other type of widget. Call this only while the
// widget exists, because callers don't test for null.
static FNativeLog* GetNative(WLog& Log)
{
    return static_cast<FNativeLog*>(FNative::Get(Log));
}

WLog::WLog(const TCHAR* InLogFilename, FName InPersistentName, WWindow* InOwnerWindow)
    : WWindow(InPersistentName, InOwnerWindow)
    , LogFilename(InLogFilename)
{
}

void* WLog::CreateNative(void* Parent, DWORD Style)
{
    return new FNativeLog(static_cast<QWidget*>(Parent), Style);
}

void WLog::OpenWindow(UBOOL MustShow)
{
    guard(WLog::OpenWindow);
    PerformCreateWindowEx(appPackage(), 0, WINDOW_DefaultPosition, WINDOW_DefaultPosition, 640, 400,
                          OwnerWindow ? OwnerWindow->hWnd : 0);
    LoadPlacement();
    // Must precede the setting of GLogHook: ReadLogFile replaces PendingText, and would discard
    // lines received earlier.
    ReadLogFile();
    GLogHook = this;
    Show(MustShow);
    unguard;
}

void WLog::OnDestroy()
{
    SavePlacement();
    StopReceivingLog();
}

// Clears only pointers to this object, so that another log window stays registered.
void WLog::StopReceivingLog()
{
    if (GLogHook == this)
        GLogHook = nullptr;
    if (GLogWindow == this)
        GLogWindow = nullptr;
}

// Functions that show the log's lines

// Shows lines that were logged before the window opened
void WLog::ReadLogFile()
{
    if (FArchive* Reader = GFileManager->CreateFileReader(*LogFilename))
    {
        std::string Text(Reader->TotalSize(), 0);
        Reader->Serialize(Text.data(), INT(Text.size()));
        delete Reader;
        std::erase(Text, '\r');
        // Reads the bytes as unsigned, because a signed 0xE9 would widen to 0xFFE9 instead of the
        // character 0xE9.
        const BYTE* Characters = reinterpret_cast<const BYTE*>(Text.data()); // the log file is in Latin-1
        PendingText.assign(Characters, Characters + Text.size());
    }
}

// Adds a line to the log window. While the window is hidden, only the latest lines are kept, to be shown
// later.
void WLog::Serialize(const TCHAR* Text, EName Event)
{
    constexpr size_t MaxPending = 0x20000;
    if (Event == NAME_Title)
        return SetText(Text);
    PendingText.append(FName::SafeString(Event)).append(TEXT(": ")).append(Text).append(TEXT("\n"));
    // Cuts after the first line end in the second half, so the rest starts with a whole line. If
    // that line end is at 65600, 65601 characters go. Removing about half at once makes such cuts
    // rare.
    if (PendingText.size() > MaxPending)
        PendingText.erase(0, PendingText.find(TCHAR('\n'), MaxPending / 2) + 1);
    // The flag limits this to one command in the queue: a hundred lines logged before it is
    // handled are shown by a single update.
    if (IsShown && !std::exchange(IsUpdatePosted, 1))
        PostCommand(hWnd, LOG_ShowLines);
}

void WLog::OnShowWindow(UBOOL Show)
{
    if (!Show)
        return;
    ShowLines();
    QScrollBar* Bar = GetNative(*this)->Lines->verticalScrollBar();
    Bar->setValue(Bar->maximum());
}

void WLog::ShowLines()
{
    // Reset even if there is nothing to show, or Serialize would never post again. PendingText can
    // be empty here because OnShowWindow has already shown the lines that the posted command was
    // meant for.
    IsUpdatePosted = 0;
    if (PendingText.empty())
        return;
    PendingText.pop_back(); // drops the last line end, because the text field adds one
    GetNative(*this)->Lines->appendPlainText(QString::fromUtf16(PendingText.data(), PendingText.size()));
    PendingText.clear();
}

// Functions for commands that the user types, and for command lines from other processes

void WLog::OnCommand(INT Command)
{
    if (Command == LOG_ShowLines)
        ShowLines();
    else if (Command == LOG_ExecTyped)
        ExecTyped();
}

void WLog::ExecTyped()
{
    guard(WLog::ExecTyped);
    const FString Typed = FromNativeText(GetNative(*this)->Typed->text());
    GetNative(*this)->Typed->clear();
    if (!Typed || !Exec)
        return;
    Logf(TEXT("> %s"), *Typed);
    // Passes this window as the output device, so the command's answer appears below its echo.
    if (!Exec->Exec(*Typed, *this))
        Logf(NAME_ExecWarning, LocalizeError("UnknownCommand", TEXT("Window")), *Typed);
    unguard;
}

void WLog::OnCopyData(const TCHAR* Text)
{
    guard(WLog::OnCopyData);
    // Without an address or an Exec nothing is opened, but the TakeFocus command below still runs.
    if (const FString Address = appGetNamedAddress(Text); Exec && Address)
        Exec->Exec(*(FString(TEXT("OPEN ")) + Address), *GLog);
    if (GExec)
        GExec->Exec(TEXT("TakeFocus"), *GLog);
    unguard;
}
