#include "KvWindingTree.h"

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

static std::vector<FExactBox> GetBoxes(const std::vector<FFace>& Faces)
{
    std::vector<FExactBox> Boxes;
    for (const FFace& Face : Faces)
        Boxes.push_back(Face.Bounds());
    return Boxes;
}

FWindingTree::FWindingTree(std::vector<FFace> InFaces)
    : Faces(std::move(InFaces))
    , Groups(GetBoxes(Faces))
    , Areas(Groups.GetNodes().size())
{
    const std::vector<FBoxTree::FNode>& Nodes = Groups.GetNodes();
    for (size_t i = Nodes.size(); i-- > 0;)
    {
        for (const INT iFace : Nodes[i].BoxIndexes)
            Areas[i] = Areas[i] + Faces[iFace].AreaVector() * 0.5;
        for (size_t iChild = i + 1; iChild < Nodes[i].Next; iChild = Nodes[iChild].Next)
            Areas[i] = Areas[i] + Areas[iChild];
    }
}

DOUBLE FWindingTree::GetWinding(const FExactVector& Point) const
{
    constexpr DOUBLE Doubt = 0.05;
    const std::vector<FBoxTree::FNode>& Nodes = Groups.GetNodes();
    // Groups count as one face from this distance on, in radii of the group. If the result isn't almost a whole number,
    // it is computed again, more exactly.
    for (DOUBLE FarAway = 3;; FarAway *= 4)
    {
        FWindingSum Near(Point);
        DOUBLE Far = 0;
        for (size_t i = 0; i < Nodes.size();)
        {
            const FExactBox& Bounds = Nodes[i].Bounds;
            const FExactVector Offset = (Bounds.Min + Bounds.Max) * 0.5 - Point,
                               Radius = (Bounds.Max - Bounds.Min) * 0.5;
            if (const DOUBLE Distance2 = Offset | Offset; Distance2 > FarAway * FarAway * (Radius | Radius))
            {
                Far += (Offset | Areas[i]) / (Distance2 * std::sqrt(Distance2));
                i = Nodes[i].Next;
                continue;
            }
            for (const INT iFace : Nodes[i].BoxIndexes)
                Near.Add(Faces[iFace]);
            i++;
        }
        const DOUBLE Winding = Near.Get() + Far / (4 * M_PI);
        if (Far == 0 || std::fabs(Winding - std::round(Winding)) < Doubt)
            return Winding;
    }
}
