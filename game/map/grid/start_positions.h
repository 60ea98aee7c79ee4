#pragma once

#include "game/map/blocks/block.h"

// Where players start. The map outlives what is named here.
struct SMapStartPosition {
    GmIso4 Location;
    GmNat3 Coord;
    u32 Dir = kNorth;
    bool IsStartFinish = false;
    CSceneMobil* Mobil = nullptr; // of a start block that is shown
    CMwNod* Source = nullptr;     // a block or an item
};

// Of a map that is played or edited: first those of its blocks, which may be starts or have cells that are called so,
// then those of its items.
std::vector<SMapStartPosition> GetStartPositions(const CGameCtnChallenge& map);

// How an intro that was made at a block comes to the origin, or, flipped, from there to the block.
struct SIntroPlace {
    GmVec3 Position;
    GmVec3 Angles; // about x, y and z
    bool IsFlipped = false;
};
std::optional<SIntroPlace> GetIntroCameraFromBlock(const CGameCtnBlock& block, bool isFlipped); // none without a mobil
