#include "plug/shading/device_level.h"

#include "core/text/format.h"

#include <algorithm>

constexpr u32 kVeryHigh = 4;

// Nothing is drawn here, but what is loaded is saved again: the level of a full device, so that nothing is left out.
SPlugDeviceLevel SPlugDeviceLevel::s_Max = { 3, 16, kVeryHigh };
SPlugDeviceLevel SPlugDeviceLevel::s_Current = s_Max;

void SPlugDeviceLevel::SetMax(u32 major, u32 minor)
{
    s_Max = { major, minor, kVeryHigh };
    SetCurrent(s_Current < s_Max ? s_Current.Major : major, 0xFF, kVeryHigh);
}

void SPlugDeviceLevel::SetCurrent(u32 major, u32 minor, u32 quality)
{
    major = std::min(std::max(major, 3u), s_Max.Major);
    minor = std::min(minor, major == s_Max.Major ? s_Max.Minor : 0xFF);
    // Older devices of that generation are too slow for more.
    s_Current = { major, minor, major == 3 && minor < 16 ? 0 : quality };
}

CFastString SPlugDeviceLevel::GetName(bool withQuality) const
{
    constexpr const char* kQualities[] = { "VLow", "Low", "Med", "High", "VHigh" };
    CFastString name = Format("PC%u_%u", Major, Minor);
    if (withQuality && Major > 2) name += CFastString("_") + (Quality < 5 ? kQualities[Quality] : "?");
    return name;
}
