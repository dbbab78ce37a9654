#pragma once
// Output devices: everything that receives lines of text.

#include "Base/KvFormat.h"
#include "Base/KvName.h"

// Receives lines of text, each with a log event that names its category. Log and Logf drop lines of
// suppressed events.
class CORE_API FOutputDevice
{
public:
    virtual void Serialize(const TCHAR* Text, EName Event) = 0;

    void Log(EName Event, const TCHAR* Text);
    void Log(EName Event, const FString& Text);
    void Log(const TCHAR* Text) { Log(NAME_Log, Text); }
    void Log(const FString& Text) { Log(NAME_Log, Text); }

    template<class... T>
    void Logf(EName Event, const TCHAR* Format, const T&... Args)
    {
        LogFormatted(Event, Format, FFormatPack<T...>(Args...));
    }
    template<class... T>
    void Logf(const TCHAR* Format, const T&... Args)
    {
        LogFormatted(NAME_Log, Format, FFormatPack<T...>(Args...));
    }

    // Returns whether this device discards its output, so that callers can skip costly formatting.
    UBOOL IsDiscarding() const;

private:
    void LogFormatted(EName Event, const TCHAR* Format, const FFormatArgs& Args);
};

// Receives fatal errors. Serialize doesn't return to its caller once the core is started.
class CORE_API FOutputDeviceError : public FOutputDevice
{
public:
    virtual void HandleError() = 0;
};

// Shows warnings, questions and progress to the user.
class CORE_API FFeedbackContext : public FOutputDevice
{
public:
    virtual UBOOL YesNo(const TCHAR* Question) = 0;
    virtual UBOOL BeginSlowTask(const TCHAR* Task, UBOOL StatusWindow, UBOOL Cancelable) = 0;
    virtual void EndSlowTask() = 0;
    virtual UBOOL StatusUpdate(INT Numerator, INT Denominator, const TCHAR* Text) = 0;
    virtual void SetContext(void* Context) = 0;

    template<class... T>
    UBOOL YesNof(const TCHAR* Format, const T&... Args)
    {
        TCHAR Text[4096];
        appSprintf(Text, Format, Args...);
        return YesNo(Text);
    }
    template<class... T>
    UBOOL StatusUpdatef(INT Numerator, INT Denominator, const TCHAR* Format, const T&... Args)
    {
        TCHAR Text[4096];
        appSprintf(Text, Format, Args...);
        return StatusUpdate(Numerator, Denominator, Text);
    }
};

// GNull also receives traces that would flood the log, such as each network packet. To log them while you debug, set
// GNull to GLog, and remove their categories from Suppress in the settings.
extern CORE_API FOutputDevice* GLog;        // writes to the log file
extern CORE_API FOutputDeviceError* GError; // receives fatal errors
extern CORE_API FOutputDevice* GNull;       // discards all text
extern CORE_API FOutputDevice* GThrow;      // throws each text as an exception
extern CORE_API FFeedbackContext* GWarn;    // shows warnings, questions and progress
extern CORE_API FOutputDevice* GLogHook;    // receives a copy of every log line; may be null

// Tells the user that a slow task is running, until the end of the scope.
class FSlowTask
{
public:
    explicit FSlowTask(const TCHAR* Task, UBOOL StatusWindow = 1, UBOOL Cancelable = 0)
    {
        GWarn->BeginSlowTask(Task, StatusWindow, Cancelable);
    }
    ~FSlowTask() noexcept(false) { GWarn->EndSlowTask(); }
    FSlowTask(const FSlowTask&) = delete;
    FSlowTask& operator=(const FSlowTask&) = delete;
};
