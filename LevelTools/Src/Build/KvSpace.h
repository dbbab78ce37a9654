#pragma once
// Geometry for the level builder, in double precision. Almost equal planes share one entry in a table, so
// that polygons are cut exactly where walls meet.

#include <cmath>
#include <unordered_map>
#include <vector>

#include "Engine.h"

// Vertices and planes closer than this are treated as equal.
constexpr DOUBLE SameDistance = 0.01;

struct FExactVector
{
    DOUBLE X = 0, Y = 0, Z = 0;

    FExactVector() = default;
    FExactVector(DOUBLE InX, DOUBLE InY, DOUBLE InZ) : X(InX), Y(InY), Z(InZ) {}
    explicit FExactVector(const FVector& V) : X(V.X), Y(V.Y), Z(V.Z) {}
    // Adding 0.0 turns -0 into 0. So vectors that are equal are also stored as the same bytes.
    FVector ToFloat() const { return FVector(FLOAT(X + 0.0), FLOAT(Y + 0.0), FLOAT(Z + 0.0)); }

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
    UBOOL Contains(const FExactVector& P) const;
};

// A bounding volume hierarchy: finds the boxes that touch a region.
class FBoxTree
{
public:
    explicit FBoxTree(std::vector<FExactBox> InBoxes);
    std::vector<INT> FindTouching(const FExactBox& Box) const; // sorted indexes of the boxes that touch Box

private:
    // A node of the tree. The array Nodes contains each node before its descendants. In a leaf node, BoxIndexes
    // contains the indexes of its boxes; in other nodes it is empty.
    struct FNode
    {
        FExactBox Bounds;
        size_t Next; // index of the node that follows the last descendant
        std::vector<INT> BoxIndexes;
    };
    void AddNode(std::vector<INT> BoxIndexes);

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

    FExactVector AreaVector() const; // the normal, with twice the area as its length
    FExactVector Centre() const;
    FExactBox Bounds() const;
    // Returns the side of the plane on which the polygon lies. If all corners are within SameDistance of the
    // plane, the farthest one decides.
    ESide SideOf(const FExactPlane& Plane) const;
    // Cuts the polygon into the parts in front of the plane and behind it. Corners within Snap of the plane
    // belong to both parts.
    void Cut(const FExactPlane& Plane, FFace& Front, FFace& Back, DOUBLE Snap = SameDistance) const;
    // Cuts off the part in front of the plane. Returns 0 if nothing is left.
    UBOOL KeepBehind(const FExactPlane& Plane);
    UBOOL IsSliver() const; // whether the polygon is too thin to be used
};

// All planes of a build. A plane's reference is twice its index, plus 1 for the reversed plane.
class FPlaneTable
{
public:
    // Returns the index of the face's plane in Planes. Adds the plane if the table doesn't contain it yet.
    INT Add(const FFace& Face);
    const FExactPlane& operator[](INT Plane) const { return Planes[Plane]; }
    static INT Flip(INT Plane) { return Plane ^ 1; }
    static UBOOL AreSame(INT A, INT B) { return (A ^ B) < 2; }
    INT Num() const { return INT(Planes.size() / 2); }

private:
    std::vector<FExactPlane> Planes;
    // Finds the known planes that may be equal to a new one. The key is a plane's distance from the origin,
    // rounded down, and the value is its index in Planes. A plane and its reversed copy have the same
    // distance, so only the first of them is listed.
    std::unordered_multimap<SQWORD, INT> ByDistance;
};

// A convex polyhedron
struct FCell
{
    struct FSide
    {
        FFace Face;
        FExactPlane Plane; // the side's plane, which points outwards
        // Identifies the plane on which this side lies. The code that cuts the cell chooses the number: it is
        // an index in the plane table, or the index of a BSP node. INDEX_NONE means that the side belongs to
        // the box with which the cutting began.
        INT PlaneId;
    };
    std::vector<FSide> Sides;

    static FCell Box(const FExactBox& Bounds);
    FFace Section(const FExactPlane& Plane) const; // the part of the plane inside the cell
    // Cuts this polyhedron at the plane of Cap, and returns the part behind the plane. Cap becomes the side
    // that closes the part at the cut. So Cap.Face must be the result of Section for this plane.
    FCell Behind(const FSide& Cap) const;
    FExactVector Centre() const;
    FExactBox Bounds() const;
    UBOOL IsFlat() const; // whether the cell has almost no volume
};
