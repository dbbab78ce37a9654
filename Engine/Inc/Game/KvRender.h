#pragma once
// Drawing the world: the renderer decides what is visible, and a render device turns it into pixels. Both are
// modules, and the settings name their classes.

#include "Actor/KvActor.h"
#include "Texture/KvTexture.h"
#include "World/KvPoly.h"

struct FSpanBuffer; // reserved: always null

// ---- Views -------------------------------------------------------------------------------------------------

// What a view shows: values of the player's RendMap
enum EViewMode : INT
{
    VIEW_Wire = 1,
    VIEW_Zones = 2,      // one colour for each zone, another for portals
    VIEW_TextureUse = 3, // one colour for each texture
    VIEW_BspCuts = 4,    // one colour for the polygon of each BSP node
    VIEW_Lit = 5,
    VIEW_Textured = 6, // textured without lighting
    VIEW_Top = 13,     // orthographic wireframe
    VIEW_Front = 14,
    VIEW_Side = 15,
    VIEW_Texture = 16, // from here on, views of the viewport's ShownObject
    VIEW_TextureSheet = 17,
    VIEW_Mesh = 18,
    VIEW_CutScene = 19,
};

// What is drawn: bits of the player's ShowFlags
enum EShowFlags : DWORD
{
    SHOW_ActorRadii = 0x2, // with SHOW_Actors: also their radii
    SHOW_Backdrop = 0x4,   // the sky
    SHOW_Actors = 0x8,
    SHOW_Coords = 0x10,
    SHOW_ActorIcons = 0x20, // with SHOW_Actors: their sprites only
    SHOW_Brush = 0x40,      // the builder brush
    SHOW_Movers = 0x400,
    SHOW_Realtime = 0x800,
    SHOW_Paths = 0x1000,
    SHOW_RealtimeAlways = 0x4000,
    SHOW_Bounds = 0x8000,
    SHOW_Bones = 0x10000,
    SHOW_PlayersView = SHOW_Actors | SHOW_Backdrop | SHOW_Realtime | SHOW_RealtimeAlways,
};

// A rectangle of a frame, in pixels
struct FScreenBounds
{
    INT MinX, MinY, MaxX, MaxY;
    INT Spare[2];
};

// A view that is being drawn. In view space, X points to the right, Y down, and Z into the picture.
struct ENGINE_API FSceneNode
{
    UViewport* Viewport = nullptr;

    // Nested views, through mirrors, warp zones and sky surfaces. DepthScale puts them behind the surrounding
    // picture.
    FSceneNode* Outer = nullptr; // the enclosing view
    ULevel* Level = nullptr;
    INT NumOuter = 0;       // nesting depth
    FLOAT DepthScale = 1.f; // factor for 1/Z before depths are compared
    UBOOL bMirrored = 0;    // left and right are swapped, which also reverses the winding of polygons
    UBOOL bCut = 0;         // clips everything behind CutPlane,
    FPlane CutPlane{0.f};   // which is in view space
    INT Spare44[2] = {};

    // Position
    FCoords Coords;   // from the world to the view
    FCoords Uncoords; // directions back to the world
    FScreenBounds* Bounds = nullptr;
    INT Spare152[3] = {};

    // Size in pixels, and values computed from it and the player's field of view
    INT X = 0, Y = 0;
    INT XB = 0, YB = 0; // position on the viewport
    FLOAT FX, FY;
    FLOAT FX15, FY15;
    FLOAT FX2, FY2; // half of the size
    FLOAT Zoom;     // in orthographic views: world units per pixel
    FVector Proj;   // Proj.Z is the number of pixels per unit at distance 1
    FVector RProj;
    FLOAT PrjXM, PrjYM, PrjXP, PrjYP; // a point is in view if -X < Z * PrjXM, X < Z * PrjXP and so on
    FVector ViewSides[4];             // the edges of the view frustum
    FPlane ViewPlanes[4];             // the frustum's side planes, facing inwards

    void ComputeRenderCoords(FVector& Location, FRotator& Rotation);
    void ComputeRenderSize();
    BYTE* Screen(INT ScreenX, INT ScreenY) const;
};

// ---- Devices -----------------------------------------------------------------------------------------------

// Texture coordinates are in world units at the texture's normal scale. FTextureInfo::UScale and VScale are
// the number of units per texel of the locked level.

// A vertex of a polygon with vertex lighting
struct FTransTexture
{
    FVector Point; // in view space
    FLOAT U, V;
    FPlane Light; // red, green, blue: a factor for the texture's colour
};

// A vertex of a polygon with a light map
struct FLitPoint
{
    FVector Point; // in view space
    FLOAT U, V;
    FLOAT LightU, LightV; // position in the light map; 0 is the centre of its first texel
};

