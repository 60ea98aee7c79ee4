#pragma once

#include "game/map_editor/editor_common.h"

class CGameControlCameraFree;

// The dialog in which the user chooses from where the picture of the map is taken. The user flies to that place, and
// sees a preview of the picture.
class CThumbnailCameraDialog {
public:
    CThumbnailCameraDialog(CGameCtnEditorCommon& editor, CControlBase* frame);
    CThumbnailCameraDialog(const CThumbnailCameraDialog&) = delete;
    ~CThumbnailCameraDialog();

    void OnInputEvent(const SInputValue& event) const;
    void StoreCameraInMap() const;

private:
    CGameCtnEditorCommon& m_Editor;
    const CMwNodLink<CControlBase> m_Frame;
    const CMwNodRef<CGameControlCameraFree> m_Camera;
};
