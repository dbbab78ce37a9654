// Single steps and jumps of a pawn's trial moves, which test where the pawn can go.

#include "KvTrial.h"

static void PutAt(APawn* Pawn, const FVector& Point)
{
    Pawn->XLevel->FarMoveActor(Pawn, Point, 1, 1);
}

// Ends a step. If the pawn has hardly moved, it is put back if MustGoBack is set.
static INT EndStep(APawn* Pawn, const FVector& Start, FLOAT MinMove, UBOOL MustGoBack)
{
    // MinMove is compared as a square: 4.1 becomes 16.81. A change of height counts as movement
    // too.
    if ((Pawn->Location - Start).SizeSquared() >= MinMove * MinMove)
        return TRIAL_Moved;
    // Without MustGoBack, the pawn stays where it stopped, although the result is TRIAL_Blocked.
    if (MustGoBack)
        PutAt(Pawn, Start);
    return TRIAL_Blocked;
}

// ---- Walking, flying and swimming steps --------------------------------------------------------------------

INT APawn::walkMove(FVector Delta, FCheckResult& Hit, AActor* Goal, FLOAT MinMove, UBOOL bAdjust)
{
    guard(APawn::walkMove);
    Delta.Z = 0;
    const FVector Down(0, 0, Region.Zone->ZoneGravity.Z > 0 ? 1 : -1), Start = Location;
    if (TryMove(this, Delta, Hit, Goal))
        return TRIAL_AtGoal;
    if (Hit.Time < 1)
    {
        // Keeps the part of the move that the obstacle cut off: if a move of 16 ends at Hit.Time
        // 0.25, 12 are left. The pawn goes up, forward by this rest, and down again.
        Delta *= 1 - Hit.Time;
        TryMove(this, Down * -MaxStepHeight, Hit);
        if (TryMove(this, Delta, Hit, Goal) || TryMove(this, Down * MaxStepHeight, Hit, Goal))
            return TRIAL_AtGoal;
        // A surface too steep to stand on undoes the whole step, whatever bAdjust is. If the way
        // down was free, the search for a floor goes on below.
        if (Hit.Time < 1 && Hit.Normal.Z < MIN_FLOOR_Z)
        {
            PutAt(this, Start);
            return TRIAL_Blocked;
        }
    }

    const FVector Spot = Location;
    TryMove(this, Down * (MaxStepHeight + 2), Hit);
    if (Hit.Time == 1 || Hit.Normal.Z < MIN_FLOOR_Z)
    {
        // If there is no floor within reach, bAdjust decides: without it, the pawn stays at Spot,
        // at the height it had before the drop. On a steep surface it goes back to Start in either
        // case.
        PutAt(this, Hit.Time == 1 && !bAdjust ? Spot : Start);
        return TRIAL_NoFloor;
    }
    return EndStep(this, Start, MinMove, bAdjust);
    unguard;
}

// Continues a pawn's blocked trial move by stepping over the obstacle
static INT StepOverObstacle(APawn* Pawn, const FVector& Start, const FVector& Delta, FCheckResult& Hit,
                            AActor* Goal, FLOAT MinMove, UBOOL MustGoBack)
{
    if (Hit.Time < 1)
    {
        // Must be computed before the next moves overwrite Hit. Unlike in walkMove, the pawn isn't
        // lowered afterwards, so it keeps the height it gains here.
        const FVector Rest = Delta * (1 - Hit.Time);
        TryMove(Pawn, FVector(0, 0, Pawn->MaxStepHeight), Hit);
        if (TryMove(Pawn, Rest, Hit, Goal))
            return TRIAL_AtGoal;
    }
    return EndStep(Pawn, Start, MinMove, MustGoBack);
}

INT APawn::flyMove(FVector Delta, AActor* Goal, FLOAT MinMove, UBOOL bAdjust)
{
    guard(APawn::flyMove);
    const FVector Start = Location;
    FCheckResult Hit(1.f);
    if (TryMove(this, Delta, Hit, Goal))
        return TRIAL_AtGoal;
    return StepOverObstacle(this, Start, Delta, Hit, Goal, MinMove, bAdjust);
    unguard;
}

INT APawn::swimMove(FVector Delta, AActor* Goal, FLOAT MinMove, UBOOL bAdjust)
{
    guard(APawn::swimMove);
    const FVector Start = Location;
    FCheckResult Hit(1.f);
    if (TryMove(this, Delta, Hit, Goal))
        return TRIAL_AtGoal;
    // The move has taken the pawn out of the liquid. It ends at the point from findWaterLine and
    // counts as blocked, however far the pawn came; bAdjust has no effect here.
    if (!Region.Zone->bLiquidZone)
    {
        FVector Surface = Location;
        findWaterLine(Start, Surface);
        if (!(Surface == Location))
            TryMove(this, Surface - Location, Hit);
        return TRIAL_Blocked;
    }
    return StepOverObstacle(this, Start, Delta, Hit, Goal, MinMove, bAdjust);
    unguard;
}

// ---- Jumps -------------------------------------------------------------------------------------------------

