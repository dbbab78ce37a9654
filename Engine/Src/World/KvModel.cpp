// Models (BSP trees with their surfaces): serialisation and maintenance.

#include <algorithm>
#include "World/KvLightVersion.h"

// ---- Serialisation of nodes, surfaces and zones ------------------------------------------------------------

FArchive& operator<<(FArchive& Ar, FBspNode& Node)
{
    guardtext("FBspNode<<");
    Ar << Node.Plane << Node.ZoneMask << Node.NodeFlags;
    // Bits outside NF_Stored describe a state at run time. A file may still contain them, so
    // loading clears them. Saving writes NodeFlags as they are.
    if (Ar.IsLoading())
        Node.NodeFlags &= NF_Stored;
    Ar << AR_INDEX(Node.iFirstVert) << AR_INDEX(Node.iSurf) << AR_INDEX(Node.iChild[0])
       << AR_INDEX(Node.iChild[1]) << AR_INDEX(Node.iPlane) << AR_INDEX(Node.iCollisionHull)
       << AR_INDEX(Node.iRenderBox);
    return Ar << Node.iZone[0] << Node.iZone[1] << Node.NumVertices << Node.iLeaf[0] << Node.iLeaf[1];
    unguard;
}

// Decals exist only during the game: archives that collect references visit them, but packages don't store
// them.
FArchive& operator<<(FArchive& Ar, FDecal& Decal)
{
    guardtext("FDecal<<");
    return Ar << Decal.Actor;
    unguard;
}

// The list Surf.Nodes isn't serialised for any archive. UModel::PostLoad rebuilds it from the
// nodes.
FArchive& operator<<(FArchive& Ar, FBspSurf& Surf)
{
    guardtext("FBspSurf<<");
    Ar << Surf.Texture << Surf.PolyFlags;
    if (Ar.IsLoading())
        Surf.PolyFlags &= ~PF_Transient;
    Ar << AR_INDEX(Surf.iBase) << AR_INDEX(Surf.iNormal) << AR_INDEX(Surf.iTextureU)
       << AR_INDEX(Surf.iTextureV) << AR_INDEX(Surf.iLightMap) << AR_INDEX(Surf.iBrushPoly);
    Ar << Surf.PanU << Surf.PanV << Surf.Actor;
    if (!Ar.IsLoading() && !Ar.IsSaving())
        Ar << Surf.Decals;
    return Ar;
    unguard;
}

FArchive& operator<<(FArchive& Ar, FVert& Vert)
{
    guardtext("FVert<<");
    return Ar << AR_INDEX(Vert.iPoint) << AR_INDEX(Vert.iSide);
    unguard;
}

// A zone is at first connected only to itself, but sees all zones. Zone 3, for example, gets the
// connectivity 1 << 3 = 8. The cast must come before the shift, because a 32-bit 1 can't reach the
// upper half of the mask.
void FZoneProperties::Reset(INT iZone)
{
    ZoneActor = nullptr;
    Connectivity = QWORD(1) << iZone;
    Visibility = ~QWORD(0);
}

FArchive& operator<<(FArchive& Ar, FZoneProperties& Zone)
{
    guardtext("FZoneProperties<<");
    return Ar << Zone.ZoneActor << Zone.Connectivity << Zone.Visibility;
    unguard;
}

FArchive& operator<<(FArchive& Ar, FLightMapIndex& Index)
{
    guardtext("FLightMapIndex<<");
    Ar << Index.Offset << Index.Origin << AR_INDEX(Index.IndexU) << AR_INDEX(Index.IndexV);
    Ar << Index.ScaleU << Index.ScaleV << Index.LightIndex;
    // The version isn't part of the file format. Each loaded index takes the next number of the
    // counter in NewLightVersion, so it differs from the indices loaded before it.
    if (Ar.IsLoading())
        Index.Version = NewLightVersion();
    return Ar;
    unguard;
}

FArchive& operator<<(FArchive& Ar, FLeaf& Leaf)
{
    guardtext("FLeaf<<");
    Ar << AR_INDEX(Leaf.LeafIndex0) << AR_INDEX(Leaf.LeafIndex1) << AR_INDEX(Leaf.LeafIndex2);
    return Ar << Leaf.LeafMask;
    unguard;
}

static void ResetZones(FZoneProperties (&Zones)[MAX_ZONES])
{
    for (INT i = 0; i < MAX_ZONES; i++)
        Zones[i].Reset(i);
}

