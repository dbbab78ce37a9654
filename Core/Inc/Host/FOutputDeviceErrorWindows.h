#pragma once

#include "Core.h"

// Handles fatal errors. The first error is logged and starts the error history. If the program is inside its
// outermost guard, the error is then thrown as an exception, so that every guard on the way adds its name to
// the history. Otherwise, the error ends the program.
class FOutputDeviceErrorWindows : public FOutputDeviceError
{
public:
    void Serialize(const TCHAR* Message, EName Event) override;
    void HandleError() override; // shows the error history to the user

private:
    // The length of the error message at the beginning of GErrorHist. The call history follows it: the names
    // of the functions that were running when the error occurred.
    INT ErrorPos = 0;
    EName ErrorType = NAME_None;
};
