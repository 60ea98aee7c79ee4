#pragma once

#include "plug/anim/anim_phased_clip_ref.h"
#include "plug/plug.h"

// An item with an animation shows this; one without, the solid itself.
class CPlugMapObjectVisModel : public CMwNod {
    MW_CLASS(CPlugMapObjectVisModel, CMwNod)

    CMwNodRef<CPlugSolid2Model> Solid;
    CMwNodRef<CPlugAnimFile> AnimFile;
};

// What such an item is to whatever touches it.
class CPlugMapObjectPhyModel : public CMwNod {
    MW_CLASS(CPlugMapObjectPhyModel, CMwNod)

    CMwNodRef<CPlugSurface> Surface;
    CFastBuffer<SPlugAnimPhasedClipRef> AnimPlacements;
    CMwNodRef<CPlugAnimFile> AnimFile;
};
