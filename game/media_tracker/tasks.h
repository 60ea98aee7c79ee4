#pragma once

#include "game/editors/editor.h"

// The tasks for which the editor of cut scenes interrupts its run. After each task, the editor runs again. The table in
// tasks.cpp has the function of each task.
namespace MediaTask {
constexpr EEditorStatus DestroyKeys{ 12 }, ComputeShadows{ 17 }, ShootVideo{ 18 }, ShootPicture{ 19 }, Preview{ 20 },
    RecordGhost{ 24 }, EditEffectScript{ 26 }, EditClipScript{ 31 }, ChooseImage{ 100 }, ChooseSound{ 101 },
    ChooseSkin{ 102 }, ShootCameraMap{ 103 }, ExportClip{ 104 };
}
CMwRoutine ExportClipToChosenFile(CMwNodRef<CGameCtnZizuzUzeveda> editor); // defined in clip_dialogs.cpp
