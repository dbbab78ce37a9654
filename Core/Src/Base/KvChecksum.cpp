// Computes checksums (CRC-32) and digests (MD5).

#include <bit>
#include "Core.h"

// The checksum CRC-32, most significant bit first

DWORD GCRCTable[256];

// Must run before the other checksum functions: until then the table holds zeros, and AddByte
// would merely shift the checksum. appInit calls it near its start.
void appInitChecksums()
{
    for (DWORD i = 0; i < 256; i++)
    {
        DWORD Entry = i << 24;
        // Divides by the polynomial bit by bit: a 1 shifted out at the top subtracts the
        // polynomial by XOR. For i = 1, seven passes only shift, and the eighth gives 0x04C11DB7.
        for (INT Bit = 0; Bit < 8; Bit++)
            Entry = Entry << 1 ^ (Entry & 0x80000000 ? 0x04C11DB7 : 0);
        GCRCTable[i] = Entry;
    }
}

static DWORD AddByte(DWORD CRC, BYTE Byte)
{
    // The index joins the byte that leaves at the top with the new one, so a single lookup
    // replaces eight bit steps.
    return CRC << 8 ^ GCRCTable[CRC >> 24 ^ Byte];
}
static DWORD AddCharacter(DWORD CRC, TCHAR Character)
{
    // Adds the low byte first on any processor, so 'A' counts as the bytes 0x41 and 0x00.
    return AddByte(AddByte(CRC, BYTE(Character)), BYTE(Character >> 8));
}

// The inversions on entry and return cancel out between calls, so the result for one block can be
// passed as CRC for the next block. A length of 0 returns CRC unchanged.
DWORD appMemCrc(const void* Data, INT Length, DWORD CRC)
{
    CRC = ~CRC;
    const BYTE* Bytes = static_cast<const BYTE*>(Data);
    for (INT i = 0; i < Length; i++)
        CRC = AddByte(CRC, Bytes[i]);
    return ~CRC;
}

DWORD appStrCrc(const TCHAR* Text)
{
    DWORD CRC = 0xFFFFFFFF;
    for (; *Text; Text++)
        CRC = AddCharacter(CRC, *Text);
    return ~CRC;
}

DWORD appStrCrcCaps(const TCHAR* Text)
{
    DWORD CRC = 0xFFFFFFFF;
    for (; *Text; Text++)
        CRC = AddCharacter(CRC, appToUpper(*Text));
    return ~CRC;
}

// The digest MD5, as in RFC 1321

static constexpr DWORD StepConstants[64] = {
    0xD76AA478, 0xE8C7B756, 0x242070DB, 0xC1BDCEEE, 0xF57C0FAF, 0x4787C62A, 0xA8304613, 0xFD469501,
    0x698098D8, 0x8B44F7AF, 0xFFFF5BB1, 0x895CD7BE, 0x6B901122, 0xFD987193, 0xA679438E, 0x49B40821,
    0xF61E2562, 0xC040B340, 0x265E5A51, 0xE9B6C7AA, 0xD62F105D, 0x02441453, 0xD8A1E681, 0xE7D3FBC8,
    0x21E1CDE6, 0xC33707D6, 0xF4D50D87, 0x455A14ED, 0xA9E3E905, 0xFCEFA3F8, 0x676F02D9, 0x8D2A4C8A,
    0xFFFA3942, 0x8771F681, 0x6D9D6122, 0xFDE5380C, 0xA4BEEA44, 0x4BDECFA9, 0xF6BB4B60, 0xBEBFBC70,
    0x289B7EC6, 0xEAA127FA, 0xD4EF3085, 0x04881D05, 0xD9D4D039, 0xE6DB99E5, 0x1FA27CF8, 0xC4AC5665,
    0xF4292244, 0x432AFF97, 0xAB9423A7, 0xFC93A039, 0x655B59C3, 0x8F0CCC92, 0xFFEFF47D, 0x85845DD1,
    0x6FA87E4F, 0xFE2CE6E0, 0xA3014314, 0x4E0811A1, 0xF7537E82, 0xBD3AF235, 0x2AD7D2BB, 0xEB86D391,
};

