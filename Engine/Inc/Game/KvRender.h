#pragma once
// How the world gets onto the screen: the renderer decides what is seen, a render device turns it into pixels. Both are
// modules of their own, found by the names of their classes in the settings.

#include "Actor/KvActor.h"
#include "Texture/KvTexture.h"
#include "World/KvPoly.h"

struct FSpanBuffer; // reserved: always null

// ---- Views -------------------------------------------------------------------------------------------------

// What a view shows: the player's RendMap
enum EViewMode : INT
{
    VIEW_Wire = 1,
    VIEW_Zones = 2,      // a colour for each zone, another for portals
    VIEW_TextureUse = 3, // for each texture
    VIEW_BspCuts = 4,    // for each node's polygon
    VIEW_Lit = 5,
    VIEW_Textured = 6, // full bright
    VIEW_Top = 13,     // without perspective, in lines
    VIEW_Front = 14,
    VIEW_Side = 15,
    VIEW_Texture = 16, // these show the viewport's ShownObject
    VIEW_TextureSheet = 17,
    VIEW_Mesh = 18,
    VIEW_CutScene = 19,
};

// What is drawn: the player's ShowFlags
enum EShowFlags : DWORD
{
    SHOW_ActorRadii = 0x2, // with SHOW_Actors: their extents, too
    SHOW_Backdrop = 0x4,   // the sky
    SHOW_Actors = 0x8,
    SHOW_Coords = 0x10,
    SHOW_ActorIcons = 0x20, // with SHOW_Actors: their sprites only
    SHOW_Brush = 0x40,      // the brush that is being edited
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

// One view that is being drawn. In view space X points to the right, Y down and Z into the picture.
struct ENGINE_API FSceneNode
{
    UViewport* Viewport = nullptr;

    // Views through mirrors, warp zones and sky surfaces. They lie behind the picture around them: see DepthScale.
    FSceneNode* Outer = nullptr; // the view that this one is seen in
    ULevel* Level = nullptr;
    INT NumOuter = 0;       // how many views deep
    FLOAT DepthScale = 1.f; // what 1/Z is multiplied with before depths are compared
    UBOOL bMirrored = 0;    // left and right are exchanged, and with them the front and back of polygons
    UBOOL bCut = 0;         // leaves out what lies behind CutPlane,
    FPlane CutPlane{0.f};   // which is in view space
    INT Spare44[2] = {};

    // Place
    FCoords Coords;   // from the world to the view
    FCoords Uncoords; // directions back to the world
    FScreenBounds* Bounds = nullptr;
    INT Spare152[3] = {};

    // Size in pixels, and what follows from it and the player's field of view
    INT X = 0, Y = 0;
    INT XB = 0, YB = 0; // the place on the viewport's surface
    FLOAT FX, FY;
    FLOAT FX15, FY15;
    FLOAT FX2, FY2; // half of it
    FLOAT Zoom;     // of views without perspective: units for each pixel
    FVector Proj;   // at distance 1, one unit to the side is Proj.Z pixels
    FVector RProj;
    FLOAT PrjXM, PrjYM, PrjXP, PrjYP; // a point is in view while -X < Z * PrjXM, X < Z * PrjXP and so on
    FVector ViewSides[4];             // along the edges of what is in view
    FPlane ViewPlanes[4];             // its sides, facing inwards

    void ComputeRenderCoords(FVector& Location, FRotator& Rotation);
    void ComputeRenderSize();
    BYTE* Screen(INT ScreenX, INT ScreenY) const;
};

// ---- Devices -----------------------------------------------------------------------------------------------

// Places on textures count world units of a texture at its normal scale. FTextureInfo::UScale and VScale tell how many of
// them a texel of the locked level takes.

// A corner of a polygon whose light comes from its corners
struct FTransTexture
{
    FVector Point; // in view space
    FLOAT U, V;
    FPlane Light; // red, green, blue: 1 leaves the texture as it is
};

// A corner of a polygon with a light map
struct FLitPoint
{
    FVector Point; // in view space
    FLOAT U, V;
    FLOAT LightU, LightV; // in the map's points: 0 is the first one
};

enum ELineFlags : DWORD
{
    LINE_ViewSpace = 0x4 // the points need no transform
};

enum ERenderLockFlags : DWORD
{
    LOCKR_ClearScreen = 0x1
};

// Draws what it is told, in pixels, with the processor or a graphics card. A frame lasts from Lock to Unlock and is left at
// the viewport's ScreenPointer: 32 bits a pixel, blue first, in rows of exactly SizeX pixels.
class ENGINE_API KV_RECORD URenderDevice : public USubsystem
{
    KV_ABSTRACT_CLASS(URenderDevice, USubsystem, CLASS_Abstract | CLASS_Config)
public:
    // How UTexture::Lock hands over textures
    BYTE LowestLOD; // the finest level that the device takes
    UBOOL bTakesDXT1;
    UBOOL bLoadsTextures; // it loads the levels' data itself

    FStringNoInit Description;
    INT DescFlags;
    UViewport* Viewport; // whose frames it draws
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

    // Life. A device that can't start says 0.
    virtual void Placeholder() {}
    virtual UBOOL Init(UViewport* InViewport, INT NewX, INT NewY, INT NewColorBytes, UBOOL Fullscreen) = 0;
    virtual UBOOL ChangeResolution(INT NewX, INT NewY, INT NewColorBytes, UBOOL Fullscreen) = 0;
    virtual void Exit() = 0;
    virtual void Flush(UBOOL AllowPrecache) = 0; // drops all textures

