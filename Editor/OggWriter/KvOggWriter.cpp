/*
 * Encodes stereo samples as Ogg Vorbis and hands each finished page to Out. The constructor sets
 * up the encoder and sends the headers; Write and Finish both go through Encode, which turns
 * blocks into packets and packets into pages. Finish must follow the last Write, because the
 * destructor sends nothing.
 */
#include "KvOggWriter.h"

#include <algorithm>

FOggWriter::FOggWriter(INT SampleRate, FOut InOut) : Out(std::move(InOut))
{
    constexpr FLOAT Quality = 0.3f;
    constexpr INT Serial = 1; // a constant stream number, so that equal input gives equal files
    vorbis_info_init(&Info);
    vorbis_encode_init_vbr(&Info, 2, SampleRate, Quality);
    vorbis_comment_init(&Comment);
    vorbis_analysis_init(&Dsp, &Info);
    vorbis_block_init(&Dsp, &Block);
    ogg_stream_init(&Stream, Serial);

    ogg_packet Headers[3];
    vorbis_analysis_headerout(&Dsp, &Comment, &Headers[0], &Headers[1], &Headers[2]);
    for (ogg_packet& Header : Headers)
        ogg_stream_packetin(&Stream, &Header);
    // Flushes even a page that isn't full, because Vorbis audio must begin on a new page.
    for (ogg_page Page; ogg_stream_flush(&Stream, &Page);)
        AddPage(Page);
}

FOggWriter::~FOggWriter()
{
    ogg_stream_clear(&Stream);
    vorbis_block_clear(&Block);
    vorbis_dsp_clear(&Dsp);
    vorbis_comment_clear(&Comment);
    vorbis_info_clear(&Info);
}

void FOggWriter::Write(const FLOAT* Left, const FLOAT* Right, INT Count)
{
    // Limits the encoder's buffer: 10000 samples go in as 4096, 4096 and 1808.
    constexpr INT Portion = 4096;
    for (INT Start = 0; Start < Count; Start += Portion)
    {
        const INT Length = std::min(Portion, Count - Start);
        FLOAT** Buffer = vorbis_analysis_buffer(&Dsp, Length);
        std::copy_n(Left + Start, Length, Buffer[0]);
        std::copy_n(Right + Start, Length, Buffer[1]);
        Encode(Length);
    }
}

void FOggWriter::Finish()
{
    // A count of 0 tells the encoder that the input has ended. It then gives out what it still
    // holds and marks the last packet, which also releases a partly filled page.
    Encode(0);
}

void FOggWriter::Encode(INT Count)
{
    vorbis_analysis_wrote(&Dsp, Count);
    ogg_packet Packet;
    while (vorbis_analysis_blockout(&Dsp, &Block) == 1)
    {
        vorbis_analysis(&Block, nullptr);
        vorbis_bitrate_addblock(&Block);
        while (vorbis_bitrate_flushpacket(&Dsp, &Packet))
            ogg_stream_packetin(&Stream, &Packet);
        for (ogg_page Page; ogg_stream_pageout(&Stream, &Page);)
            AddPage(Page);
    }
}

void FOggWriter::AddPage(const ogg_page& Page)
{
    Out(Page.header, INT(Page.header_len));
    Out(Page.body, INT(Page.body_len));
}
