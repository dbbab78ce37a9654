#pragma once
// Stores the first message of a factory or exporter. On failure these write a message to a device and return
// nothing; the command needs it for its own error.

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
