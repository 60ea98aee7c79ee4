#pragma once

#include "core/class_info.h"

// How good computed light maps are. Better ones take longer.
enum class EHmsLightMapQuality : u32 { VeryFast, Fast, Default, High, Ultra };
template <>
inline constexpr SMwEnum EnumOf<EHmsLightMapQuality> = { "", { "Very fast", "Fast", "Default", "High", "Ultra" } };
