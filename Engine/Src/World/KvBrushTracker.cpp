// Adds moving brushes to the level's BSP tree, and removes them.

#include <unordered_map>
#include <vector>
#include "Engine.h"
#include "World/KvNodeFlags.h"

class FMovingBrushTracker : public FMovingBrushTrackerBase
{
public:
    explicit FMovingBrushTracker(ULevel* InLevel);
    ~FMovingBrushTracker() override;
    void Update(AActor* Actor) override;
    void Flush(AActor* Actor) override;
    UBOOL IsMovingSurf(INT iSurf) override { return iSurf >= iTopSurf; }
    void CountBytes(FArchive& Ar) override;

private:
    // A mover's data in the level's model: one permanent surface for each polygon, and a linked list of BSP
    // nodes
    struct FMover
    {
        const UModel* Brush = nullptr;
        INT NumPolys = 0;
        INT iFirstSurf = INDEX_NONE;
        INT iFirstNode = INDEX_NONE;
        UBOOL IsInTree = 0;
        UBOOL IsGone = 0; // whether the mover was gone when its nodes were added
    };
    struct FNodeMap
    {
        AMover* Actor; // the mover to which the BSP node belongs; null for a free node
        INT iParent;   // index of the BSP node's parent node
    };

    // Functions that add whole movers to the BSP tree and remove them
    FMover& GetMover(AMover* Actor);
    void SetupActorBrush(AMover* Actor, FMover& Mover);
    void QueueForUpdate(AMover* Actor);
    void ProcessQueue();
    void QueueMoversBelow(AMover* Actor);
    void AddToTree(AMover* Actor);
    void RemoveFromTree(AMover* Actor);
    void ForceGroupFlush(INT iNode);

    // Functions that add a mover's polygons to the BSP tree
    void Filter(INT iSurf, INT iNode, INT iPlane, FPoly Poly, UBOOL Outside);
    UBOOL IsInHull(INT iNode, INT Side) const;
    void AddPolyFragment(INT iSurf, INT iParent, INT iPlane, INT Side, const FPoly& Poly, UBOOL Outside);
    INT FindNode();
    INT FindVerts(INT Num);
    INT NewPoint(const FVector& Point);

    // These functions take indexes of the model's arrays. NodeMaps and VertMaps begin with the tracker's first
    // node and vertex.
    FNodeMap& MapOfNode(INT iNode) { return NodeMaps(iNode - iOriginalTopNode); }
    AMover*& OwnerOfVert(INT iVert) { return VertMaps(iVert - iTopVert); }
    // The nodes of a mover form a linked list. They store its links in iRenderBox, which has no other use there.
    INT& NextNodeOf(INT iNode) { return Model->Nodes(iNode).iRenderBox; }

    ULevel* Level;
    UModel* Model;
    // where the elements of the moving-brush tracker start in the model's arrays
    const INT iTopSurf, iTopVector, iTopPoint, iOriginalTopNode, iTopVert;
    std::unordered_map<const AActor*, FMover> Movers;
    std::vector<AMover*> UpdateList;

    // The mover that is being added to the BSP tree
    AMover* Actor = nullptr;
    FVector FilterNormal;
    INT* ChainTail = nullptr; // where to store the index of the next added BSP node

    // Owners of the BSP nodes, vertices and points that the moving-brush tracker added
    TArray<FNodeMap> NodeMaps;
    TArray<AMover*> VertMaps;
    TArray<INT> FreePoints;
    INT NextNode, NextVert; // where the search for free BSP nodes and vertices continues
};

FMovingBrushTrackerBase* GNewBrushTracker(ULevel* Level)
{
    guard(GNewBrushTracker);
    return new (appMalloc(sizeof(FMovingBrushTracker), TEXT("FMovingBrushTracker")))
        FMovingBrushTracker(Level);
    unguard;
}

// ---- Construction and destruction --------------------------------------------------------------------------

static FBspNode MakeUnusedNode()
{
    FBspNode Node{};
    Node.iSurf = Node.iPlane = Node.iCollisionHull = Node.iRenderBox = INDEX_NONE;
    Node.iChild[0] = Node.iChild[1] = Node.iLeaf[0] = Node.iLeaf[1] = INDEX_NONE;
    return Node;
}

