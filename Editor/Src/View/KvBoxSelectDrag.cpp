// Draws a rectangle with the mouse, and selects everything inside.

#include "KvDrag.h"
#include "KvMarks.h"

// The rectangle runs from the point where the drag began, kept in Start, to the mouse, kept in
// EndX and EndY. Moving only updates that second corner. The selection changes once, in Complete.
class FBoxSelectDrag : public FDrag
{
public:
    explicit FBoxSelectDrag(const FDragStart& InStart) : FDrag(InStart), EndX(InStart.X), EndY(InStart.Y) {}

    void Move(FLOAT X, FLOAT Y, DWORD Keys) override
    {
        EndX = X;
        EndY = Y;
    }
    void Complete() override
    {
        const FViewProjection Projection(Start.Viewport);
        const auto IsIn = [&](const FVector& Point)
        {
            const FVector Seen = Projection.ToPicture(Point);
            // Each product is negative only if the point lies strictly between the two sides, so
            // the drag may go in any direction. From 100 to 40, a point at 70 gives -30 * 30 =
            // -900. A rectangle without width or height contains nothing.
            return UBOOL(Seen.Z > 0 && (Seen.X - Start.X) * (Seen.X - EndX) < 0 &&
                         (Seen.Y - Start.Y) * (Seen.Y - EndY) < 0);
        };
        if (Editor.EditMode == EDIT_Vertex)
            return Editor.Mouse->Corners.Add(IsIn);
        // Actors are only added to the selection, as nothing is deselected here. Perspective views
        // also skip actors behind walls.
        for (AActor* Actor : Editor.EditLevel->Actors)
            if (IsShown(Editor, Start.Viewport, Actor) && IsWithin(Actor, IsIn) &&
                (Projection.IsOrtho || IsVisible(Actor, Projection.Coords.Origin)))
                Actor->bSelected = 1;
    }
    void Draw(FSceneNode* Frame) const override
    {
        if (!IsIn(Frame->Viewport))
            return;
        const FVector Corners[4] = {FVector(Start.X, Start.Y, 0), FVector(EndX, Start.Y, 0),
                                    FVector(EndX, EndY, 0), FVector(Start.X, EndY, 0)};
        for (INT i = 0; i < 4; i++)
            Frame->Viewport->RenDev->Draw2DClippedLine(Frame, FPlane(FVector(1.f)), 0, Corners[i],
                                                       Corners[(i + 1) % 4]);
    }

private:
    template<class T>
    static UBOOL IsWithin(AActor* Actor, const T& IsIn)
    {
        if (!HasShape(Actor))
            return !Actor->IsBrush() && IsIn(Actor->Location);
        // One corner outside is enough to leave the actor out, so a shape that is partly in the
        // rectangle isn't selected.
        UBOOL AreAllIn = 1;
        ForEachCorner(Actor, [&](const FVector& Corner) { AreAllIn = AreAllIn && IsIn(Corner); });
        return AreAllIn;
    }
    // Whether an actor is visible, not hidden by walls. For a brush, one visible corner is enough.
    UBOOL IsVisible(AActor* Actor, const FVector& Eye) const
    {
        if (!HasShape(Actor))
            return IsInSight(Editor.EditLevel, Actor->Location, Eye);
        UBOOL IsAnyVisible = 0;
        ForEachCorner(Actor, [&](const FVector& Corner)
                      { IsAnyVisible = IsAnyVisible || IsInSight(Editor.EditLevel, Corner, Eye); });
        return IsAnyVisible;
    }

    FLOAT EndX, EndY;
};

std::unique_ptr<FDrag> MakeBoxSelectDrag(const FDragStart& Start)
{
    return std::make_unique<FBoxSelectDrag>(Start);
}
