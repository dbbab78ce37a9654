// Creates the polygons of brushes from their descriptions in map texts, which are maps in text form. A
// description names one of these shapes: a box, a column, an extruded outline, or a sheet, which is a single
// polygon.

#include <algorithm>
#include <numbers>
#include "KvMapLinks.h"
#include "KvMapShape.h"

using FOutline = TArray<FVector>; // corners of an outline as X and Y; Z is unused

// Scale of textures that aren't fitted: a texture 256 texels wide covers 128 units.
constexpr FLOAT TexelsPerUnit = 2;

// ---- Dividing outlines into convex pieces ------------------------------------------------------------------

static FLOAT GetCrossProduct(const FVector& A, const FVector& B, const FVector& C)
{
    // Positive if the path from A over B to C turns left, negative if it turns right, and 0 if the
    // points are on one line. The value is twice the area of the triangle, which Extrude uses to
    // find the direction of an outline.
    return (B.X - A.X) * (C.Y - A.Y) - (B.Y - A.Y) * (C.X - A.X);
}

// Expects a counter-clockwise outline, in which a right turn is a dent. Corners on a straight edge
// give 0 and are allowed.
static UBOOL IsConvex(const FOutline& Outline)
{
    for (INT i = 0; i < Outline.Num(); i++)
        if (GetCrossProduct(Outline(i), Outline((i + 1) % Outline.Num()), Outline((i + 2) % Outline.Num())) <
            0)
            return 0;
    return 1;
}

// Returns whether corner i of a counter-clockwise outline can be cut off: no other corner lies in the
// triangle with its neighbours.
static UBOOL IsEar(const FOutline& Outline, INT i)
{
    const INT Num = Outline.Num();
    const FVector &A = Outline((i + Num - 1) % Num), &B = Outline(i), &C = Outline((i + 1) % Num);
    if (GetCrossProduct(A, B, C) <= 0)
        return 0;
    // Points on the triangle's border count as inside. In the L-shape (0,0) (2,0) (2,1) (1,1)
    // (1,2) (0,2), corner (0,0) is no ear, because (1,1) lies exactly on the line between its
    // neighbours (0,2) and (2,0). Corner (2,0) is one. The triangle's own corners are skipped by
    // position, as they would otherwise always block it.
    for (const FVector& P : Outline)
        if (P != A && P != B && P != C && GetCrossProduct(A, B, P) >= 0 && GetCrossProduct(B, C, P) >= 0 &&
            GetCrossProduct(C, A, P) >= 0)
            return 0;
    return 1;
}

// Divides an outline into convex pieces with at most FPoly::MAX_VERTICES corners.
static TArray<FOutline> Divide(FOutline Outline)
{
    TArray<FOutline> Pieces;
    if (IsConvex(Outline) && Outline.Num() <= FPoly::MAX_VERTICES)
    {
        Pieces.AddItem(Outline);
        return Pieces;
    }
    // Cuts off one ear after the other until two corners are left, so an outline with n corners
    // gives n - 2 triangles; the L-shape with six corners gives four. This also handles convex
    // outlines that have too many corners for one polygon.
    while (Outline.Num() >= 3)
    {
        INT Ear = 0;
        while (Ear < Outline.Num() && !IsEar(Outline, Ear))
            Ear++;
        if (Ear == Outline.Num())
            appThrowf(TEXT("the outline crosses itself"));
        FOutline& Piece = Pieces(Pieces.AddItem(FOutline()));
        // Adds the corner before the ear, the ear and the corner after it, which keeps the
        // direction of the outline. Starting at Num - 1 instead of -1 keeps the index from getting
        // negative.
        for (INT i = Outline.Num() - 1; i <= Outline.Num() + 1; i++)
            Piece.AddItem(Outline((Ear + i) % Outline.Num()));
        Outline.Remove(Ear);
    }
    return Pieces;
}

// ---- Solids and sheets -------------------------------------------------------------------------------------

