#pragma once
// World geometry: a BSP tree with its surfaces, zones and collision hulls.

#include "World/KvPoly.h"
#include "World/KvPrimitive.h"

// ---- BSP nodes, surfaces, zones, light maps ----------------------------------------------------------------

constexpr INT MAX_ZONES = 64;

enum ENodeFlags : BYTE
{
    NF_NotSolid = 0x01, // the polygon of this BSP node doesn't separate solid from open space
    NF_Masked = 0x02,
    NF_Unseen = 0x04, // the surface of this BSP node is invisible or a portal
    NF_Stored = 0x1F, // mask of the node flags that packages store; the other flags exist only at run time
    NF_Moving = 0x20, // this BSP node isn't solid, because its mover is being added or removed
    NF_SphereInFront = 0x40,
    NF_SphereBehind = 0x80,
};

// A node of the BSP tree: a plane, and a polygon on that plane. In arrays of two elements, index 0 is the
// space behind the plane, and 1 the space in front of it.
struct ENGINE_API FBspNode
{
    FPlane Plane;
    QWORD ZoneMask; // one bit for each zone that the BSP node's subtree contains
    INT iFirstVert;
    INT iSurf;
    INT iChild[2];
    INT iPlane;         // index of the next BSP node on the same plane
    INT iCollisionHull; // index in LeafHulls where the collision hull of the node's solid leaf begins
    // Index in Bounds of the box around this node's subtree. The nodes of a mover have no such box. They form
    // a linked list for each mover, and store the index of the list's next node here.
    INT iRenderBox;
    BYTE iZone[2];
    BYTE NumVertices;
    BYTE NodeFlags;
    INT iLeaf[2];

    // Returns whether the BSP node separates solid from open space.
    UBOOL IsSolid(DWORD ExtraFlags = 0) const
    {
        return NumVertices && !(NodeFlags & (NF_NotSolid | NF_Moving | ExtraFlags));
    }
    // Returns whether the space on one side of the node is open. Side is 1 for the front and 0 for the back.
    // If the node's polygon is a wall, the space in front of it is open, and the space behind it is solid.
    // Otherwise the node only divides a space that is open or solid as a whole, and Outside tells which. For
    // the root node, Outside is the model's RootOutside. For any other node, it is the result of this
    // function for the parent node, on the side that contains this node.
    UBOOL ChildOutside(INT Side, UBOOL Outside, DWORD ExtraFlags = 0) const
    {
        return Side ? Outside || IsSolid(ExtraFlags) : Outside && !IsSolid(ExtraFlags);
    }
    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FBspNode& Node);
};
static_assert(sizeof(FBspNode) == 64);

// A decal on one surface: its corners, and the indices of the BSP nodes that it overlaps
struct ENGINE_API FDecal
{
    FVector Vertices[4];
    ADecal* Actor;
    TArray<INT> Nodes;

    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FDecal& Decal);
};

// A surface of the BSP tree: the properties that all nodes of one face share
struct ENGINE_API FBspSurf
{
    UTexture* Texture;
    DWORD PolyFlags;
    INT iBase;
    INT iNormal;
    INT iTextureU;
    INT iTextureV;
    INT iLightMap;
    INT iBrushPoly; // index of the surface's polygon in the brush Actor
    SWORD PanU, PanV;
    ABrush* Actor;
    TArray<FDecal> Decals;
    // indices of the surface's BSP nodes; not stored in packages, but computed by LinkSurfNodes
    TArray<INT> Nodes;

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
    QWORD Connectivity; // one bit for each zone that is connected to this one by a portal
    QWORD Visibility;   // one bit for each zone that is visible from this one

    void Reset(INT iZone);
    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FZoneProperties& Zone);
};
static_assert(sizeof(FZoneProperties) == 20);

// The light map of a surface: a grid of IndexU x IndexV points. UModel::Lights has the lights that reach the
// surface, from LightIndex to the next null. For each of these lights, UModel::LightBits has one byte for
// each point, row by row, beginning at Offset: the share of the light that arrives at the point. Colour and
// brightness aren't stored here, but read from the light actors, so that they can change at run time.
struct ENGINE_API FLightMapIndex
{
    static constexpr INT MAX_POINTS = 1 << 20;

    INT Offset;
    INT LightIndex;
    FVector Origin;       // position of the light map's first point; for movers, in brush coordinates
    FLOAT ScaleU, ScaleV; // distance between the light map's grid points
    INT IndexU, IndexV;
    INT Version; // gets a new number whenever the light map is computed, loaded or changed by undo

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

// ---- Level and brush models --------------------------------------------------------------------------------

// The geometry of a level or a brush. Polys has the polygons that the user edits. From these, the level
// builder makes the BSP tree in Nodes, which collision and drawing use. The arrays from Nodes to Surfs record
// their own changes for undo. All other changes must be recorded with Modify.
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
    // for each solid leaf of the BSP tree: the indices of its collision hull's nodes, then -1, then a
    // bounding box as six floats
    TArray<INT> LeafHulls;
    TArray<FLeaf> Leaves;
    TArray<AActor*> Lights;
    UBOOL RootOutside; // whether the space outside of all brushes is open, not solid
    UBOOL Linked;
    INT MoverLink; // for a mover's brush: index of its first BSP node in the level's model
    INT NumSharedSides;
    INT NumZones;
    FZoneProperties Zones[MAX_ZONES];

