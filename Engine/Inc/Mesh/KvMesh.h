#pragma once
// Meshes with vertex animation: each frame stores all vertices.

#include "Mesh/KvAnimSeq.h"
#include "World/KvPrimitive.h"

// ---- Vertices, triangles and materials ---------------------------------------------------------------------

// A vertex of one animation frame, in mesh units. Packs X, Y and Z into signed fields of 11, 11 and 10 bits.
struct FMeshPackedVert
{
    static constexpr INT MaxXY = 1023, MaxZ = 511;
    DWORD Bits;

    static FMeshPackedVert Pack(const FVector& V)
    {
        return {(DWORD(appRound(V.X)) & 2047) | (DWORD(appRound(V.Y)) & 2047) << 11 |
                DWORD(appRound(V.Z)) << 22};
    }
    FVector Vector() const
    {
        return FVector(FLOAT(INT(Bits << 21) >> 21), FLOAT(INT(Bits << 10) >> 21), FLOAT(INT(Bits) >> 22));
    }

    friend FArchive& operator<<(FArchive& Ar, FMeshPackedVert& Vert) { return Ar << Vert.Bits; }
};

// Texture coordinates: 256 is the full size of the texture.
struct FMeshTexCoord
{
    BYTE U, V;

    friend FArchive& operator<<(FArchive& Ar, FMeshTexCoord& TexCoord)
    {
        return Ar << TexCoord.U << TexCoord.V;
    }
};

struct FMeshTriangle
{
    _WORD iVertex[3];
    FMeshTexCoord TexCoords[3];
    DWORD PolyFlags;
    INT TextureIndex; // the triangle's texture: an index into UMesh::Textures

    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FMeshTriangle& Triangle);
};
static_assert(sizeof(FMeshTriangle) == 20);

struct FMeshVertConnect
{
    INT NumTriangles, iFirst;

    friend FArchive& operator<<(FArchive& Ar, FMeshVertConnect& Connect)
    {
        return Ar << Connect.NumTriangles << Connect.iFirst;
    }
};

// A corner of a face: the index of its vertex, and its texture coordinates
struct FMeshWedge
{
    _WORD iVertex;
    FMeshTexCoord TexCoord;

    friend FArchive& operator<<(FArchive& Ar, FMeshWedge& Wedge)
    {
        return Ar << Wedge.iVertex << Wedge.TexCoord;
    }
};

struct FMeshFace
{
    _WORD iWedge[3];
    _WORD MaterialIndex;

    friend FArchive& operator<<(FArchive& Ar, FMeshFace& Face)
    {
        return Ar << Face.iWedge[0] << Face.iWedge[1] << Face.iWedge[2] << Face.MaterialIndex;
    }
};

struct FMeshMaterial
{
    DWORD PolyFlags;
    INT TextureIndex;

    friend FArchive& operator<<(FArchive& Ar, FMeshMaterial& Material)
    {
        return Ar << Material.PolyFlags << Material.TextureIndex;
    }
};

// ---- Meshes ------------------------------------------------------------------------------------------------

// The shape of an actor. GetFrame returns its vertices in the actor's current animation pose.
class ENGINE_API KV_RECORD UMesh : public UBoxPrim
{
    KV_OBJECT_CLASS(UMesh, UBoxPrim, 0)
public:
    TLazyArray<FMeshPackedVert> Verts; // vertices of all frames; each frame has FrameVerts of them
    TLazyArray<FMeshTriangle> Tris;
    TArray<FMeshAnimSeq> AnimSeqs;
    TLazyArray<FMeshVertConnect> VertConnects;
    TArray<FBox> BoundingBoxes; // one bounding box for each animation frame
    TArray<FSphere> BoundingSpheres;
    TLazyArray<INT> VertLinks;
    TArray<UTexture*> Textures; // the triangles' TextureIndex is an index into this array
    TArray<DWORD> TextureValues;
    INT FrameVerts, AnimFrames;
    DWORD FlagsMask, FlagsSet;

    // Transformation from mesh units to the actor's coordinate system
    FVector Scale;
    FVector Origin; // the point of the mesh that lies at the actor's location
    FRotator OriginRotation;
    INT ToolValue0, ToolValue1;

    UMesh();
    UMesh(INT NumPolys, INT NumVerts, INT NumFrames);
    void Serialize(FArchive& Ar) override;

    // Functions for collisions with the mesh
    FBox GetCollisionBoundingBox(const AActor* Owner, UBOOL bExact) const override;
    FVector GetCollisionExtent(const AActor* Owner) const override;

