// The level without textures and light: plain colours that tell zones, textures or nodes apart, and lines.

#include "KvWorldRenderer.h"
#include "Actor/KvPawn.h"
#include "Game/KvViewport.h"
#include "Level/KvLevel.h"

// Colours for numbers: neighbours differ well, and each number keeps its own.
static FVector GetNumberColor(DWORD Number)
{
    const DWORD Mixed = Number * 2654435761u;
    const FPlane Color = FGetHSV(BYTE(Mixed >> 24), 110, 255);
    return FVector(Color) * (0.6f + 0.4f * FLOAT(Mixed >> 16 & 255) / 255.f);
}

static FVector GetPlainColor(const UModel& Model, const FSeenPolygon& Seen, INT ViewMode)
{
    const FBspNode& Node = Model.Nodes(Seen.iNode);
    const FBspSurf& Surf = Model.Surfs(Node.iSurf);
    switch (ViewMode)
    {
    case VIEW_Zones:
        return Surf.PolyFlags & PF_Portal ? FVector(1.f, 1.f, 1.f) : GetNumberColor(Node.iZone[Seen.Side]);
    case VIEW_TextureUse: return GetNumberColor(Surf.Texture ? Surf.Texture->GetIndex() : 0);
    default: return GetNumberColor(Seen.iNode);
    }
}

void UWorldRenderer::DrawPlainWorld(FSceneNode* Frame, ULevel* Level)
{
    guard(UWorldRenderer::DrawPlainWorld);
    const UModel& Model = *Level->Model;
    const INT ViewMode = Frame->Viewport->Actor->RendMap;
    URenderDevice* Device = Frame->Viewport->RenDev;
    FVisibility(*Frame, *Level)
        .Walk(
            [&](const FSeenPolygon& Seen)
            {
                // A little light from the side shows the shapes.
                static const FVector ToLight(0.36f, 0.48f, 0.8f);
                const FBspNode& Node = Model.Nodes(Seen.iNode);
                const FVector Color =
                    GetPlainColor(Model, Seen, ViewMode) * (0.75f + 0.25f * (Node.Plane | ToLight));
                FTransTexture Corners[FSeenPolygon::MaxPoints];
                FTransTexture* Pointers[FSeenPolygon::MaxPoints];
                for (INT i = 0; i < Seen.NumPoints; i++)
                {
                    Corners[i] = {Seen.Points[i], 0.f, 0.f, FPlane(Color)};
                    Pointers[i] = &Corners[i];
                }
                Device->DrawGouraudPolygon(Frame, White.Info, Pointers, Seen.NumPoints, PF_TwoSided | PF_Flat,
                                           nullptr);
            });
    unguard;
}

void UWorldRenderer::DrawWireWorld(FSceneNode* Frame, ULevel* Level) {}
