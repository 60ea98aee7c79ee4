#pragma once

class CControlContainer;
class CGameCtnEditorCommon;

// Binds the controls of the map editor's screen, which are found by their names, to members of the editor.
void BindEditorControls(CControlContainer& screen, CGameCtnEditorCommon& editor, bool isSimple);
// Updates which controls are pressed and which are shown.
void ShowEditorModes(CControlContainer& screen, const CGameCtnEditorCommon& editor);
