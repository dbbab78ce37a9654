#pragma once
// Textures and their mip levels.

#include "KvPalette.h"
#include "Script/KvEvent.h"

// ---- Mip levels and locked textures ------------------------------------------------------------------------

// The part of a texture's mip level that render devices use.
struct FMipmapBase
{
    BYTE* DataPtr = nullptr; // the mip level's texels; only valid while the texture is locked
    INT USize = 0, VSize = 0;
    BYTE UBits = 0, VBits = 0; // base-2 logarithms of USize and VSize

    FMipmapBase() = default;
    FMipmapBase(BYTE InUBits, BYTE InVBits)
        : USize(1 << InUBits)
        , VSize(1 << InVBits)
        , UBits(InUBits)
        , VBits(InVBits)
    {
    }
};

// A texture's mip level that owns its texels. They are loaded at first use.
struct ENGINE_API FMipmap : FMipmapBase
{
    TLazyArray<BYTE> DataArray;

    FMipmap() = default;
    FMipmap(BYTE InUBits, BYTE InVBits) : FMipmap(InUBits, InVBits, 1 << (InUBits + InVBits)) {}
    FMipmap(BYTE InUBits, BYTE InVBits, INT Size) : FMipmapBase(InUBits, InVBits), DataArray(Size) {}

    void Clear();
    // loads the mip level's texels; the result has at least the size that Format needs for this level
    BYTE* Load(INT Format);
    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FMipmap& Mip);
};

constexpr INT MAX_TEXTURE_BITS = 11; // base-2 logarithm of the maximum width and height, 2048 texels
constexpr INT MAX_MIPS = MAX_TEXTURE_BITS + 1;

// Describes a locked texture to a render device. If the settings limit the detail, the device doesn't get the
// finest mip levels. LOD is the index of the first level that it gets. Mips contains this level and the
// coarser ones.
struct ENGINE_API FTextureInfo
{
    UTexture* Texture = nullptr;
    QWORD CacheID = 0; // key of the texture in the render devices' caches
    QWORD PaletteCacheID = 0;
    FVector Pan{0, 0, 0};
    FColor* MaxColor = nullptr;
    INT Format = 0; // the texels' ETextureFormat
    FLOAT UScale = 1, VScale = 1;
    INT USize = 0, VSize = 0; // width and height of the first mip level, Mips[0]
    INT UClamp = 0, VClamp = 0;
    INT NumMips = 0;
    INT LOD = 0;
    FColor* Palette = nullptr;
    // This flag and the four below have the values of the texture's flags with the same names.
    BITFIELD bDeviceFlag0 : 1 = 0;
    BITFIELD bDeviceFlag1 : 1 = 0;
    BITFIELD bRealtime : 1 = 0;
    BITFIELD bGenerated : 1 = 0;
    BITFIELD bContentChanged : 1 = 0;
    FMipmapBase* Mips[MAX_MIPS] = {};

    void Load();
    void Unload();
    void CacheMaxColor();
};

// ---- Textures ----------------------------------------------------------------------------------------------

// Which detail setting of the client applies to a texture
enum EDetailSet : BYTE
{
    DETAILSET_None,
    DETAILSET_Texture,
    DETAILSET_Skin
};

// The base class of all pictures.
class ENGINE_API KV_RECORD UBitmap : public UObject
{
    KV_ABSTRACT_CLASS(UBitmap, UObject, CLASS_Abstract)
public:
#define KV_MEMBERS "Members/KvBitmapMembers.h"
#include "Members/KvMembers.h"

    static UClient* __Client; // the client whose settings limit the textures' detail

    virtual void Lock(FTextureInfo& Info, FTime Time, INT LOD, URenderDevice* RenDev) = 0;
    virtual void Unlock(FTextureInfo& Info) = 0;
    virtual FMipmapBase* GetMip(INT i) = 0;

    FTime GetLastUpdateTime() const
    {
        return LastUpdateTime;
    }
    void SetLastUpdateTime(FTime Time)
    {
        LastUpdateTime = Time;
    }

protected:
    UBitmap();
};

// A picture with its mip levels, finest first. It can be one frame of an animated texture.
class ENGINE_API KV_RECORD UTexture : public UBitmap
{
    KV_OBJECT_CLASS(UTexture, UBitmap, CLASS_SafeReplace)
public:
#define KV_MEMBERS "Members/KvTextureMembers.h"
#include "Members/KvMembers.h"

    void PostLoad() override;
    void Serialize(FArchive& Ar) override;

