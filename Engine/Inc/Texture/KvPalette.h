#pragma once
// The colour palettes of textures.

#include "KvEngineTypes.h"

// The palette of a texture: always 256 colours.
class ENGINE_API KV_RECORD UPalette : public UObject
{
    KV_OBJECT_CLASS(UPalette, UObject, CLASS_SafeReplace)
public:
    static constexpr INT ColorCount = 256;

    TArray<FColor> Colors;

    void Serialize(FArchive& Ar) override;

    // Returns the index of the palette's colour that is nearest to Color. Ignores the entries before First:
    // masked textures pass 1, because their entry 0 is transparent.
    BYTE BestMatch(FColor Color, INT First);

    // Looks for a palette with equal colours and the same outer object. If there is one, deletes this palette
    // and returns the other one. Otherwise returns this palette.
    UPalette* ReplaceWithExisting();

    // Reorders a palette that consists of eight colour ramps: groups the colours by shade instead of by ramp.
    void FixPalette();

private:
    void Complete();
};
