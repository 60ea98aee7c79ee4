#pragma once

class CControlContainer;
class CGameCtnEditorCommon;

// The controls of the map editor's screen, by their names: what each is bound to, when it is pressed, and when it is
// there.
void BindEditorControls(CControlContainer& screen, CGameCtnEditorCommon& editor, bool isSimple);
void ShowEditorModes(CControlContainer& screen, const CGameCtnEditorCommon& editor);
