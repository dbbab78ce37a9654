// Textures that script draws.

#include "Actor/KvActor.h"
#include "Script/KvNativeFunction.h"
#include "Texture/KvFont.h"

#include <optional>

// ---- Loading, updating and destruction ---------------------------------------------------------------------

void UScriptedTexture::PostLoad()
{
    guard(UScriptedTexture::PostLoad);
    UTexture::PostLoad();
    // Everything that draws the picture relies on a byte for each texel. Packages can contain another format, or less
    // data.
    Format = TEXFMT_Palette8;
    for (FMipmap& Mip : Mips)
        Mip.Load(Format);
    // PostLoad also runs after edits, so an older image may exist. The returns below then leave
    // BaseImage null, which tells Tick that there is nothing to copy.
    FreeBaseImage();
    // The palette is taken over only when the base texture changes, so that a repeated PostLoad
    // doesn't replace a palette set in the meantime.
    const UBOOL IsNewBase = std::exchange(LastBaseTexture, BaseTexture) != BaseTexture;
    if (!BaseTexture)
        return;
    BaseTexture->ConditionalPostLoad(); // finishes loading the texture, which can create its palette
    // Differences of the sizes as powers of two, used as shifts to enlarge the base. For a base of
    // 64 in a texture of 256, DU is 2, and columns 4 to 7 all read column 1.
    const INT DU = UBits - BaseTexture->UBits, DV = VBits - BaseTexture->VBits;
    if (BaseTexture->Format != TEXFMT_Palette8 || DU < 0 || DV < 0)
    {
        GLog->Logf(NAME_Warning,
                   TEXT("%s needs a base texture with a palette, and not larger than itself: %s"),
                   GetFullName(), BaseTexture->GetFullName());
        return;
    }
    FTextureInfo Info;
    BaseTexture->Lock(Info, CurrentTime, 0, nullptr);
    BaseTexture->Unlock(Info);
    if (IsNewBase)
        Palette = BaseTexture->Palette;

    BaseImage = static_cast<BYTE*>(appMalloc(USize * VSize, TEXT("BaseImage")));
    BYTE* Out = BaseImage;
    for (INT V = 0; V < VSize; V++)
        for (INT U = 0; U < USize; U++)
            *Out++ = Info.Mips[0]->DataPtr[(V >> DV) * Info.USize + (U >> DU)];
    unguard;
}

// Reports the textures in PaletteMaps to the garbage collector. If one were deleted, another texture could
// get its address, and with it the wrong colours.
void UScriptedTexture::Serialize(FArchive& Ar)
{
    guard(UScriptedTexture::Serialize);
    UTexture::Serialize(Ar);
    // The map is only a cache and isn't stored in packages, so loading and saving skip it.
    if (!Ar.IsLoading() && !Ar.IsSaving())
        for (auto& Pair : PaletteMaps)
            Ar << Pair.Key;
    unguard;
}

void UScriptedTexture::PostEditChange()
{
    guard(UScriptedTexture::PostEditChange);
    PostLoad();
    unguard;
}

void UScriptedTexture::FreeBaseImage()
{
    if (BaseImage)
        appFree(BaseImage);
    // Lets this be called repeatedly, as by PostLoad and then Destroy, without freeing the memory
    // twice.
    BaseImage = nullptr;
}

void UScriptedTexture::Destroy()
{
    guard(UScriptedTexture::Destroy);
    PaletteMaps.Empty();
    FreeBaseImage();
    UTexture::Destroy();
    unguard;
}

// The time of the picture that script draws. CurrentTime has the same time as a float, which is too coarse for
// animations if the computer has been running for days.
static FTime PictureTime;

void UScriptedTexture::Tick(FLOAT DeltaSeconds)
{
    guard(UScriptedTexture::Tick);
    // Has to be set before the event below, because the native functions that script calls from it
    // choose and lock textures by this time.
    PictureTime = appSeconds();
    CurrentTime = PictureTime.GetFloat();
    UTexture::Tick(DeltaSeconds);
    BYTE* DestBitmap = Mips.Num() ? Mips(0).DataArray.GetData() : nullptr;
    checkthat(DestBitmap);
    // Starts each picture from the base image. Without one, the previous picture stays and script
    // draws on top of it.
    if (BaseImage)
        appMemcpy(DestBitmap, BaseImage, USize * VSize);
    if (RenderActor)
        RenderActor->eventRenderTexture(this);
    unguard;
}

// ---- Tile drawing ------------------------------------------------------------------------------------------

static constexpr INT FractionBits = 19;

