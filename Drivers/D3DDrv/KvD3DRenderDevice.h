#pragma once
// The render device that draws with a graphics card.

#include "KvGlPainter.h"
#include "KvSoftwareRenderDevice.h"

// Inherits the recording of frames from the software device, but renders them with the graphics card. If the
// card fails during the game, the processor renders all further frames.
class KV_EXPORT KV_RECORD UD3DRenderDevice : public USoftwareRenderDevice
{
    KV_OBJECT_CLASS(UD3DRenderDevice, USoftwareRenderDevice, CLASS_Config)
public:
    // Settings of the render device, stored in the configuration file
    UBOOL AllowSoftware; // accepts OpenGL without a graphics card: slow, but useful for tests

    void StaticConstructor();

    // Starts the render device. Without a viewport, only saves the graphics card's data in the settings.
    UBOOL Init(UViewport* InViewport, INT NewX, INT NewY, INT NewColorBytes, UBOOL Fullscreen) override;
    void Exit() override;

protected:
    void Paint(FSoftPicture& Frame, DWORD* FramePixels) override;

private:
    std::shared_ptr<FGlPainter> Painter; // the OpenGL renderer; null after the graphics card has failed
};
