/*
 * Shows prompts, questions and the progress of long operations on the desktop, and writes other
 * messages to the log. Slow tasks can nest: SlowTaskCount counts the BeginSlowTask calls that are
 * still open, and GIsSlowTask, which StatusUpdate tests, stays set until as many EndSlowTask calls
 * have been made.
 */
#include "Host/FFeedbackContextWindows.h"

void FFeedbackContextWindows::Serialize(const TCHAR* Text, EName Event)
{
    guard(FFeedbackContextWindows::Serialize);
    if (Event == NAME_UserPrompt && (GIsClient || GIsEditor))
        GDesktop->MessageBox(Text, LocalizeError("Warning", TEXT("Core")), MESSAGEBOX_Note);
    else
        GLog->Log(NAME_Warning, Text);
    unguard;
}

UBOOL FFeedbackContextWindows::YesNo(const TCHAR* Question)
{
    guard(FFeedbackContextWindows::YesNof);
    // Without a client or editor no box is shown, and the answer is no.
    return (GIsClient || GIsEditor) &&
           GDesktop->MessageBox(Question, LocalizeError("Question", TEXT("Core")), MESSAGEBOX_YesNo);
    unguard;
}

UBOOL FFeedbackContextWindows::BeginSlowTask(const TCHAR* Task, UBOOL StatusWindow, UBOOL Cancelable)
{
    guard(FFeedbackContextWindows::BeginSlowTask);
    if (ProgressDialog)
        ProgressDialog->Show(Task);
    return GIsSlowTask = ++SlowTaskCount > 0;
    unguard;
}

void FFeedbackContextWindows::EndSlowTask()
{
    guard(FFeedbackContextWindows::EndSlowTask);
    checktext(SlowTaskCount > 0, "SlowTaskCount>0");
    GIsSlowTask = --SlowTaskCount > 0;
    // Ending an inner task lowers the count from 2 to 1, so the dialog stays for the outer one.
    if (ProgressDialog && !GIsSlowTask)
        ProgressDialog->Hide();
    unguard;
}

UBOOL FFeedbackContextWindows::StatusUpdate(INT Numerator, INT Denominator, const TCHAR* Text)
{
    guard(FFeedbackContextWindows::StatusUpdatef);
    // The product needs 64 bits, as Numerator * 100 exceeds an INT from 21474837 on. A Denominator
    // of 0 gives 0 percent.
    if (ProgressDialog && GIsSlowTask)
        ProgressDialog->Update(Text, Denominator ? INT(SQWORD(Numerator) * 100 / Denominator) : 0);
    return 1;
    unguard;
}
