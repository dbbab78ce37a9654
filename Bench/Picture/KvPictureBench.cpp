// Measures rendering pictures of 1024 x 768 pixels. For comparison, also measures how long it takes to copy
// the same number of pixels.

#include <benchmark/benchmark.h>
#include <cstring>
#include "Host/FConfigCacheIni.h"
#include "Host/FFileManagerWindows.h"
#include "KvD3DRenderDevice.h"
#include "KvLevelBuilder.h"
#include "KvSoftPicture.h"
#include "KvSoftwareRenderDevice.h"
#include "KvTestViewport.h"
#include "KvWorldRenderer.h"
#include "Script/KvAssembler.h"

static constexpr INT SizeX = 1024, SizeY = 768;

static void CopyPixels(benchmark::State& State)
{
    // These are 786432 pixels of 4 bytes, so each copy moves 3 MB.
    std::vector<DWORD> From(SizeX * SizeY, 1), To(From.size());
    for (auto _ : State)
    {
        std::memcpy(To.data(), From.data(), From.size() * sizeof(DWORD));
        benchmark::ClobberMemory();
    }
}
BENCHMARK(CopyPixels)->Unit(benchmark::kMillisecond);

// ---- Polygon drawing ---------------------------------------------------------------------------------------

static FTexels MakeTexels(INT Size, INT NumLevels)
{
    // Each level has half the size of the one before, but at least one texel: 256 with 9 levels
    // goes down to 1. The multiplication repeats a small value in three bytes, so U = 3, V = 2
    // gives 21 ^ 10 = 31 and the texel 0xFF1F1F1F.
    FTexels Texels;
    Texels.Init(Size, Size, NumLevels);
    for (INT Level = 0; Level < NumLevels; Level++)
        for (INT V = 0; V < Max(Size >> Level, 1); V++)
            for (INT U = 0; U < Max(Size >> Level, 1); U++)
                Texels.GetRow(Level, V)[U] = 0xFF000000 | DWORD(U * 7 ^ V * 5) * 0x010101;
    Texels.Finish();
    return Texels;
}

// Draws 3,000 lit polygons in four layers, the nearest first. Each layer fills the picture. The parameters
// are the number of threads, and a factor for the picture's height.
static void LitPolygons(benchmark::State& State)
{
    const INT Height = SizeY * INT(State.range(1));
    // DrawPolygons gets pointers to these textures, so they must exist until Finish has run.
    const FTexels Texture = MakeTexels(256, 9), Light = MakeTexels(8, 1);
    FWorkers Workers(INT(State.range(0)));
    FSoftPicture Picture(Workers);
    std::vector<DWORD> Pixels(size_t(SizeX) * Height);
    // As ProjZ is half the width, a point with X = Z lands on the right edge and one with X = -Z
    // on the left. X / Z thus runs from -1 to 1 across the picture.
    const FPictureView View{.Right = SizeX,
                            .Bottom = Height,
                            .CenterX = SizeX / 2.f,
                            .CenterY = Height / 2.f,
                            .ProjZ = SizeX / 2.f};
    for (auto _ : State)
    {
        Picture.Begin(SizeX, Height);
        Picture.SetView(View);
        for (INT i = 0; i < 3000; i++)
        {
            // A layer has 25 rows of 30 polygons. Polygon 1000, for example, is in layer 1, column
            // 10 and row 250 / 30 = 8.
            const INT Layer = i / 750, Column = i % 30, Row = i % 750 / 30;
            FPicturePoint Corners[4];
            for (INT j = 0; j < 4; j++)
            {
                // The corners go around the polygon: (0, 0), (1, 0), (1, 1), (0, 1).
                const FLOAT Right = j == 1 || j == 2 ? 1.f : 0.f, Down = j >= 2 ? 1.f : 0.f;
                const FLOAT RayX = (FLOAT(Column) + Right) / 15.f - 1.f;
                // The factor fits the rows to the picture's shape. For 768 lines RayY ends at
                // 0.75, and 0.75 * 512 = 384 is just half the height.
                const FLOAT RayY = ((FLOAT(Row) + Down) / 12.5f - 1.f) * FLOAT(Height) / SizeX;
                // Tilts the layer, so that depth changes across each polygon. All corners of layer
                // 0 satisfy Z + 0.3 * X = 400 and so lie in one plane: Z is about 571 at the left
                // edge and 308 at the right.
                const FLOAT Z = FLOAT(400 + 500 * Layer) / (1.f + 0.3f * RayX);
                // The texture coordinates equal X and Y. Those of the light map run from 0 to 7,
                // from its first texel to its last.
                Corners[j] = {RayX * Z, RayY * Z, Z, RayX * Z, RayY * Z, {Right * 7, Down * 7, 0.f}};
            }
            Picture.DrawPolygons({.Texture = &Texture, .LightMap = &Light}, Corners, 4, 4);
        }
        Picture.Finish(Pixels.data());
    }
}
// Real time is needed because other threads share the work, and the processor time of the calling
// thread would leave theirs out. The last case doubles the pixels but not the polygons, which
// separates the two costs.
BENCHMARK(LitPolygons)
    ->ArgNames({"threads", "pixels"})
    ->Args({1, 1})
    ->Args({3, 1})
    ->Args({3, 2})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

