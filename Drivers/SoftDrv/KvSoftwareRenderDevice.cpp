/*
 * Turns the renderer's draw calls into draws recorded by an FSoftPicture. Init must run with a
 * viewport first. Lock then begins a picture, SetSceneNode chooses the view that the following
 * draws go to, and Unlock either paints the result into Pixels or, if Lock received a hit buffer,
 * looks up what lies under the hit rectangle. On the way, the drawing methods convert texture
 * coordinates to texels, frame positions to picture positions and colours to blue-first order.
 * PushHit and PopHit build a tree of hit proxies, whose open entry is stamped on each draw as its
 * HitId. Devices share their worker threads and converted textures through FShared.
 */
#include "KvSoftwareRenderDevice.h"
#include "View/KvViewport.h"

TCHAR GPackage[64] = TEXT("SoftDrv");
KV_IMPLEMENT_CLASS(USoftwareRenderDevice)

std::weak_ptr<USoftwareRenderDevice::FShared> USoftwareRenderDevice::AnyShared;

// ---- Setup, resolution and shutdown ------------------------------------------------------------------------

// Maximum number of threads that render a picture. More threads gain little, because the rest of the renderer
// runs on one thread.
static constexpr INT MaxThreads = 8;

// hardware_concurrency may return 0 if the number is unknown; the clamp then gives one thread.
// With 16 it gives 8.
USoftwareRenderDevice::FShared::FShared()
    : Workers(Clamp(INT(std::thread::hardware_concurrency()), 1, MaxThreads))
{
}

USoftwareRenderDevice::USoftwareRenderDevice()
    : IsLocked(0)
    , HitData(nullptr)
    , HitSize(nullptr)
    , OpenProxy(INDEX_NONE)
    , ForcedProxy(INDEX_NONE)
{
}

UBOOL USoftwareRenderDevice::Init(UViewport* InViewport, INT NewX, INT NewY, INT NewColorBytes,
                                  UBOOL Fullscreen)
{
    guard(USoftwareRenderDevice::Init);
    Viewport = InViewport;
    if (!Viewport)
        return 1; // without a viewport, the caller only tests whether the device works
    // AnyShared is a weak pointer, so it doesn't keep the threads and textures alive: they go when
    // the last device that holds them lets go, and the next Init creates new ones.
    Shared = AnyShared.lock();
    if (!Shared)
        AnyShared = Shared = std::make_shared<FShared>();
    Picture = std::make_unique<FSoftPicture>(Shared->Workers);
    White = std::make_unique<FTexels>();
    // A single white texel leaves a draw's colour as it is, so Draw2DPoint can fill plain
    // rectangles through DrawTile.
    White->Init(1, 1, 1);
    *White->GetRow(0, 0) = 0xFFFFFFFF;
    White->Finish();
    return ChangeResolution(NewX, NewY, NewColorBytes, Fullscreen);
    unguard;
}

// Accepts any picture size up to MaxSize, because the viewport stretches the picture to its window. The
// colour depth is always 32 bits.
UBOOL USoftwareRenderDevice::ChangeResolution(INT NewX, INT NewY, INT NewColorBytes, UBOOL Fullscreen)
{
    static constexpr INT MaxSize = 8192;
    // INDEX_NONE keeps the current width; the height below works the same way.
    if (NewX != INDEX_NONE)
        Viewport->SizeX = Clamp(NewX, 0, MaxSize);
    if (NewY != INDEX_NONE)
        Viewport->SizeY = Clamp(NewY, 0, MaxSize);
    Viewport->ColorBytes = 4;
    return 1;
}

void USoftwareRenderDevice::Exit()
{
    guard(USoftwareRenderDevice::Exit);
    // Lock makes the device that was locked last the global one, so another device may have taken
    // this place since.
    if (GRenderDevice == this)
        GRenderDevice = nullptr;
    // ScreenPointer refers to the memory of Pixels, which is released below.
    if (Viewport)
        Viewport->ScreenPointer = nullptr;
    // Goes before Shared, because the picture holds a reference to the workers in it.
    Picture.reset();
    Shared.reset();
    Pixels = {};
    unguard;
}

void USoftwareRenderDevice::Flush(UBOOL AllowPrecache)
{
    guard(USoftwareRenderDevice::Flush);
    // Shared is null if Init got no viewport, and again after Exit.
    if (Shared)
        Shared->Textures.Flush();
    PrecacheRequest = AllowPrecache;
    unguard;
}

// ---- Frames ------------------------------------------------------------------------------------------------