static void AddPoly(TArray<FPoly>& Polys, const TArray<FVector>& Corners)
{
    // Corners without an area have no normal, so such a polygon is left out rather than reported.
    FPoly Poly(Corners);
    if (!Poly.CalcNormal(1))
        Polys.AddItem(Poly);
}

// Extrudes an outline along the third axis. ToWorld converts a corner and its distance along that axis to
// world coordinates.
template<class TToWorld>
static TArray<FPoly> Extrude(FOutline Outline, FLOAT From, FLOAT To, TToWorld ToWorld)
{
    // Sums up a fan of triangles from the first corner. Parts outside a dent are counted
    // negatively, so the sign of the sum gives the direction of the whole outline.
    FLOAT Area = 0;
    for (INT i = 1; i + 1 < Outline.Num(); i++)
        Area += GetCrossProduct(Outline(0), Outline(i), Outline(i + 1));
    if (Outline.Num() < 3 || Area == 0 || From == To)
        appThrowf(TEXT("the shape holds no space"));
    // IsConvex, IsEar and the order of the side corners below all rely on a counter-clockwise
    // outline, but the text may list the corners in either direction.
    if (Area < 0)
        std::reverse(Outline.begin(), Outline.end());

    TArray<FPoly> Polys;
    for (const FOutline& Piece : Divide(Outline))
    {
        TArray<FVector> Near, Far;
        for (INT i = 0; i < Piece.Num(); i++)
        {
            Near.AddItem(ToWorld(Piece(i), Min(From, To)));
            Far.AddItem(ToWorld(Piece(i), Max(From, To)));
        }
        // The near end faces the opposite way to the far end, so its corners run backwards. Min
        // and Max make the result independent of the order of From and To.
        std::reverse(Near.begin(), Near.end());
        AddPoly(Polys, Near);
        AddPoly(Polys, Far);
    }
    // The sides follow the whole outline and not the pieces, so no walls arise along the cuts
    // inside the shape. A box gets two ends and four sides.
    for (INT i = 0; i < Outline.Num(); i++)
    {
        const FVector &A = Outline(i), &B = Outline((i + 1) % Outline.Num());
        TArray<FVector> Side;
        Side.AddItem(ToWorld(A, Min(From, To)));
        Side.AddItem(ToWorld(B, Min(From, To)));
        Side.AddItem(ToWorld(B, Max(From, To)));
        Side.AddItem(ToWorld(A, Max(From, To)));
        AddPoly(Polys, Side);
    }

    // Normals must point outwards, also if ToWorld mirrors the shape: it does so for outlines along Y.
    const FVector Origin = ToWorld(FVector(0, 0, 0), 0), U = ToWorld(FVector(1, 0, 0), 0) - Origin,
                  V = ToWorld(FVector(0, 1, 0), 0) - Origin, Along = ToWorld(FVector(0, 0, 0), 1) - Origin;
    // The sign tells whether the three axes keep their handedness. For an outline along Y, U is
    // (1,0,0), V is (0,0,1) and Along is (0,1,0), which gives -1, so each polygon is turned round.
    if (((U ^ V) | Along) < 0)
        for (FPoly& Poly : Polys)
            Poly.Reverse();
    return Polys;
}

// The two corners can be any opposite ones. If they give a clockwise outline, Extrude reverses it.
static FOutline MakeRectangle(FLOAT X1, FLOAT Y1, FLOAT X2, FLOAT Y2)
{
    FOutline Outline;
    for (const FVector& Corner :
         {FVector(X1, Y1, 0), FVector(X2, Y1, 0), FVector(X2, Y2, 0), FVector(X1, Y2, 0)})
        Outline.AddItem(Corner);
    return Outline;
}

static FVector ToWorldUpright(const FVector& Corner, FLOAT Height)
{
    return FVector(Corner.X, Corner.Y, Height);
}

