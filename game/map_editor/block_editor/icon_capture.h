#pragma once

#include "game/map_editor/placement/placement.h"

class CPlugFileImg;
class CPlugTree;
struct SGameCtnCollectorIcon;

// How a block or macroblock is seen for its icon: from above a corner, as large as it can be.
struct SIconView {
    GmIso4 Location;
    GmBoxAligned Box; // the part of the scene that the icon shows, relative to Location
};
SIconView GetIconView(std::span<const GmVec3> points, const GmVec3& cameraPosition, u32 quarterTurns, u32 size);

std::unique_ptr<SGameCtnCollectorIcon> MakeIcon(const CPlugFileImg& picture);

// Exists while the user looks at the icon of the block model that is edited, or of the macroblock that is saved. All
// else on the map is hidden meanwhile.
class CIconCapture {
public:
    static constexpr u32 kSize = 128;
    explicit CIconCapture(CGameCtnEditorCommon& editor);
    CIconCapture(const CIconCapture&) = delete;
    ~CIconCapture();

    CSceneCamera& GetCamera() const;
    void Rotate(); // turns the view by a quarter turn
    void Store();  // renders the icon and gives it to the model; without a renderer, the model keeps its former icon

private:
    bool IsSubject(const CGameCtnBlock& block) const;
    void UnhideSubjectBlocks();
    void UnhideSubjectClips() const;
    void UnhideSubjectItems();
    void AddPoints(const CPlugTree& tree, const GmIso4& place);
    void Aim() const;
    void SwapLight();

    CGameCtnEditorCommon& m_Editor;
    const CMwNodRef<CGameCtnCollector> m_Subject;
    const CMwNodRef<CSceneCamera> m_Camera;
    CellKeys m_Selected;
    std::vector<GmVec3> m_Points; // the points that the picture has to show
    // A neutral light, which is swapped with the light of the map for as long as the icon is shown.
    struct {
        bool SceneFlagA = false;
        std::array<float, 6> EnvValues = { 0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f };
    } m_Light;
};

// Shows the icon to the user. If no screen can show it, the icon is saved at once.
void BeginIconCapture(CGameCtnEditorCommon& editor);
void RotateIcon(CGameCtnEditorCommon& editor);
void SaveIcon(CGameCtnEditorCommon& editor); // if the icon is for a macroblock, the user then chooses a file for it
void CancelIcon(CGameCtnEditorCommon& editor);
