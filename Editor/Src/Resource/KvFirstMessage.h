#pragma once
// An output device that stores the first message written to it. Factories and exporters report failures only
// to such a device, and commands need the text for their own error message.

#include "Core.h"

class FFirstMessageDevice final : public FFeedbackContext
{
public:
    void Serialize(const TCHAR* Text, EName Event) override
    {
        if (!First)
            First = Text;
    }
    UBOOL YesNo(const TCHAR* Question) override { return GWarn->YesNo(Question); }
    UBOOL BeginSlowTask(const TCHAR* Task, UBOOL StatusWindow, UBOOL Cancelable) override
    {
        return GWarn->BeginSlowTask(Task, StatusWindow, Cancelable);
    }
    void EndSlowTask() override { GWarn->EndSlowTask(); }
    UBOOL StatusUpdate(INT Numerator, INT Denominator, const TCHAR* Text) override
    {
        return GWarn->StatusUpdate(Numerator, Denominator, Text);
    }
    void SetContext(void* Context) override {}

    FString First;
};
