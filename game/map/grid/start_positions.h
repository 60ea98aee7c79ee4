#pragma once

#include "game/map/blocks/block.h"

// A place where players start. `StartBlockMobil` and `Source` belong to the map.
struct SMapStartPosition {
    GmIso4 Location;
    GmNat3 Coord;
    u32 Dir = kNorth;
    bool IsStartFinish = false;
    CSceneMobil* StartBlockMobil = nullptr; // the mobil of the start block, if it is shown
    CMwNod* Source = nullptr;               // a block or an item
};

// Returns the starts of a map that is played or edited. The starts of blocks come first: start blocks, and cells with
// an identifier that contains "Start". The starts of items follow.
std::vector<SMapStartPosition> GetStartPositions(const CGameCtnChallenge& map);

// How far to move and to turn an intro, which is a cut scene: from the origin to a block if `MovesToBlock` is set,
// otherwise from the block to the origin.
struct SIntroRelocation {
    GmVec3 Translation;
    GmVec3 RotationAngles; // the rotation about x, y and z, in radians
    bool MovesToBlock = false;
};
// Returns nothing if the block has no mobil.
std::optional<SIntroRelocation> GetIntroCameraFromBlock(const CGameCtnBlock& block, bool movesToBlock);
