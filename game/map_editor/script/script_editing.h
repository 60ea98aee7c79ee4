#pragma once

#include "core/commands/routine.h"

class CGameCtnEditorCommon;

// Let the user write a script that will run beside the map editor. The editor waits until the user has finished.
CMwRoutine EditNewPlugin(CGameCtnEditorCommon& editor);
CMwRoutine EditPlugin(CGameCtnEditorCommon& editor); // edits CGameCtnEditorCommon::PluginToEdit
CMwRoutine EditMapType(CGameCtnEditorCommon& editor);
