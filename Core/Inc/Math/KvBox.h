#pragma once
// Bounding volumes: boxes and spheres.

#include "Math/KvCoords.h"

// An axis-aligned box. Adding a point or box to an empty box (IsValid 0) makes it equal to that point or box.
class CORE_API KV_RECORD FBox
{
public:
    KV_RECORD_BODY
    FVector Min, Max;
    BYTE IsValid;

    FBox() {}
    explicit FBox(INT) : Min(0.f), Max(0.f), IsValid(0) {}
    explicit FBox(const FVector& Extent) : FBox(-Extent, Extent) {}
    FBox(const FVector& Min, const FVector& Max) : Min(Min), Max(Max), IsValid(1) {}
    FBox(const FVector* Points, INT Count);
    explicit FBox(const FCoords& C); // encloses the parallelepiped that C's axes span from C.Origin
    FBox(const FBox& Box, const FCoords& C);

    // Extend the box so that it contains a point or another box
    FBox& operator+=(const FVector& P) { return *this += FBox(P, P); }
    FBox& operator+=(const FBox& B)
    {
        if (!B.IsValid)
            return *this;
        if (!IsValid)
            return *this = B;
        Min = FVector(::Min(B.Min.X, Min.X), ::Min(B.Min.Y, Min.Y), ::Min(B.Min.Z, Min.Z));
        Max = FVector(::Max(B.Max.X, Max.X), ::Max(B.Max.Y, Max.Y), ::Max(B.Max.Z, Max.Z));
        return *this;
    }
    FBox operator+(const FVector& P) const { return FBox(*this) += P; }
    FBox operator+(const FBox& B) const { return FBox(*this) += B; }

    // Return a scaled, enlarged or transformed copy of the box. The copy never counts as empty, even if the
    // box is empty. So check IsValid first.
    FBox operator*(FLOAT F) const { return FBox(Min * F, Max * F); }
    FBox ExpandBy(FLOAT W) const { return FBox(Min - FVector(W), Max + FVector(W)); }
    FBox TransformBy(const FCoords& C) const;

    // Corners: 0 is Min, 1 is Max
    FVector& GetExtrema(INT Index) { return Index ? Max : Min; }
    const FVector& GetExtrema(INT Index) const { return Index ? Max : Min; }

    // Return the box as a coordinate system in the world: its origin is the corner Min, and its axes are the
    // edges of the box. Use GetCoords if Min and Max are world coordinates. Use "Box << C" if they are local
    // coordinates of the system C, for example that of a rotated actor.
    FCoords GetCoords() const;
    friend CORE_API FCoords operator<<(const FBox& Box, const FCoords& C);

    friend FArchive& operator<<(FArchive& Ar, FBox& Box) { return Ar << Box.Min << Box.Max << Box.IsValid; }
};
static_assert(sizeof(FBox) == 28 && offsetof(FBox, IsValid) == 24);

// A sphere: X, Y and Z are the centre, W is the radius.
class CORE_API KV_RECORD FSphere : public FPlane
{
public:
    KV_RECORD_BODY

    FSphere() {}
    explicit FSphere(INT) : FPlane(0.f) {}
    FSphere(const FVector& Centre, FLOAT Radius) : FPlane(Centre, Radius) {}
    FSphere(const FVector* Points, INT Count); // a bounding sphere, though not the smallest one

    // Packages up to version 61 store a sphere without its radius.
    friend FArchive& operator<<(FArchive& Ar, FSphere& Sphere)
    {
        Ar << static_cast<FVector&>(Sphere);
        return Ar.Ver() > 61 ? Ar << Sphere.W : Ar;
    }
};
static_assert(sizeof(FSphere) == 16);
