#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "core/nod_link.h"

#include <map>

class CGameCtnEditorCommon;

// Computes how jump pads throw the characters of the map's players, while the properties of blocks are edited.
class CJumpPaths {
public:
    explicit CJumpPaths(const CGameCtnEditorCommon& editor);

    // Returns the places through which a character flies, relative to the pad. The list is empty if the players drive
    // vehicles.
    const CFastBuffer<GmVec3>& GetPath(const GmVec3& target, float curve);

private:
    CMwNodRef<CPlugCharPhyModel> m_Character; // null if the players drive vehicles
    // The paths that were asked for so far, by target and curve. They are kept because a long one can take 20 ms.
    std::map<std::array<float, 4>, CFastBuffer<GmVec3>> m_Paths;
};
