#pragma once
// The log window.

#include "KvWindow.h"

// Shows the log's lines, and hands what is typed to a command executor. Lines of event Title become its caption. What
// another start of the program hands over arrives here, too: see KvInstance.h.
class WINDOW_API WLog : public WWindow, public FOutputDevice
{
    KV_WINDOW_CLASS(WLog, "Window")
public:
    WLog(const TCHAR* InLogFilename, FName InPersistentName, WWindow* InOwnerWindow = nullptr);

    void OpenWindow(UBOOL bShow); // from here on it gets the log's lines
    void SetExec(FExec* InExec) { Exec = InExec; }

    using WWindow::Serialize;
    void Serialize(const TCHAR* Text, EName Event) override;

    // The rest of a command line. Its first word is where the player wants to go; nothing else is heeded.
    virtual void OnCopyData(const TCHAR* Text);

    void OnDestroy() override;
    void OnClose() override { Show(0); }
    void OnShowWindow(UBOOL Show) override;
    void OnCommand(INT Command) override;

protected:
    void* CreateNative(void* Parent, DWORD Style) override;

private:
    void ReadLogFile();
    void ShowLines();
    void ExecTyped();

    const FString LogFilename;
    FExec* Exec = nullptr;
    std::u16string Waiting; // lines that the window doesn't show yet
    UBOOL bPosted = 0;
};
extern WINDOW_API WLog* GLogWindow;
