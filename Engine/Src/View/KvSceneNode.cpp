// Scene nodes, which describe the views to draw, and the common part of renderers.

#include "Actor/KvPawn.h"
#include "View/KvRender.h"
#include "View/KvViewport.h"

KV_IMPLEMENT_CLASS(URenderBase)

void FSceneNode::ComputeRenderCoords(FVector& Location, FRotator& Rotation)
{
    guard(UViewport::ComputeRenderCoords);
    checkthat(Viewport->Actor);
    switch (Viewport->Actor->RendMap)
    {
    case VIEW_Top: Coords = FCoords(Location); break;
    case VIEW_Front: Coords = FCoords(Location, FVector(1, 0, 0), FVector(0, 0, -1), FVector(0, 1, 0)); break;
    case VIEW_Side: Coords = FCoords(Location, FVector(0, 1, 0), FVector(0, 0, -1), FVector(1, 0, 0)); break;
    // The three orthographic views above have fixed axes and ignore Rotation; only the other modes
    // turn with it.
    default: Coords = GMath.ViewCoords / Rotation; Coords.Origin = Location;
    }
    // The axes are at right angles and of unit length, so the transpose undoes the rotation.
    // ComputeRenderSize turns view directions into world directions with it, so it must be set
    // first.
    Uncoords = Coords.Transpose();
    ComputeRenderSize();
    unguard;
}

void FSceneNode::ComputeRenderSize()
{
    guard(FSceneNode::ComputeRenderSize);
    FX = FLOAT(X);
    FY = FLOAT(Y);
    FX2 = FX * 0.5f;
    FY2 = FY * 0.5f;
    FX15 = (FX + 1.0001f) * 0.5f;
    FY15 = (FY + 1.0001f) * 0.5f;

    const APlayerPawn* Actor = Viewport->Actor;
    const FLOAT ViewFov = Clamp(Actor->ViewFov, 1.f, 170.f);
    // The factor is pi / 360: it halves the angle and converts it to radians. At 640 pixels and 90
    // degrees, Proj.Z is 320 / tan(45 degrees) = 320.
    Proj = FVector(0.5f - FX2, 0.5f - FY2, FX2 / std::tan(ViewFov * 0.0087266463f));
    RProj = FVector(1.f / Proj.X, 1.f / Proj.Y, 1.f / Proj.Z);
    Zoom = Actor->ViewZoom / (FX * 15.f);

    PrjXM = (0 - FX2) * -RProj.Z;
    PrjYM = (0 - FY2) * -RProj.Z;
    PrjXP = (FX - FX2) * RProj.Z;
    PrjYP = (FY - FY2) * RProj.Z;

    static constexpr FLOAT Signs[2] = {-1.f, 1.f};
    const auto ToWorld = [this](const FVector& V) { return V.UnsafeNormal().TransformVectorBy(Uncoords); };
    for (INT i = 0; i < 2; i++)
    {
        for (INT j = 0; j < 2; j++)
            ViewSides[2 * i + j] = ToWorld(FVector(Signs[i] * FX2, Signs[j] * FY2, Proj.Z));
        // Each normal points into the view. For i = 0, the normal (0, -1 / FY2, 1 / Proj.Z) gives
        // -1 + 1 = 0 at Y = FY2, so the plane holds that edge of the frame.
        ViewPlanes[i] = FPlane(Coords.Origin, ToWorld(FVector(0, Signs[i] / FY2, 1.f / Proj.Z)));
        ViewPlanes[2 + i] = FPlane(Coords.Origin, ToWorld(FVector(Signs[i] / FX2, 0, 1.f / Proj.Z)));
    }
    // Comes last, because the device gets this node and must find the finished projection values.
    Viewport->RenDev->SetSceneNode(this);
    unguard;
}

BYTE* FSceneNode::Screen(INT ScreenX, INT ScreenY) const
{
    return Viewport->_Screen(XB + ScreenX, YB + ScreenY);
}

void URenderBase::Draw3DLine(FSceneNode* Frame, FPlane Color, DWORD LineFlags, const FVector& P1,
                             const FVector& P2)
{
    Frame->Viewport->RenDev->Draw3DLine(Frame, Color, LineFlags, P1, P2);
}
