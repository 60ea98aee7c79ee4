#pragma once

#include "game/map_editor/placement/edited_map.h"

class CPlugTrafficGraph;

// Finds the models of the macroblock, and makes the one block model that stands for them all. Does so only once.
// Returns false if the environment lacks some of the models.
bool IsMacroblockModelOffered(CGameCtnCollection& collection, CGameCtnMacroBlockInfo& macroblock);

SBlockPlacementCheck CanPlaceMacroblock(CEditedMap& map, CGameCtnMacroBlockInfo& macroblock, const GmNat3& cell,
                                        u32 dir, bool noDestruction = false);
// Places a macroblock with all that belongs to it. The caller has asked CanPlaceMacroblock before. Returns false if no
// part of it could be placed.
bool PlaceMacroblock(CEditedMap& map, CGameCtnMacroBlockInfo& macroblock, const GmNat3& cell, u32 dir,
                     bool noDestruction = false);
// Adds the lanes of a macroblock to `graph`. Where one ends at the end of a lane that is there already, both become one
// lane.
void InsertMacroblockTrafficSplines(CPlugTrafficGraph& graph, const CGameCtnMacroBlockInfo& macroblock,
                                    const GmIso4& place);
