#pragma once

#include "core/nod.h"

class CGameCtnEditorCommon;

// What is small is edited from close by: the camera flies from where the editor's is, and takes its place. One that is
// not there yet is made.
void StartFlying(const CGameCtnEditorCommon& editor, CMwNodRef<CGameControlCameraFree>& camera);
void StopFlying(const CGameCtnEditorCommon& editor, const CMwNodRef<CGameControlCameraFree>& camera);
