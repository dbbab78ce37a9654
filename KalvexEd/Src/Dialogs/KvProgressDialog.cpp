// The progress dialog of slow tasks.

#include <exception>
#include "Frame/KvEditorFrame.h"
#include "Host/KvProgram.h"
#include "Main/KvEditorGlobals.h"
#include "Main/KvToolWindow.h"

constexpr INT ID_Bar = 1087, ID_Text = 1088, ID_CancelWork = 1090;

static constexpr FDialogItem Items[] = {
    {ITEM_Label, ID_Text, 7, 8, 236, 10},
    {ITEM_ProgressBar, ID_Bar, 7, 22, 236, 12},
    {ITEM_Button, ID_CancelWork, 100, 41, 50, 14, TEXT("Cancel"), CONTROL_Disabled},
};
static constexpr FDialogTemplate Dialogs[] = {{162, TEXT("Progress"), TEXT("Progress"), 250, 62, Items}};
static const FProgramTables Tables({.Dialogs = Dialogs});

// The progress dialog appears only after a task has taken half a second, so that short tasks don't make it
// flash up.
class WDlgProgress : public WDialog, public FProgressDialog
{
    KV_WINDOW_CLASS(WDlgProgress, "KalvexEd")
public:
    explicit WDlgProgress(WWindow* InOwnerWindow)
        : WDialog(TEXT("Progress"), 162, InOwnerWindow)
        , CancelButton(this, ID_CancelWork, FDelegate(this, &WDlgProgress::OnCancel))
    {
    }

    void OnInitDialog() override { GetItem<WProgressBar>(ID_Bar).SetRange(0, 100); }
    void OnClose() override {} // the user can't close the dialog; the task closes it
    void OnCancel() {}

    // Begins a task. A nested task only changes the text: the half second until the dialog appears counts
    // from the start of the outer task.
    void Show(const TCHAR* Task) override
    {
        if (!std::exchange(IsWorking, 1))
            Start = appSeconds();
        Update(Task, 0);
    }

    // Shows the progress. Paints windows but handles no input, so that no command can run on a half-built
    // level. Limits how often it paints, so tasks can call this in every step.
    void Update(const TCHAR* Text, INT Percent) override
    {
        constexpr FLOAT MinInterval = 0.05f;
        if (!IsLong() || (ShownText == Text && (appSeconds() - LastPaint).GetFloat() < MinInterval))
            return;
        ShownText = Text;
        GetControl(ID_Text)->SetText(Text);
        GetItem<WProgressBar>(ID_Bar).SetPos(Percent);
        if (!IsShown)
            WDialog::Show(1);
        PumpPainting();
        LastPaint = appSeconds();
    }

    // Ends the task. After a long task, discards the clicks and key presses that the user made meanwhile.
    void Hide() override
    {
        if (IsLong() && !std::uncaught_exceptions())
            PumpPainting();
        IsWorking = 0;
        if (IsShown)
            WDialog::Show(0);
    }

protected:
    void* CreateNative(void* Parent, DWORD Style) override
    {
        return WDialog::CreateNative(Parent, Style | WS_NoFocus); // opens without taking the keyboard focus
    }

private:
    UBOOL IsLong() const { return (appSeconds() - Start).GetFloat() >= 0.5f; }

    WButton CancelButton;
    FTime Start, LastPaint;
    FString ShownText;
    UBOOL IsWorking = 0;
};

static void Open()
{
    WDlgProgress* Dialog = new WDlgProgress(GEditorFrame);
    Dialog->DoModeless(0);
    GProgramWarn.ProgressDialog = Dialog;
    GDlgProgress = Dialog;
}

static void Close()
{
    GProgramWarn.ProgressDialog = nullptr;
    delete std::exchange(GDlgProgress, nullptr);
}

static const FToolWindow Tool(TOOL_Progress, Open, Close);