enum ELineFlags : DWORD
{
    LINE_ViewSpace = 0x4 // the points are in view space already
};

enum ERenderLockFlags : DWORD
{
    LOCKR_ClearScreen = 0x1
};

// Draws polygons, tiles and lines with the processor or a graphics card. A frame lasts from Lock to Unlock.
// Its pixels are then at the viewport's ScreenPointer: 32 bits each, blue first, in rows of exactly SizeX
// pixels.
class ENGINE_API KV_RECORD URenderDevice : public USubsystem
{
    KV_ABSTRACT_CLASS(URenderDevice, USubsystem, CLASS_Abstract | CLASS_Config)
public:
    // Options for UTexture::Lock
    BYTE LowestLOD; // the finest mip level that the device accepts
    UBOOL bTakesDXT1;
    UBOOL bLoadsTextures; // the device loads the mip levels' data itself

    FStringNoInit Description;
    INT DescFlags;
    UViewport* Viewport; // the viewport that it draws for
    INT Spare76[3];
    UBOOL VolumetricLighting;
    UBOOL ShinySurfaces;
    UBOOL Coronas;
    UBOOL HighDetailActors;
    INT Spare104;
    INT PrecacheRequest; // the next frame should precache
    INT Spare112[2];
    UBOOL DetailTextures;
    BYTE Spare124[2][32];

    void StaticConstructor();
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override;

    // Life. Init returns 0 if the device can't start.
    virtual void Placeholder() {}
    virtual UBOOL Init(UViewport* InViewport, INT NewX, INT NewY, INT NewColorBytes, UBOOL Fullscreen) = 0;
    virtual UBOOL ChangeResolution(INT NewX, INT NewY, INT NewColorBytes, UBOOL Fullscreen) = 0;
    virtual void Exit() = 0;
    virtual void Flush(UBOOL AllowPrecache) = 0; // drops all cached textures

    // Frames. With HitData, the frame draws no picture: Unlock writes the hit proxies at the viewport's hit
    // rectangle to HitData. HitSize is the buffer's size in bytes; Unlock sets it to the number of bytes
    // written.
    virtual void Lock(FPlane FlashScale, FPlane FlashFog, FPlane ScreenClear, DWORD RenderLockFlags,
                      BYTE* HitData, INT* HitSize) = 0;
    virtual void Unlock(UBOOL Blit) = 0;

    // Drawing. An invisible polygon only writes depth, so it hides what is drawn behind it later.
    virtual void DrawLitPolygon(FSceneNode* Frame, FTextureInfo& Info, FTextureInfo* LightMap,
                                const FLitPoint* Points, INT NumPoints,
                                DWORD PolyFlags) = 0; // without LightMap: unlit
    virtual void vtblPadDraw() {}
    // Draws convex polygons with PolyPoints vertices each, from Pts[FirstPt] on
    virtual void DrawGouraudPolygonList(FSceneNode* Frame, FTextureInfo& Info, FTransTexture** Pts,
                                        INT NumPts, INT FirstPt, INT PolyPoints, DWORD PolyFlags,
                                        FSpanBuffer* Span) = 0;
    virtual void DrawGouraudPolygon(FSceneNode* Frame, FTextureInfo& Info, FTransTexture** Pts, INT NumPts,
                                    DWORD PolyFlags, FSpanBuffer* Span)
    {
        DrawGouraudPolygonList(Frame, Info, Pts, NumPts, 0, NumPts, PolyFlags, Span);
    }
    // Draws a rectangle at depth Z. With a depth of 1 or less it is in front of everything.
    virtual void DrawTile(FSceneNode* Frame, FTextureInfo& Info, FLOAT X, FLOAT Y, FLOAT XL, FLOAT YL,
                          FLOAT U, FLOAT V, FLOAT UL, FLOAT VL, FSpanBuffer* Span, FLOAT Z, FPlane Color,
                          FPlane Fog, DWORD PolyFlags) = 0;
    virtual void Draw3DLine(FSceneNode* Frame, FPlane Color, DWORD LineFlags, FVector P1, FVector P2);
    virtual void Draw2DClippedLine(FSceneNode* Frame, FPlane Color, DWORD LineFlags, FVector P1, FVector P2);
    virtual void Draw2DLine(FSceneNode* Frame, FPlane Color, DWORD LineFlags, FVector P1, FVector P2) = 0;
    virtual void Draw2DPoint(FSceneNode* Frame, FPlane Color, DWORD LineFlags, FLOAT X1, FLOAT Y1, FLOAT X2,
                             FLOAT Y2, FLOAT Z) = 0;
    // everything drawn afterwards is in front of everything drawn before
    virtual void ClearDepth(FSceneNode* Frame) = 0;

