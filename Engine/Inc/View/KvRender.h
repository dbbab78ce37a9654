#pragma once
// Drawing the world: the renderer decides what is visible, and a render device turns it into pixels. Both are
// modules, and the settings name their classes.

#include "Actor/KvActor.h"
#include "Texture/KvTexture.h"
#include "World/KvPoly.h"

struct FSpanBuffer; // span buffers aren't implemented: all pointers to them are null

// ---- View modes and scene nodes ----------------------------------------------------------------------------

// How a view draws the level: values of APlayerPawn::RendMap
enum EViewMode : INT
{
    VIEW_Wire = 1,
    VIEW_Zones = 2,      // draws each zone in a colour of its own, and portals in another one
    VIEW_TextureUse = 3, // draws a plain colour in place of each texture; each texture has its own colour
    VIEW_BspCuts = 4,    // draws the polygon of each BSP node in a colour of its own
    VIEW_Lit = 5,
    VIEW_Textured = 6, // draws the level textured, without lighting
    VIEW_Top = 13,     // draws an orthographic wireframe, seen from above
    VIEW_Front = 14,
    VIEW_Side = 15,
    VIEW_Texture = 16, // this mode and all higher ones show the viewport's ShownObject
    VIEW_TextureSheet = 17,
    VIEW_Mesh = 18,
    VIEW_CutScene = 19,
};

// What a view draws: bits of APlayerPawn::ShowFlags. The editor also sets bits that aren't listed here, such
// as 0x2280: these have no effect.
enum EShowFlags : DWORD
{
    SHOW_ActorRadii = 0x2, // draws the collision cylinder or box of each actor; needs SHOW_Actors
    SHOW_Backdrop = 0x4,   // draws the sky
    SHOW_Actors = 0x8,
    SHOW_Coords = 0x10,
    SHOW_ActorIcons = 0x20, // draws actors as sprites only; needs SHOW_Actors
    SHOW_Brush = 0x40,      // draws the builder brush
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

    // Nested views: a mirror, warp zone or sky surface shows another view. DepthScale puts that view's depths
    // behind everything in the enclosing view.
    FSceneNode* Outer = nullptr; // view that contains the mirror, warp zone or sky; null for the main view
    ULevel* Level = nullptr;
    INT NumOuter = 0; // nesting depth: 0 for the main view, 1 for a view in a mirror, and so on
    // Factor for the depth values (1/Z) of this view: 1 for the main view. For a view in a mirror, warp zone
    // or sky surface it is much smaller. So everything in that view counts as farther away than the view
    // around it.
    FLOAT DepthScale = 1.f;
    UBOOL bMirrored = 0;    // the view is a mirror image, which also reverses the winding of polygons
    UBOOL bHasCutPlane = 0; // whether the view clips everything behind CutPlane
    FPlane CutPlane{0.f};   // the clipping plane in view space; used only if bHasCutPlane is set
    INT Spare44[2] = {};

    // Coordinate systems of the camera
    FCoords Coords;   // transforms points from world space to view space
    FCoords Uncoords; // transforms directions from view space to world space
    FScreenBounds* Bounds = nullptr;
    INT Spare152[3] = {};

    // The view's size in pixels, and values computed from it and the player's field of view
    INT X = 0, Y = 0;
    INT XB = 0, YB = 0; // position of the view's upper left corner in the viewport
    FLOAT FX, FY;
    FLOAT FX15, FY15;
    FLOAT FX2, FY2; // half of the view's size, in pixels
    FLOAT Zoom;     // in orthographic views: world units per pixel
    // Values for the perspective projection. Z is the size in pixels of one world unit at distance 1. X and Y
    // are the position of the view's upper left pixel, relative to the view's centre.
    FVector Proj;
    FVector RProj;
    FLOAT PrjXM, PrjYM, PrjXP, PrjYP; // a point is in view if -X < Z * PrjXM, X < Z * PrjXP and so on
    FVector ViewSides[4];             // the edges of the view frustum
    FPlane ViewPlanes[4];             // the frustum's side planes, facing inwards

    void ComputeRenderCoords(FVector& Location, FRotator& Rotation);
    void ComputeRenderSize();
    BYTE* Screen(INT ScreenX, INT ScreenY) const;
};

// ---- Render devices ----------------------------------------------------------------------------------------

