#pragma once

#include "core/gm/gm.h"
#include "game/map/blocks/auto_terrain.h"
#include "game/map/blocks/block_info_mobil.h"
#include "game/map/blocks/column_finder.h"
#include "game/map/terrain/block_unit_info.h"

// The kind of a block model, on which the rules for neighbours depend.
enum class EBlockKind : u32 { Classic, Flat = 2, Frontier, Transition, Road, Clip, FreeClip, Pylon, RectAsym, Slope };

enum class EPhysicsModTrigger : u32 { PlusZ, PlusY, PlusX, MinusZ, MinusY, MinusX };
template <>
inline constexpr SMwEnum EnumOf<EPhysicsModTrigger> = { "PhysicsModTriggerType",
                                                        { "InsideToOutside_Z+", "InsideToOutside_Y+",
                                                          "InsideToOutside_X+", "InsideToOutside_Z-",
                                                          "InsideToOutside_Y-", "InsideToOutside_X-" } };

enum class EVariantBaseRole : u32 { Inherit, None, Conductor, Generator };
template <>
inline constexpr SMwEnum EnumOf<EVariantBaseRole> = { "VariantBaseType",
                                                      { "Inherit", "None", "Conductor", "Generator" } };

struct SBlockBox {
    GmInt3 Min, Max;

    void Add(const GmInt3& cell);
    bool operator==(const SBlockBox&) const = default;
};

// Returns where a cell of a block lies when the block is turned, counted from the block's lowest corner.
GmInt3 RotateUnitOffset(const GmInt3& offset, const GmNat3& blockSize, u32 dir);

// One shape of a block model: the cells that it covers, and the objects that show them. A slot holds the objects that
// may show the same piece. A placed block names a slot and one of its objects.
class CGameCtnBlockInfoVariant : public CMwNod {
    MW_CLASS(CGameCtnBlockInfoVariant, CMwNod)

    using MobilSlot = CFastBuffer<CMwNodRef<CGameCtnBlockInfoMobil>>;
    static constexpr u32 kNone = 0xFFFFFFFF;

    CGameCtnBlockInfoVariant();

    // Cells. Null if there is no such cell.
    CGameCtnBlockUnitInfo* GetUnit(u32 index) const;
    CGameCtnBlockUnitInfo* FindUnitAt(const GmNat3& offset) const;
    CGameCtnBlockUnitInfo& AddUnit(const GmNat3& offset = {});
    virtual void ClearUnits()
    {
        BlockUnitInfos.clear();
        ResetFinders();
    }
    bool HasTooManyUnits() const { return BlockUnitInfos.size() > 300; }
    u32 GetColumnHeight(u32 x, u32 z) const;
    bool HasTerrainModifierUnits() const;
    CGameCtnBlockUnitInfo* FindFirstReplacementUnit() const;
    bool IsReplacedBy(const CGameCtnBlockInfo& replacedModel, u32 ownDir, u32 replacedDir) const;
    bool HasPillarUnits() const;
    bool HasPillarUnitAt(u32 x, u32 z) const;
    CGameCtnBlockUnitInfo* FindFirstClipUnit() const; // returns the first cell that has a clip on its north side
    void ApplyZoneId(CMwId id);

    // Whether a cell lies below the ground, on it, above it, or in a slope.
    enum EGroundLevel : u32 { kBelow, kOnGround, kAbove, kInSlope, kUndefined };
    virtual EGroundLevel GetGroundLevelAt(const GmInt3& offset) const = 0;
    virtual EGroundLevel GetUnitGroundLevel(u32 index) const = 0;
    virtual bool HasGroundLevelUnitAt(u32 x, u32 z) const = 0;
    // Returns the ground level of the cell beyond a clip, or kUndefined if there is no clip on that side.
    EGroundLevel GetNeighbourGroundLevel(const GmNat3& offset, u32 clipSide) const;
    virtual bool IsPartUnderground() const { return false; }
    virtual bool IsAllUnderground() const { return false; }
    virtual bool IsGround() const = 0;