static DWORD ToPixel(const FPlane& Color)
{
    // Without the clamp, a value above 1 would spill into the bits of the next channel. For
    // example, (1, 0, 0.2) becomes 0xFF0033.
    const auto Channel = [](FLOAT F) { return DWORD(appRound(Clamp(F, 0.f, 1.f) * 255.f)); };
    return Channel(Color.X) << 16 | Channel(Color.Y) << 8 | Channel(Color.Z);
}

void USoftwareRenderDevice::Lock(FPlane InFlashScale, FPlane InFlashFog, FPlane ScreenClear,
                                 DWORD RenderLockFlags, BYTE* InHitData, INT* InHitSize)
{
    guard(USoftwareRenderDevice::Lock);
    checkthat(!IsLocked);
    IsLocked = 1;
    GRenderDevice = this;
    FlashScale = InFlashScale;
    FlashFog = InFlashFog;
    HitData = InHitData;
    HitSize = InHitSize;
    // HitIds refer to positions in Proxies, so the list starts afresh together with the picture.
    Proxies.clear();
    ProxyBytes.clear();
    OpenProxy = ForcedProxy = INDEX_NONE;

    // Clears the picture even if RenderLockFlags doesn't contain LOCKR_ClearScreen. The game omits this flag
    // when the world will cover every pixel. Clearing is unnecessary then, but harmless.
    Picture->Begin(Viewport->SizeX, Viewport->SizeY, ToPixel(ScreenClear));
    // Hit testing produces no image, so Pixels and the viewport's pointer to it keep the picture
    // that was painted last.
    if (!HitData)
    {
        Pixels.resize(size_t(Viewport->SizeX) * Viewport->SizeY);
        // Must follow the resize, which can move the pixels. Stride counts pixels, not bytes.
        Viewport->ScreenPointer = reinterpret_cast<BYTE*>(Pixels.data());
        Viewport->Stride = Viewport->SizeX;
    }
    unguard;
}

void USoftwareRenderDevice::Unlock(UBOOL Blit)
{
    guard(USoftwareRenderDevice::Unlock);
    checkthat(IsLocked);
    IsLocked = 0;
    if (HitData)
        WriteHit();
    else
        Paint(*Picture, Pixels.data());
    // Has to wait until the picture is painted or searched, because the recorded draws point to
    // texels that must stay in place until then.
    Shared->Textures.EndFrame();
    unguard;
}

void USoftwareRenderDevice::SetSceneNode(FSceneNode* Frame)
{
    // Views belong between Lock and Unlock, because Begin starts the list they are recorded in.
    if (!IsLocked)
        return;
    FPictureView View;
    View.Left = Frame->XB;
    View.Top = Frame->YB;
    View.Right = Frame->XB + Frame->X;
    View.Bottom = Frame->YB + Frame->Y;
    // FX2 is relative to the frame, while the view counts from the picture's left edge. With XB =
    // 100, X = 640 and FX2 = 320, the view spans 100 to 740 and its centre is at 420.
    View.CenterX = FLOAT(Frame->XB) + Frame->FX2;
    View.CenterY = FLOAT(Frame->YB) + Frame->FY2;
    View.ProjZ = Frame->Proj.Z;
    View.DepthScale = Frame->DepthScale;
    View.IsMirrored = Frame->bMirrored;
    View.HasCutPlane = Frame->bHasCutPlane;
    const FPlane& Cut = Frame->CutPlane;
    View.CutPlane[0] = Cut.X, View.CutPlane[1] = Cut.Y, View.CutPlane[2] = Cut.Z, View.CutPlane[3] = Cut.W;
    Picture->SetView(View);
}

void USoftwareRenderDevice::ReadPixels(FColor* Target)
{
    // Copies no more pixels than fit into Target, because the viewport's size may have changed since the
    // picture was rendered.
    const size_t Room = size_t(Viewport->SizeX) * Viewport->SizeY;
    appMemcpy(Target, Pixels.data(), Min(Pixels.size(), Room) * sizeof(DWORD));
}

void USoftwareRenderDevice::EndFlash()
{
    // A scale of 0.5 is neutral, since it is doubled below, so without fog there is nothing to
    // change.
    if (FlashScale == FPlane(0.5f) && FVector(FlashFog).IsZero())
        return;
    // Tint changes what has been drawn so far in the current view's rectangle, so later draws keep
    // their colours. A fog of 0.2 in X adds 51 to red.
    Picture->Tint({FlashScale.Z * 2.f, FlashScale.Y * 2.f, FlashScale.X * 2.f},
                  {FlashFog.Z * 255.f, FlashFog.Y * 255.f, FlashFog.X * 255.f});
}

