// Measures the editor's views: drawing a level with a thousand brushes, selecting surfaces, and showing the
// texture browser with few and with many textures.

#include <benchmark/benchmark.h>
#include "KvBenchHall.h"
#include "KvSoftwareRenderDevice.h"
#include "KvTestViewport.h"
#include "KvWorldRenderer.h"

static UViewport* AddView(INT SizeX, INT SizeY)
{
    UObject* Outer = UObject::GetTransientPackage();
    if (!GEditor->Client)
    {
        GEditor->Client = new (Outer) UTestClient;
        GEditor->Client->Engine = GEditor;
        GEditor->Render = new (Outer) UWorldRenderer;
        GEditor->Render->Init(GEditor);
    }
    UViewport* Viewport = new (GEditor->Client) UTestViewport;
    Viewport->RenDev = new (Outer) USoftwareRenderDevice;
    Viewport->RenDev->Init(Viewport, SizeX, SizeY, 4, 0);
    GEditor->EditLevel->SpawnViewActor(Viewport);
    return Viewport;
}

// Opens an editor view from above that shows the whole hall.
static UViewport* OpenView()
{
    static UViewport* const Viewport = AddView(1024, 768);
    Viewport->Actor->RendMap = VIEW_Top;
    Viewport->Actor->Location = FVector(0, 0, 0);
    Viewport->Actor->ViewZoom = 12000 * 15;
    return Viewport;
}

static void DrawWorldAlone(UViewport* Viewport)
{
    const APlayerPawn* Camera = Viewport->Actor;
    Viewport->Lock(FPlane(0.5f), FPlane(0.f), FPlane(0.f), 1);
    FSceneNode* Frame =
        GEditor->Render->CreateMasterFrame(Viewport, Camera->Location, Camera->Rotation, nullptr);
    GEditor->Render->DrawWorld(Frame);
    Viewport->Unlock(1);
    GEditor->Render->FinishMasterFrame();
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
    const UBOOL IsWorldAlone = State.range(0) != 0;
    for (auto _ : State)
    {
        if (IsWorldAlone)
            DrawWorldAlone(Viewport);
        else
            GEditor->Draw(Viewport, 1, nullptr, nullptr);
    }
}
BENCHMARK(FlatView)->ArgName("WorldAlone")->Arg(1)->Arg(0)->Unit(benchmark::kMillisecond);

// The editor's views of the sample game's level, as on a screen of 1280 x 1024
class FGameViews
{
public:
    struct FKind
    {
        EViewMode Mode;
        DWORD ShowFlags;
        INT SizeX, SizeY;
    };

    FGameViews(std::initializer_list<FKind> Kinds)
    {
        Run(TEXT("MAP LOAD FILE=..\\Maps\\Wyldmoor.kvnr"));
        for (const FKind& Kind : Kinds)
        {
            UViewport* View = Views.emplace_back(AddView(Kind.SizeX, Kind.SizeY));
            View->Actor->RendMap = Kind.Mode;
            View->Actor->ShowFlags = Kind.ShowFlags;
        }
        GEditor->ShowLevel();
    }
    ~FGameViews()
    {
        Run(TEXT("MAP NEW"));
        for (UViewport* View : Views)
        {
            View->RenDev->Exit();
            View->ConditionalDestroy();
        }
    }

    std::vector<UViewport*> Views;
};

static void PlayersView(benchmark::State& State)
{
    const FGameViews Game({{VIEW_Lit, SHOW_PlayersView, 772 + 414, 2 * 434}});
    for (auto _ : State)
        DrawWorldAlone(Game.Views[0]);
}
BENCHMARK(PlayersView)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

// Measures one mouse movement while the user drags a brush and four views are open. The editor then draws all
// four views again. Together, they have as many pixels as the single view in the benchmark PlayersView, so
// the two times can be compared.
static void DragInFourViews(benchmark::State& State)
{
    constexpr DWORD ShowFlags = SHOW_Actors | SHOW_Brush | SHOW_Movers | SHOW_Backdrop;
    const FGameViews Editor({{VIEW_Top, ShowFlags, 772, 434},
                             {VIEW_Front, ShowFlags, 414, 434},
                             {VIEW_Lit, ShowFlags, 772, 434},
                             {VIEW_Side, ShowFlags, 414, 434}});
    const TArray<AActor*>& Actors = GEditor->EditLevel->Actors;
    // The first two actors are the level info and the builder brush.
    AActor* Brush = *std::find_if(Actors.begin() + 2, Actors.end(),
                                  [](const AActor* Actor) { return Actor && Actor->IsStaticBrush(); });
    Brush->bSelected = 1;
    const FVector Point = Brush->Location;
    const auto Move = [&](DWORD Keys, INT X)
    { GEditor->MousePosition(Editor.Views[0], Keys, 200.f + FLOAT(X), 200.f); };
    Move(0, 0);
    GEditor->MouseDelta(Editor.Views[0], CLICK_FirstHit, 0, 0);
    for (INT Step = 0; auto _ : State)
    {
        Move(CLICK_Left, 16 * (1 + ++Step % 20));
        GEditor->Tick(0.01f);
        for (UViewport* View : Editor.Views)
            GEditor->Draw(View, 1, nullptr, nullptr);
    }
    checkthat(Brush->Location != Point);
}
BENCHMARK(DragInFourViews)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();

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

// Draws the texture browser's thumbnails, scrolled to the middle. If "Typed" is 1, also filters the textures
// by name before each frame, as the browser does after each letter typed into its filter.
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
    const auto Scroll = [&](INT Position)
    {
        Run(*FString::Printf(
            TEXT("CAMERA UPDATE NAME=Sheet PACKAGE=%s REN=17 MISC1=64 MISC2=%i NAMEFILTER=\"picture\""),
            Package->GetName(), Position));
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