    // The objects that show the block in a scene.
    const MobilSlot* GetMobilSlot(u32 slot) const;
    CGameCtnBlockInfoMobil* GetMobilEntry(u32 slot, u32 entry) const; // returns the first one if `entry` is too large
    CSceneMobil* GetMobil(u32 slot, u32 entry) const;
    bool HasMobils() const;
    void ResetMobilSlots(u32 count);
    void GrowMobilSlots(u32 count);
    // `nod` may be a mobil, or a solid, for which a mobil is made. Other objects are ignored.
    void AddMobil(u32 slot, CMwNod* nod);
    void SetMobil(u32 slot, u32 entry, CMwNod* nod);
    void RemoveMobil(u32 slot, u32 entry);

    // The cells of a placed block, which is turned to `dir`.
    GmInt3 GetRotatedUnitOffset(u32 index, u32 dir) const;
    SBlockBox GetRotatedBox(u32 dir) const;
    SBlockBox GetPlacedBox(const GmInt3& cell, u32 dir) const;
    std::vector<u32> GetAllowedDirs(u32 dir) const; // the directions to try for a block that is to face `dir`
    bool IsSingleColumn() const { return Size.x == 1 && Size.z == 1; }
    bool IsObsoleteOrFake() const { return VariantFlags.IsObsoleteVariant || VariantFlags.IsFakeReplacement; }

    void UpdateDerived(EBlockKind kind);       // to be called after the cells or the ground have changed
    CMwNodRef<CPlugSolid> TakeLegacyTrigger(); // returns null if the variant has no trigger in the old form

    CFastArray<CMwNodRef<CGameCtnBlockUnitInfo>> BlockUnitInfos;
    CFastArray<MobilSlot> MobilSlots;
    CMwNodRef<CSceneMobil> HelperMobil, FacultativeHelperMobil;
    CMwNodRef<CPlugSolid> WayPointTriggerSolid, PhysicsModTriggerSolid, ScreenInteractionTriggerSolid;
    EPhysicsModTrigger PhysicsModTriggerType = EPhysicsModTrigger::PlusZ;
    CMwNodRef<CSceneMobil> LegacyTrigger; // the trigger of an old file, until the block model takes it over
    GmIso4 SpawnLoc;
    struct SSymmetries { // which of the symmetries in EBlockSymmetry the variant has, in their order
        bool H = false, V = false, D1 = false, D2 = false;

        bool HasAny() const { return H || V || D1 || D2; }
        // A mirror that swaps East and West shows a block that faces `dir`. Returns the direction in which the block
        // itself looks like this image, or `dir` if it has no symmetry.
        u32 MirrorDir(u32 dir) const;
        void Archive(CClassicArchive& archive);
    };
    // the symmetries that the model's author has set; UpdateDerived removes those that the cells lack
    SSymmetries ManualSymmetries;
    EAllowedDirs MultiDir = EAllowedDirs::Same;
    u32 SymmetricalVariantIndex = kNone;
    ECardinalDir CardinalDir = kNorth; // where the symmetrical variant faces while this one faces North
    EVariantBaseRole VariantBaseType = EVariantBaseRole::Inherit;
    struct SFlags {
        bool IsObsoleteVariant : 1 = false;
        bool IsFakeReplacement : 1 = false;
        bool AutoChangeVariantOff : 1 = false;
        bool DontPlaySound1 : 1 = false;
        bool DontPlaySound2 : 1 = false;
        u16 Others : 11 = 0;
    } VariantFlags;
    CFastString Name;

    // Set by UpdateDerived:
    SSymmetries VolumeSymmetries; // the symmetries of the cells with their clips
    EBlockKind Kind = EBlockKind::Classic;
    GmNat3 Size{ 1, 1, 1 };
    SBlockBox OffsetBoundingBox; // may also contain the cells that clips lead to, and the ground
    bool HasFreeClips = false;

protected:
    void CopyFrom(const CGameCtnBlockInfoVariant& source);
    virtual void ExtendBoxWithAutoTerrains() {}
    virtual void ResetFinders() { m_UnitFinder.Reset(); }
    std::span<const CColumnFinder::SPlace> FindColumn(u32 x, u32 z) const
    {
        return m_UnitFinder.Find(BlockUnitInfos, x, z);
    }

private:
    friend class CGameCtnBlockInfo; // reads cells and objects from its own chunks in old files
    void ArchiveUnits(CClassicArchive& archive);
    void ArchiveMobils(CClassicArchive& archive);
    void ArchiveTriggers(CClassicArchive& archive);
    struct SCell {
        GmNat3 Offset;
        bool HasClips; // true if the cell has a clip on at least one of its four sides
    };
    SSymmetries ComputeSymmetries(const std::vector<SCell>& cells) const;
    void SetHelperMobil(CMwNod* nod);
    void SetFacultativeHelperMobil(CMwNod* nod);
    template <u32 slot> const MobilSlot& GetMobils() const
    {
        static const MobilSlot s_Empty;
        return slot < MobilSlots.size() ? MobilSlots[slot] : s_Empty;
    }
    template <u32 slot> void AddMobilTo(CMwNod* nod) { AddMobil(slot, nod); }
    template <u32 slot> void RemoveMobilFrom(u32 entry) { RemoveMobil(slot, entry); }

