#pragma once

#include "core/nod.h"

class CGameCtnEditorCommon;

// Replaces the editor's camera by a free one, because small things are edited from close by. `camera` starts with the
// same view. If it is null, it is created.
void StartFlying(const CGameCtnEditorCommon& editor, CMwNodRef<CGameControlCameraFree>& camera);
void StopFlying(const CGameCtnEditorCommon& editor, const CMwNodRef<CGameControlCameraFree>& camera);
