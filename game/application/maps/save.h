#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "core/text/text.h"

class CGameCtnApp;

struct SMapSave {
    CFastStringInt Name;   // the new name of the map and of its file
    CFastStringInt Folder; // below "Maps\"
    bool IsSilent = false; // the user is only asked before another map is replaced; the map still counts as modified
};
// Saves the map, and tells the user why if that fails. Returns false if it was not saved. The map then keeps its former
// name and identity.
CMwRoutineOf<bool> SaveChallenge(CGameCtnApp& app, CMwNodRef<CGameCtnChallenge> map, SMapSave save);

// Saves the current map for its editor, and asks for a name and a folder.
CMwRoutineOf<bool> SaveEditorChallenge(CGameCtnApp& app, bool remindsOfWhatIsMissing);
// Saves the current map in its own file. Keeps its identity, so that its replays and records still belong to it. Calls
// SaveEditorChallenge for a map without a file.
CMwRoutineOf<bool> SaveInOwnFile(CGameCtnApp& app);
