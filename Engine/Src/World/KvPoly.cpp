// Editable polygons: maintenance and splitting.

#include <cfloat>
#include "Engine.h"

// Builds, cleans up, transforms, splits, compares and stores polygons, which are a fixed array of
// corners with a normal and texture axes. The order of the corners and Normal must describe the
// same side, so code that flips or mirrors a polygon keeps them in step. Fix merges coinciding
// corners and sets NumVertices to 0 when fewer than three remain, which Finalize and
// SplitWithPlane use to detect collapsed polygons. Both plane splitters measure the distance of
// each corner, classify the polygon, and build the parts only if output polygons were passed.
void FPoly::Init()
{
    Base = Normal = TextureU = TextureV = FVector(0.f);
    PolyFlags = 0;
    Actor = nullptr;
    Texture = nullptr;
    ItemName = NAME_None;
    NumVertices = 0;
    iLink = iBrushPoly = INDEX_NONE;
    PanU = PanV = 0;
    Spare0 = INDEX_NONE;
    Spare1 = 0;
}

FPoly::FPoly(std::span<const FVector> Corners)
{
    Init();
    for (const FVector& Corner : Corners)
        Vertex[NumVertices++] = Corner;
    Base = Vertex[0];
}

// ---- Geometry and validation -------------------------------------------------------------------------------

static void ReverseOrder(FPoly& Poly)
{
    for (INT i = 0; i < Poly.NumVertices / 2; i++)
        std::swap(Poly.Vertex[i], Poly.Vertex[Poly.NumVertices - 1 - i]);
}

void FPoly::Reverse()
{
    Normal = -Normal;
    ReverseOrder(*this);
}

static UBOOL PointsAreSame(const FVector& A, const FVector& B)
{
    constexpr FLOAT Threshold = 0.002f;
    return std::fabs(A.X - B.X) < Threshold && std::fabs(A.Y - B.Y) < Threshold &&
           std::fabs(A.Z - B.Z) < Threshold;
}

INT FPoly::Fix()
{
    guard(FPoly::Fix);
    // The first corner is compared with the last one, because the polygon is closed. Max keeps the
    // index at 0 for an empty polygon.
    FVector Last = Vertex[Max(NumVertices - 1, 0)];
    INT Kept = 0;
    for (INT i = 0; i < NumVertices; i++)
    {
        if (PointsAreSame(Vertex[i], Last))
        {
            GLog->Logf(NAME_Warning, TEXT("FPoly::Fix: Collapsed a point"));
            continue;
        }
        // Moves the kept corners down in place. Kept is at most i, so no corner is overwritten
        // before it is read.
        Last = Vertex[Kept++] = Vertex[i];
    }
    return NumVertices = Kept >= 3 ? Kept : 0;
    unguard;
}

// Returns a vector along the polygon's normal whose length is twice the polygon's area
static FVector AreaVector(const FPoly& Poly)
{
    FVector Sum(0.f);
    for (INT i = 2; i < Poly.NumVertices; i++)
        Sum += (Poly.Vertex[i - 1] - Poly.Vertex[0]) ^ (Poly.Vertex[i] - Poly.Vertex[0]);
    return Sum;
}

FLOAT FPoly::Area() const
{
    guard(FPoly::Area);
    FLOAT Sum = 0.f;
    // Adds the cross products of a fan of triangles around corner 0, so the result is twice the
    // area: a square with side 1 gives 1 + 1 = 2.
    for (INT i = 2; i < NumVertices; i++)
        Sum += ((Vertex[i - 1] - Vertex[0]) ^ (Vertex[i] - Vertex[0])).Size();
    return Sum;
    unguard;
}

INT FPoly::CalcNormal(UBOOL bSilent)
{
    guard(FPoly::CalcNormal);
    Normal = AreaVector(*this);
    // The vector's length is twice the area, so this rejects areas below 0.005. Normal then keeps
    // the tiny vector, whose size Finalize reports.
    if (Normal.SizeSquared() < 0.0001f)
    {
        if (!bSilent)
            GLog->Logf(NAME_Warning, TEXT("FPoly::CalcNormal: Zero-area polygon"));
        return 1;
    }
    Normal = Normal.UnsafeNormal();
    return 0;
    unguard;
}

