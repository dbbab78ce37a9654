#pragma once
// Moves that pawns only try: they go through the level as in play, but without events, and leave the pawn where it was.

#include "Engine.h"

// What walkMove, flyMove and swimMove answer
enum ETrialMove : INT
{
    TRIAL_NoFloor = -1,
    TRIAL_Blocked = 0,
    TRIAL_Moved = 1,
    TRIAL_AtGoal = 5,
};

constexpr FLOAT REACH_Range = 800; // farther ways are not tried in play

// Puts a pawn back when it goes out of scope.
class FTrial
{
public:
    explicit FTrial(APawn* InPawn)
        : Pawn(InPawn)
        , Location(Pawn->Location)
        , Velocity(Pawn->Velocity)
        , PrevLocation(Pawn->PrevLocation)
    {
    }
    ~FTrial()
    {
        PutBack();
        Pawn->Velocity = Velocity;
        Pawn->PrevLocation = PrevLocation; // tells a pawn that walks whether it is stuck
    }
    FTrial(const FTrial&) = delete;
    FTrial& operator=(const FTrial&) = delete;

    void PutBack() const
    {
        if (!(Pawn->Location == Location))
            Pawn->XLevel->FarMoveActor(Pawn, Location, 1, 1);
    }

private:
    APawn* Pawn;
    const FVector Location, Velocity, PrevLocation;
};

inline void TryMove(APawn* Pawn, const FVector& Delta, FCheckResult& Hit)
{
    Pawn->XLevel->MoveActor(Pawn, Delta, Pawn->Rotation, Hit, 1, 1);
}
inline UBOOL TryMove(APawn* Pawn, const FVector& Delta, FCheckResult& Hit, const AActor* Goal)
{
    TryMove(Pawn, Delta, Hit);
    return Goal && Hit.Time < 1 && Hit.Actor == Goal;
}

// Some zones let in only pawns that have their key.
inline UBOOL Admits(const AZoneInfo* Zone, const APawn* Pawn)
{
    return !Zone->bExclusiveZone || Zone->ZoneKey == Pawn->ZoneKey;
}

inline FVector GetEye(const APawn* Pawn)
{
    return Pawn->Location + FVector(0, 0, Pawn->BaseEyeHeight);
}

// Whether no wall of the actor's level stands between two places
inline UBOOL IsClear(const AActor* Actor, const FVector& From, const FVector& To)
{
    return Actor->XLevel->Model->FastLineCheck(From, To);
}
