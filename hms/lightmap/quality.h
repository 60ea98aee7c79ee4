#pragma once

#include "core/class_info.h"

// How much time a computation of light maps may take.
enum class EHmsLightMapQuality : u32 { VeryFast, Fast, Default, High, Ultra };
template <>
inline constexpr SMwEnum EnumOf<EHmsLightMapQuality> = { "", { "Very fast", "Fast", "Default", "High", "Ultra" } };
