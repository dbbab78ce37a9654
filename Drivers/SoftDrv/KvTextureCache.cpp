/*
 * Converts textures into 32-bit texels for the software renderer and keeps the copies between
 * frames. Get finds an entry by cache ID and transparency, and calls Copy only if the entry is new
 * or out of date. Copy applies the brightness table and, for masked textures, prepares transparent
 * texels for filtering. Replaced copies move to a list that EndFrame empties, so EndFrame must
 * wait until the frame's draw calls no longer need them.
 */
#include "KvTextureCache.h"
#include "View/KvClient.h"
#include <algorithm>
#include <array>
#include <cmath>

// Makes a table that maps colour channels according to the client's brightness setting; 0.5 leaves them
// unchanged.
static std::array<BYTE, 256> MakeBrightnessTable()
{
    const FLOAT Brightness = UBitmap::__Client ? UBitmap::__Client->Brightness : 0.5f;
    // The exponent is 2 at brightness 0, 1 at 0.5 and 0.5 at 1. At full brightness, channel value
    // 64 becomes 128, while 0 and 255 stay the same at every setting.
    const FLOAT Power = std::exp2(1.f - 2.f * Clamp(Brightness, 0.f, 1.f));
    std::array<BYTE, 256> Table;
    for (INT i = 0; i < 256; i++)
        Table[i] = BYTE(appRound(255.f * std::pow(FLOAT(i) / 255.f, Power)));
    return Table;
}

static constexpr DWORD Opaque = 0xFF000000;

// Gives transparent texels the mean colour of their neighbours, because filtering blends colours at the
// edges.
static void ColorTransparentTexels(FTexels& Texels, INT Level)
{
    const INT USize = Max(Texels.GetUSize() >> Level, 1), VSize = Max(Texels.GetVSize() >> Level, 1);
    for (INT V = 0; V < VSize; V++)
        for (INT U = 0; U < USize; U++)
        {
            DWORD& Texel = Texels.GetRow(Level, V)[U];
            if (Texel & Opaque)
                continue;
            DWORD Sums[3] = {}, Num = 0;
            for (INT DV = -1; DV <= 1; DV++)
                for (INT DU = -1; DU <= 1; DU++)
                {
                    // The masks wrap neighbours around to the opposite edge, which works only if
                    // the sizes are powers of two: with USize 64, U - 1 at U = 0 gives 63.
                    const DWORD Near = Texels.GetRow(Level, (V + DV) & (VSize - 1))[(U + DU) & (USize - 1)];
                    if (!(Near & Opaque))
                        continue;
                    Num++;
                    for (INT i = 0; i < 3; i++)
                        Sums[i] += Near >> (8 * i) & 255;
                }
            // The mean has alpha 0, so the texel stays transparent and later texels don't count it
            // as a neighbour.
            if (Num)
                Texel = Sums[0] / Num | Sums[1] / Num << 8 | Sums[2] / Num << 16;
        }
}

// Returns the number of mip levels to use for a masked texture. In coarse levels, the gaps of a fence can be closed, or
// its wires missing. Leaves out these levels, or the fence would become a solid plate in the distance, or vanish.
static INT GetNumMaskedLevels(const FTextureInfo& Info)
{
    static constexpr FLOAT MostClosed = 0.125f; // part of the texture's area
    const auto GetOpaquePart = [&Info](INT Level)
    {
        const FMipmapBase& Mip = *Info.Mips[Level];
        const INT NumTexels = Mip.USize * Mip.VSize;
        return 1.f - FLOAT(std::count(Mip.DataPtr, Mip.DataPtr + NumTexels, 0)) / FLOAT(NumTexels);
    };
    const FLOAT Wanted = GetOpaquePart(0);
    // If half of level 0 is opaque, a level passes with an opaque part from 0.25 to 0.625.
    const auto IsGood = [=](FLOAT Part) { return Part >= Wanted / 2 && Part <= Wanted + MostClosed; };
    INT Num = 1;
    // The result counts levels from 0 without gaps, so the first unsuitable level ends the search.
    // Level 0 is always kept.
    while (Num < Info.NumMips && IsGood(GetOpaquePart(Num)))
        Num++;
    return Num;
}

