// Draws the lines in views of the level: grid, brushes, cameras and paths.

#include "KvMarks.h"
#include "KvViewMouse.h"
#include "Path/KvReachSpec.h"

// Decides what the views draw and mark. Null is accepted and gives 0, so callers can pass entries
// of the actor list unchecked. The level info is compared by exact class, so actors of a derived
// class still pass.
UBOOL IsShown(const UEditorEngine& Editor, const UViewport* Viewport, AActor* Actor)
{
    if (!Actor || Actor->bDeleteMe || Actor->bHiddenInEditor || Actor->IsA(ACamera::StaticClass()) ||
        Actor->GetClass() == ALevelInfo::StaticClass())
        return 0;
    // The builder brush is tested first, as its own flag must win over the tests for brushes in
    // general. Brushes that are neither builder nor mover need 0, so the comparison below holds
    // for them whatever the view's flags are.
    const DWORD Needed = Actor == Editor.EditLevel->Brush() ? DWORD(SHOW_Brush)
                         : Actor->IsMovingBrush()           ? DWORD(SHOW_Movers)
                         : Actor->IsBrush()                 ? 0
                                                            : DWORD(SHOW_Actors);
    return (Viewport->Actor->ShowFlags & Needed) == Needed;
}

// Draws a filled square around a point given in picture coordinates, where Z is the depth. A point
// behind the camera is skipped, and so is a square that would cross the border: with a width of
// 640 and Half 2, X must be from 2 to 637.
void DrawSquare(FSceneNode* Frame, const FVector& InPicture, INT Half, const FVector& Color)
{
    const FLOAT X = std::floor(InPicture.X), Y = std::floor(InPicture.Y), H = FLOAT(Half);
    if (InPicture.Z > 0 && X >= H && Y >= H && X < Frame->FX - H && Y < Frame->FY - H)
        Frame->Viewport->RenDev->Draw2DPoint(Frame, FPlane(Color), 0, X - H, Y - H, X + H, Y + H, 1.f);
}

// ---- Grid --------------------------------------------------------------------------------------------------

// Draws parallel grid lines of one colour. The lines run in the direction Across, and are spaced along the
// axis Along.
static void DrawGridLines(FSceneNode* Frame, const FVector& Along, const FVector& Across, FLOAT Reach,
                          FLOAT HalfLength, FLOAT Step, const FVector& Color)
{
    constexpr FLOAT World = 32768; // half the size of the world
    const FVector Middle = Frame->Coords.Origin;
    // Lines are placed relative to the view's origin, so they keep its depth. CrossAt is
    // subtracted again below because the ends are clamped in world coordinates but added to
    // Middle.
    const FLOAT At = Middle | Along, CrossAt = Middle | Across;
    const FVector From = Across * (Max(CrossAt - HalfLength, -World) - CrossAt),
                  To = Across * (Min(CrossAt + HalfLength, World) - CrossAt);
    // Starts at the first multiple of Step inside the view, so lines stay in place in the world
    // when the view moves. With At 100, Reach 50 and Step 16, they are at 64, 80 and so on up to
    // 144. Step must be above 0, or the loop wouldn't end.
    for (FLOAT Line = std::ceil(Max(At - Reach, -World) / Step) * Step; Line <= Min(At + Reach, World);
         Line += Step)
    {
        const FVector Point = Middle + Along * (Line - At);
        Frame->Viewport->RenDev->Draw3DLine(Frame, FPlane(Color), 0, Point + From, Point + To);
    }
}

