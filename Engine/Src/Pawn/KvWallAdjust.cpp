// Finds ways for pawns around obstacles, and adjusts their view on stairs.

#include "Script/KvNativeFunction.h"
#include "../Path/KvTrial.h"

// Looks for free space around a pawn with collision traces and acts on what it finds.
// PickWallAdjust builds an FWallAdjust for a single call, whose Pick either gives the pawn a
// nearby Destination or launches it into a jump, and returns 0 if neither works. It tries cheap
// vertical moves of floating pawns first, then PickSide tests the sides, jumps and heights in a
// fixed order. FindStairRotation is separate: it measures the floor ahead and returns a view pitch
// that moves smoothly towards the slope of the stairs.
constexpr FLOAT JUMP_ROOM = 48; // free height above the head that a jump over an obstacle needs

// Returns the free share of the way from Start to End: 1 if nothing solid is hit, 0.25 if the
// first quarter is free. Callers compare with exactly 1, the value Hit starts with. An Extent of
// zero tests a thin line, any other a box of that half size.
static FLOAT Trace(APawn* Pawn, const FVector& Start, const FVector& End, const FVector& Extent,
                   FCheckResult* Result = nullptr)
{
    FCheckResult Hit(1.f);
    Pawn->XLevel->SingleLineCheck(Hit, Pawn, End, Start, TRACE_Solid, Extent);
    if (Result)
        *Result = Hit;
    return Hit.Time;
}

// ---- Detours around obstacles ------------------------------------------------------------------------------

// Finds a detour around the obstacle between a pawn and its destination.
class FWallAdjust
{
public:
    // The members are initialized in the order of their declaration, so Pawn must stay ahead of
    // Location, and Radius ahead of AdjustDist. With a radius of 20, AdjustDist is 36, or 46 for a
    // player.
    explicit FWallAdjust(APawn* InPawn)
        : Pawn(InPawn)
        , Location(Pawn->Location)
        , Eye(GetEye(Pawn))
        , Dir(Pawn->Destination - Location)
        , Radius(Pawn->CollisionRadius)
        , Height(Pawn->CollisionHeight)
        , AdjustDist(Radius + 16 + (Pawn->bIsPlayer ? Radius / 2 : 0))
        , IsFloating(Pawn->Physics == PHYS_Swimming || Pawn->Physics == PHYS_Flying)
    {
    }

    UBOOL Pick()
    {
        const FLOAT Rise = Dir.Z, Distance2 = Dir.X * Dir.X + Dir.Y * Dir.Y;
        if (Rise < Height)
        {
            // The destination is almost straight above or below, where a step aside brings
            // nothing.
            if (Distance2 < Radius * Radius)
                return 0;
            if (IsFloating && Distance2 < 4 * Height * Height)
            {
                // Goes down if the destination is higher, otherwise up. The sign is kept so that
                // PickSide tries only the other direction later.
                TriedHeight = Rise > 0 ? -Height : Height;
                if (TryDetour(FVector(0, 0, TriedHeight), Dir.SafeNormal() * Radius))
                    return 1;
            }
        }
        Dir.Z = 0;
        Dir = Dir.SafeNormal();
        // The destination is exactly overhead, so there is no direction from which to derive a
        // side.
        if (Dir.IsZero())
            return 0;
        if (!IsClear(Pawn, Pawn->Destination, Eye))
        {
            if (IsFloating && Rise > 0)
            {
                // Requires twice the height to be free but rises by only one, so there is still
                // room above the new destination.
                if (IsFree(Location, FVector(0, 0, 2 * Height)))
                {
                    Pawn->Destination = Location + FVector(0, 0, Height);
                    return 1;
                }
            }
            else
            {
                // The destination is hidden, so the obstacle is taken to be wider: with a radius
                // of 20, a step of 36 becomes 56.
                AdjustDist += Radius;
                if (Rise > 256)
                    return 0;
            }
        }
        return PickSide();
    }

private:
    UBOOL IsFree(const FVector& Start, const FVector& Delta) const
    {
        return Trace(Pawn, Start, Start + Delta, Pawn->GetCylinderExtent()) == 1;
    }
    // Tries a detour in two parts: first the movement Delta from the pawn's location, then the movement
    // Onward. If both are free, the point between them becomes the pawn's new destination. Returns 0 if one
    // of them is blocked.
    UBOOL TryDetour(const FVector& Delta, const FVector& Onward) const
    {
        if (!IsFree(Location, Delta) || !IsFree(Location + Delta, Onward))
            return 0;
        Pawn->Destination = Location + Delta;
        return 1;
    }
    // Returns whether the destination is visible from a point beside the pawn
    UBOOL SeesFrom(const FVector& Side) const
    {
        return Trace(Pawn, Eye + Side * (1.42f * Radius), Pawn->Destination, FVector(0, 0, 0)) == 1;
    }

