// The common part of render devices: settings, and clipping of lines.

#include "View/KvRender.h"
#include "Actor/KvPawn.h"
#include "View/KvViewport.h"

KV_IMPLEMENT_CLASS(URenderDevice)

void URenderDevice::StaticConstructor()
{
    guard(URenderDevice::StaticConstructor);
    const TCHAR* Category = TEXT("Client");
    KV_SETTING(UBoolProperty, VolumetricLighting, Category);
    KV_SETTING(UBoolProperty, ShinySurfaces, Category);
    KV_SETTING(UBoolProperty, Coronas, Category);
    KV_SETTING(UBoolProperty, HighDetailActors, Category);
    KV_SETTING(UStrProperty, Description, Category);
    KV_SETTING(UIntProperty, DescFlags, Category);
    KV_SETTING(UBoolProperty, DetailTextures, Category);
    unguard;
}

UBOOL URenderDevice::Exec(const TCHAR* Cmd, FOutputDevice& Ar)
{
    if (ParseCommand(&Cmd, TEXT("GetDetailTextures")))
    {
        Ar.Logf(TEXT("%i"), DetailTextures);
        return 1;
    }
    if (ParseCommand(&Cmd, TEXT("ToggleDetailTextures")))
    {
        DetailTextures = !DetailTextures;
        SaveConfig();
        return 1;
    }
    return 0;
}

// ---- Line drawing and clipping -----------------------------------------------------------------------------

void URenderDevice::Draw3DLine(FSceneNode* Frame, FPlane Color, DWORD LineFlags, FVector P1, FVector P2)
{
    guard(URenderDevice::Draw3DLine);
    if (!(LineFlags & LINE_ViewSpace))
    {
        P1 = P1.TransformPointBy(Frame->Coords);
        P2 = P2.TransformPointBy(Frame->Coords);
    }
    if (Frame->Viewport->IsOrtho())
    {
        const auto Project = [Frame](const FVector& P) {
            return FVector(P.X / Frame->Zoom + Frame->FX2, P.Y / Frame->Zoom + Frame->FY2, P.Z / Frame->Zoom);
        };
        P1 = Project(P1);
        P2 = Project(P2);
        if (std::fabs(P2.X - P1.X) + std::fabs(P2.Y - P1.Y) < 0.2f)
        {
            // The line is too short on the screen to be visible. Usually the reason is that it points towards
            // the viewer, so it is drawn as a point. But if the view is zoomed out very far, almost every
            // line is that short. Nothing is drawn then, because the points would cover the whole view.
            static constexpr FLOAT WideZoom = 40000.f;
            if (Frame->Viewport->Actor->ViewZoom < WideZoom)
                Draw2DPoint(Frame, Color, 0, P1.X - 1, P1.Y - 1, P1.X + 1, P1.Y + 1, 1.f);
            return;
        }
    }
    else
    {
        const FVector Delta = P2 - P1;
        if (Delta.SizeSquared() < 0.0001f)
            return;
        const auto CutAtNear = [&] { return P1 + Delta * ((1.f - P1.Z) / Delta.Z); };
        if (P1.Z > 1.f && P2.Z < 0.99f)
        {
            P2 = CutAtNear();
            P2.Z = 1.f;
        }
        else if (P1.Z <= 1.f)
        {
            if (P2.Z < 0.99f)
                return;
            if (Delta.Z != 0.f) // a line parallel to the near plane can't be clipped at it
                P1 = CutAtNear();
            P1.Z = 1.f;
        }
        const auto Project = [Frame](const FVector& P)
        {
            const FLOAT RZ = 1.f / P.Z, Scale = RZ * Frame->Proj.Z;
            return FVector(Scale * P.X + Frame->FX2, Scale * P.Y + Frame->FY2, RZ);
        };
        P1 = Project(P1);
        P2 = Project(P2);
    }
    Draw2DClippedLine(Frame, Color, LineFlags, P1, P2);
    unguard;
}

// Clips a line on the screen to the range from 0 to Size on one axis; Across is the other axis. Returns 0 if
// nothing of the line is left.
static UBOOL ClipLine(FVector& P1, FVector& P2, FLOAT FVector::*Along, FLOAT FVector::*Across, FLOAT Size)
{
    if (P2.*Along < P1.*Along)
        std::swap(P1, P2);
    if (P2.*Along < 0.f || P1.*Along > Size)
        return 0;
    const auto MoveTo = [&](FVector& P, FLOAT Position)
    {
        const FLOAT Length = P2.*Along - P1.*Along;
        if (std::fabs(Length) < 0.001f)
            return 0;
        P.*Across += (P2.*Across - P1.*Across) * (Position - P.*Along) / Length;
        P.*Along = Position;
        return 1;
    };
    if (P1.*Along < 0.f && !MoveTo(P1, 0.f))
        return 0;
    return P2.*Along < Size || MoveTo(P2, Size - 1.f);
}

void URenderDevice::Draw2DClippedLine(FSceneNode* Frame, FPlane Color, DWORD LineFlags, FVector P1,
                                      FVector P2)
{
    guard(URenderDevice::Draw2DClippedLine);
    if (!ClipLine(P1, P2, &FVector::X, &FVector::Y, Frame->FX) ||
        !ClipLine(P1, P2, &FVector::Y, &FVector::X, Frame->FY))
        return;
    for (FVector* P : {&P1, &P2})
    {
        P->X = Clamp(P->X, 0.f, Frame->FX);
        P->Y = Clamp(P->Y, 0.f, Frame->FY);
    }
    Draw2DLine(Frame, Color, LineFlags, P1, P2);
    unguard;
}
