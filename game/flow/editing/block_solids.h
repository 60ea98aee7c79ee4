#pragma once

#include "game/application/module.h"

// The map editor can open a block in another editor, which changes the look of this block alone.

class CGameCtnEditorBlockSolidParameters;

// Returns an editor for the chosen block, or null if no block was chosen.
CMwNodRef<CGameEditorModule> MakeSolidEditorForChosenBlock(CGameCtnApp& app);
void ApplyBlockSolid(CGameCtnEditorCommon& editor, const CGameCtnEditorBlockSolidParameters& result);