    // Tries the ways around in order: jump for players, one side, the other side, then up and down
    // for pawns that don't walk, or a jump for other walkers. Dir must already be a horizontal
    // unit vector.
    UBOOL PickSide()
    {
        FVector Side(Dir.Y, -Dir.X, 0);
        const FVector Onward = Dir * 14;
        UBOOL AreBothTried = 0;
        // Prefers the side that sees the destination. AreBothTried records that the first side
        // failed this test, so it isn't tried again below.
        if (!SeesFrom(Side))
        {
            Side = -Side;
            if (!SeesFrom(Side))
                return 0;
            AreBothTried = 1;
        }

        const UBOOL IsWalking = Pawn->Physics == PHYS_Walking,
                    TriesJump = IsWalking && Pawn->bIsPlayer && Pawn->bCanJump;
        if (TriesJump)
        {
            const FLOAT Room =
                Trace(Pawn, Location, Location + FVector(0, 0, JUMP_ROOM), Pawn->GetCylinderExtent());
            // More than half of JUMP_ROOM is enough for a player. If 0.75 of it is free, the way
            // onward is tested from 36 units up.
            if (Room > 0.5f && IsFree(Location + FVector(0, 0, Room * JUMP_ROOM), Onward))
            {
                FCheckResult Wall(1.f);
                // In half of the cases, a player jumps squarely at the wall instead of towards the
                // destination.
                if (appFrand() < 0.5f &&
                    Trace(Pawn, Location, Location + Onward, Pawn->GetCylinderExtent(), &Wall) < 1)
                    return Jump(-Wall.Normal);
                return Jump(Dir);
            }
        }
        if (TryDetour(Side * AdjustDist, Onward))
            return 1;
        if (!AreBothTried)
        {
            // Returns at once if the other side has no view, without trying the heights or the
            // jump below.
            if (!SeesFrom(-Side))
                return 0;
            if (TryDetour(Side * -AdjustDist, Onward))
                return 1;
        }
        if (!IsWalking)
        {
            // TriedHeight is 0 if Pick tried no vertical detour, and then both directions are
            // tested, up first.
            if (TriedHeight <= 0 && TryDetour(FVector(0, 0, Height), Onward))
                return 1;
            return TriedHeight >= 0 && TryDetour(FVector(0, 0, -Height), Onward);
        }
        // The jump comes last in the condition because it acts on the pawn; the tests before it
        // must all have passed.
        return !TriesJump && Pawn->bCanJump && IsFree(Location, FVector(0, 0, JUMP_ROOM)) &&
               IsFree(Location + FVector(0, 0, JUMP_ROOM), Onward) && Jump(Dir);
    }

    UBOOL Jump(const FVector& Direction) const
    {
        Pawn->Velocity = Direction * Pawn->GroundSpeed;
        Pawn->Acceleration = Direction * Pawn->AccelRate;
        // Must follow the assignment of Velocity, which overwrites Z.
        Pawn->Velocity.Z = Pawn->JumpZ;
        Pawn->bWallAdjustJump = 1;
        Pawn->setPhysics(PHYS_Falling);
        return 1;
    }

