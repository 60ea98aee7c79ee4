#include "plug/shading/device_level.h"

#include "core/text/format.h"

// Nothing is drawn here, but what is loaded is saved again: the level of a full device, so that nothing is left out.
SPlugDeviceLevel SPlugDeviceLevel::s_Current = { 3, 16, 4 };

CFastString SPlugDeviceLevel::GetName(bool withQuality) const
{
    constexpr const char* kQualities[] = { "VLow", "Low", "Med", "High", "VHigh" };
    CFastString name = Format("PC%u_%u", Major, Minor);
    if (withQuality && Major > 2) name += CFastString("_") + (Quality < 5 ? kQualities[Quality] : "?");
    return name;
}