static TArray<FPoly> MakeColumn(const TArray<FLOAT>& Numbers)
{
    constexpr INT NumSides = 8;
    if (Numbers.Num() != 5)
        appThrowf(TEXT("a column has X, Y, radius, bottom and top"));
    FOutline Outline;
    for (INT i = 0; i < NumSides; i++)
    {
        // The half step turns flat sides, not corners, towards the X and Y axes: the corners are
        // at 22.5, 67.5 degrees and so on. The radius reaches to the corners, so with radius 100
        // the flat sides are about 92.4 units from the middle.
        const DOUBLE Angle = (i + 0.5) * 2 * std::numbers::pi / NumSides;
        Outline.AddItem(FVector(FLOAT(Numbers(0) + Numbers(2) * appCos(Angle)),
                                FLOAT(Numbers(1) + Numbers(2) * appSin(Angle)), 0));
    }
    return Extrude(Outline, Numbers(3), Numbers(4), ToWorldUpright);
}

static TArray<FPoly> MakeOutline(const FMapLine& Line, const TArray<FLOAT>& Numbers)
{
    if (Numbers.Num() % 2)
        appThrowf(TEXT("an outline has two numbers for each corner"));
    FOutline Outline;
    for (INT i = 0; i < Numbers.Num(); i += 2)
        Outline.AddItem(FVector(Numbers(i), Numbers(i + 1), 0));
    // The first axis with two numbers is the direction of extrusion, and they are its range. The
    // outline's number pairs then mean Y and Z for X, X and Z for Y, or X and Y for Z.
    for (const TCHAR* Axis : {TEXT("X"), TEXT("Y"), TEXT("Z")})
        if (const TArray<FLOAT> Range = Line.GetNumbers(Axis); Range.Num() == 2)
            return Extrude(Outline, Range(0), Range(1),
                           [Axis](const FVector& Corner, FLOAT Along)
                           {
                               return *Axis == 'X'   ? FVector(Along, Corner.X, Corner.Y)
                                      : *Axis == 'Y' ? FVector(Corner.X, Along, Corner.Y)
                                                     : FVector(Corner.X, Corner.Y, Along);
                           });
    appThrowf(TEXT("an outline needs X, Y or Z with two numbers"));
}

// Creates a single polygon from a box that is flat along one axis.
static TArray<FPoly> MakeSheet(const TArray<FLOAT>& Box)
{
    // The caller must have checked that there are six numbers. The corners go round the rectangle
    // from A over B: for (0,0,0) and (4,0,2), they are (0,0,0), (4,0,0), (4,0,2) and (0,0,2).
    const FVector A(Box(0), Box(1), Box(2)), B(Box(3), Box(4), Box(5));
    TArray<FVector> Corners;
    Corners.AddItem(A);
    Corners.AddItem(A.Z == B.Z   ? FVector(B.X, A.Y, A.Z)
                    : A.X == B.X ? FVector(A.X, B.Y, A.Z)
                                 : FVector(B.X, A.Y, A.Z));
    Corners.AddItem(B);
    Corners.AddItem(A.Z == B.Z ? FVector(A.X, B.Y, A.Z) : FVector(A.X, A.Y, B.Z));
    TArray<FPoly> Polys;
    AddPoly(Polys, Corners);
    // A box that is flat along two axes is only a line, which AddPoly has left out. One that is
    // flat along none would give corners that aren't in one plane.
    if (!Polys.Num() || (A.X != B.X && A.Y != B.Y && A.Z != B.Z))
        appThrowf(TEXT("a sheet is flat along one axis"));
    return Polys;
}

// ---- Polygon flags, textures and shapes --------------------------------------------------------------------

