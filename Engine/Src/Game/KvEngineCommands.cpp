// The engine's console commands.

#include "Engine.h"
#include "Base/KvCommandTable.h"
#include "View/KvRender.h"

// Runs the engine's console commands by offering each line to the other parts first and handling
// FLUSH and CRACKURL itself if they all decline. CrackURL, reached through the command table,
// parses its text as an absolute URL without a base and prints the parts, or only an error if the
// URL isn't valid.
static void CrackURL(const TCHAR* Cmd, FOutputDevice& Ar)
{
    const FURL URL(nullptr, Cmd, TRAVEL_Absolute);
    if (!URL.Valid)
    {
        Ar.Log(TEXT("BAD URL"));
        return;
    }
    Ar.Logf(TEXT("     Protocol: %s"), *URL.Protocol);
    Ar.Logf(TEXT("         Host: %s"), *URL.Host);
    Ar.Logf(TEXT("         Port: %i"), URL.Port);
    Ar.Logf(TEXT("          Map: %s"), *URL.Map);
    Ar.Logf(TEXT("   NumOptions: %i"), URL.Op.Num());
    for (INT i = 0; i < URL.Op.Num(); i++)
        Ar.Logf(TEXT("     Option %i: %s"), i, *URL.Op(i));
    Ar.Logf(TEXT("       Portal: %s"), *URL.Portal);
    Ar.Logf(TEXT("       String: '%s'"), *URL.String());
}

UBOOL UEngine::Exec(const TCHAR* Cmd, FOutputDevice& Ar)
{
    guard(UEngine::Exec);
    // The order decides who gets a command that several parts know: the first nonzero result ends
    // the search.
    if ((GSys && GSys->Exec(Cmd, Ar)) || StaticExec(Cmd, Ar) || GCache.Exec(Cmd, Ar) ||
        (GExec && GExec->Exec(Cmd, Ar)) || (Client && Client->Exec(Cmd, Ar)) ||
        (Render && Render->Exec(Cmd, Ar)) || (Audio && Audio->Exec(Cmd, Ar)))
        return 1;
    if (ParseCommand(&Cmd, TEXT("FLUSH")))
    {
        Flush(1);
        Ar.Log(TEXT("Flushed engine caches"));
        return 1;
    }
    static constexpr FCommand Commands[] = {{TEXT("CRACKURL"), CrackURL}};
    return RunCommand(Commands, Cmd, Ar);
    unguard;
}
