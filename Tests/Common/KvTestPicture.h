#pragma once

#include <string>
#include "Core.h"

// Makes a PCX file of Size x Size texels, all of the same palette index. In its palette, red rises and green
// falls with the index.
inline std::string MakePictureFile(INT Size, BYTE Texel)
{
    const char Low = char(Size - 1), High = char((Size - 1) >> 8);
    std::string File = {10, 5, 1, 8, 0, 0, 0, 0, Low, High, Low, High};
    File.resize(65);
    File += {1, char(Size), char(Size >> 8), 1};
    File.resize(128);
    File.append(Size * Size, char(Texel));
    File += 12;
    for (INT i = 0; i < 256; i++)
        File += {char(i), char(255 - i), 0};
    return File;
}
