#pragma once
// Meshes with vertex animation: each frame stores all vertices.

#include "Mesh/KvAnimSeq.h"
#include "World/KvPrimitive.h"

// ---- Records -----------------------------------------------------------------------------------------------

// A vertex in one frame, in mesh units: three signed fields of 11, 11 and 10 bits.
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

// Texture coordinates, in 256ths of the texture's size.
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
    INT TextureIndex; // the slot of its texture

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

// A vertex of a face: an index, and its texture coordinates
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
    TLazyArray<FMeshPackedVert> Verts; // frame f begins at f * FrameVerts
    TLazyArray<FMeshTriangle> Tris;
    TArray<FMeshAnimSeq> AnimSeqs;
    TLazyArray<FMeshVertConnect> VertConnects;
    TArray<FBox> BoundingBoxes; // one for each frame
    TArray<FSphere> BoundingSpheres;
    TLazyArray<INT> VertLinks;
    TArray<UTexture*> Textures; // index: the texture slot
    TArray<DWORD> TextureValues;
    INT FrameVerts, AnimFrames;
    DWORD FlagsMask, FlagsSet;

    // Transformation from the mesh to its actor
    FVector Scale;
    FVector Origin; // the point of the mesh that lies at the actor's location
    FRotator OriginRotation;
    INT ToolValue0, ToolValue1;

    UMesh();
    UMesh(INT NumPolys, INT NumVerts, INT NumFrames);
    void Serialize(FArchive& Ar) override;

    // Collision
    FBox GetCollisionBoundingBox(const AActor* Owner, UBOOL bExact) const override;
    FVector GetCollisionExtent(const AActor* Owner) const override;

    // Returns a box around everything that will be drawn, as one corner and the three edges that meet there.
    virtual FCoords GetRenderBoundingBox(const AActor* Owner, INT Exact);

    virtual FMeshAnimSeq* GetAnimSeq(FName Name);
    virtual const FMeshAnimSeq* GetAnimSeq(FName Name) const;

    // Writes all vertices, Size bytes apart, transformed by Coords. It can end an animation, which runs
    // script that may destroy actors.
    virtual void GetFrame(FVector* OutVerts, INT Size, FCoords Coords, AActor* Owner);
    virtual INT GetNumTris() const;
    virtual void GetTriVerts(INT Index, INT Out[3]) const;
    virtual UTexture* GetTexture(INT Index, AActor* Owner);
    virtual void SetScale(FVector NewScale);

    // Root motion: the movement since the last call, the part that a wall blocked, and the length of one
    // animation cycle
    virtual FVector GetRootMovement(AActor* Owner) { return FVector(0, 0, 0); }
    virtual void AdjustRootMovement(AActor* Owner, const FVector& Delta) {}
    virtual FVector AnimCycleMovement(AActor* Owner) { return FVector(0, 0, 0); }

    virtual FCoords GetBoneCoords(AActor* Owner, INT Bone) const; // in world space
    virtual INT MemFootprint();
    virtual FMeshTriangle GetTriangle(INT Index) const; // a triangle with everything that drawing needs

protected:
    // Writes up to Count vertices and sets Count to their number. During a tween there can be fewer, as the
    // pose that it starts from may have been drawn with less detail.
    void WriteFrame(FVector* Out, INT Size, const FCoords& Coords, AActor* Owner, INT& Count, UBOOL bMayGrow);
    void LoadVerts();
    void CheckTriangles();
    INT GetBytes() const; // size of the members that all meshes have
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
    TArray<FMeshFace> SpecialFaces;
    INT LodVerts;
    INT SpecialVerts; // number of vertices that are drawn at every level of detail
    FLOAT LodRadius;
    FLOAT LodSetting1;
    INT LodMinVerts; // minimum number of vertices to draw
    FLOAT LodSetting2, LodSetting3, LodSetting4;
    TArray<_WORD> AnimVertRemap; // reorders the stored frames by importance, once after loading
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

// Drops an actor's cached poses. Must be called before another actor can get its index.
void ForgetPoses(const AActor* Actor);
