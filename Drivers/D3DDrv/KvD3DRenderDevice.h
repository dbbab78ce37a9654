#pragma once
// The render device that draws with a graphics card.

#include "KvGlPainter.h"
#include "KvSoftwareRenderDevice.h"

// Frames are recorded by the software device. If the card fails during the game, the software device draws
// the rest.
class KV_EXPORT KV_RECORD UD3DRenderDevice : public USoftwareRenderDevice
{
    KV_OBJECT_CLASS(UD3DRenderDevice, USoftwareRenderDevice, CLASS_Config)
public:
    // Settings
    UBOOL AllowSoftware; // accept OpenGL in software: slow, but tests then need no card

    void StaticConstructor();

    // Without a viewport, Init only saves the card's data in the settings.
    UBOOL Init(UViewport* InViewport, INT NewX, INT NewY, INT NewColorBytes, UBOOL Fullscreen) override;
    void Exit() override;

protected:
    void Paint(FSoftPicture& Frame, DWORD* FramePixels) override;

private:
    std::shared_ptr<FGlPainter> Painter; // null after the card has failed
};
