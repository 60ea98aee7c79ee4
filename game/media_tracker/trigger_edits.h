#pragma once

#include "game/clips/clip_group.h"

// The cells in which the clips of a group start. Two opposite corners define a box, in any order.

// Returns the first clip other than `clip` that starts in the box, or kNone.
u32 FindOtherClipInBox(const CGameCtnMediaClipGroup& group, u32 clip, const GmNat3& from, const GmNat3& to);
// Adds the cells of the box to the trigger, or removes them if the trigger already has the cell `decidingCorner`.
void ToggleTriggerBox(SGameCtnMediaClipTrigger& trigger, const GmNat3& decidingCorner, const GmNat3& otherCorner);
// Ties the clip to `cell`. When this cell is moved, for example with a macroblock, what the clip shows moves with it.
// If the clip is tied to `cell` already, turns the trigger's Dir by 90 degrees instead.
void SetOrTurnTriggerReference(SGameCtnMediaClipTrigger& trigger, const GmNat3& cell);
