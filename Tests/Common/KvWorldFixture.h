#pragma once
// BSP models built from a few brushes, and collision checks in them.

#include <optional>

#include "KvLevelBuilder.h"
#include "KvMathTest.h"
#include "KvPackageFixture.h"

class FWorldTest : public FPackageTest
{
protected:
    FWorldTest()
    {
        // Saves a file for package Engine. Loading a saved map needs it, as the map's native classes are in
        // that package.
        EXPECT_TRUE(Save(NewPackage(TEXT("Engine"))));
    }

public:
    // These functions add brushes to the list from which the test's BSP model is built.
    FWorldTest& Add(const TArray<FPoly>& Polys, DWORD PolyFlags = 0, BYTE Operation = BRUSH_Add)
    {
        Brushes.AddItem({Polys, Operation, PolyFlags, nullptr});
        return *this;
    }
    FWorldTest& Cut(const TArray<FPoly>& Polys) { return Add(Polys, 0, BRUSH_Subtract); }
    FWorldTest& CutRoom() { return Cut(MakeBox(FVector(-512, -512, 0), FVector(512, 512, 256))); }

protected:
    static TArray<FPoly> Prism(std::initializer_list<FVector> Outline, const FVector& Depth)
    {
        TArray<FVector> Corners;
        for (const FVector& Corner : Outline)
            Corners.AddItem(Corner);
        return MakePrism(Corners, Depth);
    }

    UModel* Build(UBOOL RootOutside = 0)
    {
        UModel* Model = new (Package, NAME_None, RF_Public) UModel(nullptr, RootOutside);
        BuildModel(Model, Brushes);
        return Model;
    }

    // Returns the first collision of a box that moves from Start to End, or nothing if the way is free.
    static std::optional<FCheckResult> Trace(UModel* Model, const FVector& Start, const FVector& End,
                                             const FVector& Extent = FVector(0.f))
    {
        FCheckResult Hit;
        if (Model->LineCheck(Hit, nullptr, End, Start, Extent, 0))
            return std::nullopt;
        return Hit;
    }
    INT ZoneAt(UModel* Model, const FVector& Point)
    {
        if (!LevelInfo)
            LevelInfo = new (Package) ALevelInfo;
        return Model->PointRegion(LevelInfo, Point).ZoneNumber;
    }

    TArray<FBuildBrush> Brushes;
    ALevelInfo* LevelInfo = nullptr;
};
