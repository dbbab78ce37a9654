// Particle emission: number and initial values of new particles.

#include <vector>
#include "Engine.h"

// ---- Initial values of particles ---------------------------------------------------------------------------

static FLOAT GetRandomValue(const FRandRange& Range)
{
    return Range.Rand != 0 ? Range.Base + appFrand() * Range.Rand : Range.Base;
}

static FColor GetRandomValue(const FColorRange& Range)
{
    if (!Range.Rand.IntValue())
        return Range.Base;
    const FLOAT Part = appFrand();
    const auto Add = [Part](BYTE Base, BYTE Rand) { return BYTE(Min(Base + appRound(Rand * Part), 255)); };
    return FColor(Add(Range.Base.R, Range.Rand.R), Add(Range.Base.G, Range.Rand.G),
                  Add(Range.Base.B, Range.Rand.B), Add(Range.Base.A, Range.Rand.A));
}

void AParticleFX::GetParams(FParams& Params) const
{
    guard(AParticleFX::GetParams);
    Params.SpreadYaw = GetRandomValue(SpreadYaw);
    Params.SpreadPitch = GetRandomValue(SpreadPitch);
    Params.VolumeWidth = GetRandomValue(VolumeWidth);
    Params.VolumeDepth = GetRandomValue(VolumeDepth);
    Params.VolumeHeight = GetRandomValue(VolumeHeight);
    Params.LaunchSpeed = GetRandomValue(LaunchSpeed);
    Params.Lifetime = GetRandomValue(ParticleLifetime);
    Params.StartAlpha = GetRandomValue(StartAlpha);
    Params.EndAlpha = GetRandomValue(EndAlpha);
    Params.SpinRate = GetRandomValue(ParticleSpin);
    Params.Delay = GetRandomValue(BirthDelay);
    Params.StartColor = GetRandomValue(StartColor);
    Params.EndColor = GetRandomValue(EndColor);
    const FLOAT Size = appFrand();
    Params.Width = ParticleWidth.Base + Size * ParticleWidth.Rand;
    Params.Height = ParticleHeight.Base + Size * ParticleHeight.Rand;
    Params.EndSizeScale = GetRandomValue(EndSizeScale);
    unguard;
}

// Returns the default values of a particle system's super class, or null if that isn't a particle system
static const AParticleFX* GetParentDefaults(const AParticleFX* System)
{
    UClass* Parent = System->GetClass()->GetSuperClass();
    return Parent && Parent->IsChildOf(AParticleFX::StaticClass())
               ? static_cast<const AParticleFX*>(Parent->GetDefaultActor())
               : nullptr;
}

static FColor Blend(const FColor& Own, const FColor& Other, FLOAT Part)
{
    const auto Mix = [Part](BYTE A, BYTE B)
    { return BYTE(Min(appRound(A * (1 - Part)) + appRound(B * Part), 255)); };
    return FColor(Mix(Own.R, Other.R), Mix(Own.G, Other.G), Mix(Own.B, Other.B), Mix(Own.A, Other.A));
}

const AParticleFX* AParticleFX::GetSysParams(char* Buffer) const
{
    const AParticleFX* Parent = ParentBlend > 0 ? GetParentDefaults(this) : nullptr;
    if (!Parent || ParentBlend >= 1)
        return Parent ? Parent : this;
    static constexpr FRandRange AParticleFX::*Ranges[] = {
        &AParticleFX::VolumeWidth,   &AParticleFX::VolumeHeight,   &AParticleFX::VolumeDepth,
        &AParticleFX::SpreadYaw,     &AParticleFX::SpreadPitch,    &AParticleFX::LaunchSpeed,
        &AParticleFX::StartAlpha,    &AParticleFX::EndAlpha,       &AParticleFX::ParticleLifetime,
        &AParticleFX::ParticleWidth, &AParticleFX::ParticleHeight, &AParticleFX::EndSizeScale,
        &AParticleFX::ParticleSpin,  &AParticleFX::BirthDelay};
    // Copies this object's raw memory. That is safe, because only the numeric members of the copy are read,
    // and its destructor never runs.
    appMemcpy(Buffer, this, sizeof(AParticleFX));
    AParticleFX* Blended = reinterpret_cast<AParticleFX*>(Buffer);
    for (const auto Range : Ranges)
    {
        FRandRange& To = Blended->*Range;
        const FRandRange& From = Parent->*Range;
        To.Base += (From.Base - To.Base) * ParentBlend;
        To.Rand += (From.Rand - To.Rand) * ParentBlend;
    }
    for (const auto Range : {&AParticleFX::StartColor, &AParticleFX::EndColor})
    {
        FColorRange& To = Blended->*Range;
        To.Base = Blend(To.Base, (Parent->*Range).Base, ParentBlend);
        To.Rand = Blend(To.Rand, (Parent->*Range).Rand, ParentBlend);
    }
    return Blended;
}

