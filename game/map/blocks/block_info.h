#pragma once

#include "game/map/blocks/block_info_variant.h"
#include "game/map/collector.h"

#include <unordered_set>

enum class EWayPointType : u32 { Start, Finish, Checkpoint, None, StartFinish, InsideToOutsideZ, InsideToOutsideY };
template <>
inline constexpr SMwEnum EnumOf<EWayPointType> = { "EWayPointType::",
                                                   { "Start", "Finish", "Checkpoint", "None", "StartFinish",
                                                     "InsideToOutsideZ", "InsideToOutsideY" } };

enum class EProdState : u32 { Obsolete, Corvane, DevBuild, Release };
template <>
inline constexpr SMwEnum EnumOf<EProdState> = { "EProdState::", { "Obsolete", "Corvane", "DevBuild", "Release" } };

enum class EBaseRole : u32 { None, Conductor, Generator };
template <> inline constexpr SMwEnum EnumOf<EBaseRole> = { "BaseType", { "None", "Conductor", "Generator" } };

struct SBlockKindInfo;

// The model of a block: its shapes on the ground and in the air, which waypoint it is, and what sounds and fog come
// with it. A placed block names its variant by number: 0 is the base, then come the additional ones.
class CGameCtnBlockInfo : public CGameCtnCollector {
    MW_CLASS(CGameCtnBlockInfo, CGameCtnCollector)

    CGameCtnBlockInfo();
    ~CGameCtnBlockInfo() override;
    void OnCreate() override;
    void OnArchiveRead() override;

    static const std::unordered_set<CGameCtnBlockInfo*>& GetAll() { return s_All; }
    // Releases models that are only held by each other. Models may hold each other as replacements, or by their clips.
    static void ReleaseUnusedCycles();

    // The kind, such as Road. It decides which pieces a variant can have, and so the number of its slots.
    const SBlockKindInfo& GetKindInfo() const;
    virtual EBlockKind GetKind() const;
    bool IsTerrain() const;
    void InitVariant(CGameCtnBlockInfoVariant& variant, bool addDefaultUnits) const;

    // Variants. Null for those that do not exist.
    CGameCtnBlockInfoVariantGround* GetVariantGround(u32 index) const;
    CGameCtnBlockInfoVariantAir* GetVariantAir(u32 index) const;
    CGameCtnBlockInfoVariant* GetVariant(bool isGround, u32 index) const;
    u32 GetVariantGroundCount() const { return u32(AdditionalVariantsGround.size()) + 1; }
    u32 GetVariantAirCount() const { return u32(AdditionalVariantsAir.size()) + 1; }
    u32 GetVariantCount() const { return GetVariantGroundCount() + GetVariantAirCount(); }
    // A variant, by its index among those on the ground or those in the air. SplitVariantIndex finds it by its global
    // index, which counts all variants: first the bases on the ground and in the air, then the additional ones on the
    // ground, then those in the air.
    struct SVariantIndex {
        bool IsGround = false;
        u32 Index = CGameCtnBlockInfoVariant::kNone;
        bool operator==(const SVariantIndex&) const = default;
    };
    SVariantIndex SplitVariantIndex(u32 global) const;
    std::vector<CGameCtnBlockInfoVariant*> GetVariants() const; // sorted by their global indices
    std::vector<CGameCtnBlockInfoVariantGround*> GetVariantsGround() const;
    bool IsVariantGroundUsable() const;
    bool IsVariantAirUsable() const;
    bool IsVariantUsable(bool isGround) const { return isGround ? IsVariantGroundUsable() : IsVariantAirUsable(); }
    bool HasReplacementUnits() const;

    // GetStatsText returns the number of vertices per column of the block, GetStatsTextWide other statistics. Both
    // texts are made only once.
    const CFastString& GetStatsText();
    const CFastStringInt& GetStatsTextWide() { return GetStatsText(), m_DetailedStatsText; }

