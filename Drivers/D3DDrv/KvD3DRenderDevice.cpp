#include "KvD3DRenderDevice.h"
#include "KvCardInfo.h"

TCHAR GPackage[64] = TEXT("D3DDrv");
KV_IMPLEMENT_CLASS(UD3DRenderDevice)

void UD3DRenderDevice::StaticConstructor()
{
    guard(UD3DRenderDevice::StaticConstructor);
    KV_SETTING(UBoolProperty, AllowSoftware, TEXT("Client"));
    unguard;
}

UBOOL UD3DRenderDevice::Init(UViewport* InViewport, INT NewX, INT NewY, INT NewColorBytes, UBOOL Fullscreen)
{
    guard(UD3DRenderDevice::Init);
    // A call without a viewport only detects the graphics card. Its IDs and the size of its memory are stored
    // in the settings, where the game's menu reads them. Deletes the stored values first, because they may
    // belong to a card that was replaced since. If the new card's driver crashes now, the wrong values would
    // otherwise stay in the settings.
    if (!InViewport)
    {
        SaveCardInfo({});
        GConfig->Flush(0);
    }
    std::string Error;
    Painter = FGlPainter::Get(AllowSoftware, Error);
    if (!Painter)
    {
        GLog->Logf(NAME_Warning, TEXT("%s: %s"), GetClass()->GetPathName(), *appFromUtf8(Error));
        return 0;
    }
    const FGlContext& Context = Painter->GetContext();
    if (!InViewport)
        SaveCardInfo(ReadCardInfo("/sys/class/drm", Context.GetDeviceFile(), Context.GetVideoMemoryKB()));
    return USoftwareRenderDevice::Init(InViewport, NewX, NewY, NewColorBytes, Fullscreen);
    unguard;
}

void UD3DRenderDevice::Exit()
{
    guard(UD3DRenderDevice::Exit);
    Painter.reset();
    USoftwareRenderDevice::Exit();
    unguard;
}

void UD3DRenderDevice::Paint(FSoftPicture& Frame, DWORD* FramePixels)
{
    guard(UD3DRenderDevice::Paint);
    if (Painter && Painter->Paint(Frame, FramePixels))
        return;
    if (Painter)
    {
        GLog->Logf(NAME_Warning, TEXT("%s: the graphics card has failed, the processor draws from now on"),
                   GetClass()->GetPathName());
        Painter.reset();
    }
    USoftwareRenderDevice::Paint(Frame, FramePixels);
    unguard;
}
