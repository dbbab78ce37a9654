#pragma once
// Geometry of the level builder. It computes in double precision, and planes that agree are one plane: so cuts meet
// wherever walls do.

#include <cmath>
#include <unordered_map>
#include <vector>

#include "Engine.h"

// Vertices and planes closer than this are taken for one.
constexpr DOUBLE SameDistance = 0.01;

struct FExactVector
{
    DOUBLE X = 0, Y = 0, Z = 0;

    FExactVector() = default;
    FExactVector(DOUBLE InX, DOUBLE InY, DOUBLE InZ) : X(InX), Y(InY), Z(InZ) {}
    explicit FExactVector(const FVector& V) : X(V.X), Y(V.Y), Z(V.Z) {}
    FVector ToFloat() const { return FVector(FLOAT(X + 0.0), FLOAT(Y + 0.0), FLOAT(Z + 0.0)); } // never -0

    FExactVector operator+(const FExactVector& V) const { return {X + V.X, Y + V.Y, Z + V.Z}; }
    FExactVector operator-(const FExactVector& V) const { return {X - V.X, Y - V.Y, Z - V.Z}; }
    FExactVector operator-() const { return {-X, -Y, -Z}; }
    FExactVector operator*(DOUBLE F) const { return {X * F, Y * F, Z * F}; }
    DOUBLE operator|(const FExactVector& V) const { return X * V.X + Y * V.Y + Z * V.Z; }
    FExactVector operator^(const FExactVector& V) const
    {
        return {Y * V.Z - Z * V.Y, Z * V.X - X * V.Z, X * V.Y - Y * V.X};
    }
    DOUBLE Size() const { return std::sqrt(*this | *this); }
};

struct FExactPlane
{
    FExactVector Normal;
    DOUBLE W = 0;

    DOUBLE Distance(const FExactVector& P) const { return (P | Normal) - W; }
    FExactPlane operator-() const { return {-Normal, -W}; }
};

struct FExactBox
{
    FExactVector Min{1e30, 1e30, 1e30}, Max{-1e30, -1e30, -1e30};

    void Add(const FExactVector& P);
    void Add(const FExactBox& Box);
    UBOOL Touches(const FExactBox& Box) const;
    UBOOL Holds(const FExactVector& P) const;
};

// Finds those of many boxes that lie at some place, without a look at each.
class FBoxTree
{
public:
    explicit FBoxTree(std::vector<FExactBox> InBoxes);
    std::vector<INT> FindTouching(const FExactBox& Box) const; // their numbers, in order

private:
    // Stands before the nodes below it. Only the lowest ones hold boxes.
    struct FNode
    {
        FExactBox Bounds;
        size_t Next; // behind all that is below it
        std::vector<INT> Numbers;
    };
    void AddNode(std::vector<INT> Numbers);

    std::vector<FExactBox> Boxes;
    std::vector<FNode> Nodes;
};

enum ESide
{
    SIDE_Front,
    SIDE_Back,
    SIDE_Both,
};

// A convex polygon
struct FFace
{
    std::vector<FExactVector> Corners;

    FExactVector AreaVector() const; // along its normal, twice its area long
    FExactVector Centre() const;
    FExactBox Bounds() const;
    // A face that hugs the plane lies where it reaches farthest.
    ESide SideOf(const FExactPlane& Plane) const;
    // Corners within Snap of the plane belong to both parts.
    void Cut(const FExactPlane& Plane, FFace& Front, FFace& Back, DOUBLE Snap = SameDistance) const;
    UBOOL KeepBehind(const FExactPlane& Plane); // cuts off the rest; returns whether anything stays
    UBOOL IsSliver() const;                     // too thin to matter
};

// All planes of a build. A reference is twice a plane's number, plus 1 for the plane turned round.
class FPlaneTable
{
public:
    // The plane of a face: one that is known already, if the face lies on it
    INT Add(const FFace& Face);
    const FExactPlane& operator[](INT Plane) const { return Planes[Plane]; }
    static INT Flip(INT Plane) { return Plane ^ 1; }
    static UBOOL AreSame(INT A, INT B) { return (A ^ B) < 2; }
    INT Num() const { return INT(Planes.size() / 2); }

private:
    std::vector<FExactPlane> Planes;
    std::unordered_multimap<SQWORD, INT> ByDistance; // from the origin, whichever way they face
};

// A convex piece of space
struct FCell
{
    struct FSide
    {
        FFace Face;
        FExactPlane Plane; // faces outwards
        INT Tag;           // who made this cut; INDEX_NONE where the world ends
    };
    std::vector<FSide> Sides;

    static FCell Box(const FExactBox& Bounds);
    FFace Section(const FExactPlane& Plane) const; // the cell's share of a plane
    // The part behind the plane of Cap, which is a section of the cell
    FCell Behind(const FSide& Cap) const;
    FExactVector Centre() const;
    FExactBox Bounds() const;
    UBOOL IsFlat() const; // holds no space worth speaking of
};