void USoftwareRenderDevice::PrecacheTexture(FTextureInfo& Info, DWORD PolyFlags)
{
    // Asks for the texture with the same masked flag as GetState, so that a later draw makes the
    // same request. The result isn't needed here.
    Shared->Textures.Get(Info, (PolyFlags & PF_Masked) != 0);
}

// ---- Drawing -----------------------------------------------------------------------------------------------

FPictureState USoftwareRenderDevice::GetState(FTextureInfo& Info, DWORD PolyFlags) const
{
    FPictureState State;
    State.Texture = &Shared->Textures.Get(Info, (PolyFlags & PF_Masked) != 0);
    // The first matching flag wins: a polygon that is both masked and translucent is blended as
    // translucent, although its texels were requested as masked.
    State.Blend = PolyFlags & PF_Hole          ? BLEND_Hole
                  : PolyFlags & PF_Invisible   ? BLEND_Depth
                  : PolyFlags & PF_Translucent ? BLEND_Translucent
                  : PolyFlags & PF_Modulated   ? BLEND_Modulated
                  : PolyFlags & PF_Masked      ? BLEND_Masked
                                               : BLEND_None;
    State.IsTwoSided = (PolyFlags & PF_TwoSided) != 0;
    State.IsSmooth = !(PolyFlags & PF_NoSmooth);
    // Shifted by one so that 0 means that no proxy is open; proxy 0 gives HitId 1.
    State.HitId = OpenProxy + 1;
    return State;
}

void USoftwareRenderDevice::DrawLitPolygon(FSceneNode* Frame, FTextureInfo& Info, FTextureInfo* LightMap,
                                           const FLitPoint* Points, INT NumPoints, DWORD PolyFlags)
{
    guard(USoftwareRenderDevice::DrawLitPolygon);
    FPictureState State = GetState(Info, PolyFlags);
    if (LightMap)
        State.LightMap = &Shared->Textures.Get(*LightMap, 0);
    // UScale is the size of a texel in texture units: at a scale of 2, a U of 64 is texel 32.
    const FLOAT UFactor = 1.f / Info.UScale, VFactor = 1.f / Info.VScale;
    Corners.clear();
    for (INT i = 0; i < NumPoints; i++)
    {
        const FLitPoint& P = Points[i];
        FPicturePoint& Corner = Corners.emplace_back(
            FPicturePoint{P.Point.X, P.Point.Y, P.Point.Z, P.U * UFactor, P.V * VFactor, {1.f, 1.f, 1.f}});
        // With a light map, the first two shades hold the place in it instead of a colour.
        // Otherwise the three ones leave the texture's brightness unchanged.
        if (LightMap)
        {
            Corner.Shade[0] = P.LightU;
            Corner.Shade[1] = P.LightV;
        }
    }
    Picture->DrawPolygons(State, Corners.data(), NumPoints, NumPoints);
    unguard;
}

void USoftwareRenderDevice::DrawGouraudPolygonList(FSceneNode* Frame, FTextureInfo& Info, FTransTexture** Pts,
                                                   INT NumPts, INT FirstPt, INT PolyPoints, DWORD PolyFlags,
                                                   FSpanBuffer* Span)
{
    guard(USoftwareRenderDevice::DrawGouraudPolygonList);
    // Leaves out lists without a single complete polygon, including empty ones.
    if (NumPts < PolyPoints || PolyPoints < 3)
        return;
    const FLOAT UFactor = 1.f / Info.UScale, VFactor = 1.f / Info.VScale;
    Corners.clear();
    for (INT i = FirstPt; i < FirstPt + NumPts; i++)
    {
        const FTransTexture& P = *Pts[i];
        Corners.push_back({P.Point.X,
                           P.Point.Y,
                           P.Point.Z,
                           P.U * UFactor,
                           P.V * VFactor,
                           {P.Light.Z, P.Light.Y, P.Light.X}});
    }
    // NumPts counts the corners of all polygons together: 12 points with 3 per polygon make four
    // triangles that share one state.
    Picture->DrawPolygons(GetState(Info, PolyFlags), Corners.data(), NumPts, PolyPoints);
    unguard;
}

