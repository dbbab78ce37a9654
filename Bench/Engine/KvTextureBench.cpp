// Measures locking textures, which the renderer does for every surface, compared with filling a plain struct.

#include <vector>
#include <benchmark/benchmark.h>
#include "Texture/KvTexture.h"

// Compares UTexture::Lock, which fills an FTextureInfo, with a loop that fills a similar struct
// from plain vectors. Both benchmarks prepare the same number of textures before the timed loop
// and reuse one info struct, so the time covers filling it and walking the textures.
static constexpr INT NumTextures = 1000;

static void LockTextures(benchmark::State& State)
{
    std::vector<UTexture*> Textures;
    for (INT i = 0; i < NumTextures; i++)
    {
        UTexture* Texture = new (UObject::GetTransientPackage()) UTexture;
        Texture->Init(128, 128);
        Texture->PostLoad();
        Texture->CreateMips(1, 0);
        Textures.push_back(Texture);
    }
    FTextureInfo Info;
    for (auto _ : State)
        for (UTexture* Texture : Textures)
        {
            Texture->Lock(Info, FTime(), 0, nullptr);
            benchmark::DoNotOptimize(Info);
        }
    // Counts single textures, so the reported rate is per texture and not per pass over all 1000.
    State.SetItemsProcessed(State.iterations() * NumTextures);
}
BENCHMARK(LockTextures);

struct FPlainTexture
{
    INT Size;
    std::vector<std::vector<BYTE>> Levels;
};
struct FPlainInfo
{
    INT Size, NumLevels;
    // Has room for 12 levels. PlainTextures fills 8, as many as a texture of 128 x 128 has down to
    // 1 x 1.
    const BYTE* Levels[12];
};

static void PlainTextures(benchmark::State& State)
{
    std::vector<FPlainTexture> Textures(NumTextures);
    // The inner loop sets the size once and then adds levels until there are 8. Their 100 bytes
    // are never read: only the pointers to them are copied.
    for (FPlainTexture& Texture : Textures)
        for (Texture.Size = 128; Texture.Levels.size() < 8;)
            Texture.Levels.emplace_back(100);
    FPlainInfo Info;
    for (auto _ : State)
        for (const FPlainTexture& Texture : Textures)
        {
            Info.Size = Texture.Size;
            Info.NumLevels = INT(Texture.Levels.size());
            for (INT i = 0; i < Info.NumLevels; i++)
                Info.Levels[i] = Texture.Levels[i].data();
            benchmark::DoNotOptimize(Info);
        }
    State.SetItemsProcessed(State.iterations() * NumTextures);
}
BENCHMARK(PlainTextures);
