#pragma once

#include "core/commands/routine.h"
#include "core/gm/gm_2d.h"
#include "scene/decals/layer.h"

#include <functional>

class CHmsZone;

struct SGeneratedDecals {
    std::vector<SPlugDecal2d> Decals2d;
    std::vector<SDecalDrawItem> Decals3d;
    u32 DiscardCount3d = 0;
};

// One item of the scenery whose materials may carry decals.
struct SDecalCarrier {
    CPlugSolid& Solid;
    GmIso4 Location;
    GmScaleOffset2 LightMap; // turns texture coordinates of the solid into those of the light map
    float Density;           // from 0 to 1
    u64 SetMask;             // the sets of decals that the item may have, one bit for each
    GmVec3 BlockSize;
};
// Generates the decals of one carrier, and adds them to the lists in SGeneratedDecals.
using FDecalGenerator = std::function<void(const SDecalCarrier&, SGeneratedDecals&)>;

// Generates the decals of the scenery in the zone. Waits for the next frame every 300 ms, and begins anew if the
// scenery has changed meanwhile.
CMwRoutine CreateBitmapsDecalsLayer(CMwNodRef<CHmsZone> zone, FDecalGenerator generator, GmVec3 blockSize,
                                    SGeneratedDecals& decals);
