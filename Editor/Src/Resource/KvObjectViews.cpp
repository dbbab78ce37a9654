// Views of a single texture, or of a mesh in its animation. The renderer draws the viewport's ShownObject.

#include "KvViewKind.h"

static const class FTextureView : public FViewKind
{
public:
    FTextureView() : FViewKind(VIEW_Texture) {}
    void Draw(UEditorEngine& Editor, FSceneNode* Frame) const override { Editor.Render->DrawWorld(Frame); }
} TextureView;

static const class FMeshView : public FViewKind
{
public:
    FMeshView() : FViewKind(VIEW_Mesh) {}
    void Draw(UEditorEngine& Editor, FSceneNode* Frame) const override { Editor.Render->DrawWorld(Frame); }

    // Rotates the camera around the mesh. A drag across 360 pixels is a full turn.
    void Drag(UEditorEngine& Editor, UViewport* Viewport, DWORD Buttons, FLOAT DX, FLOAT DY) const override
    {
        static constexpr FLOAT UnitsPerPixel = 65536 / 360.f;
        static constexpr INT MaxPitch = 16000;
        FRotator& Look = Viewport->Actor->Rotation;
        Look.Yaw += appRound(DX * UnitsPerPixel);
        Look.Pitch = Clamp(Look.Pitch - appRound(DY * UnitsPerPixel), -MaxPitch, MaxPitch);
    }

    // After a change of the animation sequence, blends the old pose into the new sequence step by step.
    void Tick(UEditorEngine& Editor, UViewport* Viewport, FLOAT DeltaSeconds) const override
    {
        APlayerPawn* Camera = Viewport->Actor;
        if (Camera->TweenSpeed <= 0)
            return;
        Camera->InstantTween = Min(Camera->InstantTween + DeltaSeconds * Camera->TweenSpeed, 1.f);
        if (Camera->InstantTween == 1)
            Camera->TweenSpeed = 0;
        Viewport->RequestRepaint(1);
    }
} MeshView;