UBOOL TryFall(APawn* Pawn, const FVector& Delta, UBOOL EndsInWater)
{
    FCheckResult Hit(1.f);
    // Both lambdas share Hit, so the result at the end depends on the last move made, including
    // those of the slide.
    const auto Move = [&](const FVector& Movement) { TryMove(Pawn, Movement, Hit); };
    const auto IsFalling = [&] { return Hit.Time == 1 || Hit.Normal.Z <= MIN_FLOOR_Z; };
    Move(Delta);
    if (EndsInWater && Pawn->Region.Zone->bLiquidZone)
        return 1;
    if (Hit.Time < 1 && IsFalling())
        SlideAlongWalls(Delta, Hit, Move, IsFalling);
    return !IsFalling();
}

void APawn::jumpLanding(FVector JumpVelocity, FVector& Landing, UBOOL bStayAtLanding)
{
    guard(APawn::jumpLanding);
    constexpr INT MaxSteps = 36;
    constexpr FLOAT StepTime = 0.1f, MaxSpeedSquared = 2500000;
    const FVector Start = Location;
    for (INT i = 1;; i++)
    {
        const AZoneInfo* Zone = Region.Zone;
        // Friction and gravity change the speed from step to step. The zone's own velocity is
        // added only to the movement, so it doesn't build up.
        JumpVelocity = JumpVelocity * (1 - StepTime * Zone->ZoneFluidFriction) + Zone->ZoneGravity * StepTime;
        if (TryFall(this, (JumpVelocity + Zone->ZoneVelocity) * StepTime, 1))
            break;
        // Gives up after 36 steps, which is 3.6 seconds, or at a speed above about 1581. Landing
        // is then the start, which FindBestJump rejects as no gain.
        if (Region.ZoneNumber == 0 || i == MaxSteps || JumpVelocity.SizeSquared() > MaxSpeedSquared)
        {
            PutAt(this, Start);
            break;
        }
    }
    Landing = Location;
    if (!bStayAtLanding && !(Location == Start))
        PutAt(this, Start);
    unguard;
}

void APawn::SuggestJumpVelocity(FVector Dest, FVector& Velocity)
{
    guard(APawn::SuggestJumpVelocity);
    constexpr INT MaxSteps = 1000;
    constexpr FLOAT StepTime = 0.05f;
    // Velocity.Z is the given launch speed; only X and Y are computed. The substitute of -100
    // makes sure that the rise ends where gravity doesn't pull down.
    const FLOAT Gravity = Region.Zone->ZoneGravity.Z < 0 ? Region.Zone->ZoneGravity.Z : -100;
    FVector ToDest = Dest - Location;
    FLOAT Time = 0, Height = 0, Rise = Velocity.Z;
    for (INT i = 0; i < MaxSteps && (Height > ToDest.Z || Rise > 0); i++)
    {
        Rise += Gravity * StepTime;
        Time += StepTime;
        Height += Rise * StepTime;
    }
    // Takes back the time by which the last step went too far: 6 below Dest at a Rise of -200 is
    // 0.03 seconds. If the jump can't get as high as Dest, Time can become negative, and
    // GroundSpeed is used below.
    if (std::abs(Rise) > 1)
        Time -= (Height - ToDest.Z) / Rise;

    ToDest.Z = 0;
    const FLOAT Distance = ToDest.Size();
    const FVector HorizontalVelocity =
        ToDest.SafeNormal() * (Time > 0 ? Min(Distance / Time, GroundSpeed) : GroundSpeed);
    Velocity.X = HorizontalVelocity.X;
    Velocity.Y = HorizontalVelocity.Y;
    unguard;
}

// Simulates a pawn's jump towards Dest. Landing receives the point where the pawn lands. Succeeds only if the
// jump brings the pawn closer to Dest.
UBOOL APawn::FindBestJump(FVector Dest, FVector Velocity, FVector& Landing, UBOOL bStayAtLanding)
{
    guard(APawn::FindBestJump);
    const FVector Start = Location;
    Velocity.Z = JumpZ;
    SuggestJumpVelocity(Dest, Velocity);
    // The pawn must stay at the landing for now, because the next check reads the zones it is in
    // there.
    jumpLanding(Velocity, Landing, 1);
    const UBOOL IsGood = Admits(FootRegion.Zone, this) && (bCanSwim || !Region.Zone->bLiquidZone) &&
                         (Dest - Start).Size() - (Dest - Landing).Size() > 8;
    if (!bStayAtLanding)
        PutAt(this, Start);
    return IsGood;
    unguard;
}

INT APawn::FindJumpUp(FVector Dest, FVector Velocity, FVector& Landing, UBOOL bStayAtLanding)
{
    guard(APawn::FindJumpUp);
    constexpr FLOAT JumpHeight = 48;
    const FLOAT OldStepHeight = MaxStepHeight;
    // walkMove reads MaxStepHeight, so raising it for one call turns a step into a jump up. The
    // old value must be back before the return.
    MaxStepHeight = JumpHeight;
    FCheckResult Hit(1.f);
    const INT Result = walkMove(Velocity.SafeNormal() * OldStepHeight, Hit, nullptr, 4.1f, 1);
    MaxStepHeight = OldStepHeight;
    return Result == TRIAL_AtGoal ? INT(TRIAL_Moved) : Result;
    unguard;
}
