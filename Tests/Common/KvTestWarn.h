/*
 * Collects messages and questions in one list, in order of arrival, and lets slow tasks go on
 * without being cancelled. Answer must be set before the code under test asks.
 */
#pragma once
// Records warnings and questions to the user, and answers all questions with Answer.

#include "KvCoreTest.h"

class FTestWarn : public FFeedbackContext
{
public:
    void Serialize(const TCHAR* Text, EName Event) override { Lines.push_back(appToUtf8(Text)); }
    UBOOL YesNo(const TCHAR* Question) override
    {
        Lines.push_back(appToUtf8(Question));
        return Answer;
    }
    UBOOL BeginSlowTask(const TCHAR* Task, UBOOL StatusWindow, UBOOL Cancelable) override { return 1; }
    void EndSlowTask() override {}
    UBOOL StatusUpdate(INT Numerator, INT Denominator, const TCHAR* Text) override { return 1; }
    void SetContext(void* Context) override {}
    // Empties Lines as well, so the next call returns only newer entries.
    std::vector<std::string> Take() { return std::exchange(Lines, {}); }

    std::vector<std::string> Lines;
    UBOOL Answer = 1;
};