// Reports an invalid polygon as a warning or as a fatal error.
template<class... T>
static INT FailFinalize(UBOOL NoError, const TCHAR* Format, const T&... Args)
{
    const FString Text = FString::Printf(Format, Args...);
    GLog->Log(NAME_Warning, *Text);
    if (!NoError)
        GError->Log(*Text);
    return -1;
}

// Returns 0 on success and -1 on failure. Fix has to run first, because it decides whether enough
// corners are left to compute a normal.
INT FPoly::Finalize(UBOOL NoError)
{
    guard(FPoly::Finalize);
    Fix();
    if (NumVertices < 3)
        return FailFinalize(NoError, TEXT("FPoly::Finalize: Not enough vertices (%i)"), NumVertices);
    if (Normal.IsZero() && CalcNormal())
        return FailFinalize(NoError, TEXT("FPoly::Finalize: Normalization failed, verts=%i, size=%f"),
                            NumVertices, Normal.Size());
    if (!TextureU.IsZero() || !TextureV.IsZero())
        return 0;
    // An edge too short to normalise leaves the axes zero, and the next corner is tried. With
    // normal (0, 0, 1) and corners (0, 0, 0) and (1, 0, 0), TextureU becomes (0, 1, 0) and
    // TextureV (-1, 0, 0).
    for (INT i = 1; i < NumVertices && (TextureU.IsZero() || TextureV.IsZero()); i++)
    {
        TextureU = ((Vertex[0] - Vertex[i]) ^ Normal).SafeNormal();
        TextureV = (Normal ^ TextureU).SafeNormal();
    }
    return 0;
    unguard;
}

// Shifts both arrays together, because side i must go on ending at corner i. A count of 0 also
// ends the loops in RemoveColinears.
static void RemoveVertex(FPoly& Poly, FVector* SideNormal, INT Index)
{
    for (INT i = Index; i < Poly.NumVertices - 1; i++)
    {
        Poly.Vertex[i] = Poly.Vertex[i + 1];
        SideNormal[i] = SideNormal[i + 1];
    }
    if (--Poly.NumVertices < 3)
        Poly.NumVertices = 0;
}

// Returns 1 if a convex polygon is left, and 0 if it collapsed or isn't convex. Corners may have
// been removed in either case. Normal must be set beforehand.
INT FPoly::RemoveColinears()
{
    guard(FPoly::RemoveColinears);
    FVector SideNormal[MAX_VERTICES];
    for (INT i = 0; i < NumVertices;)
    {
        const INT Previous = i ? i - 1 : NumVertices - 1;
        // Side i runs from the previous corner to corner i, and this vector points out of the
        // polygon within its plane. Normalize fails for a side without length, whose end corner is
        // then dropped.
        SideNormal[i] = (Vertex[i] - Vertex[Previous]) ^ Normal;
        if (SideNormal[i].Normalize())
            i++;
        else
            RemoveVertex(*this, SideNormal, i);
    }
    for (INT i = 0; i < NumVertices;)
    {
        const FVector Turn = SideNormal[i] - SideNormal[(i + 1) % NumVertices];
        if (Turn.MaxVal() < 0.0001f)
        {
            RemoveVertex(*this, SideNormal, i);
            continue;
        }
        // All corners of a convex polygon lie behind or on the plane through each side. Without
        // output polygons, SplitWithPlane just classifies.
        const INT Side = SplitWithPlane(Vertex[i], SideNormal[i], nullptr, nullptr);
        if (Side == SR_Front || Side == SR_Split)
            return 0; // the polygon isn't convex
        i++;
    }
    return NumVertices > 0;
    unguard;
}

