#pragma once

#include "core/id.h"
#include "core/nod.h"

// Other textures for the ground of a map.
class CGameCtnDecorationTerrainModifier : public CMwNod {
    MW_CLASS(CGameCtnDecorationTerrainModifier, CMwNod)

    CMwId* GetIdPtr() override { return &IdName; }

    CMwId IdName;
    CMwNodRef<CPlugGameSkin> Remapping; // names the textures that are replaced
    CMwNodRef<CSystemFids> RemapFolder; // holds the new textures for Remapping
};
