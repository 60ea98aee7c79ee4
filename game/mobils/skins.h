#pragma once

#include "core/nod.h"

// What a vehicle or character is made for.
enum EMobilUsage : s32 {
    kMobilOfPlayer = 1,
    kMobilOfOther = 3, // wears whatever its player has
    kMobilOfGhost = 4,
    kMobilInPainter = 7,
    kMobilInEditor = 8,
    kMobilOnVideo = 9,
    kMobilInPreview = 11,
};

// The object's own skin, and then the wished ones, unless it may not wear one of them. Some hold a model besides.
std::vector<CMwNodRef<CSystemPackDesc>>
ChooseSkinPacks(CGameCtnObjectInfo& info, const std::vector<CMwNodRef<CSystemPackDesc>>& wished, s32 usage);

// Its files are unpacked at once, and a small archive may hold large ones: a game would stand still for seconds.
bool IsSlowToWear(CSystemPackDesc& skin);

// False when an image that is also seen from afar does not load, or has no smaller versions of itself.
bool CheckSkinFile(const CPlugGameSkin& skin, CSystemPackDesc& pack);
