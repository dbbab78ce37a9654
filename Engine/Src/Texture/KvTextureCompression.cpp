// Compression of true-colour textures: as DXT1 if the render device supports it, else with a palette.

#include "Texture/KvQuantizer.h"
#include "Texture/KvTexture.h"
#include "World/KvPoly.h"

#include <squish.h>

// ---- DXT1 --------------------------------------------------------------------------------------------------

// Compresses a picture to DXT1 blocks. The codec expects red first, and treats texels that aren't opaque as
// transparent. Works in strips, to report the progress for large pictures.
static void EncodeDXT1(const DWORD* Texels, INT USize, INT VSize, BYTE* Blocks)
{
    constexpr INT StripHeight = 16; // number of rows in a strip: a multiple of the block height
    static FLOAT Weights[3] = {0.309f, 0.609f, 0.082f};
    TArray<BYTE> Bytes;
    Bytes.Empty(USize * VSize * 4);
    for (INT i = 0; i < USize * VSize; i++)
        for (const INT Shift : {16, 8, 0, -1})
            Bytes.AddItem(Shift < 0 ? 255 : BYTE(Texels[i] >> Shift));
    for (INT V = 0; V < VSize; V += StripHeight)
    {
        GWarn->StatusUpdatef(V, VSize, TEXT("Compressing"));
        squish::CompressImage(&Bytes(V * USize * 4), USize, Min(StripHeight, VSize - V),
                              Blocks + squish::GetStorageRequirements(USize, V, squish::kDxt1),
                              squish::kDxt1 | squish::kColourClusterFit, Weights);
    }
}

static void DecodeDXT1(DWORD* Texels, INT USize, INT VSize, const void* Blocks)
{
    squish::DecompressImage(reinterpret_cast<BYTE*>(Texels), USize, VSize, Blocks, squish::kDxt1);
    for (INT i = 0; i < USize * VSize; i++)
    {
        const DWORD Texel = Texels[i];
        Texels[i] = (Texel & 0xFF00FF00) | (Texel << 16 & 0xFF0000) | (Texel >> 16 & 0xFF);
    }
}

// ---- Compressing -------------------------------------------------------------------------------------------

// Halves a picture in place. For an odd size, the last row or column is duplicated.
static void HalveImage(DWORD* Texels, INT USize, INT VSize)
{
    DWORD* Out = Texels;
    for (INT V = 0; V < VSize; V += 2)
        for (INT U = 0; U < USize; U += 2)
        {
            const DWORD* Row = Texels + V * USize;
            const DWORD* NextRow = V + 1 < VSize ? Row + USize : Row;
            const INT NextU = Min(U + 1, USize - 1);
            const DWORD Block[4] = {Row[U], Row[NextU], NextRow[U], NextRow[NextU]};
            DWORD Mean = 0;
            for (INT Shift = 0; Shift < 32; Shift += 8)
            {
                DWORD Sum = 2;
                for (const DWORD Texel : Block)
                    Sum += Texel >> Shift & 0xFF;
                Mean |= Sum >> 2 << Shift;
            }
            *Out++ = Mean;
        }
}

UBOOL UTexture::Compress(ETextureFormat ToFormat, UBOOL DoMips)
{
    guard(UTexture::Compress);
    TArray<DWORD> Texels(USize * VSize);
    const BYTE* Source = Mips(0).Load(Format);
    if (Format == TEXFMT_BGRA8)
        appMemcpy(Texels.GetData(), Source, Texels.Num() * sizeof(DWORD));
    else
        for (INT i = 0; i < Texels.Num(); i++)
            Texels(i) = Palette->Colors(Source[i]).TrueColor();

    CompressedMips.Empty();
    for (INT Level = 0, U = USize, V = VSize;; Level++)
    {
        const BYTE LevelUBits = BYTE(Max(UBits - Level, 0)), LevelVBits = BYTE(Max(VBits - Level, 0));
        CompressedMips.AddItem(
            FMipmap(LevelUBits, LevelVBits, squish::GetStorageRequirements(U, V, squish::kDxt1)));
        EncodeDXT1(Texels.GetData(), U, V, CompressedMips(Level).DataArray.GetData());
        if (!DoMips || (U <= 1 && V <= 1))
            break;
        HalveImage(Texels.GetData(), U, V);
        U = (U + 1) / 2;
        V = (V + 1) / 2;
    }
    CompressedFormat = TEXFMT_DXT1;
    return 1;
    unguard;
}

// ---- Decompressing -----------------------------------------------------------------------------------------

// Fills a mip level with every second texel of the previous level.
template<class T>
static void SampleLevel(FMipmap& Mip, const FMipmap& Source)
{
    const T* In = reinterpret_cast<const T*>(Source.DataArray.GetData());
    T* Out = reinterpret_cast<T*>(Mip.DataArray.GetData());
    for (INT V = 0; V < Mip.VSize; V++)
        for (INT U = 0; U < Mip.USize; U++)
            *Out++ = In[2 * V * Source.USize + 2 * U];
}