void USoftwareRenderDevice::DrawTile(FSceneNode* Frame, FTextureInfo& Info, FLOAT X, FLOAT Y, FLOAT XL,
                                     FLOAT YL, FLOAT U, FLOAT V, FLOAT UL, FLOAT VL, FSpanBuffer* Span,
                                     FLOAT Z, FPlane Color, FPlane Fog, DWORD PolyFlags)
{
    guard(USoftwareRenderDevice::DrawTile);
    const FLOAT UFactor = 1.f / Info.UScale, VFactor = 1.f / Info.VScale;
    Picture->DrawTile(GetState(Info, PolyFlags), X + FLOAT(Frame->XB), Y + FLOAT(Frame->YB), XL, YL,
                      U * UFactor, V * VFactor, UL * UFactor, VL * VFactor, Z, {Color.Z, Color.Y, Color.X});
    unguard;
}

void USoftwareRenderDevice::Draw2DLine(FSceneNode* Frame, FPlane Color, DWORD LineFlags, FVector P1,
                                       FVector P2)
{
    const FLOAT Left = FLOAT(Frame->XB), Top = FLOAT(Frame->YB);
    Picture->DrawLine(ToPixel(Color), P1.X + Left, P1.Y + Top, P2.X + Left, P2.Y + Top, OpenProxy + 1);
}

void USoftwareRenderDevice::Draw2DPoint(FSceneNode* Frame, FPlane Color, DWORD LineFlags, FLOAT X1, FLOAT Y1,
                                        FLOAT X2, FLOAT Y2, FLOAT Z)
{
    FPictureState State;
    State.Texture = White.get();
    State.HitId = OpenProxy + 1;
    // From X1 = 10.3 to X2 = 12.7, Left is 10 and the width 12 - 10 + 1 = 3, which covers columns
    // 10, 11 and 12. Equal coordinates still give one pixel.
    const FLOAT Left = std::floor(X1), Top = std::floor(Y1); // the rectangle includes the pixels at its edges
    Picture->DrawTile(State, Left + FLOAT(Frame->XB), Top + FLOAT(Frame->YB), std::floor(X2) - Left + 1.f,
                      std::floor(Y2) - Top + 1.f, 0.f, 0.f, 1.f, 1.f, Z, {Color.Z, Color.Y, Color.X});
}

void USoftwareRenderDevice::ClearDepth(FSceneNode* Frame)
{
    // Applies to the rectangle of the view set last by SetSceneNode, not to one taken from Frame.
    Picture->ClearDepth();
}

// ---- Hit testing -------------------------------------------------------------------------------------------

void USoftwareRenderDevice::PushHit(const BYTE* Data, INT Size)
{
    // The open proxy becomes the parent. If A has 8 bytes and B is pushed inside it, B gets parent
    // 0 and offset 8.
    Proxies.push_back({OpenProxy, INT(ProxyBytes.size()), Size});
    ProxyBytes.insert(ProxyBytes.end(), Data, Data + Size);
    OpenProxy = INT(Proxies.size()) - 1;
}

void USoftwareRenderDevice::PopHit(INT Size, UBOOL bForce)
{
    // Pops must mirror the pushes, innermost first and with the same size.
    checkthat(OpenProxy != INDEX_NONE && Proxies[OpenProxy].Size == Size);
    // A forced proxy is the answer if no draw with a HitId is found; the last one forced counts.
    if (bForce)
        ForcedProxy = OpenProxy;
    // The entry stays in Proxies, because recorded draws still refer to it by HitId.
    OpenProxy = Proxies[OpenProxy].Parent;
}

// Writes the frontmost hit proxy (a clickable part of the picture) in the viewport's hit rectangle to
// HitData, preceded by the proxies that enclose it.
void USoftwareRenderDevice::WriteHit()
{
    const INT HitId =
        Picture->FindHit(Viewport->HitX, Viewport->HitY, Viewport->HitXL, Viewport->HitYL).HitId;
    std::vector<INT> Chain;
    // Climbs from the hit proxy to its outermost parent. If nothing was hit or forced, the chain
    // stays empty and the size written is 0.
    for (INT i = HitId ? HitId - 1 : ForcedProxy; i != INDEX_NONE; i = Proxies[i].Parent)
        Chain.push_back(i);
    // HitSize carries the buffer's capacity in and the number of bytes written out.
    const INT Room = *HitSize;
    *HitSize = 0;
    // Runs backwards, because the chain starts with the innermost proxy but the outermost is
    // written first.
    for (size_t i = Chain.size(); i-- > 0;)
    {
        const FProxy& Proxy = Proxies[Chain[i]];
        // Writes whole proxies only. With room for 16 bytes and sizes 8 and 12, the outer proxy is
        // written and the inner one dropped, as 8 + 12 exceeds 16.
        if (*HitSize + Proxy.Size > Room)
            return;
        appMemcpy(HitData + *HitSize, &ProxyBytes[Proxy.Offset], Proxy.Size);
        *HitSize += Proxy.Size;
    }
}
