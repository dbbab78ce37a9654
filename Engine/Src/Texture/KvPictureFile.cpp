// Reads BMP and PCX files, and writes BMP files. When reading, the headers are checked before a picture is created.

#include "Texture/KvPictureFile.h"
#include "Texture/KvTexture.h"

// Converts picture files to top-down texel arrays, and pixels to BMP files. Both readers take
// their header fields with ReadNumber and get a zeroed picture from MakePicture, which enforces
// the limits on dimensions. ReadBmp then locates each row by its offset, whereas ReadPcx has to
// decode its lines in sequence through FPcxRuns. Errors end the reading with a thrown message.
// ReadBmp expects that the caller has already recognised the file with IsBmp.
static DWORD ReadNumber(const BYTE* Address, INT ByteCount)
{
    // Bytes that aren't copied stay 0, so a 2-byte field becomes a valid number. Copying also
    // allows addresses that aren't aligned.
    DWORD Result = 0;
    std::memcpy(&Result, Address, ByteCount);
    return Result;
}

static FPictureData MakePicture(DWORD USize, DWORD VSize, ETextureFormat Format)
{
    // Also rejects 0 and negative sizes, which arrive here as huge unsigned numbers. The only
    // negative one with a single bit, 0x80000000, fails the next check.
    if (!std::has_single_bit(USize) || !std::has_single_bit(VSize))
        appThrowf(TEXT("Texture dimensions are not powers of two"));
    if (USize > 1 << MAX_TEXTURE_BITS || VSize > 1 << MAX_TEXTURE_BITS)
        appThrowf(TEXT("Textures can't be larger than %i x %i"), 1 << MAX_TEXTURE_BITS,
                  1 << MAX_TEXTURE_BITS);
    FPictureData Picture;
    Picture.USize = USize;
    Picture.VSize = VSize;
    Picture.Format = Format;
    Picture.Texels.AddZeroed(USize * VSize * (Format == TEXFMT_BGRA8 ? 4 : 1));
    return Picture;
}

// ---- BMP ---------------------------------------------------------------------------------------------------

UBOOL FBmpHeader::IsBmp(const BYTE* Data, INT Size)
{
    // The two headers take 14 + 40 = 54 bytes. The constructor reads fields up to byte 50 without
    // checking the size, so this test has to come first.
    return Size >= 54 && Data[0] == 'B' && Data[1] == 'M';
}

FBmpHeader::FBmpHeader(const BYTE* Data)
    : DataOffset(ReadNumber(Data + 10, 4))
    , TableOffset(14 + ReadNumber(Data + 14, 4))
    , Compression(ReadNumber(Data + 30, 4))
    , ColorCount(ReadNumber(Data + 46, 4))
    , USize(INT(ReadNumber(Data + 18, 4)))
    , VSize(INT(ReadNumber(Data + 22, 4)))
    , Planes(INT(ReadNumber(Data + 26, 2)))
    , Bits(INT(ReadNumber(Data + 28, 2)))
{
    // A count of 0 stands for a full table in BMP files. Other counts outside 1 to 255 are treated
    // as a full table too.
    if (ColorCount < 1 || ColorCount > 255)
        ColorCount = UPalette::ColorCount;
}

// Returns whether the BMP file contains all rows of its picture. Only the padding of the last row may be
// missing.
UBOOL FBmpHeader::HasRows(INT FileSize) const
{
    // A 24-bit picture of 2 x 2 has rows of 6 bytes, padded to 8. With the data at 54, the file
    // needs 54 + 8 + 6 = 68 bytes. The sum uses 64 bits because DataOffset can be any 32-bit
    // number.
    return SQWORD(DataOffset) + SQWORD(VSize - 1) * GetRowBytes() + USize * Bits / 8 <= FileSize;
}

const BYTE* FBmpHeader::GetRow(const BYTE* Data, INT V) const
{
    // BMP files store the bottom row first, so row 0 is the last one in the file.
    return Data + DataOffset + (VSize - 1 - V) * GetRowBytes();
}

FPictureData ReadBmp(const BYTE* Data, INT Size)
{
    const FBmpHeader Header(Data);
    FPictureData Picture =
        MakePicture(Header.USize, Header.VSize, Header.Bits == 24 ? TEXFMT_BGRA8 : TEXFMT_Palette8);
    if (Header.Compression != 0)
        appThrowf(TEXT("RLE compression of BMP images not supported"));
    if (Header.Planes != 1 || (Header.Bits != 8 && Header.Bits != 24))
        appThrowf(TEXT("BMP uses an unsupported format (%i/%i)"), Header.Planes, Header.Bits);
    const UBOOL HasTable = Header.Bits == 24 || SQWORD(Header.TableOffset) + Header.ColorCount * 4 <= Size;
    if (!Header.HasRows(Size) || !HasTable)
        appThrowf(TEXT("The BMP image is incomplete"));

    BYTE* Out = Picture.Texels.GetData();
    for (INT V = 0; V < Picture.VSize; V++)
    {
        const BYTE* Row = Header.GetRow(Data, V);
        for (INT U = 0; U < Picture.USize; U++)
            if (Header.Bits == 8)
                *Out++ = Row[U];
            else
            {
                // The file's order of blue, green and red is already that of the texels. Only
                // alpha has to be added.
                std::memcpy(Out, Row + 3 * U, 3);
                Out[3] = 255;
                Out += 4;
            }
    }
    if (Header.Bits == 8)
        for (INT i = 0; i < UPalette::ColorCount; i++)
        {
            const BYTE* Entry = Data + Header.TableOffset + 4 * i;
            // Table entries consist of blue, green, red and an unused byte. Short tables are
            // filled up with black, so that every texel value has a colour.
            Picture.Colors.AddItem(i < INT(Header.ColorCount) ? FColor(Entry[2], Entry[1], Entry[0], 255)
                                                              : FColor(0, 0, 0, 255));
        }
    return Picture;
}

