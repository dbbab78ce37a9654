#pragma once

#include "Core.h"

// Fatal errors. The first one is logged and heads the error history. Inside the program's outer guard it then
// unwinds as an exception, so that every guard adds its name; elsewhere it ends the program.
class FOutputDeviceErrorWindows : public FOutputDeviceError
{
public:
    void Serialize(const TCHAR* Message, EName Event) override;
    void HandleError() override; // shows the error history to the user

private:
    INT ErrorPos = 0; // where the message ends in the error history
    EName ErrorType = NAME_None;
};
