#pragma once

#include "core/class_ids.h"

#include <span>

// What the editor of cut scenes shows while a block of that kind is selected.
struct SBlockFrame {
    u32 ClassId = 0;
    const char* Frame = ""; // of its screen
    bool HasKeys = false;
    u32 EditionMode = 0;
    u32 EditorClassId = 0; // of the CGameCtnMediaBlockEditor that it takes
};
std::span<const SBlockFrame> GetBlockFrames();
const SBlockFrame& FindBlockFrame(u32 classId); // an empty one for other kinds
