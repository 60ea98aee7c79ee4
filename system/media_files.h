#pragma once

#include "core/nod.h"

// The numbers by which the engine asks for its own files have this bit set.
inline constexpr u32 kMediaNumberMark = 0x40000000;

// The object of one of those files, whatever the present load's parameters are if it is loaded already. Null for a
// number without a file.
CMwNodRef<CMwNod> LoadMediaNod(u32 number);
