#pragma once

#include "core/commands/routine.h"

class CGameCtnApp;
class CGameCtnEditorCommon;

// What follows a task that an editor cannot do alone: the editor goes on, a test drive begins, or the user leaves the
// editor. The editor rests during the task. It asks for a task by its status: see the table in editor_loop.cpp.
enum class EAfterTask { GoOn, Play, Leave };
using FEditorTask = CMwRoutineOf<EAfterTask>;

FEditorTask ShowMapSettingsMenu(CGameCtnApp& app); // defined in additional_menu.cpp
FEditorTask ChooseMapType(CGameCtnApp& app);
FEditorTask ShowCutScenesDialog(CGameCtnApp& app); // defined in cut_scenes.cpp
FEditorTask SaveMacroblock(CGameCtnApp& app);      // defined in macroblocks.cpp

CGameCtnEditorCommon* GetMapEditor(const CGameCtnApp& app); // null: another editor runs, or none
