#pragma once

#include <vorbis/vorbisenc.h>
#include <cmath>
#include <string>

#include "Base/KvTypes.h"

// Returns half a second of a rising tone, as an Ogg Vorbis file.
inline std::string EncodeTone()
{
    constexpr INT Rate = 22050, Count = Rate / 2;
    vorbis_info Info;
    vorbis_comment Comment;
    vorbis_dsp_state Dsp;
    vorbis_block Block;
    ogg_stream_state Stream;
    ogg_page Page;
    std::string Result;
    const auto AddPage = [&]
    {
        Result.append(reinterpret_cast<char*>(Page.header), Page.header_len);
        Result.append(reinterpret_cast<char*>(Page.body), Page.body_len);
    };

    vorbis_info_init(&Info);
    vorbis_encode_init_vbr(&Info, 1, Rate, 0.5f);
    vorbis_comment_init(&Comment);
    vorbis_analysis_init(&Dsp, &Info);
    vorbis_block_init(&Dsp, &Block);
    ogg_stream_init(&Stream, 1);
    ogg_packet Headers[3];
    vorbis_analysis_headerout(&Dsp, &Comment, &Headers[0], &Headers[1], &Headers[2]);
    for (ogg_packet& Header : Headers)
        ogg_stream_packetin(&Stream, &Header);
    while (ogg_stream_flush(&Stream, &Page))
        AddPage();

    float* Samples = vorbis_analysis_buffer(&Dsp, Count)[0];
    for (INT i = 0; i < Count; i++)
        Samples[i] = 0.5f * std::sin(0.00001f * i * i);
    vorbis_analysis_wrote(&Dsp, Count);
    vorbis_analysis_wrote(&Dsp, 0);
    while (vorbis_analysis_blockout(&Dsp, &Block) == 1)
    {
        vorbis_analysis(&Block, nullptr);
        vorbis_bitrate_addblock(&Block);
        ogg_packet Packet;
        while (vorbis_bitrate_flushpacket(&Dsp, &Packet))
        {
            ogg_stream_packetin(&Stream, &Packet);
            // Ends the current page of the file after each packet. The file then has many small pages, and a
            // test can cut out one of them to make a short gap in the sound.
            while (ogg_stream_flush(&Stream, &Page))
                AddPage();
        }
    }
    ogg_stream_clear(&Stream);
    vorbis_block_clear(&Block);
    vorbis_dsp_clear(&Dsp);
    vorbis_comment_clear(&Comment);
    vorbis_info_clear(&Info);
    return Result;
}
