// Output devices, which receive log lines and other text.

#include "Core.h"

// Returns whether a text is left out of the output, because its event is switched off in the settings. An
// event is the category of a log line, such as DevLoad. Fatal errors are never left out, because the code
// that reports them relies on Log not returning.
//
// Every text that is sent to GError is a fatal error. A text with the event NAME_Critical is a fatal error,
// too, because script functions report their fatal errors with this event to their frame (FFrame). The only
// exception is the log (GLog), in which NAME_Critical marks an ordinary line.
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
