#pragma once
// The render device that draws with a graphics card.

#include "KvGlPainter.h"
#include "KvSoftwareRenderDevice.h"

// Frames are told as to the software device. If the card fails while the game runs, that device draws on.
class KV_EXPORT KV_RECORD UD3DRenderDevice : public USoftwareRenderDevice
{
    KV_OBJECT_CLASS(UD3DRenderDevice, USoftwareRenderDevice, CLASS_Config)
public:
    // Settings
    UBOOL AllowSoftware; // OpenGL may draw with the processor: that is slow, but a test needs no card

    void StaticConstructor();

    // Without a viewport, Init notes in the settings what the card is.
    UBOOL Init(UViewport* InViewport, INT NewX, INT NewY, INT NewColorBytes, UBOOL Fullscreen) override;
    void Exit() override;

protected:
    void Paint(FSoftPicture& Frame, DWORD* FramePixels) override;

private:
    std::shared_ptr<FGlPainter> Painter; // null once the card has failed
};
