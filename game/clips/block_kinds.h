#pragma once

#include "core/gm/gm.h"

// What the editor of cut scenes shows while a block is selected.
struct SMediaBlockPanel {
    const char* Frame = nullptr; // of its screen
    bool HasKeys = false;
    u32 EditionMode = 0; // a number of its own, but none of CGameCtnZizuzUzeveda::EEditionMode: these mean that it works
    u32 EditorClassId = 0; // of the CGameCtnMediaBlockEditor that it takes
};

// How editors show the kinds of blocks.
struct SMediaBlockKind {
    static constexpr u32 kNone = 0xFFFFFFFF;

    u32 ClassId;
    const char16_t* Name; // to be translated
    GmColor Color;        // on the time line
    SMediaBlockPanel Panel;
    u32 ExclusiveClassId = kNone; // all blocks of that class lie in one track of a clip
    bool IsHidden = false;        // nobody inserts it by hand
};

std::span<const SMediaBlockKind> GetMediaBlockKinds();
const SMediaBlockKind& GetMediaBlockKind(u32 classId); // a plain white one for any other class