// Extends the array to twice its size plus 512 elements, but at most to Limit. Returns the number of new
// elements.
template<class T>
static INT Expand(TTransArray<T>& Array, INT Limit)
{
    guard(ExpandDb);
    const INT Room = INT(Min<SQWORD>(SQWORD(Array.Num()) * 2 + 512, Limit)) - Array.Num();
    if (Room > 0)
        Array.AddZeroed(Room);
    Array.Shrink();
    return Max(Room, 0);
    unguard;
}

FMovingBrushTracker::FMovingBrushTracker(ULevel* InLevel)
    : Level(InLevel)
    , Model(Level->Model)
    , iTopSurf(Model->Surfs.Num())
    , iTopVector(Model->Vectors.Num())
    , iTopPoint(Model->Points.Num())
    , iOriginalTopNode(Model->Nodes.Num())
    , iTopVert(Model->Verts.Num())
    , NextNode(iOriginalTopNode)
    , NextVert(iTopVert)
{
    guard(FMovingBrushTracker::FMovingBrushTracker);
    // Appends unused nodes to the level's BSP tree. They will store the polygons of movers. A model without
    // nodes has no BSP tree, and gets no unused nodes: other code would take the first of them for the root
    // of a tree.
    if (iOriginalTopNode)
    {
        NodeMaps.AddZeroed(Expand(Model->Nodes, 65536));
        VertMaps.AddZeroed(Expand(Model->Verts, MAXINT));
        for (INT i = iOriginalTopNode; i < Model->Nodes.Num(); i++)
            Model->Nodes(i) = MakeUnusedNode();
    }
    Update(nullptr);
    Model->Vectors.Shrink();
    Model->Surfs.Shrink();
    if (!GIsEditor) // no log entry in the editor, which creates a moving-brush tracker for every frame
        GLog->Logf(NAME_Init, TEXT("Initialized moving brush tracker for %s"), Level->GetFullName());
    unguard;
}

template<class T>
static void Truncate(TTransArray<T>& Array, INT Num)
{
    Array.Remove(Num, Array.Num() - Num);
}

FMovingBrushTracker::~FMovingBrushTracker()
{
    guard(FMovingBrushTracker::~FMovingBrushTracker);
    Truncate(Model->Surfs, iTopSurf);
    Truncate(Model->Points, iTopPoint);
    Truncate(Model->Vectors, iTopVector);
    Truncate(Model->Nodes, iOriginalTopNode);
    Truncate(Model->Verts, iTopVert);
    for (FBspNode& Node : Model->Nodes)
        for (INT* Link : {&Node.iChild[0], &Node.iChild[1], &Node.iPlane})
            if (*Link >= iOriginalTopNode)
                *Link = INDEX_NONE;
    if (!GIsEditor)
        GLog->Logf(NAME_Init, TEXT("Shut down moving brush tracker for %s"), Level->GetFullName());
    unguard;
}

void FMovingBrushTracker::CountBytes(FArchive& Ar)
{
    guard(FMovingBrushTracker::CountBytes);
    NodeMaps.CountBytes(Ar);
    VertMaps.CountBytes(Ar);
    FreePoints.CountBytes(Ar);
    unguard;
}

// ---- Adding and removing movers ----------------------------------------------------------------------------

// Returns whether script has removed a mover, such as a wall that has been blown up. Its nodes aren't solid.
static UBOOL IsGone(const AMover* Mover)
{
    return Mover->bHidden && !Mover->bCollideActors;
}

// Returns the moving-brush tracker's data of a mover. Sets the data up if the mover is new, or if its brush
// or its number of polygons has changed. The data is found by the mover's address. A new mover can have the
// address of a destroyed one, and this check recognises that, too.
FMovingBrushTracker::FMover& FMovingBrushTracker::GetMover(AMover* Actor)
{
    FMover& Mover = Movers[Actor];
    if (Mover.Brush != Actor->Brush || Mover.NumPolys != Actor->Brush->Polys->PolyArray.Num())
        SetupActorBrush(Actor, Mover);
    return Mover;
}

