#pragma once

#include "tests/fixtures.h"

#include <string>

// A ".tga" of one pixel.
inline std::string TinyPicture()
{
    std::string file(18, '\0');
    file[2] = 2;
    file[12] = file[14] = 1;
    file[16] = 32;
    return file + "abcd";
}

// A ".jpg" of 8 x 16 pixels, red above blue.
inline std::vector<u8> TinyJpeg()
{
    return Hex(R"(
        FFD8 FFDB0043000101010101010101010101010101010101010101010101010101010101010101
        0101010101010101010101010101010101010101010101010101010101010101
        FFC00011080010000803011100021100031100  // 16 rows of 8 pixels
        FFC400160001010100000000000000000000000000090B0A
        FFC40014100100000000000000000000000000000000
        FFDA000C03010002000300003F0017C53B7F021D5504D7DFFFD9)");
}

// A ".png" of 2 x 2 pixels: red and green above blue and transparent white.
inline std::vector<u8> TinyPng()
{
    return Hex(R"(
        89504E470D0A1A0A
        0000000D494844520000000200000002080600000072B60D24  // 2 rows of 2 pixels
        0000001949444154089905C1010D000008C020DC2C6EF20B226947E21E3F8006818E835F26
        0000000049454E44AE426082)");
}
