#pragma once

#include "plug/anim/anim_phased_clip_ref.h"
#include "plug/plug.h"

// What an item with an animation shows. An item without one shows the solid itself.
class CPlugMapObjectVisModel : public CMwNod {
    MW_CLASS(CPlugMapObjectVisModel, CMwNod)

    CMwNodRef<CPlugSolid2Model> Solid;
    CMwNodRef<CPlugAnimFile> AnimFile;
};

// The surface with which things collide at an animated item, and the item's animations.
class CPlugMapObjectPhyModel : public CMwNod {
    MW_CLASS(CPlugMapObjectPhyModel, CMwNod)

    CMwNodRef<CPlugSurface> Surface;
    CFastBuffer<SPlugAnimPhasedClipRef> AnimPlacements;
    CMwNodRef<CPlugAnimFile> AnimFile;
};
