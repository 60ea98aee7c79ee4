#pragma once

#include "game/clips/clip_group.h"

// The cells in which the clips of a group start. Two opposite corners define a box, in any order.

// Returns the first clip other than `clip` that starts in the box, or kNone.
u32 FindOtherClipInBox(const CGameCtnMediaClipGroup& group, u32 clip, const GmNat3& from, const GmNat3& to);
// Adds the cells of the box, or removes them if the cell `decidingCorner` is already there.
void ToggleTriggerBox(SGameCtnMediaClipTrigger& trigger, const GmNat3& decidingCorner, const GmNat3& otherCorner);
// Sets the cell of the clip's reference frame. If it is that cell already, turns the frame instead.
void SetOrTurnTriggerReference(SGameCtnMediaClipTrigger& trigger, const GmNat3& cell);