// To convert texture coordinates to texels of the locked mip level, divide U by FTextureInfo::UScale and V by
// FTextureInfo::VScale.

// A vertex of a polygon with vertex lighting
struct FTransTexture
{
    FVector Point; // the vertex's position in view space
    FLOAT U, V;
    FPlane Light; // red, green and blue factors by which the texture's colour is multiplied
};

// A vertex of a polygon with a light map
struct FLitPoint
{
    FVector Point; // the vertex's position in view space
    FLOAT U, V;
    FLOAT LightU, LightV; // position in the light map; 0 is the centre of its first texel
};

enum ELineFlags : DWORD
{
    LINE_ViewSpace = 0x4 // the line's end points are in view space instead of world space
};

enum ERenderLockFlags : DWORD
{
    LOCKR_ClearScreen = 0x1
};

// Draws polygons, tiles and lines with the processor or a graphics card. A frame lasts from Lock to Unlock.
// After Unlock, the viewport's ScreenPointer refers to the pixels: 32 bits each, blue first, in rows of
// exactly SizeX pixels.
class ENGINE_API KV_RECORD URenderDevice : public USubsystem
{
    KV_ABSTRACT_CLASS(URenderDevice, USubsystem, CLASS_Abstract | CLASS_Config)
public:
    // Capabilities of the render device, which UTexture::Lock reads
    BYTE LowestLOD; // the finest mip level of textures that the device accepts
    UBOOL bSupportsDXT1;
    UBOOL bLoadsTextures; // whether the device loads the texels itself; otherwise UTexture::Lock loads them

    FStringNoInit Description;
    INT DescFlags;
    UViewport* Viewport; // the viewport for which the render device draws
    INT Spare76[3];
    UBOOL VolumetricLighting;
    UBOOL ShinySurfaces;
    UBOOL Coronas;
    UBOOL HighDetailActors;
    INT Spare104;
    INT PrecacheRequest; // requests that the next frame loads all visible textures in advance
    INT Spare112[2];
    UBOOL DetailTextures;
    BYTE Spare124[2][32];

    void StaticConstructor();
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override;

    // Functions that start and stop the render device. Init returns 0 if the device can't start.
    virtual void Placeholder() {}
    virtual UBOOL Init(UViewport* InViewport, INT NewX, INT NewY, INT NewColorBytes, UBOOL Fullscreen) = 0;
    virtual UBOOL ChangeResolution(INT NewX, INT NewY, INT NewColorBytes, UBOOL Fullscreen) = 0;
    virtual void Exit() = 0;
    virtual void Flush(UBOOL AllowPrecache) = 0; // drops all textures that the render device has cached

    // Begin and end a frame. If HitData is given, the frame draws no picture. Instead, Unlock copies the hit
    // proxies inside the viewport's hit rectangle to HitData. HitSize is the buffer's size in bytes; Unlock
    // sets it to the number of bytes written.
    virtual void Lock(FPlane FlashScale, FPlane FlashFog, FPlane ScreenClear, DWORD RenderLockFlags,
                      BYTE* HitData, INT* HitSize) = 0;
    virtual void Unlock(UBOOL Blit) = 0;

