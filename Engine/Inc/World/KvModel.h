#pragma once
// World geometry: a BSP tree with its surfaces, zones and collision hulls.

#include "World/KvPoly.h"
#include "World/KvPrimitive.h"

// ---- Records -----------------------------------------------------------------------------------------------

constexpr INT MAX_ZONES = 64;

enum ENodeFlags : BYTE
{
    NF_NotSolid = 0x01, // doesn't separate solid from open space
    NF_Masked = 0x02,
    NF_Unseen = 0x04, // invisible or a portal
    NF_Stored = 0x1F, // mask of the stored flags; the others exist at run time only
    NF_Moving = 0x20, // belongs to a mover that is being added or removed, and isn't solid meanwhile
    NF_SphereInFront = 0x40,
    NF_SphereBehind = 0x80,
};

// A node of the BSP tree: a plane, and a polygon on it. In arrays with two elements, 0 is behind the plane
// and 1 in front.
struct ENGINE_API FBspNode
{
    FPlane Plane;
    QWORD ZoneMask; // one bit for each zone below this node
    INT iFirstVert;
    INT iSurf;
    INT iChild[2];
    INT iPlane;         // the next node with the same plane
    INT iCollisionHull; // start of the solid leaf's hull in LeafHulls
    INT iRenderBox;     // bounding box of the subtree; for a mover's node, the next node of that mover
    BYTE iZone[2];
    BYTE NumVertices;
    BYTE NodeFlags;
    INT iLeaf[2];

    // Returns whether the node separates solid from open space.
    UBOOL IsSolid(DWORD ExtraFlags = 0) const
    {
        return NumVertices && !(NodeFlags & (NF_NotSolid | NF_Moving | ExtraFlags));
    }
    // Returns whether space on one side is open. Outside is that of the enclosing space.
    UBOOL ChildOutside(INT Side, UBOOL Outside, DWORD ExtraFlags = 0) const
    {
        return Side ? Outside || IsSolid(ExtraFlags) : Outside && !IsSolid(ExtraFlags);
    }
    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FBspNode& Node);
};
static_assert(sizeof(FBspNode) == 64);

// A decal on a surface, as a clipped polygon
struct ENGINE_API FDecal
{
    FVector Vertices[4];
    ADecal* Actor;
    TArray<INT> Nodes;

    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FDecal& Decal);
};

// A surface: the properties that all nodes of one face share
struct ENGINE_API FBspSurf
{
    UTexture* Texture;
    DWORD PolyFlags;
    INT iBase;
    INT iNormal;
    INT iTextureU;
    INT iTextureV;
    INT iLightMap;
    INT iBrushPoly; // index of its source polygon in Actor's brush
    SWORD PanU, PanV;
    ABrush* Actor;
    TArray<FDecal> Decals;
    TArray<INT> Nodes; // not stored; filled by LinkSurfNodes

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
    QWORD Connectivity; // one bit for each zone connected by a portal
    QWORD Visibility;   // one bit for each zone that is visible from this one

    void Reset(INT iZone);
    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FZoneProperties& Zone);
};
static_assert(sizeof(FZoneProperties) == 20);

// The light map of a surface: a grid of IndexU x IndexV points. Lights[LightIndex...] lists the lights that
// reach it, ended by null. For each light, LightBits has one byte for each point, row by row, starting at
// Offset: the share of the light that arrives there. Colours and brightness are read from the light actors,
// so they can change at run time.
struct ENGINE_API FLightMapIndex
{
    static constexpr INT MAX_POINTS = 1 << 20;