// Converts a texture coordinate to fixed point. An overflow does no harm, because texture coordinates wrap
// around.
static INT ToFixed(DOUBLE Coordinate)
{
    // With 19 fraction bits, 13 bits remain for whole texels. The coordinate 8200 wraps to 8,
    // which is the same texel in any texture whose size is a power of two up to 8192.
    return INT(std::llrint(Coordinate * (1 << FractionBits)));
}

// Maps the palette entries of Tex to the nearest ones of this texture. The result is kept, because
// it takes 256 searches through 256 colours. Both textures must have a palette.
const FPaletteMap& UScriptedTexture::GetPaletteMap(UTexture* Tex)
{
    if (const FPaletteMap* Known = PaletteMaps.Find(Tex))
        return *Known;
    FPaletteMap Map;
    for (INT i = 0; i < UPalette::ColorCount; i++)
        Map.Index[i] = Palette->BestMatch(Tex->Palette->Colors(i), 0);
    return PaletteMaps.Set(Tex, Map);
}

// Draws a part of Tex, scaled to XL x YL, into the top level. Info must come from a lock on Tex
// that is still held, and the caller must have checked for a palette with HasPalette unless
// bUseColor is set.
void UScriptedTexture::DrawTile(FLOAT X, FLOAT Y, FLOAT XL, FLOAT YL, FLOAT U, FLOAT V, FLOAT UL, FLOAT VL,
                                UTexture* Tex, FTextureInfo& Info, UBOOL bMasked, UBOOL bUseColor,
                                BYTE ColorIndex)
{
    guard(UScriptedTexture::DrawTile);
    if (X + XL < 0 || Y + YL < 0 || X > USize || Y > VSize)
        return;
    FPaletteMap Map;
    // With every index mapped to the same colour, the source only determines the shape.
    if (bUseColor)
        appMemset(Map.Index, ColorIndex, sizeof(Map.Index));
    else
        Map = GetPaletteMap(Tex);

    const INT X1 = Clamp(appRound(X), 0, USize - 1), X2 = Min(appRound(X + XL), USize - 1);
    const INT Y1 = Clamp(appRound(Y), 0, VSize - 1), Y2 = Min(appRound(Y + YL), VSize - 1);
    const DOUBLE UStep = DOUBLE(UL) / XL, VStep = DOUBLE(VL) / YL;
    const INT FixedDU = ToFixed(UStep), FixedDV = ToFixed(VStep);
    // If the tile starts left of the texture, the hidden part is skipped in the source as well.
    // For X = -10 and a step of 0.5, drawing begins 5 texels after U.
    const INT FirstU = ToFixed((X1 - X) * UStep + U);
    INT FixedV = ToFixed((Y1 - Y) * VStep + V);

    const FMipmapBase& Source = *Info.Mips[0];
    BYTE* Dest = Mips(0).DataArray.GetData();
    for (INT Row = Y1; Row < Y2; Row++, FixedV += FixedDV)
    {
        // The mask makes the source repeat, which needs sizes that are powers of two: row 70 of a
        // texture 64 high is row 6.
        const BYTE* SourceRow = Source.DataPtr + (FixedV >> FractionBits & (Source.VSize - 1)) * Source.USize;
        INT FixedU = FirstU;
        for (INT Column = X1; Column < X2; Column++, FixedU += FixedDU)
            if (const BYTE Texel = SourceRow[FixedU >> FractionBits & (Source.USize - 1)]; Texel || !bMasked)
                Dest[Row * USize + Column] = Map.Index[Texel];
    }
    unguard;
}

// ---- Native functions --------------------------------------------------------------------------------------

// Locks a texture for a scope
struct FTextureLock
{
    // Info is valid only as long as this object. It must not be copied, because each copy would
    // unlock the texture again.
    FTextureLock(UTexture* InTexture, FTime Time) : Texture(InTexture)
    {
        Texture->Lock(Info, Time, 0, nullptr);
    }
    ~FTextureLock() { Texture->Unlock(Info); }

    UTexture* Texture;
    FTextureInfo Info;
};

// Must precede the drawing and copying of a texture, which read one byte per texel and, for the
// mapping, the palette.
static UBOOL HasPalette(FFrame& Stack, const TCHAR* Native, const UTexture* Texture)
{
    if (Texture->Format == TEXFMT_Palette8 && Texture->Palette)
        return 1;
    Stack.Logf(TEXT("%s: %s has no palette"), Native, Texture->GetFullName());
    return 0;
}

