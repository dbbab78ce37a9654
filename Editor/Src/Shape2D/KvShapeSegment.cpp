// Functions for the points and sides of two-dimensional outlines.

#include "KvShape2D.h"

// ---- Points ------------------------------------------------------------------------------------------------

FShapeVertex& FShapeVertex::operator=(const FShapeVertex& Other)
{
    // The drag position isn't copied. The cast below selects the other overload; without it, this
    // operator would call itself forever.
    bSelected = Other.bSelected;
    return *this = static_cast<const FVector&>(Other);
}

// Changes the position only. The selection flag survives, so a point stays selected while it is
// dragged.
FShapeVertex& FShapeVertex::operator=(const FVector& Point)
{
    FVector::operator=(Point);
    return *this;
}

void FShapeVertex::Select(UBOOL bSelect)
{
    bSelected = bSelect;
    if (bSelect)
    {
        // Dragging starts from where the point is now, not from where an earlier drag ended.
        DragX = X;
        DragY = Y;
    }
}

static FVector Snap(const FVector& Point)
{
    const FLOAT Grid = FLOAT(FShapeDrawing::GridSize);
    return Point.GridSnap(FVector(Grid, Grid, Grid));
}

void FShapeVertex::Drag(FLOAT MoveX, FLOAT MoveY)
{
    // The unsnapped position is summed up, so that small moves aren't lost. With a grid of 16, two
    // moves of 5 from 0 give 5, then 10, which snap to 0, then 16. Adding to the snapped position
    // would stay at 0 forever.
    DragX += MoveX;
    DragY += MoveY;
    *this = Snap(FVector(DragX, DragY, Z));
}

// ---- Straight and curved sides -----------------------------------------------------------------------------

FSegment::FSegment(const FShapeVertex& Start, const FShapeVertex& End)
{
    Vertex[0] = Start;
    Vertex[1] = End;
}

void FSegment::SetSegType(INT NewType)
{
    // Setting the same type again must not reset control points that were already moved.
    if (SegType == NewType)
        return;
    SegType = NewType;
    if (NewType != SEGTYPE_Bezier)
        return;
    GetOneThird();
    DetailLevel = FShapeDrawing::DefaultSegmentDetail;
}

// Returns the unit vector from a side's start to its end. If the side has almost no length, returns the
// vector unnormalized.
static FVector GetDirection(const FSegment& Segment)
{
    // Compared with the squared length, so it stands for a length of 0.0001.
    constexpr FLOAT Least = 1e-8f;
    const FVector Offset = Segment.Vertex[1] - Segment.Vertex[0];
    return Offset.SizeSquared() >= Least ? Offset / Offset.Size() : Offset;
}

static INT GetLength(const FSegment& Segment)
{
    return INT((Segment.Vertex[1] - Segment.Vertex[0]).Size());
}

void FSegment::GetOneThird()
{
    // The length is cut to whole units first: 100.9 gives thirds of 33.33.
    const FVector Third = GetDirection(*this) * FLOAT(GetLength(*this) / 3.0);
    ControlPoint[0] = Vertex[0] + Third;
    ControlPoint[1] = Vertex[1] - Third;
}

FVector FSegment::GetHalfwayPoint() const
{
    // Halves in whole units, then snaps: for a side from 0 to 101, 50 becomes 48 on a grid of 16.
    return Snap(Vertex[0] + GetDirection(*this) * FLOAT(GetLength(*this) / 2));
}

UBOOL FSegment::IsSel() const
{
    // The end corner is left out, because it is also the next side's start. Otherwise one selected
    // corner would select two sides.
    return Vertex[0].bSelected || ControlPoint[0].bSelected || ControlPoint[1].bSelected;
}

void FSegment::CurveBlendingFunction(DOUBLE T, DOUBLE (&Weights)[4])
{
    const DOUBLE U = 1 - T;
    // The weights add up to 1. For T = 0.5 they are 0.125, 0.375, 0.375 and 0.125.
    Weights[0] = U * U * U;
    Weights[1] = 3 * T * U * U;
    Weights[2] = 3 * T * T * U;
    Weights[3] = T * T * T;
}

void FSegment::Curve(DOUBLE T, FVector& Point) const
{
    DOUBLE Weights[4];
    CurveBlendingFunction(T, Weights);
    const FVector* Points[] = {&Vertex[0], &ControlPoint[0], &ControlPoint[1], &Vertex[1]};
    DOUBLE X = 0, Y = 0, Z = 0;
    for (INT i = 0; i < 4; i++)
    {
        X += Weights[i] * Points[i]->X;
        Y += Weights[i] * Points[i]->Y;
        Z += Weights[i] * Points[i]->Z;
    }
    Point = FVector(FLOAT(X), FLOAT(Y), FLOAT(Z));
}

INT FSegment::GetNumPoints() const
{
    // Leaves out the end corner, unlike GetCurvePoints: a detail of 5 gives 6 here, but 7 points
    // there.
    return SegType == SEGTYPE_Bezier ? GetDetail() + 1 : 1;
}

void FSegment::GetCurvePoints(std::vector<FVector>& Points) const
{
    const INT Detail = GetDetail();
    // Both ends are copied, not calculated, because MakeRing finds adjoining sides by exact
    // comparison of corners.
    Points.assign(1, Vertex[0]);
    for (INT i = 1; i <= Detail; i++)
        Curve(DOUBLE(i) / (Detail + 1), Points.emplace_back());
    Points.push_back(Vertex[1]);
}
