// Pictures, actors and views on the canvas.

#include "Script/KvNativeFunction.h"
#include "Engine.h"
#include "View/KvRender.h"

// Draws textured rectangles, actors and extra views of the level into the scene node that Update
// stored last. Tiles from script and from C++ all end in UCanvas::DrawTile, which clips them to
// the screen, locks the texture and hands it to the render device. The script functions place
// tiles at a pen that counts from an origin, and move the pen as they go. Init must run before
// drawing, because the clock, the render device and the player all come from Viewport. While there
// is no scene node, nothing is drawn.
void UCanvas::Init(UViewport* InViewport)
{
    Viewport = InViewport;
}

void UCanvas::Update(FSceneNode* Frame)
{
    guard(UCanvas::Update);
    // The event runs before the sizes are set, so the full-screen clip size below replaces one
    // that script sets here.
    eventReset();
    SceneNode = Frame;
    if (!Frame)
        return;
    ScreenWidth = Frame->X;
    ScreenHeight = Frame->Y;
    ClipWidth = FLOAT(Frame->X);
    ClipHeight = FLOAT(Frame->Y);
    unguard;
}

void UCanvas::SetClip(INT X, INT Y, INT XL, INT YL)
{
    // The pen counts from the origin, so 0 is the corner of the new rectangle. After SetClip(100,
    // 50, 200, 80), the next tile starts at 100, 50 on the screen.
    PenX = PenY = 0;
    OriginX = FLOAT(X);
    OriginY = FLOAT(Y);
    ClipWidth = FLOAT(XL);
    ClipHeight = FLOAT(YL);
}

FPlane UCanvas::GetColor() const
{
    constexpr FLOAT Unit = 1.f / 255.f;
    return FPlane(PenColor.R * Unit, PenColor.G * Unit, PenColor.B * Unit, 0);
}

DWORD UCanvas::GetTileFlags() const
{
    DWORD Flags = PF_TwoSided;
    if (DrawStyle == STYLE_Add)
        Flags |= PF_Translucent;
    else if (DrawStyle == STYLE_Multiply)
        Flags |= PF_Modulated;
    return bNoSmoothing ? Flags | PF_NoSmooth : Flags;
}

// ---- Drawing pictures --------------------------------------------------------------------------------------

// Clips a stretched picture on one axis to the range from 0 to End, and omits the texels of the part that was
// cut off.
static void ClipAxis(FLOAT& Position, FLOAT& Length, FLOAT& Texel, FLOAT& TexelLength, FLOAT End)
{
    // Length must not be 0 here. With Position -10, Length 40 and TexelLength 80, Hidden is -20:
    // the texels start 20 later, 60 of them remain, and Length becomes 30.
    if (Position < 0)
    {
        const FLOAT Hidden = Position * TexelLength / Length;
        Texel -= Hidden;
        TexelLength += Hidden;
        Length += Position;
        Position = 0;
    }
    // With Position 620, Length 40, TexelLength 80 and End 640, 40 texels and a Length of 20
    // remain. A Position beyond End gives a negative Length, which DrawTile rejects.
    if (Length > End - Position)
    {
        TexelLength += (End - Position - Length) * TexelLength / Length;
        Length = End - Position;
    }
}