// PreSubtract and PostAdd apply to positions but not to directions. A negative Orientation stands
// for a mirroring transformation, which turns the corner order around, so the order is reversed to
// match the normal again.
void FPoly::Transform(const FModelCoords& Coords, const FVector& PreSubtract, const FVector& PostAdd,
                      FLOAT Orientation)
{
    guard(FPoly::Transform);
    TextureU = TextureU.TransformVectorBy(Coords.VectorXform);
    TextureV = TextureV.TransformVectorBy(Coords.VectorXform);
    Base = (Base - PreSubtract).TransformVectorBy(Coords.PointXform) + PostAdd;
    for (INT i = 0; i < NumVertices; i++)
        Vertex[i] = (Vertex[i] - PreSubtract).TransformVectorBy(Coords.PointXform) + PostAdd;
    if (Orientation < 0.f)
        ReverseOrder(*this);
    Normal = Normal.TransformVectorBy(Coords.VectorXform).SafeNormal();
    unguard;
}

// ---- Splitting and clipping --------------------------------------------------------------------------------

static void AddVertex(FPoly* Poly, const FVector& Point)
{
    checktext(Poly->NumVertices < FPoly::MAX_VERTICES, "NumVertices<MAX_VERTICES");
    Poly->Vertex[Poly->NumVertices++] = Point;
}

// Writes the parts only if the polygon reaches past the threshold on both sides. Neither part may
// be this polygon, because its corners are still read after the parts have been emptied.
// PlaneNormal needs unit length for the thresholds to be distances.
INT FPoly::SplitWithPlane(const FVector& PlaneBase, const FVector& PlaneNormal, FPoly* FrontPoly,
                          FPoly* BackPoly, UBOOL VeryPrecise) const
{
    guard(FPoly::SplitWithPlane);
    checktext(NumVertices >= 3, "NumVertices>=3");
    checktext(NumVertices <= MAX_VERTICES, "NumVertices<=MAX_VERTICES");
    const FLOAT Threshold = VeryPrecise ? 0.01f : 0.25f;
    FLOAT Distance[MAX_VERTICES];
    FLOAT Largest = -FLT_MAX, Smallest = FLT_MAX;
    for (INT i = 0; i < NumVertices; i++)
    {
        Distance[i] = (Vertex[i] - PlaneBase) | PlaneNormal;
        Largest = Max(Largest, Distance[i]);
        Smallest = Min(Smallest, Distance[i]);
    }
    if (Largest < Threshold)
        return Smallest <= -Threshold ? SR_Back : SR_Coplanar;
    if (Smallest > -Threshold)
        return SR_Front;
    if (!FrontPoly)
        return SR_Split;

    *FrontPoly = *BackPoly = *this;
    FrontPoly->PolyFlags |= PF_Cut;
    BackPoly->PolyFlags |= PF_Cut;
    FrontPoly->NumVertices = BackPoly->NumVertices = 0;

    // When a polygon is split, a vertex close to the plane counts as being on the side of the previous
    // vertex.
    const auto SideOf = [&](INT i, UBOOL Running) -> UBOOL {
        return Distance[i] > Threshold ? 1 : Distance[i] < -Threshold ? 0 : Running;
    };
    // Goes round once to find the side of the last corner, which is the one before corner 0 in the
    // next loop.
    UBOOL IsFront = 0;
    for (INT i = 0; i < NumVertices; i++)
        IsFront = SideOf(i, IsFront);

    for (INT i = 0, Previous = NumVertices - 1; i < NumVertices; Previous = i++)
    {
        const UBOOL WasFront = std::exchange(IsFront, SideOf(i, IsFront));
        FPoly* Poly = IsFront ? FrontPoly : BackPoly;
        const FVector& From = Vertex[Previous];
        // If the side changes after a corner close to the plane, both parts share that corner and
        // no cut is computed. With distances 10, 0.1, -10, -10 the front part gets the cut between
        // corners 3 and 0, then 0 and 1; the back part gets the same cut, then 1, 2 and 3.
        if (IsFront != WasFront && Distance[Previous] >= -Threshold && Distance[Previous] < Threshold)
            AddVertex(Poly, From);
        else if (IsFront != WasFront)
        {
            const FVector Edge = Vertex[i] - From;
            // The fraction is the distance from From to the plane, divided by the distance the
            // edge covers. From -10 to 10 it is 10 / 20, so the cut is halfway.
            const FVector Cut = From + Edge * (((PlaneBase - From) | PlaneNormal) / (Edge | PlaneNormal));
            AddVertex(FrontPoly, Cut);
            AddVertex(BackPoly, Cut);
        }
        AddVertex(Poly, Vertex[i]);
    }

    const INT FrontCount = FrontPoly->Fix(), BackCount = BackPoly->Fix();
    // Fix has emptied a part that was too thin, so the whole polygon is reported as lying on the
    // other side.
    if (FrontCount < 3)
    {
        GLog->Logf(NAME_Warning, TEXT("FPoly::SplitWithPlane: Ignored front sliver"));
        return SR_Back;
    }
    if (BackCount < 3)
    {
        GLog->Logf(NAME_Warning, TEXT("FPoly::SplitWithPlane: Ignored back sliver"));
        return SR_Front;
    }
    return SR_Split;
    unguard;
}

