// Textures: size, serialisation, and repairs after loading.

#include "Texture/KvTexture.h"

UClient* UBitmap::__Client = nullptr;

// ---- Mip levels --------------------------------------------------------------------------------------------

static INT GetLevelBytes(INT Format, INT USize, INT VSize)
{
    switch (Format)
    {
    case TEXFMT_RGBA7:
    case TEXFMT_BGRA8: return USize * VSize * 4;
    case TEXFMT_DXT1: return (USize + 3) / 4 * ((VSize + 3) / 4) * 8;
    default: return USize * VSize;
    }
}

void FMipmap::Clear()
{
    guard(FMipmap::Clear);
    DataArray.Load();
    appMemzero(DataArray.GetData(), DataArray.Num());
    unguard;
}

// Loads the data of a mip level. Adds zeros if the package contains less data than the mip level needs.
BYTE* FMipmap::Load(INT Format)
{
    DataArray.Load();
    const INT Missing = GetLevelBytes(Format, USize, VSize) - DataArray.Num();
    if (Missing > 0) [[unlikely]]
        DataArray.AddZeroed(Missing);
    return DataArray.GetData();
}

FArchive& operator<<(FArchive& Ar, FMipmap& Mip)
{
    guardtext("FMipmap<<");
    return Ar << Mip.DataArray << Mip.USize << Mip.VSize << Mip.UBits << Mip.VBits;
    unguard;
}

// ---- Initialisation and clearing ---------------------------------------------------------------------------

UBitmap::UBitmap()
{
    LastUpdateTime = appSeconds();
}

void UTexture::Init(INT InUSize, INT InVSize)
{
    guard(UTexture::Init);
    checktext(!(InUSize & (InUSize - 1)), "!(USize & (USize-1))");
    checktext(!(InVSize & (InVSize - 1)), "!(VSize & (VSize-1))");
    USize = UClamp = InUSize;
    VSize = VClamp = InVSize;
    UBits = appCeilLogTwo(USize);
    VBits = appCeilLogTwo(VSize);
    Mips.Empty();
    Mips.AddItem(FMipmap(UBits, VBits, GetLevelBytes(Format, 1 << UBits, 1 << VBits)));
    Mips(0).Clear();
    unguard;
}

void UTexture::Clear(DWORD ClearFlags)
{
    guard(UTexture::Clear);
    if (ClearFlags & TCLEAR_Bitmap)
        for (FMipmap& Mip : Mips)
            Mip.Clear();
    unguard;
}

// ---- Serialisation and repairs after loading ---------------------------------------------------------------

// Reads or writes a texture's mip levels. Doesn't load the data of the finest mip levels if the client's
// settings never show them.
void UTexture::SerializeMips(FArchive& Ar, TArray<FMipmap>& Levels)
{
    guard(UTexture::SerializeMips);
    if (!Ar.IsLoading())
    {
        Ar << Levels;
        return;
    }
    static constexpr INT SmallestLevel = 15; // minimum size of a mip level in the stream, in bytes
    INT Count = 0;
    Ar << AR_INDEX(Count);
    if (!Ar.CheckCount(Count, SmallestLevel))
        Count = 0;
    Levels.Empty(Count);
    const UBOOL OldError = Ar.IsError(), OldLazyLoad = GLazyLoad;
    const INT Finest = Min(GetDetail(), Count - 1);
    for (INT i = 0; i < Count && Ar.IsError() == OldError; i++)
    {
        GLazyLoad = OldLazyLoad || i < Finest;
        Ar << Levels(Levels.AddZeroed());
        GLazyLoad = OldLazyLoad;
    }
    unguard;
}

// Returns whether each mip level has half the size of the previous one, starting with the texture's own size.
UBOOL UTexture::HasValidMips() const
{
    const auto IsValidSize = [](INT Size, INT Bits)
    { return Bits <= MAX_TEXTURE_BITS && (Size == 1 << Bits || Size == 0); };
    if (!IsValidSize(USize, UBits) || !IsValidSize(VSize, VBits))
        return 0;
    for (const TArray<FMipmap>* Levels : {&Mips, &CompressedMips})
        for (INT i = 0; i < Levels->Num(); i++)
        {
            const FMipmap& Mip = (*Levels)(i);
            if (i >= MAX_MIPS || Mip.UBits != Max(UBits - i, 0) || Mip.VBits != Max(VBits - i, 0) ||
                Mip.USize != 1 << Mip.UBits || Mip.VSize != 1 << Mip.VBits)
                return 0;
        }
    return 1;
}

void UTexture::Serialize(FArchive& Ar)
{
    guard(UTexture::Serialize);
    UObject::Serialize(Ar);
    const UBOOL IsBlanked = bGenerated && (Ar.IsLoading() || Ar.IsSaving());
    if (IsBlanked)
        for (FMipmap& Mip : Mips)
            Mip.DataArray = TLazyArray<BYTE>();
    SerializeMips(Ar, Mips);
    if (bHasCompressed)
        SerializeMips(Ar, CompressedMips);

    if (Ar.IsLoading())
    {
        CompressedFormat = CompressedMips.Num() ? TEXFMT_DXT1 : TEXFMT_Palette8;
        if (!HasValidMips())
        {
            GLog->Logf(NAME_Warning, TEXT("%s is damaged and stays blank"), GetFullName());
            CompressedMips.Empty();
            UTexture::Init(1, 1);
        }
    }
    if (IsBlanked)
        for (FMipmap& Mip : Mips)
            Mip.Load(Format);
    unguard;
}

void UTexture::PostLoad()
{
    guard(UTexture::PostLoad);
    UObject::PostLoad();
    if (!Palette)
    {
        Palette = new (GetOuter()) UPalette;
        for (INT i = 0; i < UPalette::ColorCount; i++)
            Palette->Colors.AddItem(FColor(BYTE(i), BYTE(i), BYTE(i), 0));
    }
    UClamp = Clamp(UClamp, 0, USize);
    VClamp = Clamp(VClamp, 0, VSize);
    if (DetailSet > DETAILSET_Skin)
        DetailSet = DETAILSET_None;
    FrameClock = 0;
    LastUpdateTime = appSeconds();
    unguard;
}
