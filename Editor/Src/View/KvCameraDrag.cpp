// Mouse drags that move the camera of a level view.

#include <algorithm>
#include "KvDrag.h"

class FCameraDrag : public FDrag
{
public:
    explicit FCameraDrag(const FDragStart& InStart)
        : FDrag(InStart)
        , OldLocation(GetCamera()->Location)
        , OldRotation(GetCamera()->Rotation)
    {
    }
    void Revert() override
    {
        if (!IsOpen())
            return;
        GetCamera()->Location = OldLocation;
        GetCamera()->Rotation = OldRotation;
    }

protected:
    // Whether the viewport still exists: its window may be closed during the drag.
    UBOOL IsOpen() const
    {
        return Editor.Client->Viewports.IndexOf(Start.Viewport) != INDEX_NONE && Start.Viewport->Actor;
    }
    APlayerPawn* GetCamera() const { return Start.Viewport->Actor; }

    const FVector OldLocation;
    const FRotator OldRotation;
};

// Moves the camera of an orthographic view, so that the picture follows the mouse.
class FPanDrag : public FCameraDrag
{
public:
    using FCameraDrag::FCameraDrag;

    void Move(FLOAT X, FLOAT Y, DWORD Keys) override
    {
        const FViewProjection Projection(Start.Viewport);
        GetCamera()->Location = OldLocation + Projection.ToWorld(Start.X, Start.Y) - Projection.ToWorld(X, Y);
    }
};

// Keys that fly forward, to the right and up, each with the key for the opposite direction
static constexpr EInputKey FlyKeys[][2] = {{IK_W, IK_S}, {IK_D, IK_A}, {IK_E, IK_Q}};

// Moves the camera of a perspective view. The right button rotates the camera, and the middle button moves it
// sideways, up and down. The view captures the mouse, because such movements may need more room than the
// screen has.
class FLookDrag : public FCameraDrag
{
public:
    explicit FLookDrag(const FDragStart& InStart) : FCameraDrag(InStart)
    {
        Start.Viewport->SetMouseCapture(1, 1, 0);
    }
    ~FLookDrag() override
    {
        if (IsOpen())
            Start.Viewport->SetMouseCapture(0, 0, 0);
    }

    void MoveRelative(DWORD Buttons, FLOAT DX, FLOAT DY) override
    {
        constexpr FLOAT UnitsPerPixel = 0.5f, AnglesPerPixel = 48;
        constexpr INT MaxPitch = 16000;
        APlayerPawn* Camera = GetCamera();
        if (Buttons & CLICK_Middle) // moves the camera so that the picture follows the mouse
        {
            const FCoords Axes = FViewProjection(Start.Viewport).Coords;
            Camera->Location += (Axes.YAxis * DY - Axes.XAxis * DX) * (UnitsPerPixel * Editor.CameraSpeed);
            return;
        }
        Camera->Rotation.Yaw += INT(DX * AnglesPerPixel);
        Camera->Rotation.Pitch =
            Clamp(SWORD(Camera->Rotation.Pitch) + INT(DY * AnglesPerPixel), -MaxPitch, MaxPitch);
    }

    // Returns 1, because this drag handles the keys that move the camera.
    UBOOL HandlesKeys() const override { return 1; }
    void Tick(FLOAT DeltaSeconds) override
    {
        if (!IsOpen())
            return;
        constexpr FLOAT UnitsPerSecond = 100;
        UInput* Input = Start.Viewport->Input;
        const auto GetKeyDirection = [Input](const EInputKey(&Keys)[2])
        { return FLOAT((Input->KeyDown(Keys[0]) != 0) - (Input->KeyDown(Keys[1]) != 0)); };
        const FCoords Axes = FViewProjection(Start.Viewport).Coords;
        const FVector Move = Axes.ZAxis * GetKeyDirection(FlyKeys[0]) +
                             Axes.XAxis * GetKeyDirection(FlyKeys[1]) +
                             FVector(0, 0, GetKeyDirection(FlyKeys[2]));
        if (Move.IsZero())
            return;
        GetCamera()->Location += Move * (UnitsPerSecond * Editor.CameraSpeed * DeltaSeconds);
        Editor.RedrawViews(Editor.EditLevel);
    }
};

UBOOL IsFlyKey(EInputKey Key)
{
    return std::any_of(std::begin(FlyKeys), std::end(FlyKeys),
                       [Key](const EInputKey(&Keys)[2]) { return Key == Keys[0] || Key == Keys[1]; });
}

std::unique_ptr<FDrag> MakeCameraDrag(const FDragStart& Start)
{
    if (Start.Viewport->IsOrtho())
        return std::make_unique<FPanDrag>(Start);
    return std::make_unique<FLookDrag>(Start);
}
