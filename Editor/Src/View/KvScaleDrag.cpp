// Scales the selected brushes: the mouse drags a side of their bounding box.

#include "../Brush/KvFaceCutter.h"
#include "KvMarks.h"
#include "KvDrag.h"

class FScaleDrag : public FDrag
{
public:
    explicit FScaleDrag(const FDragStart& InStart);
    void Move(FLOAT X, FLOAT Y, DWORD Keys) override;
    FString Describe() const override
    {
        const FVector Size = (Box.Max - Box.Min) * Factor;
        return FString::Printf(TEXT("%g x %g x %g"), Size.X, Size.Y, Size.Z);
    }

private:
    // Converts a vector from the axes of the bounding box to the world's
    FVector ToWorld(const FVector& Point) const { return Point.TransformVectorFrom(Axes); }
    FVector FindGrabbedPoint(const FViewProjection& Projection) const;
    void ChooseSides(const FViewProjection& Projection, const FVector& At);
    FLOAT PlaceSide(INT Axis, FLOAT Old, FLOAT Wanted, FLOAT Fixed, UBOOL IsAtCorner) const;
    void Scale(ABrush* Brush, const FVector& Fixed);

    FCoords Axes = FCoords(1.f);
    UBOOL IsTurned = 0;
    FBox Box{0};
    FVector GrabbedPoint;    // the point of the bounding box that was under the mouse when the drag began
    INT Side[3] = {0, 0, 0}; // for each axis of the box: -1 drags its lower side, 1 the upper one, 0 none
    FVector Factor{1, 1, 1};
};

// If all brushes have the same rotation, their bounding box is rotated in the same way, because scaling along
// the world's axes would shear them. Otherwise the box is aligned with the world.
FScaleDrag::FScaleDrag(const FDragStart& InStart) : FDrag(InStart, TEXT("Scale"))
{
    for (AActor* Actor : GetSelected(Editor.EditLevel))
        if (HasShape(Actor))
            Moving.AddItem(Actor);
    const FRotator Turn = Moving(0)->Rotation;
    IsTurned = !Turn.IsZero();
    for (const AActor* Brush : Moving)
        IsTurned &= Brush->Rotation == Turn;
    if (IsTurned)
        Axes = GMath.UnitCoords / Turn;
    for (AActor* Brush : Moving)
        ForEachCorner(Brush, [&](const FVector& Corner) { Box += Corner.TransformVectorBy(Axes); });
    const FViewProjection Projection(Start.Viewport);
    GrabbedPoint = FindGrabbedPoint(Projection);
    ChooseSides(Projection, GrabbedPoint);
}

// Returns the point of the bounding box under the mouse. If the camera is inside the box, the point is on its
// far side.
FVector FScaleDrag::FindGrabbedPoint(const FViewProjection& Projection) const
{
    const FVector Middle = (Box.Min + Box.Max) * 0.5f;
    const FVector Eye = Projection.ToWorld(Start.X, Start.Y).TransformVectorBy(Axes);
    const FVector Ray = (Projection.IsOrtho ? Projection.Coords.ZAxis : Projection.GetRay(Start.X, Start.Y))
                            .TransformVectorBy(Axes);
    FLOAT Enter = -FLT_MAX, Leave = FLT_MAX;
    for (INT i = 0; i < 3; i++)
    {
        const FLOAT Along = Ray.Component(i), At = Eye.Component(i);
        if (std::abs(Along) < 0.0001f)
            continue;
        const FLOAT A = (Box.Min.Component(i) - At) / Along, B = (Box.Max.Component(i) - At) / Along;
        Enter = Max(Enter, Min(A, B));
        Leave = Min(Leave, Max(A, B));
    }
    const UBOOL HitsBox = Enter <= Leave && Leave > 0 && !Projection.IsOrtho;
    return Eye + Ray * (!HitsBox ? ((Middle - Eye) | Ray) / Ray.SizeSquared() : Enter > 0 ? Enter : Leave);
}

// Chooses the sides of the bounding box to drag: the side closest to the point, or two sides near a corner.
// Orthographic views offer only sides whose axis lies in the picture. Perspective views offer the four
// vertical sides, or with Shift the top and bottom.
void FScaleDrag::ChooseSides(const FViewProjection& Projection, const FVector& At)
{
    constexpr FLOAT CornerPixels = 10, Thin = 0.1f, Steep = 0.7f;
    const FLOAT Reach = CornerPixels / Projection.Scale *
                        (Projection.IsOrtho ? 1 : Max(Projection.ToPicture(ToWorld(At)).Z, 1.f));
    const FVector Upright =
        (Projection.IsOrtho ? Projection.Coords.ZAxis : FVector(0, 0, 1)).TransformVectorBy(Axes);
    const auto IsUpright = [&](INT i) { return std::abs(Upright.Component(i)) > Steep; };
    FLOAT Off[3], Least = FLT_MAX;
    for (INT i = 0; i < 3; i++)
    {
        const FLOAT ToLow = At.Component(i) - Box.Min.Component(i),
                    ToHigh = Box.Max.Component(i) - At.Component(i);
        if (ToLow + ToHigh < Thin || (Projection.IsOrtho && IsUpright(i)))
            continue;
        Side[i] = ToLow < ToHigh ? -1 : 1;
        Off[i] = Min(ToLow, ToHigh);
        if (!IsUpright(i))
            Least = Min(Least, Off[i]);
    }
    for (INT i = 0; i < 3; i++)
        if (Side[i] && !IsUpright(i) && Off[i] > Max(Least, Reach))
            Side[i] = 0;
}