    mutable CColumnFinder m_UnitFinder;
};

enum class EAutoTerrainPlace : u32 { Auto, Force, DoNotPlace, DoNotDestroy };
template <>
inline constexpr SMwEnum EnumOf<EAutoTerrainPlace> = { "EnumAutoTerrainPlaceType::",
                                                       { "Auto", "Force", "DoNotPlace", "DoNotDestroy" } };

// A shape that stands on the ground, with the ground that it needs.
class CGameCtnBlockInfoVariantGround : public CGameCtnBlockInfoVariant {
    MW_CLASS(CGameCtnBlockInfoVariantGround, CGameCtnBlockInfoVariant)

    void ClearUnits() override;
    EGroundLevel GetGroundLevelAt(const GmInt3& offset) const override;
    EGroundLevel GetUnitGroundLevel(u32 index) const override;
    bool HasGroundLevelUnitAt(u32 x, u32 z) const override;
    bool IsPartUnderground() const override;
    bool IsGround() const override { return true; }
    void CopyFromGround(const CGameCtnBlockInfoVariantGround& source, EBlockKind kind);

    CGameCtnAutoTerrain* FindAutoTerrainAt(s32 x, s32 z) const;
    CGameCtnAutoTerrain* FindRotatedAutoTerrainAt(s32 x, s32 z, u32 dir) const;
    void ClearAutoTerrains();
    bool IsAutoTerrainOverUnit(const CGameCtnAutoTerrain& terrain) const;
    struct SUnitSide {
        u32 Unit = kNone, Side = kNone;
    };
    // Returns the unit and the side of a clip that leads to `terrain`, or kNone for both.
    SUnitSide FindClipForAutoTerrain(const CGameCtnAutoTerrain& terrain) const;
    bool HasMixedUnderground() const;
    bool HasRaisedAutoTerrain() const;
    bool HasAutoTerrainZones() const;
    u32 GetFirstGroundLevelUnit() const;
    CMwId GetAutoTerrainZoneId() const; // unassigned unless there is exactly one AutoTerrain
    CMwId GetFirstAutoTerrainZoneId() const;
    bool ShouldPlaceAutoTerrain(bool allowAuto) const;

    CFastBuffer<CMwNodRef<CGameCtnAutoTerrain>> AutoTerrains;
    s32 AutoTerrainHeightOffset = 0;
    EAutoTerrainPlace AutoTerrainPlaceType = EAutoTerrainPlace::Auto;
    bool AutoTerrainWithFrontiers = false;
    SBlockBox AutoTerrainBox; // the box around the offsets of AutoTerrains, set by UpdateDerived

protected:
    void ExtendBoxWithAutoTerrains() override;
    void ResetFinders() override;

private:
    friend class CGameCtnBlockInfo;
    void ArchiveAutoTerrains(CClassicArchive& archive);

    mutable CColumnFinder m_TerrainFinder;
};

// The shape of a block that stands in the air.
class CGameCtnBlockInfoVariantAir : public CGameCtnBlockInfoVariant {
    MW_CLASS(CGameCtnBlockInfoVariantAir, CGameCtnBlockInfoVariant)

    void OnArchiveRead() override { ConvertPillars(); }
    EGroundLevel GetGroundLevelAt(const GmInt3&) const override { return GetUnitGroundLevel(0); }
    EGroundLevel GetUnitGroundLevel(u32 index) const override;
    bool HasGroundLevelUnitAt(u32, u32) const override { return false; }
    bool IsAllUnderground() const override;
    bool IsGround() const override { return false; }
    void CopyFromAir(const CGameCtnBlockInfoVariantAir& source, EBlockKind kind);
    void ConvertPillars(); // makes the first cell name the pillar that an old file names for the whole variant

    CMwNodRef<CGameCtnBlockInfo> PillarsForCompatibility;
};
