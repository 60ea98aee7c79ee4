#pragma once

#include "core/commands/routine.h"

class CGameCtnEditorCommon;

// While the map editor waits, its user writes a script that runs beside it. Afterwards it runs as it is now.
CMwRoutine CreatePlugin(CGameCtnEditorCommon& editor);
CMwRoutine EditPlugin(CGameCtnEditorCommon& editor); // CGameCtnEditorCommon::PluginToEdit
CMwRoutine EditMapType(CGameCtnEditorCommon& editor);
