#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

// The places of a zone from which a renderer takes its environment maps. The renderer fills the list.
class CHmsMgrVisEnvMap : public CMwNod {
    MW_CLASS(CHmsMgrVisEnvMap, CMwNod)

    std::vector<GmVec3> ProbePositions;
};
