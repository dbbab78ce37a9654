// Views of a level with a thousand brushes, beside its world alone, how selections grow in levels of two sizes, and sheets of
// few and many textures.

#include <benchmark/benchmark.h>
#include "KvBenchHall.h"
#include "KvSoftwareRenderDevice.h"
#include "KvTestViewport.h"
#include "KvWorldRenderer.h"

// From the top; all of the hall is in view.
static UViewport* OpenView()
{
    UObject* Outer = UObject::GetTransientPackage();
    if (!GEditor->Client)
    {
        GEditor->Client = new (Outer) UTestClient;
        GEditor->Client->Engine = GEditor;
        GEditor->Render = new (Outer) UWorldRenderer;
        GEditor->Render->Init(GEditor);
        UViewport* Viewport = new (GEditor->Client) UTestViewport;
        Viewport->RenDev = new (Outer) USoftwareRenderDevice;
        Viewport->RenDev->Init(Viewport, 1024, 768, 4, 0);
        GEditor->EditLevel->SpawnViewActor(Viewport);
    }
    UViewport* Viewport = GEditor->Client->Viewports(0);
    Viewport->Actor->RendMap = VIEW_Top;
    Viewport->Actor->Location = FVector(0, 0, 0);
    Viewport->Actor->ViewZoom = 12000 * 15;
    return Viewport;
}

static void FlatView(benchmark::State& State)
{
    constexpr INT NumPillars = 999, NumLights = 500;
    MakeHall(NumPillars);
    for (INT i = 0; i < NumLights; i++)
        GEditor->EditLevel->SpawnActor(ALight::StaticClass(), NAME_None, nullptr, nullptr,
                                       FVector(250 * (i % 32) - 3850, 500 * (i / 32) - 3850, 100),
                                       FRotator(0, 0, 0), nullptr, 1);
    UViewport* Viewport = OpenView();
    const UBOOL bWorldAlone = State.range(0) != 0;
    for (auto _ : State)
    {
        if (!bWorldAlone)
        {
            GEditor->Draw(Viewport, 1, nullptr, nullptr);
            continue;
        }
        Viewport->Lock(FPlane(0.5f), FPlane(0.f), FPlane(0.f), 1);
        FSceneNode* Frame =
            GEditor->Render->CreateMasterFrame(Viewport, FVector(0, 0, 0), FRotator(0, 0, 0), nullptr);
        GEditor->Render->DrawWorld(Frame);
        Viewport->Unlock(1);
        GEditor->Render->FinishMasterFrame();
    }
}
BENCHMARK(FlatView)->ArgName("WorldAlone")->Arg(1)->Arg(0)->Unit(benchmark::kMillisecond);

static void SelectAdjacent(benchmark::State& State)
{
    MakeHall(INT(State.range(0)));
    for (auto _ : State)
    {
        State.PauseTiming();
        Run(TEXT("POLY SELECT NONE"));
        GEditor->EditLevel->Model->Surfs(0).PolyFlags |= PF_Selected;
        State.ResumeTiming();
        Run(TEXT("POLY SELECT ADJACENT ALL"));
    }
    State.counters["Nodes"] = GEditor->EditLevel->Model->Nodes.Num();
}
BENCHMARK(SelectAdjacent)->ArgName("Pillars")->Arg(500)->Arg(1000)->Unit(benchmark::kMillisecond);

// From the middle of the sheet, whose pictures are all as large. A letter that is typed into the filter finds them anew.
static void TextureSheet(benchmark::State& State)
{
    UPackage* Package =
        UObject::CreatePackage(nullptr, *FString::Printf(TEXT("Sheet%i"), INT(State.range(0))));
    GEditor->NotePackageChange(Package);
    for (INT i = 0; i < State.range(0); i++)
    {
        UTexture* Texture = new (Package, *FString::Printf(TEXT("Picture%i"), i), RF_Public) UTexture;
        Texture->Init(64, 64);
        Texture->PostLoad();
    }
    UViewport* Viewport = OpenView();
    Viewport->Rename(TEXT("Sheet"));
    const auto Scroll = [&](INT Place)
    {
        Run(*FString::Printf(
            TEXT("CAMERA UPDATE NAME=Sheet PACKAGE=%s REN=17 MISC1=64 MISC2=%i NAMEFILTER=\"picture\""),
            Package->GetName(), Place));
    };
    Scroll(0);
    Scroll(GLastScroll / 2);
    for (auto _ : State)
    {
        if (State.range(1))
            Scroll(GLastScroll / 2);
        GEditor->Draw(Viewport, 1, nullptr, nullptr);
    }
}
BENCHMARK(TextureSheet)
    ->ArgNames({"Textures", "Typed"})
    ->ArgsProduct({{300, 3000}, {0, 1}})
    ->Unit(benchmark::kMillisecond);
