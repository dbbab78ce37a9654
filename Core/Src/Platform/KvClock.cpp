// Functions that read the clocks, and functions that wait.

#include <sched.h>
#include <sys/resource.h>
#include <ctime>
#include "Core.h"

void appSleep(FLOAT Seconds)
{
    const INT Milliseconds = appTrunc(Seconds * 1000.f);
    if (Milliseconds <= 0)
    {
        sched_yield();
        return;
    }
    timespec Left = {Milliseconds / 1000, Milliseconds % 1000 * 1000000};
    while (nanosleep(&Left, &Left) != 0 && errno == EINTR)
    {
    }
}

void appSystemTime(INT& Year, INT& Month, INT& DayOfWeek, INT& Day, INT& Hour, INT& Min, INT& Sec, INT& MSec)
{
    timespec Now;
    clock_gettime(CLOCK_REALTIME, &Now);
    tm Local;
    localtime_r(&Now.tv_sec, &Local);
    Year = Local.tm_year + 1900;
    Month = Local.tm_mon + 1;
    DayOfWeek = Local.tm_wday;
    Day = Local.tm_mday;
    Hour = Local.tm_hour;
    Min = Local.tm_min;
    Sec = Local.tm_sec;
    MSec = Now.tv_nsec / 1000000;
}

// Returns the time in seconds. Adds up the time between calls, so that the result stays correct when the tick
// counter wraps around.
FTime appSecondsSlow()
{
    timespec Now;
    clock_gettime(CLOCK_MONOTONIC, &Now);
    const DWORD Ticks = DWORD(Now.tv_sec * 1000 + Now.tv_nsec / 1000000);
    static DWORD LastTicks = Ticks;
    static DOUBLE Seconds = 0.0;
    Seconds += DWORD(Ticks - LastTicks) * 0.001;
    LastTicks = Ticks;
    return Seconds;
}

FTime appProcessSeconds()
{
    rusage Usage;
    if (getrusage(RUSAGE_SELF, &Usage) != 0)
        return appSeconds();
    const auto Microseconds = [](const timeval& Time)
    { return SQWORD(Time.tv_sec) * 1000000 + Time.tv_usec; };
    return DOUBLE(Microseconds(Usage.ru_utime) + Microseconds(Usage.ru_stime)) * 1e-6;
}
