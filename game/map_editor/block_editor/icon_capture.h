#pragma once

#include "game/map_editor/placement/placement.h"

class CPlugFileImg;
class CPlugTree;
struct SGameCtnCollectorIcon;

// How a block or macroblock is seen for its icon: from above a corner, as large as it can be.
struct SIconView {
    GmIso4 Location;
    GmBoxAligned Box; // that the camera shows, from there
};
SIconView GetIconView(std::span<const GmVec3> points, const GmVec3& target, u32 quarterTurns, u32 size);

std::unique_ptr<SGameCtnCollectorIcon> MakeIcon(const CPlugFileImg& picture);

// While the user looks at the icon of what he has made on the map: the block model that he edits, or the macroblock
// that he saves. All else is hidden.
class CIconCapture {
public:
    static constexpr u32 kSize = 128;
    explicit CIconCapture(CGameCtnEditorCommon& editor);
    CIconCapture(const CIconCapture&) = delete;
    ~CIconCapture();

    CSceneCamera& GetCamera() const;
    void Rotate(); // by a quarter
    void Store();  // a model without picture keeps what it has

private:
    bool IsSubject(const CGameCtnBlock& block) const;
    void ShowBlocks();
    void ShowClips() const;
    void ShowItems();
    void AddPoints(const CPlugTree& tree, const GmIso4& place);
    void Aim() const;
    void SwapLight();

    CGameCtnEditorCommon& m_Editor;
    const CMwNodRef<CGameCtnCollector> m_Subject;
    const CMwNodRef<CSceneCamera> m_Camera;
    CellKeys m_Selected;
    std::vector<GmVec3> m_Points; // that the picture has to show
    // Neutral until it is swapped with the light of the map, and then that.
    struct {
        bool SceneFlagA = false;
        std::array<float, 6> EnvValues = { 0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f };
    } m_Light;
};

// A screen without the dialog, or nobody to see it, has no icon to offer: then what follows it comes at once.
void TakeIcon(CGameCtnEditorCommon& editor);
void RotateIcon(CGameCtnEditorCommon& editor);
void SaveIcon(CGameCtnEditorCommon& editor); // a macroblock is then saved with it
void CancelIcon(CGameCtnEditorCommon& editor);
