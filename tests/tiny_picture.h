#pragma once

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
