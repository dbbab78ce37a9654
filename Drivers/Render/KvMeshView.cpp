// Draws actors with meshes. Computes their pose, their light and the number of vertices to draw.

#include "Actor/KvInventory.h"
#include "Actor/KvPawn.h"
#include "KvViewDrawer.h"
#include "Mesh/KvSkeletalMesh.h"
#include "View/KvViewport.h"

// ---- Level of detail and vertex transformation -------------------------------------------------------------

// Returns the number of vertices to draw, depending on the actor's size on the screen. Only small figures lose
// vertices, because a character's head is among the first things to disappear.
static INT GetNumLodVertices(const FSceneNode& Frame, const ULodMesh& Mesh, const AActor* Actor,
                             FLOAT Distance)
{
    constexpr FLOAT FullDetailPixels = 12;
    const FLOAT Radius = Mesh.BoundingSphere.W * Mesh.Scale.MaxVal() * std::abs(Actor->DrawScale);
    const FLOAT Pixels = Radius * Frame.Proj.Z / Max(Distance, 1.f);
    const FLOAT Part = Clamp(Pixels * Actor->LodBias / FullDetailPixels, 0.f, 1.f);
    return Max(appRound(FLOAT(Mesh.FrameVerts) * Part), Mesh.LodMinVerts);
}

static void ReplaceOmittedVertices(const ULodMesh& Mesh, FMeshTriangle& Triangle, INT Count)
{
    for (_WORD& iVertex : Triangle.iVertex)
        while (iVertex >= Count)
        {
            const _WORD Replacement =
                Mesh.LodIndicesA.IsValidIndex(iVertex) ? Mesh.LodIndicesA(iVertex) : _WORD(0);
            iVertex = Replacement < iVertex ? Replacement : _WORD(0);
        }
}

// Computes the mesh's vertices and normals, and the triangles that face the viewer
void FViewDrawer::TransformMesh(AActor* Actor, const FCoords& Coords)
{
    guard(FViewDrawer::TransformMesh);
    UMesh* Mesh = Actor->Mesh;
    ULodMesh* LodMesh = Cast<ULodMesh>(Mesh);
    const USkeletalMesh* Skeleton = Cast<USkeletalMesh>(Mesh);
    Triangles.clear();
    Points.assign(Mesh->FrameVerts, {FVector(0.f), FVector(0.f), FVector(0.f)});
    if (Points.empty())
        return;
    INT Count = Mesh->FrameVerts;
    if (LodMesh)
    {
        Count = GetNumLodVertices(Frame, *LodMesh, Actor, Actor->Location.TransformPointBy(Coords).Size());
        LodMesh->GetFrame(&Points[0].Location, sizeof(FMeshPoint), Coords, Actor, Count);
        Count += Skeleton ? 0 : LodMesh->SpecialVerts;
    }
    else
        Mesh->GetFrame(&Points[0].Location, sizeof(FMeshPoint), Coords, Actor);
    if (Actor->bDeleteMe || Count <= 0)
        return;

    // Determines whether normals must be reversed to point outwards. Skeletal meshes have an inverted Y axis,
    // which reverses the winding of their triangles.
    const FVector Scale = Mesh->Scale * Actor->DrawScale;
    const FLOAT Handedness = (Coords.XAxis | (Coords.YAxis ^ Coords.ZAxis)) * Scale.X * Scale.Y * Scale.Z;
    const FLOAT Outward = (Handedness < 0) == !Skeleton ? -1.f : 1.f;
    for (INT i = 0; i < Mesh->GetNumTris(); i++)
    {
        FMeshTriangle Triangle = Mesh->GetTriangle(i);
        if (LodMesh)
            ReplaceOmittedVertices(*LodMesh, Triangle, Count);
        FMeshPoint* Corner[3];
        for (INT k = 0; k < 3; k++)
            Corner[k] = &Points[Triangle.iVertex[k]];
        const FVector& Location = Corner[0]->Location;
        const FVector Normal =
            ((Corner[1]->Location - Location) ^ (Corner[2]->Location - Location)) * Outward;
        if (Normal.IsZero())
            continue;
        for (FMeshPoint* Point : Corner)
            Point->Normal += Normal;
        if ((Normal | Location) < 0.f || (Triangle.PolyFlags & PF_TwoSided) || Frame.Viewport->IsWire())
            Triangles.push_back(Triangle);
    }

    const FLOAT Fat = (FLOAT(Actor->Fatness) - 128.f) / 16.f;
    for (FMeshPoint& Point : Points)
    {
        Point.Normal = Point.Normal.SafeNormal();
        Point.Location += Point.Normal * Fat;
    }
    unguard;
}

// ---- Mesh lighting -----------------------------------------------------------------------------------------

// Computes the light on a mesh. Measures each light only once, at the actor's centre. How much of this light
// a vertex gets depends on the vertex's normal.
void FViewDrawer::LightMesh(AActor* Actor)
{
    if (!IsLit(Actor))
    {
        for (FMeshPoint& Point : Points)
            Point.Light = GetFullLight(Actor);
        return;
    }
    const FVector Middle = GetLitPoint(Actor), Ambient = GetAmbientOn(Actor, Middle);
    for (FMeshPoint& Point : Points)
        Point.Light = Ambient * Actor->ScaleGlow;
    Renderer.Lights.FindLights(Middle, LightSources);
    for (const FLightSource& Source : LightSources)
    {
        const FVector ToLight = (Source.Actor->Location - Middle).SafeNormal();
        const FVector Color =
            Source.Color * (GetLightShare(Source.Actor, Middle, ToLight) * Actor->ScaleGlow);
        const FVector ToLightInView = ToLight.TransformVectorBy(Frame.Coords);
        for (FMeshPoint& Point : Points)
            Point.Light += Color * Max(0.5f + 0.5f * (Point.Normal | ToLightInView), 0.f);
    }
}

