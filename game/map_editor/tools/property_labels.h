#pragma once

#include "game/hud/name_labels.h"

class CGameCtnBlock;
class CGameCtnEditorCommon;

// Shows a label over each block that has a tag as a waypoint, while the properties of blocks are edited. The label
// tells this tag, and the order if there is one.
class CPropertyLabels {
public:
    // `editor` must have an application, a scene and a camera
    explicit CPropertyLabels(const CGameCtnEditorCommon& editor);
    void Update(); // called in each frame

    struct SLabel {
        CMwNodRef<CGameCtnBlock> Block;
        SHud3dMarker* Marker;
    };
    const std::vector<SLabel>& GetLabels() const { return m_Labels; }

private:
    const CGameCtnEditorCommon& m_Editor;
    const CMwNodRef<CNameLabels> m_Hud;
    std::vector<SLabel> m_Labels;
};
