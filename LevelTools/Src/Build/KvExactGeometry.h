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
    UBOOL Touches(const FExactBox& Box) const // whether the gap between both boxes is at most SameDistance
    {
        const auto Meet = [](DOUBLE Low, DOUBLE High) { return Low <= High + SameDistance; };
        return Meet(Min.X, Box.Max.X) && Meet(Box.Min.X, Max.X) && Meet(Min.Y, Box.Max.Y) &&
               Meet(Box.Min.Y, Max.Y) && Meet(Min.Z, Box.Max.Z) && Meet(Box.Min.Z, Max.Z);
    }
    UBOOL Contains(const FExactVector& P) const;
};
inline FExactBox ToExact(const FBox& Box)
{
    return {FExactVector(Box.Min), FExactVector(Box.Max)};
}

// A bounding volume hierarchy: finds the boxes that touch a region.
class FBoxTree
{
public:
    explicit FBoxTree(std::vector<FExactBox> InBoxes);
    std::vector<INT> FindTouching(const FExactBox& Box) const; // sorted indexes of the boxes that touch Box
    template<class T>
    void ForEachTouching(const FExactBox& Box, const T& Visit) const // the same, but not sorted
    {
        for (size_t i = 0; i < Nodes.size();)
        {
            if (!Nodes[i].Bounds.Touches(Box))
            {
                i = Nodes[i].Next;
                continue;
            }
            for (const INT iBox : Nodes[i].BoxIndexes)
                if (Boxes[iBox].Touches(Box))
                    Visit(iBox);
            i++;
        }
    }

    // A node of the bounding volume hierarchy. Bounds encloses all boxes below the node. Only leaf nodes list
    // their boxes: BoxIndexes contains the indexes of these boxes in the array Boxes.
    struct FNode
    {
        FExactBox Bounds;
        size_t Next; // index of the node that follows the last descendant
        std::vector<INT> BoxIndexes;
    };
    const std::vector<FNode>& GetNodes() const { return Nodes; } // contains each node before its descendants

private:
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
    // Cuts the polygon into the parts in front of the plane and behind it. Corners within SameDistance of the
    // plane belong to both parts.
    void Cut(const FExactPlane& Plane, FFace& Front, FFace& Back) const;
    // Cuts off the part of this polygon that is in front of the plane. Returns 0 if nothing is left.
    UBOOL KeepBehind(const FExactPlane& Plane);
    UBOOL IsSliver() const; // whether the polygon is too thin to be used
};

// All planes of a build. Other code refers to a plane by a number. This is twice the index of the plane, plus
// 1 if the plane is reversed, so that its normal points the other way.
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
        // Identifies the plane on which this side lies. A polyhedron is made from a box by cutting it at
        // several planes. Each cut creates a new side. Its PlaneId is the number of the plane, which the
        // calling code chooses: an index in the plane table, or the index of a BSP node. Sides that are left
        // from the box have INDEX_NONE.
        INT PlaneId;
    };
    std::vector<FSide> Sides;

    static FCell Box(const FExactBox& Bounds);
    // the polygon in which the plane intersects this polyhedron
    FFace Section(const FExactPlane& Plane) const;
    // Returns the part of this polyhedron that lies behind a plane. The polyhedron itself stays unchanged.
    // Cap describes the new side that closes the part at the cut. Cap.Plane is the plane of the cut. Cap.Face
    // is the polygon in which the plane intersects the polyhedron: call Section to get it.
    FCell Behind(const FSide& Cap) const;
    FExactVector Centre() const;
    FExactBox Bounds() const;
    UBOOL IsFlat() const; // whether the cell has almost no volume
};
