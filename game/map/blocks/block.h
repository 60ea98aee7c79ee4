#pragma once

#include "game/map/blocks/block_info.h"
#include "game/map/blocks/block_skin.h"

class CGameCtnBlockUnit;
struct SDecalLayer;

// A block on a map: a variant of its model, its cell and direction, and the pieces and decals that were chosen for it.
class CGameCtnBlock : public CMwNod {
    MW_CLASS(CGameCtnBlock, CMwNod)

    static constexpr u32 kNone = 0xFFFFFFFF;

    CGameCtnBlock() = default;
    struct SPlace {
        GmNat3 Coord;
        u32 Dir = kNorth;
        u32 MobilIndex = 0, MobilVariantIndex = 0, VariantIndex = 0;
        bool IsGround = false, Editable = false;
    };
    CGameCtnBlock(CGameCtnBlockInfo& model, const SPlace& place, CGameCtnBlockSkin* skin = nullptr);
    ~CGameCtnBlock() override;
    CMwId* GetIdPtr() override;
    void CopySkinAndPropertiesFrom(const CGameCtnBlock& former); // copies the skin, special properties and event cards

    static constexpr u32 kRecordVersion = 6;
    // Reads or writes the block as maps store it. Blocks whose author is not stored get `defaultAuthor`.
    void ArchiveMapRecord(CClassicArchive& archive, CMwId mapCollection, CMwId defaultAuthor,
                          u32 version = kRecordVersion);

    // The block's model, which may be missing.
    void SetBlockModel(CGameCtnBlockInfo* model);
    CGameCtnBlockInfoVariant* GetVariant() const;
    CGameCtnBlockInfoMobil* GetMobilEntry() const; // the look that the block has; null if its variant lacks it
    bool IsKind(EBlockKind kind) const { return BlockInfo && BlockInfo->GetKind() == kind; }
    bool IsFreeClip() const { return IsKind(EBlockKind::FreeClip); }
    bool IsClip() const { return IsKind(EBlockKind::Clip) || IsFreeClip(); }
    bool IsTerrain() const { return BlockInfo && BlockInfo->IsTerrain(); }
    bool IsWayPoint(EWayPointType type) const { return BlockInfo && BlockInfo->WayPointType == type; }
    bool IsStart() const { return IsWayPoint(EWayPointType::Start); }
    bool IsStartFinish() const { return IsWayPoint(EWayPointType::StartFinish); }
    bool IsFinish() const;     // decided by the block's name if the model is missing
    bool IsCheckpoint() const; // decided by the block's name if the model is missing
    bool HasPodium() const { return BlockInfo && BlockInfo->PodiumInfo; }
    bool IsGenerator() const;
    bool IsConductorOrGenerator() const;
    CMwNodRef<CPlugCharPhySpecialProperty> GetCharPhySpecialProperty() const;
    CGameWaypointSpecialProperty* GetWaypointSpecialProperty() const;
    EMwParamResult UseCustomAnchor(); // gives the block a waypoint property of its own, which can be changed
    void UseDefaultAnchor() { WaypointSpecialProperty = {}; }

    // The block's units. Each unit is one cell of the block.
    CGameCtnBlockUnit* GetUnit(u32 index) const;
    u32 FindUnitByOffset(const GmNat3& offset) const; // index of the unit with this `Offset`; kNone if there is none
    u32 CountFlaggedUnits() const;

    // The place and direction of the block on the map.
    u32 GetClipFace() const; // the side of a neighbouring cell that a free clip closes; kNone if the block is no clip
    u32 GetEffectiveDir() const;
    GmIso4 GetLocation(const SCellGeometry& grid) const;
    GmIso4 GetSpawnLocation(const SCellGeometry& grid) const;
    SBlockBox GetPlacedBox() const;
    u32 GetBlockScriptId() const;

    // PickMobilVariant, PickDecal and SetDecal choose at random, by weights. They try three times at most to avoid
    // `unwanted`, so the result may still be one of these.
    u32 PickMobilVariant(std::span<const u32> unwanted = {}) const;
    u32 PickDecal(std::span<const u32> unwanted = {}) const; // kNone: the block is to have no decals
    void SetMobilVariantIndex(u32 index) { Flags.MobilVariantIndex = index & 63; }
    void SetDecal(CMwId typeId, u32 intensity, std::span<const u32> unwanted = {});
    // Returns how many sets of decals the model has for one of its mobils, or -1 if there is no such mobil. `variant`
    // and `entry` are values for Flags.VariantIndex and Flags.MobilVariantIndex.
    s32 CountDecalSets(u32 entry, u32 variant, CMwId typeId, u32 intensity) const;

    // What a scene shows of the block.
    void BuildMobils();
    void SetMobils(const CMwNodRef<CSceneMobil>& main, const CMwNodRef<CSceneMobil>& helper,
                   const std::array<CMwNodRef<CSceneMobil>, 4>& extras = {});
    void ReleaseMobils() { SetMobils({}, {}); }
    void SetMobilsVisible(bool isVisible);
    CSceneMobil* GetFirstMobil() const;
    void ApplySkin(); // shows the skin's values, such as `Text`, on the controls of the block

