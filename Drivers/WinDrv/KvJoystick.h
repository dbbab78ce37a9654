#pragma once

#include "KvTypes.h"

// The first joystick of this machine. It may be plugged in at any time.
class FJoystick
{
public:
    static constexpr INT NumAxes = 6, NumButtons = 16;

    ~FJoystick() { Close(); }
    void Close();

    // Reads what has happened. Buttons that changed are told to OnButton, with their number.
    template<class T>
    void Poll(T OnButton)
    {
        for (INT Button; ReadChange(Button);)
            if (Button >= 0)
                OnButton(Button, (ButtonsDown >> Button & 1) != 0);
    }
    FLOAT GetAxis(INT Axis) const { return Axes[Axis]; } // -1 to 1

private:
    UBOOL Open();
    UBOOL ReadChange(INT& Button); // -1: something else has changed

    INT File = -1;
    INT PollsToWait = 0; // before it is looked for again
    FLOAT Axes[NumAxes] = {};
    DWORD ButtonsDown = 0;
};
