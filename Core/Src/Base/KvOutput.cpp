// Output devices, which receive log lines and other text.

#include "Core.h"

// Returns whether a log line is suppressed. Fatal errors are never suppressed, because the code that reports
// them relies on Log not returning. A script frame reports its fatal errors as NAME_Critical.
static UBOOL IsSuppressed(const FOutputDevice* Device, EName Event)
{
    const UBOOL IsFatal = Device == GError || (Event == NAME_Critical && Device != GLog);
    return FName::SafeSuppressed(Event) && !IsFatal;
}

void FOutputDevice::Log(EName Event, const TCHAR* Text)
{
    if (!IsSuppressed(this, Event))
        Serialize(Text, Event);
}

void FOutputDevice::Log(EName Event, const FString& Text)
{
    Log(Event, *Text);
}

void FOutputDevice::LogFormatted(EName Event, const TCHAR* Format, const FFormatArgs& Args)
{
    if (IsSuppressed(this, Event) || IsDiscarding())
        return;
    TCHAR Text[4096];
    appGetVarArgs(Text, 4096, Format, Args);
    Serialize(Text, Event);
}

// The output devices that are used until appInit sets those of the host.

class FDiscardingOutput : public FOutputDeviceError
{
public:
    void Serialize(const TCHAR* Text, EName Event) override {}
    void HandleError() override {}
};
class FLogOutError : public FDiscardingOutput
{
};
class FErrorOutError : public FDiscardingOutput
{
};
class FNullOutError : public FDiscardingOutput
{
};
class FThrowOut : public FOutputDevice
{
public:
    void Serialize(const TCHAR* Text, EName Event) override { appThrowf(TEXT("%s"), Text); }
};

static FLogOutError LogOutError;
static FErrorOutError ErrorOutError;
static FNullOutError NullOutError;
static FThrowOut ThrowOut;

UBOOL FOutputDevice::IsDiscarding() const
{
    return this == &NullOutError;
}

FOutputDevice* GLog = &LogOutError;
FOutputDeviceError* GError = &ErrorOutError;
FOutputDevice* GNull = &NullOutError;
FOutputDevice* GThrow = &ThrowOut;
FFeedbackContext* GWarn = nullptr;
FOutputDevice* GLogHook = nullptr;