void DrawGrid(const UEditorEngine& Editor, FSceneNode* Frame)
{
    constexpr FLOAT LeastPixels = 7, Axes = 65536;
    const FVector &X = Frame->Coords.XAxis, &Y = Frame->Coords.YAxis;
    // Half the size of the picture, converted from pixels to world units.
    const FLOAT HalfX = Frame->FX2 * Frame->Zoom, HalfY = Frame->FY2 * Frame->Zoom;
    const auto GetStep = [&](const FVector& Axis)
    {
        // A view axis may point in a negative world direction, hence the absolute value. The
        // minimum of 1 matters because doubling 0 would never end the loop. With a grid of 16 and
        // a zoom of 10, lines need 70 units between them, so Step goes from 16 to 128.
        FLOAT Step = Max(std::abs(Editor.DragGrid | Axis), 1.f);
        while (Step < LeastPixels * Frame->Zoom)
            Step *= 2;
        return Step;
    };
    // Steps multiplies the grid step, so the second pass brightens each eighth line. 0 selects a
    // spacing of 65536, of which only the multiple 0 lies in the world: this leaves the two axes.
    const struct
    {
        FLOAT Steps;
        FVector Color;
    } Passes[] = {{1, FVector(0.15f)},
                  {8, FVector(0.23f)},
                  {0, FVector(0.42f)}}; // bright lines last, as they cover dark ones
    for (const auto& Pass : Passes)
    {
        DrawGridLines(Frame, X, Y, HalfX, HalfY, Pass.Steps ? GetStep(X) * Pass.Steps : Axes, Pass.Color);
        DrawGridLines(Frame, Y, X, HalfY, HalfX, Pass.Steps ? GetStep(Y) * Pass.Steps : Axes, Pass.Color);
    }
}

// ---- Brushes, corners and pivot ----------------------------------------------------------------------------

static void DrawBrush(FSceneNode* Frame, AActor* Brush, const FVector& Color)
{
    UViewport* Viewport = Frame->Viewport;
    // Must stay alive while the edges are drawn, so that a click on them yields this brush.
    const FHitScope Hit(Viewport, HActor(Brush));
    ForEachEdge(Brush, [&](const FVector& From, const FVector& To)
                { Viewport->RenDev->Draw3DLine(Frame, FPlane(Color), 0, From, To); });
}

// Draws the builder brush and the selected brushes, also through walls: users place new rooms in solid space,
// where nothing else is visible. Does nothing in wireframe views, where the renderer draws all brushes.
void DrawBrushes(const UEditorEngine& Editor, FSceneNode* Frame)
{
    const UViewport* Viewport = Frame->Viewport;
    if (Viewport->IsWire())
        return;
    AActor* Builder = Editor.EditLevel->Brush();
    // IsShown comes before the other tests because it rejects null entries, which they would
    // dereference.
    for (AActor* Actor : Editor.EditLevel->Actors)
        if (Actor != Builder && IsShown(Editor, Viewport, Actor) && Actor->bSelected && HasShape(Actor))
            DrawBrush(Frame, Actor, ColorOfSelected);
    // The builder brush is drawn last, so its lines come after those of other brushes, and it
    // needs no selection to appear.
    if (IsShown(Editor, Viewport, Builder) && HasShape(Builder))
        DrawBrush(Frame, Builder, Builder->bSelected ? ColorOfSelectedBuilder : ColorOfBuilder);
}

// Marks the corners of selected brushes in vertex mode and then, in any mode, the pivot if it is
// in use.
void DrawCorners(const UEditorEngine& Editor, FSceneNode* Frame)
{
    const FViewProjection Projection(Frame->Viewport);
    const FVector Yellow(1.f, 0.8f, 0.1f);
    if (Editor.EditMode == EDIT_Vertex)
        for (AActor* Actor : Editor.EditLevel->Actors)
        {
            if (!IsShown(Editor, Frame->Viewport, Actor) || !Actor->bSelected || !HasShape(Actor))
                continue;
            const ABrush* Brush = static_cast<ABrush*>(Actor);
            const FCoords ToWorld = Brush->ToWorld();
            // A corner shared by several polygons is drawn once for each. IsChosen gets the
            // untransformed vertex, in the brush's own coordinates, while the square needs the
            // world position.
            for (const FPoly& Poly : Brush->Brush->Polys->PolyArray)
                for (INT i = 0; i < Poly.NumVertices; i++)
                    DrawSquare(Frame, Projection.ToPicture(Poly.Vertex[i].TransformPointBy(ToWorld)), 2,
                               Editor.Mouse->Corners.IsChosen(Brush, Poly.Vertex[i]) ? FVector(1.f) : Yellow);
        }

    FVector Pivot;
    // Outside rotation mode, only a placed pivot is shown. Get must run before Shows, as it fills
    // in Pivot, and it returns 0 without a selection.
    if ((Editor.EditMode != EDIT_BrushRotate && !Editor.Mouse->Pivot.IsPlaced()) ||
        !Editor.Mouse->Pivot.Get(Pivot) || !Projection.Shows(Pivot))
        return;
    const FVector At = Projection.ToPicture(Pivot);
    for (const FVector& Half : {FVector(8, 0, 0), FVector(0, 8, 0)})
        Frame->Viewport->RenDev->Draw2DClippedLine(Frame, FPlane(Yellow), 0, At - Half, At + Half);
    DrawSquare(Frame, At, 2, Yellow);
}

