// Projects decals onto surfaces.

#include "Script/KvNativeFunction.h"
#include "Engine.h"
#include "Math/KvRandomDirection.h"

// ---- Finding surfaces --------------------------------------------------------------------------------------

static FPlane GetPlane(const UModel* Model, const FBspSurf& Surf)
{
    return FPlane(Model->Points(Surf.iBase), Model->Vectors(Surf.iNormal));
}

// Returns the point where a line intersects a plane; they must not be parallel
static FVector GetIntersection(const FPlane& Plane, const FVector& From, const FVector& Direction)
{
    return From - Direction * (Plane.PlaneDot(From) / (Plane | Direction));
}

// Returns the index of the first surface on a line, or -1
static INT FindSurface(UModel* Model, const FVector& From, const FVector& To)
{
    constexpr DWORD PassedNodes = NF_Masked | NF_Unseen;
    constexpr FLOAT Tolerance = 0.05f; // tolerance for points on the border between two BSP nodes
    FCheckResult Hit;
    if (Model->LineCheck(Hit, nullptr, To, From, FVector(0.f), PassedNodes) ||
        !Model->Nodes.IsValidIndex(Hit.Item))
        return INDEX_NONE;
    const FPlane& Plane = Model->Nodes(Hit.Item).Plane;
    // If the line begins in solid space, LineCheck reports the tree's root, which can be anywhere.
    if (Plane.PlaneDot(From) * Plane.PlaneDot(To) >= 0)
        return INDEX_NONE;
    Hit.Location = GetIntersection(Plane, From, To - From);
    Hit.Primitive = Model;
    const FBspNode* Node = Hit.BspNode(Tolerance);
    if (!Node || !Model->Surfs.IsValidIndex(Node->iSurf) ||
        (Model->Surfs(Node->iSurf).PolyFlags & (PF_AutoUPan | PF_AutoVPan)))
        return INDEX_NONE;
    return Node->iSurf;
}

// ---- Clipping against BSP nodes ----------------------------------------------------------------------------

// Keeps only the part of a polygon in front of the plane Edge.
static std::vector<FDecalPoint> Clip(const std::vector<FDecalPoint>& Points, const FPlane& Edge)
{
    std::vector<FDecalPoint> Kept;
    for (size_t i = 0; i < Points.size(); i++)
    {
        const FDecalPoint &P = Points[i], &Next = Points[(i + 1) % Points.size()];
        const FLOAT Here = Edge.PlaneDot(P.Location), There = Edge.PlaneDot(Next.Location);
        if (Here >= 0)
            Kept.push_back(P);
        if ((Here > 0 && There < 0) || (Here < 0 && There > 0))
        {
            const FLOAT Part = Here / (Here - There);
            Kept.push_back({P.Location + (Next.Location - P.Location) * Part, P.U + (Next.U - P.U) * Part,
                            P.V + (Next.V - P.V) * Part});
        }
    }
    return Kept;
}

std::vector<FDecalPoint> ClipDecal(const UModel& Model, const FDecal& Decal, INT iNode)
{
    guard(ClipDecal);
    const FBspNode& Node = Model.Nodes(iNode);
    const FVector& Normal = Model.Vectors(Model.Surfs(Node.iSurf).iNormal);
    std::vector<FDecalPoint> Points;
    for (INT i = 0; i < 4 && Node.NumVertices; i++)
        Points.push_back({Decal.Vertices[i], i == 1 || i == 2 ? 1.f : 0.f, i >= 2 ? 1.f : 0.f});
    for (INT i = 0; i < Node.NumVertices && Points.size() >= 3; i++)
    {
        const FVector &Corner = Model.GetCorner(Node, i), &Next = Model.GetCorner(Node, i + 1);
        Points = Clip(Points, FPlane(Corner, Normal ^ (Next - Corner)));
    }
    return Points.size() >= 3 ? Points : std::vector<FDecalPoint>();
    unguard;
}

// Lists the surface's BSP nodes that the decal overlaps.
static void CalcClippedNodes(const UModel& Model, const FBspSurf& Surf, FDecal& Decal)
{
    guard(CalcClippedNodes);
    for (const INT iNode : Surf.Nodes)
        if (!ClipDecal(Model, Decal, iNode).empty())
            Decal.Nodes.AddItem(iNode);
    unguard;
}

// ---- Attaching and detaching decals ------------------------------------------------------------------------

// Adds the decal to a surface, and returns its index in the surface's list. The list is grouped by texture,
// because decals with the same texture can be drawn together. In its group, the new decal becomes the first
// one, which is drawn last, on top of the others.
INT ADecal::AddTo(INT iSurf)
{
    TArray<FDecal>& Decals = XLevel->Model->Surfs(iSurf).Decals;
    INT Position = 0;
    while (Position < Decals.Num() && !(Decals(Position).Actor && Decals(Position).Actor->Texture == Texture))
        Position++;
    Decals.Insert(Position);
    Decals(Position).Actor = this;
    SurfList.AddItem(iSurf);
    return Position;
}