// The node must have a surface, which CheckLoaded doesn't demand of nodes without vertices.
INT FPoly::SplitWithNode(const UModel* Model, INT iNode, FPoly* FrontPoly, FPoly* BackPoly,
                         UBOOL VeryPrecise) const
{
    guard(FPoly::SplitWithNode);
    const FBspSurf& Surf = Model->Surfs(Model->Nodes(iNode).iSurf);
    return SplitWithPlane(Model->Points(Surf.iBase), Model->Vectors(Surf.iNormal), FrontPoly, BackPoly,
                          VeryPrecise);
    unguard;
}

// Uses the threshold only to classify. The cut itself is made at distance 0, and unlike
// SplitWithPlane this neither calls Fix on the parts nor sets PF_Cut.
INT FPoly::SplitWithPlaneFast(FPlane Plane, FPoly* FrontPoly, FPoly* BackPoly) const
{
    guard(FPoly::SplitWithPlaneFast);
    constexpr FLOAT Threshold = 0.25f;
    FLOAT Distance[MAX_VERTICES];
    UBOOL HasFront = 0, HasBack = 0;
    for (INT i = 0; i < NumVertices; i++)
    {
        Distance[i] = Plane.PlaneDot(Vertex[i]);
        HasFront |= Distance[i] > Threshold;
        HasBack |= Distance[i] < -Threshold;
    }
    if (!HasFront)
        return HasBack ? SR_Back : SR_Coplanar;
    if (!HasBack)
        return SR_Front;
    if (!FrontPoly)
        return SR_Split;

    for (FPoly* Part : {FrontPoly, BackPoly})
    {
        Part->NumVertices = 0;
        Part->Base = Base;
        Part->Normal = Normal;
        Part->PolyFlags = PolyFlags;
    }
    for (INT i = 0, Previous = NumVertices - 1; i < NumVertices; Previous = i++)
    {
        if ((Distance[i] >= 0.f) != (Distance[Previous] >= 0.f))
        {
            const FVector Edge = Vertex[i] - Vertex[Previous];
            const FVector Cut = Vertex[Previous] + Edge * (-Distance[Previous] / (FVector(Plane) | Edge));
            AddVertex(FrontPoly, Cut);
            AddVertex(BackPoly, Cut);
        }
        AddVertex(Distance[i] >= 0.f ? FrontPoly : BackPoly, Vertex[i]);
    }
    return SR_Split;
    unguard;
}

// Cuts from corner 0 to the middle corner, which both halves share. Six corners become 0, 1, 2, 3
// here and 3, 4, 5, 0 in OtherHalf. With fewer than four, one half would have less than three.
void FPoly::SplitInHalf(FPoly* OtherHalf)
{
    guard(FPoly::SplitInHalf);
    if (NumVertices < 4 || NumVertices > MAX_VERTICES)
        GError->Logf(TEXT("FPoly::SplitInHalf: %i Vertices"), NumVertices);
    const INT Middle = NumVertices / 2;
    *OtherHalf = *this;
    OtherHalf->NumVertices = 0;
    for (INT i = Middle; i < NumVertices; i++)
        AddVertex(OtherHalf, Vertex[i]);
    AddVertex(OtherHalf, Vertex[0]);
    NumVertices = Middle + 1;
    PolyFlags |= PF_Cut;
    OtherHalf->PolyFlags |= PF_Cut;
    unguard;
}

