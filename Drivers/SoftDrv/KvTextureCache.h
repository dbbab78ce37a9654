#pragma once
// The textures of all devices, in the form that the filler reads.

#include "Game/KvRender.h"
#include "KvTexels.h"
#include <memory>
#include <unordered_map>

// Texels are copied when a draw is recorded, as script may change or free its texture before the frame is filled. One cache
// serves all viewports: only the first one that locks a texture is told that its content changed.
class FTextureCache
{
public:
    // Takes note of a change, once. The texels stay in place until EndFrame, even if all are flushed. Masked ones have clear
    // texels where the palette's first colour is.
    const FTexels& Get(FTextureInfo& Info, UBOOL bMasked);
    void EndFrame(); // forgets what changed, and what wasn't used for long if memory is short
    void Flush();

private:
    struct FEntry
    {
        std::unique_ptr<FTexels> Texels;
        // What another object would hardly share, if it got the same index
        const void* Data = nullptr;
        QWORD PaletteCacheID = 0;
        DWORD LastFrame = 0;
    };
    static std::unique_ptr<FTexels> Copy(const FTextureInfo& Info, UBOOL bMasked);

    std::unordered_map<QWORD, FEntry> Entries;
    std::vector<std::unique_ptr<FTexels>> Changed; // or flushed: draws of this frame may still refer to them
    DWORD Frame = 1;
};