DWORD ReadPolyFlags(const FString& Text)
{
    // DescribePolygon writes the flags as a signed number, so a set highest bit appears as a minus
    // sign. The cast restores the same bits.
    if (appIsDigit((*Text)[0]) || (*Text)[0] == '-')
        return DWORD(appAtoi(*Text));
    static constexpr struct
    {
        const TCHAR* Name;
        DWORD Flag;
    } Names[] = {
        {TEXT("Invisible"), PF_Invisible},
        {TEXT("Masked"), PF_Masked},
        {TEXT("Translucent"), PF_Translucent},
        {TEXT("ForceViewZone"), PF_ForceViewZone},
        {TEXT("Modulated"), PF_Modulated},
        {TEXT("FakeBackdrop"), PF_FakeBackdrop},
        {TEXT("TwoSided"), PF_TwoSided},
        {TEXT("U-Pan"), PF_AutoUPan},
        {TEXT("V-Pan"), PF_AutoVPan},
        {TEXT("NoSmooth"), PF_NoSmooth},
        {TEXT("SpecialPoly"), PF_Mountable},
        {TEXT("SmallWavy"), PF_SmallWavy},
        {TEXT("LowShadowDetail"), PF_LowShadowDetail},
        {TEXT("DirtyShadows"), PF_DirtyShadows},
        {TEXT("BrightCorners"), PF_BrightCorners},
        {TEXT("SpecialLit"), PF_SpecialLit},
        {TEXT("NoBoundsReject"), PF_NoBoundsReject},
        {TEXT("Unlit"), PF_Unlit},
        {TEXT("HighShadowDetail"), PF_HighShadowDetail},
        {TEXT("Portal"), PF_Portal},
        {TEXT("Mirror"), PF_Mirror},
        {TEXT("Semisolid"), PF_Semisolid},
        {TEXT("NotSolid"), PF_NotSolid},
    };
    DWORD Flags = 0;
    FString Rest = Text, Word;
    while (Rest.Len())
    {
        // Split fails at the last word, as no comma follows it. Spaces aren't removed, so a space
        // after a comma makes the next name unknown. An empty text gives no flags.
        if (!Rest.Split(TEXT(","), &Word, &Rest))
        {
            Word = Rest;
            Rest.Empty();
        }
        const auto* Found = std::find_if(std::begin(Names), std::end(Names),
                                         [&](const auto& Name) { return Word == Name.Name; });
        if (Found == std::end(Names))
            appThrowf(TEXT("there is no flag %s"), *Word);
        Flags |= Found->Flag;
    }
    return Flags;
}

UTexture* FindTexture(const FString& Name)
{
    // No name and None both mean a polygon without texture, while a name that can't be found is an
    // error.
    if (!Name.Len() || Name == TEXT("None"))
        return nullptr;
    UTexture* Texture = static_cast<UTexture*>(FindByText(UTexture::StaticClass(), Name));
    if (!Texture)
        appThrowf(TEXT("there is no texture %s"), *Name);
    return Texture;
}

// Needs the normal and at least one vertex. U and V are world axes chosen by the largest part of
// the normal, so textures aren't turned on sloped faces. On walls, V points down and U to the
// viewer's right: a face with normal (0,-1,0) is seen from outside along +Y, so U is (-1,0,0). In
// a room, the viewer looks along the normal instead.
void AlignTexture(FPoly& Poly, UBOOL IsRoom, UBOOL IsFitted)
{
    const FVector Normal(std::abs(Poly.Normal.X), std::abs(Poly.Normal.Y), std::abs(Poly.Normal.Z));
    const FVector Look = IsRoom ? Poly.Normal : -Poly.Normal; // view direction towards the face
    FVector U(1, 0, 0), V(0, 0, -1);
    if (Normal.Z > Normal.X && Normal.Z > Normal.Y)
        V = FVector(0, 1, 0);
    else if (Normal.X > Normal.Y)
        U = FVector(0, Look.X > 0 ? 1.f : -1.f, 0);
    else
        U = FVector(Look.Y > 0 ? -1.f : 1.f, 0, 0);
    Poly.TextureU = U * TexelsPerUnit;
    Poly.TextureV = V * TexelsPerUnit;
    // Fitting needs the size of the texture, so a face without one is aligned to the world.
    if (!IsFitted || !Poly.Texture)
    {
        // Textures repeat, and 2048 is a multiple of every texture size. So the texture's offset can be
        // reduced by multiples of 2048 without moving the texture. The result fits into 16 bits.
        constexpr INT MaxTexels = 2048;
        Poly.Base = Poly.Vertex[0];
        // The pan cancels the offset of Base, so the texture depends on the world position alone
        // and continues across neighbouring faces in one plane. For example, a Base.X of 1500
        // along U gives 3000 texels, and a pan of 952.
        Poly.PanU = SWORD(appRound(Poly.Base | Poly.TextureU) % MaxTexels);
        Poly.PanV = SWORD(appRound(Poly.Base | Poly.TextureV) % MaxTexels);
        return;
    }
    // Finds the lowest and highest positions along U and V. The axes are perpendicular and have
    // length 1, so moving Low or High along one doesn't change its position along the other.
    FVector Low = Poly.Vertex[0], High = Low;
    for (INT i = 1; i < Poly.NumVertices; i++)
        for (const FVector& Axis : {U, V})
        {
            const FLOAT Position = Poly.Vertex[i] | Axis;
            if (Position < (Low | Axis))
                Low += Axis * (Position - (Low | Axis));
            if (Position > (High | Axis))
                High += Axis * (Position - (High | Axis));
        }
    Poly.Base = Low;
    // Stretches the texture over the face exactly once: 256 texels on 64 units give 4 texels per
    // unit. The extents can't be 0 for a face with an area, as its normal would then point along U
    // or V.
    Poly.TextureU = U * (Poly.Texture->USize / ((High - Low) | U));
    Poly.TextureV = V * (Poly.Texture->VSize / ((High - Low) | V));
}