std::unique_ptr<FTexels> FTextureCache::Copy(const FTextureInfo& Info, UBOOL IsMasked)
{
    // A brightness table that leaves colours unchanged. Used for light maps, which have no Info.Texture and
    // ignore the brightness setting.
    static constexpr std::array<BYTE, 256> IdentityTable = []
    {
        std::array<BYTE, 256> Table{};
        for (INT i = 0; i < 256; i++)
            Table[i] = BYTE(i);
        return Table;
    }();
    // The table is built into the texels, so a new brightness setting shows only in textures that
    // are copied after it.
    const std::array<BYTE, 256> Table = Info.Texture ? MakeBrightnessTable() : IdentityTable;
    const auto ToTexel = [&](BYTE R, BYTE G, BYTE B)
    { return Opaque | Table[R] << 16 | Table[G] << 8 | Table[B]; };

    DWORD Colors[256] = {};
    if (Info.Format == TEXFMT_Palette8)
    {
        for (INT i = 0; i < 256 && Info.Palette; i++)
            Colors[i] = ToTexel(Info.Palette[i].R, Info.Palette[i].G, Info.Palette[i].B);
        // This must follow the loop, which makes every palette colour opaque.
        if (IsMasked)
            Colors[0] = 0;
    }

    auto Texels = std::make_unique<FTexels>();
    Texels->Init(Info.USize, Info.VSize, IsMasked ? GetNumMaskedLevels(Info) : Info.NumMips);
    for (INT Level = 0; Level < Texels->GetNumLevels(); Level++)
    {
        const FMipmapBase& Mip = *Info.Mips[Level];
        for (INT V = 0; V < Mip.VSize; V++)
        {
            DWORD* Row = Texels->GetRow(Level, V);
            if (Info.Format == TEXFMT_Palette8)
            {
                const BYTE* Source = Mip.DataPtr + V * Mip.USize;
                for (INT U = 0; U < Mip.USize; U++)
                    Row[U] = Colors[Source[U]];
                continue;
            }
            const BYTE* Source = Mip.DataPtr + V * Mip.USize * 4;
            // The shift doubles the channels of RGBA7, so that 127 becomes 254.
            const INT Shift = Info.Format == TEXFMT_RGBA7 ? 1 : 0;
            for (INT U = 0; U < Mip.USize; U++, Source += 4)
                Row[U] =
                    ToTexel(BYTE(Source[2] << Shift), BYTE(Source[1] << Shift), BYTE(Source[0] << Shift));
        }
        if (IsMasked)
            ColorTransparentTexels(*Texels, Level);
    }
    Texels->Finish();
    return Texels;
}

const FTexels& FTextureCache::Get(FTextureInfo& Info, UBOOL IsMasked)
{
    const UBOOL HasTransparency = IsMasked && Info.Format == TEXFMT_Palette8;
    // Masked and opaque copies of a texture have separate entries: cache ID 5 uses keys 10 and 11.
    FEntry& Entry = Entries[Info.CacheID * 2 + HasTransparency];
    const void* Data = Info.Mips[0]->DataPtr;
    const UBOOL IsSame = Entry.Texels && Entry.Data == Data && Entry.PaletteCacheID == Info.PaletteCacheID &&
                         Entry.Texels->GetUSize() == Info.USize && Entry.Texels->GetVSize() == Info.VSize;
    if (!IsSame || Info.bContentChanged)
    {
        // The flag is reset below, so the other copy would miss the change. Its null address makes
        // the next Get for it copy the texture again.
        if (Info.bContentChanged)
            if (const auto Other = Entries.find(Info.CacheID * 2 + !HasTransparency); Other != Entries.end())
                Other->second.Data = nullptr;
        if (Entry.Texels)
            ReplacedTexels.push_back(std::move(Entry.Texels));
        Info.bContentChanged = 0;
        Entry.Texels = Copy(Info, HasTransparency);
        Entry.Data = Data;
        Entry.PaletteCacheID = Info.PaletteCacheID;
    }
    Entry.LastFrame = Frame;
    return *Entry.Texels;
}

void FTextureCache::Flush()
{
    for (auto& [Key, Entry] : Entries)
        ReplacedTexels.push_back(std::move(Entry.Texels));
    Entries.clear();
}

void FTextureCache::EndFrame()
{
    static constexpr INT MaxBytes = 32 << 20;
    static constexpr DWORD MaxUnusedFrames = 60;
    ReplacedTexels.clear();
    Frame++;
    // Memory is checked once in 60 frames. If the copies take more than 32 MiB then, those unused
    // for more than 60 frames go: at frame 120, one last used at 59 is freed, and one last used at
    // 60 stays.
    if (Frame % MaxUnusedFrames)
        return;
    INT Bytes = 0;
    for (const auto& [Key, Entry] : Entries)
        Bytes += Entry.Texels ? Entry.Texels->GetBytes() : 0;
    if (Bytes > MaxBytes)
        std::erase_if(Entries,
                      [this](const auto& Item) { return Frame - Item.second.LastFrame > MaxUnusedFrames; });
}
