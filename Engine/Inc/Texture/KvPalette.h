#pragma once
// Palettes.

#include "KvEngineTypes.h"

// The colours of a texture's texels: always 256 of them.
class ENGINE_API KV_RECORD UPalette : public UObject
{
    KV_OBJECT_CLASS(UPalette, UObject, CLASS_SafeReplace)
public:
    static constexpr INT ColorCount = 256;

    TArray<FColor> Colors;

    void Serialize(FArchive& Ar) override;

    // Returns the index of the nearest colour from entry First on. Pass 1 to skip the transparent entry of
    // masked textures.
    BYTE BestMatch(FColor Color, INT First);

    // Returns an equal palette of the same outer and deletes this one, or returns this one if there is none.
    UPalette* ReplaceWithExisting();

    // Reorders a palette of eight consecutive colour ramps, so that the same shade of all ramps stands
    // together.
    void FixPalette();

private:
    void Complete();
};
