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

    // The nearest colour from entry First on; 1 keeps a masked texture's transparent entry out.
    BYTE BestMatch(FColor Color, INT First);

    // Gives the palette to use: an equal one of the same outer, if there is any. This one is deleted then.
    UPalette* ReplaceWithExisting();

    // Brings a palette of eight ramps, one after another, into the order in which their shades stand side by side.
    void FixPalette();

private:
    void Complete();
};
