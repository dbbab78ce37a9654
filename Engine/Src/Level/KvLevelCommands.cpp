// Console commands of a level: recording and playing demos.

#include "Game/KvEngine.h"
#include "Level/KvLevel.h"
#include "Net/KvNetDriver.h"

// Handles the console commands DEMOREC and DEMOPLAY, once the level's network drivers have
// declined a command. Recording creates a driver here and keeps it in DemoRecDriver only if
// InitListen succeeds. Playback turns the typed text into a URL and leaves the rest to PlayDemo.
static constexpr const TCHAR* DEMO_EXTENSION = TEXT(".dem");

// Adds the extension to a demo's name, if it is missing.
static FString GetDemoFile(const FString& Name)
{
    return Name.Right(appStrlen(DEMO_EXTENSION)) == DEMO_EXTENSION ? Name : Name + DEMO_EXTENSION;
}

void ULevel::RecordDemo(const FString& Name, FOutputDevice& Ar)
{
    FURL DemoURL;
    DemoURL.Map = GetDemoFile(Name);
    GLog->Logf(TEXT("Attempting to record demo %s"), *DemoURL.Map);
    // Ends a recording or playback in progress, since both use this field. The field is null
    // before the old driver's destructor runs.
    delete std::exchange(DemoRecDriver, nullptr);
    DemoRecDriver = MakeConfigured<UNetDriver>(TEXT("DemoRecordingDevice"));
    FString Error;
    if (DemoRecDriver->InitListen(this, DemoURL, Error))
        Ar.Logf(TEXT("Demo recording started to %s"), *DemoURL.Map);
    else
    {
        Ar.Logf(TEXT("Demo recording failed: %s"), *Error);
        delete std::exchange(DemoRecDriver, nullptr);
    }
}

static FURL GetDemoURL(const FString& Name)
{
    // Splits at the first question mark, so that the extension goes before the options:
    // "match?a=1" gives the map "match.dem" and the options "?a=1".
    const INT Options = Name.InStr(TEXT("?"));
    FURL Result(nullptr, Options < 0 ? TEXT("") : *Name.Mid(Options), TRAVEL_Absolute);
    Result.Map = GetDemoFile(Options < 0 ? Name : Name.Left(Options));
    return Result;
}

UBOOL ULevel::Exec(const TCHAR* Cmd, FOutputDevice& Ar)
{
    guard(ULevel::Exec);
    if ((NetDriver && NetDriver->Exec(Cmd, Ar)) || (DemoRecDriver && DemoRecDriver->Exec(Cmd, Ar)))
        return 1;
    const UBOOL IsRecording = ParseCommand(&Cmd, TEXT("DEMOREC"));
    if (!IsRecording && !ParseCommand(&Cmd, TEXT("DEMOPLAY")))
        return 0;
    FString Name;
    if (!ParseToken(Cmd, Name, 0))
        Ar.Log(TEXT("You must specify a filename"));
    else if (IsRecording)
        RecordDemo(Name, Ar);
    else
    {
        const FURL DemoURL = GetDemoURL(Name);
        GLog->Logf(TEXT("Attempting to play demo %s"), *DemoURL.Map);
        PlayDemo(DemoURL, Ar);
    }
    // A missing name or a failed demo also counts as handled, because the command was recognised.
    return 1;
    unguard;
}
