#pragma once

#include "core/commands/routine.h"
#include "plug/file/file_text_script.h"
#include "script/compilation.h"

class CGameCtnApp;

struct SScriptToEdit {
    CMwNodRef<CPlugFileTextScript> Script;
    SScriptCompilationParams Params; // who keeps no source lets nobody edit it
    bool IsReadOnly = false;
    CFastStringInt Name = {}, Folder = {}; // to be proposed for one without a file
    CFastStringInt File = {}; // to begin with, at that line: the script itself or one that it includes
    u32 Line = 0;
    bool CompilesAtOnce = false;
};
// The player edits the script and what it includes, in a dialog of game/dialogs/editing/. True when he is done, and it
// compiles.
CMwRoutineOf<bool> EditScript(CGameCtnApp& app, SScriptToEdit script);
