// BRUSHCLIP: cuts brushes at the clip plane, which the user sets with markers in the views.

#include "../Level/KvLevelActors.h"
#include "KvBrushCoords.h"
#include "../Brush/KvBrushCut.h"
#include "../View/KvViewMouse.h"
#include "KvEditorCommand.h"

// Returns the flags that all visible surfaces of a brush have, such as those of a window pane. Movers and the builder
// brush have no surfaces in the level, so their polygons count.
static DWORD GetCommonFlags(const ULevel* Level, const ABrush* Brush)
{
    DWORD Flags = 0;
    UBOOL HasFlags = 0;
    const auto Add = [&](DWORD Next) { Flags = std::exchange(HasFlags, 1) ? Flags & Next : Next; };
    for (const FBspSurf& Surf : Level->Model->Surfs)
        if (Surf.Actor == Brush)
            Add(Surf.PolyFlags);
    if (!HasFlags)
        for (const FPoly& Poly : Brush->Brush->Polys->PolyArray)
            Add(Poly.PolyFlags);
    return Flags & ~(Brush->PolyFlags | PF_Selected | PF_Cut);
}

// Cuts a brush. The new faces get the current texture, except for the builder brush, whose faces get textures
// when it is added to the level.
static TArray<FPoly> CutBrush(UEditorEngine& Editor, ABrush* Brush, const FPlane& Plane)
{
    const DWORD CommonFlags = GetCommonFlags(Editor.EditLevel, Brush);
    TArray<FPoly> Polys = CutBrush(Brush->Brush->Polys->PolyArray, FBrushCoords(Brush).ToBrush(Plane));
    for (FPoly& Poly : Polys)
    {
        if (!Poly.TextureU.IsZero() || !Poly.TextureV.IsZero())
            continue;
        if (Brush != Editor.EditLevel->Brush())
        {
            TArray<FPoly> Face;
            Face.AddItem(Poly);
            Poly = GetTexturedPolys(Editor, Brush, Face)(0);
        }
        Poly.PolyFlags |= CommonFlags;
    }
    return Polys;
}

// Adds the part that was cut off a brush as a new brush. Puts it right after the original in the actor list,
// so that the same later brushes override both parts.
static void AddPart(ULevel* Level, ABrush* Brush, const TArray<FPoly>& Polys)
{
    ABrush* Part = AddBrushLike(Level, Brush->GetClass(), Brush, Brush);
    PassOnSurfaces(Brush, Part, Polys);
    SetShape(Part, Polys);
    Part->bSelected = Brush->bSelected;

    Level->Actors.RemoveItem(Part);
    const INT iPart = Level->Actors.IndexOf(Brush) + 1;
    Level->Actors.Insert(iPart);
    Level->Actors(iPart) = Part;
}

// Cuts the selected brushes at the clip plane. Removes the parts in front of it, or with KeepsBoth makes new
// brushes of them. But the builder brush always loses that part, as a level has only one builder brush.
template<UBOOL KeepsBoth>
static void CutBrushes(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    FClipPlane& Clip = Editor.Mouse->ClipPlane;
    FPlane Plane;
    if (!Clip.Get(Plane))
        appThrowf(TEXT("There is no plane to cut at. Set two markers in 2D views, or three in any"));
    ULevel* Level = Editor.EditLevel;
    INT NumCut = 0;
    for (ABrush* Brush : FClipPlane::GetBrushes(Level))
    {
        const TArray<FPoly> Back = CutBrush(Editor, Brush, Plane),
                            Front = CutBrush(Editor, Brush, Plane.Flip());
        if (!Back.Num() || !Front.Num()) // the clip plane doesn't cut this brush
            continue;
        NumCut++;
        if (KeepsBoth && Brush != Level->Brush())
            AddPart(Level, Brush, Front);
        SetShape(Brush, Back);
        NoteActorChange(Editor, Brush);
    }
    if (!NumCut)
        appThrowf(TEXT("The plane misses all selected brushes"));
    Clip.Clear();
}

static void FlipClipPlane(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    Editor.Mouse->ClipPlane.Flip();
}
// Removes the clip markers. It is no error if there are none, because windows also send this command before
// every save.
static void DropClipPlane(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    if (!Editor.Mouse->ClipPlane.GetMarkers().Num())
        return;
    Editor.Mouse->ClipPlane.Clear();
    Editor.RedrawViews(Editor.EditLevel);
}

static constexpr FEditorCommand Commands[] = {
    {TEXT("BRUSHCLIP"), CutBrushes<0>, LevelCommand, TEXT("Clip Brushes")},
    {TEXT("BRUSHCLIP SPLIT"), CutBrushes<1>, LevelCommand, TEXT("Split Brushes")},
    {TEXT("BRUSHCLIP FLIP"), FlipClipPlane, COMMAND_Redraws, nullptr},
    {TEXT("BRUSHCLIP DELETE"), DropClipPlane, 0, nullptr},
};
static const FEditorTables Tables(Commands);
