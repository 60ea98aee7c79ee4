#pragma once

#include "core/text/text.h"

class CGameCtnEditorCommon;
class CGameCtnMacroBlockInfo;

// What scripts would save is saved only when the user says so. Names that lead out of the folder are not even asked
// about.
void AskSaveMapFromScript(CGameCtnEditorCommon& editor, const CFastStringInt& fileName, const CFastStringInt& path);
void AskSaveMacroblockFromScript(CGameCtnEditorCommon& editor, CGameCtnMacroBlockInfo& macroblock);