void FMovingBrushTracker::SetupActorBrush(AMover* Actor, FMover& Mover)
{
    guard(FMovingBrushTracker::SetupActorBrush);
    checkthat(Actor);
    checktext(Actor->IsMovingBrush(), "Actor->IsMovingBrush()");
    TArray<FPoly>& Polys = Actor->Brush->Polys->PolyArray;
    Mover.Brush = Actor->Brush;
    Mover.NumPolys = Polys.Num();
    Mover.iFirstSurf = Model->Surfs.AddZeroed(Polys.Num());
    const INT iFirstVector = Model->Vectors.AddZeroed(3 * Polys.Num());
    for (INT i = 0; i < Polys.Num(); i++)
    {
        FPoly& Poly = Polys(i);
        Poly.iLink = Mover.iFirstSurf + i;
        FBspSurf& Surf = Model->Surfs(Poly.iLink);
        Surf.Texture = Poly.Texture;
        Surf.PolyFlags = Poly.PolyFlags & ~(PF_EditorMark1 | PF_Selected | PF_EditorMark2 | PF_Cut);
        if (Actor->bSpecialLit)
            Surf.PolyFlags |= PF_SpecialLit;
        Surf.iBase = NewPoint(Poly.Base);
        Surf.iNormal = iFirstVector + 3 * i;
        Surf.iTextureU = Surf.iNormal + 1;
        Surf.iTextureV = Surf.iNormal + 2;
        Surf.iLightMap = Poly.MoverLightMap();
        Surf.iBrushPoly = i;
        Surf.PanU = Poly.PanU;
        Surf.PanV = Poly.PanV;
        Surf.Actor = Actor;
    }
    unguard;
}

void FMovingBrushTracker::QueueForUpdate(AMover* Actor)
{
    if (Actor->bTrackerMark)
        return;
    Actor->bTrackerMark = 1;
    Actor->SavedPos = Actor->Location;
    Actor->SavedRot = Actor->Rotation;
    UpdateList.push_back(Actor);
}

void FMovingBrushTracker::Update(AActor* Actor)
{
    guard(FMovingBrushTracker::Update);
    if (AMover* Mover = Cast<AMover>(Actor))
    {
        // Script can still change an actor that it has just destroyed.
        if (!Mover->IsMovingBrush() || Mover->bDeleteMe)
            return;
        if (const FMover& Old = GetMover(Mover); !Old.IsInTree || Old.IsGone != IsGone(Mover) ||
                                                 !(Mover->Location == Mover->SavedPos) ||
                                                 !(Mover->Rotation == Mover->SavedRot))
            QueueForUpdate(Mover);
    }
    else
        for (AActor* Other : Level->Actors)
            if (AMover* Each = Cast<AMover>(Other); Each && Each->IsMovingBrush())
                QueueForUpdate(Each);

    ProcessQueue();
    unguard;
}

void FMovingBrushTracker::Flush(AActor* Actor)
{
    guard(FMovingBrushTracker::Flush);
    AMover* Mover = Cast<AMover>(Actor);
    if (!Mover || !Mover->IsMovingBrush())
        return;
    // Keeps this mover out of the queue. QueueMoversBelow puts movers into the queue, and ProcessQueue adds
    // each of them to the BSP tree again. But this mover must stay removed. The flag bTrackerMark normally
    // means that a mover is in the queue already, so QueueMoversBelow doesn't add it.
    Mover->bTrackerMark = 1;
    QueueMoversBelow(Mover);
    Mover->bTrackerMark = 0;
    RemoveFromTree(Mover);
    ProcessQueue();
    unguard;
}

// Queues all movers that have BSP nodes below the nodes of the mover Actor. Call this function before Actor's
// nodes are removed from the BSP tree. All nodes below them are then cut off from the tree, too, so
// ProcessQueue must add their movers again.
void FMovingBrushTracker::QueueMoversBelow(AMover* Actor)
{
    for (INT iNode = GetMover(Actor).iFirstNode; iNode != INDEX_NONE; iNode = NextNodeOf(iNode))
        ForceGroupFlush(iNode);
}