    APawn* Pawn;
    const FVector Location, Eye;
    // The full offset to the destination until Pick flattens it to a horizontal unit vector.
    FVector Dir;
    const FLOAT Radius, Height;
    FLOAT AdjustDist;
    const UBOOL IsFloating;
    FLOAT TriedHeight = 0; // height of the detour that was tried already; negative if it led downwards
};

UBOOL APawn::PickWallAdjust()
{
    guard(APawn::PickWallAdjust);
    return Physics != PHYS_Falling && FWallAdjust(this).Pick();
    unguard;
}

KV_FUNCTION(UBOOL, APawn, PickWallAdjust, ())
{
    const FCycleCounter Cycles(XLevel->FindPathCycles);
    return PickWallAdjust();
}

// ---- View pitch on stairs ----------------------------------------------------------------------------------

// Returns the view pitch for stairs ahead, or 0 if there are none
static INT FindStairPitch(APawn* Pawn, INT Pitch)
{
    constexpr INT UpPitch = 5400, DownPitch = -5000;
    const FLOAT EyeHeightAboveFeet = Pawn->CollisionHeight + Pawn->BaseEyeHeight;
    const FVector Eye = GetEye(Pawn), Extent(Pawn->CollisionRadius, Pawn->CollisionRadius, 1),
                  Ahead = FRotator(0, Pawn->ViewRotation.Yaw, Pawn->ViewRotation.Roll).Vector();
    // Returns how far the floor lies below eye level at a distance ahead, up to three times the
    // eye height if there is none.
    const auto GetDepth = [&](FLOAT Distance)
    {
        const FVector Start = Eye + Ahead * Distance;
        return Trace(Pawn, Start, Start - FVector(0, 0, 3 * EyeHeightAboveFeet), Extent) * 3 *
               EyeHeightAboveFeet;
    };
    const FLOAT Distance =
        2 * EyeHeightAboveFeet * Trace(Pawn, Eye, Eye + Ahead * (2 * EyeHeightAboveFeet), Extent);
    // A wall is too close to judge the floor in front of it.
    if (Distance <= 0.8f * EyeHeightAboveFeet)
        return 0;
    const FLOAT Near = GetDepth(Distance / 2);
    if (Near >= 3 * EyeHeightAboveFeet)
        return 0;
    // Example for an eye height of 60: a floor less than 36 below the eyes halfway ahead is
    // raised. If it is over 10 units higher still at the full distance, these are stairs up;
    // otherwise the view just doesn't stay lowered.
    if (Near < 0.7f * EyeHeightAboveFeet - 6)
        return GetDepth(Distance) < Near - 10 ? UpPitch : Max(Pitch, 0);
    // The reverse case, here deeper than 48. The way must also be free at body height.
    if (Near > 0.7f * EyeHeightAboveFeet + 6 &&
        Trace(Pawn, Pawn->Location, Pawn->Location + Ahead * (0.9f * Distance), Extent) == 1)
        return GetDepth(Distance) > Near + 10 ? DownPitch : Min(Pitch, 0);
    return 0;
}

KV_FUNCTION(INT, APawn, FindStairRotation, (FLOAT DeltaTime))
{
    // After such a long frame, the view stays as it is.
    if (DeltaTime > 0.33f)
        return ViewRotation.Pitch;
    // Makes the pitch signed, so that the blend takes the short way: 60000 becomes -5536.
    if (ViewRotation.Pitch > 32768)
        ViewRotation.Pitch = (ViewRotation.Pitch & 65535) - 65536;
    const INT Pitch = ViewRotation.Pitch, Target = FindStairPitch(this, Pitch),
              Difference = std::abs(Pitch - Target);
    if (!Difference)
        return Target;
    // Below 1000 units, the rate grows as the difference shrinks, which gives a nearly constant
    // 8000 units per second. From 4900 to 5400 the rate is 16; in 0.05 seconds the share is 0.8
    // and the result 5300. Capping the share at 1 prevents overshooting.
    const INT Rate = Difference < 1000 ? 8000 / Difference : 8;
    const FLOAT Share = Min(Rate * DeltaTime, 1.f);
    return appRound(Target * Share + (1 - Share) * Pitch);
}
