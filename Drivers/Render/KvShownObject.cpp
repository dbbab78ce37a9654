// Views that show a single object instead of the level: a texture, or an animated mesh.

#include "Actor/KvPawn.h"
#include "KvViewDrawer.h"
#include "Mesh/KvSkeletalMesh.h"
#include "View/KvViewport.h"

UBOOL UWorldRenderer::DrawShownObject(FSceneNode* Frame)
{
    UObject* Shown = Frame->Viewport->ShownObject;
    const INT ViewMode = Frame->Viewport->Actor->RendMap;
    if (ViewMode != VIEW_Texture && ViewMode != VIEW_Mesh)
        return 0;
    if (UTexture* Texture = ViewMode == VIEW_Texture ? Cast<UTexture>(Shown) : nullptr)
        DrawShownTexture(Frame, Texture);
    if (UMesh* Mesh = ViewMode == VIEW_Mesh ? Cast<UMesh>(Shown) : nullptr)
        DrawShownMesh(Frame, Mesh);
    return 1;
}

// Draws the texture unscaled, at the upper left corner, clipped to the view.
void UWorldRenderer::DrawShownTexture(FSceneNode* Frame, UTexture* Texture)
{
    guard(UWorldRenderer::DrawShownTexture);
    FTextureInfo& Info = LockTexture(Texture, *Frame);
    const FLOAT XL = Min(FLOAT(Texture->USize), Frame->FX), YL = Min(FLOAT(Texture->VSize), Frame->FY);
    const FLOAT UL = XL / FLOAT(Texture->USize) * FLOAT(Info.USize) * Info.UScale,
                VL = YL / FLOAT(Texture->VSize) * FLOAT(Info.VSize) * Info.VScale;
    Frame->Viewport->RenDev->DrawTile(Frame, Info, 0, 0, XL, YL, 0, 0, UL, VL, nullptr, 1.f, FPlane(1.f),
                                      FPlane(0.f), Texture->PolyFlags & PF_Masked);
    unguard;
}

// Shows an animated mesh. The renderer draws a mesh only as part of an actor. So this function temporarily
// gives the mesh to the viewport's camera actor, and places this actor in front of the viewpoint. The mesh
// doesn't turn with the view: when the user rotates the view, the mesh is seen from another side. The actor's
// ViewMisc1 is the index of the animation sequence. ViewMisc2 is the frame to show, or -1 to play the
// sequence.
void UWorldRenderer::DrawShownMesh(FSceneNode* Frame, UMesh* Mesh)
{
    guard(UWorldRenderer::DrawShownMesh);
    APlayerPawn* Camera = Frame->Viewport->Actor;
    if (!Frame->Level)
        return;
    const USkeletalMesh* Skeleton = Cast<USkeletalMesh>(Mesh);
    UAnimation* Animation = Skeleton ? Skeleton->DefaultAnim : nullptr;
    const TArray<FMeshAnimSeq>& Sequences = Animation ? Animation->AnimSeqs : Mesh->AnimSeqs;
    FName Sequence = NAME_None;
    FLOAT Position = 0.f;
    if (Sequences.IsValidIndex(Camera->ViewMisc1))
    {
        const FMeshAnimSeq& Seq = Sequences(Camera->ViewMisc1);
        const INT NumFrames = Max(Seq.NumFrames, 1);
        const DOUBLE Played = Frame->Viewport->CurrentTime.GetDouble() * Seq.Rate / NumFrames;
        Sequence = Seq.Name;
        Position = Camera->ViewMisc2 < 0 ? FLOAT(Played - std::floor(Played))
                                         : FLOAT(Camera->ViewMisc2 % NumFrames) / FLOAT(NumFrames);
    }

    const TScopedValue<UMesh*> Body(Camera->Mesh, Mesh);
    const TScopedValue<UAnimation*> Moves(Camera->LinkedSkelAnim, Animation);
    const TScopedValue<FName> ScopedSequence(Camera->AnimSequence, Sequence);
    const TScopedValue<FLOAT> ScopedPosition(Camera->AnimPosition, Position), Speed(Camera->AnimSpeed, 0.f);
    const TScopedValue<FLOAT> Size(Camera->DrawScale, 1.f), Glow(Camera->ScaleGlow, 1.f);
    const TScopedValue<FVector> Place(Camera->Location, FVector(0.f)), Pivot(Camera->PrePivot, FVector(0.f));
    // Turns the mesh by 180 degrees, so that it faces a camera whose rotation is 0.
    const TScopedValue<FRotator> Turn(Camera->Rotation, FRotator(0, 32768, 0));
    const TScopedValue<EDrawType> DrawType(Camera->DrawType, DT_Mesh);
    const TScopedValue<ERenderStyle> Style(Camera->Style, STYLE_Normal);
    const BITFIELD WasUnlit = Camera->bUnlit;
    Camera->bUnlit = 1;

    // Uses the bounding box of the mesh, not that of its current pose, so that the size on the screen doesn't
    // change.
    const FBox Box = Mesh->GetCollisionBoundingBox(Camera, 1);
    const FLOAT Radius = 0.5f * (Box.Max - Box.Min).Size();
    const FLOAT Distance = Radius * (1.f + Frame->Proj.Z / Min(Frame->FX2, Frame->FY2));
    Camera->Location = Frame->Coords.Origin + Frame->Coords.ZAxis * Distance - (Box.Min + Box.Max) * 0.5f;
    FViewDrawer(*this, *Frame, *Frame->Level).DrawAlone(Camera);
    Camera->bUnlit = WasUnlit;
    unguard;
}
