#pragma once

#include "core/buffer.h"
#include "system/fid.h"

// The clips that a block brings for the end of a race, or for the time before it begins. Files hold them, but no code
// plays them.
class CGamePodiumInfo : public CMwNod {
    MW_CLASS(CGamePodiumInfo, CMwNod)

    CFastBuffer<CMwNodRef<CSystemFid>> MediaClipFids;
};
