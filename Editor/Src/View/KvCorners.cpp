#include "KvCorners.h"
#include <algorithm>
#include "KvOutline.h"

static UBOOL IsIn(const TArray<FBrushCorner>& Corners, const ABrush* Brush, const FVector& Point)
{
    return std::any_of(Corners.begin(), Corners.end(),
                       [&](const FBrushCorner& Corner)
                       { return Corner.Brush == Brush && Corner.Location == Point; });
}

UBOOL FCorners::IsChosen(const ABrush* Brush, const FVector& Point) const
{
    return IsIn(Chosen, Brush, Point);
}

// Returns the corners of selected brushes for which IsWanted is true, without duplicates. IsWanted gets the
// brush and the corner's location in brush space and in world space.
template<class T>
static TArray<FBrushCorner> FindCorners(const ULevel* Level, const T& IsWanted)
{
    TArray<FBrushCorner> Result;
    for (AActor* Actor : Level->Actors)
    {
        if (!Actor || !Actor->bSelected || !HasShape(Actor))
            continue;
        ABrush* Brush = static_cast<ABrush*>(Actor);
        const FCoords ToWorld = Brush->ToWorld();
        for (const FPoly& Poly : Brush->Brush->Polys->PolyArray)
            for (INT i = 0; i < Poly.NumVertices; i++)
                if (IsWanted(Brush, Poly.Vertex[i], Poly.Vertex[i].TransformPointBy(ToWorld)) &&
                    !IsIn(Result, Brush, Poly.Vertex[i]))
                    Result.AddItem({Brush, Poly.Vertex[i]});
    }
    return Result;
}

void FCorners::Check()
{
    if (Chosen.Num())
        Chosen = FindCorners(Editor.EditLevel, [this](const ABrush* Brush, const FVector& Point,
                                                      const FVector&) { return IsChosen(Brush, Point); });
}

void FCorners::Add(const std::function<UBOOL(const FVector& Point)>& IsWanted)
{
    Check();
    Chosen =
        FindCorners(Editor.EditLevel, [&](const ABrush* Brush, const FVector& Point, const FVector& InWorld)
                    { return IsChosen(Brush, Point) || IsWanted(InWorld); });
}

// Finds the corner of a selected brush that appears closest to the mouse. Returns this corner and all others
// that appear at the same position, such as a corner of an adjacent brush. In orthographic views, these
// include corners in front of it and behind it. Returns an empty array if no corner is near the mouse.
TArray<FBrushCorner> FCorners::Find(const FViewProjection& Projection, FLOAT X, FLOAT Y) const
{
    constexpr FLOAT Reach = 6; // a corner can be clicked if the mouse is closer than this, in pixels
    FLOAT Best = Reach;
    FVector At(0.f);
    FindCorners(Editor.EditLevel,
                [&](const ABrush*, const FVector&, const FVector& InWorld)
                {
                    const FVector Seen = Projection.ToPicture(InWorld);
                    const FLOAT Distance = std::hypot(Seen.X - X, Seen.Y - Y);
                    if (Seen.Z > 0 && Distance < Best)
                    {
                        Best = Distance;
                        At = Seen;
                    }
                    return 0;
                });
    if (Best >= Reach)
        return {};
    return FindCorners(Editor.EditLevel, [&](const ABrush*, const FVector&, const FVector& InWorld)
                       { return (Projection.ToPicture(InWorld) - At).Size() < 0.5f; });
}

UBOOL FCorners::Click(const FViewProjection& Projection, FLOAT X, FLOAT Y, UBOOL ExtendsSelection)
{
    Check();
    const TArray<FBrushCorner> Found = Find(Projection, X, Y);
    if (!Found.Num())
        return 0;
    TArray<FBrushCorner> Others;
    for (const FBrushCorner& Corner : Chosen)
        if (!IsIn(Found, Corner.Brush, Corner.Location))
            Others.AddItem(Corner);
    const UBOOL WasChosen = Others.Num() < Chosen.Num();
    Chosen = ExtendsSelection ? Others : TArray<FBrushCorner>();
    if (!ExtendsSelection || !WasChosen)
        Chosen += Found;
    return 1;
}

UBOOL FCorners::Grab(const FViewProjection& Projection, FLOAT X, FLOAT Y)
{
    Check();
    const TArray<FBrushCorner> Found = Find(Projection, X, Y);
    for (const FBrushCorner& Corner : Found)
        if (IsChosen(Corner.Brush, Corner.Location))
            return 1;
    if (Found.Num())
        Chosen = Found;
    return Found.Num() != 0;
}
