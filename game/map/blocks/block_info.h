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

enum class EBlockBaseType : u32 { None, Conductor, Generator };
template <> inline constexpr SMwEnum EnumOf<EBlockBaseType> = { "BaseType", { "None", "Conductor", "Generator" } };

struct SBlockKindInfo;

// A kind of block, before it is placed: its shapes on the ground and in the air, the waypoint that it is, and what
// sounds and fog come with it. A placed block names its variant by number: 0 is the base, then come the additional
// ones.
class CGameCtnBlockInfo : public CGameCtnCollector {
    MW_CLASS(CGameCtnBlockInfo, CGameCtnCollector)

    CGameCtnBlockInfo();
    ~CGameCtnBlockInfo() override;
    void OnCreate() override;
    void OnArchiveRead() override;

    static const std::unordered_set<CGameCtnBlockInfo*>& GetAll() { return s_All; }
    // Models may name each other, as each other's replacement or by their clips. Ends those that nobody else holds.
    static void ReleaseRings();

    // The kind, which decides how many slots a variant has.
    const SBlockKindInfo& GetKindInfo() const;
    virtual EBlockKind GetKind() const;
    bool IsTerrain() const;
    void InitVariant(CGameCtnBlockInfoVariant& variant, bool addDefaultUnits) const;

    // Null for those that are not there.
    CGameCtnBlockInfoVariantGround* GetVariantGround(u32 index) const;
    CGameCtnBlockInfoVariantAir* GetVariantAir(u32 index) const;
    CGameCtnBlockInfoVariant* GetVariant(bool isGround, u32 index) const;
    u32 GetVariantGroundCount() const { return u32(AdditionalVariantsGround.size()) + 1; }
    u32 GetVariantAirCount() const { return u32(AdditionalVariantsAir.size()) + 1; }
    u32 GetVariantCount() const { return GetVariantGroundCount() + GetVariantAirCount(); }
    // All by one number: both bases, then the others on the ground, then those in the air.
    struct SVariantIndex {
        bool IsGround = false;
        u32 Index = CGameCtnBlockInfoVariant::kNone;
        bool operator==(const SVariantIndex&) const = default;
    };
    SVariantIndex SplitVariantIndex(u32 global) const;
    std::vector<CGameCtnBlockInfoVariant*> GetVariants() const; // in that order
    std::vector<CGameCtnBlockInfoVariantGround*> GetVariantsGround() const;
    bool IsVariantGroundUsable() const;
    bool IsVariantAirUsable() const;
    bool IsVariantUsable(bool isGround) const { return isGround ? IsVariantGroundUsable() : IsVariantAirUsable(); }
    bool HasReplacementUnits() const;

    // How many vertices a column of the block has, and more about them. Counted once.
    const CFastString& GetStatsText();
    const CFastStringInt& GetStatsTextWide() { return GetStatsText(), m_StatsTextWide; }

    // For scenes. Null without a model.
    CMwNodRef<CSceneMobil> CreateMobilInstance(bool isGround, u32 variant, u32 slot, u32 entry) const;
    CMwNodRef<CSceneMobil> CreateHelperMobil(bool isGround, u32 variant, bool isVisible) const;
    void AttachHelperTrees(CSceneMobil& mobil, bool isGround, u32 variant, bool isVisible,
                           const GmIso4* location = nullptr) const;
    // The decals that one of its objects may wear, see CGameCtnBlockInfoMobil::FindDecals.
    CGameCtnSolidDecals* FindSolidDecals(bool isGround, u32 variant, u32 slot, u32 entry, CMwId typeId, u32 intensity,
                                         u32 index) const; // null for none
    // -1 for an entry that is not there. Entry -1 is the first.
    s32 CountSolidDecals(bool isGround, u32 variant, u32 slot, u32 entry, CMwId typeId, u32 intensity) const;

    CMwNodRef<CGameCtnBlockInfoVariantGround> VariantBaseGround = new CGameCtnBlockInfoVariantGround;
    CMwNodRef<CGameCtnBlockInfoVariantAir> VariantBaseAir = new CGameCtnBlockInfoVariantAir;
    CFastBuffer<CMwNodRef<CGameCtnBlockInfoVariantGround>> AdditionalVariantsGround;
    CFastBuffer<CMwNodRef<CGameCtnBlockInfoVariantAir>> AdditionalVariantsAir;
    EWayPointType WayPointType = EWayPointType::None;
    bool IsPillar = false;
    bool NoRespawn = false;
    bool StoredFlag = false; // files hold it, nobody asks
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
    EBlockBaseType BaseType = EBlockBaseType::None;
    // The mirror image, and how it is turned.
    CMwId SymmetricalBlockInfoId;
    CMwNodLink<CGameCtnBlockInfo> SymmetricalBlockInfoConnected;
    ECardinalDir Dir = kNorth;
    CMwNodLink<CGameCtnZone> ZoneLink; // whose ground this is: terrain has one

protected:
    void OnLegacyIdentRead() override { m_DerivesWayPoint = true; }

private:
    void ArchiveOldBase(CClassicArchive& archive);
    void ArchiveOldMobils(CClassicArchive& archive, CGameCtnBlockInfoVariant& variant);
    void ArchiveOldUnits(CClassicArchive& archive);
    void ArchiveVariants(CClassicArchive& archive);
    void TakeOldTriggersOver();
    void DeriveWayPoint();
    void DeriveAutoTerrains();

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
    CFastStringInt m_StatsTextWide;
    CMwId m_OldZoneId; // of all cells, in files that do not name it for each
    bool m_HasOldZoneId = true;
    bool m_DerivesWayPoint = false; // files that knew no waypoints have them in their names
};