    // Functions that give access to the texture for drawing. If LOD is -1, the client's settings choose the
    // finest mip level. If Time is 0, the animation doesn't advance.
    void Lock(FTextureInfo& Info, FTime Time, INT LOD, URenderDevice* RenDev) override;
    void Unlock(FTextureInfo& Info) override {}
    FMipmapBase* GetMip(INT i) override
    {
        return &Mips(i);
    }
    // fills all mip levels with zeros if ClearFlags contains TCLEAR_Bitmap
    virtual void Clear(DWORD ClearFlags);
    virtual void Init(INT InUSize, INT InVSize);

    // Functions for animated and interactive textures
    virtual void Tick(FLOAT DeltaSeconds);
    virtual void ConstantTimeTick();
    virtual void MousePosition(DWORD Buttons, FLOAT X, FLOAT Y) {}
    virtual void Click(DWORD Buttons, FLOAT X, FLOAT Y) {}
    virtual void Update(FTime Time);
    virtual void Prime();
    UTexture* Get(FTime Time); // returns the animation frame to draw at Time

    // Functions that return the texture's palette and mip levels
    FColor* GetColors()
    {
        return Palette ? Palette->Colors.GetData() : nullptr;
    }
    INT GetColorsIndex() const
    {
        return Palette->GetIndex();
    }
    INT GetNumMips() const
    {
        return Mips.Num();
    }
    INT DefaultLOD() const;

    // Functions that create mip levels and compressed data, and load pictures
    void CreateMips(UBOOL FullMips, UBOOL Downsample);
    void CreateColorRange();
    // fills CompressedMips with the texture's compressed mip levels; ignores ToFormat, and always uses the
    // format DXT1
    UBOOL Compress(ETextureFormat ToFormat, UBOOL DoMips);
    UBOOL Decompress(ETextureFormat ToFormat); // fills Mips by decompressing CompressedMips
    UBOOL LoadFromBMP(FString Filename);
    UBOOL LoadFromSnap(UViewport* Viewport, DWORD InUSize, DWORD InVSize);

private:
    INT GetDetail() const; // returns the index of the finest mip level that the client's settings allow
    void SerializeMips(FArchive& Ar, TArray<FMipmap>& Levels);
    UBOOL HasValidMips() const;
    void SetAverageColor();
    void FilterMips();
};

enum ETextureClear : DWORD
{
    TCLEAR_Bitmap = 2
};

// ---- Scripted textures -------------------------------------------------------------------------------------

// For each colour of another texture's palette, the index of the nearest colour in this texture's palette
struct FPaletteMap
{
    BYTE Index[UPalette::ColorCount];
};
using FPaletteMaps = TMap<UTexture*, FPaletteMap>;

// A texture that script draws. Each time the texture is needed, it is first filled with BaseTexture. Then
// RenderActor gets the event RenderTexture, in which its script draws the rest.
class ENGINE_API KV_RECORD UScriptedTexture : public UTexture
{
    KV_OBJECT_CLASS(UScriptedTexture, UTexture, 0)
public:
#define KV_MEMBERS "Members/KvScriptedTextureMembers.h"
#include "Members/KvMembers.h"

    void PostLoad() override;
    void Destroy() override;
    void Serialize(FArchive& Ar) override;
    void PostEditChange() override;
    void Tick(FLOAT DeltaSeconds) override;

    // Draws a part of Tex into a rectangle of this texture. Info describes the finest mip level of Tex.
    // Masked texels are skipped. If bUseColor is set, all other texels get the palette index ColorIndex.
    void DrawTile(FLOAT X, FLOAT Y, FLOAT XL, FLOAT YL, FLOAT U, FLOAT V, FLOAT UL, FLOAT VL, UTexture* Tex,
                  FTextureInfo& Info, UBOOL bMasked, UBOOL bUseColor, BYTE ColorIndex);

private:
    void FreeBaseImage();
    const FPaletteMap& GetPaletteMap(UTexture* Tex);
    void DrawString(FFrame& Stack, FLOAT X, FLOAT Y, const FString& Text, const UFont* Font, UBOOL bUseColor,
                    BYTE ColorIndex);
};

// ---- Import ------------------------------------------------------------------------------------------------

// Imports textures from BMP and PCX files.
class ENGINE_API KV_RECORD UEngineTextureFactory : public UFactory
{
    KV_OBJECT_CLASS(UEngineTextureFactory, UFactory, 0)
public:
    void StaticConstructor();
    UObject* FactoryCreateBinary(UClass* Class, UObject* InParent, FName Name, DWORD Flags, UObject* Context,
                                 const TCHAR* Type, const BYTE*& Buffer, const BYTE* BufferEnd,
                                 FFeedbackContext* Warn) override;
};