    // The deck of event cards that the author of the map has chosen for one unit of the block.
    struct SUnitCards {
        std::vector<SGameCtnIdentifier> EventCards;
        u32 UnitIndex = 0;

        void Archive(CClassicArchive& archive);
    };
    void SetIdentifierList(u32 unitIndex, std::vector<SGameCtnIdentifier> eventCards);
    const SUnitCards* FindIdentifierList(u32 unitIndex) const;

    struct SFlags { // stored in files as one 32-bit number
        u32 MobilIndex : 6 = 0;
        u32 MobilVariantIndex : 6 = 0;
        bool IsGround : 1 = false;
        bool Editable : 1 = false;
        bool IsPillar : 1 = false;
        bool HasSkinOrAuthor : 1 = false;
        bool HasReplacementUnits : 1 = false;
        bool HasDecal : 1 = false;
        bool HasIdentifierLists : 1 = false;
        bool HasCharPhySpecialProperty : 1 = false;
        bool HasWaypointSpecialProperty : 1 = false;
        u32 VariantIndex : 6 = 0;
        u32 Others : 5 = 0;
    } Flags;
    SGameCtnIdentifier Identifier;
    CMwNodRef<CGameCtnBlockSkin> Skin;
    CMwNodRef<CGameCtnBlockInfo> BlockInfo;
    CMwNodRef<CPlugCharPhySpecialProperty> CharPhySpecialProperty; // takes the place of the property that the model has
    CMwNodRef<CGameWaypointSpecialProperty> WaypointSpecialProperty;
    CFastArray<CMwNodRef<CGameCtnBlockUnit>> BlockUnits;
    CMwNodRef<CSceneMobil> Mobil, HelperMobil;
    std::array<CMwNodRef<CSceneMobil>, 4> ExtraMobils;
    std::shared_ptr<SDecalLayer> DecalInstance; // the block's decals in the scene; dropped when its mobils change
    CMwId DecalTypeId;
    u32 DecalIntensity = kNone, DecalIndex = kNone;
    GmNat3 Coord; // x and z may be -1: one cell outside the map
    ECardinalDir Dir = kNorth;
    CMwId AppliedTerrainModifierId;
    std::vector<SUnitCards> IdentifierLists;
    bool IsOldFormat = false;
    bool IsCovered = false; // another block stands on this block of terrain
    s32 SceneIndex = -1;
    bool IsTopClip = false, IsBottomClip = false;

private:
    template <class T> void ReadOldPlace(CClassicArchive& archive);
    void SetOldFlags(u32 flags);
    void ArchiveAuthorAndSkin(CClassicArchive& archive);
    bool CanHaveAnchor() const { return BlockInfo && BlockInfo->WaypointSpecialProperty; }
    EGameCollection GetCollection() const { return GetCollectionIndex(Identifier.Collection); }
    u32 GetMobilIndex() const { return Flags.MobilIndex; }

    CMwId m_ScriptId; // GetIdPtr returns a pointer to it
};

// A cell that a block covers: where it lies, its clips, and where pylons may stand. All this is turned with the block.
class CGameCtnBlockUnit : public CMwNod {
    MW_CLASS(CGameCtnBlockUnit, CMwNod)

    CGameCtnBlockUnit() = default;
    CGameCtnBlockUnit(CGameCtnBlock& block, CGameCtnBlockUnitInfo& model, const GmNat3& offset);

    CMwNodRef<CGameCtnBlockInfoClip> GetClip(u32 side) const;
    void SetClip(u32 side, const CMwNodRef<CGameCtnBlockInfoClip>& clip);
    GmNat3 GetAbsoluteCoord() const;
    bool TestPlacePylon(u32 place) const { return place < 8 && PlacePylons >> place & 1; }
    bool TestAcceptPylon(u32 place) const { return place < 8 && AcceptPylons >> place & 1; }
    void SetPlacePylons(u32 modelMask) { PlacePylons = TurnPylonMask(modelMask); }
    void SetAcceptPylons(u32 modelMask) { AcceptPylons = TurnPylonMask(modelMask); }
    bool HasReplacement() const { return BlockUnitModel && BlockUnitModel->ReplacementBlockInfo; }
    CGameCtnBlockInfoVariant::EGroundLevel GetSideStatus(u32 clipSide) const;

    CGameCtnBlock* Block = nullptr; // null once the block is gone
    CMwNodRef<CGameCtnBlockUnitInfo> BlockUnitModel;
    std::array<CMwNodRef<CGameCtnBlockInfoClip>, 4> Clips; // in the order of the map's directions, not of the block's
    CMwNodRef<CGameCtnBlockInfoClip> TopClip, BottomClip;
    GmNat3 Offset;
    // Bit masks of places for pylons, two at each side of the cell: where the block wants pylons below it, and where it
    // lets those of other blocks pass.
    u32 PlacePylons = 0, AcceptPylons = 0;

private:
    u32 TurnPylonMask(u32 modelMask) const;
};