// ---- Cameras and paths -------------------------------------------------------------------------------------

// Draws an arrow for the camera of each perspective view, from its location in its view direction
void DrawCameras(const UEditorEngine& Editor, FSceneNode* Frame)
{
    const FViewProjection Projection(Frame->Viewport);
    const auto Draw = [&](const FVector& From, const FVector& To)
    { Frame->Viewport->RenDev->Draw2DClippedLine(Frame, FPlane(FVector(0.95f)), 0, From, To); };
    for (const UViewport* Other : Editor.Client->Viewports)
    {
        if (!Editor.ShowsLevel(Other) || Other->IsOrtho() || !Projection.Shows(Other->Actor->Location))
            continue;
        const FVector Eye = Projection.ToPicture(Other->Actor->Location),
                      Look = Other->Actor->Rotation.Vector();
        // The view direction is flattened into the picture but not normalized, so the arrow
        // shortens as the camera turns out of the picture plane. At 60 degrees to it, 12 of the 24
        // pixels remain.
        const FVector Direction = FVector(Look | Projection.Coords.XAxis, Look | Projection.Coords.YAxis, 0);
        constexpr FLOAT Length = 24, Head = 8;
        // The head keeps its size however short the arrow is: its strokes go 8 pixels back and 4
        // to each side. If the camera looks straight along the view's axis, only the square
        // remains.
        const FVector Ahead = Direction.SafeNormal() * Head, Side(-Ahead.Y, Ahead.X, 0),
                      Tip = Eye + Direction * Length;
        DrawSquare(Frame, Eye, 2, FVector(0.95f));
        Draw(Eye, Tip);
        Draw(Tip, Tip - Ahead + Side * 0.5f);
        Draw(Tip, Tip - Ahead - Side * 0.5f);
    }
}

void DrawPaths(const UEditorEngine& Editor, FSceneNode* Frame)
{
    if (!(Frame->Viewport->Actor->ShowFlags & SHOW_Paths))
        return;
    for (const FReachSpec& Spec : Editor.EditLevel->ReachSpecs)
    {
        if (!Spec.Start || !Spec.End)
            continue;
        // A path with both flags gets the colour of special paths, as that flag is tested first.
        const FVector Color = Spec.ReachFlags & REACH_Special ? FVector(0.9f, 0.4f, 0.9f)
                              : Spec.ReachFlags & REACH_Jump  ? FVector(0.95f, 0.7f, 0.2f)
                                                              : FVector(0.3f, 0.7f, 0.95f);
        // The line of a navigation path is brighter near its start, to show its direction: the path back may
        // be missing or different.
        const FVector From = Spec.Start->Location, To = Spec.End->Location;
        // The dim line covers the whole path and must come first, so that the bright one can cover
        // its first 40 percent.
        Frame->Viewport->RenDev->Draw3DLine(Frame, FPlane(Color * 0.6f), 0, From, To);
        Frame->Viewport->RenDev->Draw3DLine(Frame, FPlane(Color), 0, From, From + (To - From) * 0.4f);
    }
}
