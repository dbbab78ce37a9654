// The client, which manages the player's viewports: the part that doesn't depend on the window system.

#include "Engine.h"

// Keeps the settings that the player's viewports share, and passes flushes on to their render
// devices. The constructor registers this object with UBitmap, and Destroy withdraws it.
// StaticConstructor declares the settings, PostEditChange brings edited values back into range,
// and Exec changes the brightness by command. Init must come before Exec, which uses the engine
// pointer.
UClient::UClient()
{
    UBitmap::__Client = this;
}

void UClient::StaticConstructor()
{
    guard(UClient::StaticConstructor);
    // The position in the list is the value of the detail settings: 0 is High and 3 is Ultra Low.
    UEnum* Details = new (GetClass(), TEXT("Details")) UEnum(nullptr);
    for (const TCHAR* Name : {TEXT("High"), TEXT("Medium"), TEXT("Low"), TEXT("Ultra Low")})
        Details->Names.AddItem(FName(Name));

    const TCHAR* Client = TEXT("Client");
    const TCHAR* Display = TEXT("Display");
    KV_SETTING(UIntProperty, WindowedViewportX, Client);
    KV_SETTING(UIntProperty, WindowedViewportY, Client);
    KV_SETTING(UIntProperty, WindowedColorBits, Client);
    KV_SETTING(UIntProperty, FullscreenViewportX, Client);
    KV_SETTING(UIntProperty, FullscreenViewportY, Client);
    KV_SETTING(UIntProperty, FullscreenColorBits, Client);
    KV_SETTING(UFloatProperty, MipFactor, Client);
    KV_SETTING(UFloatProperty, Brightness, Display);
    KV_SETTING(UBoolProperty, CaptureMouse, Display);
    KV_SETTING(UBoolProperty, CurvedSurfaces, Display);
    KV_SETTING(UByteProperty, TextureDetail, Display, Details);
    KV_SETTING(UByteProperty, SkinDetail, Display, Details);
    KV_SETTING(UBoolProperty, ScreenFlashes, Display);
    KV_SETTING(UBoolProperty, NoLighting, Display);
    KV_SETTING(UFloatProperty, MinDesiredFrameRate, Display);
    KV_SETTING(UBoolProperty, Decals, Display);
    KV_SETTING(UBoolProperty, NoDynamicLights, Display);
    KV_SETTING(UBoolProperty, NoFractalAnim, Display);
    KV_SETTING(UIntProperty, ParticleDensity, Display);
    unguard;
}

void UClient::PostEditChange()
{
    guard(UClient::PostEditChange);
    UObject::PostEditChange();
    Brightness = Clamp(Brightness, 0.f, 1.f);
    MipFactor = Clamp(MipFactor, -3.f, 3.f);
    ParticleDensity = Max(ParticleDensity, 0);
    unguard;
}

void UClient::Destroy()
{
    guard(UClient::Destroy);
    // Withdrawn before the base class cleans up, so that bitmaps can't reach a client that is
    // being destroyed.
    UBitmap::__Client = nullptr;
    UObject::Destroy();
    unguard;
}

void UClient::Serialize(FArchive& Ar)
{
    guard(UClient::Serialize);
    UObject::Serialize(Ar);
    Ar << Viewports;
    unguard;
}

void UClient::Init(UEngine* InEngine)
{
    Engine = InEngine;
}

void UClient::Flush(UBOOL AllowPrecache)
{
    guard(UClient::Flush);
    for (UViewport* Viewport : Viewports)
        if (Viewport->RenDev)
            Viewport->RenDev->Flush(AllowPrecache);
    unguard;
}

UBOOL UClient::Exec(const TCHAR* Cmd, FOutputDevice& Ar)
{
    guard(UClient::Exec);
    // Returning 0 tells the caller that the command wasn't handled here.
    if (!ParseCommand(&Cmd, TEXT("BRIGHTNESS")))
        return 0;
    // Each call adds one step and wraps to 0 at the top, so 1 is never stored. From 0.5 the value
    // goes to 0.6, which the message reports as 7/10; from 0.9 it returns to 0, reported as 1/10.
    Brightness += 0.1f;
    if (Brightness >= 1.f)
        Brightness = 0.f;
    Engine->Flush(1);
    SaveConfig(PROP_Config);
    // The new brightness is already saved at this point; without a viewport or player, only the
    // message is omitted.
    if (Viewports.Num() && Viewports(0)->Actor)
        Viewports(0)->Actor->eventClientMessage(
            FString::Printf(TEXT("Brightness level %i/10"), appRound(Brightness * 10.f + 1.f)), NAME_None, 0);
    return 1;
    unguard;
}