// Sets a new particle's size and colour, and the rates at which they change
void AParticleFX::InitLook(UParticle& Particle, const FParams& Params, FLOAT SizeStart) const
{
    // Returns the change per second of a value that changes by Change in total. The change begins when the
    // particle has the age Start, and ends with the particle's death.
    const auto GetRate = [&Particle](FLOAT Change, FLOAT Start)
    { return Particle.Lifetime > Start + 0.001f ? Change / (Particle.Lifetime - Start) : 0.f; };

    Particle.Width = Particle.WidthTarget = Params.Width;
    Particle.Height = Particle.HeightTarget = Params.Height;
    if (SizeGrowFraction > 0)
        Particle.Width = Particle.Height = 0;
    Particle.Delay = Max(Params.Delay, 0.f);
    if (Particle.Delay > 0) // a particle with a delay grows until it begins to move, and then keeps its size
    {
        Particle.WidthRate = std::exchange(Particle.Width, 0.f) / Particle.Delay;
        Particle.HeightRate = std::exchange(Particle.Height, 0.f) / Particle.Delay;
    }
    else
    {
        Particle.WidthRate = GetRate((Params.EndSizeScale - 1) * Params.Width, SizeStart);
        Particle.HeightRate = GetRate((Params.EndSizeScale - 1) * Params.Height, SizeStart);
    }

    Particle.Alpha = AlphaGrowFraction > 0 ? 0 : Params.StartAlpha;
    Particle.AlphaTarget = Params.StartAlpha;
    Particle.AlphaRate = GetRate(Params.EndAlpha - Params.StartAlpha, AlphaChangeStart);
    Particle.SpinRate = Params.SpinRate;
    const FVector Start = Params.StartColor.Plane();
    Particle.Color = FPlane(Start);
    if (const FColor* Colors = ColorPalette ? ColorPalette->GetColors() : nullptr)
        Particle.Color = FPlane(Colors[0].Plane());
    else
        Particle.ColorRate = FPlane((Params.EndColor.Plane() - Start) * GetRate(1, ColorChangeStart));
}

// Returns a random direction in a cone around the system's direction
static FVector GetLaunchDirection(const FParams& Params, const FCoords& Facing)
{
    constexpr FLOAT Degree = 0.01745329f;
    const FLOAT Yaw = appFrand(-Params.SpreadYaw * Degree, Params.SpreadYaw * Degree),
                Pitch = appFrand(-Params.SpreadPitch * Degree, Params.SpreadPitch * Degree);
    const FLOAT Flat = GMath.CosFloat(Pitch);
    return FVector(GMath.CosFloat(Yaw) * Flat, GMath.SinFloat(Yaw) * Flat, GMath.SinFloat(Pitch))
        .TransformVectorBy(Facing);
}

// ---- Emission paths ----------------------------------------------------------------------------------------

// PathStart and PathSpan select the stretch of the path that emits particles. Returns the index of the path
// segment at the fraction Part of this stretch, and sets Along to the position within the segment (0 to 1).
static INT GetPathSegment(const AParticleFX* System, FLOAT Part, FLOAT& Along)
{
    const INT NumLines = System->EmitPath->Points.Num() - 1;
    const FLOAT Position =
        Clamp((Part * System->PathSpan + System->PathStart) * FLOAT(NumLines), 0.f, FLOAT(NumLines));
    const INT Line = Min(appTrunc(Position), NumLines - 1);
    Along = Position - FLOAT(Line);
    return Line;
}

FVector AParticleFX::GetPathPoint(FLOAT Part) const
{
    FLOAT Along;
    const INT Line = GetPathSegment(this, Part, Along);
    const FVector Point = EmitPath->Points(Line) * (1 - Along) + EmitPath->Points(Line + 1) * Along;
    return FVector(0, (Point.X - 0.5f) * DrawScale, (0.5f - Point.Y) * DrawScale)
        .TransformPointBy(GMath.UnitCoords * Location * Rotation);
}

// ---- Number and time of births -----------------------------------------------------------------------------

