#pragma once

#include "core/gm/gm.h"
#include "game/identifier.h"

// The vehicle, character or other object that the game is to make, and what it wears.
struct SGameMobilSkinDesc {
    SGameCtnIdentifier Identifier; // the id of the mobil's model
    std::vector<CMwNodRef<CSystemPackDesc>> SkinPacks = {};
    s32 Usage = 0; // what the vehicle or character is made for: EMobilUsage
    CMwId MobilId = {};
    GmColor Color = { 1, 1, 1 }; // the colour of the mobil's trail of light
    s32 Serial = -1;             // not used: no code here sets or reads it
    u32 DetailLevel = 2;         // 0 to 2, which is the finest: see PrepareMobilSkinDesc
    bool IgnoresDetailSetting = false;
    bool UsesLowQualitySounds = false;
};
