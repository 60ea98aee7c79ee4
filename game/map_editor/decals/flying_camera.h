#pragma once

#include "core/nod.h"

class CGameCtnEditorCommon;

// Small things are edited from close by: `camera` starts where the editor's camera is, and takes its place. If it is
// null, it is made.
void StartFlying(const CGameCtnEditorCommon& editor, CMwNodRef<CGameControlCameraFree>& camera);
void StopFlying(const CGameCtnEditorCommon& editor, const CMwNodRef<CGameControlCameraFree>& camera);
