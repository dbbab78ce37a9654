// Players must be able to walk round ball-shaped brushes, which have more faces than any other shape.

#include <cmath>
#include "KvWorldFixture.h"
#include "Math/KvRandomDirection.h"

class FBallTest : public FWorldTest
{
protected:
    static constexpr FLOAT Radius = 200;

    static TArray<FPoly> MakeBall(INT Sides)
    {
        const INT Rings = Sides / 2;
        const auto At = [&](INT Ring, INT Side)
        {
            const FLOAT Up = FLOAT(M_PI) * Ring / Rings, Around = 2 * FLOAT(M_PI) * (Side % Sides) / Sides;
            const FLOAT Out = Ring % Rings ? Radius * std::sin(Up) : 0.f;
            return FVector(Out * std::cos(Around), Out * std::sin(Around), Radius * std::cos(Up));
        };
        TArray<FPoly> Polys;
        for (INT Ring = 0; Ring < Rings; Ring++)
            for (INT Side = 0; Side < Sides; Side++)
            {
                FPoly Poly;
                Poly.Init();
                for (const FVector& Corner :
                     {At(Ring, Side), At(Ring + 1, Side), At(Ring + 1, Side + 1), At(Ring, Side + 1)})
                    if (!Poly.NumVertices ||
                        (Corner != Poly.Vertex[Poly.NumVertices - 1] && Corner != Poly.Vertex[0]))
                        Poly.Vertex[Poly.NumVertices++] = Corner;
                Poly.Base = Poly.Vertex[0];
                Poly.CalcNormal();
                Polys.AddItem(Poly);
            }
        return Polys;
    }
};

TEST_F(FBallTest, BoxesStopWhereTheyTouchIt)
{
    appSRand(1);
    for (const INT Sides : {8, 16, 24, 40})
    {
        Brushes.Empty();
        Cut(MakeBox(FVector(-1000, -1000, -1000), FVector(1000, 1000, 1000)));
        Add(MakeBall(Sides));
        UModel* Model = Build();

        // All faces of the ball lie between the spheres with radius Inner and Radius.
        const FLOAT Inner = Radius * std::pow(std::cos(FLOAT(M_PI) / Sides), 2.f);
        const FVector Extent(18, 18, 40);
        for (INT i = 0; i < 300; i++)
        {
            const FVector Start = GetRandomDirection() * 600, End = GetRandomDirection() * 150;
            FCheckResult Hit;
            ASSERT_FALSE(Model->LineCheck(Hit, nullptr, End, Start, Extent, 0))
                << Sides << " sides, box " << i;
            const FVector Stop = Start + (End - Start) * Hit.Time;
            const FVector Gap(Max(std::abs(Stop.X) - Extent.X, 0.f), Max(std::abs(Stop.Y) - Extent.Y, 0.f),
                              Max(std::abs(Stop.Z) - Extent.Z, 0.f));
            EXPECT_LT(Gap.Size(), Radius + 1) << Sides << " sides, box " << i;
            EXPECT_GT(Gap.Size(), Inner - 1) << Sides << " sides, box " << i;
        }
    }
}

// A ball's inside has so many planes that the BSP tree divides it. The parts of an invisible ball, which protects a
// statue, still belong to the zone around it.
TEST_F(FBallTest, TheInsideOfAnInvisibleBallIsOneZone)
{
    for (const INT Sides : {8, 24})
    {
        Brushes.Empty();
        Cut(MakeBox(FVector(-1000, -1000, -1000), FVector(1000, 1000, 1000)));
        Add(MakeBall(Sides), PF_Semisolid | PF_Invisible);
        UModel* Model = Build();
        EXPECT_EQ(Model->NumZones, 2);
        for (INT i = 0; i < 100; i++)
            EXPECT_EQ(ZoneAt(Model, GetRandomDirection() * 180), 1);
    }
}
