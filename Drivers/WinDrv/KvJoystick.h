#pragma once

#include "Base/KvTypes.h"

// The first joystick of this machine. It can be plugged in or removed at any time.
class FJoystick
{
public:
    static constexpr INT NumAxes = 6, NumButtons = 16;

    ~FJoystick() { Close(); }
    void Close();

    // Reads the joystick's pending events. Calls OnButton with the number of each button that has changed.
    template<class T>
    void Poll(T OnButton)
    {
        for (INT Button; ReadChange(Button);)
            if (Button >= 0)
                OnButton(Button, (ButtonsDown >> Button & 1) != 0);
    }
    FLOAT GetAxis(INT Axis) const; // position of a joystick axis, from -1 to 1; 0 near the centre

private:
    UBOOL Open();
    UBOOL ReadChange(INT& Button); // reads a joystick event; sets Button to -1 if it isn't from a button

    INT File = -1;
    INT PollsToWait = 0; // number of polls until the next search for a joystick
    FLOAT Axes[NumAxes] = {};
    DWORD ButtonsDown = 0;
};
