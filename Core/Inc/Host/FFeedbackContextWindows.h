#pragma once

#include "Core.h"

// The progress dialog of a program with windows. Each call repaints the dialog and handles pending input.
class FProgressDialog
{
public:
    virtual void Show(const TCHAR* Task) = 0;
    virtual void Update(const TCHAR* Text, INT Percent) = 0;
    virtual void Hide() = 0;
};

// Warnings go to the log; questions, and prompts meant for the user, go to the screen.
class FFeedbackContextWindows : public FFeedbackContext
{
public:
    void Serialize(const TCHAR* Text, EName Event) override;
    UBOOL YesNo(const TCHAR* Question) override;
    UBOOL BeginSlowTask(const TCHAR* Task, UBOOL StatusWindow, UBOOL Cancelable) override;
    void EndSlowTask() override;
    UBOOL StatusUpdate(INT Numerator, INT Denominator, const TCHAR* Text) override;
    void SetContext(void* Context) override {}

    FProgressDialog* ProgressDialog = nullptr; // null in programs without a progress dialog

private:
    INT SlowTaskCount = 0;
};
