#pragma once

#include "game/identifier.h"

class CGameCtnApp;
class CGameCtnEditorCommon;
class CSystemFid;

// What has been saved, or has come from the network, is there at once: in the catalogue, on the screen of the editor
// that is open and for its scripts. It takes the place of what the file held before. False, and nothing changes, for a
// file that holds no macroblock. One that does not say what it is called is given its name.
bool OfferMacroblock(CGameCtnApp& app, CSystemFid& file, const SGameCtnIdentifier* ident = nullptr);

void SaveSelection(CGameCtnEditorCommon& editor); // its user then says under which name