// Clips the polygon to the part in front of a plane. Returns the number of vertices left. Doesn't clip a
// polygon that has no room for another vertex, because clipping can add one.
INT FPoly::Split(const FVector& PlaneNormal, const FVector& PlaneBase, UBOOL NoOverflow)
{
    guard(FPoly::Split);
    const FPlane Plane(PlaneBase, PlaneNormal);
    // A result of 0 leaves the polygon itself unchanged, so callers must go by the return value
    // and not by NumVertices.
    if (NumVertices >= (NoOverflow ? MAX_VERTICES - 2 : MAX_VERTICES))
        return SplitWithPlaneFast(Plane, nullptr, nullptr) == SR_Back ? 0 : NumVertices;

    // Front starts as a copy because SplitWithPlaneFast sets only some members. The others, such
    // as Texture, would otherwise be lost in the assignment back.
    FPoly Front(*this), Back;
    switch (SplitWithPlaneFast(Plane, &Front, &Back))
    {
    case SR_Back: return 0;
    case SR_Split: *this = Front; break;
    }
    return NumVertices;
    unguard;
}

// ---- Comparison --------------------------------------------------------------------------------------------

UBOOL FPoly::IsCoplanar(const FPoly& Test) const
{
    // Planes that face opposite ways also count as coplanar, because fabs drops the sign. The
    // limit of 0.9999 allows an angle of about 0.8 degrees.
    return std::fabs((Base - Test.Base) | Normal) < 0.01f && std::fabs(Normal | Test.Normal) > 0.9999f;
}

UBOOL FPoly::Faces(const FPoly& Test) const
{
    if (IsCoplanar(Test))
        return 0;
    for (INT i = 0; i < Test.NumVertices; i++)
        if (!IsBackfaced(Test.Vertex[i]))
        {
            // This loop doesn't depend on i, so the first suitable corner of Test settles the
            // answer.
            for (INT j = 0; j < NumVertices; j++)
                if (Test.IsBackfaced(Vertex[j]))
                    return 1;
            return 0;
        }
    return 0;
}

// ---- Serialisation -----------------------------------------------------------------------------------------

FArchive& operator<<(FArchive& Ar, FPoly& Poly)
{
    guardtext("FPoly<<");
    Ar << AR_INDEX(Poly.NumVertices);
    // Resets the count before throwing, so that the polygon isn't left with a count beyond its
    // array. The message still shows the number read.
    if (Ar.IsLoading() && (Poly.NumVertices < 0 || Poly.NumVertices > FPoly::MAX_VERTICES))
        appThrowf(TEXT("A polygon has %i vertices"), std::exchange(Poly.NumVertices, 0));
    Ar << Poly.Base << Poly.Normal << Poly.TextureU << Poly.TextureV;
    for (INT i = 0; i < Poly.NumVertices; i++)
        Ar << Poly.Vertex[i];
    Ar << Poly.PolyFlags;
    if (Ar.IsLoading())
        Poly.PolyFlags &= ~PF_Transient;
    Ar << Poly.Actor << Poly.Texture << Poly.ItemName;
    Ar << AR_INDEX(Poly.iLink) << AR_INDEX(Poly.iBrushPoly) << Poly.PanU << Poly.PanV;
    return Ar;
    unguard;
}

void UPolys::Serialize(FArchive& Ar)
{
    guard(UPolys::Serialize);
    Super::Serialize(Ar);
    if (Ar.IsTrans())
        return;
    PolyArray.CountBytes(Ar);
    INT Num = PolyArray.Num(), Capacity = Num;
    Ar << Num << Capacity;
    if (Ar.IsLoading())
    {
        // Even a polygon without corners is stored with four vectors, so that is the least space
        // each one needs. The count is tested before memory is reserved for it.
        if (!Ar.CheckCount(Num, 4 * sizeof(FVector)))
            appThrowf(TEXT("%s is damaged"), GetFullName());
        PolyArray.Empty(Num);
        if (Num)
            PolyArray.AddZeroed(Num);
    }
    for (FPoly& Poly : PolyArray)
        Ar << Poly;
    unguard;
}

KV_IMPLEMENT_CLASS(UPolys)
