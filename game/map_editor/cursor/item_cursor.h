#pragma once

#include "core/gm/gm.h"

#include <optional>

class CGameCtnEditorCommon;

// Where the item that is placed stands, or the car that is tested: under the mouse, or at the cursor.
struct SItemMove {
    bool KeepsPosition = false; // it only turns
    bool TakesRotation = false; // of what it snaps to
};
void UpdateItemCursor(CGameCtnEditorCommon& editor, SItemMove move = {});

// Items have cubes that stick to each other: where the middle of one comes to lie beside another, which is at the
// origin and not turned. None when it is too far away, or when neither consists of whole ones of the other.
std::optional<GmVec3> SnapToCube(const GmVec3& size, const GmVec3& middle, const GmVec3& otherSize);
float SnapToStep(float value, float step, float offset); // the nearest one