// ---- Level rendering ---------------------------------------------------------------------------------------

// Creates a viewport, and only those parts of the engine that drawing needs.
static UTestViewport* MakeViewport()
{
    // Static, because GFileManager keeps pointing to it after this function returns.
    static FFileManagerWindows Files;
    GFileManager = &Files;
    GSys = ConstructObject<USystem>(USystem::StaticClass());
    MakeEventNames();
    DeclareEnum(AActor::StaticClass(), TEXT("EInputKey"), TEXT("None"));
    GConfig = FConfigCacheIni::Factory();
    GConfig->Init(TEXT("Bench.ini"), TEXT("BenchUser.ini"), 0);
    GConfig->SetString(TEXT("Engine.Engine"), TEXT("Canvas"), TEXT("Engine.Canvas"));
    GConfig->SetString(TEXT("Engine.Engine"), TEXT("Input"), TEXT("Engine.Input"));
    UObject* Outer = UObject::GetTransientPackage();
    // The inner new makes the client, and the outer one makes the viewport with that client as its
    // outer object.
    UTestViewport* Viewport = new (new (Outer) UTestClient) UTestViewport;
    Viewport->Actor = new (Outer) APlayerPawn;
    Viewport->Actor->ViewFov = 90;
    Viewport->Actor->RendMap = VIEW_Lit;
    return Viewport;
}

static void DrawFrame(UViewport* Viewport)
{
    // One renderer serves all frames, so creating it isn't part of the later, timed ones.
    static UWorldRenderer* Renderer = new (UObject::GetTransientPackage()) UWorldRenderer;
    Viewport->RenDev->Lock(FPlane(0.5f), FPlane(0.f), FPlane(0.f), 0, nullptr, nullptr);
    // The camera stands inside the hall, 32 units from the wall at X = -512.
    FSceneNode* Frame =
        Renderer->CreateMasterFrame(Viewport, FVector(-480, -400, 100), FRotator(0, 6000, 0), nullptr);
    Renderer->PreRenderFrame(Frame);
    Renderer->DrawWorld(Frame);
    Renderer->PostRenderFrame(Frame);
    Viewport->RenDev->Unlock(1);
    Renderer->FinishMasterFrame();
}

