#pragma once
// The log window, which shows the program's log and lets the user type commands.

#include "KvWindow.h"

// Shows the log's lines, and passes typed commands to an executor. Lines with the event Title set the
// window's caption. Also receives the command lines of further starts of the program (KvInstance.h).
class WINDOW_API WLog : public WWindow, public FOutputDevice
{
    KV_WINDOW_CLASS(WLog, "Window")
public:
    WLog(const TCHAR* InLogFilename, FName InPersistentName, WWindow* InOwnerWindow = nullptr);

    void OpenWindow(UBOOL MustShow); // starts receiving the log's lines
    void SetExec(FExec* InExec) { Exec = InExec; }

    using WWindow::Serialize;
    void Serialize(const TCHAR* Text, EName Event) override;

    // Receives the command line of another start of the program, and opens the map or address that it names.
    virtual void OnCopyData(const TCHAR* Text);

    void OnDestroy() override;
    void OnClose() override { Show(0); }
    void OnShowWindow(UBOOL Show) override;
    void OnCommand(INT Command) override;

    // Ignores keys that the text fields don't use, such as Ctrl+W. Otherwise they would go to the owner: in
    // the editor, they would change the level.
    void OnKeyDown(INT) override {}

protected:
    void* CreateNative(void* Parent, DWORD Style) override;

private:
    // After a critical error, OnDestroy isn't called. So a member's destructor also ends the log's output to
    // this window.
    struct FRegistration
    {
        WLog* Window;
        ~FRegistration() { Window->StopReceivingLog(); }
    } Registration{this};

    void StopReceivingLog();
    void ReadLogFile();
    void ShowLines();
    void ExecTyped();

    const FString LogFilename;
    FExec* Exec = nullptr;
    std::u16string PendingText; // lines of the log that the window doesn't show yet
    UBOOL IsUpdatePosted = 0;
};
extern WINDOW_API WLog* GLogWindow;