TArray<BYTE> MakeBmp(INT SizeX, INT SizeY, const std::function<FColor(INT X, INT Y)>& GetPixel)
{
    constexpr INT FileHeaderBytes = 14, PictureHeaderBytes = 40,
                  DataOffset = FileHeaderBytes + PictureHeaderBytes;
    // Rows are padded to a multiple of 4 bytes: 5 pixels take 15 bytes and are stored in 16.
    const INT RowBytes = Align(SizeX * 3, 4), PictureBytes = RowBytes * SizeY;
    TArray<BYTE> File;
    FByteArrayWriter Ar(File);
    // Each value is written with the size of its own type, so the types in the two calls below
    // determine the layout. They must add up to 14 and 40 bytes.
    const auto Write = [&](auto... Values) { (Ar << ... << Values); };
    Write(BYTE('B'), BYTE('M'), DataOffset + PictureBytes, 0, DataOffset);
    Write(PictureHeaderBytes, SizeX, SizeY, _WORD(1), _WORD(24), 0, PictureBytes, 0, 0, 0, 0);

    // The array can move when it grows, so Row is taken afterwards. The zeros also serve as the
    // padding of the rows.
    File.AddZeroed(PictureBytes);
    BYTE* Row = File.GetData() + DataOffset;
    for (INT Y = SizeY - 1; Y >= 0; Y--, Row += RowBytes)
        for (INT X = 0; X < SizeX; X++)
        {
            const FColor Pixel = GetPixel(X, Y);
            std::memcpy(Row + 3 * X, &Pixel, 3);
        }
    return File;
}

// ---- PCX ---------------------------------------------------------------------------------------------------

// Decompresses the run-length encoding of PCX files: a byte with both top bits set contains the count for the
// next byte
class FPcxRuns
{
public:
    FPcxRuns(const BYTE* InData, const BYTE* InEnd) : Data(InData), End(InEnd) {}

    BYTE Next()
    {
        // A run can have the count 0, which yields nothing, so this continues until there is a
        // value. The bytes C5 20 yield 20 five times, while a lone 20 yields itself once.
        while (!NumLeft)
        {
            Value = Read();
            NumLeft = 1;
            if ((Value & 0xC0) == 0xC0)
            {
                NumLeft = Value & 0x3F;
                Value = Read();
            }
        }
        NumLeft--;
        return Value;
    }
    // Drops what is left of a run, so that the next line starts with a fresh byte.
    void DiscardRun() { NumLeft = 0; }
    const BYTE* Tell() const { return Data; }

private:
    BYTE Read()
    {
        if (Data >= End)
            appThrowf(TEXT("The PCX image is incomplete"));
        return *Data++;
    }

    const BYTE *Data, *End;
    INT NumLeft = 0;
    BYTE Value = 0;
};

FPictureData ReadPcx(const BYTE*& Data, const BYTE* End)
{
    static constexpr INT HeaderBytes = 128, PaletteBytes = UPalette::ColorCount * 3;
    if (End - Data < HeaderBytes)
        appThrowf(TEXT("PCX is cut short"));
    // Both limits belong to the picture, hence the + 1: 0 to 255 is 256 texels. Reversed limits
    // give 0 or less, which MakePicture rejects.
    const auto GetSize = [&](INT Min, INT Max)
    { return INT(ReadNumber(Data + Max, 2)) - INT(ReadNumber(Data + Min, 2)) + 1; };
    const INT Bits = Data[3], Planes = Data[65], LineBytes = INT(ReadNumber(Data + 66, 2));
    FPictureData Picture =
        MakePicture(GetSize(4, 8), GetSize(6, 10), Planes == 3 ? TEXFMT_BGRA8 : TEXFMT_Palette8);
    if (Bits != 8 || (Planes != 1 && Planes != 3))
        appThrowf(TEXT("PCX uses an unsupported format (%i/%i)"), Planes, Bits);
    if (Planes == 1 && End - Data < HeaderBytes + PaletteBytes)
        appThrowf(TEXT("PCX is cut short"));
    // The palette takes the last 768 bytes, so the runs must end before it.
    const BYTE* DataEnd = Planes == 1 ? End - PaletteBytes : End;

    // Each row of a PCX picture consists of one line for each colour: red, green and blue. Lines can be
    // longer than the picture's width.
    FPcxRuns Runs(Data + HeaderBytes, DataEnd);
    const INT TexelBytes = Planes == 1 ? 1 : 4;
    for (INT V = 0; V < Picture.VSize; V++)
        for (INT Plane = 0; Plane < Planes; Plane++)
        {
            // Red, the first line, goes to byte 2 of each texel, green to byte 1 and blue to byte
            // 0. A picture with a single plane starts at byte 0.
            BYTE* Out = &Picture.Texels(V * Picture.USize * TexelBytes) + (Planes - 1 - Plane);
            for (INT i = 0; i < LineBytes; i++)
                if (const BYTE Value = Runs.Next(); i < Picture.USize)
                    Out[i * TexelBytes] = Value;
            if (Planes > 1)
                Runs.DiscardRun();
        }
    Data = Runs.Tell();
    if (Planes == 1)
        for (const BYTE* Entry = DataEnd; Entry < End; Entry += 3)
            Picture.Colors.AddItem(FColor(Entry[0], Entry[1], Entry[2], 255));
    return Picture;
}
