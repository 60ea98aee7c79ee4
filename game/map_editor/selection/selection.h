#pragma once

#include "game/map_editor/editor_common.h"

// The cells that a user marks to copy what stands there: CGameCtnEditorCommon::SelectedCoords. A cell is selected or
// deselected together with all that belongs to the block in it: its pillars, its ground, the hill that it is a part of.

// Selects or deselects all cells between two corners, as the edit mode says. If new cells do not touch the present
// selection, they are not selected, and a message says so.
void SelectOrDeselectBoxByEditMode(CGameCtnEditorCommon& editor, const GmNat3& from, const GmNat3& to);
void SelectOrDeselectCells(CGameCtnEditorCommon& editor, std::span<const GmNat3> cells, bool selects);

// What the buttons for the selection do.
void SelectAll(CGameCtnEditorCommon& editor);
void ResetSelection(CGameCtnEditorCommon& editor); // also forgets what was copied
bool CopySelection(CGameCtnEditorCommon& editor);  // returns false if it has copied nothing
void CutSelection(CGameCtnEditorCommon& editor);
// Returns false if nothing was copied, or if the copy has no mirror image.
bool MirrorCopy(CGameCtnEditorCommon& editor);