// NumZones must be final before this call, because it decides how many zones are read or written.
// The zones behind that count keep their values.
static void SerializeZones(FArchive& Ar, FZoneProperties (&Zones)[MAX_ZONES], INT& NumZones)
{
    // std::exchange sets the count to 0 before the exception leaves, but returns the old one for
    // the message. With a count of -1, the message says -1, and the model is left with no zones.
    if (Ar.IsLoading() && (NumZones < 0 || NumZones > MAX_ZONES))
        appThrowf(TEXT("A model has %i zones"), std::exchange(NumZones, 0));
    for (INT i = 0; i < Min(NumZones, MAX_ZONES); i++)
        Ar << Zones[i];
}

// ---- Construction, loading and clearing --------------------------------------------------------------------

UModel::UModel()
    : Polys(nullptr)
    , Nodes(this)
    , Verts(this)
    , Vectors(this)
    , Points(this)
    , Surfs(this)
    , RootOutside(1)
    , Linked(0)
    , MoverLink(INDEX_NONE)
{
    guard(UModel::UModel);
    // Polys stays null here. Loading fills it in, or the other constructor creates it.
    EmptyModel(1, 0);
    unguard;
}

UModel::UModel(ABrush* Owner, UBOOL InRootOutside) : UModel()
{
    guard(UModel::UModel);
    SetFlags(RF_Undoable);
    RootOutside = InRootOutside;
    // The delegated constructor has already emptied the arrays. This call is needed for its second
    // argument, which creates Polys. It leaves RootOutside alone.
    EmptyModel(1, 1);
    if (Owner)
    {
        Owner->Brush = this;
        Owner->InitPosRotScale();
    }
    unguard;
}

void UModel::PostLoad()
{
    guard(UModel::PostLoad);
    LinkSurfNodes();
    Super::PostLoad();
    unguard;
}

// Rebuilds the list of nodes on each surface. The lists are emptied first, so that a repeated call
// doesn't enter a node twice. If nodes 0 and 2 have the surface 5, the list of surface 5 becomes
// 0, 2. Nodes without a valid surface are left out.
void UModel::LinkSurfNodes()
{
    for (FBspSurf& Surf : Surfs)
        Surf.Nodes.Empty();
    for (INT i = 0; i < Nodes.Num(); i++)
        if (Surfs.IsValidIndex(Nodes(i).iSurf))
            Surfs(Nodes(i).iSurf).Nodes.AddItem(i);
}

// Without EmptySurfInfo, the surfaces survive with their vectors and points, but their nodes and
// light maps are gone. Their iLightMap then points into an empty array, which GetLightMapIndex
// answers with null. Their lists of nodes are also out of date until LinkSurfNodes runs.
void UModel::EmptyModel(UBOOL EmptySurfInfo, UBOOL EmptyPolys)
{
    guard(UModel::EmptyModel);
    Nodes.Empty();
    Bounds.Empty();
    LeafHulls.Empty();
    Leaves.Empty();
    Lights.Empty();
    LightMap.Empty();
    LightBits.Empty();
    Verts.Empty();
    if (EmptySurfInfo)
    {
        Vectors.Empty();
        Points.Empty();
        for (FBspSurf& Surf : Surfs)
            Surf.Decals.Empty();
        Surfs.Empty();
    }
    if (EmptyPolys)
        Polys = new (GetOuter(), NAME_None, RF_Undoable) UPolys;
    NumSharedSides = 4;
    NumZones = 0;
    ResetZones(Zones);
    unguard;
}

// ---- Serialisation of models -------------------------------------------------------------------------------

template<class T>
static void SerializeTagged(FArchive& Ar, T& Value, const TCHAR* Tag)
{
    const FMallocTag Scope(Tag);
    Ar << Value;
}
// The name of the member becomes the tag, so renaming a member also changes its tag. The macro
// expects the archive to be called Ar.
#define SERIALIZE_TAGGED(Member) SerializeTagged(Ar, Member, TEXT(#Member))

