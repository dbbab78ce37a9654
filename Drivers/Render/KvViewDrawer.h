#pragma once
// Draws one view of a level: the world, its actors, and other views through mirrors, warp zones and the sky.

#include "KvWorldRenderer.h"
#include "Mesh/KvMesh.h"
#include <functional>

UTexture* GetSprite(const AActor* Actor);

// Returns the polygon flags for an actor's Style
DWORD GetStyleFlags(const AActor* Actor);

// Returns the constant brightness of an actor that is drawn without the influence of light sources
FVector GetFullLight(const AActor* Actor);

class FViewDrawer
{
public:
    FViewDrawer(UWorldRenderer& InRenderer, FSceneNode& InFrame, ULevel& InLevel);
    void StartInZone(INT iZone, const FViewRect& Rect) { Visibility.StartInZone(iZone, Rect); }
    void Draw();
    void DrawAlone(AActor* Actor); // draws an actor without a visibility test
    void DrawOutlines();           // draws brushes and actors as lines

private:
    void DrawPolygon(const FSeenPolygon& Seen);

    // Functions that draw surfaces (KvSurfaces.cpp)
    void DrawSurface(const FSeenPolygon& Seen);
    void DrawDecals(const FSeenPolygon& Seen);

    // Functions that draw the views in mirrors, warp zones and the sky (KvOtherViews.cpp). A surface that
    // shows such a view is like a hole in the picture, through which the level is seen from another
    // viewpoint. All polygons that show the same view form one hole.
    struct FHole
    {
        enum EKind
        {
            HOLE_Sky,
            HOLE_Mirror,
            HOLE_WarpZone
        } Kind;
        FPlane Plane; // for a mirror: its plane, facing the viewer
        AWarpZoneInfo* Warp;
        INT iZone; // for a mirror: the zone in front of it
        FViewRect Rect;
        std::vector<FSeenPolygon> Polygons;
    };
    UBOOL AddToHole(const FSeenPolygon& Seen);
    void DrawHole(const FHole& Hole);
    void SetViewpoint(const FHole& Hole, FSceneNode& Inner, INT& iZone) const;

    // Functions that draw lines (KvPlainView.cpp)
    void DrawBrush(const ABrush* Brush, const FPlane& Color);
    void DrawNodes();
    template<class T>
    void DrawOutline(INT NumPoints, const FPlane& Color, const T& GetPoint)
    {
        for (INT i = 0; i < NumPoints; i++)
            Device.Draw3DLine(&Frame, Color, 0, GetPoint(i), GetPoint((i + 1) % NumPoints));
    }

    // Functions that draw actors (KvActors.cpp)
    void DrawActors();
    UBOOL IsInSeenZone(AActor* Actor) const;
    UBOOL IsSeen(AActor* Actor) const;
    void DrawActor(AActor* Actor);
    UBOOL IsLit(const AActor* Actor) const;
    FVector GetLightOn(AActor* Actor); // light at the actor's centre; the actor's shape has no influence
    FVector GetLitPoint(AActor* Actor) const;
    FVector GetAmbientOn(const AActor* Actor, const FVector& LitPoint) const;

    // Functions that draw sprites and particle systems (KvSprites.cpp)
    void DrawSprite(AActor* Actor);
    void DrawParticles(AParticleFX* System);
    void AddSprite(const FVector& Middle, const FVector& Right, const FVector& Down,
                   const FTextureInfo& Texture, const FPlane& Light);

    // Functions that draw meshes (KvMeshView.cpp)
    void DrawMesh(AActor* Actor);
    void DrawWeaponOf(APawn* Pawn);
    void DrawMeshAt(AActor* Actor, const FCoords& Coords, AActor* LitAs);
    void TransformMesh(AActor* Actor, const FCoords& Coords);
    void LightMesh(AActor* Actor);
    void DrawSkin(UTexture* Skin, DWORD PolyFlags);
    void DrawTriangles(FTextureInfo& Texture, DWORD PolyFlags, FLOAT Distance);

    // A translucent object or surface. It is drawn after everything opaque, because that must shine through
    // it. Translucent objects are drawn in order, from far to near.
    struct FPostponedDraw
    {
        FLOAT Distance;
        std::function<void()> Draw;
    };
    void DrawLater(FLOAT Distance, std::function<void()> Draw);
    void DrawPostponed();

    UWorldRenderer& Renderer;
    FSceneNode& Frame;
    ULevel& Level;
    UModel& Model;
    URenderDevice& Device;
    FVisibility Visibility;
    std::vector<FLightSource> LightSources; // the lights that reach the current actor

    // Vertices and triangles of the current mesh, in view space
    struct FMeshPoint
    {
        FVector Location, Normal, Light;
    };
    std::vector<FMeshPoint> Points;
    std::vector<FMeshTriangle> Triangles; // the mesh's triangles that face the viewer
    std::vector<FTransTexture> Corners;   // vertices of the triangles or particles to draw next
    std::vector<FHole> Holes;
    std::vector<FPostponedDraw> PostponedDraws;
};
