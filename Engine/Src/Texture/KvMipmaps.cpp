// Computes a texture's mip levels and mean colour.

#include "Texture/KvTexture.h"
#include "World/KvPoly.h"

// Rebuilds a texture's smaller levels from level 0, and derives summary colours from its palette
// indices. CreateMips controls the work: it loads level 0, has the mean colour computed and drops
// the old smaller levels. It then either converts a BGRA8 texture by way of DXT1, or adds cleared
// levels that FilterMips can fill. CreateColorRange is separate and covers the levels that exist
// when it is called.
void UTexture::SetAverageColor()
{
    FVector Sum(0, 0, 0);
    if (Format == TEXFMT_Palette8)
    {
        const TArray<BYTE>& Texels = Mips(0).DataArray;
        INT Counts[UPalette::ColorCount] = {};
        for (const BYTE Texel : Texels)
            Counts[Texel]++;
        for (INT i = 0; i < UPalette::ColorCount; i++)
            Sum += Palette->Colors(i).Plane() * (FLOAT(Counts[i]) / Texels.Num());
    }
    AverageColor = FColor(FPlane(Sum.X, Sum.Y, Sum.Z, 0));
}

// Computes each mip level from the true colours of the previous one, before they were reduced to the palette,
// so that errors don't accumulate.
void UTexture::FilterMips()
{
    const INT FirstEntry = (PolyFlags & PF_Masked) != 0; // palette entry 0 of a masked texture is transparent
    TArray<FColor> SourceColors, Colors;
    for (INT Level = 1; Level < Mips.Num(); Level++)
    {
        const FMipmap& Source = Mips(Level - 1);
        FMipmap& Mip = Mips(Level);
        // A side that is already 1 texel long can't be halved. Its step is 0 then, so the same
        // texels are read twice and Count still reaches 4.
        const INT DU = Source.USize >= 2, DV = Source.VSize >= 2;
        Colors.Empty(Mip.USize * Mip.VSize);
        for (INT V = 0; V < Mip.VSize; V++)
            for (INT U = 0; U < Mip.USize; U++)
            {
                const INT First = 2 * V * DV * Source.USize + 2 * U * DU;
                FVector Sum(0, 0, 0);
                INT Count = 0;
                for (const INT Position :
                     {First, First + DU, First + DV * Source.USize, First + DV * Source.USize + DU})
                    if (const BYTE Texel = Source.DataArray(Position); Texel >= FirstEntry)
                    {
                        // SourceColors is empty at level 1, where the palette still gives the
                        // exact colours.
                        Sum += (Level == 1 ? Palette->Colors(Texel) : SourceColors(Position)).Plane();
                        Count++;
                    }
                // At least two of the four texels must be opaque for an opaque result. Without
                // masking, Count is always 4, so the division below never sees 0.
                const UBOOL IsTransparent = FirstEntry && Count < 2;
                const FVector Mean = IsTransparent ? FVector(0, 0, 0) : Sum / FLOAT(Count);
                const FColor Color(FPlane(Mean.X, Mean.Y, Mean.Z, 0));
                // Transparent texels are added to Colors too, as black, so that positions in
                // Colors and DataArray stay the same. Opaque texels never get entry 0 of a masked
                // texture, because the search starts at FirstEntry.
                Mip.DataArray(Colors.AddItem(Color)) =
                    IsTransparent ? 0 : Palette->BestMatch(Color, FirstEntry);
            }
        std::swap(SourceColors, Colors);
    }
}

void UTexture::CreateMips(UBOOL FullMips, UBOOL Downsample)
{
    guard(UTexture::CreateMips);
    checktext(Palette != nullptr, "Palette!=NULL");
    Mips(0).Load(Format);
    SetAverageColor();
    Mips.Remove(1, Mips.Num() - 1);
    if (Format == TEXFMT_BGRA8)
    {
        Compress(TEXFMT_DXT1, FullMips);
        bHasCompressed = 1;
        Decompress(TEXFMT_Palette8);
        return;
    }
    if (!FullMips)
        return;
    // The longer side decides the number of levels: 256 x 64 gets levels 0 to 8, and the shorter
    // side stays at 1 from level 6 on.
    while (UBits >= Mips.Num() || VBits >= Mips.Num())
    {
        const INT Level = Mips.Num();
        Mips.AddItem(FMipmap(BYTE(Max(UBits - Level, 0)), BYTE(Max(VBits - Level, 0))));
        Mips(Level).Clear();
    }
    if (Downsample)
        FilterMips();
    unguard;
}

void UTexture::CreateColorRange()
{
    guard(UTexture::CreateColorRange);
    if (!Palette)
    {
        MaxColor = FColor(255, 255, 255, 255);
        return;
    }
    UBOOL IsUsed[UPalette::ColorCount] = {};
    for (FMipmap& Mip : Mips)
    {
        Mip.DataArray.Load();
        for (const BYTE Texel : Mip.DataArray)
            IsUsed[Texel] = 1;
    }
    MaxColor = FColor(0, 0, 0, 0);
    // Each channel's maximum is taken separately, so MaxColor needn't be a colour of the palette.
    // Pure red and pure green together give yellow.
    for (INT i = 0; i < UPalette::ColorCount; i++)
        if (const FColor Color = Palette->Colors(i); IsUsed[i])
            MaxColor = FColor(Max(MaxColor.R, Color.R), Max(MaxColor.G, Color.G), Max(MaxColor.B, Color.B),
                              Max(MaxColor.A, Color.A));
    unguard;
}