// ---- Drawing -----------------------------------------------------------------------------------------------

// Draws the triangles whose vertices are in Corners, then empties Corners.
void FViewDrawer::DrawTriangles(FTextureInfo& Texture, DWORD PolyFlags, FLOAT Distance)
{
    auto Draw = [this, &Texture, PolyFlags, List = std::exchange(Corners, {})]
    {
        std::vector<FTransTexture*> Pointers;
        for (const FTransTexture& Corner : List)
            Pointers.push_back(const_cast<FTransTexture*>(&Corner));
        Device.DrawGouraudPolygonList(&Frame, Texture, Pointers.data(), INT(Pointers.size()), 0, 3, PolyFlags,
                                      nullptr);
    };
    if (PolyFlags & (PF_Translucent | PF_Modulated))
        DrawLater(Distance, std::move(Draw));
    else
        Draw();
}

// Draws all triangles of a mesh that have the same texture
void FViewDrawer::DrawSkin(UTexture* Skin, DWORD PolyFlags)
{
    FTextureInfo& Texture = Renderer.LockTexture(Skin, Frame);
    const FLOAT USize = FLOAT(Texture.USize) * Texture.UScale, VSize = FLOAT(Texture.VSize) * Texture.VScale;
    for (FTransTexture& Corner : Corners)
    {
        Corner.U *= USize;
        Corner.V *= VSize;
    }
    // Back faces were removed before, so all remaining triangles are drawn.
    PolyFlags |= PF_TwoSided | (Skin ? Skin->PolyFlags & PF_Masked : 0);
    DrawTriangles(Texture, PolyFlags, Corners[0].Point.Z);
}

void FViewDrawer::DrawMeshAt(AActor* Actor, const FCoords& Coords, AActor* LitAs)
{
    guard(FViewDrawer::DrawMeshAt);
    TransformMesh(Actor, Coords);
    if (Triangles.empty())
        return;
    if (Frame.Viewport->IsWire())
    {
        for (const FMeshTriangle& Triangle : Triangles)
            for (INT i = 0; i < 3; i++)
                Device.Draw3DLine(&Frame, FPlane(0.55f, 0.6f, 0.7f, 0.f), LINE_ViewSpace,
                                  Points[Triangle.iVertex[i]].Location,
                                  Points[Triangle.iVertex[(i + 1) % 3]].Location);
        return;
    }
    LightMesh(LitAs);

    const DWORD Style = GetStyleFlags(Actor);
    Corners.clear();
    for (size_t i = 0; i < Triangles.size(); i++)
    {
        const FMeshTriangle& Triangle = Triangles[i];
        for (INT k = 0; k < 3; k++)
        {
            const FMeshPoint& Point = Points[Triangle.iVertex[k]];
            const FMeshTexCoord& TexCoord = Triangle.TexCoords[k];
            FTransTexture& Corner = Corners.emplace_back();
            Corner.Point = Point.Location;
            Corner.U = FLOAT(TexCoord.U) / 256.f;
            Corner.V = FLOAT(TexCoord.V) / 256.f;
            if (Actor->bMeshEnviroMap)
            {
                Corner.U = 0.5f + 0.5f * Point.Normal.X;
                Corner.V = 0.5f + 0.5f * Point.Normal.Y;
            }
            Corner.Light = FPlane(Triangle.PolyFlags & (PF_Unlit | PF_Modulated) ? FVector(Actor->ScaleGlow)
                                                                                 : Point.Light);
        }
        const FMeshTriangle* Next = i + 1 < Triangles.size() ? &Triangles[i + 1] : nullptr;
        if (!Next || Next->TextureIndex != Triangle.TextureIndex || Next->PolyFlags != Triangle.PolyFlags)
            DrawSkin(Actor->Mesh->GetTexture(Triangle.TextureIndex, Actor), Style | Triangle.PolyFlags);
    }
    unguard;
}

void FViewDrawer::DrawMesh(AActor* Actor)
{
    DrawMeshAt(Actor, Frame.Coords, Actor);
    if (APawn* Pawn = Actor->bDeleteMe ? nullptr : Cast<APawn>(Actor))
        DrawWeaponOf(Pawn);
}

// Draws the weapon in the coordinate system of the pawn's hand, not at the weapon's own location.
void FViewDrawer::DrawWeaponOf(APawn* Pawn)
{
    AWeapon* Weapon = Pawn->Weapon;
    const USkeletalMesh* Skeleton = Cast<USkeletalMesh>(Pawn->Mesh);
    if (!Weapon || Weapon->bDeleteMe || Weapon->bHideWeapon || !Weapon->ThirdPersonMesh || !Skeleton ||
        Skeleton->AttachBone < 0)
        return;
    FCoords Hand = Skeleton->AttachCoords;
    // AttachCoords are always right-handed. In a mirror, the weapon's Y axis points the other way.
    if (Frame.bMirrored)
        for (FVector* V : {&Hand.Origin, &Hand.XAxis, &Hand.YAxis, &Hand.ZAxis})
            V->Y = -V->Y;
    const TScopedValue<FVector> Location(Weapon->Location, FVector(0.f)),
        Pivot(Weapon->PrePivot, FVector(0.f));
    const TScopedValue<FRotator> Turn(Weapon->Rotation, FRotator(0, 0, 0));
    const TScopedValue<FLOAT> Scale(Weapon->DrawScale, Weapon->ThirdPersonScale);
    const TScopedValue<UMesh*> Mesh(Weapon->Mesh, Weapon->ThirdPersonMesh);
    DrawMeshAt(Weapon, Hand, Pawn);
}