// Returns the number of particles to emit now
FLOAT AParticleFX::GetDueCount() const
{
    FLOAT Rate = EmitRate.Base + appFrand() * EmitRate.Rand;
    if (ParentBlend != 0)
        if (const AParticleFX* Parent = GetParentDefaults(this))
            Rate += (Parent->EmitRate.Base + appFrand() * Parent->EmitRate.Rand - Rate) * ParentBlend;
    if (Rate <= 0)
        return 0;
    if (EmitShape != EMIT_Path)
        return Clamp(3 * EmitDetail, 0.1f, 1.f) * Rate * EmitTimer;
    if (!EmitPath)
        return (EmitLocation - Location).Size() / Rate;
    FLOAT Along; // position within the segment, which GetPathSegment also returns; not needed here
    const INT Line = GetPathSegment(this, 0.5f, Along);
    const FVector Segment = EmitPath->Points(Line + 1) - EmitPath->Points(Line);
    return FLOAT(EmitPath->Points.Num() - 1) * DrawScale * Segment.Size() * PathSpan / Rate;
}

// The particles that are born in a time step, one after the other
struct AParticleFX::FBirths
{
    FLOAT Num;    // the fraction is left for the next time step
    FLOAT Period; // seconds from the start of the time step to the last birth
};

AParticleFX::FBirths AParticleFX::GetBirths(FLOAT DeltaTime)
{
    EmitTimer += DeltaTime;
    FLOAT Num = GetDueCount(), Period = DeltaTime;
    if (Num <= 0)
        EmitTimer = 0;
    else
        Num += EmitRemainder;
    // The period ends earlier if the system reaches its total number of particles.
    const FLOAT NumLeft = FLOAT(TotalParticles - EmittedCount);
    if (TotalParticles > 0 && Num > 0 && Num >= NumLeft)
    {
        Period *= NumLeft / Num;
        Num = NumLeft;
    }
    return {Num, Period};
}

// ---- Emitting particles ------------------------------------------------------------------------------------

// Returns the vertices of the owner's mesh
static std::vector<FVector> GetMeshPoints(AActor* Owner, UMesh* Mesh)
{
    // Fills the list with zeros first, because GetFrame may write fewer vertices than the mesh has.
    std::vector<FVector> Points(Mesh->FrameVerts, FVector(0.f));
    if (!Points.empty())
        Mesh->GetFrame(Points.data(), sizeof(FVector), GMath.UnitCoords, Owner);
    return Points;
}

// Makes a new particle. Part is the time of its birth: 0 at the start of the period of births, and 1 at its end. If
// Mesh isn't null, the particle is born on one of its triangles.
UParticle AParticleFX::MakeParticle(const FParams& Params, FLOAT Part, const FCoords& Facing, UMesh* Mesh,
                                    const FVector* MeshPoints) const
{
    FVector Point = Location, Direction;
    if (Mesh)
    {
        INT Corners[3];
        Mesh->GetTriVerts(appRandRange(0, Mesh->GetNumTris() - 1), Corners);
        const FVector &A = MeshPoints[Corners[0]], &B = MeshPoints[Corners[1]], &C = MeshPoints[Corners[2]];
        const FLOAT Along = appFrand(), Across = appFrand();
        Point = A * (1 - Along) + (B * (1 - Across) + C * Across) * Along;
        Direction = ((B - A) ^ (C - A)).SafeNormal();
    }
    else
    {
        if (EmitPath)
            Point = GetPathPoint(Part);
        Direction = GetLaunchDirection(Params, Facing);
    }
    FVector Offset;
    Offset.Z = appFrand(-0.5f * Params.VolumeHeight, 0.5f * Params.VolumeHeight);
    Offset.Y = appFrand(-0.5f * Params.VolumeWidth, 0.5f * Params.VolumeWidth);
    Offset.X = appFrand(-0.5f * Params.VolumeDepth, 0.5f * Params.VolumeDepth);
    Point += Offset.TransformVectorBy(Facing);
    // The system may have moved during the time step, so each particle starts where the system was at the
    // particle's birth. In local space this isn't needed, because there the particles move along with the
    // system.
    if (!bLocalSpace)
        Point += (EmitLocation - Location) * (1 - Part);

    UParticle Particle(Point, Direction * Params.LaunchSpeed);
    if (bInheritVelocity && Owner)
        Particle.Velocity += Owner->Velocity;
    Particle.Lifetime = Params.Lifetime;
    InitLook(Particle, Params, SizeChangeStart);
    if (ParticleKind == KIND_Turned)
        Particle.Angle = appFrand() * 6.2831855f;
    return Particle;
}

