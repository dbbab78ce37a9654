#include "KvPick.h"
#include <optional>
#include "World/KvMoversInModel.h"
#include "KvViewProjection.h"

// Receives the hit proxy under the mouse, and stores its actor or surface.
class FPicker : public FHitObserver
{
public:
    explicit FPicker(const UModel* InModel) : Model(InModel) {}

    void Click(const FHitCause& Cause, const HHitProxy& Hit) override
    {
        if (Hit.IsA(TEXT("HActor")))
            Picked.Actor = static_cast<const HActor&>(Hit).Actor;
        else if (Hit.IsA(TEXT("HBspSurf")))
        {
            const INT iSurf = static_cast<const HBspSurf&>(Hit).iSurf;
            // Some BSP nodes only divide space and have no wall. They all share one invisible surface. It
            // belongs to no brush, so its Actor is null.
            ABrush* Brush = Model->Surfs(iSurf).Actor;
            if (Brush && Brush->IsMovingBrush())
                Picked.Actor = Brush;
            else if (Brush)
                Picked.iSurf = iSurf;
        }
    }

    const UModel* const Model;
    FPicked Picked;
};

void ClickProxy(UEditorEngine& Editor, FHitObserver& Observer, UViewport* Viewport, DWORD Buttons, FLOAT X,
                FLOAT Y)
{
    guard(ClickProxy);
    constexpr INT Reach = 2; // accepts hits this many pixels around the mouse, because lines are hard to hit
    BYTE HitData[4096];
    INT HitSize = sizeof(HitData);
    Viewport->HitX = INT(X) - Reach;
    Viewport->HitY = INT(Y) - Reach;
    Viewport->HitXL = Viewport->HitYL = 2 * Reach + 1;
    Editor.Draw(Viewport, 0, HitData, &HitSize);
    Viewport->ExecuteHits({&Observer, Viewport, Buttons, X, Y}, HitData, HitSize);
    unguard;
}

FPicked Pick(UEditorEngine& Editor, UViewport* Viewport, FLOAT X, FLOAT Y)
{
    // Adds the movers to the level's BSP model, and removes them again at the end of this function. The view
    // needs them there to draw them, and Picker needs them to look up the surface under the mouse.
    std::optional<FMoversInModel> Movers;
    if (Viewport->Actor->ShowFlags & SHOW_Movers)
        Movers.emplace(Editor.EditLevel);
    FPicker Picker(Editor.EditLevel->Model);
    ClickProxy(Editor, Picker, Viewport, 0, X, Y);
    return Picker.Picked;
}

UBOOL FindWall(ULevel* Level, const UViewport* Viewport, FLOAT X, FLOAT Y, FVector& Point, FVector& Normal)
{
    constexpr FLOAT Far = 65536;
    const FViewProjection Projection(Viewport);
    const FVector Eye = Projection.Coords.Origin, Ray = Projection.GetRay(X, Y).SafeNormal();
    FCheckResult Hit;
    // With FROM_SOLID, solid space around the camera doesn't hide the walls behind that space.
    if (Level->Model->LineCheck(Hit, nullptr, Eye + Ray * Far, Eye, FVector(0, 0, 0), UModel::FROM_SOLID) ||
        !Level->Model->Nodes.IsValidIndex(Hit.Item))
        return 0;
    // Hit.Location lies slightly in front of the wall. Computes the exact point on the wall's plane instead.
    const FPlane& Wall = Level->Model->Nodes(Hit.Item).Plane;
    Point = Eye - Ray * (Wall.PlaneDot(Eye) / (Ray | Wall));
    Normal = Hit.Normal;
    return 1;
}

UBOOL IsInSight(const ULevel* Level, const FVector& Point, const FVector& Eye)
{
    return !Level->Model->Nodes.Num() || Level->Model->FastLineCheck(Point + (Eye - Point).SafeNormal(), Eye);
}
