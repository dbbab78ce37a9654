// Pans and rotates textures with the mouse.

#include "../Surface/KvSurfaceLook.h"
#include "KvDrag.h"

// Drags the textures of the selected surfaces.
class FTextureDrag : public FDrag
{
public:
    FTextureDrag(const FDragStart& InStart, INT iUnderMouse);

    void Move(FLOAT X, FLOAT Y, DWORD Keys) override;
    FString Describe() const override
    {
        return IsRotation ? FString::Printf(TEXT("%g degrees"), FLOAT(Turn) * 360 / 65536)
                          : FString::Printf(TEXT("%i  %i"), PanU, PanV);
    }

private:
    FVector GetPointUnderMouse(FLOAT X, FLOAT Y) const;

    const UBOOL IsRotation;
    INT iGrabbedSurf = INDEX_NONE; // the surface whose texture stays under the mouse
    FVector GrabbedPoint, GrabbedU, GrabbedV;
    INT PanU = 0, PanV = 0, Turn = 0;
};

FTextureDrag::FTextureDrag(const FDragStart& InStart, INT iUnderMouse)
    : FDrag(InStart,
            InStart.Editor.EditMode == EDIT_TextureRotate ? TEXT("Turn Texture") : TEXT("Pan Texture"))
    , IsRotation(Editor.EditMode == EDIT_TextureRotate)
{
    const UModel* Model = Editor.EditLevel->Model;
    for (INT i = 0; i < Model->Surfs.Num(); i++)
        if (IsSelected(Model->Surfs(i)) && (i == iUnderMouse || iGrabbedSurf == INDEX_NONE))
            iGrabbedSurf = i;
    const FSurfaceLook GrabbedLook = GetLook(Model, iGrabbedSurf);
    GrabbedPoint = GetPointUnderMouse(Start.X, Start.Y);
    GrabbedU = GrabbedLook.U;
    GrabbedV = GrabbedLook.V;
}

// Returns the point where the mouse's ray meets the plane of the grabbed surface
FVector FTextureDrag::GetPointUnderMouse(FLOAT X, FLOAT Y) const
{
    const FViewProjection Projection(Start.Viewport);
    const UModel* Model = Editor.EditLevel->Model;
    const FBspSurf& Surf = Model->Surfs(iGrabbedSurf);
    const FVector Normal = Model->Vectors(Surf.iNormal), Ray = Projection.GetRay(X, Y),
                  Eye = Projection.Coords.Origin;
    const FLOAT Along = Ray | Normal;
    constexpr FLOAT TooFlat = 0.001f;
    return Eye + Ray * (std::abs(Along) > TooFlat ? ((Model->Points(Surf.iBase) - Eye) | Normal) / Along : 0);
}

void FTextureDrag::Move(FLOAT X, FLOAT Y, DWORD Keys)
{
    const INT OldU = PanU, OldV = PanV, OldTurn = Turn;
    if (IsRotation)
    {
        constexpr INT Step = 65536 / 32;
        constexpr FLOAT PerPixel = 128;
        const INT Grid = Editor.RotGridSwitch ? Step : 1;
        Turn = appRound((X - Start.X) * PerPixel / FLOAT(Grid)) * Grid;
    }
    else
    {
        const FVector Movement = GetPointUnderMouse(X, Y) - GrabbedPoint;
        PanU = -appRound(Movement | GrabbedU);
        PanV = -appRound(Movement | GrabbedV);
    }
    if (PanU == OldU && PanV == OldV && Turn == OldTurn)
        return;
    BeginAnew();
    if (!PanU && !PanV && !Turn)
        return;
    const FLOAT Angle = FLOAT(Turn) * 3.14159265f / 32768, Cos = std::cos(Angle), Sin = std::sin(Angle);
    ChangeSelected(Editor.EditLevel->Model,
                   [&](FSurfaceLook& Look, INT)
                   {
                       if (!IsRotation)
                           return Look.Pan(FLOAT(PanU), FLOAT(PanV));
                       const FLOAT AtU = Look.GetU(GrabbedPoint), AtV = Look.GetV(GrabbedPoint);
                       Look.MixAxes(Cos, Sin, -Sin, Cos);
                       Look.SetTexel(GrabbedPoint, AtU, AtV);
                   });
}

static UBOOL IsSelectionShown(const FViewProjection& Projection, const UModel* Model)
{
    for (const FBspNode& Node : Model->Nodes)
        for (INT i = 0; i < Node.NumVertices && IsSelected(Model->Surfs(Node.iSurf)); i++)
            if (Projection.Shows(Model->GetCorner(Node, i), Model->GetCorner(Node, i + 1)))
                return 1;
    return 0;
}

// Begins a drag that moves or rotates the textures of the selected surfaces. Returns null if no selected
// surface is visible in the view. A surface counts as visible if a part of its edges is in the picture. But a
// large wall can fill the whole picture, so that all of its edges are outside. So a selected surface under
// the mouse counts as visible, too.
std::unique_ptr<FDrag> MakeTextureDrag(const FDragStart& Start)
{
    const UModel* Model = Start.Editor.EditLevel->Model;
    const INT iSurf = Pick(Start.Editor, Start.Viewport, Start.X, Start.Y).iSurf;
    const UBOOL IsGrabbed = iSurf != INDEX_NONE && IsSelected(Model->Surfs(iSurf));
    return IsGrabbed || IsSelectionShown(FViewProjection(Start.Viewport), Model)
               ? std::make_unique<FTextureDrag>(Start, iSurf)
               : nullptr;
}
