#pragma once

#include "core/text/text.h"

#include <compare>

// What a graphics device can do: the generation of its programs, then a quality from 0 (very low) to 4 (very high).
struct SPlugDeviceLevel {
    u32 Major = 0, Minor = 0, Quality = 0;
    auto operator<=>(const SPlugDeviceLevel&) const = default;

    CFastString GetName(bool withQuality) const; // "PC3_0_High"

    static const SPlugDeviceLevel& GetCurrent() { return s_Current; }
    static void SetQuality(u32 quality) { s_Current.Quality = quality; }

private:
    static SPlugDeviceLevel s_Current;
};
