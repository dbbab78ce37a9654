// The engine's start and end, and the parts that it owns.

#include "Engine.h"
#include "Net/KvDemo.h"
#include "View/KvRender.h"

// Brings up the engine's shared parts and takes them down again. Init sets up the URL code, the
// memory stack, the cache and the collision shapes, so it must run before they are used. InitAudio
// is a separate step that can leave Audio null, which users of the pointer must expect. Exit
// deletes the audio subsystem at once, while Destroy releases what Init set up and drops the
// remaining pointers.
FMemStack GEngineMem;
FMemCache GCache;

KV_IMPLEMENT_CLASS(UEngine)

void UEngine::StaticConstructor()
{
    guard(UEngine::StaticConstructor);
    KV_SETTING(UIntProperty, CacheSizeMegs, TEXT("Settings"));
    // The offset is that of the byte right behind CacheSizeMegs, so UseSound must stay declared
    // directly after that member.
    new (GetClass(), TEXT("UseSound"), RF_Public) UBoolProperty(
        E_CppProperty, INT(reinterpret_cast<BYTE*>(&CacheSizeMegs + 1) - reinterpret_cast<BYTE*>(this)),
        TEXT("Settings"), PROP_Config);
    MeasuredTickRate = 0;
    unguard;
}

void UEngine::Init()
{
    guard(UEngine::Init);
    MakeEventNames();
    FURL::StaticInit();
    GEngineMem.Init(65536, TEXT("GEngineMem"));
    // The setting counts megabytes: 0 becomes 1, and 2000 becomes 1024, which gives 1073741824
    // bytes and still fits a signed 32-bit integer. Without a client, the cache gets 1 MB whatever
    // the setting.
    GCache.Init((GIsClient ? Clamp(CacheSizeMegs, 1, 1024) : 1) * 1048576, 4096);
    const FCollisionShapes& Shapes = FCollisionShapes::Get();
    CylinderPrimitive = Shapes.Cylinder;
    OrientedCylinderPrimitive = Shapes.OrientedCylinder;
    AlignedOvalCylinderPrimitive = Shapes.AlignedOvalCylinder;
    OrientedOvalCylinderPrimitive = Shapes.OrientedOvalCylinder;
    BoxPrimitive = Shapes.Box;
    AddToRoot();
    GLog->Logf(NAME_Init, TEXT("Kalvex engine initialized"));
    unguard;
}

void UEngine::InitAudio()
{
    guard(UEngine::InitAudio);
    if (!UseSound || !GIsClient || ParseParam(appCmdLine(), TEXT("NOSOUND")))
        return;
    Audio = MakeConfigured<UAudioSubsystem>(TEXT("AudioDevice"));
    if (!Audio->Init())
    {
        GLog->Log(TEXT("Audio initialization failed."));
        // Audio becomes null before the destructor runs, so later checks of the pointer simply
        // skip the sound.
        delete std::exchange(Audio, nullptr);
    }
    unguard;
}

UViewport* UEngine::GetFirstViewport() const
{
    return Client && Client->Viewports.Num() ? Client->Viewports(0) : nullptr;
}

UBOOL UEngine::HasFrameCap() const
{
    const UViewport* Viewport = GetFirstViewport();
    const ULevel* Level = Viewport && Viewport->Actor ? Viewport->Actor->XLevel : nullptr;
    const UDemoRecDriver* Demo = Level ? Cast<UDemoRecDriver>(Level->DemoRecDriver) : nullptr;
    // The cap is lifted only if a demo driver has NoFrameCap set and TimeBased clear. Without a
    // viewport, pawn, level or demo driver, it applies.
    return !Demo || !Demo->NoFrameCap || Demo->TimeBased;
}

void UEngine::Exit()
{
    guard(UEngine::Exit);
    guard(ExitSound);
    delete std::exchange(Audio, nullptr);
    unguard;
    unguard;
}

// Only clears the pointers to the subsystems: the garbage collector frees them.
void UEngine::Destroy()
{
    guard(UEngine::Destroy);
    RemoveFromRoot();
    Audio = nullptr;
    Render = nullptr;
    Client = nullptr;
    FURL::StaticExit();
    GEngineMem.Exit();
    GCache.Exit(1);
    Super::Destroy();
    unguard;
}

void UEngine::Serialize(FArchive& Ar)
{
    guard(UEngine::Serialize);
    USubsystem::Serialize(Ar);
    Ar << CylinderPrimitive << OrientedCylinderPrimitive << AlignedOvalCylinderPrimitive
       << OrientedOvalCylinderPrimitive << BoxPrimitive << Client << Render << Audio;
    unguard;
}

void UEngine::Flush(UBOOL AllowPrecache)
{
    guard(UEngine::Flush);
    GCache.Flush();
    if (Client)
        Client->Flush(AllowPrecache);
    unguard;
}
