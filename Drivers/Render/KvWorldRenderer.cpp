#include "KvViewDrawer.h"
#include "Actor/KvBrush.h"
#include "Actor/KvPawn.h"
#include "Actor/KvZoneInfo.h"
#include "Level/KvLevel.h"
#include "View/KvViewport.h"
#include "World/KvBrushTracker.h"

TCHAR GPackage[64] = TEXT("Render");
KV_IMPLEMENT_CLASS(UWorldRenderer)

UWorldRenderer::UWorldRenderer() {}

FPlainTexture::FPlainTexture(INT Number, DWORD Color) : Mip(0, 0), Texel(Color)
{
    Mip.DataPtr = reinterpret_cast<BYTE*>(&Texel);
    Info.CacheID = CACHE_Plain + Number;
    Info.Format = TEXFMT_BGRA8;
    Info.USize = Info.VSize = Info.UClamp = Info.VClamp = 1;
    Info.NumMips = 1;
    Info.Mips[0] = &Mip;
}

FTextureInfo& UWorldRenderer::LockTexture(UTexture* Texture, const FSceneNode& Frame)
{
    guard(UWorldRenderer::LockTexture);
    if (!Texture)
        return Grey.Info;
    const FTime Time = Frame.Viewport->CurrentTime;
    Texture = Texture->Get(Time);
    const auto [Item, IsNew] = Textures.try_emplace(Texture);
    if (IsNew)
        Texture->Lock(Item->second, Time, INDEX_NONE, Frame.Viewport->RenDev);
    return Item->second;
    unguard;
}

// ---- View setup and completion -----------------------------------------------------------------------------

FSceneNode* UWorldRenderer::CreateMasterFrame(UViewport* Viewport, FVector Location, FRotator Rotation,
                                              FScreenBounds* Bounds)
{
    guard(UWorldRenderer::CreateMasterFrame);
    if (Frames.empty())
        Textures.clear();
    FSceneNode& Frame = *Frames.emplace_back(std::make_unique<FSceneNode>());
    Frame.Viewport = Viewport;
    Frame.Level = Viewport->Actor->XLevel;
    Frame.Bounds = Bounds;
    Frame.X = Viewport->SizeX;
    Frame.Y = Viewport->SizeY;
    Frame.ComputeRenderCoords(Location, Rotation);
    return &Frame;
    unguard;
}

// Ends the innermost master frame, which describes a view of the level. If another master frame encloses it,
// tells the render device to continue with that one.
void UWorldRenderer::FinishMasterFrame()
{
    guard(UWorldRenderer::FinishMasterFrame);
    checkthat(!Frames.empty());
    Frames.pop_back();
    if (Frames.empty())
        Lights.EndFrame();
    else
        Frames.back()->Viewport->RenDev->SetSceneNode(Frames.back().get());
    unguard;
}

// Updates the movers in the level's BSP tree before a view is drawn.
void UWorldRenderer::PreRenderFrame(FSceneNode* Frame)
{
    guard(UWorldRenderer::PreRenderFrame);
    ULevel* Level = Frame->Level;
    if (!Level || !Level->BrushTracker)
        return;
    for (AActor* Actor : Level->Actors)
        // Passes only movers to Update. If Update gets any other actor, it updates all movers of the level.
        if (Actor && Actor->IsA(AMover::StaticClass()))
            Level->BrushTracker->Update(Actor);
    unguard;
}

void UWorldRenderer::PostRenderFrame(FSceneNode* Frame) {}

// ---- Drawing and texture precaching ------------------------------------------------------------------------

void UWorldRenderer::DrawWorld(FSceneNode* Frame)
{
    guard(UWorldRenderer::DrawWorld);
    ULevel* Level = Frame->Level;
    if (DrawShownObject(Frame) || !Level)
        return;
    const INT ViewMode = Frame->Viewport->Actor->RendMap;
    if (Frame->Viewport->IsWire())
        FViewDrawer(*this, *Frame, *Level).DrawOutlines();
    else if (ViewMode == VIEW_Zones || ViewMode == VIEW_TextureUse || ViewMode == VIEW_BspCuts)
        DrawPlainWorld(Frame, Level);
    else
    {
        Sky = nullptr;
        for (AActor* Actor : Level->Actors)
            if (!Sky)
                Sky = Cast<ASkyZoneInfo>(Actor);
        FViewDrawer(*this, *Frame, *Level).Draw();
    }
    unguard;
}

void UWorldRenderer::DrawActor(FSceneNode* Frame, AActor* Actor)
{
    guard(UWorldRenderer::DrawActor);
    if (Frame->Level)
        FViewDrawer(*this, *Frame, *Frame->Level).DrawAlone(Actor);
    unguard;
}

// Loads textures in advance, so that the game doesn't stall when they come into view.
void UWorldRenderer::PrecacheViewport(UViewport* Viewport)
{
    guard(UWorldRenderer::PrecacheViewport);
    const ULevel* Level = Viewport->Actor->XLevel;
    if (!Level || !Level->Model)
        return;
    for (const FBspSurf& Surf : Level->Model->Surfs)
    {
        if (!Surf.Texture || (Surf.PolyFlags & PF_Invisible))
            continue;
        FTextureInfo Info;
        Surf.Texture->Lock(Info, FTime(), INDEX_NONE, Viewport->RenDev);
        Viewport->RenDev->PrecacheTexture(Info, Surf.PolyFlags | (Surf.Texture->PolyFlags & PF_Masked));
    }
    unguard;
}
