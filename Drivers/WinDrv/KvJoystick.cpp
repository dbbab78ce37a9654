/*
 * Turns events of a Linux joystick device into button changes and stored axis positions. Poll
 * calls ReadChange until it returns 0, and each call handles at most one event, opening the device
 * first if necessary. After an unplug, further calls report the held buttons as released, lowest
 * number first.
 */
#include "KvJoystick.h"
#include <fcntl.h>
#include <linux/joystick.h>
#include <unistd.h>
#include <bit>
#include <cerrno>
#include <cmath>

// A stick that is released doesn't return exactly to its centre.
FLOAT FJoystick::GetAxis(INT Axis) const
{
    constexpr FLOAT DeadZone = 0.15f;
    // Rescales the range outside the dead zone, so that the value rises from 0 without a jump:
    // 0.575 gives 0.425 / 0.85 = 0.5.
    const FLOAT Distance = std::abs(Axes[Axis]) - DeadZone;
    return Distance > 0.f ? std::copysign(Distance / (1.f - DeadZone), Axes[Axis]) : 0.f;
}

UBOOL FJoystick::Open()
{
    if (File >= 0)
        return 1;
    if (PollsToWait-- > 0)
        return 0;
    constexpr INT PollsBetweenLooks = 100;
    PollsToWait = PollsBetweenLooks;
    File = open("/dev/input/js0", O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    return File >= 0;
}

void FJoystick::Close()
{
    if (File >= 0)
        close(std::exchange(File, -1));
    // ButtonsDown keeps its bits here, because ReadChange needs them to report the releases.
    for (FLOAT& Axis : Axes)
        Axis = 0.f;
}

UBOOL FJoystick::ReadChange(INT& Button)
{
    js_event Event;
    Button = -1;
    if (File < 0 && ButtonsDown) // the joystick was unplugged while buttons were held
    {
        Button = std::countr_zero(ButtonsDown);
        ButtonsDown &= ~(1u << Button);
        return 1;
    }
    if (!Open())
        return 0;
    if (read(File, &Event, sizeof(Event)) != sizeof(Event))
    {
        if (errno == EAGAIN)
            return 0;
        Close(); // the joystick was unplugged
        return 1;
    }
    // After opening, the driver reports the initial state with JS_EVENT_INIT added to the type.
    // Axes accept it, but for buttons it doesn't count as a press.
    if ((Event.type & JS_EVENT_AXIS) && Event.number < NumAxes)
        Axes[Event.number] = Event.value / 32767.f;
    else if (Event.type == JS_EVENT_BUTTON && Event.number < NumButtons)
    {
        Button = Event.number;
        ButtonsDown = Event.value ? ButtonsDown | 1u << Button : ButtonsDown & ~(1u << Button);
    }
    return 1;
}
