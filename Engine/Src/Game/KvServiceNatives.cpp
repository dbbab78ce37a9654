// Native functions, called by script, that reach beyond the level: console commands, travel, URLs, the
// clipboard.

#include "Engine.h"
#include "Game/KvGameEngine.h"
#include "Net/KvNetDriver.h"
#include "Net/KvPendingLevel.h"
#include "Script/KvNativeFunction.h"
#include "Script/KvServerScript.h"

// Returns whether the player is on the way from the server that he visits to another one. The script of the first
// server still runs then, and must not keep him.
static UBOOL IsLeavingServer(const UEngine* Engine)
{
    const UGameEngine* Game = Cast<UGameEngine>(Engine);
    if (!Game || !Game->GPendingLevel || !Game->GLevel || !Game->GLevel->NetDriver ||
        !Game->GLevel->NetDriver->ServerConnection)
        return 0;
    const FURL &Here = Game->GLevel->URL, &There = Game->GPendingLevel->URL;
    return Here.Host != There.Host || Here.Port != There.Port;
}

// ---- Console commands --------------------------------------------------------------------------------------

// Returns whether only the player himself may open a URL: if it is a local file or a web page, contains
// player options, or starts a server on this machine.
static UBOOL IsForPlayerAlone(const FURL& Target)
{
    for (const TCHAR* Option : FURL::PlayerOptions)
        if (Target.GetOption(*(FString(Option) + TEXT("=")), nullptr))
            return 1;
    return !Target.IsInternal() || (Target.IsLocalInternal() && Target.HasOption(TEXT("listen"))) ||
           Target.Map.InStr(TEXT("\\")) >= 0 || Target.Map.InStr(TEXT(":")) >= 0;
}

static EScriptArea GetArea(const TCHAR* Command)
{
    for (const FAllowedCommand& Allowed : AllowedCommands)
        if (const TCHAR* Rest = Command; ParseCommand(&Rest, Allowed.Name))
            return IsForPlayerAlone(FURL(nullptr, Rest, TRAVEL_Absolute)) ? EScriptArea::Player
                                                                          : Allowed.Area;
    return EScriptArea::Settings;
}

static UBOOL MayRun(FFrame& Stack, const FString& Command, const UEngine* Engine)
{
    EScriptArea Area = GetArea(*Command);
    if (Area == EScriptArea::Travel && IsLeavingServer(Engine))
        Area = EScriptArea::Player;
    return !appRefuseServerScript(Stack, Area, TEXT("ConsoleCommand"));
}

KV_FUNCTION(FString, AActor, ConsoleCommand, (FFrame & Stack, const FString& Command))
{
    FStringOutputDevice Output;
    if (MayRun(Stack, Command, XLevel->Engine))
        XLevel->Engine->Exec(*Command, Output);
    return Output;
}

KV_FUNCTION(FString, APlayerPawn, ConsoleCommand, (FFrame & Stack, const FString& Command))
{
    FStringOutputDevice Output;
    if (!MayRun(Stack, Command, XLevel->Engine))
        return Output;
    if (Player)
        Player->Exec(*Command, Output);
    else
        XLevel->Engine->Exec(*Command, Output);
    return Output;
}

KV_FUNCTION(INT, UConsole, ConsoleCommand, (FFrame & Stack, const FString& Command))
{
    return MayRun(Stack, Command, Viewport->GetOuterUClient()->Engine) && Viewport->Exec(*Command, *this);
}

KV_FUNCTION(void, AActor, Error, (FFrame & Stack, const FString& S))
{
    Stack.Log(NAME_ScriptWarning, *S);
    XLevel->DestroyActor(this);
}

// ---- Travel and URLs ---------------------------------------------------------------------------------------

UBOOL MayScriptOpen(const ULevel* Level, const TCHAR* Address, ETravelType Type)
{
    FURL Here; // relative URLs lead to another level of the same server
    Here.Host = Level->URL.Host;
    return Level->IsOwn() || !IsForPlayerAlone(FURL(&Here, Address, Type));
}

// Sends the player to another URL. Does nothing while a demo is played, as the viewer doesn't follow the
// recorded player to the next map.
KV_FUNCTION(void, APlayerPawn, ClientTravel, (const FString& URL, BYTE TravelType, UBOOL bItems))
{
    if (XLevel->IsPlayingDemo() || !Player || !MayScriptOpen(XLevel, *URL, ETravelType(TravelType)) ||
        IsLeavingServer(XLevel->Engine))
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
    if (!appRefuseServerScript(Stack, EScriptArea::Clipboard, TEXT("CopyToClipboard")))
        appClipboardCopy(*Text);
}

KV_FUNCTION(FString, APlayerPawn, PasteFromClipboard, (FFrame & Stack, const FString& Ignored))
{
    return appRefuseServerScript(Stack, EScriptArea::Clipboard, TEXT("PasteFromClipboard"))
               ? FString()
               : appClipboardPaste();
}