void FMovingBrushTracker::ProcessQueue()
{
    // The list grows in this loop: the movers that QueueMoversBelow adds can have others below them.
    for (size_t i = 0; i < UpdateList.size(); i++)
        QueueMoversBelow(UpdateList[i]);
    for (AMover* Mover : UpdateList)
        RemoveFromTree(Mover);
    while (!UpdateList.empty())
    {
        AMover* Mover = UpdateList.back();
        UpdateList.pop_back();
        Mover->bTrackerMark = 0;
        AddToTree(Mover);
    }
}

void FMovingBrushTracker::ForceGroupFlush(INT iNode)
{
    guard(FMovingBrushTracker::ForceGroupFlush);
    if (iNode == INDEX_NONE || (Model->Nodes(iNode).NodeFlags & NF_Moving))
        return;
    FBspNode& Node = Model->Nodes(iNode);
    Node.NodeFlags |= NF_Moving;
    ForceGroupFlush(Node.iChild[1]);
    ForceGroupFlush(Node.iChild[0]);
    ForceGroupFlush(Node.iPlane);
    if (AMover* Owner = iNode >= iOriginalTopNode ? MapOfNode(iNode).Actor : nullptr)
        QueueForUpdate(Owner);
    unguard;
}

void FMovingBrushTracker::RemoveFromTree(AMover* Actor)
{
    FMover& Mover = GetMover(Actor);
    Mover.IsInTree = 0;
    for (INT iNode = std::exchange(Mover.iFirstNode, INDEX_NONE); iNode != INDEX_NONE;
         iNode = NextNodeOf(iNode))
    {
        const FBspNode& Node = Model->Nodes(iNode);
        FNodeMap& Map = MapOfNode(iNode);
        FBspNode& Parent = Model->Nodes(Map.iParent);
        for (INT* Link : {&Parent.iChild[1], &Parent.iChild[0], &Parent.iPlane})
            if (*Link == iNode)
            {
                *Link = INDEX_NONE;
                break;
            }
        for (INT i = Node.iFirstVert; i < Node.iFirstVert + Node.NumVertices; i++)
        {
            FreePoints.AddItem(Model->Verts(i).iPoint);
            OwnerOfVert(i) = nullptr;
        }
        Map.Actor = nullptr;
        Model->Surfs(Node.iSurf).Nodes.RemoveItem(iNode);
    }
}

// Returns a coordinate system that moves and turns with a surface
static FCoords GetSurfCoords(const UModel& Model, const FBspSurf& Surf)
{
    const FVector &Normal = Model.Vectors(Surf.iNormal), &TextureU = Model.Vectors(Surf.iTextureU);
    const FVector Along = (TextureU - Normal * (TextureU | Normal)).SafeNormal();
    return FCoords(Model.Points(Surf.iBase), Normal, Along, Normal ^ Along);
}

void FMovingBrushTracker::AddToTree(AMover* InActor)
{
    Actor = InActor;
    FMover& Mover = GetMover(Actor);
    Mover.IsInTree = 1;
    Mover.IsGone = IsGone(Actor);
    FModelCoords Coords;
    const FLOAT Orientation = Actor->BuildCoords(&Coords, nullptr);
    std::vector<FPoly> Polys(Actor->Brush->Polys->PolyArray.begin(), Actor->Brush->Polys->PolyArray.end());
    std::vector<FVector> Corners;
    for (FPoly& Poly : Polys)
    {
        Poly.Transform(Coords, Actor->PrePivot, Actor->Location, Orientation);
        Corners.insert(Corners.end(), Poly.Vertex, Poly.Vertex + Poly.NumVertices);
    }
    if (!Corners.empty())
        Model->PrecomputeSphereFilter(FSphere(Corners.data(), INT(Corners.size())));

    ChainTail = &Mover.iFirstNode;
    for (INT i = 0; i < Mover.NumPolys; i++)
    {
        FBspSurf& Surf = Model->Surfs(Mover.iFirstSurf + i);
        const FCoords OldCoords = GetSurfCoords(*Model, Surf);
        FilterNormal = Polys[i].Normal;
        Model->Points(Surf.iBase) = Polys[i].Base;
        Model->Vectors(Surf.iNormal) = Polys[i].Normal;
        Model->Vectors(Surf.iTextureU) = Polys[i].TextureU;
        Model->Vectors(Surf.iTextureV) = Polys[i].TextureV;
        if (iOriginalTopNode && Polys[i].NumVertices >= 3)
            Filter(Mover.iFirstSurf + i, 0, INDEX_NONE, Polys[i], Model->RootOutside);
        for (FDecal& Decal : Surf.Decals) // scorch marks on a door move along with it
        {
            for (FVector& Point : Decal.Vertices)
                Point = Point.TransformPointBy(OldCoords).TransformPointBy(
                    GetSurfCoords(*Model, Surf).Transpose());
            Decal.Nodes = Surf.Nodes;
        }
    }
    *ChainTail = INDEX_NONE;
    Actor->Brush->MoverLink = Mover.iFirstNode;

    // Makes the mover's BSP nodes solid, by clearing the flag NF_Moving. This must wait until all polygons of
    // the brush have been added. If the first polygons were solid before that, the others would seem to lie
    // in the solid space behind them, and would be left out.
    for (INT iNode = Mover.iFirstNode; iNode != INDEX_NONE; iNode = NextNodeOf(iNode))
    {
        checktext(MapOfNode(iNode).Actor == Actor, "NodeMaps(iNode-iOriginalTopNode).Actor==Actor");
        Model->Nodes(iNode).NodeFlags &= ~NF_Moving;
    }
}

