// Measures how much time the audio device takes in each frame. The test level has 100 or 1000 actors with
// sounds, and 50 of them are near enough to be heard. For comparison, ReadPlaces measures a loop that only
// checks the distances of 1000 actors. The device must do at least this to find the audible ones.

#include <benchmark/benchmark.h>
#include "Engine.h"
#include "Host/FFileManagerWindows.h"

static constexpr INT NumHeard = 50;

struct FLoudLevel
{
    explicit FLoudLevel(INT NumActors)
    {
        UPackage* Package = UObject::GetTransientPackage();
        Level = new (Package) ULevel;
        USound* Sound = new (Package) USound;
        Sound->Data.AddZeroed(44 + 22050);
        static constexpr BYTE Header[44] = {'R', 'I', 'F',  'F',  0,   0,   0,    0,    'W',  'A', 'V',
                                            'E', 'f', 'm',  't',  ' ', 16,  0,    0,    0,    1,   0,
                                            1,   0,   0x22, 0x56, 0,   0,   0x22, 0x56, 0,    0,   1,
                                            0,   8,   0,    'd',  'a', 't', 'a',  0x22, 0x56, 0,   0};
        appMemcpy(Sound->Data.GetData(), Header, sizeof(Header));
        for (INT i = 0; i < NumActors; i++)
        {
            AActor* Actor = new (Package) ALight;
            Actor->XLevel = Level;
            Actor->Location = FVector(i < NumHeard ? 100 : 5000, 0, i);
            Actor->SoundRadius = 20;
            Actor->SoundVolume = 255;
            Actor->SoundPitch = 64;
            Actor->SoundOcclusion = OCCLUDE_None;
            Actor->AmbientSound = Sound;
            Level->Actors.AddItem(Actor);
        }
    }
    ULevel* Level;
};

static UAudioSubsystem* StartAudio()
{
    static FFileManagerWindows Files;
    GFileManager = &Files;
    if (!GSys)
        GSys = ConstructObject<USystem>(USystem::StaticClass());
    setenv("ALSOFT_DRIVERS", "null", 1);
    UClass* Class = UObject::StaticLoadClass(UAudioSubsystem::StaticClass(), nullptr,
                                             TEXT("ALAudio.ALAudioSubsystem"), nullptr, LOAD_AllowCodeOnly);
    auto* Audio = static_cast<UAudioSubsystem*>(UObject::StaticConstructObject(Class));
    return Audio->Init() ? Audio : nullptr;
}

static void UpdateAudio(benchmark::State& State)
{
    const FLoudLevel Loud(INT(State.range(0)));
    UAudioSubsystem* Audio = StartAudio();
    if (!Audio)
        return State.SkipWithError("OpenAL has no device");
    // The viewport is only a block of memory without a constructor call: the audio device reads nothing but
    // its Actor.
    alignas(UViewport) static BYTE Memory[sizeof(UViewport)];
    UViewport* Viewport = reinterpret_cast<UViewport*>(Memory);
    Viewport->Actor = new (UObject::GetTransientPackage()) APlayerPawn;
    Viewport->Actor->XLevel = Loud.Level;
    FSceneNode Frame;
    Frame.Viewport = Viewport;
    Frame.Coords = GMath.UnitCoords;
    Audio->SetViewport(Viewport);
    for (INT i = 0; i < NumHeard; i++)
        Audio->Update(&Frame);
    for (auto _ : State)
        Audio->Update(&Frame);
    delete Audio;
}
BENCHMARK(UpdateAudio)->Arg(1000)->Arg(100)->Unit(benchmark::kMicrosecond);

static void ReadPlaces(benchmark::State& State)
{
    const FLoudLevel Loud(1000);
    for (auto _ : State)
    {
        INT Count = 0;
        for (const AActor* Actor : Loud.Level->Actors)
            Count += Actor->AmbientSound && Actor->Location.SizeSquared() < 500 * 500;
        benchmark::DoNotOptimize(Count);
    }
}
BENCHMARK(ReadPlaces)->Unit(benchmark::kMicrosecond);