EMapOperation ReadOperation(const FMapLine& Line)
{
    // The position of the word in the list is cast, so the list must keep the order of the values
    // in EMapOperation.
    return EMapOperation(Line.GetChoice(TEXT("Operation"), {TEXT("Add"), TEXT("Subtract"), TEXT("Sheet")}));
}

TArray<FPoly> MakeShape(const FMapLine& Line)
{
    const TArray<FLOAT> Box = Line.GetNumbers(TEXT("Box")), Column = Line.GetNumbers(TEXT("Column")),
                        Outline = Line.GetNumbers(TEXT("Outline"));
    const EMapOperation Operation = ReadOperation(Line);
    const UBOOL IsSheet = Operation == EMapOperation::Sheet, IsRoom = Operation == EMapOperation::Subtract;
    const UBOOL IsFitted = Line.GetChoice(TEXT("Fit"), {TEXT("False"), TEXT("True")});
    TArray<FPoly> Polys;
    // If several shapes are given, a box comes before a column, and a column before an outline.
    // Without any, the result is empty.
    if (Box.Num() && Box.Num() != 6)
        appThrowf(TEXT("a box has two corners of three numbers each"));
    if (Box.Num())
        Polys = IsSheet
                    ? MakeSheet(Box)
                    : Extrude(MakeRectangle(Box(0), Box(1), Box(3), Box(4)), Box(2), Box(5), ToWorldUpright);
    else if (Column.Num())
        Polys = MakeColumn(Column);
    else if (Outline.Num())
        Polys = MakeOutline(Line, Outline);

    const FString Texture = Line.Get(TEXT("Texture")), Flags = Line.Get(TEXT("Flags"));
    for (FPoly& Poly : Polys)
    {
        const FLOAT Up = IsRoom ? -Poly.Normal.Z : Poly.Normal.Z; // faces of a room are seen from inside
        // The limit 0.5 is a slope of 60 degrees, so a ramp of 45 degrees, with about 0.71, is
        // still a floor.
        const TCHAR* Kind = Up > 0.5f ? TEXT("Floor") : Up < -0.5f ? TEXT("Ceiling") : TEXT("Wall");
        Poly.Texture = FindTexture(Line.Get(Kind, *Texture));
        // A face kind with its own texture doesn't inherit the general flags, which belong to the
        // general texture. With Flags=Masked and a Floor texture, the floor is masked only if
        // FloorFlags says so.
        const TCHAR* Default = Line.Find(Kind) ? TEXT("") : *Flags;
        Poly.PolyFlags = ReadPolyFlags(Line.Get(*(FString(Kind) + TEXT("Flags")), Default)) |
                         (IsSheet ? DWORD(PF_NotSolid) : 0);
        Poly.ItemName = FName(Kind);
        // Must come after the texture is set, because fitting reads its size.
        AlignTexture(Poly, IsRoom, IsFitted);
    }
    return Polys;
}
