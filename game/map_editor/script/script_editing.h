#pragma once

#include "core/commands/routine.h"

class CGameCtnEditorCommon;

// Let the user write a script that runs beside the map editor, which waits meanwhile.
CMwRoutine CreatePlugin(CGameCtnEditorCommon& editor);
CMwRoutine EditPlugin(CGameCtnEditorCommon& editor); // edits CGameCtnEditorCommon::PluginToEdit
CMwRoutine EditMapType(CGameCtnEditorCommon& editor);
