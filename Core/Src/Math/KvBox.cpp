// Bounding volumes: boxes and spheres that enclose points.

#include "Core.h"

// Functions of bounding boxes (FBox)

FBox::FBox(const FVector* Points, INT Count) : FBox(0)
{
    for (INT i = 0; i < Count; i++)
        *this += Points[i];
}

FBox::FBox(const FCoords& C) : FBox(C.Origin, C.Origin)
{
    for (const FVector* Axis : {&C.XAxis, &C.YAxis, &C.ZAxis})
        for (INT i = 0; i < 3; i++)
            (Axis->Component(i) >= 0.f ? Max : Min).Component(i) += Axis->Component(i);
}

FBox::FBox(const FBox& Box, const FCoords& C) : FBox(Box << C) {}

FBox FBox::TransformBy(const FCoords& C) const
{
    FBox Result(0);
    for (const FLOAT X : {Min.X, Max.X})
        for (const FLOAT Y : {Min.Y, Max.Y})
            for (const FLOAT Z : {Min.Z, Max.Z})
                Result += FVector(X, Y, Z).TransformPointBy(C);
    return Result;
}

FCoords FBox::GetCoords() const
{
    const FVector Size = Max - Min;
    return FCoords(Min, FVector(Size.X, 0.f, 0.f), FVector(0.f, Size.Y, 0.f), FVector(0.f, 0.f, Size.Z));
}

FCoords operator<<(const FBox& Box, const FCoords& C)
{
    return Box.GetCoords() / C;
}

// Functions of bounding spheres (FSphere)

FSphere::FSphere(const FVector* Points, INT Count) : FSphere(0)
{
    if (Count <= 0)
        return;
    const FBox Box(Points, Count);
    const FVector Centre = (Box.Min + Box.Max) * 0.5f;
    FLOAT RadiusSquared = 0.f;
    for (INT i = 0; i < Count; i++)
        RadiusSquared = Max(RadiusSquared, (Points[i] - Centre).SizeSquared());
    // Enlarges the sphere slightly, so that every point is inside despite rounding errors.
    *this = FSphere(Centre, std::sqrt(RadiusSquared) * 1.001f);
}
