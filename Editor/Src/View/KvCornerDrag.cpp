// Moves corners of brushes with the mouse.

#include "../Brush/KvBrushMesh.h"
#include "KvMarks.h"
#include "KvDrag.h"

class FCornerDrag : public FDrag
{
public:
    explicit FCornerDrag(const FDragStart& InStart) : FDrag(InStart, TEXT("Move Corners"))
    {
        const FViewProjection Projection(Start.Viewport);
        FLOAT Best = FLT_MAX;
        for (const FBrushCorner& Corner : Editor.Mouse->Corners.Get())
        {
            const FVector Point = FBrushCoords(Corner.Brush).ToWorld(Corner.Location),
                          Seen = Projection.ToPicture(Point);
            const FLOAT Distance = Seen.Z > 0 ? std::hypot(Seen.X - Start.X, Seen.Y - Start.Y) : FLT_MAX;
            if (Distance < Best || !Moving.Num())
            {
                Best = Distance;
                GrabbedPoint = Point;
            }
            if (Moving.IndexOf(Corner.Brush) == INDEX_NONE)
            {
                Moving.AddItem(Corner.Brush);
                Meshes.emplace_back(Corner.Brush->Brush->Polys->PolyArray);
            }
        }
    }
    void Move(FLOAT X, FLOAT Y, DWORD Keys) override
    {
        const FVector Movement = GetSnappedMovement(GrabbedPoint, X, Y, Keys);
        if (Movement == LastMovement)
            return;
        LastMovement = Movement;
        BeginAnew();
        for (INT iBrush = 0; iBrush < Moving.Num(); iBrush++)
        {
            ABrush* Brush = static_cast<ABrush*>(Moving(iBrush));
            const FBrushCoords Coords(Brush);
            std::vector<FVector> NewCorners = Meshes[iBrush].GetCorners();
            for (FBrushCorner& Corner : Editor.EditState.Corners)
                if (Corner.Brush == Brush)
                {
                    const FVector New =
                        FixRounding(Coords.ToBrush(FixRounding(Coords.ToWorld(Corner.Location) + Movement)));
                    NewCorners[Meshes[iBrush].Find(Corner.Location)] = New;
                    Corner.Location = New;
                }
            SetDraggedShape(Brush, Meshes[iBrush].Move(NewCorners));
        }
    }
    FString Describe() const override { return DescribeLocation(GrabbedPoint + LastMovement); }

private:
    std::vector<FBrushMesh>
        Meshes; // meshes of the dragged brushes before the drag, one for each element of Moving
    FVector GrabbedPoint{0, 0, 0}, LastMovement{0, 0, 0};
};

// Begins to drag corners of brushes. The user chooses corners by clicking them, and all chosen corners move
// together. If the mouse is on a corner that isn't chosen, chooses this corner instead of the others. If the
// mouse isn't on a corner, at least one chosen corner must be visible in the view. Otherwise returns null,
// and nothing is dragged.
std::unique_ptr<FDrag> MakeCornerDrag(const FDragStart& Start)
{
    const FViewProjection Projection(Start.Viewport);
    FCorners& Corners = Start.Editor.Mouse->Corners;
    UBOOL IsCornerShown = Corners.Grab(Projection, Start.X, Start.Y);
    for (const FBrushCorner& Corner : Corners.Get())
        IsCornerShown |= Projection.Shows(FBrushCoords(Corner.Brush).ToWorld(Corner.Location));
    return IsCornerShown ? std::make_unique<FCornerDrag>(Start) : nullptr;
}
