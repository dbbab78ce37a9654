// Measures vectors and transformations, compared with plain arrays and standard functions.

#include <array>
#include <benchmark/benchmark.h>
#include <cmath>
#include <numeric>
#include <vector>
#include "Core.h"

using FPlainVector = std::array<float, 3>;

// Both versions of each benchmark use this number of points, so that their times can be compared.
static constexpr INT PointCount = 1024;

template<class T>
static std::vector<T> MakePoints()
{
    std::vector<T> Points;
    // Point 10 is (5, 90, 1). No point has zero length: X is zero only for i = 0, where Y is 100.
    // NormalPlain relies on this, as it divides by the length.
    for (INT i = 0; i < PointCount; i++)
        Points.push_back(T{i * 0.5f, 100.f - i, i * i * 0.01f});
    return Points;
}

static float Dot(const FPlainVector& A, const FPlainVector& B)
{
    // The start value must be 0.f, because its type is also the type of the sum. With a plain 0,
    // each step would be cut to an integer.
    return std::inner_product(A.begin(), A.end(), B.begin(), 0.f);
}

// Applies an operation to every point and stores the results.
template<class T, class FOperation>
static void ForPoints(benchmark::State& State, const FOperation& Operation)
{
    const std::vector<T> Points = MakePoints<T>();
    // The element type follows from what the operation returns. The array gets its full size here,
    // so that the timed loop allocates nothing for it.
    std::vector<decltype(Operation(Points[0]))> Results(PointCount);
    for (auto _ : State)
    {
        for (INT i = 0; i < PointCount; i++)
            Results[i] = Operation(Points[i]);
        // This makes the address of the results visible to the outside, and ClobberMemory then
        // pretends that all memory is read. Without the pair, the compiler could drop the stores.
        benchmark::DoNotOptimize(Results.data());
        benchmark::ClobberMemory();
    }
    State.SetItemsProcessed(State.iterations() * PointCount);
}

static void TransformPoint(benchmark::State& State)
{
    // The coordinate system is computed once, so that only its application to the points is timed.
    const FCoords C = FCoords(FVector(10, 20, 30)) / FRotator(1000, 2000, 3000);
    ForPoints<FVector>(State, [&](const FVector& P) { return P.TransformPointBy(C); });
}
BENCHMARK(TransformPoint);

static void TransformPointPlain(benchmark::State& State)
{
    const FPlainVector Origin{10, 20, 30};
    const std::array<FPlainVector, 3> Axes{{{0.9f, 0.1f, 0.2f}, {-0.1f, 0.9f, 0.1f}, {-0.2f, 0.1f, 0.9f}}};
    ForPoints<FPlainVector>(
        State,
        [&](const FPlainVector& P)
        {
            // The origin is subtracted before the axes are applied. Point 0 is (0, 100, 0), so
            // Local is (-10, 80, -30), and the first axis gives -9 + 8 - 6 = -7.
            const FPlainVector Local{P[0] - Origin[0], P[1] - Origin[1], P[2] - Origin[2]};
            return FPlainVector{Dot(Local, Axes[0]), Dot(Local, Axes[1]), Dot(Local, Axes[2])};
        });
}
BENCHMARK(TransformPointPlain);

static void Normal(benchmark::State& State)
{
    ForPoints<FVector>(State, [](const FVector& P) { return P.SafeNormal(); });
}
BENCHMARK(Normal);

static void NormalApprox(benchmark::State& State)
{
    // The point is passed by value, because FastNormalize changes it in place and the source array
    // is const.
    ForPoints<FVector>(State,
                       [](FVector P)
                       {
                           P.FastNormalize();
                           return P;
                       });
}
BENCHMARK(NormalApprox);

static void NormalPlain(benchmark::State& State)
{
    ForPoints<FPlainVector>(State,
                            [](const FPlainVector& P)
                            {
                                const float Size = std::sqrt(Dot(P, P));
                                return FPlainVector{P[0] / Size, P[1] / Size, P[2] / Size};
                            });
}
BENCHMARK(NormalPlain);

static void GrowBox(benchmark::State& State)
{
    const std::vector<FVector> Points = MakePoints<FVector>();
    for (auto _ : State)
        benchmark::DoNotOptimize(FBox(Points.data(), PointCount));
    State.SetItemsProcessed(State.iterations() * PointCount);
}
BENCHMARK(GrowBox);

static void GrowBoxPlain(benchmark::State& State)
{
    const std::vector<FPlainVector> Points = MakePoints<FPlainVector>();
    for (auto _ : State)
    {
        // Starting both corners at the first point needs no flag for an empty box, but requires at
        // least one point. Here X ends up between 0 and 511.5, and Y between -923 and 100.
        FPlainVector Low = Points[0], High = Points[0];
        for (const FPlainVector& P : Points)
            for (INT i = 0; i < 3; i++)
            {
                Low[i] = std::min(Low[i], P[i]);
                High[i] = std::max(High[i], P[i]);
            }
        benchmark::DoNotOptimize(Low);
        benchmark::DoNotOptimize(High);
    }
    State.SetItemsProcessed(State.iterations() * PointCount);
}
BENCHMARK(GrowBoxPlain);

// Measures rotating a coordinate system by three angles

static void Rotate(benchmark::State& State)
{
    FRotator R(1000, 2000, 3000);
    for (auto _ : State)
    {
        benchmark::DoNotOptimize(GMath.UnitCoords / R);
        // The angles change at each turn, so that the same rotation isn't computed over and over.
        R += FRotator(5, 7, 11);
    }
}
BENCHMARK(Rotate);

static void RotatePlain(benchmark::State& State)
{
    double Pitch = 0.1, Yaw = 0.2, Roll = 0.3;
    for (auto _ : State)
    {
        // Sines and cosines are computed in double precision but stored as floats, so the products
        // below are float arithmetic.
        const float SP = std::sin(Pitch), CP = std::cos(Pitch), SY = std::sin(Yaw), CY = std::cos(Yaw),
                    SR = std::sin(Roll), CR = std::cos(Roll);
        // Each row is one axis of the rotated system. With all angles zero the rows are (1, 0, 0),
        // (0, 1, 0) and (0, 0, 1).
        std::array<FPlainVector, 3> Axes{{{CP * CY, CP * SY, SP},
                                          {SR * SP * CY - CR * SY, SR * SP * SY + CR * CY, -SR * CP},
                                          {-CR * SP * CY - SR * SY, SR * CY - CR * SP * SY, CR * CP}}};
        benchmark::DoNotOptimize(Axes);
        // The steps have the same proportions, 5 to 7 to 11, as those of the rotator in Rotate.
        Pitch += 0.0005;
        Yaw += 0.0007;
        Roll += 0.0011;
    }
}
BENCHMARK(RotatePlain);
