#pragma once

#include "game/application/module.h"

// The editor of a map sends a block into another one, which changes what that block alone looks like.

class CGameCtnEditorBlockSolidParameters;

// For the block that was chosen; null without one.
CMwNodRef<CGameEditorModule> MakeBlockSolidEditor(CGameCtnApp& app);
void TakeBlockSolid(CGameCtnEditorCommon& editor, const CGameCtnEditorBlockSolidParameters& result);
