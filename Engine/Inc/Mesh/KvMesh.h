#pragma once
// Meshes whose frames hold the places of their vertices.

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

// A place on a texture, in 256ths of its size.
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

// A corner of faces: a vertex with its place on the texture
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

// The shape of an actor. Its vertices come with GetFrame, as the actor's animation has them at the moment.
class ENGINE_API KV_RECORD UMesh : public UBoxPrim
{
    KV_OBJECT_CLASS(UMesh, UBoxPrim, 0)
public:
    TLazyArray<FMeshPackedVert> Verts; // those of frame f begin at f * FrameVerts
    TLazyArray<FMeshTriangle> Tris;
    TArray<FMeshAnimSeq> AnimSeqs;
    TLazyArray<FMeshVertConnect> VertConnects;
    TArray<FBox> BoundingBoxes; // of each frame
    TArray<FSphere> BoundingSpheres;
    TLazyArray<INT> VertLinks;
    TArray<UTexture*> Textures; // by slot
    TArray<DWORD> TextureValues;
    INT FrameVerts, AnimFrames;
    DWORD FlagsMask, FlagsSet;

    // Where it stands on its actor
    FVector Scale;
    FVector Origin; // the point of the mesh that lies on the actor's place
    FRotator OriginRotation;
    INT ToolValue0, ToolValue1;

    UMesh();
    UMesh(INT NumPolys, INT NumVerts, INT NumFrames);
    void Serialize(FArchive& Ar) override;

    // As a shape that collides
    FBox GetCollisionBoundingBox(const AActor* Owner, UBOOL bExact) const override;
    FVector GetCollisionExtent(const AActor* Owner) const override;

    // A corner and the three edges that meet there, around what will be drawn
    virtual FCoords GetRenderBoundingBox(const AActor* Owner, INT Exact);

    virtual FMeshAnimSeq* GetAnimSeq(FName Name);
    virtual const FMeshAnimSeq* GetAnimSeq(FName Name) const;

    // Writes all vertices, Size bytes apart, in the system that Coords leads to. To end an animation it may run script that
    // destroys actors.
    virtual void GetFrame(FVector* OutVerts, INT Size, FCoords Coords, AActor* Owner);
    virtual INT GetNumTris() const;
    virtual void GetTriVerts(INT Index, INT Out[3]) const;
    virtual UTexture* GetTexture(INT Index, AActor* Owner);
    virtual void SetScale(FVector NewScale);

    // How far the skeleton has walked since the last call, what a wall kept it from, and how far one cycle leads
    virtual FVector GetRootMovement(AActor* Owner) { return FVector(0, 0, 0); }
    virtual void AdjustRootMovement(AActor* Owner, const FVector& Delta) {}
    virtual FVector AnimCycleMovement(AActor* Owner) { return FVector(0, 0, 0); }

    virtual FCoords GetBoneCoords(AActor* Owner, INT Bone) const; // in the world
    virtual INT MemFootprint();
    virtual FMeshTriangle GetTriangle(INT Index) const; // with all that drawing needs

protected:
    // Writes the first Count vertices. Mostly: a tween shows no more than the last picture had, and sets Count.
    void WriteFrame(FVector* Out, INT Size, const FCoords& Coords, AActor* Owner, INT& Count, UBOOL bMayGrow);
    void LoadVerts();
    void CheckTriangles();
    INT GetBytes() const; // of what all meshes have
};
static_assert(sizeof(UMesh) == 300);

// A mesh whose vertices are ordered by what they add to its shape: any first part of them makes a simpler one.
class ENGINE_API KV_RECORD ULodMesh : public UMesh
{
    KV_OBJECT_CLASS(ULodMesh, UMesh, 0)
public:
    TArray<_WORD> LodIndicesA; // for each vertex the earlier one that stands in when it is left out
    TArray<_WORD> LodIndicesB;
    TArray<FMeshFace> Faces;
    TArray<_WORD> LodIndicesC;
    TArray<FMeshWedge> Wedges;
    TArray<FMeshMaterial> Materials;
    TArray<FMeshFace> SpecialFaces;
    INT LodVerts;
    INT SpecialVerts; // come with every level of detail
    FLOAT LodRadius;
    FLOAT LodSetting1;
    INT LodMinVerts; // no fewer are drawn
    FLOAT LodSetting2, LodSetting3, LodSetting4;
    TArray<_WORD> AnimVertRemap; // brings stored frames into the order of detail, once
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

    // Writes as many vertices as are asked for, and sets LODRequest to how many came.
    virtual void GetFrame(FVector* OutVerts, INT Size, FCoords Coords, AActor* Owner, INT& LODRequest);

protected:
    void SetLodRadius(FLOAT Factor);

private:
    void RemapVerts();
};
static_assert(sizeof(ULodMesh) == 432);

// What is kept of an actor's poses. Its number may soon be another actor's.
void ForgetPoses(const AActor* Actor);
