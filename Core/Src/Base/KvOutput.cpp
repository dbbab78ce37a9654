// Output devices, the error history, assertions and thrown messages.

#include "Core.h"

// Whoever reports a fatal error relies on not coming back: it can't be suppressed like other lines. Frames of script
// report theirs as critical ones.
static UBOOL IsDropped(const FOutputDevice* Device, EName Event)
{
    const UBOOL IsFatal = Device == GError || (Event == NAME_Critical && Device != GLog);
    return FName::SafeSuppressed(Event) && !IsFatal;
}

void FOutputDevice::Log(EName Event, const TCHAR* Text)
{
    if (!IsDropped(this, Event))
        Serialize(Text, Event);
}

void FOutputDevice::Log(EName Event, const FString& Text)
{
    Log(Event, *Text);
}

void FOutputDevice::LogFormatted(EName Event, const TCHAR* Format, const FFormatArgs& Args)
{
    if (IsDropped(this, Event) || IsDiscarding())
        return;
    TCHAR Text[4096];
    appGetVarArgs(Text, 4096, Format, Args);
    Serialize(Text, Event);
}

void appFailAssert(const ANSICHAR* Expression, const ANSICHAR* File, INT Line)
{
    GError->Logf(TEXT("Assertion failed: %s [File:%s] [Line: %i]"), appFromAnsi(Expression),
                 appFromAnsi(File), Line);
}

// The text outlives the frame that made it, and may be made from the message thrown before.
static const TCHAR* KeepThrownText(const TCHAR* Format, const FFormatArgs& Args)
{
    static TCHAR Thrown[4096];
    TCHAR Text[4096];
    appGetVarArgs(Text, 4096, Format, Args);
    return appStrcpy(Thrown, Text);
}

void appThrowText(const TCHAR* Format, const FFormatArgs& Args)
{
    throw KeepThrownText(Format, Args);
}

void appUnwindText(const TCHAR* Format, const FFormatArgs& Args)
{
    static INT EntryCount = 0;
    GIsCriticalError = 1;
    TCHAR Text[4096];
    appGetVarArgs(Text, 4096, Format, Args);
    if (EntryCount++)
        appStrcat(GErrorHist, TEXT(" <- "));
    appStrcat(GErrorHist, Text);
    GLog->Log(NAME_Critical, Text);
}

// The devices that stand until appInit sets the host's.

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
