// Players, who control a player pawn.

#include "Actor/KvScriptList.h"
#include "Engine.h"

void UPlayer::Serialize(FArchive& Ar)
{
    guard(UPlayer::Serialize);
    UObject::Serialize(Ar);
    unguard;
}

void UPlayer::Destroy()
{
    guard(UPlayer::Destroy);
    if (GIsRunning && Actor)
    {
        Actor->Player = nullptr;
        Actor->XLevel->DestroyActor(Actor, 1);
        Actor = nullptr;
    }
    UObject::Destroy();
    unguard;
}

// Offers a console command to the level, the game info, the HUD, the player's pawn and its inventory, and
// finally to the engine.
UBOOL UPlayer::Exec(const TCHAR* Cmd, FOutputDevice& Ar)
{
    guard(UPlayer::Exec);
    if (!Actor)
        return 0;
    ULevel* Level = Actor->XLevel;
    if (Level->Exec(Cmd, Ar))
        return 1;
    const auto Offer = [&](AActor* Object) { return Object && Object->ScriptConsoleExec(Cmd, Ar, Actor); };
    // Checks Actor again, because a command can destroy the pawn.
    if (Offer(Actor->Level->Game) || (Actor && (Offer(Actor->HudDisplay) || Offer(Actor))))
        return 1;
    for (AInventory* Item : GetScriptList(Actor ? Actor->Inventory : nullptr, &AActor::Inventory))
        if (!Item->bDeleteMe && Offer(Item))
            return 1;
    return Level->Engine && Level->Engine->Exec(Cmd, Ar);
    unguard;
}
