#pragma once

#include "game/identifier.h"

class CGameCtnApp;
class CGameCtnEditorCommon;
class CSystemFid;

// Offers a macroblock that has been saved, or has come from the network, at once: in the catalogue, on the screen of
// the map editor that is open, and for its scripts. The macroblock takes the place of what the file held before.
// Returns false, and changes nothing, if the file holds no macroblock. `ident` is used instead of the identifier in the
// file.
bool AddMacroblockToCatalog(CGameCtnApp& app, CSystemFid& file, const SGameCtnIdentifier* ident = nullptr);

// makes a macroblock of the selected cells; the user then chooses its icon and its name
void BeginSavingSelection(CGameCtnEditorCommon& editor);
