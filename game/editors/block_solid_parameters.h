#pragma once

#include "core/camera_keys.h"
#include "core/nod_link.h"

#include <optional>

// What the map editor and the editor of a block's solid hand each other.
class CGameCtnEditorBlockSolidParameters : public CMwNod {
public:
    CMwNodRef<CGameCtnBlock> Block;
    CMwNodRef<CPlugSolid> Solid; // the solid that the block shows, or the one that was saved last
    // The number that the saved solid gets among the looks of the block's model. Empty if no number is free.
    std::optional<u32> IndexForNewLook;
    bool HasSolidToApply = false;
    SCameraOrbitalKey Camera; // the view, so that it stays the same when one editor hands over to the other
};
