#include "KvWindingTree.h"
#include <algorithm>

// The winding number is the sum of the solid angles under which the point sees the triangles of the faces, divided by the
// solid angle of a whole sphere. For each triangle, X and Y form a complex number, whose angle is half the solid angle.
// Multiplying complex numbers adds their angles. So one arc tangent at the end, that of the product, gives the sum of all
// angles. It can't tell how many full turns the sum contains, so Turns counts them.
class FWindingSum
{
public:
    explicit FWindingSum(const FExactVector& InPoint) : Point(InPoint) {}

    void Add(const FFace& Face)
    {
        const std::vector<FExactVector>& Corners = Face.Corners;
        const FExactVector A = Corners[0] - Point;
        FExactVector B = Corners[1] - Point;
        const DOUBLE SizeA = A.Size();
        DOUBLE SizeB = B.Size();
        for (size_t j = 2; j < Corners.size(); j++)
        {
            const FExactVector C = Corners[j] - Point;
            const DOUBLE SizeC = C.Size();
            const DOUBLE Y = A | (B ^ C);
            const DOUBLE X = SizeA * SizeB * SizeC + (A | B) * SizeC + (B | C) * SizeA + (C | A) * SizeB;
            const DOUBLE NewReal = Real * X - Imaginary * Y, NewImaginary = Real * Y + Imaginary * X;
            if (const DOUBLE Size = std::fabs(NewReal) + std::fabs(NewImaginary); Size > 0)
            {
                Turns += Imaginary >= 0 && Y >= 0 && NewImaginary < 0;
                Turns -= Imaginary < 0 && Y < 0 && NewImaginary >= 0;
                Real = NewReal / Size;
                Imaginary = NewImaginary / Size;
            }
            B = C;
            SizeB = SizeC;
        }
    }
    DOUBLE Get() const { return Turns + std::atan2(Imaginary, Real) / (2 * M_PI); }

private:
    FExactVector Point;
    DOUBLE Real = 1, Imaginary = 0;
    INT Turns = 0;
};

FWindingTree::FWindingTree(std::vector<FFace> InFaces) : Faces(std::move(InFaces))
{
    AddGroup(0, Faces.size());
}

void FWindingTree::AddGroup(size_t iFirst, size_t iEnd)
{
    constexpr size_t MaxFacesPerLeaf = 8;
    FExactBox Bounds;
    FExactVector Area;
    for (size_t i = iFirst; i < iEnd; i++)
    {
        Bounds.Add(Faces[i].Bounds());
        Area = Area + Faces[i].AreaVector() * 0.5;
    }
    const FExactVector Size = Bounds.Max - Bounds.Min;
    const size_t iGroup = Groups.size();
    Groups.push_back({(Bounds.Min + Bounds.Max) * 0.5, Area, Size.Size() * 0.5, 0});
    if (iEnd - iFirst <= MaxFacesPerLeaf)
    {
        Groups[iGroup].iFirst = iFirst;
        Groups[iGroup].iEnd = iEnd;
    }
    else
    {
        const auto Axis = Size.X >= std::max(Size.Y, Size.Z) ? &FExactVector::X
                          : Size.Y >= Size.Z                 ? &FExactVector::Y
                                                             : &FExactVector::Z;
        const size_t iMiddle = (iFirst + iEnd) / 2;
        std::nth_element(Faces.begin() + iFirst, Faces.begin() + iMiddle, Faces.begin() + iEnd,
                         [&](const FFace& A, const FFace& B)
                         { return A.Corners[0].*Axis < B.Corners[0].*Axis; });
        AddGroup(iFirst, iMiddle);
        AddGroup(iMiddle, iEnd);
    }
    Groups[iGroup].Next = Groups.size();
}

DOUBLE FWindingTree::GetWinding(const FExactVector& Point) const
{
    constexpr DOUBLE Doubt = 0.05;
    // Groups count as one face from this distance on, in radii of the group. If the result isn't almost a whole number,
    // it is computed again, more exactly.
    for (DOUBLE FarAway = 3;; FarAway *= 4)
    {
        FWindingSum Near(Point);
        DOUBLE Far = 0;
        for (size_t i = 0; i < Groups.size();)
        {
            const FGroup& Group = Groups[i];
            const FExactVector Offset = Group.Centre - Point;
            if (const DOUBLE Distance = Offset.Size(); Distance > FarAway * Group.Radius)
            {
                Far += (Offset | Group.Area) / (Distance * Distance * Distance);
                i = Group.Next;
                continue;
            }
            for (size_t j = Group.iFirst; j < Group.iEnd; j++)
                Near.Add(Faces[j]);
            i++;
        }
        const DOUBLE Winding = Near.Get() + Far / (4 * M_PI);
        if (Far == 0 || std::fabs(Winding - std::round(Winding)) < Doubt)
            return Winding;
    }
}
