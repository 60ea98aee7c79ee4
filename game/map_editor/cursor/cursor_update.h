#pragma once

class CGameCtnEditorCommon;

// To be called in each frame: shows at the cursor what the next edit would do, and whether that is possible.
void UpdateCursor(CGameCtnEditorCommon& editor);
void HideCursor(CGameCtnEditorCommon& editor);