    // Functions that draw polygons, tiles and lines. A polygon with PF_Invisible only writes depth, so it
    // hides everything that is later drawn behind it.
    virtual void DrawLitPolygon(FSceneNode* Frame, FTextureInfo& Info, FTextureInfo* LightMap,
                                const FLitPoint* Points, INT NumPoints,
                                DWORD PolyFlags) = 0; // the polygon is unlit if LightMap is null
    virtual void vtblPadDraw() {}
    // Draws convex polygons with PolyPoints vertices each. The vertices of all polygons are stored one after
    // the other: NumPts vertices, beginning at Pts[FirstPt].
    virtual void DrawGouraudPolygonList(FSceneNode* Frame, FTextureInfo& Info, FTransTexture** Pts,
                                        INT NumPts, INT FirstPt, INT PolyPoints, DWORD PolyFlags,
                                        FSpanBuffer* Span) = 0;
    virtual void DrawGouraudPolygon(FSceneNode* Frame, FTextureInfo& Info, FTransTexture** Pts, INT NumPts,
                                    DWORD PolyFlags, FSpanBuffer* Span)
    {
        DrawGouraudPolygonList(Frame, Info, Pts, NumPts, 0, NumPts, PolyFlags, Span);
    }
    // Draws a textured rectangle at depth Z. If Z is 1 or less, the rectangle is in front of everything.
    // The parameter Fog has no effect.
    virtual void DrawTile(FSceneNode* Frame, FTextureInfo& Info, FLOAT X, FLOAT Y, FLOAT XL, FLOAT YL,
                          FLOAT U, FLOAT V, FLOAT UL, FLOAT VL, FSpanBuffer* Span, FLOAT Z, FPlane Color,
                          FPlane Fog, DWORD PolyFlags) = 0;
    virtual void Draw3DLine(FSceneNode* Frame, FPlane Color, DWORD LineFlags, FVector P1, FVector P2);
    virtual void Draw2DClippedLine(FSceneNode* Frame, FPlane Color, DWORD LineFlags, FVector P1, FVector P2);
    virtual void Draw2DLine(FSceneNode* Frame, FPlane Color, DWORD LineFlags, FVector P1, FVector P2) = 0;
    virtual void Draw2DPoint(FSceneNode* Frame, FPlane Color, DWORD LineFlags, FLOAT X1, FLOAT Y1, FLOAT X2,
                             FLOAT Y2, FLOAT Z) = 0;
    // Resets the depth buffer: everything drawn afterwards is in front of everything drawn before.
    virtual void ClearDepth(FSceneNode* Frame) = 0;

    // Hit testing: everything drawn between PushHit and PopHit belongs to the hit proxy in Data. With bForce,
    // the proxy also gets clicks that hit no other proxy.
    virtual void PushHit(const BYTE* Data, INT Size) = 0;
    virtual void PopHit(INT Size, UBOOL bForce) = 0;
    virtual void vtblPadHit() {}

    // Functions that read the frame's pixels, end its drawing, or prepare the drawing of a view
    virtual void ReadPixels(FColor* Pixels) = 0; // copies the pixels: 4 bytes each, blue first; top row first
    virtual void EndFlash() {}                   // applies the screen flash to everything drawn so far
    virtual void DrawStats(FSceneNode* Frame) {}
    // Sets the view for the following calls. Call it again when the view's size changes.
    virtual void SetSceneNode(FSceneNode* Frame) {}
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

// ---- Renderer and render iterators -------------------------------------------------------------------------

// The renderer: decides what is visible, and draws it with the viewport's render device.
class ENGINE_API KV_RECORD URenderBase : public USubsystem
{
    KV_ABSTRACT_CLASS(URenderBase, USubsystem, CLASS_Abstract | CLASS_Config | CLASS_Transient)
public:
    UEngine* Engine;

    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override { return 0; }
    virtual void Init(UEngine* InEngine) { Engine = InEngine; }

    // Functions that begin and end the drawing of a view. Each call of CreateMasterFrame needs a later
    // FinishMasterFrame. These pairs can be nested.
    virtual void PreRenderFrame(FSceneNode* Frame) = 0;
    virtual void PostRenderFrame(FSceneNode* Frame) = 0;
    virtual FSceneNode* CreateMasterFrame(UViewport* Viewport, FVector Location, FRotator Rotation,
                                          FScreenBounds* Bounds) = 0;
    virtual void vtblPadFrame() {}
    virtual void FinishMasterFrame() = 0;

    // Functions that draw the world, an actor or a shape
    virtual void DrawWorld(FSceneNode* Frame) = 0;
    virtual void DrawActor(FSceneNode* Frame, AActor* Actor) = 0; // draws an actor without a visibility test
    virtual void DrawBox(FSceneNode* Frame, FPlane Color, DWORD LineFlags, const FBox& Box,
                         const FCoords& Coords) = 0;
    // Draws an upright cylinder. If SecondRadius is given, the cylinder is elliptic: Radius is its radius
    // along the Y axis, and SecondRadius the one along X.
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

// A copy of an actor, as a node of a linked list. With such copies, a URenderIterator can draw one actor
// several times. The destructor deletes all following nodes.
struct FActorNode
{
    alignas(AActor) BYTE Record[sizeof(AActor)];
    FActorNode* NextNode = nullptr;

    ~FActorNode() { delete NextNode; }
};

// Lists the actors that the renderer draws in place of one actor, for example several copies of it. Call Init
// and First, then CurrentItem and Next until IsDone returns true, and finally UnInit.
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