// Returns the new coordinate of a dragged side of the bounding box, on the grid. The box never becomes empty
// or inside out.
FLOAT FScaleDrag::PlaceSide(INT Axis, FLOAT Old, FLOAT Wanted, FLOAT Fixed, UBOOL IsAtCorner) const
{
    constexpr FLOAT Least = 0.5f;
    const FLOAT Direction = Old > Fixed ? 1.f : -1.f;
    if (IsAtCorner || !(Editor.SnapFlags & SNAP_Grid))
        return (Wanted - Fixed) * Direction < Least ? Fixed + Least * Direction : Wanted;
    // Sides of rotated brushes can't lie on the grid. Instead, the distance between opposite sides becomes a
    // multiple of the grid size.
    const FLOAT Grid = Max(Editor.DragGrid.Component(Axis), 1.f), Zero = IsTurned ? Fixed : 0;
    const FLOAT Result =
        std::round(((Wanted - Fixed) * Direction < 0 ? Fixed - Zero : Wanted - Zero) / Grid) * Grid + Zero;
    return (Result - Fixed) * Direction < Least ? Result + Grid * Direction : Result;
}

void FScaleDrag::Move(FLOAT X, FLOAT Y, DWORD Keys)
{
    const FVector Movement = GetMovement(ToWorld(GrabbedPoint), X, Y, Keys).TransformVectorBy(Axes);
    FVector Edge = GrabbedPoint;
    for (INT i = 0; i < 3; i++)
        if (Side[i])
            Edge.Component(i) = (Side[i] > 0 ? Box.Max : Box.Min).Component(i);
    FVector Corner, Pivot(0.f);
    const UBOOL IsAtCorner = GetSnap().FindCorner(ToWorld(Edge + Movement), Corner);
    const FVector Wanted = IsAtCorner ? Corner.TransformVectorBy(Axes) : Edge + Movement;
    const UBOOL HasPivot = Editor.Mouse->Pivot.IsPlaced() && Editor.Mouse->Pivot.Get(Pivot);
    Pivot = Pivot.TransformVectorBy(Axes);

    FVector New(1, 1, 1), Fixed = GrabbedPoint;
    for (INT i = 0; i < 3; i++)
    {
        const FLOAT From = Edge.Component(i);
        const FLOAT Stays = HasPivot ? Pivot.Component(i) : (Side[i] > 0 ? Box.Min : Box.Max).Component(i);
        constexpr FLOAT Still = 0.001f;
        if (!Side[i] || std::abs(Movement.Component(i)) < Still || std::abs(From - Stays) < Still)
            continue;
        Fixed.Component(i) = Stays;
        New.Component(i) =
            (PlaceSide(i, From, Wanted.Component(i), Stays, IsAtCorner) - Stays) / (From - Stays);
    }
    if (New == Factor)
        return;
    Factor = New;
    BeginAnew();
    for (AActor* Brush : Moving)
        Scale(static_cast<ABrush*>(Brush), Fixed);
}

// Scales the polygons of a brush for the current position of the mouse. The drag scales the bounding
// box of all selected brushes, and the point Fixed stays in place. This moves the centre of each brush
// towards Fixed or away from it. The brush itself is then scaled about its new centre, along its own axes,
// because other axes would shear it.
void FScaleDrag::Scale(ABrush* Brush, const FVector& Fixed)
{
    const FBrushCoords Coords(Brush);
    const FCoords Own = GMath.UnitCoords / Brush->Rotation;
    TArray<FPoly> Polys = Brush->Brush->Polys->PolyArray;
    const FVector OwnAxes[3] = {Own.XAxis, Own.YAxis, Own.ZAxis},
                  BoxAxes[3] = {Axes.XAxis, Axes.YAxis, Axes.ZAxis};
    FVector OwnFactor(1, 1, 1);
    FBox OwnBox(0);
    for (const FPoly& Poly : Polys)
        for (INT i = 0; i < Poly.NumVertices; i++)
            OwnBox += Coords.ToWorld(Poly.Vertex[i]).TransformVectorBy(Own);
    for (INT i = 0; i < 3; i++)
        for (INT k = 0; k < 3; k++)
            if (std::abs(OwnAxes[i] | BoxAxes[k]) > 0.7072f)
                OwnFactor.Component(i) = Factor.Component(k);
    const auto FromOwn = [&](const FVector& V)
    { return OwnAxes[0] * V.X + OwnAxes[1] * V.Y + OwnAxes[2] * V.Z; };
    const FVector OwnMiddle = (OwnBox.Min + OwnBox.Max) * 0.5f;
    const FVector Middle = FromOwn(OwnMiddle).TransformVectorBy(Axes);
    const FVector NewMiddle = ToWorld(Fixed + (Middle - Fixed) * Factor);

    for (FPoly& Poly : Polys)
    {
        for (INT i = 0; i < Poly.NumVertices; i++)
        {
            const FVector Point = Coords.ToWorld(Poly.Vertex[i]).TransformVectorBy(Own);
            const FVector New = NewMiddle + FromOwn((Point - OwnMiddle) * OwnFactor);
            Poly.Vertex[i] = FixRounding(Coords.ToBrush(IsTurned ? New : FixRounding(New)));
        }
        FitPlane(Poly);
    }
    SetDraggedShape(Brush, Polys);
}

std::unique_ptr<FDrag> MakeScaleDrag(const FDragStart& Start)
{
    return std::make_unique<FScaleDrag>(Start);
}
