#pragma once
// Wind, which moves particles.

#include "Actor/KvActor.h"

// Moves the particles within a sphere. A wind affects the particles of all loaded levels, not only those of
// its own level.
class ENGINE_API KV_RECORD AWind : public AActor
{
    KV_OBJECT_CLASS(AWind, AActor, 0)
public:
#define KV_MEMBERS "Members/KvWindMembers.h"
#include "Members/KvMembers.h"

    enum EWindShape : BYTE
    {
        WIND_Radial,
        WIND_Directional,
        WIND_Gusts, // this wind shape and all higher values produce gusts
    };

    AWind();
    void Destroy() override;
    INT Tick(FLOAT DeltaSeconds, ELevelTick TickType) override;

    FLOAT Radius() const
    {
        return FLOAT(RadiusRoot) * FLOAT(RadiusRoot);
    }
    FLOAT InnerRadiusFrac() const
    {
        return FLOAT(InnerRadius) / 256.f;
    }
    FLOAT FlucFraction() const
    {
        return FLOAT(Fluctuation) / 255.f;
    }
    FLOAT FlucPeriod() const
    {
        return FLOAT(Max<INT>(FlucPeriodCode, 1)) / 64.f;
    }

    FVector GetWind(const FVector& Point) const;
    static FVector GetTotalWind(ULevel* Level, const FVector& Point);
};
static_assert(sizeof(AWind) == 724);