// Returns the vectors from the centre of a decal's square to its first two corners
static void GetDiagonals(const FVector& Normal, FVector Direction, const FVector& ToBase, FVector& First,
                         FVector& Second)
{
    UBOOL IsRandom = Direction.IsZero();
    if (IsRandom)
        Direction = GetRandomDirection();
    FVector Up = Direction - Normal * (Direction | Normal);
    if (!IsRandom && Up.MaxVal() < 0.0001f)
    {
        IsRandom = 1;
        Up = ToBase - Normal * (ToBase | Normal);
    }
    if (!Up.Normalize())
        Normal.FindBestAxisVectors(Up, Second);
    const FVector Side = Up ^ Normal;
    First = IsRandom ? Up : (Up + Side).SafeNormal();
    Second = IsRandom ? Side : (Up - Side).SafeNormal();
}

UTexture* ADecal::Attach(FLOAT TraceDistance, FVector Direction)
{
    guard(ADecal::Attach);
    const UClient* Client = XLevel && XLevel->Engine ? XLevel->Engine->Client : nullptr;
    if (!Client || !Client->Decals)
        return nullptr;
    if (!Texture)
    {
        GLog->Log(TEXT("AttachDecal: No Texture"));
        return nullptr;
    }
    MultiDecalLevel = Clamp(MultiDecalLevel, 0, 4);
    UModel* Model = XLevel->Model;
    const FVector TraceVector = Rotation.Vector() * -TraceDistance;
    const INT iSurf = FindSurface(Model, Location, Location + TraceVector);
    if (iSurf == INDEX_NONE)
        return nullptr;
    FBspSurf& Surf = Model->Surfs(iSurf);
    const FPlane Plane = GetPlane(Model, Surf);
    if ((Plane | TraceVector) == 0)
        return nullptr;

    const FVector Middle = GetIntersection(Plane, Location, TraceVector);
    FVector First, Second;
    GetDiagonals(Plane, Direction, Model->Points(Surf.iBase) - Middle, First, Second);
    const FLOAT HalfDiagonal = DrawScale * FLOAT(Texture->USize) * std::sqrt(0.5f);
    const FVector Corners[4] = {Middle + First * HalfDiagonal, Middle + Second * HalfDiagonal,
                                Middle - First * HalfDiagonal, Middle - Second * HalfDiagonal};
    FDecal& Decal = Surf.Decals(AddTo(iSurf));
    std::copy(Corners, Corners + 4, Decal.Vertices);
    CalcClippedNodes(*Model, Surf, Decal);
    SpreadFrom(iSurf, Corners);
    return Surf.Texture;
    unguard;
}

// Looks for other surfaces at points all over the decal's square, and adds the decal to those with a similar
// slope.
void ADecal::SpreadFrom(INT iSurf, const FVector Corners[4])
{
    constexpr FLOAT Depth = 50, LeastCosine = 0.7f;
    UModel* Model = XLevel->Model;
    const FVector Normal = Model->Vectors(Model->Surfs(iSurf).iNormal).SafeNormal();
    const FVector Edge1 = Corners[1] - Corners[0], Edge2 = Corners[3] - Corners[0];
    const INT Count = MultiDecalLevel;
    for (INT i = 0; i < Count * Count; i++)
    {
        const FVector Point = Corners[0] + Edge1 * (FLOAT(i / Count + 1) / FLOAT(Count)) +
                              Edge2 * (FLOAT(i % Count + 1) / FLOAT(Count));
        const INT iOther = FindSurface(Model, Point + Normal * Depth, Point - Normal * Depth);
        if (iOther == INDEX_NONE || SurfList.IndexOf(iOther) != INDEX_NONE)
            continue;
        FBspSurf& Other = Model->Surfs(iOther);
        const FPlane Plane = GetPlane(Model, Other);
        const FLOAT Cosine = Normal | Plane.SafeNormal();
        if (std::abs(Cosine) <= LeastCosine)
            continue;

        // Moves the decal's corner onto the other surface, as if the decal were folded over the common edge.
        FDecal& Decal = Other.Decals(AddTo(iOther));
        for (INT k = 0; k < 4; k++)
        {
            const FVector Along = GetIntersection(Plane, Corners[k], Normal),
                          Across = GetIntersection(Plane, Corners[k], Plane);
            const FLOAT Change = ((Corners[k] - Along).Size() - (Corners[k] - Across).Size()) / Cosine;
            Decal.Vertices[k] = Across - (Across - Along).SafeNormal() * Change;
        }
        CalcClippedNodes(*Model, Other, Decal);
    }
}

void ADecal::Detach()
{
    guard(ADecal::Detach);
    for (; SurfList.Num(); SurfList.Remove(SurfList.Num() - 1))
    {
        UModel* Model = XLevel ? XLevel->Model : nullptr;
        // skips surfaces that no longer exist, because the level was rebuilt
        if (!Model || !Model->Surfs.IsValidIndex(SurfList.Last()))
            continue;
        TArray<FDecal>& Decals = Model->Surfs(SurfList.Last()).Decals;
        for (INT i = 0; i < Decals.Num(); i++)
            if (Decals(i).Actor == this)
            {
                Decals.Remove(i);
                break;
            }
    }
    unguard;
}

void ADecal::Destroy()
{
    guard(ADecal::Destroy);
    Detach();
    Super::Destroy();
    unguard;
}

KV_FUNCTION(UTexture*, ADecal, AttachDecal, (FLOAT TraceDistance, std::optional<FVector> DecalDir))
{
    return Attach(TraceDistance, DecalDir.value_or(FVector(0.f)));
}

KV_FUNCTION(void, ADecal, DetachDecal, ())
{
    Detach();
}
