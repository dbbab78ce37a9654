#pragma once
// World geometry: a tree of planes, with the walls, zones and hulls that hang on it.

#include "World/KvPoly.h"
#include "World/KvPrimitive.h"

// ---- Records -----------------------------------------------------------------------------------------------

constexpr INT MAX_ZONES = 64;

enum ENodeFlags : BYTE
{
    NF_NotSolid = 0x01, // no boundary between solid and open
    NF_Masked = 0x02,
    NF_Unseen = 0x04, // invisible, or a portal
    NF_Stored = 0x1F, // the others exist at run time only
    NF_Moving = 0x20, // a mover's, being added or taken out: not solid meanwhile
    NF_SphereInFront = 0x40,
    NF_SphereBehind = 0x80,
};

// A plane that splits space, and a polygon on it. Children, leaves and zones: 0 is behind the plane, 1 in front.
struct ENGINE_API FBspNode
{
    FPlane Plane;
    QWORD ZoneMask; // the zones that it touches
    INT iFirstVert;
    INT iSurf;
    INT iChild[2];
    INT iPlane;         // the next node on the same plane
    INT iCollisionHull; // of the solid leaf that hangs here: its list in LeafHulls
    INT iRenderBox;     // around all that hangs here. A mover's node: the next one of that mover
    BYTE iZone[2];
    BYTE NumVertices;
    BYTE NodeFlags;
    INT iLeaf[2];

    // Whether it parts solid from open
    UBOOL IsSolid(DWORD ExtraFlags = 0) const
    {
        return NumVertices && !(NodeFlags & (NF_NotSolid | NF_Moving | ExtraFlags));
    }
    // The state of space on one side, given that before the plane
    UBOOL ChildOutside(INT Side, UBOOL Outside, DWORD ExtraFlags = 0) const
    {
        return Side ? Outside || IsSolid(ExtraFlags) : Outside && !IsSolid(ExtraFlags);
    }
    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FBspNode& Node);
};
static_assert(sizeof(FBspNode) == 64);

// A mark on a surface, cut to its corners
struct ENGINE_API FDecal
{
    FVector Vertices[4];
    ADecal* Actor;
    TArray<INT> Nodes;

    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FDecal& Decal);
};

// What all nodes of one face share
struct ENGINE_API FBspSurf
{
    UTexture* Texture;
    DWORD PolyFlags;
    INT iBase;
    INT iNormal;
    INT iTextureU;
    INT iTextureV;
    INT iLightMap;
    INT iBrushPoly; // the polygon of Actor's brush that it comes from
    SWORD PanU, PanV;
    ABrush* Actor;
    TArray<FDecal> Decals;
    TArray<INT> Nodes; // never stored: LinkSurfNodes fills them

    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FBspSurf& Surf);
};
static_assert(sizeof(FBspSurf) == 64);

struct ENGINE_API FVert
{
    INT iPoint;
    INT iSide;

    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FVert& Vert);
};

struct ENGINE_API FZoneProperties
{
    AZoneInfo* ZoneActor;
    QWORD Connectivity; // zones that touch this one through a portal
    QWORD Visibility;   // zones that can be seen from it

    void Reset(INT iZone);
    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FZoneProperties& Zone);
};
static_assert(sizeof(FZoneProperties) == 20);

// The light on a surface: a grid of IndexU x IndexV points. The lights that reach it stand in Lights from LightIndex on, up
// to a null. For each of them LightBits has a byte for every point, row after row, from Offset on: the share of the light
// that arrives there. A light's colour and brightness stay with its actor, so that they may change.
struct ENGINE_API FLightMapIndex
{
    static constexpr INT MAX_POINTS = 1 << 20;

    INT Offset;
    INT LightIndex;
    FVector Origin;       // the first point. On a mover: in the brush's own space
    FLOAT ScaleU, ScaleV; // between two points
    INT IndexU, IndexV;
    INT Spare;

    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FLightMapIndex& Index);
};

struct ENGINE_API FLeaf
{
    INT LeafIndex0, LeafIndex1, LeafIndex2;
    QWORD LeafMask;

    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FLeaf& Leaf);
};

struct ENGINE_API FShadowMask
{
    INT Spare;
    TArray<BYTE> Bits;

    FShadowMask() {}
};

// ---- The model ---------------------------------------------------------------------------------------------

// A level's geometry, or a brush's. Editable polygons in Polys become a tree in Nodes, which everything that moves
// or looks asks. The arrays up to Surfs record their own changes for undo; Modify records the rest.
class ENGINE_API KV_RECORD UModel : public UBoxPrim
{
    KV_OBJECT_CLASS(UModel, UBoxPrim, 0)
public:
    UPolys* Polys;
    TTransArray<FBspNode> Nodes;
    TTransArray<FVert> Verts;
    TTransArray<FVector> Vectors;
    TTransArray<FVector> Points;
    TTransArray<FBspSurf> Surfs;
    TArray<FLightMapIndex> LightMap;
    TArray<BYTE> LightBits;
    TArray<FBox> Bounds;
    TArray<INT> LeafHulls; // of solid leaves: entries, -1, and the six floats of a box
    TArray<FLeaf> Leaves;
    TArray<AActor*> Lights;
    UBOOL RootOutside; // whether space is open before any plane divides it
    UBOOL Linked;
    INT MoverLink; // the moving-brush tracker's first node for this brush
    INT NumSharedSides;
    INT NumZones;
    FZoneProperties Zones[MAX_ZONES];

