#pragma once

#include "core/gm/gm.h"

// What the editor of cut scenes shows while a block is selected.
struct SMediaBlockPanel {
    const char* Frame = nullptr; // the name of the panel's frame on the editor's screen
    bool HasKeys = false;
    // The editor's EditionMode while the block is selected. Except for 0, the numbers of
    // CGameCtnZizuzUzeveda::EEditionMode must not be used, because they mean that the editor is busy.
    u32 EditionMode = 0;
    u32 EditorClassId = 0; // the class of the CGameCtnMediaBlockEditor for these blocks, if there is one
};

// How editors show the kinds of blocks.
struct SMediaBlockKind {
    static constexpr u32 kNone = 0xFFFFFFFF;

    u32 ClassId;
    const char16_t* Name; // to be translated
    GmColor Color;        // the colour of such blocks on the time line
    SMediaBlockPanel Panel;
    // Blocks of this class belong into one track: while any track has one, editors do not add this kind to tracks
    // without one.
    u32 OneTrackBlockClassId = kNone;
    bool IsHidden = false; // the editor does not offer this kind for insertion
};

std::span<const SMediaBlockKind> GetMediaBlockKinds();
// Returns a white kind named "BaseBlock" for a class without a kind.
const SMediaBlockKind& GetMediaBlockKind(u32 classId);