INT AParticleFX::EmitParticles(FLOAT DeltaTime)
{
    guard(AParticleFX::EmitParticles);
    const FCycleCounter Counter(reinterpret_cast<INT&>(GStat.Counters[STAT_ParticleEmitCycles]));
    UMesh* OwnerMesh = EmitShape == EMIT_Mesh && Owner ? Owner->Mesh : nullptr;
    if (!OwnerMesh && EmitPath && EmitPath->Points.Num() < 2)
        return 0;
    const FBirths Births = GetBirths(DeltaTime);
    const INT Num = appTrunc(Births.Num);
    if (Num <= 0)
    {
        if (EmitShape != EMIT_Path)
            EmitLocation = Location;
        return 0;
    }
    EmitRemainder = Births.Num - FLOAT(Num);
    // maximum number of particles in any system, because script can set any emission rate
    constexpr INT MostParticles = 20000;
    const INT Limit = MaxParticles > 0 ? Min(MaxParticles, MostParticles) : MostParticles;
    // After a long time step, leaves out the first particles, which would be dead by now.
    const INT NumDead = Max(appTrunc((DeltaTime - MaxLifetime()) / Births.Period * FLOAT(Num)), 0);
    const INT Count = Clamp(Num - NumDead, 0, Min(Num, Limit));
    for (INT i = ParticleList->Num() - Limit + Count; i > 0; i--)
        ParticleList->RemoveFirst();

    std::vector<FVector> MeshPoints;
    if (OwnerMesh && Count)
    {
        // Script can run while the mesh is posed, so the system may be destroyed afterwards.
        MeshPoints = GetMeshPoints(Owner, OwnerMesh);
        if (bDeleteMe || !ParticleList || MeshPoints.empty() || !OwnerMesh->GetNumTris())
            return 0;
    }
    // Detail indices for consecutive particles. Low detail hides particles by their index; this order spreads
    // the hidden ones evenly.
    static constexpr BYTE DetailOrder[] = {9, 3, 1, 7, 5, 0, 6, 2, 4, 8};
    alignas(AParticleFX) char Buffer[sizeof(AParticleFX)];
    const AParticleFX* Source = GetSysParams(Buffer);
    const FCoords Facing = GMath.UnitCoords * Rotation;
    const FVector Gravity = GetGravity(), Wind = GetWind();
    for (INT i = Num - Count; i < Num; i++)
    {
        FParams Params;
        Source->GetParams(Params);
        const FLOAT Part =
            EmitShape == EMIT_Path ? FLOAT(i + 1) / Births.Num : (FLOAT(i) + appFrand()) / FLOAT(Num);
        FLOAT Age = DeltaTime - Part * Births.Period;
        if (Age >= Params.Lifetime)
            continue;
        UParticle Particle = MakeParticle(Params, Part, Facing, OwnerMesh, MeshPoints.data());
        while (Age > 0)
        {
            const FLOAT Step = GetStep(Age);
            Particle.Update(Gravity, GetDamping(Step), Wind, XLevel, Step, this);
            Age -= Step;
        }
        // DetailCursor can have any value, because script can set it.
        DetailCursor = INT(DWORD(DetailCursor + 1) % std::size(DetailOrder));
        Particle.DetailIndex = DetailOrder[DetailCursor];
        ParticleList->Add(Particle);
    }
    EmitTimer = 0;
    EmitLocation = Location;
    EmittedCount += Num;
    GStat.Counters[STAT_EmittedParticles] += Count;
    return Count;
    unguard;
}

// ---- Adding and changing single particles ------------------------------------------------------------------

bool AParticleFX::AddParticle(INT Id, const FVector& Point, const FParams* Params)
{
    guard(AParticleFX::AddParticle);
    if (!Params || !ParticleList)
        return false;
    UParticle Particle(Point, GetLaunchDirection(*Params, GMath.UnitCoords * Rotation) * Params->LaunchSpeed);
    Particle.Id = Id;
    Particle.Lifetime = Params->Lifetime;
    InitLook(Particle, *Params, 0);
    ParticleList->Add(Particle);
    return true;
    unguard;
}

INT AParticleFX::RecomputeDeltas(INT Id)
{
    UParticle* Particle = ParticleList && !ColorPalette ? ParticleList->FindParticle(Id) : nullptr;
    const FLOAT Left = Particle ? Particle->Lifetime - Particle->Age : 0;
    if (Left <= 0)
        return 0;
    Particle->ColorRate = FPlane((EndColor.Base.Plane() - Particle->Color) / Left);
    Particle->AlphaRate = (EndAlpha.Base - Particle->Alpha) / Left;
    Particle->WidthRate = (EndSizeScale.Base - 1) * Particle->Width / Left;
    Particle->HeightRate = (EndSizeScale.Base - 1) * Particle->Height / Left;
    return 1;
}
