#pragma once

#include "core/id.h"
#include "game/editors/outline_box.h"
#include "game/map/blocks/block_info.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map_editor/parts.h"

// What the user can do at the cursor, which decides the cursor's colour: the first field that is true counts. Shown and
// CanPlace only count if both are true.
struct SGameCtnCursorFeedback {
    bool Neutral = false; // a click would place nothing
    bool Pick = false;
    bool Erase = false;
    bool Multi = false; // true while the user edits the model of a block
    bool CopyPaste = false;
    bool Shown = false; // false if the user has no blocks of this model left
    bool CanPlace = false;
    bool CanJoin = false; // the road that the user places can join the road or slope under the cursor
};

// Shows in the map editor's scene what the next edit is about: its cells and their footprint, the block that would
// stand there, and which way it is turned. In each frame, the editor calls SetTarget first, and then the functions for
// the parts that are to be seen. These functions only rebuild what has changed, and move the rest.
class CGameCtnCursor : public CMapEditorCursor {
    MW_CLASS(CGameCtnCursor, CMwNod)

    explicit CGameCtnCursor(float heightOffset = 0);
    ~CGameCtnCursor() override;
    void EnterScene(CGameScene* scene) override;

    // Positions and directions. GetLocation returns the place of the cursor in the world, moved by `offset` cells. If
    // `dir` is kNoDir, the result has the cursor's direction.
    GmIso4 GetLocation(const GmInt3& offset = {}, u32 dir = kNoDir) const;
    // Returns where the cursor would be after one step. `dir` is relative to the camera, which is turned by
    // `cameraTurns` quarter turns.
    SGameCtnSubCell GetStepTarget(u32 dir, u32 cameraTurns) const;
    static GmInt3 GetRotatedOffset(const GmInt3& offset, u32 dir);

    // What the cursor shows. Without a model it shows only a box.
    struct STarget {
        CMwNodRef<CGameCtnBlockInfo> Model;
        bool IsGround = true;
        u32 VariantIndex = CGameCtnBlockInfoVariant::kNone;
        u32 Dir = kNorth;
    };
    bool SetTarget(STarget target); // false if the cursor already shows the same target at the same place
    void SetCheckColor(const SGameCtnCursorFeedback& feedback);

    // The functions down to SetBoxFromObject change the shape and the place of the cursor's box. If a model is larger
    // than the map, the box covers one cell.
    void UpdateBlockBox(const GmNat3& mapSize, bool withTerrain);
    void UpdateColumnBox(u32 bottom, u32 height);
    void UpdateTerrainBox();
    void SetUnitBox() { UpdateColumnBox(Place.Coord.y, 1); }
    void UpdateRangeBox(const GmNat3& cursorCell, const GmNat3& lowCell, const GmNat3& highCell);
    void SetBoxFromObject(const CSceneMobil* object);
    void UpdateShadow(s32 heightAboveGround); // in cells
    void UpdateBlockMobil();
    void UpdateHelperMobil(std::span<const CGameCtnMacroBlockInfo::SItem> items = {});

    // The parts of the cursor. Hide remembers which were visible, and Show brings them back.
    enum EPart { BlockPart, BlockHelperPart, BoxPart, ShadowPart, PickerPart, PickerHelperPart, ArrowPart };
    using PartFlags = std::array<bool, 7>;
    PartFlags GetVisibleParts() const;
    void SetPartsVisible(const PartFlags& parts);
    bool IsAnyPartShown() const;
    void Show();
    void Hide();
    void ShowModel(bool isShown); // shows the model in the cursor, or only the cursor's box
    CGameOutlineBox& GetCursorBox() const { return *CursorBox; }

    CMwNodRef<CSceneMobil> PickerMobil, PickerHelperMobil; // always null, because no code sets them
    CMwId PickedName;

private:
    CSceneMobil& GetBoxMobil() const { return *CursorBox->Mobil; }
    CSceneMobil* GetMobil(u32 part) const;
    const CGameCtnBlockInfoVariant* GetVariant() const;
    bool HasTooMuchToShow(const CGameCtnBlockInfoVariant& variant) const;

    struct SBoxPlace {
        GmNat3 Size{ 1, 1, 1 };
        GmInt3 Offset;
        bool operator==(const SBoxPlace&) const = default;
    };
    void PlaceBox(const SBoxPlace& place, std::optional<u32> dir = {}); // a box with a direction has an arrow
    bool StoreBoxPlace(const SBoxPlace& place); // remembers `place`; returns whether the box needs new faces and edges
    void DrawFootprint(const CGameCtnBlockInfoVariant& variant) const;
    void DrawSubCell() const;
    void AddClipMarkers(CSceneMobil& mobil, const CGameCtnBlockInfoVariant& variant, bool usesClipsAsMarkers) const;

    ECardinalDir GetDir() const { return ECardinalDir(Place.Yaw.Dir); }
    void SetDir(ECardinalDir dir) { Place.Yaw.Dir = dir % 4; }
    void SetSubdivFactors(GmNat3 factors);
    void SetSubdiv(GmNat3 part);

    CMwNodRef<CGameOutlineBox> CursorBox;
    CMwNodRef<CPlugTree> CursorBoxShadow, DirectionalArrow;
    CMwNodRef<CSceneMobil> BlockMobil, BlockHelperMobil;
    GmColor CanPlaceColor{ 0.05f, 0.17f, 0.05f }, CanJoinColor{ 0.05f, 0.05f, 0.17f };
    GmColor CannotPlaceNorJoinColor{ 0.17f, 0.05f, 0.05f }, NothingToDoColor{ 0.05f, 0.05f, 0.05f };

    // The cursor is drawn m_Lift above the floor of its cell. The cursor's shadow is drawn m_Lift + m_ShadowExtraLift
    // above the ground.
    const float m_Lift, m_ShadowExtraLift;
    GmNat3 m_BoxSize{ 1, 1, 1 };
    SBoxPlace m_LastBox;
    STarget m_Target;
    std::optional<SGameCtnSubCell> m_DrawnAt; // where the cursor is drawn; empty while it is hidden
    bool m_IsBlockDirty = true, m_IsHelperDirty = true, m_IsBoxDirty = true, m_IsShadowDirty = true;
    bool m_IsShown = true;
    // Which parts were visible before the cursor was hidden.
    PartFlags m_PartsBeforeHiding = { true, true, true, true, true, true, true };
};
