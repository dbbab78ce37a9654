// Imports textures from picture files.

#include "Texture/KvPictureFile.h"
#include "Texture/KvTexture.h"
#include "View/KvViewport.h"
#include "World/KvPoly.h"

#include <bit>

void UEngineTextureFactory::StaticConstructor()
{
    SupportedClass = UTexture::StaticClass();
    // The list holds pairs of a file extension and its description. ReadPicture goes by the
    // content of a file, not by its extension.
    Formats.AddItem(TEXT("bmp;Bitmap files;pcx;PC Painbrush files"));
    bCreateNew = 0;
}

// ---- Creating textures from pictures -----------------------------------------------------------------------

static FPictureData ReadPicture(const BYTE*& Buffer, const BYTE* BufferEnd)
{
    const INT Size = INT(BufferEnd - Buffer);
    if (FBmpHeader::IsBmp(Buffer, Size))
        return ReadBmp(Buffer, Size);
    // A PCX file has a header of 128 bytes, which starts with the byte 10.
    if (Size >= 128 && Buffer[0] == 10)
        return ReadPcx(Buffer, BufferEnd);
    appThrowf(TEXT("Bad image format for texture import"));
}

static UTexture* MakeTexture(const FPictureData& Picture, UClass* Class, UObject* Outer, FName Name,
                             DWORD Flags)
{
    UTexture* Texture =
        CastChecked<UTexture>(UObject::StaticConstructObject(Class, Outer, Name, Flags, nullptr, GError));
    // Must be set before Init, which computes the size of the mip level from it: 256 x 256 texels
    // take 65536 bytes with a palette, but 262144 bytes as BGRA8.
    Texture->Format = Picture.Format;
    Texture->Init(Picture.USize, Picture.VSize);
    // Creates a grey palette if the texture has none, so Palette is also set for a picture without
    // colours.
    Texture->PostLoad();
    appMemcpy(Texture->Mips(0).DataArray.GetData(), Picture.Texels.GetData(), Picture.Texels.Num());
    if (Picture.Colors.Num())
    {
        UPalette* Palette = new (Outer, NAME_None, RF_Public) UPalette;
        Palette->Colors = Picture.Colors;
        Texture->Palette = Palette->ReplaceWithExisting();
    }
    // an import can replace a texture at the same address, so render devices must reload it
    Texture->bContentChanged = 1;
    return Texture;
}

// ---- Linking animation frames ------------------------------------------------------------------------------

// Links animation frames, whose names end like "_A07", with their neighbours. They can be imported in any
// order.
static void LinkFrame(UTexture* Texture)
{
    const FString Name = Texture->GetName();
    // With a shorter name, Ending would lie before the start of the string.
    if (Name.Len() < 4)
        return;
    const auto IsDigit = [](TCHAR Character) { return Character >= '0' && Character <= '9'; };
    const TCHAR* const Ending = *Name + Name.Len() - 4;
    if (FString(2, Ending) != TEXT("_A") || !IsDigit(Ending[2]) || !IsDigit(Ending[3]))
        return;
    const INT Frame = (Ending[2] - '0') * 10 + Ending[3] - '0';
    // Replaces the two digits at the end of the name: for "Fire_A07", the number 8 gives
    // "Fire_A08".
    const auto FindFrame = [&](INT Number)
    {
        return FindObject<UTexture>(Texture->GetOuter(),
                                    *FString::Printf(TEXT("%s%02i"), *Name.LeftChop(2), Number));
    };
    GLog->Logf(TEXT("Texture animation frame %i: %s"), Frame, *Name);
    // Links in both directions, as either neighbour can exist already. If frames 6 and 8 came
    // first, frame 7 sets the links from 6 to 7 and from 7 to 8. If frame 8 comes later, its own
    // import sets the link from 7.
    if (UTexture* Previous = Frame > 0 ? FindFrame(Frame - 1) : nullptr)
    {
        Previous->NextFrame = Texture;
        GLog->Logf(TEXT("   Linked to previous: %s"), Previous->GetName());
    }
    if (UTexture* Next = Frame < 99 ? FindFrame(Frame + 1) : nullptr)
    {
        Texture->NextFrame = Next;
        GLog->Logf(TEXT("   Linked to next: %s"), Next->GetName());
    }
}

// ---- Texture factory ---------------------------------------------------------------------------------------

// Returns whether the texture is masked: its first palette colour is magenta, and a texel uses it.
static UBOOL IsMasked(const UTexture* Texture)
{
    // The byte 0 is the index of the first palette colour. The format is tested first, as a zero
    // byte in BGRA8 is only a part of a colour.
    return Texture->Format == TEXFMT_Palette8 && Texture->Palette->Colors(0) == FColor(255, 0, 255, 255) &&
           Texture->Mips(0).DataArray.IndexOf(0) != INDEX_NONE;
}

