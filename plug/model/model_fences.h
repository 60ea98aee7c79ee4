#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

// How fences are laid along blocks. The engine only loads and saves these values.
class CPlugModelFences : public CMwNod {
    MW_CLASS(CPlugModelFences, CMwNod)

    CMwNodRef<CPlugMaterial> MaterialFences;
    float BlockSizeXZ = 1;
    u32 BlockFenceCountXZ = 16; // number of fences along each side of a block
    GmVec2 FenceRangeY{ 0, 0.5f };
    float LodMaxDist = 0;
    u32 RandSeed = 0;
    bool IsOrthos = true, IsDiags = true;
    bool OnlyOnePlaneY = true;
    bool UseSkinShader = false;
    bool Debug = false, DebugRand = false;
    bool DebugEdges = false; // not saved
};
