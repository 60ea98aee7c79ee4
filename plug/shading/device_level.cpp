#include "plug/shading/device_level.h"

#include "core/text/format.h"

// The highest level. Nothing is drawn here, but loaded files are saved again, so nothing may be left out of them for a
// weaker device.
SPlugDeviceLevel SPlugDeviceLevel::s_Current = { 3, 16, 4 };

CFastString SPlugDeviceLevel::GetName(bool withQuality) const
{
    constexpr const char* kQualities[] = { "VLow", "Low", "Med", "High", "VHigh" };
    CFastString name = Format("PC%u_%u", Major, Minor);
    if (withQuality && Major > 2) name += CFastString("_") + (Quality < 5 ? kQualities[Quality] : "?");
    return name;
}