    // Frames. With HitData the frame only finds out what lies in the viewport's hit rectangle, and the last picture
    // stays. HitSize tells the room there, and after Unlock how much of it was used.
    virtual void Lock(FPlane FlashScale, FPlane FlashFog, FPlane ScreenClear, DWORD RenderLockFlags,
                      BYTE* HitData, INT* HitSize) = 0;
    virtual void Unlock(UBOOL Blit) = 0;

    // Drawing. An invisible polygon leaves the picture as it is, but hides what is drawn behind it later.
    virtual void DrawLitPolygon(FSceneNode* Frame, FTextureInfo& Info, FTextureInfo* LightMap,
                                const FLitPoint* Points, INT NumPoints,
                                DWORD PolyFlags) = 0; // without LightMap: full bright
    virtual void vtblPadDraw() {}
    // Convex polygons of PolyPoints corners each, the first at Pts[FirstPt]
    virtual void DrawGouraudPolygonList(FSceneNode* Frame, FTextureInfo& Info, FTransTexture** Pts,
                                        INT NumPts, INT FirstPt, INT PolyPoints, DWORD PolyFlags,
                                        FSpanBuffer* Span) = 0;
    virtual void DrawGouraudPolygon(FSceneNode* Frame, FTextureInfo& Info, FTransTexture** Pts, INT NumPts,
                                    DWORD PolyFlags, FSpanBuffer* Span)
    {
        DrawGouraudPolygonList(Frame, Info, Pts, NumPts, 0, NumPts, PolyFlags, Span);
    }
    // A rectangle of the frame at depth Z; at 1 and less it lies before everything.
    virtual void DrawTile(FSceneNode* Frame, FTextureInfo& Info, FLOAT X, FLOAT Y, FLOAT XL, FLOAT YL,
                          FLOAT U, FLOAT V, FLOAT UL, FLOAT VL, FSpanBuffer* Span, FLOAT Z, FPlane Color,
                          FPlane Fog, DWORD PolyFlags) = 0;
    virtual void Draw3DLine(FSceneNode* Frame, FPlane Color, DWORD LineFlags, FVector P1, FVector P2);
    virtual void Draw2DClippedLine(FSceneNode* Frame, FPlane Color, DWORD LineFlags, FVector P1, FVector P2);
    virtual void Draw2DLine(FSceneNode* Frame, FPlane Color, DWORD LineFlags, FVector P1, FVector P2) = 0;
    virtual void Draw2DPoint(FSceneNode* Frame, FPlane Color, DWORD LineFlags, FLOAT X1, FLOAT Y1, FLOAT X2,
                             FLOAT Y2, FLOAT Z) = 0;
    virtual void ClearDepth(FSceneNode* Frame) = 0; // what is drawn next lies before all that was

    // Hit testing: what is drawn between the two belongs to the proxy. A forced one is hit when nothing else is.
    virtual void PushHit(const BYTE* Data, INT Size) = 0;
    virtual void PopHit(INT Size, UBOOL bForce) = 0;
    virtual void vtblPadHit() {}

    // The frame
    virtual void ReadPixels(FColor* Pixels) = 0; // 4 bytes each, blue first; rows from top to bottom
    virtual void EndFlash() {}                   // tints what was drawn so far
    virtual void DrawStats(FSceneNode* Frame) {}
    virtual void SetSceneNode(FSceneNode* Frame) {
    } // the view that follows, whenever one begins or changes its size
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

// Decides what is seen, and has the viewport's device draw it.
class ENGINE_API KV_RECORD URenderBase : public USubsystem
{
    KV_ABSTRACT_CLASS(URenderBase, USubsystem, CLASS_Abstract | CLASS_Config | CLASS_Transient)
public:
    UEngine* Engine;

    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override { return 0; }
    virtual void Init(UEngine* InEngine) { Engine = InEngine; }

    // Views. Each master frame that is made must be finished; they may be nested.
    virtual void PreRenderFrame(FSceneNode* Frame) = 0;
    virtual void PostRenderFrame(FSceneNode* Frame) = 0;
    virtual FSceneNode* CreateMasterFrame(UViewport* Viewport, FVector Location, FRotator Rotation,
                                          FScreenBounds* Bounds) = 0;
    virtual void vtblPadFrame() {}
    virtual void FinishMasterFrame() = 0;

    // Drawing
    virtual void DrawWorld(FSceneNode* Frame) = 0;
    virtual void DrawActor(FSceneNode* Frame, AActor* Actor) = 0; // whether it is in view or not
    virtual void DrawBox(FSceneNode* Frame, FPlane Color, DWORD LineFlags, const FBox& Box,
                         const FCoords& Coords) = 0;
    // An upright one; with a SecondRadius it is oval: Radius along its Y axis, the other along X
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

// A copy of an actor's record, and the next one in a chain that is deleted with it.
struct FActorNode
{
    alignas(AActor) BYTE Record[sizeof(AActor)];
    FActorNode* NextNode = nullptr;

    ~FActorNode() { delete NextNode; }
};

// Lets an actor be drawn several times in a frame, or others in its place: Init, First, then CurrentItem and Next until
// IsDone, at last UnInit.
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
