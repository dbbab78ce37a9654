// Wind, whose direction varies in time and space.

#include "Script/KvNativeFunction.h"
#include "Engine.h"
#include "Math/KvRandomDirection.h"

// All existing wind actors, in the order of construction
static TArray<AWind*>& GetWinds()
{
    static TArray<AWind*> Winds;
    return Winds;
}

AWind::AWind()
{
    GetWinds().AddItem(this);
}

void AWind::Destroy()
{
    guard(AWind::Destroy);
    GetWinds().RemoveItem(this);
    Super::Destroy();
    unguard;
}

INT AWind::Tick(FLOAT DeltaSeconds, ELevelTick TickType)
{
    guard(AWind::Tick);
    // The tick of an actor also ticks the actor's owner. So if this wind owns an actor, Tick can be called
    // twice in a frame. The second call must not change the wind again.
    const UBOOL HadTick = bTickMark == XLevel->TickMark;
    Super::Tick(DeltaSeconds, TickType);
    if (Fluctuation && !HadTick)
    {
        const FLOAT Kept = std::exp(-DeltaSeconds / FlucPeriod());
        FlucVelocity = FlucVelocity * Kept + GetRandomDirection() * ((1 - Kept) * FlucFraction());
        FlucOffset = FlucOffset * Kept + FlucVelocity * DeltaSeconds;
    }
    return 1;
    unguard;
}

// ---- Turbulence --------------------------------------------------------------------------------------------

// A random permutation for the points of the noise lattice
struct FWindTable
{
    BYTE T[256];

    FWindTable()
    {
        for (INT i = 0; i < 256; i++)
            T[i] = BYTE(i);
        for (BYTE& Entry : T)
            std::swap(Entry, T[appRand() & 255]);
    }
    BYTE operator[](INT Index) const { return T[Index & 255]; }
};

// Returns the random variation of the wind at a point: interpolates between random vectors at the points of a
// lattice
static FVector WindNoise(const FVector& Point)
{
    static const FWindTable Table;
    constexpr FLOAT Spacing = 32;
    const FVector Location = Point / Spacing;
    const INT Cell[3] = {appRound(Location.X - 0.5f), appRound(Location.Y - 0.5f),
                         appRound(Location.Z - 0.5f)};
    const FVector Part = Location - FVector(FLOAT(Cell[0]), FLOAT(Cell[1]), FLOAT(Cell[2]));
    FVector Noise(0.f);
    for (INT Corner = 0; Corner < 8; Corner++)
    {
        const INT X = Corner & 1, Y = Corner >> 1 & 1, Z = Corner >> 2;
        const BYTE Hash = Table[Table[Table[Cell[2] + Z] + Cell[1] + Y] + Cell[0] + X];
        const FLOAT Weight =
            (X ? Part.X : 1 - Part.X) * (Y ? Part.Y : 1 - Part.Y) * (Z ? Part.Z : 1 - Part.Z);
        Noise += (FVector(Hash, Table[Hash], Table[Table[Hash]]) / 255.f - FVector(0.5f)) * Weight;
    }
    return Noise;
}

// ---- Wind at a point ---------------------------------------------------------------------------------------

FVector AWind::GetWind(const FVector& Point) const
{
    const FVector Offset = Point - Location;
    const FLOAT Reach = Radius();
    if (WindStrength == 0 || Reach == 0 || Offset.SizeSquared() > Reach * Reach)
        return FVector(0.f);
    if (!bNoLineCheck && XLevel && XLevel->Model && !XLevel->Model->FastLineCheck(Point, Location))
        return FVector(0.f);

    const FLOAT Distance = Offset.Size();
    FVector Wind(0.f);
    if (WindShape == WIND_Radial && Distance > 0)
        Wind = Offset / Distance;
    else if (WindShape <= WIND_Directional)
        Wind = Rotation.Vector();
    Wind += FlucOffset;
    if (Fluctuation)
        Wind += WindNoise(Point) * (Wind.Size() * FlucFraction());
    return Wind * (WindStrength * Min((1 - Distance / Reach) / (1 - InnerRadiusFrac()), 1.f));
}

FVector AWind::GetTotalWind(ULevel* Level, const FVector& Point)
{
    FVector Total(0.f);
    for (const AWind* Wind : GetWinds())
        Total += Wind->GetWind(Point);
    return Total;
}

KV_FUNCTION(FVector, AWind, GetWind, (FVector Point))
{
    return GetWind(Point);
}