// By how many bits the steps of each of the four MD5 rounds rotate to the left. The four values of a round
// repeat.
static constexpr INT StepShifts[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

void appMD5Init(FMD5Context* Context)
{
    *Context = {{0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476}, {0, 0}, {}};
}

// Writes the low byte of each word first: 0x67452301 becomes 01 23 45 67.
void appMD5Encode(BYTE* Output, const DWORD* Input, INT Len)
{
    for (INT i = 0; i < Len; i++)
        Output[i] = BYTE(Input[i / 4] >> 8 * (i % 4));
}

// Len must be a multiple of 4, because each pass reads four bytes.
void appMD5Decode(DWORD* Output, const BYTE* Input, INT Len)
{
    for (INT i = 0; i < Len; i += 4)
        Output[i / 4] = Input[i] | Input[i + 1] << 8 | Input[i + 2] << 16 | DWORD(Input[i + 3]) << 24;
}

void appMD5Transform(DWORD* State, const BYTE* Block)
{
    DWORD Words[16];
    appMD5Decode(Words, Block, 64);
    DWORD A = State[0], B = State[1], C = State[2], D = State[3];
    for (INT Step = 0; Step < 64; Step++)
    {
        DWORD Mix = 0;
        INT Word = 0;
        // Each round uses all 16 words in its own order. The second round begins with the words 1,
        // 6, 11 and 0, as 5 * 16 + 1 = 81 leaves 1 when divided by 16.
        switch (Step / 16)
        {
        case 0:
            Mix = (B & C) | (~B & D);
            Word = Step;
            break;
        case 1:
            Mix = (B & D) | (C & ~D);
            Word = 5 * Step + 1;
            break;
        case 2:
            Mix = B ^ C ^ D;
            Word = 3 * Step + 5;
            break;
        case 3:
            Mix = C ^ (B | ~D);
            Word = 7 * Step;
            break;
        }
        const DWORD Sum = A + Mix + Words[Word % 16] + StepConstants[Step];
        A = D;
        D = C;
        C = B;
        B += std::rotl(Sum, StepShifts[Step / 16][Step % 4]);
    }
    State[0] += A;
    State[1] += B;
    State[2] += C;
    State[3] += D;
}

void appMD5Update(FMD5Context* Context, const BYTE* Input, INT InputLen)
{
    // Count is the message length in bits, low half first, so it also tells how many bytes wait in
    // Buffer.
    INT Buffered = Context->Count[0] >> 3 & 63;
    const DWORD Bits = DWORD(InputLen) << 3;
    Context->Count[0] += Bits;
    // If the low half wrapped around, it is now smaller than what was added, and 1 is carried into
    // the high half.
    Context->Count[1] += (DWORD(InputLen) >> 29) + (Context->Count[0] < Bits);

    while (InputLen > 0)
    {
        const INT Taken = Min(InputLen, 64 - Buffered);
        if (Taken == 64)
            appMD5Transform(Context->State, Input);
        else
        {
            appMemcpy(Context->Buffer + Buffered, Input, Taken);
            Buffered = (Buffered + Taken) % 64;
            if (Buffered == 0)
                appMD5Transform(Context->State, Context->Buffer);
        }
        Input += Taken;
        InputLen -= Taken;
    }
}

void appMD5Final(BYTE* Digest, FMD5Context* Context)
{
    static constexpr BYTE Padding[64] = {0x80};
    BYTE Bits[8];
    // Stores the length before the padding is added, because appMD5Update counts the padding too.
    appMD5Encode(Bits, Context->Count, 8);
    const INT Buffered = Context->Count[0] >> 3 & 63;
    // Pads to 56 bytes in a block, leaving 8 for the length: 3 buffered bytes get 53 more. 60 are
    // too many for this, so they get 60 more and fill a second block.
    appMD5Update(Context, Padding, (Buffered < 56 ? 56 : 120) - Buffered);
    appMD5Update(Context, Bits, 8);
    appMD5Encode(Digest, Context->State, 16);
    appMemzero(Context, sizeof(*Context));
}
