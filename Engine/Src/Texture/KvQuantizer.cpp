// Median-cut quantisation. Counts the picture's colours as 16-bit words, and splits the box around them
// repeatedly until there are enough boxes. The mean colour of each box becomes a palette entry, and the table
// of counts becomes the mapping from colours to entries.

#include "Texture/KvQuantizer.h"

#include <cstdlib>

// Reduces a picture to at most 256 palette entries, and can derive smaller mip levels with the
// same palette. HeckbertQuantize runs the stages in a fixed order: it counts every pixel as a
// 16-bit word, has MakePalette split the colour space and replace the counts with entry numbers,
// translates the pixels, and finally lets MakeMips average them. FWordFormat describes how the
// channels lie in a word, so the box code works the same for each format. The channel order here
// is also the order of the arrays indexed by channel.
enum EChannel
{
    CHANNEL_Alpha,
    CHANNEL_Red,
    CHANNEL_Green,
    CHANNEL_Blue,
    CHANNEL_Count
};

// ---- 16-bit colours ----------------------------------------------------------------------------------------

struct FWordFormat
{
    BYTE Bits[CHANNEL_Count];
    BYTE Shift[CHANNEL_Count];

    // A channel with 0 bits has the mask 0 and always yields 0, so formats without alpha need no
    // special case.
    INT Get(_WORD Word, INT Channel) const { return Word >> Shift[Channel] & GetMax(Channel); }
    INT GetMax(INT Channel) const { return (1 << Bits[Channel]) - 1; }
    // The values aren't masked, so each must lie between 0 and GetMax, or it would spill into
    // another channel.
    _WORD Pack(const INT (&Values)[CHANNEL_Count]) const
    {
        INT Word = 0;
        for (INT Channel = 0; Channel < CHANNEL_Count; Channel++)
            Word |= Values[Channel] << Shift[Channel];
        return _WORD(Word);
    }
};
static constexpr FWordFormat Word565 = {{0, 5, 6, 5}, {16, 11, 5, 0}};
static constexpr FWordFormat Word1555 = {{1, 5, 5, 5}, {15, 10, 5, 0}};
static constexpr FWordFormat Word4444 = {{4, 4, 4, 4}, {12, 8, 4, 0}};

static const FWordFormat* GetWordFormat(INT Type)
{
    switch (Type)
    {
    case QUANTIZE_RGB32:
    case QUANTIZE_RGB24:
    case QUANTIZE_565: return &Word565;
    case QUANTIZE_1555: return &Word1555;
    case QUANTIZE_ARGB:
    case QUANTIZE_4444: return &Word4444;
    default: return nullptr;
    }
}

static _WORD ReduceColor(DWORD Color)
{
    // Keeps the top 5, 6 and 5 bits of red, green and blue: 0xFF8040 becomes 0xFC08.
    return _WORD((Color >> 8 & 0xF800) | (Color >> 5 & 0x07E0) | (Color >> 3 & 0x001F));
}

// Returns a pixel as one number, so that it can be compared with the transparent colour.
static DWORD GetPixel(const void* Src, INT Type, INT Index)
{
    if (Type == QUANTIZE_ARGB || Type == QUANTIZE_RGB32)
        return static_cast<const DWORD*>(Src)[Index];
    if (Type != QUANTIZE_RGB24)
        return static_cast<const _WORD*>(Src)[Index];
    // The first byte becomes the highest, so a transparent colour for this type has to be given in
    // that order too.
    const BYTE* Bytes = static_cast<const BYTE*>(Src) + Index * 3;
    return DWORD(Bytes[0]) << 16 | DWORD(Bytes[1]) << 8 | Bytes[2];
}

static _WORD GetWord(const void* Src, INT Type, INT Index)
{
    const DWORD Pixel = GetPixel(Src, Type, Index);
    // Keeps the top 4 bits of each channel: 0x80FF4020 becomes 0x8F42.
    if (Type == QUANTIZE_ARGB)
        return _WORD((Pixel >> 16 & 0xF000) | (Pixel >> 12 & 0x0F00) | (Pixel >> 8 & 0x00F0) |
                     (Pixel >> 4 & 0x000F));
    // The 16-bit types are used unchanged. This comparison needs them to come after the 24-bit and
    // 32-bit types in the enumeration.
    return Type >= QUANTIZE_565 ? _WORD(Pixel) : ReduceColor(Pixel);
}

// ---- Colour boxes and palette creation ---------------------------------------------------------------------

static constexpr INT WordCount = 0x10000;
static constexpr INT MaxBoxes = 256;
// In the order of EChannel. The weights apply to the channels' raw steps, so a 6-bit green also
// counts more because it has more steps.
static constexpr INT AxisWeights[CHANNEL_Count] = {400, 200, 300, 100};

