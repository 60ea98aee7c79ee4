#pragma once

#include "core/nod.h"

class CGameCtnEditorCommon;

// Replaces the editor's camera by `camera`, which flies freely, because small things are edited from close by. `camera`
// starts with the same view, and is created if it is null.
void StartFlying(const CGameCtnEditorCommon& editor, CMwNodRef<CGameControlCameraFree>& camera);
void StopFlying(const CGameCtnEditorCommon& editor, const CMwNodRef<CGameControlCameraFree>& camera);