void UModel::Serialize(FArchive& Ar)
{
    guard(UModel::Serialize);
    Super::Serialize(Ar);
    // Up to version 61, these five arrays were separate objects, to which the model only refers.
    // The order of the statements below is the file format, so it must not change.
    if (Ar.Ver() > 61)
    {
        SERIALIZE_TAGGED(Vectors);
        SERIALIZE_TAGGED(Points);
        SERIALIZE_TAGGED(Nodes);
        SERIALIZE_TAGGED(Surfs);
        SERIALIZE_TAGGED(Verts);
        Ar << NumSharedSides << NumZones;
        const FMallocTag Scope(TEXT("Zones"));
        SerializeZones(Ar, Zones, NumZones);
    }
    else
        LoadContainers(Ar);

    SERIALIZE_TAGGED(Polys);
    if (Polys && !Ar.IsTrans())
        Ar.Preload(Polys);
    SERIALIZE_TAGGED(LightMap);
    SERIALIZE_TAGGED(LightBits);
    SERIALIZE_TAGGED(Bounds);
    SERIALIZE_TAGGED(LeafHulls);
    SERIALIZE_TAGGED(Leaves);
    SERIALIZE_TAGGED(Lights);
    if (Ar.Ver() <= 61)
    {
        // The old format has two more object references here. Loading reads them only to get past
        // them. Otherwise RootOutside and Linked would be read from the wrong position.
        UObject* Dropped;
        Ar << Dropped << Dropped;
    }
    Ar << RootOutside << Linked;
    if (Ar.IsLoading() && !Ar.IsTrans())
        CheckLoaded();
    unguard;
}

// ---- Loading models from old packages ----------------------------------------------------------------------

template<class T>
static T* LoadContainer(FArchive& Ar)
{
    T* Container = nullptr;
    Ar << Container;
    // The reference alone isn't enough: the container's own Serialize must have run before the
    // caller takes its arrays.
    if (Container)
        Ar.Preload(Container);
    return Container;
}

// Swaps the arrays, so the container is left with what the model held before.
template<class T>
static void TakeArray(TArray<T>& To, TArray<T>& From)
{
    std::swap(To, From);
}

void UModel::LoadContainers(FArchive& Ar)
{
    // Vectors and points have the same container class, so only their order in the file tells them
    // apart. If a reference is null, the model's array stays as it is.
    if (UVectors* Container = LoadContainer<UVectors>(Ar))
        TakeArray(Vectors, Container->Vectors);
    if (UVectors* Container = LoadContainer<UVectors>(Ar))
        TakeArray(Points, Container->Vectors);
    if (UBspNodes* Container = LoadContainer<UBspNodes>(Ar))
    {
        TakeArray(Nodes, Container->Nodes);
        NumZones = Container->NumZones;
        // The count fits into the array: it is 0 from the constructor, or SerializeZones has
        // checked it on loading.
        std::copy_n(Container->Zones, NumZones, Zones);
    }
    if (UBspSurfs* Container = LoadContainer<UBspSurfs>(Ar))
        TakeArray(Surfs, Container->Surfs);
    if (UVerts* Container = LoadContainer<UVerts>(Ar))
    {
        TakeArray(Verts, Container->Verts);
        NumSharedSides = Container->NumSharedSides;
    }
}

// ElementSize is a lower bound for the bytes that an element takes in the file, not its size in
// memory. A vertex consists of two compact indices of at least one byte each, so UVerts passes 2.
// The count is checked with it before memory is reserved.
template<class T>
static void LoadElements(FArchive& Ar, T& Array, INT ElementSize)
{
    INT Num = 0, Ignored = 0;
    Ar << Num << Ignored;
    if (!Ar.CheckCount(Num, ElementSize))
        appThrowf(TEXT("A model's container is damaged"));
    Array.Empty(Num);
    // Members that the file doesn't contain, such as a surface's lists of nodes and decals, must
    // start as zero.
    while (Array.Num() < Num)
        Ar << Array(Array.AddZeroed());
}

UBspNodes::UBspNodes() : Nodes(this), NumZones(0)
{
    ResetZones(Zones);
}

void UBspNodes::Serialize(FArchive& Ar)
{
    guard(UBspNodes::Serialize);
    Super::Serialize(Ar);
    if (!Ar.IsLoading())
        return;
    LoadElements(Ar, Nodes, sizeof(FPlane));
    // The count is a compact index here, whereas the newer format in UModel::Serialize stores it
    // as a plain INT.
    Ar << AR_INDEX(NumZones);
    SerializeZones(Ar, Zones, NumZones);
    unguardf((TEXT("(%s)"), GetFullName()));
}

void UBspSurfs::Serialize(FArchive& Ar)
{
    guard(FBspSurfs::Serialize);
    Super::Serialize(Ar);
    if (Ar.IsLoading())
        LoadElements(Ar, Surfs, 8);
    unguard;
}