void UScriptedTexture::DrawString(FFrame& Stack, FLOAT X, FLOAT Y, const FString& Text, const UFont* Font,
                                  UBOOL bUseColor, BYTE ColorIndex)
{
    const FTime Now = appSeconds();
    const INT Top = appRound(Y);
    // The pen starts at a rounded position and moves by whole glyph widths, so glyphs stay sharp.
    // INDEX_NONE matches no page, so the first glyph always takes a lock.
    INT Pen = appRound(X), LockedPage = INDEX_NONE;
    std::optional<FTextureLock> PageLock;
    for (const TCHAR* Cursor = *Text; *Cursor; Cursor++)
    {
        INT Page;
        const FFontCharacter* Character = Font->GetCharacter(*Cursor, Page);
        UTexture* Texture = Character ? Font->Pages(Page).Texture : nullptr;
        // Characters without a glyph or page texture are skipped and take up no space.
        if (!Texture)
            continue;
        if (Page != LockedPage)
        {
            if (!HasPalette(Stack, TEXT("DrawText"), Texture))
                return;
            // Releases the previous page's lock before taking the new one. Successive characters
            // on the same page share a lock.
            PageLock.emplace(Texture, Now);
            LockedPage = Page;
        }
        const auto [U, V, UL, VL] = *Character;
        // The size on the target equals the size in the source, so glyphs aren't scaled. Texel 0
        // is left out as background.
        DrawTile(Pen, Top, UL, VL, U, V, UL, VL, Texture, PageLock->Info, 1, bUseColor, ColorIndex);
        Pen += UL;
    }
}

KV_FUNCTION(void, UScriptedTexture, DrawText,
            (FFrame & Stack, FLOAT X, FLOAT Y, const FString& Text, UFont* Font))
{
    if (Font)
        DrawString(Stack, X, Y, Text, Font, 0, 0);
    else
        Stack.Log(TEXT("DrawText: No font"));
}

KV_FUNCTION(void, UScriptedTexture, DrawColoredText,
            (FFrame & Stack, FLOAT X, FLOAT Y, const FString& Text, UFont* Font, FColor FontColor))
{
    // The colour is matched once for the whole string, as this searches the entire palette.
    if (Font)
        DrawString(Stack, X, Y, Text, Font, 1, Palette->BestMatch(FontColor, 0));
    else
        Stack.Log(TEXT("DrawText: No font"));
}

KV_FUNCTION(void, UScriptedTexture, TextSize,
            (FFrame & Stack, const FString& Text, FLOAT& XL, FLOAT& YL, UFont* Font))
{
    if (!Font)
    {
        Stack.Log(TEXT("TextSize: No font"));
        return;
    }
    // Measures a single line: widths add up and the tallest glyph gives the height. An empty text
    // gives 0 for both, while a missing font leaves them unchanged.
    XL = YL = 0;
    INT Page;
    for (const TCHAR* Cursor = *Text; *Cursor; Cursor++)
        if (const FFontCharacter* Character = Font->GetCharacter(*Cursor, Page))
        {
            XL += Character->USize;
            YL = Max(YL, FLOAT(Character->VSize));
        }
}

KV_FUNCTION(void, UScriptedTexture, DrawTile,
            (FFrame & Stack, FLOAT X, FLOAT Y, FLOAT XL, FLOAT YL, FLOAT U, FLOAT V, FLOAT UL, FLOAT VL,
             UTexture* Tex, UBOOL bMasked))
{
    if (!Tex)
    {
        Stack.Log(TEXT("DrawTile: Missing Texture"));
        return;
    }
    // An animated texture can return another frame here, so the palette check and the lock apply
    // to the frame that is drawn.
    Tex = Tex->Get(PictureTime);
    if (!HasPalette(Stack, TEXT("DrawTile"), Tex))
        return;
    FTextureLock Lock(Tex, PictureTime);
    DrawTile(X, Y, XL, YL, U, V, UL, VL, Tex, Lock.Info, bMasked, 0, 0);
}

KV_FUNCTION(void, UScriptedTexture, ReplaceTexture, (FFrame & Stack, UTexture* Tex))
{
    if (!Tex)
        Stack.Log(TEXT("ReplaceTexture: Missing Texture"));
    else if (Tex->USize != USize || Tex->VSize != VSize)
        Stack.Log(TEXT("ReplaceTexture: Dimensions are different"));
    else if (Tex = Tex->Get(PictureTime); HasPalette(Stack, TEXT("ReplaceTexture"), Tex))
    {
        const FTextureLock Lock(Tex, PictureTime);
        // The check above was made before Get chose the frame, so the count is limited by both the
        // target and the frame.
        const INT Count = Min(Mips(0).DataArray.Num(), Lock.Info.USize * Lock.Info.VSize);
        // Copies the indices without mapping them, so the colours are right only if both palettes
        // agree. Unlike appMemcpy, this also permits a texture that replaces itself.
        appMemmove(Mips(0).DataArray.GetData(), Lock.Info.Mips[0]->DataPtr, Count);
    }
}
