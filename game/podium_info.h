#pragma once

#include "core/buffer.h"
#include "system/fid.h"

// The clips that a block shows when a race ends on it, or before it begins.
class CGamePodiumInfo : public CMwNod {
    MW_CLASS(CGamePodiumInfo, CMwNod)

    CFastBuffer<CMwNodRef<CSystemFid>> MediaClipFids;
};
