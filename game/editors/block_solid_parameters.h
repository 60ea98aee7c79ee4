#pragma once

#include "core/camera_keys.h"
#include "core/nod_link.h"

#include <optional>

// What the editor of a map and that of a block's solid hand each other.
class CGameCtnEditorBlockSolidParameters : public CMwNod {
public:
    CMwNodRef<CGameCtnBlock> Block;
    CMwNodRef<CPlugSolid> Solid; // as it was, or as it was saved last
    std::optional<u32> Look;     // of the block's model, which the solid becomes; none is free
    bool IsSaved = false;
    SCameraOrbitalKey Camera; // with which either goes on
};