void UVectors::Serialize(FArchive& Ar)
{
    guard(UVectors::Serialize);
    Super::Serialize(Ar);
    if (Ar.IsLoading())
        LoadElements(Ar, Vectors, sizeof(FVector));
    unguard;
}

void UVerts::Serialize(FArchive& Ar)
{
    guard(UVerts::Serialize);
    Super::Serialize(Ar);
    if (Ar.IsLoading())
        LoadElements(Ar, Verts, 2);
    Ar << AR_INDEX(NumSharedSides);
    unguardf((TEXT("(%s)"), GetFullName()));
}

// ---- Bounds, shrinking, transformation and undo ------------------------------------------------------------

void UModel::BuildBound()
{
    guard(UModel::BuildBound);
    TArray<FVector> Corners;
    if (Polys)
        for (const FPoly& Poly : Polys->PolyArray)
            for (INT i = 0; i < Poly.NumVertices; i++)
                Corners.AddItem(Poly.Vertex[i]);
    // Without polygons, the box stays in this empty state, and the sphere isn't touched.
    BoundingBox = FBox(0);
    if (!Polys || !Polys->PolyArray.Num())
        return;
    BoundingBox = FBox(Corners.GetData(), Corners.Num());
    BoundingSphere = FSphere(Corners.GetData(), Corners.Num());
    unguard;
}

// Frees only spare capacity: elements and their indices stay the same. Pointers into the arrays
// may become invalid, however, because the memory may move.
void UModel::ShrinkModel()
{
    guard(UModel::ShrinkModel);
    Vectors.Shrink();
    Points.Shrink();
    Verts.Shrink();
    Nodes.Shrink();
    Surfs.Shrink();
    if (Polys)
        Polys->PolyArray.Shrink();
    Bounds.Shrink();
    LeafHulls.Shrink();
    unguard;
}

// Changes only the polygons, not the nodes and surfaces built from them. Polys must not be null.
void UModel::Transform(ABrush* Owner)
{
    guard(UModel::Transform);
    checkthat(Owner);
    FModelCoords Coords;
    const FLOAT Orientation = Owner->BuildCoords(&Coords, nullptr);
    for (INT i = 0; i < Polys->PolyArray.Num(); i++)
    {
        // Must come before the change, so that undo records the old polygon.
        Polys->PolyArray.ModifyItem(i);
        Polys->PolyArray(i).Transform(Coords, Owner->PrePivot, Owner->Location, Orientation);
    }
    unguard;
}

void UModel::Modify(UBOOL bUnused)
{
    guard(UModel::Modify);
    if (Polys)
        Polys->Modify();
    unguard;
}

// Call this before changing a surface, so that undo can restore it. With UpdateBrushPoly, it also
// records the polygon of the brush from which the surface comes. This is skipped if the surface
// has no brush or its polygon index is invalid.
void UModel::ModifySurf(INT iSurf, UBOOL UpdateBrushPoly)
{
    guard(UModel::ModifySurf);
    Surfs.ModifyItem(iSurf);
    const FBspSurf& Surf = Surfs(iSurf);
    UPolys* BrushPolys = Surf.Actor && Surf.Actor->Brush ? Surf.Actor->Brush->Polys : nullptr;
    if (UpdateBrushPoly && BrushPolys && BrushPolys->PolyArray.IsValidIndex(Surf.iBrushPoly))
        BrushPolys->PolyArray.ModifyItem(Surf.iBrushPoly);
    unguard;
}

void UModel::ModifyAllSurfs(UBOOL UpdateBrushPoly)
{
    guard(UModel::ModifyAllSurfs);
    for (INT i = 0; i < Surfs.Num(); i++)
        ModifySurf(i, UpdateBrushPoly);
    unguard;
}

void UModel::ModifySelectedSurfs(UBOOL UpdateBrushPoly)
{
    guard(UModel::ModifySelectedSurfs);
    for (INT i = 0; i < Surfs.Num(); i++)
        if (Surfs(i).PolyFlags & PF_Selected)
            ModifySurf(i, UpdateBrushPoly);
    unguard;
}

KV_IMPLEMENT_CLASS(UModel)
KV_IMPLEMENT_CLASS(UBspNodes)
KV_IMPLEMENT_CLASS(UBspSurfs)
KV_IMPLEMENT_CLASS(UVectors)
KV_IMPLEMENT_CLASS(UVerts)
