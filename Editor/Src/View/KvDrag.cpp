#include "KvDrag.h"
#include "KvMarks.h"

// ---- Undo step of the drag ---------------------------------------------------------------------------------

FDrag::FDrag(const FDragStart& InStart, const TCHAR* InChange)
    : Start(InStart)
    , Editor(InStart.Editor)
    , Change(InChange)
{
    if (Change)
        Editor.UndoTracker->BeginChange(Change);
}

FDrag::~FDrag()
{
    if (Change)
        Editor.UndoTracker->EndChange(0);
}

void FDrag::BeginAnew()
{
    Editor.UndoTracker->EndChange(0);
    Editor.UndoTracker->BeginChange(Change);
}

void FDrag::SetDraggedShape(ABrush* Brush, const TArray<FPoly>& Polys)
{
    SetShape(Brush, Polys);
    NoteActorChange(Editor, Brush);
}

// Ends the undo step and keeps the change. If this fails, it throws a message, and the destructor rolls the
// change back. The destructor itself never keeps a change, because it couldn't report a failure.
void FDrag::Finish()
{
    Complete();
    if (std::exchange(Change, nullptr))
        Editor.UndoTracker->EndChange();
}

// ---- Movement and grid snapping ----------------------------------------------------------------------------

// Returns 1 for each world axis along which the dragged point may move, and 0 for the others
static FVector GetFreeAxes(const FViewProjection& Projection, const FVector& Movement, UBOOL IsShiftDown)
{
    if (!Projection.IsOrtho)
        return IsShiftDown ? FVector(0, 0, 1) : FVector(1, 1, 0);
    if (!IsShiftDown)
        return Projection.GetPlaneAxes();
    const FLOAT Most = Movement.MaxVal();
    const INT Axis = std::abs(Movement.X) == Most ? 0 : std::abs(Movement.Y) == Most ? 1 : 2;
    return FVector(Axis == 0, Axis == 1, Axis == 2);
}

// Returns how far a grabbed point moves in a perspective view. The point follows the mouse on a plane, which
// is upright if IsUpright is set and horizontal otherwise. If the camera sees this plane almost from the side,
// the point moves by the same distance for each pixel.
static FVector GetPerspectiveMovement(const FViewProjection& Projection, const FVector& GrabbedPoint,
                                      FLOAT DX, FLOAT DY, UBOOL IsUpright)
{
    const FVector Seen = Projection.ToPicture(GrabbedPoint), Eye = Projection.Coords.Origin,
                  ToGrabbed = GrabbedPoint - Eye;
    if (Seen.Z <= 0)
        return FVector(0.f);
    const FVector Ahead = FVector(Projection.Coords.ZAxis.X, Projection.Coords.ZAxis.Y, 0).SafeNormal();
    const FVector Normal = IsUpright ? Ahead : FVector(0, 0, 1);

    // Steep: sine of the smallest useful angle between the line of sight and the plane. At smaller angles,
    // the camera sees the plane almost edge-on.
    // Longest: the dragged point can move away from the camera to at most this multiple of its old distance.
    constexpr FLOAT Steep = 0.15f, Longest = 4;
    if (std::abs(ToGrabbed | Normal) < Steep * ToGrabbed.Size())
    {
        const FLOAT PerPixel = Seen.Z / Projection.Scale;
        return IsUpright ? FVector(0, 0, -DY * PerPixel)
                         : Projection.Coords.XAxis * (DX * PerPixel) - Ahead * (DY * PerPixel);
    }
    const FVector Ray = Projection.GetRay(Seen.X + DX, Seen.Y + DY);
    const FLOAT Distance = (ToGrabbed | Normal) / (Ray | Normal), Limit = Longest * Seen.Z;
    return Eye + Ray * (Distance > 0 && Distance < Limit ? Distance : Limit) - GrabbedPoint;
}

FVector FDrag::GetMovement(const FVector& GrabbedPoint, FLOAT X, FLOAT Y, DWORD Keys) const
{
    const FViewProjection Projection(Start.Viewport);
    const UBOOL IsShiftDown = Keys & CLICK_Shift;
    const FVector Movement =
        Projection.IsOrtho
            ? Projection.ToWorld(X, Y) - Projection.ToWorld(Start.X, Start.Y)
            : GetPerspectiveMovement(Projection, GrabbedPoint, X - Start.X, Y - Start.Y, IsShiftDown);
    return Movement * GetFreeAxes(Projection, Movement, IsShiftDown);
}

const FSnap& FDrag::GetSnap() const
{
    if (!Snap)
        Snap.emplace(Editor, Start.Viewport, Moving);
    return *Snap;
}

FVector FDrag::GetSnappedMovement(const FVector& GrabbedPoint, FLOAT X, FLOAT Y, DWORD Keys) const
{
    const FVector Movement = GetMovement(GrabbedPoint, X, Y, Keys);
    if (Movement.IsZero())
        return Movement;
    const FVector Free = GetFreeAxes(FViewProjection(Start.Viewport), Movement, Keys & CLICK_Shift);
    // snaps only the coordinates that the drag changes; the others may be off the grid
    const FVector Moves(Movement.X != 0, Movement.Y != 0, Movement.Z != 0);
    return GetSnap().SnapPoint(GrabbedPoint + Movement, Free, Moves) - GrabbedPoint;
}

// ---- Choosing the kind of drag -----------------------------------------------------------------------------

// Whether the view shows any selected actor. If it doesn't, a drag moves the camera: otherwise the user would
// move actors that he doesn't see.
static UBOOL IsSelectionShown(const FDragStart& Start, UBOOL NeedsShape)
{
    const FViewProjection Projection(Start.Viewport);
    UBOOL IsAnyShown = 0;
    for (AActor* Actor : GetSelected(Start.Editor.EditLevel))
        if (IsShown(Start.Editor, Start.Viewport, Actor) && (!NeedsShape || HasShape(Actor)))
            ForEachEdge(Actor, [&](const FVector& From, const FVector& To)
                        { IsAnyShown |= Projection.Shows(From, To); });
    return IsAnyShown;
}

static std::unique_ptr<FDrag> MakeLeftDrag(const FDragStart& Start)
{
    FViewMouse& Mouse = *Start.Editor.Mouse;
    const UBOOL IsOrtho = Start.Viewport->IsOrtho();
    if (Start.Keys & CLICK_Ctrl)
        return MakeBoxSelectDrag(Start);
    switch (Start.Editor.EditMode)
    {
    case EDIT_BrushRotate: return IsSelectionShown(Start, 0) ? MakeTurnDrag(Start) : nullptr;
    case EDIT_BrushScale: return IsSelectionShown(Start, 1) ? MakeScaleDrag(Start) : nullptr;
    case EDIT_Vertex: return MakeCornerDrag(Start);
    case EDIT_BrushClip:
        if (std::unique_ptr<FDrag> Drag = MakeClipDrag(Start))
            return Drag;
        break;
    case EDIT_TexturePan:
    case EDIT_TextureRotate:
        if (!IsOrtho)
            return MakeTextureDrag(Start);
        break;
    default: break;
    }
    Mouse.SelectIconActor(Start.Viewport, Start.X, Start.Y);
    return IsSelectionShown(Start, 0) ? MakeMoveDrag(Start) : nullptr;
}

std::unique_ptr<FDrag> MakeDrag(const FDragStart& Start)
{
    if (Start.Keys & CLICK_Left)
        if (std::unique_ptr<FDrag> Drag = MakeLeftDrag(Start))
            return Drag;
    return MakeCameraDrag(Start);
}