// Makes a hall with pillars, and a row of rooms around a corner. The rooms are never visible in the picture.
// The benchmark draws the level with 5 and with 50 of them, which shows how much time the renderer spends on
// hidden parts of a level.
static ULevel* MakeLevel(INT NumRooms)
{
    UObject* Outer = UObject::GetTransientPackage();
    ULevel* Level = new (Outer) ULevel;
    Level->Model = new (Outer) UModel(nullptr, 0);
    Level->Actors.AddItem(new (Outer) ALevelInfo);
    TArray<FBuildBrush> Brushes;
    // The order of the brushes matters. Space must be carved out before pillars are added to it,
    // or the later subtraction would remove them again.
    const auto Add = [&](const TArray<FPoly>& Polys, BYTE Operation, DWORD PolyFlags = 0) {
        Brushes.AddItem({Polys, Operation, PolyFlags, nullptr});
    };
    const auto AddPillars = [&](FLOAT X, FLOAT Y)
    {
        for (INT i = 0; i < 16; i++)
        {
            // The pillars form a grid of four by four, at -180, -60, 60 and 180 from the centre.
            // They reach from the floor to the ceiling at 256.
            const FVector Foot(X + FLOAT(i % 4) * 120 - 180, Y + FLOAT(i / 4) * 120 - 180, 0);
            Add(MakeBox(Foot - FVector(8, 8, 0), Foot + FVector(8, 8, 256)), BRUSH_Add);
        }
    };
    Add(MakeBox(FVector(-512, -512, 0), FVector(512, 512, 256)), BRUSH_Subtract);
    AddPillars(0, 0);
    for (INT i = 0; i < NumRooms; i++)
    {
        // Rooms are 500 wide and 600 apart, which leaves walls of 100 between them.
        const FLOAT X = -900, Y = FLOAT(i) * 600;
        Add(MakeBox(FVector(X - 250, Y - 250, 0), FVector(X + 250, Y + 250, 256)), BRUSH_Subtract);
        AddPillars(X, Y);
        // The first door joins room 0 to the hall: -581 ± 69 spans exactly the wall from -650 to
        // -512. Each later door joins a room to the one before it: for room 1, 300 ± 50 spans the
        // wall from 250 to 350.
        const FLOAT DoorX = i ? X : -581, DoorY = i ? Y - 300 : 0;
        const FVector Half = i ? FVector(40, 50, 0) : FVector(69, 40, 0);
        const FVector Door(DoorX, DoorY, 0);
        Add(MakeBox(Door - Half, Door + Half + FVector(0, 0, 128)), BRUSH_Subtract);
        TArray<FVector> Outline;
        // The outline fills the doorway, 80 wide and 128 high. It faces along X for the first door
        // and along Y for the others.
        for (const auto& [Side, Up] : {std::pair(-40.f, 0.f), {40.f, 0.f}, {40.f, 128.f}, {-40.f, 128.f}})
            Outline.AddItem(Door + (i ? FVector(Side, 0, Up) : FVector(0, Side, Up)));
        // The zero vector gives the prism no thickness, so this is a flat sheet that closes the
        // doorway as a portal without being solid or visible.
        Add(MakePrism(Outline, FVector(0.f)), BRUSH_Add, PF_NotSolid | PF_Portal | PF_Invisible);
    }
    BuildModel(Level->Model, Brushes);
    return Level;
}

// Measures how a render device draws the level, including reading back the picture. The first frame, which
// loads the textures, isn't measured.
static void MeasureFrames(benchmark::State& State, URenderDevice* Device, INT Width, INT Height, INT NumRooms)
{
    // Shared by all runs, because the setup in MakeViewport must happen only once. The level and
    // the device are replaced in each run.
    static UTestViewport* Viewport = MakeViewport();
    Viewport->Actor->XLevel = MakeLevel(NumRooms);
    Viewport->RenDev = Device;
    if (Device->Init(Viewport, Width, Height, 4, 0))
    {
        DrawFrame(Viewport);
        for (auto _ : State)
            DrawFrame(Viewport);
        // Only a device whose Init succeeded is shut down. Otherwise the benchmark is reported as
        // skipped, and the others still run.
        Device->Exit();
    }
    else
        State.SkipWithError("this machine has no graphics card with a 32-bit driver");
    // The viewport lives on after this run, so it must not keep a pointer to the device.
    Viewport->RenDev = nullptr;
}

static void FrameOfLevel(benchmark::State& State)
{
    MeasureFrames(State, new (UObject::GetTransientPackage()) USoftwareRenderDevice, SizeX, SizeY,
                  INT(State.range(0)));
}
BENCHMARK(FrameOfLevel)
    ->ArgName("hidden rooms")
    ->Arg(5)
    ->Arg(50)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

// Both devices draw the same level with 5 hidden rooms at 1280 x 1024, about 1.3 million pixels,
// so their times can be compared directly.
template<class TDevice>
static void LargeFrame(benchmark::State& State)
{
    MeasureFrames(State, new (UObject::GetTransientPackage()) TDevice, 1280, 1024, 5);
}
BENCHMARK(LargeFrame<USoftwareRenderDevice>)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(LargeFrame<UD3DRenderDevice>)->Unit(benchmark::kMillisecond)->UseRealTime();
