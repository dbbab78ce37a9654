// Clicks select actors and surfaces, and open context menus.

#include "KvDrag.h"
#include "KvMarks.h"

// ---- Clicked object and location ---------------------------------------------------------------------------

// Makes Pick, which finds what is under the mouse, ignore these actors while this object exists.
class FHiddenActors
{
public:
    ~FHiddenActors()
    {
        for (AActor* Actor : Actors)
            Actor->bHiddenInEditor = 0;
    }
    void Add(AActor* Actor)
    {
        if (Actor->bHiddenInEditor)
            return;
        Actor->bHiddenInEditor = 1;
        Actors.AddItem(Actor);
    }

private:
    TArray<AActor*> Actors;
};

// Picks one of several actors whose lines overlap: each further click at the same place takes the next actor,
// and after the last one the first again.
FPicked FViewMouse::PickNext(UViewport* Viewport, FLOAT X, FLOAT Y, UBOOL IsSamePlace)
{
    FPicked Picked;
    if (IsSamePlace)
    {
        FHiddenActors Hidden;
        for (AActor* Actor : PickedBefore)
            if (Editor.EditLevel->Actors.IndexOf(Actor) != INDEX_NONE)
                Hidden.Add(Actor);
        Picked = Pick(Editor, Viewport, X, Y);
    }
    if (!Picked.Actor)
    {
        PickedBefore.Empty();
        Picked = Pick(Editor, Viewport, X, Y);
    }
    if (Picked.Actor)
        PickedBefore.AddItem(Picked.Actor);
    return Picked;
}

// Stores the clicked location and the normal of the surface there. A click in an orthographic view has no
// depth, so the depth of the last click in another view is kept.
void FViewMouse::StoreClickLocation(const UViewport* Viewport, const FPicked& Picked, FLOAT X, FLOAT Y)
{
    FVector &Point = Editor.ClickLocation, &Normal = Editor.ClickNormal;
    Normal = FVector(0.f);
    Editor.ClickDepth = Viewport->IsOrtho() ? FViewProjection(Viewport).Coords.ZAxis : FVector(0.f);
    if (Viewport->IsOrtho())
        Point = GetCursorLocation(Viewport, X, Y);
    else if (Picked.iSurf != INDEX_NONE)
    {
        const UModel* Model = Editor.EditLevel->Model;
        const FBspSurf& Surf = Model->Surfs(Picked.iSurf);
        const FViewProjection Projection(Viewport);
        const FVector Ray = Projection.GetRay(X, Y), Eye = Projection.Coords.Origin;
        Normal = Model->Vectors(Surf.iNormal);
        Point = Eye + Ray * (((Model->Points(Surf.iBase) - Eye) | Normal) / (Ray | Normal));
    }
    else if (Picked.Actor && !Picked.Actor->IsBrush())
        Point = Picked.Actor->Location;
    else
        FindWall(Editor.EditLevel, Viewport, X, Y, Point, Normal);
}

// ---- Selection and context menus ---------------------------------------------------------------------------

static UBOOL IsSelected(const ULevel* Level, const FPicked& Picked)
{
    if (Picked.Actor)
        return Level->Actors.IndexOf(Picked.Actor) != INDEX_NONE && Picked.Actor->bSelected;
    return Level->Model->Surfs.IsValidIndex(Picked.iSurf) &&
           (Level->Model->Surfs(Picked.iSurf).PolyFlags & PF_Selected);
}

void FViewMouse::Select(const FPicked& Picked, UBOOL ExtendsSelection)
{
    ULevel* Level = Editor.EditLevel;
    if (!ExtendsSelection)
        Editor.DeselectAll();
    if (Picked.Actor)
        Picked.Actor->bSelected = !Picked.Actor->bSelected;
    else if (Picked.iSurf != INDEX_NONE)
        Level->Model->Surfs(Picked.iSurf).PolyFlags ^= PF_Selected;
}

// If a drag begins on the icon of an unselected actor, selects that actor.
void FViewMouse::SelectIconActor(UViewport* Viewport, FLOAT X, FLOAT Y)
{
    const FPicked Picked = Pick(Editor, Viewport, X, Y);
    if (Picked.Actor && NeedsIcon(Viewport, Picked.Actor) && !Picked.Actor->bSelected)
        Select(Picked, 0);
}