// A block of the colour space, with Min and Max both inclusive. Shrink keeps the limits tight
// around the colours that occur.
struct FColorBox
{
    INT Min[CHANNEL_Count], Max[CHANNEL_Count];
    INT Priority;   // weighted sum of the colour box's squared extents; 0 for a single colour
    INT Population; // number of different colours in the colour box

    // Calls Function(Word) for each possible colour in the colour box. Word is the colour as a 16-bit word.
    template<class T>
    void Visit(const FWordFormat& Format, T&& Function) const
    {
        INT C[CHANNEL_Count];
        for (C[0] = Min[0]; C[0] <= Max[0]; C[0]++)
            for (C[1] = Min[1]; C[1] <= Max[1]; C[1]++)
                for (C[2] = Min[2]; C[2] <= Max[2]; C[2]++)
                    for (C[3] = Min[3]; C[3] <= Max[3]; C[3]++)
                        Function(Format.Pack(C), C);
    }
};

// Holds the table that is first a histogram and later the mapping from words to entries. Count has
// to be finished before MakePalette, which overwrites the counts and so can run only once per
// object. GetEntry and MakeMips are meaningful only after it. The format is kept by reference and
// must outlive the object.
class FQuantizer
{
public:
    explicit FQuantizer(const FWordFormat& InFormat) : Format(InFormat)
    {
        Counts.AddZeroed(WordCount);
        Assigned.AddZeroed(WordCount);
    }

    void Count(_WORD Word) { Counts(Word)++; }
    INT MakePalette(_WORD* Palette, INT FirstEntry, INT Limit);
    // A byte is enough because entries stay below 256.
    BYTE GetEntry(_WORD Word) const { return BYTE(Counts(Word)); }
    INT MakeMips(BYTE* Level, _WORD* Palette, INT FirstEntry, INT EntryCount, INT Limit, INT Width,
                 INT Height);

private:
    void Shrink(FColorBox& Box) const;
    INT ChooseBox(INT BoxCount, INT Limit) const;
    INT ChooseAxis(const FColorBox& Box) const;
    void Assign(_WORD Word, INT Entry)
    {
        Counts(Word) = Entry;
        Assigned(Word) = 1;
    }
    _WORD Average(const _WORD (&Words)[4]) const;
    INT FindNearest(const _WORD* Palette, INT FirstEntry, INT EntryCount, _WORD Word) const;

    const FWordFormat& Format;
    TArray<DWORD> Counts; // number of pixels of each colour; later the colour's palette entry
    // Marks the words whose Counts value is an entry. The value alone doesn't tell, since 0 can be
    // an entry or mean that no pixel had this colour.
    TArray<BYTE> Assigned;
    FColorBox Boxes[MaxBoxes];
};

void FQuantizer::Shrink(FColorBox& Box) const
{
    FColorBox Result;
    for (INT Channel = 0; Channel < CHANNEL_Count; Channel++)
    {
        // Starts with the limits reversed, so that the first colour found sets both of them.
        Result.Min[Channel] = Box.Max[Channel];
        Result.Max[Channel] = Box.Min[Channel];
    }
    Result.Population = 0;
    Box.Visit(Format,
              [&](_WORD Word, const INT(&C)[CHANNEL_Count])
              {
                  if (!Counts(Word))
                      return;
                  Result.Population++;
                  for (INT Channel = 0; Channel < CHANNEL_Count; Channel++)
                  {
                      Result.Min[Channel] = ::Min(Result.Min[Channel], C[Channel]);
                      Result.Max[Channel] = ::Max(Result.Max[Channel], C[Channel]);
                  }
              });
    Result.Priority = 0;
    if (!Result.Population)
    {
        GLog->Log(TEXT("Unpopulated box!\n"));
        // This happens if the picture has no pixels. Priority 0 keeps the box from being split.
        Box.Population = Box.Priority = 0;
        return;
    }
    for (INT Channel = 0; Channel < CHANNEL_Count; Channel++)
    {
        // The sum fits in an INT: the largest case, a full 565 box, gives 18900² + 6200² + 3100²,
        // about 405 million.
        const INT Extent = (Result.Max[Channel] - Result.Min[Channel]) * AxisWeights[Channel];
        Result.Priority += Extent * Extent;
    }
    Box = Result;
}

// Returns the colour box to split next. Until half of the boxes exist, this is the box with the most colours;
// after that, the box with the largest extent.
INT FQuantizer::ChooseBox(INT BoxCount, INT Limit) const
{
    // With a Limit of 256, the number of colours decides while there are 1 to 127 boxes. Boxes
    // with a single colour have Priority 0 and are skipped in both phases, so INDEX_NONE means
    // that nothing is left to split.
    const auto Measure = BoxCount < Limit / 2 ? &FColorBox::Population : &FColorBox::Priority;
    INT Best = INDEX_NONE;
    for (INT i = 0; i < BoxCount; i++)
        if (Boxes[i].Priority > 0 && (Best == INDEX_NONE || Boxes[i].*Measure > Boxes[Best].*Measure))
            Best = i;
    return Best;
}

