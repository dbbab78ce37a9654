// The part that all clients share, whoever opens their windows.

#include "Engine.h"

// Holds the settings and viewports that clients have in common. StaticConstructor makes the
// settings known to the config system, PostEditChange brings edited values back into their ranges,
// and the BRIGHTNESS command in Exec changes one of them and saves it. Exec uses Engine, so Init
// has to run before that command. The constructor enters the client in the global
// UBitmap::__Client, and Destroy takes it out again.
UClient::UClient()
{
    UBitmap::__Client = this;
}

void UClient::StaticConstructor()
{
    guard(UClient::StaticConstructor);
    UEnum* Details = new (GetClass(), TEXT("Details")) UEnum(nullptr);
    // The order counts: the byte properties below store the index of a name, so High is 0 and
    // Ultra Low is 3. It has to agree with EDetail.
    for (const TCHAR* Name : {TEXT("High"), TEXT("Medium"), TEXT("Low"), TEXT("Ultra Low")})
        Details->Names.AddItem(FName(Name));

    const TCHAR* Client = TEXT("Client");
    const TCHAR* Display = TEXT("Display");
    // Member has to be a reference, because CPP_PROPERTY works out where the member lies within
    // the object. A copy would lie elsewhere.
    const auto AddInt = [&](const TCHAR* Name, INT& Member, const TCHAR* Category)
    { new (GetClass(), Name, RF_Public) UIntProperty(CPP_PROPERTY(Member), Category, PROP_Config); };
    const auto AddFloat = [&](const TCHAR* Name, FLOAT& Member, const TCHAR* Category)
    { new (GetClass(), Name, RF_Public) UFloatProperty(CPP_PROPERTY(Member), Category, PROP_Config); };
    const auto AddBool = [&](const TCHAR* Name, UBOOL& Member)
    { new (GetClass(), Name, RF_Public) UBoolProperty(CPP_PROPERTY(Member), Display, PROP_Config); };
    const auto AddDetail = [&](const TCHAR* Name, EDetail& Member)
    { new (GetClass(), Name, RF_Public) UByteProperty(CPP_PROPERTY(Member), Display, PROP_Config, Details); };

    AddInt(TEXT("WindowedViewportX"), WindowedViewportX, Client);
    AddInt(TEXT("WindowedViewportY"), WindowedViewportY, Client);
    AddInt(TEXT("WindowedColorBits"), WindowedColorBits, Client);
    AddInt(TEXT("FullscreenViewportX"), FullscreenViewportX, Client);
    AddInt(TEXT("FullscreenViewportY"), FullscreenViewportY, Client);
    AddInt(TEXT("FullscreenColorBits"), FullscreenColorBits, Client);
    AddFloat(TEXT("MipFactor"), MipFactor, Client);
    AddFloat(TEXT("Brightness"), Brightness, Display);
    AddBool(TEXT("CaptureMouse"), CaptureMouse);
    AddBool(TEXT("CurvedSurfaces"), CurvedSurfaces);
    AddDetail(TEXT("TextureDetail"), TextureDetail);
    AddDetail(TEXT("SkinDetail"), SkinDetail);
    AddBool(TEXT("ScreenFlashes"), ScreenFlashes);
    AddBool(TEXT("NoLighting"), NoLighting);
    AddFloat(TEXT("MinDesiredFrameRate"), MinDesiredFrameRate, Display);
    AddBool(TEXT("Decals"), Decals);
    AddBool(TEXT("NoDynamicLights"), NoDynamicLights);
    AddBool(TEXT("NoFractalAnim"), NoFractalAnim);
    AddInt(TEXT("ParticleDensity"), ParticleDensity, Display);
    unguard;
}

void UClient::PostEditChange()
{
    guard(UClient::PostEditChange);
    UObject::PostEditChange();
    Brightness = Clamp(Brightness, 0.f, 1.f);
    MipFactor = Clamp(MipFactor, -3.f, 3.f);
    // Only negative values are corrected here; there is no upper limit.
    ParticleDensity = Max(ParticleDensity, 0);
    unguard;
}

void UClient::Destroy()
{
    guard(UClient::Destroy);
    UBitmap::__Client = nullptr;
    UObject::Destroy();
    unguard;
}

void UClient::Serialize(FArchive& Ar)
{
    guard(UClient::Serialize);
    UObject::Serialize(Ar);
    // Passing the viewports to the archive also lets the garbage collector see that they are in
    // use.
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
    // A viewport can be without a render device, and is then passed over.
    for (UViewport* Viewport : Viewports)
        if (Viewport->RenDev)
            Viewport->RenDev->Flush(AllowPrecache);
    unguard;
}

UBOOL UClient::Exec(const TCHAR* Cmd, FOutputDevice& Ar)
{
    guard(UClient::Exec);
    // Returning 0 tells the caller that the command was not handled here.
    if (!ParseCommand(&Cmd, TEXT("BRIGHTNESS")))
        return 0;
    Brightness += 0.1f;
    // Starts again from the bottom: 0.5 becomes 0.6, but 0.95 becomes 1.05 and therefore 0.
    if (Brightness >= 1.f)
        Brightness = 0.f;
    Engine->Flush(1);
    SaveConfig(PROP_Config);
    // Only the first viewport's player is told. The levels shown count from 1, so a brightness of
    // 0 reads 1/10 and 0.5 reads 6/10.
    if (Viewports.Num() && Viewports(0)->Actor)
        Viewports(0)->Actor->eventClientMessage(
            FString::Printf(TEXT("Brightness level %i/10"), appRound(Brightness * 10.f + 1.f)), NAME_None, 0);
    return 1;
    unguard;
}
