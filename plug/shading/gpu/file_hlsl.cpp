/*
 * Builds values for the defines of HLSL programs.
 */
#include "plug/shading/gpu/file_hlsl.h"

#include "plug/shading/load_parameters.h"

#include <algorithm>

CFastString GpuMacroLines(std::initializer_list<std::string_view> lines)
{
    CFastString body;
    for (std::string_view line : lines) body.append("\\\r\n\t").append(line);
    return body;
}

CFastString ShadowCountDefineText(u32 shadow, bool count3)
{
    constexpr u32 kSecondForm = 0x100;
    // For 0x105 this gives min(5, 3) + 3 = 6 with `count3`, and 3 without it.
    return std::to_string(count3 ? std::min(shadow & kShadowCountMask, 3u) + 3 : shadow & kSecondForm ? 3 : 2);
}
