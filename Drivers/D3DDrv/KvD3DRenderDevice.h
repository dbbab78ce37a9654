#pragma once
// The render device that draws with a graphics card.

#include "KvGlPainter.h"
#include "KvSoftwareRenderDevice.h"

// Draws frames with the graphics card. The base class, the software device, collects the draw calls of a
// frame. At the end of the frame, the function Paint executes them on the card. If the card fails during the
// game, the processor draws all further frames.
class KV_EXPORT KV_RECORD UD3DRenderDevice : public USoftwareRenderDevice
{
    KV_OBJECT_CLASS(UD3DRenderDevice, USoftwareRenderDevice, CLASS_Config)
public:
    // Settings of the render device, stored in the configuration file
    UBOOL AllowSoftware; // accepts OpenGL without a graphics card: slow, but useful for tests

    void StaticConstructor();

    // Starts the render device. If InViewport is null, only detects the graphics card, and stores its IDs and
    // the size of its memory in the settings.
    UBOOL Init(UViewport* InViewport, INT NewX, INT NewY, INT NewColorBytes, UBOOL Fullscreen) override;
    void Exit() override;

protected:
    void Paint(FSoftPicture& Frame, DWORD* FramePixels) override;

private:
    std::shared_ptr<FGlPainter> Painter; // the OpenGL renderer; null after the graphics card has failed
};
