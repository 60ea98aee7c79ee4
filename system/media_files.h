#pragma once

#include "core/nod.h"

// Marks a number as that of one of the engine's own files. LoadMediaNod takes numbers with this mark,
// CSystemEngine::GetMediaFid those without it.
inline constexpr u32 kMediaNumberMark = 0x40000000;

// Returns the object of one of the engine's own files, or null if it cannot be loaded. If the object is already loaded,
// the parameters of the current load do not matter.
CMwNodRef<CMwNod> LoadMediaNod(u32 number);
