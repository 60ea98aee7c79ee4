#pragma once

#include "core/text/text.h"

#include <array>

// Which packs of content a map or a server needs: a bit for each. Some sets of packs have names for users.
using SPackMask = std::array<u32, 4>;

// Returns the name of the first set that contains all packs of the mask, or of the last set if none does.
const char* PackMaskNameFromMask(const SPackMask& mask);
SPackMask PackMaskFromName(std::string_view name); // also reads "0x48"; empty for an unknown name
