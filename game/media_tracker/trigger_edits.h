#pragma once

#include "game/clips/clip_group.h"

// The cells in which the clips of a group start, as their editor changes them: by boxes, given by two corners of any
// order.

// The first other clip that starts in the box, or kNone.
u32 FindOtherClipInBox(const CGameCtnMediaClipGroup& group, u32 clip, const GmNat3& from, const GmNat3& to);
// Adds the box, or takes it away where the first corner is among the cells already.
void ToggleTriggerBox(SGameCtnMediaClipTrigger& trigger, const GmNat3& from, const GmNat3& to);
// The cell that the clip is seen from; the same one once more is turned.
void SetTriggerReference(SGameCtnMediaClipTrigger& trigger, const GmNat3& cell);