void UCanvas::DrawTile(UTexture* Texture, FLOAT X, FLOAT Y, FLOAT XL, FLOAT YL, FLOAT U, FLOAT V, FLOAT UL,
                       FLOAT VL, FSpanBuffer* Span, FLOAT Z, FPlane Color, FPlane Fog, DWORD PolyFlags)
{
    guard(UCanvas::DrawTile);
    checktext(Texture, "Texture");
    // The size tests are written as one negated condition so that NaN is rejected too. They also
    // ensure that ClipAxis never divides by a zero length.
    if (!SceneNode || !(XL > 0 && YL > 0 && X + XL > 0 && Y + YL > 0 && X < SceneNode->X && Y < SceneNode->Y))
        return;
    ClipAxis(X, XL, U, UL, FLOAT(SceneNode->X));
    ClipAxis(Y, YL, V, VL, FLOAT(SceneNode->Y));

    // Get can return a different texture for the current time, but whether the tile is masked
    // still depends on the texture the caller passed.
    const UTexture* RequestedTexture = Texture;
    if (!GIsEditor)
        Texture = Texture->Get(Viewport->CurrentTime);
    FTextureInfo Info;
    Texture->Lock(Info, Viewport->CurrentTime, -1, Viewport->RenDev);
    // Callers give texels in the texture's own size, while the device needs them in the size of
    // the locked data. If 128 texels are locked for a USize of 256 and UScale is 1, U = 100
    // becomes 50.
    const FLOAT ScaleU = Info.USize * Info.UScale / Texture->USize;
    const FLOAT ScaleV = Info.VSize * Info.VScale / Texture->VSize;
    Viewport->RenDev->DrawTile(SceneNode, Info, X, Y, XL, YL, U * ScaleU, V * ScaleV, UL * ScaleU,
                               VL * ScaleV, Span, Z, Color, Fog,
                               PolyFlags | (RequestedTexture->PolyFlags & PF_Masked));
    Texture->Unlock(Info);
    unguard;
}

void UCanvas::DrawIcon(UTexture* Texture, FLOAT ScreenX, FLOAT ScreenY, FLOAT XSize, FLOAT YSize,
                       FSpanBuffer* Span, FLOAT Z, FPlane Color, FPlane Fog, DWORD PolyFlags)
{
    DrawTile(Texture, ScreenX, ScreenY, XSize, YSize, 0, 0, FLOAT(Texture->USize), FLOAT(Texture->VSize),
             Span, Z, Color, Fog, PolyFlags);
}

void UCanvas::DrawPattern(UTexture* Texture, FLOAT X, FLOAT Y, FLOAT XL, FLOAT YL, FLOAT Scale, FLOAT OrgX,
                          FLOAT OrgY, FSpanBuffer* Span, FLOAT Z, FPlane Color, FPlane Fog, DWORD PolyFlags)
{
    // Texels depend on the distance from OrgX and OrgY, so neighbouring tiles with the same origin
    // continue one pattern. Adding a full texture size doesn't shift a repeating pattern. For X =
    // 30, OrgX = 10, Scale = 2 and USize = 64, U is 104.
    DrawTile(Texture, X, Y, XL, YL, (X - OrgX) * Scale + Texture->USize, (Y - OrgY) * Scale + Texture->VSize,
             XL * Scale, YL * Scale, Span, Z, Color, Fog, PolyFlags);
}

// Draws a tile at the pen, and moves the pen to the tile's right edge.
void UCanvas::DrawTileAtPen(UTexture* Texture, FLOAT XL, FLOAT YL, FLOAT U, FLOAT V, FLOAT UL, FLOAT VL)
{
    // STYLE_None only skips the drawing. The pen and the line height still change, so the layout
    // stays the same.
    if (DrawStyle != STYLE_None)
        DrawTile(Texture, OriginX + PenX, OriginY + PenY, XL, YL, U, V, UL, VL, nullptr, Depth, GetColor(),
                 FPlane(0, 0, 0, 0), GetTileFlags());
    PenX += XL + SpacingX;
    LineHeight = Max(LineHeight, YL);
}

KV_FUNCTION(void, UCanvas, DrawTile,
            (FFrame & Stack, UTexture* Tex, FLOAT XL, FLOAT YL, FLOAT U, FLOAT V, FLOAT UL, FLOAT VL))
{
    if (Tex)
        DrawTileAtPen(Tex, XL, YL, U, V, UL, VL);
    else
        Stack.Log(TEXT("DrawTile: Missing Texture"));
}

KV_FUNCTION(void, UCanvas, DrawTileClipped,
            (FFrame & Stack, UTexture* Tex, FLOAT XL, FLOAT YL, FLOAT U, FLOAT V, FLOAT UL, FLOAT VL))
{
    if (!Tex)
    {
        Stack.Log(TEXT("DrawTileClipped: Missing Texture"));
        return;
    }
    if (!(XL > 0 && YL > 0))
        return;
    // Clipping works in pen coordinates, before the origin is added, and changes the pen itself. A
    // pen at -10 with XL = 40 becomes 0 with XL = 30, so the tile still ends at 30.
    ClipAxis(PenX, XL, U, UL, ClipWidth);
    ClipAxis(PenY, YL, V, VL, ClipHeight);
    DrawTileAtPen(Tex, XL, YL, U, V, UL, VL);
}

