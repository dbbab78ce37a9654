/*
 * Checks the bounds computed around points and coordinate systems, and the bytes in which the math
 * types are stored. ExpectBox also requires the valid flag, so a box that is still empty fails
 * there even if its corners match. The storage tests save through FByteArchive into a byte vector,
 * rewind the same archive, then load in the same order as they saved.
 */
#include <cstring>
#include <vector>
#include "KvMathTest.h"

static void ExpectBox(const FBox& Box, const FVector& Min, const FVector& Max)
{
    EXPECT_EQ(Box.IsValid, 1);
    EXPECT_THAT(Box.Min, IsNear(Min));
    EXPECT_THAT(Box.Max, IsNear(Max));
}

TEST(Box, GrowsFromNothing)
{
    FBox Box(0);
    EXPECT_FALSE(Box.IsValid);
    Box += FVector(1, 2, 3);
    ExpectBox(Box, FVector(1, 2, 3), FVector(1, 2, 3));
    // An empty box adds nothing on either side. If it counted as a point at the origin, Min would
    // become (0, 0, 0).
    ExpectBox(Box + FBox(0), FVector(1, 2, 3), FVector(1, 2, 3));
    ExpectBox(FBox(0) + Box, FVector(1, 2, 3), FVector(1, 2, 3));
    // A single vector gives half sizes around the origin, here -2 to 2 on each axis. The point has
    // already stretched the box to (-4, 2, 3) and (1, 5, 3).
    ExpectBox(Box + FVector(-4, 5, 3) + FBox(FVector(2.f)), FVector(-4, -2, -2), FVector(2, 5, 3));

    const FVector Points[] = {{1, -1, 0}, {-2, 4, 9}, {0, 0, 10}};
    ExpectBox(FBox(Points, 3), FVector(-2, -1, 0), FVector(1, 4, 10));
    EXPECT_FALSE(FBox(Points, 0).IsValid);
}

TEST(Box, AnEmptyBoxBecomesValidWhenItIsResized)
{
    ExpectBox(FBox(0) * 2, FVector(0.f), FVector(0.f));
    ExpectBox(FBox(0).ExpandBy(1), FVector(-1.f), FVector(1.f));
    const FCoords C(FVector(1, 2, 3));
    // Here the empty box does count as the origin, which C sees at 0 - (1, 2, 3).
    ExpectBox(FBox(0).TransformBy(C), FVector(-1, -2, -3), FVector(-1, -2, -3));
}

TEST(Box, AroundAndWithinOtherSystems)
{
    ExpectBox(FBox(GMath.UnitCoords), FVector(0.f), FVector(1.f));
    const FCoords C(FVector(10, 20, 30), FVector(-2, 0, 1), FVector(0, 3, 0), FVector(0, -1, 4));
    // Each bound adds the axis parts of one sign to the origin: Y runs from 20 - 1 to 20 + 3, Z
    // from 30 to 30 + 1 + 4.
    ExpectBox(FBox(C), FVector(8, 19, 30), FVector(10, 23, 35));

    // Transforms the box's corners out of a coordinate system, and back into it.
    const FBox Box(FVector(1, 2, 3), FVector(4, 6, 8));
    ExpectBox(FBox(Box, GMath.UnitCoords), Box.Min, Box.Max);
    ExpectBox(FBox(Box.GetCoords()), Box.Min, Box.Max);
    const FCoords Quarter = FCoords(FVector(100, 0, 0)) / FRotator(0, 16384, 0);
    const FBox Placed(Box, Quarter);
    // The turn maps (X, Y) to (-Y, X + 100), so Y from 2 to 6 becomes X from -6 to -2.
    ExpectBox(Placed, FVector(-6, 101, 3), FVector(-2, 104, 8));
    ExpectBox(Placed.TransformBy(Quarter), Box.Min, Box.Max);
}

TEST(Sphere, HoldsAllPoints)
{
    const FVector Points[] = {{-1, 0, 0}, {1, 0, 0}, {0.5f, 0.5f, 0.25f}};
    EXPECT_EQ(FSphere(Points, 0), FPlane(0.f));
    EXPECT_EQ(FSphere(Points, 1), FPlane(-1, 0, 0, 0));
    // The radius is slightly more than the distance 1, so that the strict comparison below holds
    // for the outermost points.
    EXPECT_EQ(FSphere(Points, 2), FPlane(0, 0, 0, 1.001f));
    const FSphere All(Points, 3);
    for (const FVector& Point : Points)
        EXPECT_LT((Point - All).Size(), All.W);
}

// Saves values to memory and loads them again, in the format of a given package file version.
class FByteArchive : public FArchive
{
public:
    explicit FByteArchive(INT Version)
    {
        ArVer = Version;
        ArIsSaving = 1;
    }
    void Rewind()
    {
        Position = 0;
        ArIsSaving = 0;
        ArIsLoading = 1;
    }
    void Serialize(void* Data, INT Length) override
    {
        if (IsSaving())
            Bytes.resize(Position + Length);
        std::memcpy(IsLoading() ? Data : &Bytes[Position], IsLoading() ? &Bytes[Position] : Data, Length);
        Position += Length;
    }
    std::vector<BYTE> Bytes;

private:
    size_t Position = 0;
};

TEST(MathTypes, StoredForms)
{
    FRotator Rotator(1, -2, 0x10000);
    FBox Box(FVector(1.f), FVector(2.f));
    FPlane Plane(1, 2, 0, -1);
    FByteArchive Ar(PACKAGE_FILE_VERSION);
    Ar << Rotator << Box << Plane;
    // Rotator parts take four bytes, low byte first, so the full turn 0x10000 isn't wrapped to 0.
    // The box's flag takes one byte.
    const BYTE Expected[] = {1, 0, 0,    0,    0xFE, 0xFF, 0xFF, 0xFF, 0, 0, 1,    0,    //
                             0, 0, 0x80, 0x3F, 0,    0,    0x80, 0x3F, 0, 0, 0x80, 0x3F, //
                             0, 0, 0,    0x40, 0,    0,    0,    0x40, 0, 0, 0,    0x40, //
                             1,                                                          //
                             0, 0, 0x80, 0x3F, 0,    0,    0,    0x40, 0, 0, 0,    0,    //
                             0, 0, 0x80, 0xBF};
    EXPECT_THAT(Ar.Bytes, testing::ElementsAreArray(Expected));

    Ar.Rewind();
    FRotator LoadedRotator;
    FBox LoadedBox;
    FPlane LoadedPlane;
    Ar << LoadedRotator << LoadedBox << LoadedPlane;
    EXPECT_EQ(LoadedRotator, Rotator);
    EXPECT_EQ(LoadedPlane, Plane);
    ExpectBox(LoadedBox, Box.Min, Box.Max);
}

TEST(MathTypes, OldPackagesHoldNoRadius)
{
    for (const INT Version : {61, 62})
    {
        // The radius 9 shows whether loading touched it: version 61 leaves it, version 62 replaces
        // it by 4.
        FSphere Stored(FVector(1, 2, 3), 4), Loaded(FVector(0.f), 9);
        FByteArchive Ar(Version);
        Ar << Stored;
        Ar.Rewind();
        Ar << Loaded;
        EXPECT_EQ(Loaded, FPlane(1, 2, 3, Version > 61 ? 4 : 9));
    }
}
