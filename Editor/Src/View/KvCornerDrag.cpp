// Moves corners of brushes with the mouse.

#include "../Brush/KvBrushMesh.h"
#include "KvMarks.h"
#include "KvShapeDrag.h"

class FCornerDrag : public FShapeDrag
{
public:
    explicit FCornerDrag(const FDragStart& InStart) : FShapeDrag(InStart, TEXT("Move Corners"))
    {
        const FViewProjection Projection(Start.Viewport);
        FLOAT Best = FLT_MAX;
        for (const FBrushCorner& Corner : Editor.Mouse->Corners.Get())
        {
            if (Moving.IndexOf(Corner.Brush) == INDEX_NONE)
            {
                AddBrush(Corner.Brush);
                Meshes.emplace_back(Shapes.back().Polys);
            }
            const FVector Point = FBrushCoords(Corner.Brush).ToWorld(Corner.Location),
                          Seen = Projection.ToPicture(Point);
            const FLOAT Distance = Seen.Z > 0 ? std::hypot(Seen.X - Start.X, Seen.Y - Start.Y) : FLT_MAX;
            if (Distance < Best || OldLocations.empty())
            {
                Best = Distance;
                GrabbedPoint = Point;
            }
            OldLocations.push_back(Corner.Location);
        }
    }
    void Move(FLOAT X, FLOAT Y, DWORD Keys) override
    {
        const FVector Movement = GetSnappedMovement(GrabbedPoint, X, Y, Keys);
        if (Movement == LastMovement)
            return;
        LastMovement = Movement;
        FCorners& Chosen = Editor.Mouse->Corners;
        for (size_t iShape = 0; iShape < Shapes.size(); iShape++)
        {
            const FBrushCoords Coords(Shapes[iShape].Brush);
            std::vector<FVector> NewCorners = Meshes[iShape].GetCorners();
            for (INT i = 0; i < Chosen.Get().Num(); i++)
                if (Chosen.Get()(i).Brush == Shapes[iShape].Brush)
                {
                    const FVector New =
                        FixRounding(Coords.ToBrush(FixRounding(Coords.ToWorld(OldLocations[i]) + Movement)));
                    NewCorners[Meshes[iShape].Find(OldLocations[i])] = New;
                    Chosen.MoveTo(i, New);
                }
            Show(Shapes[iShape], Meshes[iShape].Move(NewCorners));
        }
    }
    FString Describe() const override { return DescribeLocation(GrabbedPoint + LastMovement); }

private:
    std::vector<FBrushMesh> Meshes;    // meshes of the dragged brushes, one for each element of Shapes
    std::vector<FVector> OldLocations; // locations of the chosen corners before the drag, in brush space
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
    UBOOL bShown = Corners.Grab(Projection, Start.X, Start.Y);
    for (const FBrushCorner& Corner : Corners.Get())
        bShown |= Projection.Shows(FBrushCoords(Corner.Brush).ToWorld(Corner.Location));
    return bShown ? std::make_unique<FCornerDrag>(Start) : nullptr;
}
