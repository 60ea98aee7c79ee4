#pragma once

#include "core/gm/gm.h"
#include "core/nod.h"

// What maps and replays ask of the cut scenes that they hold. Files and tools do not know this class.
class CGameMapCutScene : public CMwNod {
public:
    // Moves the cut scene by whole cells, but not the recorded races that it shows.
    virtual void MoveWithMap(const GmNat3& cells, float squareSize, float squareHeight) = 0;
    virtual void CollectFileRefs(std::vector<CMwNodRef<CSystemPackDesc>>& files) const = 0;
    // Makes a clip show these recorded races, too. Groups of clips ignore the call.
    virtual void AddGhosts(std::span<const CMwNodRef<CGameCtnGhost>>) {}
    virtual std::vector<CMwNodRef<CGameCtnGhost>> GetGhosts() const { return {}; }
    virtual std::vector<GmNat3> TakeTriggerCells(std::u16string_view /*clipName*/) { return {}; }
};