// ---- Drawing actors and level views ------------------------------------------------------------------------

// Draws an actor on the canvas. Sets bHidden afterwards, so that the actor isn't drawn in the world as well.
void UCanvas::RenderActor(AActor* InActor, UBOOL bWireFrame, UBOOL bClearZ)
{
    APlayerPawn* Viewer = Viewport->Actor;
    const INT SavedMap = Viewer->RendMap;
    if (bWireFrame)
        Viewer->RendMap = VIEW_Wire;
    // An earlier call may have left the actor hidden, so it has to be shown again for each
    // drawing.
    InActor->bHidden = 0;
    if (bClearZ)
        Viewport->RenDev->ClearDepth(SceneNode);
    Renderer->DrawActor(SceneNode, InActor);
    InActor->bHidden = 1;
    Viewer->RendMap = SavedMap;
}

KV_FUNCTION(void, UCanvas, DrawActor, (FFrame & Stack, AActor* A, UBOOL WireFrame, UBOOL ClearZ))
{
    if (!A)
        Stack.Log(TEXT("DrawActor: No actor"));
    else if (SceneNode && Renderer)
        RenderActor(A, WireFrame, ClearZ);
}

// Draws an actor in a rectangle of the canvas, seen from the world's origin. The scene node keeps this
// viewpoint until the end of the frame.
KV_FUNCTION(void, UCanvas, DrawClippedActor,
            (FFrame & Stack, AActor* A, UBOOL WireFrame, INT X, INT Y, INT XB, INT YB, UBOOL ClearZ))
{
    if (!A)
    {
        Stack.Log(TEXT("DrawClippedActor: No actor"));
        return;
    }
    if (!SceneNode || !Renderer)
        return;
    const INT Saved[] = {SceneNode->X, SceneNode->Y, SceneNode->XB, SceneNode->YB};
    SceneNode->X = X;
    SceneNode->Y = Y;
    SceneNode->XB = XB;
    SceneNode->YB = YB;
    FVector Origin(0, 0, 0);
    FRotator Ahead(0, 0, 0);
    SceneNode->ComputeRenderCoords(Origin, Ahead);
    RenderActor(A, WireFrame, ClearZ);
    SceneNode->X = Saved[0];
    SceneNode->Y = Saved[1];
    SceneNode->XB = Saved[2];
    SceneNode->YB = Saved[3];
    // Restoring X and Y alone isn't enough: the values derived from them must be computed again
    // for the full size.
    SceneNode->ComputeRenderSize();
}

KV_FUNCTION(void, UCanvas, DrawPortal,
            (INT X, INT Y, INT Width, INT Height, INT Ignored, FVector CamLocation, FRotator CamRotation,
             std::optional<INT> FOV, std::optional<UBOOL> ClearZ))
{
    if (!SceneNode || !Renderer)
        return;
    // The view angle must be set before CreateMasterFrame. End is declared later and so destroyed
    // first, which closes the view before this value goes out of scope.
    const TScopedValue<FLOAT> Fov(Viewport->Actor->ViewFov, FLOAT(FOV.value_or(90)));
    FSceneNode* NewNode = Renderer->CreateMasterFrame(Viewport, CamLocation, CamRotation, nullptr);
    checktext(NewNode, "NewNode");
    // DrawPortal draws the level in a view of its own, which CreateMasterFrame has opened. The destructor
    // closes this view, even if drawing fails. Otherwise the renderer would keep it open for ever.
    const struct FEnd
    {
        URenderBase* Renderer;
        ~FEnd() { Renderer->FinishMasterFrame(); }
    } End{Renderer};
    NewNode->XB = X;
    NewNode->YB = Y;
    NewNode->X = Width;
    NewNode->Y = Height;
    NewNode->ComputeRenderSize();
    if (ClearZ.value_or(1))
        GRenderDevice->ClearDepth(NewNode);
    Renderer->DrawWorld(NewNode);
}
