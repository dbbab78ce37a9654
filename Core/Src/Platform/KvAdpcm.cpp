/*
 * Decodes ADPCM sound, stored in blocks of a header byte and 4-bit samples, to 16-bit samples.
 * Init sets the source and the number of samples, then repeated calls of Decode hand them out
 * until Remaining is 0. Only whole blocks can be decoded, so Decode keeps the unused end of a
 * split block in Leftover and starts the next call with it.
 */
#include "Platform/KvAdpcm.h"
#include "Core.h"

static void DecodeAdpcmBlocks(FAdpcmDecoder& State)
{
    static constexpr struct
    {
        INT K1, K2; // how much the last two samples contribute to the predicted one, in 1/256
    } Filters[4] = {{0, 0}, {240, 0}, {460, -208}, {392, -220}};

    while (State.BlockCount > 0)
    {
        State.BlockCount -= FAdpcmDecoder::BlockSamples;
        const BYTE Header = *State.Source++;
        const auto Filter = Filters[Header >> 4 & 3];
        const INT Shift = (Header & 15) + 8;
        for (INT i = 0; i < FAdpcmDecoder::BlockSamples; i++)
        {
            const DWORD Nibble = i & 1 ? *State.Source++ & 15 : *State.Source >> 4;
            // Moves the nibble's sign bit to bit 31, so that the right shift extends it: with
            // Shift 20, nibble 15 becomes -256, which the final >> 8 turns into -1.
            const INT Difference = INT(Nibble << 28) >> Shift;
            const INT Sample = (Difference + Filter.K1 * State.History1 + Filter.K2 * State.History2) >> 8;
            State.History2 = State.History1;
            State.History1 = SWORD(Clamp(Sample, -32768, 32767));
            *State.Out++ = State.History1;
        }
    }
}

INT FAdpcmDecoder::Init(const BYTE* InSource, INT InSourceBytes, INT SampleCount)
{
    if (!InSource || Remaining != 0)
        return -1;
    Source = InSource;
    SourceBytes = InSourceBytes;
    const SQWORD Available = SQWORD(SourceBytes / BlockBytes) * BlockSamples;
    Remaining = INT(Clamp<SQWORD>(SampleCount, 0, Available));
    return 0;
}

INT FAdpcmDecoder::Decode(SWORD* InOut, INT Count)
{
    Count = Min(Count, Remaining);
    Out = InOut;

    const INT Waiting = Min(Count, LeftoverCount);
    appMemcpy(Out, LeftoverNext, Waiting * sizeof(SWORD));
    Out += Waiting;
    LeftoverNext += Waiting;
    LeftoverCount -= Waiting;

    const INT Rest = (Count - Waiting) % BlockSamples;
    BlockCount = Count - Waiting - Rest;
    DecodeAdpcmBlocks(*this);

    if (Rest)
    {
        // Leftover can be overwritten, as Rest is nonzero only after all waiting samples were
        // handed out.
        SWORD* Dest = std::exchange(Out, Leftover);
        BlockCount = BlockSamples;
        DecodeAdpcmBlocks(*this);
        appMemcpy(Dest, Leftover, Rest * sizeof(SWORD));
        LeftoverNext = Leftover + Rest;
        LeftoverCount = BlockSamples - Rest;
    }

    Remaining -= Count;
    // Otherwise the end of a split last block would be heard at the start of the next source.
    if (Remaining == 0)
        LeftoverCount = 0;
    return Count;
}
