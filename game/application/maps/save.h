#pragma once

#include "core/commands/routine.h"
#include "core/nod.h"
#include "core/text/text.h"

class CGameCtnApp;

struct SMapSave {
    CFastStringInt Name;   // the map's from now on, and that of its file
    CFastStringInt Folder; // below "Maps\"
    bool IsSilent = false; // nobody is asked or told anything, and the map still counts as modified
};
// True when the map is in its file. Otherwise all is as it was before, the map's name and identity too.
CMwRoutineOf<bool> SaveChallenge(CGameCtnApp& app, CMwNodRef<CGameCtnChallenge> map, SMapSave save);

// The current map, as its editor saves it.
CMwRoutineOf<bool> SaveEditorChallenge(CGameCtnApp& app, bool reminds); // asks for a name
CMwRoutineOf<bool> SaveInOwnFile(CGameCtnApp& app);                     // still the same map to its replays and records
