#pragma once

class CGameCtnEditorCommon;

// Each frame: what the cursor shows of the next edit, and whether that is possible.
void UpdateCursor(CGameCtnEditorCommon& editor);
void HideCursor(CGameCtnEditorCommon& editor);
