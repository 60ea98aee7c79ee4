#pragma once

#include "game/editors/editor.h"

// Opens editors, and switches between those of the current map.

class CGameCtnZizuzUzevedaContext;

void OpenMapEditor(CGameCtnApp& app); // opens the map editor that waits after a test drive, or else a new one
// Replaces the running editor by the one that `status` asks for. If there is no such editor, the running one goes on.
void OpenNextEditor(CGameCtnApp& app, EEditorStatus status);
void OpenCutSceneEditor(CGameCtnApp& app); // edits the clips that the user has chosen
// Makes a media tracker for `context`. The caller has to make it the application's editor.
CMwNodRef<CGameCtnZizuzUzeveda> MakeMediaTracker(CGameCtnApp& app, CGameCtnZizuzUzevedaContext& context);
// Opens the animation editor from the menus, and returns to them when it is closed. Defined in
// game/flow/editing/animations.cpp.
CMwRoutine OpenAnimationEditor(CGameCtnApp& app);