UObject* UEngineTextureFactory::FactoryCreateBinary(UClass* Class, UObject* InParent, FName Name, DWORD Flags,
                                                    UObject* Context, const TCHAR* Type, const BYTE*& Buffer,
                                                    const BYTE* BufferEnd, FFeedbackContext* Warn)
{
    guard(UEngineTextureFactory::FactoryCreateBinary);
    FPictureData Picture;
    try
    {
        // Reads the whole picture before a texture is constructed, so a file with an unknown
        // format doesn't replace an existing texture.
        Picture = ReadPicture(Buffer, BufferEnd);
    }
    catch (const TCHAR* Error)
    {
        Warn->Log(Error);
        return nullptr;
    }
    UTexture* Texture = MakeTexture(Picture, Class, InParent, Name, Flags);
    LinkFrame(Texture);
    // Only the new picture decides about this flag, whatever its value was before.
    Texture->PolyFlags &= ~PF_Masked;
    // With bHasCompressed set, Serialize also stores the compressed mip levels, and Lock can
    // choose them.
    if (IsMasked(Texture))
        Texture->PolyFlags |= PF_Masked;
    // Doesn't compress masked textures, as compressed blocks have no transparency.
    else if (ParseParam(appCmdLine(), TEXT("COMPRESSDXT")))
        Texture->bHasCompressed = Texture->Compress(TEXFMT_DXT1, 1);
    return Texture;
    unguard;
}

// ---- Loading BMP files and screenshots ---------------------------------------------------------------------

UBOOL UTexture::LoadFromBMP(FString Filename)
{
    guard(UTexture::LoadFromBMP);
    TArray<BYTE> File;
    if (!appLoadFileToArray(File, *Filename) || !FBmpHeader::IsBmp(File.GetData(), File.Num()))
        return 0;
    const FBmpHeader Header(File.GetData());
    // The limit is exclusive, so the power of two that Init gets below is at most 1 <<
    // MAX_TEXTURE_BITS.
    const auto IsPossible = [](INT Size) { return Size > 0 && Size < 1 << MAX_TEXTURE_BITS; };
    if (!IsPossible(Header.USize) || !IsPossible(Header.VSize))
    {
        GLog->Logf(TEXT("%s is too large for a texture"), *Filename);
        return 0;
    }
    Format = TEXFMT_BGRA8;
    // Takes the next power of two above each size, even if the size is a power of two itself: 200
    // becomes 256, and 256 becomes 512.
    Init(1 << std::bit_width(DWORD(Header.USize)), 1 << std::bit_width(DWORD(Header.VSize)));
    // These errors are found after Init, so the texture then already has its new size and is
    // blank.
    const TCHAR* Error = Header.Compression ? TEXT("RLE compression of BMP images not supported")
                         : Header.Planes != 1 || Header.Bits != 24
                             ? TEXT("BMP uses an unsupported format (%i/%i)")
                         : Header.HasRows(File.Num()) ? nullptr
                                                      : TEXT("The BMP image is incomplete");
    if (Error)
    {
        GLog->Logf(Error, Header.Planes, Header.Bits);
        return 0;
    }
    // Fills only the corner that the picture covers; the other texels keep the zeros from Init.
    // Rows are USize texels apart, not Header.USize: for a picture 200 texels wide, they start
    // every 1024 bytes.
    for (INT V = 0; V < Header.VSize; V++)
    {
        const BYTE* Row = Header.GetRow(File.GetData(), V);
        BYTE* Out = &Mips(0).DataArray(V * USize * 4);
        for (INT U = 0; U < Header.USize; U++, Row += 3, Out += 4)
        {
            appMemcpy(Out, Row, 3);
            Out[3] = 255;
        }
    }
    bContentChanged = 1;
    return 1;
    unguard;
}

// Fills the texture with a part of the screen: the top rows, horizontally centred
UBOOL UTexture::LoadFromSnap(UViewport* Viewport, DWORD InUSize, DWORD InVSize)
{
    guard(UTexture::LoadFromSnap);
    Format = TEXFMT_BGRA8;
    Init(INT(InUSize), INT(InVSize));
    // Copies only the area that both the screen and the texture have. On a screen 640 wide, a
    // texture 256 wide skips (640 - 256) / 2 = 192 pixels in each row. Without a screen pointer,
    // the texture stays blank, and the result is still 1.
    const INT Columns = Min(USize, Viewport->SizeX), Rows = Min(VSize, Viewport->SizeY);
    const BYTE* Screen = Viewport->ScreenPointer;
    for (INT V = 0; Screen && V < Rows; V++)
        appMemcpy(&Mips(0).DataArray(V * USize * 4),
                  Screen + (V * Viewport->SizeX + (Viewport->SizeX - Columns) / 2) * 4, Columns * 4);
    bContentChanged = 1;
    return 1;
    unguard;
}
