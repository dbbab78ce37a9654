// Natives that reach past the level: console commands, travel, addresses, the clipboard.

#include "Engine.h"
#include "Game/KvGameEngine.h"
#include "KvNativeFunction.h"
#include "KvServerScript.h"
#include "Net/KvNetDriver.h"

// ---- Console commands --------------------------------------------------------------------------------------

// Servers know nothing of this machine's files, open no pages in its browser, and don't tell who the player is.
static UBOOL IsForPlayerAlone(const TCHAR* Address)
{
    const FURL Target(nullptr, Address, TRAVEL_Absolute);
    for (const TCHAR* Option : FURL::PlayerOptions)
        if (Target.GetOption(*(FString(Option) + TEXT("=")), nullptr))
            return 1;
    return !Target.IsInternal() || Target.Map.InStr(TEXT("\\")) >= 0 || Target.Map.InStr(TEXT(":")) >= 0;
}

// Script from a server may ask for these, as a server's game needs them.
static UBOOL IsOpenCommand(const TCHAR* Command)
{
    static constexpr const TCHAR* Open[] = {
        TEXT("KEYNAME"), TEXT("KEYBINDING"), TEXT("GETPING"),   TEXT("GETCURRENTTICKRATE"),
        TEXT("OPEN"),    TEXT("START"),      TEXT("RECONNECT"), TEXT("GETMAXTICKRATE"),
        TEXT("CANCEL"),  TEXT("EXIT"),       TEXT("QUIT"),      TEXT("DISCONNECT"),
    };
    for (const TCHAR* Word : Open)
        if (const TCHAR* Rest = Command; ParseCommand(&Rest, Word))
            return !IsForPlayerAlone(Rest);
    return 0;
}

static UBOOL MayRun(FFrame& Stack, const FString& Command)
{
    return IsOpenCommand(*Command) || !appRefuseServerScript(Stack, TEXT("ConsoleCommand"));
}

KV_FUNCTION(FString, AActor, ConsoleCommand, (FFrame & Stack, const FString& Command))
{
    FStringOutputDevice Output;
    if (MayRun(Stack, Command))
        XLevel->Engine->Exec(*Command, Output);
    return Output;
}

KV_FUNCTION(FString, APlayerPawn, ConsoleCommand, (FFrame & Stack, const FString& Command))
{
    FStringOutputDevice Output;
    if (!MayRun(Stack, Command))
        return Output;
    if (Player)
        Player->Exec(*Command, Output);
    else
        XLevel->Engine->Exec(*Command, Output);
    return Output;
}

KV_FUNCTION(INT, UConsole, ConsoleCommand, (FFrame & Stack, const FString& Command))
{
    return MayRun(Stack, Command) && Viewport->Exec(*Command, *this);
}

KV_FUNCTION(void, AActor, Error, (FFrame & Stack, const FString& S))
{
    Stack.Log(NAME_ScriptWarning, *S);
    XLevel->DestroyActor(this);
}

// ---- Travel and addresses ----------------------------------------------------------------------------------

// The viewer of a demo doesn't follow its player to the next map.
KV_FUNCTION(void, APlayerPawn, ClientTravel, (const FString& URL, BYTE TravelType, UBOOL bItems))
{
    const UNetDriver* Demo = XLevel->DemoRecDriver;
    if (Demo && Demo->ServerConnection)
        return;
    if (!Player || (IsForPlayerAlone(*URL) && !XLevel->IsServer()))
        return;
    eventPreClientTravel();
    XLevel->Engine->SetClientTravel(Player, *URL, bItems, ETravelType(TravelType));
}

KV_FUNCTION(FString, ALevelInfo, GetLocalURL, ())
{
    return XLevel->URL.String();
}

KV_FUNCTION(FString, ALevelInfo, GetAddressURL, ())
{
    return FString::Printf(TEXT("%s:%i"), *XLevel->URL.Host, XLevel->URL.Port);
}

// ---- Clipboard ---------------------------------------------------------------------------------------------

KV_FUNCTION(void, APlayerPawn, CopyToClipboard, (FFrame & Stack, const FString& Text))
{
    if (!appRefuseServerScript(Stack, TEXT("CopyToClipboard")))
        appClipboardCopy(*Text);
}

KV_FUNCTION(FString, APlayerPawn, PasteFromClipboard, (FFrame & Stack, const FString& Ignored))
{
    return appRefuseServerScript(Stack, TEXT("PasteFromClipboard")) ? FString() : appClipboardPaste();
}
