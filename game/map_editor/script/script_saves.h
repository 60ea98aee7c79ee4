#pragma once

#include "core/text/text.h"

class CGameCtnEditorCommon;
class CGameCtnMacroBlockInfo;

// Save what a script wants to save, but only if the user agrees. Names that lead out of the user's folder for maps or
// macroblocks are refused without a question.
void AskSaveMapFromScript(CGameCtnEditorCommon& editor, const CFastStringInt& fileName, const CFastStringInt& path);
void AskSaveMacroblockFromScript(CGameCtnEditorCommon& editor, CGameCtnMacroBlockInfo& macroblock);
