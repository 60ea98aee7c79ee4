#pragma once

#include "core/gm/gm.h"

#include <optional>

class CGameCtnEditorCommon;

// How UpdateItemCursor moves the item that is placed, or the car that is tested, to the mouse or to the cursor.
struct SItemMove {
    bool KeepsPosition = false;      // the item does not go to the mouse or the cursor, but turns where it is
    bool TurnsLikeNeighbour = false; // the item turns like the one that it snaps to
};
void UpdateItemCursor(CGameCtnEditorCommon& editor, SItemMove move = {});
// Returns whether the current item can be placed on a block in `cell`, or on the item under the mouse.
bool CanPlaceItem(const CGameCtnEditorCommon& editor, const GmNat3& cell);

// Items have cubes that stick to each other. Returns where the middle of a cube comes to lie beside another cube, which
// is at the origin and not turned. Returns nothing if the cubes are too far apart, or if their sizes do not fit each
// other.
std::optional<GmVec3> SnapToCube(const GmVec3& size, const GmVec3& middle, const GmVec3& otherSize);
float SnapToStep(float value, float step, float offset); // returns the nearest value that is `offset` plus whole steps
