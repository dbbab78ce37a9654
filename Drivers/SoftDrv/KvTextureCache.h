#pragma once
// Cache of textures for the software renderer, shared by all its render devices.

#include "KvTexels.h"
#include "View/KvRender.h"
#include <memory>
#include <unordered_map>

// Holds copies of textures in the software renderer's format. A texture is copied when a draw call is
// recorded, because script can change or free the texture before the frame is rendered. All viewports share
// one cache. When a texture has changed, its flag bContentChanged is set only for the first viewport that
// draws it again. If each viewport had a cache of its own, the other viewports would keep drawing the old
// copy.
class FTextureCache
{
public:
    // Returns a texture's texels, which stay valid until EndFrame, even after a flush. Resets the texture's
    // bContentChanged. In masked textures, the palette's first colour is transparent.
    const FTexels& Get(FTextureInfo& Info, UBOOL IsMasked);
    void EndFrame(); // frees replaced texels and, if memory is short, those not used recently
    void Flush();

private:
    struct FEntry
    {
        std::unique_ptr<FTexels> Texels;
        // Address of the data from which Texels was copied. If the data is at another address now, the old
        // texture was destroyed, and a new texture has the same index.
        const void* Data = nullptr;
        QWORD PaletteCacheID = 0;
        DWORD LastFrame = 0;
    };
    static std::unique_ptr<FTexels> Copy(const FTextureInfo& Info, UBOOL IsMasked);

    std::unordered_map<QWORD, FEntry> Entries;
    // Texels that were replaced or flushed during this frame. They are kept until the frame ends, because
    // draw calls that were recorded earlier may still use them.
    std::vector<std::unique_ptr<FTexels>> ReplacedTexels;
    DWORD Frame = 1;
};