    // An entry of a hull list is the index of a node, with this bit when its plane is turned round.
    static constexpr INT HULL_FLIPPED = 0x40000000;
    static constexpr INT MAX_HULL_PLANES = 128;

    UModel();
    UModel(ABrush* Owner, UBOOL InRootOutside); // becomes the owner's brush, if there is one

    // Object
    void PostLoad() override;
    void Serialize(FArchive& Ar) override;
    using UObject::Modify;
    void Modify(UBOOL bUnused); // records the polygons alone

    // Traces (KvTrace.cpp). Owner is the actor that wears this model as its brush; null for the level's own.
    INT PointCheck(FCheckResult& Hit, AActor* Owner, FVector Location, FVector Extent,
                   DWORD ExtraNodeFlags) override;
    INT LineCheck(FCheckResult& Hit, AActor* Owner, FVector End, FVector Start, FVector Extent,
                  DWORD ExtraNodeFlags) override;
    BYTE FastLineCheck(FVector End, FVector Start) const; // whether the way is clear
    FPointRegion PointRegion(AZoneInfo* Zone, FVector Location) const;
    FLOAT FindNearestVertex(const FVector& SourcePoint, FVector& DestPoint, FLOAT MinRadius,
                            INT& VertexIndex) const;
    void PrecomputeSphereFilter(const FPlane& Sphere); // marks the nodes that a sphere doesn't straddle
    FBox GetRenderBoundingBox(const AActor* Owner, UBOOL Exact) const;

    // Upkeep
    void EmptyModel(UBOOL EmptySurfInfo, UBOOL EmptyPolys);
    void BuildBound();
    void ShrinkModel();
    void Transform(ABrush* Owner); // brings the polygons from the owner's space into the world
    void LinkSurfNodes();          // to be called whenever Nodes or Surfs were replaced

    // Recording surfaces before they change, with the brush polygons that they come from
    void ModifySurf(INT iSurf, UBOOL UpdateBrushPoly);
    void ModifyAllSurfs(UBOOL UpdateBrushPoly);
    void ModifySelectedSurfs(UBOOL UpdateBrushPoly);

    // Drawing
    UBOOL PotentiallyVisible(INT iLeaf0, INT iLeaf1) const { return 1; }
    const FLightMapIndex* GetLightMapIndex(INT iSurf) const;
    // The next light of a surface, counted from 0, with its byte for each point; null behind the last one.
    const BYTE* GetLight(const FLightMapIndex& Index, INT iLight, AActor*& Light) const;
    // Carries places on a lit surface into its grid: X and Y count points along IndexU and IndexV.
    FCoords GetLightGrid(INT iSurf) const;

private:
    void LoadContainers(FArchive& Ar); // old packages keep the arrays in objects of their own
    void CheckLoaded() const;
};

// The share of an actor's light that arrives at a place with nothing in between: 0 to 1. Surfaces and meshes are lit alike.
ENGINE_API FLOAT GetLightShare(AActor* Light, const FVector& Place, const FVector& Normal);

// The line in which two planes meet. Returns 0 when they are parallel.
ENGINE_API UBOOL FIntersectPlanes2(FVector& Point, FVector& Direction, const FPlane& A, const FPlane& B);

// ---- Containers of old packages ----------------------------------------------------------------------------

class ENGINE_API KV_RECORD UBspNodes : public UObject
{
    KV_OBJECT_CLASS(UBspNodes, UObject, CLASS_RuntimeStatic)
public:
    TTransArray<FBspNode> Nodes;
    INT NumZones;
    FZoneProperties Zones[MAX_ZONES];

    UBspNodes();
    void Serialize(FArchive& Ar) override;
};

class ENGINE_API KV_RECORD UBspSurfs : public UObject
{
    KV_OBJECT_CLASS(UBspSurfs, UObject, CLASS_RuntimeStatic)
public:
    TArray<FBspSurf> Surfs;

    void Serialize(FArchive& Ar) override;
};

class ENGINE_API KV_RECORD UVectors : public UObject
{
    KV_OBJECT_CLASS(UVectors, UObject, CLASS_RuntimeStatic)
public:
    TArray<FVector> Vectors;

    void Serialize(FArchive& Ar) override;
};

class ENGINE_API KV_RECORD UVerts : public UObject
{
    KV_OBJECT_CLASS(UVerts, UObject, CLASS_RuntimeStatic)
public:
    TArray<FVert> Verts;
    INT NumSharedSides = 0;

    void Serialize(FArchive& Ar) override;
};
