#pragma once

#include "game/map_editor/placement/placement.h"

// A variant of a block model takes shape on the edited map: cube by cube, with the clips that connect it to others and
// the pylons that hold it up. After each change it stands there anew. What cannot be is refused with a message, and
// nothing changes. The map is as it was when this ends.
class CBlockEditor {
public:
    CBlockEditor(CGameCtnEditorCommon& editor, CGameCtnBlockInfo& model); // where the editor's preview is
    CBlockEditor(const CBlockEditor&) = delete;
    ~CBlockEditor();

    // What the place mode is for. False when nothing has changed.
    bool Toggle(const GmNat3& cell, u32 dir);
    bool IsCube(const GmNat3& cell) const { return GetUnitAt(cell); }

    // Above all else, so that one sees which pylons pass. Only where they are edited.
    void PlaceFootprint();
    bool RemoveFootprint(); // true when there was one

    // The clip or pylon that is placed.
    void ChooseNextModel();
    using FModels = std::vector<CMwNodRef<CGameCtnBlockInfo>>;
    FModels ListClips() const; // by their names
    FModels ListPylons() const;

private:
    using FCells = std::vector<GmNat3>;
    GmNat3 GetCell(const CGameCtnBlockUnitInfo& unit) const;
    CGameCtnBlockUnitInfo* GetUnitAt(const GmNat3& cell) const; // null for what is not the block's
    bool IsFree(const GmNat3& cell) const;
    bool Refuse(const char16_t* reason) const; // false
    void PlaceAgain();

    bool ToggleCubes(const GmNat3& cell);
    FCells GetCellsToggledWith(const GmNat3& cell) const;
    const char16_t* FindObstacle(const FCells& cells) const; // null for none
    void FitUnits();
    void TakeGround();
    void Warn() const;

    bool ToggleClip(const GmNat3& cell, u32 dir);
    bool TogglePylon(const GmNat3& cell, u32 dir);
    bool LetPylonsPass(const GmNat3& cell, u32 dir); // or no more

    CGameCtnEditorCommon& m_Editor;
    const CMwNodRef<CGameCtnBlockInfo> m_Model;
    const CMwNodRef<CGameCtnBlockInfoVariant> m_Variant;
    const GmNat3 m_Origin;
    CMwNodRef<CGameOutlineBox> m_Outline;
    CMwNodLink<CGameCtnBlock> m_Footprint;
};

// What the number keys do meanwhile: each has a place mode, and again its next model. The last one takes the icon.
void UseBlockEditorKey(CGameCtnEditorCommon& editor, u32 key);
