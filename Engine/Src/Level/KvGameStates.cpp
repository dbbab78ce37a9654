// Actors that exist only in certain states of the game. Their group lists the states:
// "Hall,GSTATE001,GSTATE002".

#include <optional>
#include "Engine.h"

static APlayerPawn* FindPlayer(const ULevel* Level)
{
    for (INT i = 0; i < Level->Actors.Num(); i++)
        if (APlayerPawn* Pawn = Cast<APlayerPawn>(Level->Actors(i)); Pawn && Pawn->bIsPlayer)
            return Pawn;
    return nullptr;
}

static UBOOL IsExcluded(const AActor* Actor, const FString& State)
{
    return Actor->ExcludedGameStates.Len() && Actor->ExcludedGameStates.Caps().InStr(State) != INDEX_NONE;
}

// Returns whether the actor exists in State, the current state of the game. Game states have names such as
// GSTATE001. An actor's group can list the states in which the actor exists: "Hall,GSTATE001,GSTATE002". If
// the group lists no state, returns nullopt, because the actor exists in every state.
static std::optional<UBOOL> MatchGroup(const AActor* Actor, const APlayerPawn* Player, const FString& State)
{
    const FString Valid = Player->ValidGameStates.Caps();
    std::optional<UBOOL> Match;
    FString Text = FString(*Actor->GroupName).Caps();
    for (INT Start; (Start = Text.InStr(TEXT("GSTATE"))) != INDEX_NONE;)
    {
        Match = 0;
        Text = Text.Mid(Start);
        const INT Comma = Text.InStr(TEXT(","));
        const FString Token = Comma == INDEX_NONE ? Text : Text.Left(Comma);
        if (Token.Len() != Player->GameStateTokenLength || Valid.InStr(Token) == INDEX_NONE)
            GLog->Logf(NAME_Error,
                       TEXT("*** GameState ERROR Actor: %s has an invalid GameState Token: %s!!!"),
                       Actor->GetName(), *Token);
        else if (Token == State)
            return 1;
        Text = Text.Mid(Token.Len());
    }
    return Match;
}

void ULevel::ScreenActorsByGameState()
{
    guard(ULevel::ScreenActorsByGameState);
    const APlayerPawn* Player = FindPlayer(this);
    const FString State = Player ? Player->CurrentGameState.Caps() : FString();
    if (State == TEXT("NONE"))
        return;
    if (!Player)
    {
        GLog->Log(TEXT("**** Can't find a valid player!!!! "));
        return;
    }
    if (Player->ValidGameStates.Caps().InStr(State) == INDEX_NONE)
    {
        GLog->Log(
            TEXT("**** Caution: The player pawn has an Invalid CurrentGameState for this package Load."));
        return;
    }
    for (INT i = 0; i < Actors.Num(); i++)
    {
        AActor* Actor = Actors(i);
        if (!Actor || Actor->bDeleteMe)
            continue;
        const UBOOL IsLeftOut = IsExcluded(Actor, State);
        const std::optional<UBOOL> Match = IsLeftOut ? 0 : MatchGroup(Actor, Player, State);
        if (!Match)
            continue;
        if (GIsEditor && !IsLeftOut)
            Actor->bHiddenInGameState = 0;
        Actor->bGameStateMatch = *Match;
        if (!GIsEditor)
            Actor->eventOnResolveGameState();
    }
    unguard;
}