    INT Offset;
    INT LightIndex;
    FVector Origin;       // position of the first point; for movers, in the brush's own space
    FLOAT ScaleU, ScaleV; // distance between points
    INT IndexU, IndexV;
    INT Version; // a new number each time when the light is computed, loaded or undone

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

// The geometry of a level or a brush. The editable polygons are in Polys. The level builder makes a BSP tree
// of them in Nodes, which collision and drawing use. The arrays up to Surfs record their changes for undo by
// themselves; Modify records the rest.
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
    TArray<INT> LeafHulls; // hulls of solid leaves: node indices, -1, and the six floats of a box
    TArray<FLeaf> Leaves;
    TArray<AActor*> Lights;
    UBOOL RootOutside; // whether space is open before any brush is applied
    UBOOL Linked;
    INT MoverLink; // first node of this brush in the level's model, while it is tracked
    INT NumSharedSides;
    INT NumZones;
    FZoneProperties Zones[MAX_ZONES];

    // Flag of a node index in a hull: the plane is inverted.
    static constexpr INT HULL_FLIPPED = 0x40000000;
    static constexpr INT MAX_HULL_PLANES = 128;

    UModel();
    UModel(ABrush* Owner, UBOOL InRootOutside); // also sets the owner's Brush, if there is an owner

    // Object
    void PostLoad() override;
    void Serialize(FArchive& Ar) override;
    using UObject::Modify;
    void Modify(UBOOL bUnused); // records only the polygons

    // In ExtraNodeFlags, lets a line pass the solid space in which it starts
    static constexpr DWORD FROM_SOLID = 0x10;

    // Traces (KvTrace.cpp). Owner is the actor whose brush this model is; null for the level's own model.
    INT PointCheck(FCheckResult& Hit, AActor* Owner, FVector Location, FVector Extent,
                   DWORD ExtraNodeFlags) override;
    INT LineCheck(FCheckResult& Hit, AActor* Owner, FVector End, FVector Start, FVector Extent,
                  DWORD ExtraNodeFlags) override;
    // returns 1 if nothing solid is between the two points
    BYTE FastLineCheck(FVector End, FVector Start) const;
    FPointRegion PointRegion(AZoneInfo* Zone, FVector Location) const;
    FLOAT FindNearestVertex(const FVector& SourcePoint, FVector& DestPoint, FLOAT MinRadius,
                            INT& VertexIndex) const;
    // marks the nodes whose plane doesn't intersect a sphere
    void PrecomputeSphereFilter(const FPlane& Sphere);
    FBox GetRenderBoundingBox(const AActor* Owner, UBOOL Exact) const;

    // Maintenance
    void EmptyModel(UBOOL EmptySurfInfo, UBOOL EmptyPolys);
    void BuildBound();
    void ShrinkModel();
    void Transform(ABrush* Owner); // transforms the polygons from the owner's space to the world's
    void LinkSurfNodes();          // call after Nodes or Surfs were replaced

    // Record surfaces for undo before they change, together with their brush polygons
    void ModifySurf(INT iSurf, UBOOL UpdateBrushPoly);
    void ModifyAllSurfs(UBOOL UpdateBrushPoly);
    void ModifySelectedSurfs(UBOOL UpdateBrushPoly);

    // Drawing
    UBOOL PotentiallyVisible(INT iLeaf0, INT iLeaf1) const { return 1; }
    const FLightMapIndex* GetLightMapIndex(INT iSurf) const;
    // Returns the shares of a surface's light number iLight, one byte for each point, or null behind the last
    // light.
    const BYTE* GetLight(const FLightMapIndex& Index, INT iLight, AActor*& Light) const;
    // Returns the system that transforms points on a surface to its light map's grid, where X and Y count
    // points.
    FCoords GetLightGrid(INT iSurf) const;

private:
    void LoadContainers(FArchive& Ar); // for old packages, which store the arrays as separate objects
    void CheckLoaded() const;
};

// Returns the share of an actor's light that arrives at a point if nothing is in between, from 0 to 1. Used
// for both surfaces and meshes.
ENGINE_API FLOAT GetLightShare(AActor* Light, const FVector& Point, const FVector& Normal);

// Computes the intersection line of two planes. Returns 0 if they are parallel.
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
