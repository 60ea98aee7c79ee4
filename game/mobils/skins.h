#pragma once

#include "core/nod.h"

// What a vehicle or character is made for.
enum EMobilUsage : s32 {
    kMobilOfPlayer = 1,
    kMobilOfOther = 3, // of another player, or in traffic; wears no skin that holds a very large file
    kMobilOfGhost = 4,
    kMobilInPainter = 7,
    kMobilInEditor = 8,
    kMobilOnVideo = 9,
    kMobilInPreview = 11,
};

// Returns the object's own skin and then the wished ones. If the object may not wear one of them, returns only its own.
// If the archive of a wished skin holds a model, a pack for this model comes before the skin. A skin whose images are
// faulty may not be worn, and is also taken out of the player's profile. Images are not checked for the vehicles and
// characters of other players, in the painter and in previews.
std::vector<CMwNodRef<CSystemPackDesc>>
ChooseSkinPacks(CGameCtnObjectInfo& info, const std::vector<CMwNodRef<CSystemPackDesc>>& wished, s32 usage);

// Returns whether the skin holds a very large file, even in a small archive. The skin's files are unpacked at once, so
// a game would stand still for seconds.
bool IsSlowToWear(CSystemPackDesc& skin);

// Returns false if `pack` holds an image that needs mipmaps, but has none or does not load. `skin` tells which images
// need them.
bool CheckSkinFile(const CPlugGameSkin& skin, CSystemPackDesc& pack);
