#pragma once

#include "core/commands/routine.h"
#include "plug/file/file_text_script.h"
#include "script/compilation.h"

class CGameCtnApp;

struct SScriptToEdit {
    CMwNodRef<CPlugFileTextScript> Script;
    SScriptCompilationParams Params; // KeepSource must be set, otherwise the script cannot be edited
    bool IsReadOnly = false;
    CFastStringInt ProposedName = {}, ProposedFolder = {}; // proposed for a script without a file
    // The file that the dialog shows first, at `Line`: the script itself or one that it includes. Empty: the file that
    // was shown last.
    CFastStringInt File = {};
    u32 Line = 0;
    bool CompilesAtOnce = false;
};
// Lets the player edit the script and what it includes, in a dialog of game/dialogs/editing/. Returns true if the
// player has finished and the script compiles.
CMwRoutineOf<bool> EditScript(CGameCtnApp& app, SScriptToEdit script);
