// Simulation of a single particle.

#include "Engine.h"

static void Move(UParticle& P, const FVector& Gravity, FLOAT Damping, const FVector& Wind, ULevel* Level,
                 FLOAT Step, const AParticleFX* System)
{
    P.Angle += Step * P.SpinRate;
    if (Damping >= 1)
    {
        P.Location += (P.Velocity + Gravity * (Step * 0.5f)) * Step;
        P.Velocity += Gravity * Step;
    }
    else
    {
        // Drag makes the velocity approach the drift velocity. This is the exact solution for any step
        // length.
        FVector Drift = Gravity / System->Drag;
        Drift += System->bWindPerParticle ? AWind::GetTotalWind(Level, P.Location) * System->WindScale : Wind;
        P.Location += Drift * Step + (Drift - P.Velocity) * ((Damping - 1) / System->Drag);
        P.Velocity = (P.Velocity - Drift) * Damping + Drift;
    }

    if (System->bLocalSpace)
    {
        FVector Point = P.Location - System->LastLocation;
        if (!(System->Rotation == System->LastRotation))
            Point = Point.TransformVectorBy(GMath.UnitCoords / System->LastRotation)
                        .TransformVectorBy(GMath.UnitCoords * System->Rotation);
        P.Location = System->Location + Point;
    }
    P.Velocity += (System->Location - P.Location) * System->Attraction * Step;

    P.JitterTimer = P.JitterTimer <= Step ? 0 : P.JitterTimer - Step;
    if (System->JitterStrength != 0 && P.JitterTimer <= 0)
    {
        FVector Kick;
        Kick.Z = 2 * appFrand() - 1;
        Kick.Y = 2 * appFrand() - 1;
        Kick.X = 2 * appFrand() - 1;
        Kick.Normalize();
        P.Velocity += Kick * System->JitterStrength;
        P.JitterTimer = System->JitterInterval;
    }
}

// ---- Colour, transparency and size -------------------------------------------------------------------------

// Returns how many seconds of the time step follow after the particle has reached the age Start. After an invisible
// period, the step can be as long as the particle's life.
static FLOAT GetTimeAfter(const UParticle& P, FLOAT Step, FLOAT Start)
{
    return Clamp(P.Age + Step - Start, 0.f, Step);
}

static void FadeColor(UParticle& P, FLOAT Step, const AParticleFX* System)
{
    if (!System->ColorPalette)
        P.Color += P.ColorRate * GetTimeAfter(P, Step, System->ColorChangeStart);
    else if (const FColor* Colors = System->ColorPalette->GetColors())
    {
        const INT Entry =
            P.Age > System->ColorChangeStart && P.Lifetime > 0 ? appTrunc(255 * P.Age / P.Lifetime) : 0;
        P.Color = FPlane(Colors[Clamp(Entry, 0, 255)].Plane());
    }
}

static void Fade(UParticle& P, FLOAT Step, const AParticleFX* System)
{
    const FLOAT AlphaGrowth = System->AlphaGrowFraction * P.Lifetime;
    if (AlphaGrowth > P.Age)
        P.Alpha = Min(P.Alpha + Step * P.AlphaTarget / AlphaGrowth, P.AlphaTarget);
    P.Alpha += P.AlphaRate * GetTimeAfter(P, Step, Max(AlphaGrowth, System->AlphaChangeStart));
    if (P.Alpha < 0.001f)
        P.Alpha = 0;
    FadeColor(P, Step, System);

    if (System->ParticleKind == AParticleFX::KIND_KeepsSize && P.Delay <= 0)
        return;
    const FLOAT SizeGrowth = System->SizeGrowFraction * P.Lifetime;
    if (SizeGrowth > P.Age)
    {
        P.Width = Min(P.Width + Step / SizeGrowth * P.WidthTarget, P.WidthTarget);
        P.Height = Min(P.Height + Step / SizeGrowth * P.HeightTarget, P.HeightTarget);
    }
    if (P.Delay <= 0)
    {
        const FLOAT Time = GetTimeAfter(P, Step, Max(SizeGrowth, System->SizeChangeStart));
        P.Width += P.WidthRate * Time;
        P.Height += P.HeightRate * Time;
    }
}

// ---- Bouncing and complete time step -----------------------------------------------------------------------

// Lets a particle bounce off the walls of the level. At a mover, such as a closed door, it stops instead.
static void Bounce(UParticle& P, ULevel* Level, const AParticleFX* System)
{
    if (!Level || !Level->Model || Level->Model->FastLineCheck(P.Location, P.PrevLocation))
        return;
    FCheckResult Hit;
    Level->SingleLineCheck(Hit, nullptr, P.Location, P.PrevLocation, TRACE_Solid);
    if (Hit.Actor && Hit.Actor->IsA(ALevelInfo::StaticClass()))
    {
        P.Velocity = P.Velocity.MirrorByVector(Hit.Normal) * System->BounceFactor;
        P.Location = Hit.Location;
    }
    else
    {
        P.Velocity = FVector(0.f);
        P.Location = P.PrevLocation;
    }
}

bool UParticle::Update(const FVector& Gravity, FLOAT Damping, const FVector& Wind, ULevel* Level, FLOAT Step,
                       AParticleFX* System)
{
    if (Lifetime > 0 && Step + Age >= Lifetime)
        return false;
    if (Delay > 0)
    {
        // Until it begins to move, the particle grows to its size.
        const FLOAT Wait = Min(Delay, Step);
        Width += WidthRate * Wait;
        Height += HeightRate * Wait;
        Delay -= Wait;
        if (Delay <= 0)
        {
            Step -= Wait; // the particle moves for the rest of this time step
            WidthRate = HeightRate = 0;
        }
    }
    PrevLocation = Location;
    if (Delay <= 0)
        Move(*this, Gravity, Damping, Wind, Level, Step, System);
    if (System->bAnimate)
        Fade(*this, Step, System);
    if (System->BounceFactor > 0)
        Bounce(*this, Level, System);
    Age += Step;
    return true;
}
