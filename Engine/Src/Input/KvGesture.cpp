// Compares mouse strokes with gesture templates. Uses only X and Y.

#include "Script/KvNativeFunction.h"
#include "Input/KvGesture.h"
#include "Input/KvGestureFactory.h"

constexpr INT MaxPoints = 1024, StepsPerLine = 8, MaxSamples = StepsPerLine * MaxPoints - (StepsPerLine - 1);

struct FSampledGesture
{
    struct FDot
    {
        FLOAT X, Y;
    };
    FDot Dots[MaxSamples];
    INT Count = 0;

    void Add(FLOAT X, FLOAT Y) { Dots[Count++] = {X, Y}; }

    // Returns the distance from a point to the nearest dot of this gesture, at most 1.
    FLOAT GetDistance(const FDot& From) const
    {
        FLOAT Nearest = 1;
        for (INT i = 0; i < Count; i++)
        {
            const FLOAT X = Dots[i].X - From.X, Y = Dots[i].Y - From.Y, Square = X * X + Y * Y;
            if (Square < Nearest)
                Nearest = Square;
        }
        return appSqrt(Nearest);
    }
};

static void SampleTemplate(const TArray<FVector>& Points, FSampledGesture& Samples)
{
    const INT Count = Min(Points.Num(), MaxPoints);
    for (INT i = 0; i + 1 < Count; i++)
        for (INT Step = 0; Step < StepsPerLine; Step++)
        {
            const FLOAT Part = FLOAT(Step) / StepsPerLine;
            const FVector &From = Points(i), &To = Points(i + 1);
            Samples.Add(From.X + (To.X - From.X) * Part, From.Y + (To.Y - From.Y) * Part);
        }
    if (Count)
        Samples.Add(Points(Count - 1).X, Points(Count - 1).Y);
}

// Removes repeated points, which a resting mouse produces, and points with a Z of -1, which are unused.
static void ReadStroke(const TArray<FVector>& Drawn, FSampledGesture& Stroke)
{
    constexpr FLOAT Same = 0.001f;
    const auto IsKnown = [&](const FVector& Point)
    {
        for (INT i = 0; i < Stroke.Count; i++)
            if (std::abs(Point.X - Stroke.Dots[i].X) < Same && std::abs(Point.Y - Stroke.Dots[i].Y) < Same)
                return 1;
        return 0;
    };
    for (INT i = 0; i < Min(Drawn.Num(), MaxPoints); i++)
        if (Drawn(i).Z != -1 && !IsKnown(Drawn(i)))
            Stroke.Add(Drawn(i).X, Drawn(i).Y);
}

// Returns how well a stroke matches a template, from 0 to 1. Parts of the template that the stroke lacks
// count more than additional parts of the stroke.
static FLOAT GetScore(const FSampledGesture& Stroke, const FSampledGesture& Samples, FLOAT Tolerance)
{
    constexpr INT FewPoints = 10, FewPointsCost = 500;
    INT Penalty = 0, Weight = 0;
    for (INT i = 0; i < Samples.Count; i++)
    {
        const FLOAT Distance = Stroke.GetDistance(Samples.Dots[i]);
        const UBOOL IsMissed = Distance > Tolerance;
        const INT Cost = IsMissed ? INT(Min(Distance / (5 * Tolerance) + 1, 2.f)) : 0;
        Penalty += Cost;
        Weight += IsMissed ? Cost : 2;
    }
    for (INT i = 0; i < Stroke.Count; i++)
        if (const FLOAT Distance = Samples.GetDistance(Stroke.Dots[i]); Distance > Tolerance)
        {
            const INT Cost = INT(Min(Distance / Tolerance, 3.f));
            Penalty += Cost;
            Weight += Cost;
        }
    if (Stroke.Count < FewPoints)
    {
        Penalty += FewPointsCost;
        Weight += FewPointsCost;
    }
    return Weight ? Clamp(1 - FLOAT(Penalty) / Weight, 0.f, 1.f) : 0;
}

KV_FUNCTION(FLOAT, UGesture, CompareGesture, (const TArray<FVector>& Drawn, FLOAT Tolerance))
{
    FSampledGesture Stroke, Samples;
    ReadStroke(Drawn, Stroke);
    SampleTemplate(Points, Samples);
    return GetScore(Stroke, Samples, Max(Tolerance, 0.f));
}

KV_FUNCTION(FLOAT, UGesture, CompareGesturePoint, (FVector P, FLOAT Ignored))
{
    FSampledGesture Samples;
    SampleTemplate(Points, Samples);
    return Samples.GetDistance({P.X, P.Y});
}

// ---- Importing gesture templates ---------------------------------------------------------------------------

void UGestureFactory::StaticConstructor()
{
    SupportedClass = UGesture::StaticClass();
    Formats.AddItem(TEXT("vtg;Gesture templates"));
    bCreateNew = 0;
}

// Imports a gesture template file: the text "VTGF", a 16-bit number of points, X and Y of each point, and 32
// more 16-bit numbers for UGesture::Cells. Those that are 0 are unused.
UObject* UGestureFactory::FactoryCreateBinary(UClass* Class, UObject* InParent, FName Name, DWORD Flags,
                                              UObject* Context, const TCHAR* Type, const BYTE*& Buffer,
                                              const BYTE* BufferEnd, FFeedbackContext* Warn)
{
    guard(UGestureFactory::FactoryCreateBinary);
    constexpr INT NumCells = 32;
    _WORD Count = 0;
    const INT Size = INT(BufferEnd - Buffer), HeaderSize = 4 + sizeof(Count);
    if (Size >= HeaderSize)
        std::memcpy(&Count, Buffer + 4, sizeof(Count));
    if (Size < HeaderSize + Count * 8 + NumCells * 2 || std::memcmp(Buffer, "VTGF", 4) != 0)
    {
        Warn->Logf(TEXT("%s is no gesture template"), *Name);
        return nullptr;
    }
    UGesture* Gesture =
        CastChecked<UGesture>(UObject::StaticConstructObject(Class, InParent, Name, Flags, nullptr, GError));
    const BYTE* Address = Buffer + HeaderSize;
    for (INT i = 0; i < Count; i++, Address += 8)
    {
        FLOAT Point[2];
        std::memcpy(Point, Address, sizeof(Point));
        for (FLOAT& Value : Point)
            // Templates of exactly horizontal or vertical lines can contain infinite or invalid coordinates:
            // the height or width of such a line is 0, and its coordinates were divided by that. Replaces
            // these coordinates by 0 or 1.
            if (!std::isfinite(Value))
                Value = Value > 0 ? 1.f : 0.f;
        Gesture->Points.AddItem(FVector(Point[0], Point[1], 0));
    }
    for (INT i = 0; i < NumCells; i++, Address += 2)
        if (const INT Cell = Address[0] | Address[1] << 8)
            Gesture->Cells.AddItem(Cell);
    return Gesture;
    unguard;
}