// ---- Adding polygons to the tree ---------------------------------------------------------------------------

void FMovingBrushTracker::Filter(INT iSurf, INT iNode, INT iPlane, FPoly Poly, UBOOL Outside)
{
    constexpr INT MaxVertices = 13; // leaves room in the polygon, as each split can add a vertex
    for (;;)
    {
        if (Poly.NumVertices > MaxVertices)
        {
            FPoly OtherHalf;
            Poly.SplitInHalf(&OtherHalf);
            Filter(iSurf, iNode, iPlane, OtherHalf, Outside);
        }

        const FBspNode& Node = Model->Nodes(iNode);
        FPoly Front, Back;
        INT Side = 1;
        const INT Split = Node.NodeFlags & NF_SphereInFront ? SR_Front
                          : Node.NodeFlags & NF_SphereBehind
                              ? SR_Back
                              : Poly.SplitWithPlaneFast(Node.Plane, &Front, &Back);
        if (Split == SR_Coplanar && (FilterNormal | Node.Plane) >= 0.f)
            iPlane = iNode;
        else if (Split == SR_Back)
            Side = 0;
        else if (Split == SR_Split)
        {
            const UBOOL FrontOutside = Node.ChildOutside(1, Outside);
            if (Node.iChild[1] != INDEX_NONE)
                Filter(iSurf, Node.iChild[1], iPlane, Front, FrontOutside);
            else if (FrontOutside || IsInHull(iNode, 1))
                AddPolyFragment(iSurf, iNode, iPlane, 1, Front, FrontOutside);
            Poly = Back;
            Side = 0;
        }

        Outside = Model->Nodes(iNode).ChildOutside(Side, Outside);
        const INT iChild = Model->Nodes(iNode).iChild[Side];
        if (iChild == INDEX_NONE)
        {
            if (Outside || IsInHull(iNode, Side))
                AddPolyFragment(iSurf, iNode, iPlane, Side, Poly, Outside);
            return;
        }
        iNode = iChild;
    }
}

// Searches an array for the next free BSP node or vertex, starting where the last search ended
template<class TIsFree>
static INT FindFree(INT iFirst, INT iNext, INT iEnd, TIsFree&& IsFree)
{
    for (INT i = iNext; i < iEnd; i++)
        if (IsFree(i))
            return i;
    for (INT i = iFirst; i < iNext; i++)
        if (IsFree(i))
            return i;
    return INDEX_NONE;
}

INT FMovingBrushTracker::FindNode()
{
    return FindFree(iOriginalTopNode, NextNode, Model->Nodes.Num(),
                    [&](INT i) { return !MapOfNode(i).Actor; });
}

