#pragma once

#include <functional>
#include <vorbis/vorbisenc.h>
#include "Base/KvTypes.h"

// Encodes samples as an Ogg Vorbis file, piece by piece.
class FOggWriter
{
public:
    using FOut = std::function<void(const BYTE* Bytes, INT Count)>;

    FOggWriter(INT SampleRate, FOut InOut);
    ~FOggWriter();
    FOggWriter(const FOggWriter&) = delete;
    FOggWriter& operator=(const FOggWriter&) = delete;

    void Write(const FLOAT* Left, const FLOAT* Right, INT Count); // samples from -1 to 1
    void Finish();

private:
    void Encode(INT Count);
    void AddPage(const ogg_page& Page);

    const FOut Out;

    // The encoder's data structures. The constructor initialises them in this order, and the destructor frees
    // them in the reverse order, because Dsp uses Info, and Block uses Dsp.
    vorbis_info Info;
    vorbis_comment Comment;
    vorbis_dsp_state Dsp;
    vorbis_block Block;
    ogg_stream_state Stream;
};