    // CreateMobilInstance creates an object that shows the block in a scene. CreateHelperMobil creates one with the
    // marks that editors show on the block. Both return null if the variant has none. AttachHelperTrees adds copies of
    // the marks to `mobil` instead.
    CMwNodRef<CSceneMobil> CreateMobilInstance(bool isGround, u32 variant, u32 slot, u32 entry) const;
    CMwNodRef<CSceneMobil> CreateHelperMobil(bool isGround, u32 variant, bool isVisible) const;
    void AttachHelperTrees(CSceneMobil& mobil, bool isGround, u32 variant, bool isVisible,
                           const GmIso4* locationInMobil = nullptr) const;
    // Finds decals that one of the block's objects may wear, see CGameCtnBlockInfoMobil::FindDecals.
    CGameCtnSolidDecals* FindSolidDecals(bool isGround, u32 variant, u32 slot, u32 entry, CMwId typeId, u32 intensity,
                                         u32 index) const; // returns null if there are not that many
    // Counts the sets of decals that one of the block's objects may wear. Returns -1 if the slot has no object `entry`.
    // An `entry` of -1 stands for the first object of the slot.
    s32 CountSolidDecals(bool isGround, u32 variant, u32 slot, u32 entry, CMwId typeId, u32 intensity) const;

    CMwNodRef<CGameCtnBlockInfoVariantGround> VariantBaseGround = new CGameCtnBlockInfoVariantGround;
    CMwNodRef<CGameCtnBlockInfoVariantAir> VariantBaseAir = new CGameCtnBlockInfoVariantAir;
    CFastBuffer<CMwNodRef<CGameCtnBlockInfoVariantGround>> AdditionalVariantsGround;
    CFastBuffer<CMwNodRef<CGameCtnBlockInfoVariantAir>> AdditionalVariantsAir;
    EWayPointType WayPointType = EWayPointType::None;
    bool IsPillar = false;
    bool NoRespawn = false;
    bool StoredFlag = false; // only kept for files: no code uses it
    bool IconAutoUseGround = false;
    EProdState ProdState = EProdState::Release;
    CMwNodRef<CGameCtnMacroBlockInfo> IconMacroBlockInfo;
    CMwNodRef<CGameCtnPrecalcPartParams> PrecalcPartParams;
    GmIso4 PrecalcPartLoc;
    bool CharPhySpecialPropertyCustomizable = false;
    CMwNodRef<CPlugCharPhySpecialProperty> CharPhySpecialProperty;
    CMwNodRef<CGameWaypointSpecialProperty> WaypointSpecialProperty;
    CMwNodRef<CGamePodiumInfo> PodiumInfo, IntroInfo;
    CMwNodRef<CPlugFogVolumeBox> FogVolumeBox;
    CMwNodRef<CPlugSound> Sound1, Sound2;
    GmIso4 Sound1Loc, Sound2Loc;
    bool GroundUsableFromAutoTerrains = false;
    EBaseRole BaseType = EBaseRole::None;
    // The block that is the mirror image of this one. `Dir` is where the mirror image faces while this block faces
    // North.
    CMwId SymmetricalBlockInfoId;
    CMwNodLink<CGameCtnBlockInfo> SymmetricalBlockInfoConnected;
    ECardinalDir Dir = kNorth;
    CMwNodLink<CGameCtnZone> ZoneLink; // the zone that a terrain block belongs to

protected:
    void OnLegacyIdentRead() override { m_DerivesWayPointFromName = true; }

private:
    void ArchiveOldUnitsAndMobils(CClassicArchive& archive);
    void ArchiveOldMobils(CClassicArchive& archive, CGameCtnBlockInfoVariant& variant);
    void ArchiveOldUnits(CClassicArchive& archive);
    void ArchiveBaseVariants(CClassicArchive& archive);
    void ConvertOldTriggers();
    void DeriveWayPointFromName();
    void DeriveAutoTerrainsFromUnits();

    bool GetIsRoad() const { return GetKind() == EBlockKind::Road; }
    CGameCtnBlockInfoVariantGround* GetUsableGround() const
    {
        return IsVariantGroundUsable() ? GetVariantGround(0) : nullptr;
    }
    CGameCtnBlockInfoVariantAir* GetUsableAir() const { return IsVariantAirUsable() ? GetVariantAir(0) : nullptr; }
    void AddVariantGround(CGameCtnBlockInfoVariantGround* source);
    void AddVariantAir(CGameCtnBlockInfoVariantAir* source);
    void SetIconMacroBlockInfo(CGameCtnMacroBlockInfo* source);

    static inline std::unordered_set<CGameCtnBlockInfo*> s_All;
    CFastString m_StatsText;
    CFastStringInt m_DetailedStatsText;
    CMwId m_OldZoneId; // the zone of all cells, in old files that do not name it for each cell
    bool m_AppliesOldZoneId = true;
    // true for old files, which may tell only by the block's name which waypoint it is
    bool m_DerivesWayPointFromName = false;
};