INT FMovingBrushTracker::FindVerts(INT Num)
{
    INT NumFree = 0;
    const INT iLast = FindFree(iTopVert, NextVert, Model->Verts.Num(),
                               [&](INT i)
                               {
                                   NumFree = i == iTopVert || OwnerOfVert(i) ? 0 : NumFree;
                                   NumFree += !OwnerOfVert(i);
                                   return NumFree == Num;
                               });
    return iLast == INDEX_NONE ? INDEX_NONE : iLast - Num + 1;
}

INT FMovingBrushTracker::NewPoint(const FVector& Point)
{
    guard(NewThang);
    const INT iPoint = FreePoints.Num() ? FreePoints.Pop() : Model->Points.AddZeroed();
    Model->Points(iPoint) = Point;
    return iPoint;
    unguard;
}

// Returns whether the solid leaf on this side of a node is inside a transparent brush, such as an invisible hull that
// keeps players away from a machine. These leaves have a zone. Nodes of movers in such a leaf have its collision hull.
UBOOL FMovingBrushTracker::IsInHull(INT iNode, INT Side) const
{
    const FBspNode& Node = Model->Nodes(iNode);
    return Node.iZone[Side] && Node.iCollisionHull != INDEX_NONE;
}

// Outside is 0 if the polygon is in a solid leaf (IsInHull). It is drawn there, but the leaf stays solid.
void FMovingBrushTracker::AddPolyFragment(INT iSurf, INT iParent, INT iPlane, INT Side, const FPoly& Poly,
                                          UBOOL Outside)
{
    guard(FMovingBrushTracker::AddPolyFragment);
    const INT iNode = FindNode(), iFirstVert = FindVerts(Poly.NumVertices);
    if (iNode == INDEX_NONE || iFirstVert == INDEX_NONE)
        return; // no free BSP node: this part of the mover is missing until the next update
    NextNode = iNode;
    NextVert = iFirstVert;

    // BSP nodes that lie in the same plane form a linked list. If iPlane is a node in the plane of the new
    // one, the new node is added to the end of its list. Otherwise it becomes a child of the node iParent,
    // and divides the leaf of the tree that was there.
    INT iFrom = iParent;
    for (INT i = iPlane; i != INDEX_NONE; i = Model->Nodes(i).iPlane)
        iFrom = i;
    FBspNode& Parent = Model->Nodes(iParent);
    FBspNode& From = Model->Nodes(iFrom);
    INT& Link = iPlane != INDEX_NONE ? From.iPlane : Parent.iChild[Side];

    FBspNode Node = MakeUnusedNode();
    Node.iSurf = iSurf;
    Node.Plane = FPlane(Poly.Base, Poly.Normal);
    Node.NumVertices = BYTE(Poly.NumVertices);
    Node.iFirstVert = iFirstVert;
    Node.ZoneMask = From.ZoneMask;
    Node.NodeFlags = NF_Moving |
                     (Poly.PolyFlags & PF_NotSolid || !Outside || IsGone(Actor) ? NF_NotSolid : 0) |
                     GetNodeFlags(Poly.PolyFlags);
    if (!Outside)
        Node.iCollisionHull = Parent.iCollisionHull;
    for (const INT i : {0, 1})
    {
        const INT OnPlane = (From.Plane | Node.Plane) >= 0.f ? i : !i;
        Node.iZone[i] = iPlane == iParent ? From.iZone[OnPlane] : Parent.iZone[Side];
        Node.iLeaf[i] = iPlane == iParent ? From.iLeaf[OnPlane] : Parent.iLeaf[Side];
    }
    Parent.ZoneMask |= (QWORD(1) << Node.iZone[0]) | (QWORD(1) << Node.iZone[1]);

    for (INT i = 0; i < Poly.NumVertices; i++)
    {
        OwnerOfVert(iFirstVert + i) = Actor;
        Model->Verts(iFirstVert + i) = {NewPoint(Poly.Vertex[i]), INDEX_NONE};
    }
    MapOfNode(iNode) = {Actor, iFrom};
    Model->Nodes(iNode) = Node;
    Model->Surfs(iSurf).Nodes.AddItem(iNode);
    Link = iNode;
    *ChainTail = iNode;
    ChainTail = &NextNodeOf(iNode);
    unguard;
}
