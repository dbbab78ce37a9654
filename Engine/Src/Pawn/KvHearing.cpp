// The hearing of pawns.

#include "../Path/KvTrial.h"
#include "Script/KvNativeFunction.h"

UBOOL APawn::CanHear(FVector NoiseLoc, FLOAT Loudness, APawn* Other)
{
    guard(APawn::CanHear);
    const FLOAT Distance2 = (Location - NoiseLoc).SizeSquared(), Loudness2 = Loudness * Loudness;
    if (bIsPlayer && Other->bIsPlayer && AreTeammates(this, Other))
        return Distance2 <= Loudness2 * 16000000 && IsClear(this, NoiseLoc, Location);

    if (Distance2 > Loudness2 * 4000000)
        return 0;
    if (Distance2 == 0)
        return 1;
    const FLOAT Nearness = 1200000 / Distance2;
    Stimulus = Min(Nearness, 2.f) * Loudness + Min(Nearness, 0.5f) * Alertness;
    return Stimulus >= HearingThreshold && IsClear(this, NoiseLoc, Location);
    unguard;
}

// ---- Recent noises -----------------------------------------------------------------------------------------

// One of the last two noises that a pawn has made.
//
// A level's clock starts at 0 again when the player returns to the map, but persistent pawns keep the times
// of their noises. So a time in the future belongs to an earlier visit, and that noise is over.
struct FNoise
{
    FVector& Spot;
    FLOAT &Time, &Loudness;

    UBOOL IsNear(const FVector& Point) const { return (Spot - Point).SizeSquared() < 50 * 50; }
    UBOOL Covers(const FVector& Point, FLOAT Now, FLOAT NewLoudness) const
    {
        return Time > Now - 0.2f && Time <= Now && IsNear(Point) && Loudness >= 0.9f * NewLoudness;
    }
    UBOOL IsOver(FLOAT Now) const { return Time < Now - 0.18f || Time > Now; }
    void Set(const FVector& Point, FLOAT Now, FLOAT NewLoudness) const
    {
        Spot = Point;
        Time = Now;
        Loudness = NewLoudness;
    }
};

// Returns whether other pawns must be told of a noise. They aren't told if the same pawn has made another
// noise at almost the same place in the last 0.2 seconds, and that was about as loud or louder. For this
// comparison, each pawn stores up to two of its noises.
static UBOOL RememberNoise(APawn* Maker, const FVector& Point, FLOAT Now, FLOAT Loudness)
{
    const FNoise First = {Maker->Noise1Spot, Maker->Noise1Time, Maker->Noise1Loudness},
                 Second = {Maker->Noise2Spot, Maker->Noise2Time, Maker->Noise2Loudness};
    if (First.Covers(Point, Now, Loudness) || Second.Covers(Point, Now, Loudness))
        return 0;
    if (First.IsOver(Now))
        First.Set(Point, Now, Loudness);
    else if (Second.IsOver(Now))
        Second.Set(Point, Now, Loudness);
    else if ((First.IsNear(Point) && Loudness >= First.Loudness) || Loudness >= Second.Loudness)
        First.Set(Point, Now, Loudness);
    return 1;
}

// ---- Notifying and waking pawns ----------------------------------------------------------------------------

// Returns whether the noises of Maker are reported to Pawn, if it is near enough. Noises of a player, or of a
// monster that fights a player, are reported to all pawns except human players. Noises of any other monster
// are reported only to its own kind.
static UBOOL Listens(const APawn* Pawn, const AActor* Source, const APawn* Maker)
{
    if (Pawn == Maker || Pawn->bDeleteMe || !Pawn->IsProbing(ENGINE_HearNoise))
        return 0;
    if (!Maker->bIsPlayer && (!Maker->Enemy || !Maker->Enemy->bIsPlayer))
        return Pawn->IsA(Source->GetClass()) || Source->IsA(Pawn->GetClass());
    return !Pawn->IsA(APlayerPawn::StaticClass());
}

void AActor::CheckNoiseHearing(FLOAT Loudness)
{
    guard(AActor::CheckNoiseHearing);
    APawn* Maker = Instigator;
    if (!Maker)
        return;
    const FCycleCounter Cycles(XLevel->SeePlayerCycles);
    if (!RememberNoise(Maker, Location, XLevel->TimeSeconds.GetFloat(), Loudness))
        return;
    for (APawn* Pawn = XLevel->GetLevelInfo()->FirstPawn; Pawn && !bDeleteMe; Pawn = Pawn->PawnNext)
        if (Listens(Pawn, this, Maker) && Pawn->CanHear(Location, Loudness, Maker))
            Pawn->eventHearNoise(Loudness, this);
    unguard;
}

KV_FUNCTION(void, AActor, MakeNoise, (FLOAT Loudness))
{
    if (XLevel->GetLevelInfo()->NetMode != NET_Client)
        CheckNoiseHearing(Loudness);
}

KV_FUNCTION(void, APawn, StopWaiting, ())
{
    if (GetStateFrame() && GetStateFrame()->LatentAction == NATIVE_PollSleep)
        SleepTime = -1;
}