INT FQuantizer::ChooseAxis(const FColorBox& Box) const
{
    const auto GetExtent = [&](INT Channel)
    { return (Box.Max[Channel] - Box.Min[Channel]) * AxisWeights[Channel]; };
    // Only a strictly larger extent replaces the choice, so ties go to alpha first, if the format
    // has it, and then to green, red and blue. For a box with Priority above 0, the chosen extent
    // is never 0.
    INT Best = Format.Bits[CHANNEL_Alpha] ? CHANNEL_Alpha : CHANNEL_Green;
    for (const INT Channel : {CHANNEL_Green, CHANNEL_Red, CHANNEL_Blue})
        if (GetExtent(Channel) > GetExtent(Best))
            Best = Channel;
    return Best;
}

// Fills the palette with the mean colours of up to Limit colour boxes. Entries before FirstEntry aren't
// changed.
INT FQuantizer::MakePalette(_WORD* Palette, INT FirstEntry, INT Limit)
{
    for (INT Channel = 0; Channel < CHANNEL_Count; Channel++)
    {
        Boxes[0].Min[Channel] = 0;
        Boxes[0].Max[Channel] = Format.GetMax(Channel);
    }
    Shrink(Boxes[0]);
    INT BoxCount = 1;
    while (BoxCount < Limit)
    {
        const INT Chosen = ChooseBox(BoxCount, Limit);
        if (Chosen == INDEX_NONE)
            break;
        FColorBox& Low = Boxes[Chosen];
        // Copies the box to the next free slot. Both references stay valid because Boxes is a
        // fixed array.
        FColorBox& High = Boxes[BoxCount++] = Low;
        const INT Axis = ChooseAxis(Low);
        // Limits of 3 and 8 are split into 3 to 5 and 6 to 8. As the limits are tight, both halves
        // contain at least one colour.
        const INT Middle = (Low.Min[Axis] + Low.Max[Axis]) >> 1;
        Low.Max[Axis] = Middle;
        High.Min[Axis] = Middle + 1;
        Shrink(Low);
        Shrink(High);
    }

    // Starts only after the last split, because Shrink needs the counts that Assign overwrites.
    // The boxes don't overlap, so no box reads a count that another has already replaced.
    for (INT i = 0; i < BoxCount; i++)
    {
        QWORD Sums[CHANNEL_Count] = {}, PixelCount = 0;
        const INT Entry = FirstEntry + i;
        Boxes[i].Visit(Format,
                       [&](_WORD Word, const INT(&C)[CHANNEL_Count])
                       {
                           for (INT Channel = 0; Channel < CHANNEL_Count; Channel++)
                               Sums[Channel] += QWORD(Counts(Word)) * C[Channel];
                           PixelCount += Counts(Word);
                           // Words that no pixel has are assigned as well if they lie in the box.
                           // MakeMips benefits, because many averaged colours then have an entry
                           // already.
                           Assign(Word, Entry);
                       });
        INT Mean[CHANNEL_Count] = {};
        // An empty box skips the division and becomes an entry with all channels 0. Otherwise the
        // mean is rounded down: red 10 three times and 15 once gives 45 / 4 = 11.
        for (INT Channel = 0; PixelCount && Channel < CHANNEL_Count; Channel++)
            Mean[Channel] = INT(Sums[Channel] / PixelCount);
        Palette[Entry] = Format.Pack(Mean);
    }
    return FirstEntry + BoxCount;
}

// ---- Mip levels --------------------------------------------------------------------------------------------

_WORD FQuantizer::Average(const _WORD (&Words)[4]) const
{
    INT Mean[CHANNEL_Count] = {};
    for (INT Channel = 0; Channel < CHANNEL_Count; Channel++)
    {
        for (const _WORD Word : Words)
            Mean[Channel] += Format.Get(Word, Channel);
        // This function merges four pixels into one pixel of the next smaller mip level. A channel with a
        // single bit, such as alpha, can't store a mean. It becomes 1 if at least three of the four pixels
        // have the bit set.
        const UBOOL IsFlag = Format.Bits[Channel] == 1;
        Mean[Channel] = (Mean[Channel] + IsFlag) / 4;
    }
    return Format.Pack(Mean);
}

