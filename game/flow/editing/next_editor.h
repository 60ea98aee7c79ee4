#pragma once

#include "game/editors/editor.h"

// Editors that take turns over the current map: game/flow/editing/next_editor.cpp

class CGameCtnZizuzUzevedaContext;

void OpenMapEditor(CGameCtnApp& app); // unless it waits there, as after a test drive
// The one that this status asks for takes the place of the one that runs. Without any that one goes on.
void OpenNextEditor(CGameCtnApp& app, EEditorStatus status);
void OpenCutSceneEditor(CGameCtnApp& app); // likewise, for the clips that the user has chosen
// Edits what the context says, once it is the application's editor.
CMwNodRef<CGameCtnZizuzUzeveda> MakeMediaTracker(CGameCtnApp& app, CGameCtnZizuzUzevedaContext& context);
// From the menus, and back to them: game/flow/editing/animations.cpp
CMwRoutine OpenAnimationEditor(CGameCtnApp& app);
