#include <benchmark/benchmark.h>
#include <cstdlib>
#include "Core.h"

// Allocates and frees blocks at random, as strings and arrays do. About a thousand blocks are in use at any
// time.
template<class TAllocate, class TFree>
static void ReplaceBlocks(benchmark::State& State, TAllocate Allocate, TFree Free)
{
    void* Blocks[1024] = {};
    DWORD Random = 1;
    for (auto _ : State)
    {
        Random = Random * 1664525 + 1013904223;
        void*& Block = Blocks[Random >> 22];
        Free(Block);
        Block = Allocate(1 + (Random >> 8 & 0xFF));
    }
    for (void* Block : Blocks)
        Free(Block);
}

static void AllocateAndFree(benchmark::State& State)
{
    ReplaceBlocks(
        State, [](DWORD Size) { return GMalloc->Malloc(Size, TEXT("")); },
        [](void* Block) { GMalloc->Free(Block); });
}
BENCHMARK(AllocateAndFree);

static void AllocateAndFree_Std(benchmark::State& State)
{
    ReplaceBlocks(State, std::malloc, std::free);
}
BENCHMARK(AllocateAndFree_Std);

// Measures reallocating a block of memory that grows step by step, as an array does.
template<class TResize>
static void Grow(benchmark::State& State, TResize Resize)
{
    for (auto _ : State)
    {
        void* Block = nullptr;
        for (DWORD Size = 64; Size < 1 << 20; Size += Size * 3 / 8 + 32)
            Block = Resize(Block, Size);
        Resize(Block, 0);
    }
}

static void GrowBlock(benchmark::State& State)
{
    Grow(State, [](void* Block, DWORD Size) { return GMalloc->Realloc(Block, Size, TEXT("")); });
}
BENCHMARK(GrowBlock);

static void GrowBlock_Std(benchmark::State& State)
{
    Grow(State, std::realloc);
}
BENCHMARK(GrowBlock_Std);