// EntryCount is the end of the range, not a length. The search stops early at an exact match. The
// result is 0 if no entry qualifies.
INT FQuantizer::FindNearest(const _WORD* Palette, INT FirstEntry, INT EntryCount, _WORD Word) const
{
    const UBOOL SameAlpha = Format.Bits[CHANNEL_Alpha] == 1;
    INT Best = 0, BestDistance = MAXINT;
    for (INT Entry = FirstEntry; Entry < EntryCount && BestDistance > 0; Entry++)
    {
        INT Distances[CHANNEL_Count], Sum = 0;
        for (INT Channel = 0; Channel < CHANNEL_Count; Channel++)
        {
            const INT Difference = std::abs(Format.Get(Palette[Entry], Channel) - Format.Get(Word, Channel));
            // Scales the differences to 8 bits, so that channels of different width are
            // comparable: one step is 8 in a 5-bit channel and 4 in a 6-bit one.
            Sum += Distances[Channel] = Difference << (8 - Format.Bits[Channel]);
        }
        // With a single alpha bit, a colour may only be matched by one with the same alpha.
        if (SameAlpha && Distances[CHANNEL_Alpha])
            continue;
        // Counts alpha a second time, so that a wrong opacity weighs twice as much as a wrong
        // colour channel.
        Sum += Distances[CHANNEL_Alpha];
        if (Sum < BestDistance)
        {
            BestDistance = Sum;
            Best = Entry;
        }
    }
    return Best;
}

// Writes the levels directly behind each other, so Level needs room for all of them. It ends as
// soon as one side is 1: 8 x 4 is followed by 4 x 2 and 2 x 1. The returned count includes entries
// added here.
INT FQuantizer::MakeMips(BYTE* Level, _WORD* Palette, INT FirstEntry, INT EntryCount, INT Limit, INT Width,
                         INT Height)
{
    for (; Width >= 2 && Height >= 2; Width /= 2, Height /= 2)
    {
        BYTE* Next = Level + Width * Height;
        BYTE* Out = Next;
        for (INT y = 0; y + 1 < Height; y += 2)
            for (INT x = 0; x + 1 < Width; x += 2)
            {
                const BYTE* Source = Level + y * Width + x;
                const BYTE Entries[4] = {Source[0], Source[1], Source[Width], Source[Width + 1]};
                INT TransparentCount = 0;
                _WORD Words[4];
                for (INT i = 0; i < 4; i++)
                {
                    TransparentCount += Entries[i] < FirstEntry;
                    Words[i] = Palette[Entries[i]];
                }
                // Three or four transparent pixels make the result transparent. With one or two,
                // the caller's colour in Palette[0] goes into the mean.
                if (TransparentCount >= 3)
                {
                    *Out++ = 0;
                    continue;
                }
                const _WORD Word = Average(Words);
                // A new colour gets its own exact entry while there is room, and the nearest
                // existing one afterwards. Either way the choice is remembered, so each colour is
                // searched for only once.
                if (!Assigned(Word))
                {
                    const UBOOL HasRoom = EntryCount < Limit;
                    Assign(Word, HasRoom ? EntryCount : FindNearest(Palette, FirstEntry, EntryCount, Word));
                    if (HasRoom)
                        Palette[EntryCount++] = Word;
                }
                *Out++ = GetEntry(Word);
            }
        Level = Next;
    }
    return EntryCount;
}

// ---- Picture quantisation ----------------------------------------------------------------------------------

INT HeckbertQuantize(const void* Src, BYTE* Dest, _WORD* Palette, INT Type, INT MaxColors, INT Width,
                     INT Height, UBOOL Transparent, DWORD TransparentValue, UBOOL Mips)
{
    guard(HeckbertQuantize);
    const FWordFormat* Format = GetWordFormat(Type);
    if (!Format)
        return 0;
    // Reserves entry 0 for transparent pixels, but only in the format without alpha. The others
    // express transparency in the colour itself.
    const INT FirstEntry = Transparent && Format == &Word565;
    // With 256 colours and a transparent one, 255 boxes fill the entries 1 to 255.
    const INT Limit = Min(MaxColors, MaxBoxes) - FirstEntry;
    if (Limit < 1)
        return 0;

    FQuantizer Quantizer(*Format);
    const INT PixelCount = Width * Height;
    for (INT i = 0; i < PixelCount; i++)
        Quantizer.Count(GetWord(Src, Type, i));
    INT EntryCount = Quantizer.MakePalette(Palette, FirstEntry, Limit);
    // The full pixel is compared, not its reduced word. 0xFE00FF and 0xFF00FF share a word, yet
    // only an exact match becomes transparent.
    for (INT i = 0; i < PixelCount; i++)
        Dest[i] = FirstEntry && GetPixel(Src, Type, i) == TransparentValue
                      ? 0
                      : Quantizer.GetEntry(GetWord(Src, Type, i));
    if (Mips)
        EntryCount = Quantizer.MakeMips(Dest, Palette, FirstEntry, EntryCount, Limit, Width, Height);
    return EntryCount;
    unguard;
}