    // Flag in the node indices of LeafHulls: the collision hull uses the node's plane with the opposite
    // direction.
    static constexpr INT HULL_FLIPPED = 0x40000000;
    static constexpr INT MAX_HULL_PLANES = 128;

    UModel();
    // creates an empty model; if Owner isn't null, assigns the model to Owner->Brush
    UModel(ABrush* Owner, UBOOL InRootOutside);

    // Overrides of UObject
    void PostLoad() override;
    void Serialize(FArchive& Ar) override;
    using UObject::Modify;
    void Modify(UBOOL bUnused); // records only the brush's polygons for undo, not the BSP tree

    // Flag for ExtraNodeFlags in line checks: if the line starts in solid space, that space doesn't block it.
    static constexpr DWORD FROM_SOLID = 0x10;

    // Collision checks (KvTrace.cpp). Owner is the actor whose brush this model is; null for the level's own
    // model.
    INT PointCheck(FCheckResult& Hit, AActor* Owner, FVector Location, FVector Extent,
                   DWORD ExtraNodeFlags) override;
    INT LineCheck(FCheckResult& Hit, AActor* Owner, FVector End, FVector Start, FVector Extent,
                  DWORD ExtraNodeFlags) override;
    // Returns 1 if there is no solid space between the two points.
    BYTE FastLineCheck(FVector End, FVector Start) const;
    FPointRegion PointRegion(AZoneInfo* Zone, FVector Location) const;
    FLOAT FindNearestVertex(const FVector& SourcePoint, FVector& DestPoint, FLOAT MinRadius,
                            INT& VertexIndex) const;
    // Prepares the BSP nodes for tests against a sphere: sets NF_SphereInFront or NF_SphereBehind on those
    // whose plane doesn't intersect it.
    void PrecomputeSphereFilter(const FPlane& Sphere);
    FBox GetRenderBoundingBox(const AActor* Owner, UBOOL Exact) const;

    // Functions that change the whole model
    void EmptyModel(UBOOL EmptySurfInfo, UBOOL EmptyPolys);
    void BuildBound();
    void ShrinkModel();
    // transforms the polygons from the brush's coordinate system to world space
    void Transform(ABrush* Owner);
    void LinkSurfNodes(); // lists each surface's BSP nodes; call this after Nodes or Surfs were replaced

    // Record surfaces for undo before they change. If UpdateBrushPoly is set, also record the brush polygons
    // from which the surfaces were made.
    void ModifySurf(INT iSurf, UBOOL UpdateBrushPoly);
    void ModifyAllSurfs(UBOOL UpdateBrushPoly);
    void ModifySelectedSurfs(UBOOL UpdateBrushPoly);

    // Functions for drawing and light maps
    // Returns a corner of a BSP node's polygon. The index after the last corner returns the first one again.
    const FVector& GetCorner(const FBspNode& Node, INT i) const
    {
        return Points(Verts(Node.iFirstVert + (i < Node.NumVertices ? i : 0)).iPoint);
    }
    UBOOL PotentiallyVisible(INT iLeaf0, INT iLeaf1) const { return 1; }
    const FLightMapIndex* GetLightMapIndex(INT iSurf) const;
    // Returns one light's part of a light map: one byte for each grid point, the share of the light that
    // arrives there. Returns null if the light map has no light with the number iLight.
    const BYTE* GetLight(const FLightMapIndex& Index, INT iLight, AActor*& Light) const;
    // Returns the transformation from points on a surface to its light map's grid. The results X and Y are in
    // grid points.
    FCoords GetLightGrid(INT iSurf) const;

private:
    // loads a model from an old package, which stores Nodes, Surfs and other arrays as separate objects
    void LoadContainers(FArchive& Ar);
    void CheckLoaded() const;
};

// Returns the share of an actor's light that arrives at a point if nothing is in between, from 0 to 1. Used
// for both surfaces and meshes.
ENGINE_API FLOAT GetLightShare(AActor* Light, const FVector& Point, const FVector& Normal);

// Computes the intersection line of two planes. Returns 0 if they are parallel.
ENGINE_API UBOOL FIntersectPlanes2(FVector& Point, FVector& Direction, const FPlane& A, const FPlane& B);

// ---- Geometry objects in old packages ----------------------------------------------------------------------

class ENGINE_API KV_RECORD UBspNodes : public UObject
{
    KV_OBJECT_CLASS(UBspNodes, UObject, CLASS_StaysLinked)
public:
    TTransArray<FBspNode> Nodes;
    INT NumZones;
    FZoneProperties Zones[MAX_ZONES];

    UBspNodes();
    void Serialize(FArchive& Ar) override;
};

class ENGINE_API KV_RECORD UBspSurfs : public UObject
{
    KV_OBJECT_CLASS(UBspSurfs, UObject, CLASS_StaysLinked)
public:
    TArray<FBspSurf> Surfs;

    void Serialize(FArchive& Ar) override;
};

class ENGINE_API KV_RECORD UVectors : public UObject
{
    KV_OBJECT_CLASS(UVectors, UObject, CLASS_StaysLinked)
public:
    TArray<FVector> Vectors;

    void Serialize(FArchive& Ar) override;
};

class ENGINE_API KV_RECORD UVerts : public UObject
{
    KV_OBJECT_CLASS(UVerts, UObject, CLASS_StaysLinked)
public:
    TArray<FVert> Verts;
    INT NumSharedSides = 0;

    void Serialize(FArchive& Ar) override;
};
