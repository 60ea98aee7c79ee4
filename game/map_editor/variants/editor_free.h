#pragma once

#include "game/map_editor/editor_common.h"
#include "game/map_editor/variants/edit_request.h"

// The editor in which users build whatever fits on the map.
class CGameCtnEditorFree : public CGameCtnEditorCommon {
    MW_CLASS(CGameCtnEditorFree, CGameCtnEditorCommon)

    explicit CGameCtnEditorFree(EMapEditor kind = EMapEditor::Free, u8 features = kOffZoneFeature);
    void HandleEditEvent(SGameCtnEditEvent& event) override;

private:
    SPlacingButtons m_Held; // the inputs that were held at the last event
};
