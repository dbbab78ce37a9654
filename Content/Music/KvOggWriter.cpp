/*
 * Encodes two channels of samples as an Ogg Vorbis file. WriteOgg passes them to FOggWriter in
 * portions; the encoder turns these into blocks and packets, and the Ogg stream collects the
 * packets into pages for the file. The headers must be written first, and an empty portion last,
 * before Finish reports whether the file was written.
 */
#include "KvOggWriter.h"

#include <algorithm>
#include <fstream>
#include <vorbis/vorbisenc.h>

// The encoder's states, in the order in which they are made
class FOggWriter
{
public:
    FOggWriter(const char* Name, INT SampleRate) : File(Name, std::ios::binary)
    {
        constexpr FLOAT Quality = 0.3f;
        constexpr INT Serial = 1; // any number would do; a fixed one keeps the bytes
        vorbis_info_init(&Info);
        vorbis_encode_init_vbr(&Info, 2, SampleRate, Quality);
        vorbis_comment_init(&Comment);
        vorbis_analysis_init(&Dsp, &Info);
        vorbis_block_init(&Dsp, &Block);
        ogg_stream_init(&Stream, Serial);
    }
    // Frees in reverse order, because the block refers to the encoder state and that to Info.
    ~FOggWriter()
    {
        ogg_stream_clear(&Stream);
        vorbis_block_clear(&Block);
        vorbis_dsp_clear(&Dsp);
        vorbis_comment_clear(&Comment);
        vorbis_info_clear(&Info);
    }
    // A copy would free the libraries' memory a second time.
    FOggWriter(const FOggWriter&) = delete;
    FOggWriter& operator=(const FOggWriter&) = delete;

    void WriteHeaders()
    {
        ogg_packet Headers[3];
        vorbis_analysis_headerout(&Dsp, &Comment, &Headers[0], &Headers[1], &Headers[2]);
        for (ogg_packet& Header : Headers)
            ogg_stream_packetin(&Stream, &Header);
        // Flushing ends the page even if it isn't full, as Vorbis requires the audio to start on a
        // new page.
        for (ogg_page Page; ogg_stream_flush(&Stream, &Page);)
            AddPage(Page);
    }
    // Count 0 ends the file.
    void Write(const std::vector<FLOAT> (&Sides)[2], INT Start, INT Count)
    {
        FLOAT** Buffer = vorbis_analysis_buffer(&Dsp, std::max(Count, 1));
        for (INT Side = 0; Side < 2; Side++)
            std::copy_n(Sides[Side].begin() + Start, Count, Buffer[Side]);
        // A count of 0 tells the encoder that the stream ends, so the loop below also gets the
        // remaining blocks.
        vorbis_analysis_wrote(&Dsp, Count);
        ogg_packet Packet;
        // A portion can yield no block or several, as the encoder keeps samples until it has
        // enough.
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

    // Also reports earlier errors, since a failed stream stays failed.
    bool Finish() { return File.flush().good(); }

private:
    void AddPage(const ogg_page& Page)
    {
        File.write(reinterpret_cast<const char*>(Page.header), Page.header_len);
        File.write(reinterpret_cast<const char*>(Page.body), Page.body_len);
    }

    std::ofstream File;
    vorbis_info Info;
    vorbis_comment Comment;
    vorbis_dsp_state Dsp;
    vorbis_block Block;
    ogg_stream_state Stream;
};

bool WriteOgg(const char* Name, const std::vector<FLOAT> (&Sides)[2], INT SampleRate)
{
    constexpr INT Portion = 4096;
    FOggWriter Writer(Name, SampleRate);
    Writer.WriteHeaders();
    // The second side must be at least as long as the first. With 10000 samples the portions are
    // 4096, 4096 and 1808.
    const INT Num = INT(Sides[0].size());
    for (INT Start = 0; Start < Num; Start += Portion)
        Writer.Write(Sides, Start, std::min(Portion, Num - Start));
    Writer.Write(Sides, 0, 0);
    return Writer.Finish();
}