    // Hit testing: everything drawn between PushHit and PopHit belongs to the proxy. A forced proxy is hit if
    // nothing else is.
    virtual void PushHit(const BYTE* Data, INT Size) = 0;
    virtual void PopHit(INT Size, UBOOL bForce) = 0;
    virtual void vtblPadHit() {}

    // The frame
    virtual void ReadPixels(FColor* Pixels) = 0; // 4 bytes each, blue first; rows from top to bottom
    virtual void EndFlash() {}                   // applies the screen flash to everything drawn so far
    virtual void DrawStats(FSceneNode* Frame) {}
    virtual void SetSceneNode(FSceneNode* Frame) {
    } // sets the view for the following calls; call it again after a change of size
    virtual void PrecacheTexture(FTextureInfo& Info, DWORD PolyFlags) {}
    virtual void* GetOsSurface(void* Window, UBOOL Create) { return nullptr; }

    virtual void vtblPad0() {}
    virtual void vtblPad1() {}
    virtual void vtblPad2() {}
    virtual void vtblPad3() {}
    virtual void vtblPad4() {}
    virtual void vtblPad5() {}
    virtual void vtblPad6() {}
    virtual void vtblPad7() {}

protected:
    URenderDevice() {}
};
static_assert(sizeof(URenderDevice) == 188);

// ---- The renderer ------------------------------------------------------------------------------------------

// Decides what is visible, and draws it with the viewport's render device.
class ENGINE_API KV_RECORD URenderBase : public USubsystem
{
    KV_ABSTRACT_CLASS(URenderBase, USubsystem, CLASS_Abstract | CLASS_Config | CLASS_Transient)
public:
    UEngine* Engine;

    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override { return 0; }
    virtual void Init(UEngine* InEngine) { Engine = InEngine; }

    // Views. Each master frame that is created must be finished; they can be nested.
    virtual void PreRenderFrame(FSceneNode* Frame) = 0;
    virtual void PostRenderFrame(FSceneNode* Frame) = 0;
    virtual FSceneNode* CreateMasterFrame(UViewport* Viewport, FVector Location, FRotator Rotation,
                                          FScreenBounds* Bounds) = 0;
    virtual void vtblPadFrame() {}
    virtual void FinishMasterFrame() = 0;

    // Drawing
    virtual void DrawWorld(FSceneNode* Frame) = 0;
    virtual void DrawActor(FSceneNode* Frame, AActor* Actor) = 0; // draws an actor without a visibility test
    virtual void DrawBox(FSceneNode* Frame, FPlane Color, DWORD LineFlags, const FBox& Box,
                         const FCoords& Coords) = 0;
    // Draws an upright cylinder. With SecondRadius it is elliptic: Radius along the Y axis, SecondRadius
    // along X.
    virtual void DrawCylinder(FSceneNode* Frame, FPlane Color, DWORD LineFlags, const FCoords& Coords,
                              FLOAT Radius, FLOAT HalfHeight, FLOAT SecondRadius = -1.f) = 0;
    virtual void vtblPadDraw0() {}
    virtual void vtblPadDraw1() {}
    virtual void vtblPadDraw2() {}
    virtual void PrecacheViewport(UViewport* Viewport) = 0;

    virtual void vtblPad0() {}
    virtual void vtblPad1() {}
    virtual void vtblPad2() {}
    virtual void vtblPad3() {}

    void Draw3DLine(FSceneNode* Frame, FPlane Color, DWORD LineFlags, const FVector& P1, const FVector& P2);

protected:
    URenderBase() {}
};
static_assert(sizeof(URenderBase) == 48);

// A copy of an actor's data, and a link to the next copy, which is deleted with it.
struct FActorNode
{
    alignas(AActor) BYTE Record[sizeof(AActor)];
    FActorNode* NextNode = nullptr;

    ~FActorNode() { delete NextNode; }
};

// Lets the renderer draw an actor several times in a frame, or other actors in its place. Call Init and
// First, then CurrentItem and Next until IsDone, and UnInit at the end.
class ENGINE_API KV_RECORD URenderIterator : public UObject
{
    KV_OBJECT_CLASS(URenderIterator, UObject, 0)
public:
    INT MaxItems;
    INT Index;
    APlayerPawn* Observer;
    FSceneNode* Frame;

    URenderIterator();
    virtual void Init(FSceneNode* InFrame);
    virtual void UnInit() { Frame = nullptr; }
    virtual void First() { Index = 0; }
    virtual void Next() { Index++; }
    virtual bool IsDone() { return Index >= MaxItems; }
    virtual AActor* CurrentItem();
};
static_assert(sizeof(URenderIterator) == 56);
