// Moves corners of brushes with the mouse.

#include "../Brush/KvBrushMesh.h"
#include "KvMarks.h"
#include "KvShapeDrag.h"

class FCornerDrag : public FShapeDrag
{
public:
    explicit FCornerDrag(const FDragStart& InStart) : FShapeDrag(InStart, TEXT("Move Corners"))
    {
        const FViewMap Map(Start.Viewport);
        FLOAT Best = FLT_MAX;
        for (const FBrushCorner& Corner : Editor.Mouse->Corners.Get())
        {
            if (Moving.IndexOf(Corner.Brush) == INDEX_NONE)
            {
                AddBrush(Corner.Brush);
                Meshes.emplace_back(Shapes.back().Polys);
            }
            const FVector Point = FBrushCoords(Corner.Brush).ToWorld(Corner.Location),
                          Seen = Map.ToPicture(Point);
            const FLOAT Distance = Seen.Z > 0 ? std::hypot(Seen.X - Start.X, Seen.Y - Start.Y) : FLT_MAX;
            if (Distance < Best || Old.empty())
            {
                Best = Distance;
                Held = Point;
            }
            Old.push_back(Corner.Location);
        }
    }
    void Move(FLOAT X, FLOAT Y, DWORD Keys) override
    {
        const FVector Way = GetSnappedWay(Held, X, Y, Keys);
        if (Way == Last)
            return;
        Last = Way;
        FCorners& Chosen = Editor.Mouse->Corners;
        for (size_t iShape = 0; iShape < Shapes.size(); iShape++)
        {
            const FBrushCoords Coords(Shapes[iShape].Brush);
            std::vector<FVector> Places = Meshes[iShape].GetCorners();
            for (INT i = 0; i < Chosen.Get().Num(); i++)
                if (Chosen.Get()(i).Brush == Shapes[iShape].Brush)
                {
                    const FVector New = Tidy(Coords.ToBrush(Tidy(Coords.ToWorld(Old[i]) + Way)));
                    Places[Meshes[iShape].Find(Old[i])] = New;
                    Chosen.MoveTo(i, New);
                }
            Show(Shapes[iShape], Meshes[iShape].Move(Places));
        }
    }
    void TakeBack() override
    {
        for (size_t i = 0; i < Old.size(); i++)
            Editor.Mouse->Corners.MoveTo(INT(i), Old[i]);
    }
    FString Describe() const override { return DescribePlace(Held + Last); }

private:
    std::vector<FBrushMesh> Meshes; // meshes of the dragged brushes, one for each element of Shapes
    std::vector<FVector> Old;       // locations of the chosen corners before the drag, in brush space
    FVector Held{0, 0, 0}, Last{0, 0, 0};
};

// Drags the chosen corners. If the drag begins on a corner that isn't chosen, that corner is chosen first. If
// it begins elsewhere, at least one chosen corner must be visible; otherwise returns null.
std::unique_ptr<FDrag> MakeCornerDrag(const FDragStart& Start)
{
    const FViewMap Map(Start.Viewport);
    FCorners& Corners = Start.Editor.Mouse->Corners;
    UBOOL bShown = Corners.Hold(Map, Start.X, Start.Y);
    for (const FBrushCorner& Corner : Corners.Get())
        bShown |= Map.Shows(FBrushCoords(Corner.Brush).ToWorld(Corner.Location));
    return bShown ? std::make_unique<FCornerDrag>(Start) : nullptr;
}
