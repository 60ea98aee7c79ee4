#pragma once

#include "core/id.h"
#include "core/nod.h"

// Other textures for the ground of a map.
class CGameCtnDecorationTerrainModifier : public CMwNod {
    MW_CLASS(CGameCtnDecorationTerrainModifier, CMwNod)

    CMwId* GetIdPtr() override { return &IdName; }

    CMwId IdName;
    CMwNodRef<CPlugGameSkin> Remapping; // which of them
    CMwNodRef<CSystemFids> RemapFolder; // where they are
};