// Handles a click in a view. Ignores clicks that viewports report after a drag, or while another button is
// still held.
void FViewMouse::Click(UViewport* Viewport, DWORD Keys, FLOAT X, FLOAT Y)
{
    if (Pressed || std::exchange(HasDragged, 0) || !(Keys & (CLICK_Left | CLICK_Right)))
        return;
    if (!Editor.ShowsLevel(Viewport))
    {
        ClickProxy(Editor, Editor, Viewport, Keys, X, Y);
        return Viewport->RequestRepaint(1);
    }
    Editor.RedrawViews(Editor.EditLevel);
    if (Keys & CLICK_Right)
        return OpenMenu(Viewport, X, Y);
    const UBOOL ExtendsSelection = Keys & CLICK_Ctrl;
    if (Editor.EditMode == EDIT_BrushClip && !ExtendsSelection)
        return AddClipMarker(Editor, Viewport, X, Y);
    if (Editor.EditMode == EDIT_Vertex && Corners.Click(FViewProjection(Viewport), X, Y, ExtendsSelection))
        return;

    const UBOOL IsSamePlace = !ExtendsSelection && IsAtLastClick(Viewport, X, Y);
    // Measures the time since the last click before calling Pick, which can take long.
    const DOUBLE Pause = (appSeconds() - LastClick.Time).GetDouble();
    UBOOL IsDoubleClick = 0;
    FPicked Picked =
        Viewport->IsOrtho() ? PickNext(Viewport, X, Y, IsSamePlace) : Pick(Editor, Viewport, X, Y);
    if (IsSamePlace && Picked.iSurf != INDEX_NONE)
    {
        constexpr DOUBLE DoubleClickSeconds = 0.4;
        const UBOOL IsTextureMode =
            Editor.EditMode == EDIT_TexturePan || Editor.EditMode == EDIT_TextureRotate;
        IsDoubleClick = Pause < DoubleClickSeconds;
        if (!IsDoubleClick && !IsTextureMode && Picked.iSurf == LastClick.Picked.iSurf)
            Picked = {Editor.EditLevel->Model->Surfs(Picked.iSurf).Actor};
    }
    Select(Picked, ExtendsSelection);
    StoreClickLocation(Viewport, Picked, X, Y);
    LastClick = {Viewport, FVector(X, Y, 0), FViewProjection(Viewport).ToWorld(X, Y, 1), appSeconds(),
                 Picked};
    Editor.ReportSelection();
    if (IsDoubleClick)
        Editor.Windows->Report(REPORT_SurfaceProperties);
}

UBOOL FViewMouse::IsAtLastClick(const UViewport* Viewport, FLOAT X, FLOAT Y) const
{
    constexpr FLOAT Still = 0.05f;
    const FVector& Last = LastClick.Location;
    return Viewport == LastClick.Viewport && std::hypot(X - Last.X, Y - Last.Y) < MinDragDistance &&
           (FViewProjection(Viewport).ToWorld(Last.X, Last.Y, 1) - LastClick.InWorld).Size() < Still;
}

// Returns the object under the mouse. Prefers a selected object to an unselected one in front of it, if the
// latter is drawn only as lines. For example, a new mover has the same lines as the builder brush.
FPicked FViewMouse::PickSelected(UViewport* Viewport, FLOAT X, FLOAT Y)
{
    const FPicked First = Pick(Editor, Viewport, X, Y);
    FHiddenActors Hidden;
    for (FPicked Next = First; !Next.IsNothing(); Next = Pick(Editor, Viewport, X, Y))
    {
        if (IsSelected(Editor.EditLevel, Next))
            return Next;
        const UBOOL IsDrawnAsLines = Next.Actor && Next.Actor->IsBrush() &&
                                     (Viewport->IsWire() || Next.Actor == Editor.EditLevel->Brush());
        if (!IsDrawnAsLines)
            break;
        Hidden.Add(Next.Actor);
    }
    return First;
}

// Opens the context menu of the object that the last click at this place selected, or else of the object
// under the mouse. If there is no object, opens the level's menu and keeps the selection, because this menu
// can place the selection's pivot.
void FViewMouse::OpenMenu(UViewport* Viewport, FLOAT X, FLOAT Y)
{
    const UBOOL IsKnown = IsAtLastClick(Viewport, X, Y) && IsSelected(Editor.EditLevel, LastClick.Picked);
    const FPicked Picked = IsKnown ? LastClick.Picked : PickSelected(Viewport, X, Y);
    if (!Picked.IsNothing() && !IsSelected(Editor.EditLevel, Picked))
        Select(Picked, 0);
    StoreClickLocation(Viewport, Picked, X, Y);
    Editor.ReportSelection();
    Editor.Windows->Report(Picked.Actor                 ? REPORT_ActorMenu
                           : Picked.iSurf != INDEX_NONE ? REPORT_SurfaceMenu
                                                        : REPORT_LevelMenu);
}