// Makes a new palette for the compressed texture, as other textures can share the old one.
static UPalette* MakePalette(UObject* Outer, const _WORD* Words, INT Count)
{
    UPalette* Palette = new (Outer) UPalette;
    for (INT i = 0; i < UPalette::ColorCount; i++)
    {
        const INT Word = i < Count ? Words[i] : 0;
        Palette->Colors.AddItem(FColor(Word >> 8 & 0xF8, Word >> 3 & 0xFC, Word << 3 & 0xF8, 255));
    }
    return Palette;
}

UBOOL UTexture::Decompress(ETextureFormat ToFormat)
{
    guard(UTexture::Decompress);
    if (CompressedFormat != TEXFMT_DXT1 || CompressedMips.Num() == 0 ||
        (ToFormat != TEXFMT_Palette8 && ToFormat != TEXFMT_BGRA8))
        return 0;
    const BYTE* Blocks = CompressedMips(0).Load(CompressedFormat);
    const INT TexelBytes = ToFormat == TEXFMT_BGRA8 ? 4 : 1;
    Mips.Empty(CompressedMips.Num());
    for (const FMipmap& Mip : CompressedMips)
        Mips.AddItem(FMipmap(Mip.UBits, Mip.VBits, Mip.USize * Mip.VSize * TexelBytes));

    if (ToFormat == TEXFMT_BGRA8)
    {
        DecodeDXT1(reinterpret_cast<DWORD*>(Mips(0).DataArray.GetData()), USize, VSize, Blocks);
        for (INT i = 1; i < Mips.Num(); i++)
            SampleLevel<DWORD>(Mips(i), Mips(i - 1));
    }
    else
    {
        FMemMark Mark(GMem);
        DWORD* Texels = new (GMem) DWORD[USize * VSize];
        BYTE* Chain = new (GMem) BYTE[USize * VSize * 22 / 16 + 1];
        _WORD Words[UPalette::ColorCount];
        DecodeDXT1(Texels, USize, VSize, Blocks);
        const INT ColorCount = HeckbertQuantize(Texels, Chain, Words, QUANTIZE_RGB32, UPalette::ColorCount,
                                                USize, VSize, 0, 0, Mips.Num() > 1);
        // The quantiser stops at the first mip level with a side of 1, so the remaining mip levels are
        // computed here.
        for (INT i = 0; i < Mips.Num(); i++)
            if (i == 0 || (Mips(i - 1).USize > 1 && Mips(i - 1).VSize > 1))
            {
                appMemcpy(Mips(i).DataArray.GetData(), Chain, Mips(i).DataArray.Num());
                Chain += Mips(i).DataArray.Num();
            }
            else
                SampleLevel<BYTE>(Mips(i), Mips(i - 1));
        Mark.Pop();
        Palette = MakePalette(GetOuter(), Words, ColorCount);
    }
    Format = ToFormat;
    return 1;
    unguard;
}

// ---- Textures with a palette -------------------------------------------------------------------------------

// Sets a texture's texels and palette. The quantiser works with 16-bit colours, so it only decides which
// texels share a palette entry. The entry then gets the mean colour of these texels.
void SetPaletteTexels(UTexture* Texture, const TArray<FColor>& Texels, FName PaletteName)
{
    BYTE* Indices = Texture->Mips(0).DataArray.GetData();
    _WORD Words[UPalette::ColorCount] = {};
    // The colour of transparent texels as a 32-bit number. Red and blue are equal in it, so it doesn't matter
    // which of them comes first.
    constexpr DWORD Magenta = 0xFFFF00FF;
    const UBOOL IsMasked = Texels.IndexOf(FColor(255, 0, 255, 255)) != INDEX_NONE;
    HeckbertQuantize(Texels.GetData(), Indices, Words, QUANTIZE_RGB32, UPalette::ColorCount, Texture->USize,
                     Texture->VSize, IsMasked, Magenta, 0);
    if (IsMasked)
        Texture->PolyFlags |= PF_Masked;

    struct FSum
    {
        INT R = 0, G = 0, B = 0, Count = 0;
    } Sums[UPalette::ColorCount];
    for (INT i = 0; i < Texels.Num(); i++)
    {
        FSum& Sum = Sums[Indices[i]];
        Sum.R += Texels(i).R;
        Sum.G += Texels(i).G;
        Sum.B += Texels(i).B;
        Sum.Count++;
    }
    UPalette* Palette = new (Texture->GetOuter(), PaletteName, RF_Public) UPalette;
    for (const FSum& Sum : Sums)
    {
        const INT Count = Max(Sum.Count, 1);
        Palette->Colors.AddItem(FColor(BYTE(Sum.R / Count), BYTE(Sum.G / Count), BYTE(Sum.B / Count), 255));
    }
    Texture->Palette = Palette;
}
