// Places the cameras of level views.

#include "KvOutline.h"
#include "KvViewProjection.h"

static UBOOL IsOpen(const ULevel* Level, const FVector& Point)
{
    FCheckResult Hit;
    return Level->Model->PointCheck(Hit, nullptr, Point, FVector(0, 0, 0), 0);
}

// Moves the camera backwards from the centre of a box, against its view direction, until it has the wanted
// distance or reaches a wall. Returns the distance reached.
static FLOAT StepBack(const ULevel* Level, APlayerPawn* Camera, const FRotator& Look, const FBox& Box,
                      FLOAT Wanted)
{
    constexpr FLOAT ToWall = 8, Nearest = 16;
    const FVector Middle = (Box.Min + Box.Max) * 0.5f, Backwards = -Look.Vector();
    // The camera moves backwards from the centre of the selected actors until it reaches a wall.
    // StartDistance is the distance from this centre at which the search for a wall begins. If the centre is
    // in solid space, for example inside a pillar, the search begins just outside of the actors' bounding
    // box.
    const FLOAT StartDistance = IsOpen(Level, Middle) ? 0 : (Box.Max - Box.Min).Size() * 0.5f + ToWall;
    const FVector From = Middle + Backwards * StartDistance, To = Middle + Backwards * Wanted;
    FCheckResult Hit;
    FLOAT FreeDistance = Wanted;
    if (!IsOpen(Level, From))
        FreeDistance = 0;
    else if (!Level->Model->LineCheck(Hit, nullptr, To, From, FVector(0, 0, 0), 0))
        FreeDistance = StartDistance + Hit.Time * (Wanted - StartDistance) - ToWall;
    Camera->Rotation = Look;
    Camera->Location = Middle + Backwards * Max(FreeDistance, Nearest);
    return FreeDistance;
}

// Moves the cameras of all level views to the selection. Orthographic views keep their zoom. Perspective
// views keep their yaw, unless another direction has more room.
void UEditorEngine::LookAtSelection()
{
    guard(UEditorEngine::LookAtSelection);
    const FBox Box = GetBox(GetSelected(EditLevel));
    if (!Box.IsValid || !Client)
        return;
    constexpr INT Pitch = -4000, NumDirections = 8;
    const FLOAT Wanted = 96 + (Box.Max - Box.Min).Size();
    for (UViewport* Viewport : Client->Viewports)
    {
        if (!ShowsLevel(Viewport))
            continue;
        APlayerPawn* Camera = Viewport->Actor;
        if (Viewport->IsOrtho())
        {
            Camera->Location = (Box.Min + Box.Max) * 0.5f;
            continue;
        }
        FRotator Best(Pitch, Camera->Rotation.Yaw, 0);
        FLOAT MaxFreeDistance = 0;
        for (INT i = 0; i < NumDirections && MaxFreeDistance < Wanted; i++)
        {
            const FRotator Look(Pitch, Best.Yaw + i * 65536 / NumDirections, 0);
            if (const FLOAT FreeDistance = StepBack(EditLevel, Camera, Look, Box, Wanted);
                FreeDistance > MaxFreeDistance)
            {
                MaxFreeDistance = FreeDistance;
                Best = Look;
            }
        }
        if (MaxFreeDistance > 0)
            StepBack(EditLevel, Camera, Best, Box, Wanted);
        else // no direction has room for the camera: the selection is in solid space
        {
            Camera->Rotation = Best;
            Camera->Location = (Box.Min + Box.Max) * 0.5f - Best.Vector() * Wanted;
        }
    }
    RedrawViews(EditLevel);
    unguard;
}

// ---- Initial camera positions ------------------------------------------------------------------------------

static const AActor* FindStart(const ULevel* Level)
{
    for (const AActor* Actor : Level->Actors)
        if (Actor && Actor->IsA(APlayerStart::StaticClass()))
            return Actor;
    return nullptr;
}

static void ShowBox(UViewport* Viewport, const FBox& Box)
{
    constexpr FLOAT Margin = 1.4f;
    APlayerPawn* Camera = Viewport->Actor;
    const FVector Size = Box.Max - Box.Min;
    Camera->Location = (Box.Min + Box.Max) * 0.5f;
    if (Viewport->IsOrtho())
    {
        const FCoords Axes = FViewProjection(Viewport).Coords;
        const FLOAT Across = std::abs(Size | Axes.XAxis),
                    Down =
                        std::abs(Size | Axes.YAxis) * FLOAT(Viewport->SizeX) / FLOAT(Max(Viewport->SizeY, 1));
        Camera->ViewZoom = Max(Max(Across, Down), 64.f) * Margin * 15;
        return;
    }
    Camera->Rotation = FRotator(-5000, 6000, 0); // looks at the box obliquely, so that no edge hides another
    const FLOAT Half = std::tan(Clamp(Camera->ViewFov, 1.f, 170.f) * 0.0087266463f) *
                       Min(1.f, FLOAT(Viewport->SizeY) / FLOAT(Max(Viewport->SizeX, 1)));
    Camera->Location -= Camera->Rotation.Vector() * (Max(Size.Size(), 64.f) * 0.5f * (1 + 1 / Half));
}

void UEditorEngine::ShowLevel(UViewport* Only)
{
    guard(UEditorEngine::ShowLevel);
    const AActor* Start = FindStart(EditLevel);
    TArray<AActor*> Builder;
    Builder.AddItem(EditLevel->Brush());
    const FBox Box = GetBox(Builder);
    if (!Only)
    {
        // Actors that are added in orthographic views get the depth of the last click, which was in another level.
        ClickLocation = Start ? Start->Location : (Box.Min + Box.Max) * 0.5f;
        ClickNormal = FVector(0.f);
    }
    if (!Client)
        return;
    for (UViewport* Viewport : Client->Viewports)
    {
        if ((Only && Viewport != Only) || !ShowsLevel(Viewport))
            continue;
        if (!Start)
            ShowBox(Viewport, Box);
        else
        {
            Viewport->Actor->Location = Start->Location;
            Viewport->Actor->Rotation = Start->Rotation;
        }
        Viewport->RequestRepaint(1);
    }
    unguard;
}
