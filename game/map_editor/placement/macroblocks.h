#pragma once

#include "game/map_editor/editor_common.h"

class CPlugTrafficGraph;

// Finds its models and makes the one that stands for them all. Once; false when the environment lacks some.
bool IsMacroblockModelOffered(CGameCtnCollection& collection, CGameCtnMacroBlockInfo& macroblock);

SBlockPlacementCheck CanPlaceMacroblock(CGameCtnEditorCommon& editor, CGameCtnMacroBlockInfo& macroblock,
                                        const GmNat3& cell, u32 dir, bool noDestruction = false);
// With all that belongs to it. Whoever calls it has asked before; false when nothing of it stands.
bool PlaceMacroblock(CGameCtnEditorCommon& editor, CGameCtnMacroBlockInfo& macroblock, const GmNat3& cell, u32 dir,
                     bool noDestruction = false);
// Lanes that meet others become one with them.
void InsertMacroblockTrafficSplines(CPlugTrafficGraph& graph, const CGameCtnMacroBlockInfo& macroblock,
                                    const GmIso4& place);
