#pragma once
// Draws one view of a level: the world, its actors, and other views through mirrors, warp zones and the sky.

#include "KvWorldRenderer.h"
#include "Mesh/KvMesh.h"
#include <functional>

// The polygon flags of an actor's Style
DWORD GetStyleFlags(const AActor* Actor);

// On an actor that shows in full, whatever lights there are
FVector GetFullLight(const AActor* Actor);

class FViewDrawer
{
public:
    FViewDrawer(UWorldRenderer& InRenderer, FSceneNode& InFrame, ULevel& InLevel);
    void Enter(INT iZone, const FViewRect& Rect) { Visibility.Enter(iZone, Rect); }
    void Draw();
    void DrawAlone(AActor* Actor); // whether it is in view or not
    void DrawOutlines();           // the level as lines: brushes and actors

private:
    // Surfaces (KvSurfaces.cpp)
    void SeePolygon(const FSeenPolygon& Seen);
    void DrawSurface(const FSeenPolygon& Seen, DWORD MoreFlags = 0);
    void DrawDecals(const FSeenPolygon& Seen);

    // Views through holes (KvOtherViews.cpp): all polygons that show the same one
    struct FHole
    {
        enum EKind
        {
            HOLE_Sky,
            HOLE_Mirror,
            HOLE_WarpZone
        } Kind;
        FPlane Plane; // of a mirror, facing the eye
        AWarpZoneInfo* Warp;
        INT iZone; // before a mirror
        FViewRect Rect;
        std::vector<FSeenPolygon> Polygons;
    };
    UBOOL AddToHole(const FSeenPolygon& Seen);
    void DrawHole(const FHole& Hole);
    void PlaceView(const FHole& Hole, FSceneNode& Inner, INT& iZone) const;

    // Lines (KvPlainView.cpp)
    void DrawBrush(const ABrush* Brush, const FPlane& Color);
    void DrawNodes();
    template<class T>
    void DrawOutline(INT NumPoints, const FPlane& Color, const T& GetPoint)
    {
        for (INT i = 0; i < NumPoints; i++)
            Device.Draw3DLine(&Frame, Color, 0, GetPoint(i), GetPoint((i + 1) % NumPoints));
    }

    // Actors (KvActors.cpp)
    void DrawActors();
    UBOOL IsSeen(AActor* Actor) const;
    void DrawActor(AActor* Actor);
    void DrawSprite(AActor* Actor);
    FVector GetLightOn(AActor* Actor); // where the actor's shape plays no part
    FVector GetAmbientOn(const AActor* Actor) const;
    void DrawParticles(AParticleFX* System); // KvParticles.cpp

    // Meshes (KvMeshView.cpp)
    void DrawMesh(AActor* Actor);
    void DrawWeaponOf(APawn* Pawn);
    void DrawMeshAt(AActor* Actor, const FCoords& Coords, AActor* LitAs);
    void PlaceMesh(AActor* Actor, const FCoords& Coords);
    void LightMesh(AActor* Actor);
    void DrawSkin(UTexture* Skin, DWORD PolyFlags);
    void DrawTriangles(FTextureInfo& Texture, DWORD PolyFlags, FLOAT Distance);

    // What lets through what is behind it is drawn last, the farthest first.
    struct FLate
    {
        FLOAT Distance;
        std::function<void()> Draw;
    };
    void DrawLater(FLOAT Distance, std::function<void()> Draw);
    void DrawLate();

    UWorldRenderer& Renderer;
    FSceneNode& Frame;
    ULevel& Level;
    UModel& Model;
    URenderDevice& Device;
    FVisibility Visibility;
    std::vector<FLitBy> LitBy; // the actor that is being drawn

    // The mesh that is being drawn, in view space
    struct FMeshPoint
    {
        FVector Place, Normal, Light;
    };
    std::vector<FMeshPoint> Points;
    std::vector<FMeshTriangle> Triangles; // those that face the eye
    std::vector<FTransTexture> Corners;   // of what is drawn next, also of particles
    std::vector<FHole> Holes;
    std::vector<FLate> Late;
};
