#pragma once
// Factories and exporters write what is wrong to a device, and return nothing. This one keeps it for the command's error.

#include "Core.h"

class FComplaints final : public FFeedbackContext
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
