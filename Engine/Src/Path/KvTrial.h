#pragma once
// Helpers for pawns that find their way, see and hear. Trial moves are simulated in the level without events, with the
// pawn's state restored afterwards.

#include "../Physics/KvPhysics.h"

// Results of walkMove, flyMove and swimMove, the trial moves of pawns
enum ETrialMove : INT
{
    TRIAL_NoFloor = -1,
    TRIAL_Blocked = 0,
    TRIAL_Moved = 1,
    TRIAL_AtGoal = 5,
};

// To test whether a pawn can reach a place, its movement is simulated. During the game, this is done only for
// places within this distance. The level editor has no such limit.
constexpr FLOAT REACH_Range = 800;

// Restores a pawn's location and state after a trial move, at the end of the scope.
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
        RestoreLocation();
        Pawn->Velocity = Velocity;
        Pawn->PrevLocation = PrevLocation; // walking pawns need PrevLocation to detect that they are stuck
    }
    FTrial(const FTrial&) = delete;
    FTrial& operator=(const FTrial&) = delete;

    void RestoreLocation() const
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

// Simulates a step of a pawn's fall. Returns 1 if the pawn lands. If EndsInWater is set, this includes water.
UBOOL TryFall(APawn* Pawn, const FVector& Delta, UBOOL EndsInWater);

// Returns whether a zone admits the pawn: some require a key.
inline UBOOL Admits(const AZoneInfo* Zone, const APawn* Pawn)
{
    return !Zone->bExclusiveZone || Zone->ZoneKey == Pawn->ZoneKey;
}

inline FVector GetEye(const APawn* Pawn)
{
    return Pawn->Location + FVector(0, 0, Pawn->BaseEyeHeight);
}

inline UBOOL AreTeammates(const APawn* A, const APawn* B)
{
    const AGameInfo* Game = A->XLevel->GetLevelInfo()->Game;
    return Game && Game->bTeamGame && A->PlayerReplicationInfo && B->PlayerReplicationInfo &&
           A->PlayerReplicationInfo->Team == B->PlayerReplicationInfo->Team;
}

// Returns whether no wall of the level is between two points
inline UBOOL IsClear(const AActor* Actor, const FVector& From, const FVector& To)
{
    return Actor->XLevel->Model->FastLineCheck(From, To);
}
