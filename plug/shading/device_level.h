#pragma once

#include "core/text/text.h"

#include <compare>

// What a graphics device can do: the generation of its programs, then the quality that the user chose.
struct SPlugDeviceLevel {
    u32 Major = 0, Minor = 0, Quality = 0;
    auto operator<=>(const SPlugDeviceLevel&) const = default;

    CFastString GetName(bool withQuality) const; // "PC3_0_High"

    static const SPlugDeviceLevel& GetMax() { return s_Max; }
    static const SPlugDeviceLevel& GetCurrent() { return s_Current; }
    static void SetMax(u32 major, u32 minor);
    static void SetCurrent(u32 major, u32 minor, u32 quality); // no more than the device can

private:
    static SPlugDeviceLevel s_Max, s_Current;
};