    // Returns a box around everything that is drawn for the actor. The box is given as one corner and the
    // three edges that meet there.
    virtual FCoords GetRenderBoundingBox(const AActor* Owner, INT Exact);

    virtual FMeshAnimSeq* GetAnimSeq(FName Name);
    virtual const FMeshAnimSeq* GetAnimSeq(FName Name) const;

    // Writes all vertices in the actor's current pose, transformed by Coords. OutVerts is the address of the
    // first vertex, and each further one is written Size bytes after the previous one. Careful: for a
    // skeletal mesh, this function also destroys temporary animation channels that have played to their end.
    // That raises events, whose script can destroy any actor.
    virtual void GetFrame(FVector* OutVerts, INT Size, FCoords Coords, AActor* Owner);
    virtual INT GetNumTris() const;
    virtual void GetTriVerts(INT Index, INT Out[3]) const;
    virtual UTexture* GetTexture(INT Index, AActor* Owner);
    virtual void SetScale(FVector NewScale);

    // Root motion, by which an animation moves its actor. GetRootMovement returns the movement since its last
    // call. AdjustRootMovement must be called with the part of this movement that an obstacle has blocked.
    // AnimCycleMovement returns the movement during one cycle of the animation.
    virtual FVector GetRootMovement(AActor* Owner) { return FVector(0, 0, 0); }
    virtual void AdjustRootMovement(AActor* Owner, const FVector& Delta) {}
    virtual FVector AnimCycleMovement(AActor* Owner) { return FVector(0, 0, 0); }

    // Returns the bone's coordinate system in world space. Can destroy animation channels, like GetFrame.
    virtual FCoords GetBoneCoords(AActor* Owner, INT Bone) const;
    virtual INT MemFootprint();
    // returns a triangle's vertices, texture and PolyFlags
    virtual FMeshTriangle GetTriangle(INT Index) const;

protected:
    // Writes up to Count vertices and sets Count to the number written. During a tween, the blend from the
    // last pose to a new animation, this can be fewer than requested. The last pose may have been drawn at a
    // lower level of detail, and then contains fewer vertices.
    void WriteFrame(FVector* Out, INT Size, const FCoords& Coords, AActor* Owner, INT& Count, UBOOL bMayGrow);
    void LoadVerts();
    void CheckTriangles();
    INT GetBytes() const; // returns the memory used by the members of UMesh, in bytes
};
static_assert(sizeof(UMesh) == 300);

// A mesh with levels of detail. Its vertices are ordered by importance, so that the first N of them form a
// simpler mesh.
class ENGINE_API KV_RECORD ULodMesh : public UMesh
{
    KV_OBJECT_CLASS(ULodMesh, UMesh, 0)
public:
    TArray<_WORD> LodIndicesA; // for each vertex, the earlier one that replaces it at lower detail
    TArray<_WORD> LodIndicesB;
    TArray<FMeshFace> Faces;
    TArray<_WORD> LodIndicesC;
    TArray<FMeshWedge> Wedges;
    TArray<FMeshMaterial> Materials;
    TArray<FMeshFace> SpecialFaces; // only stored for other programs, so their indices can have any value
    INT LodVerts;
    INT SpecialVerts; // number of vertices that are always drawn, even at the lowest level of detail
    FLOAT LodRadius;
    FLOAT LodSetting1;
    INT LodMinVerts; // minimum number of vertices to draw
    FLOAT LodSetting2, LodSetting3, LodSetting4;
    // new order of each frame's vertices, by importance; applied once after loading
    TArray<_WORD> AnimVertRemap;
    INT RemapFrameVerts;

    ULodMesh() = default;
    ULodMesh(INT NumPolys, INT NumVerts, INT NumFrames);
    void Serialize(FArchive& Ar) override;

    void GetFrame(FVector* OutVerts, INT Size, FCoords Coords, AActor* Owner) override;
    INT GetNumTris() const override;
    void GetTriVerts(INT Index, INT Out[3]) const override;
    void SetScale(FVector NewScale) override;
    INT MemFootprint() override;
    FMeshTriangle GetTriangle(INT Index) const override;

    // Writes up to LODRequest vertices, and sets LODRequest to the number written.
    virtual void GetFrame(FVector* OutVerts, INT Size, FCoords Coords, AActor* Owner, INT& LODRequest);

protected:
    void SetLodRadius(FLOAT Factor);

private:
    void RemapVerts();
};
static_assert(sizeof(ULodMesh) == 432);

// Removes an actor's poses from the cache. They are stored under the actor's object index, so this must be
// called before another actor can get that index.
void ForgetPoses(const AActor* Actor);
