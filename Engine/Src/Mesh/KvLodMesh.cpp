// Meshes with levels of detail.

#include "KvMeshPose.h"

ULodMesh::ULodMesh(INT NumPolys, INT NumVerts, INT NumFrames)
    : LodVerts(0)
    , SpecialVerts(0)
    , LodRadius(0.f)
    , LodSetting1(1.f)
    , LodMinVerts(10)
    , LodSetting2(0.3f)
    , LodSetting3(0.f)
    , LodSetting4(0.f)
    , RemapFrameVerts(0)
{
    guard(ULodMesh::ULodMesh);
    // The default constructor of UMesh has left all sizes at 0, so they are set here. GetNumTris
    // still returns 0 for the new mesh, as it counts Faces, not Tris.
    AnimFrames = NumFrames;
    FrameVerts = NumVerts;
    Tris.AddZeroed(NumPolys);
    Verts.AddZeroed(NumVerts * NumFrames);
    BoundingBoxes.AddZeroed(NumFrames);
    BoundingSpheres.AddZeroed(NumFrames);
    unguardf((TEXT("(%s)"), GetFullName()));
}

void ULodMesh::Serialize(FArchive& Ar)
{
    guard(ULodMesh::Serialize);
    if (Ar.IsSaving())
        Tris = TLazyArray<FMeshTriangle>(); // clears the triangles, as this kind of mesh uses Faces
    Super::Serialize(Ar);
    Ar << LodIndicesA << LodIndicesB << Faces << LodIndicesC << Wedges << Materials << SpecialFaces;
    Ar << LodVerts << SpecialVerts << LodRadius << LodSetting4 << LodSetting1 << LodMinVerts << LodSetting2
       << LodSetting3;
    Ar << AnimVertRemap << RemapFrameVerts;
    if (!Ar.IsLoading())
        return;

    // The checks below let GetTriVerts and GetTriangle follow the indices from face to wedge to
    // vertex, and from face to material, without testing them again.
    LodMinVerts = Min(LodMinVerts, FrameVerts);
    // GetFrame needs this range, because it uses FrameVerts - SpecialVerts as an upper limit.
    RequireValid(SpecialVerts >= 0 && SpecialVerts <= FrameVerts, this, TEXT("its special vertices"));
    for (const FMeshWedge& Wedge : Wedges)
        RequireValid(Wedge.iVertex < FrameVerts, this, TEXT("a wedge"));
    for (const FMeshFace& Face : Faces)
    {
        for (const _WORD iWedge : Face.iWedge)
            RequireValid(Wedges.IsValidIndex(iWedge), this, TEXT("a face"));
        RequireValid(Materials.IsValidIndex(Face.MaterialIndex), this, TEXT("a face's material"));
    }
    // An index that is too high needs no check, as GetTexture finds no texture of the mesh for it.
    for (const FMeshMaterial& Material : Materials)
        RequireValid(Material.TextureIndex >= 0, this, TEXT("a material"));
    if (AnimVertRemap.Num())
        RemapVerts();
    unguardf((TEXT("(%s)"), GetFullName()));
}

// Puts the vertices of each frame in the order given by AnimVertRemap. A frame then has FrameVerts
// vertices instead of RemapFrameVerts, which is the layout that WriteFrame reads. For example,
// with 2 stored vertices per frame and the order 1, 0, 1, the second frame takes the stored
// vertices 3, 2, 3.
void ULodMesh::RemapVerts()
{
    Verts.Load();
    // The product is calculated in 64 bits, because it could overflow an INT.
    RequireValid(AnimVertRemap.Num() >= FrameVerts && RemapFrameVerts >= 0 &&
                     Verts.Num() >= SQWORD(RemapFrameVerts) * AnimFrames,
                 this, TEXT("its order of vertices"));
    for (const _WORD iVertex : AnimVertRemap)
        RequireValid(iVertex < RemapFrameVerts, this, TEXT("its order of vertices"));
    TArray<FMeshPackedVert> Sorted;
    Sorted.Empty(FrameVerts * AnimFrames);
    for (INT iFrame = 0; iFrame < AnimFrames; iFrame++)
        for (INT i = 0; i < FrameVerts; i++)
            Sorted.AddItem(Verts(iFrame * RemapFrameVerts + AnimVertRemap(i)));
    // Assigns only the array part, and leaves the state for lazy loading as it is.
    static_cast<TArray<FMeshPackedVert>&>(Verts) = Sorted;
    // An empty list marks the vertices as sorted. Otherwise, a saved mesh would be sorted a second
    // time when it is loaded.
    AnimVertRemap.Empty();
}

// ---- Triangles, scale and memory use -----------------------------------------------------------------------

INT ULodMesh::GetNumTris() const
{
    return Faces.Num();
}

void ULodMesh::GetTriVerts(INT Index, INT Out[3]) const
{
    for (INT i = 0; i < 3; i++)
        Out[i] = Wedges(Faces(Index).iWedge[i]).iVertex;
}

FMeshTriangle ULodMesh::GetTriangle(INT Index) const
{
    const FMeshFace& Face = Faces(Index);
    const FMeshMaterial& Material = Materials(Face.MaterialIndex);
    FMeshTriangle Triangle{{}, {}, Material.PolyFlags, Material.TextureIndex};
    for (INT i = 0; i < 3; i++)
    {
        const FMeshWedge& Wedge = Wedges(Face.iWedge[i]);
        Triangle.iVertex[i] = Wedge.iVertex;
        Triangle.TexCoords[i] = Wedge.TexCoord;
    }
    return Triangle;
}

void ULodMesh::SetLodRadius(FLOAT Factor)
{
    // With a sphere radius of 64, a largest scale of 2 and a factor of 1/128, the result is 1.
    LodRadius = BoundingSphere.W * Scale.MaxVal() * Factor;
}

void ULodMesh::SetScale(FVector NewScale)
{
    Scale = NewScale;
    // The radius depends on the scale, so it is calculated again. This replaces a factor from an
    // earlier call of SetLodRadius.
    SetLodRadius(1 / 128.f);
}

INT ULodMesh::MemFootprint()
{
    // GetBytes already contains the size of UMesh, so only the difference is added.
    return GetBytes() + INT(sizeof(ULodMesh) - sizeof(UMesh)) +
           2 * (AnimVertRemap.Num() + LodIndicesA.Num() + LodIndicesB.Num() + LodIndicesC.Num()) +
           8 * (SpecialFaces.Num() + Materials.Num() + Faces.Num()) + 4 * Wedges.Num();
}

// ---- Vertex animation --------------------------------------------------------------------------------------

void ULodMesh::GetFrame(FVector* OutVerts, INT Size, FCoords Coords, AActor* Owner)
{
    INT Request = FrameVerts;
    GetFrame(OutVerts, Size, Coords, Owner, Request);
}

void ULodMesh::GetFrame(FVector* OutVerts, INT Size, FCoords Coords, AActor* Owner, INT& LODRequest)
{
    guard(UMesh::GetFrame);
    // LODRequest doesn't include the special vertices, which are added at every level of detail.
    // With 100 vertices, 10 of them special, a request of 200 gives 90 + 10, and a request of 0
    // gives 10.
    INT Count = Clamp(LODRequest, 0, FrameVerts - SpecialVerts) + SpecialVerts;
    WriteFrame(OutVerts, Size, Coords, Owner, Count, 1);
    // WriteFrame can lower Count during a tween, so the caller must use the number returned here.
    LODRequest = Count - SpecialVerts;
    unguardf((TEXT("(%s)"), GetFullName()));
}

KV_IMPLEMENT_CLASS(ULodMesh)
