#pragma once

#include "plug/anim/anim_phased_clip_ref.h"
#include "plug/plug.h"

// The mesh of an item at which characters play animations, and these animations. Other items refer to their mesh
// directly.
class CPlugMapObjectVisModel : public CMwNod {
    MW_CLASS(CPlugMapObjectVisModel, CMwNod)

    CMwNodRef<CPlugSolid2Model> Solid;
    CMwNodRef<CPlugAnimFile> AnimFile;
};

// The surface of an item at which characters play animations, these animations, and the places where characters start
// them.
class CPlugMapObjectPhyModel : public CMwNod {
    MW_CLASS(CPlugMapObjectPhyModel, CMwNod)

    CMwNodRef<CPlugSurface> Surface;
    CFastBuffer<SPlugAnimPhasedClipRef> AnimPlacements;
    CMwNodRef<CPlugAnimFile> AnimFile;
};
