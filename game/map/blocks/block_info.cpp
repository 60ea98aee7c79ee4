/*
 * Declares block models to the class system and turns stored ones, old or current, into models
 * that a map can use. The chunks fill the base variants for ground and air, the additional
 * variants, and some fields that only old files set. OnArchiveRead has to follow the chunks: it
 * moves old data to its present place, derives what the file left out, and relies on the order of
 * its steps. Lookups afterwards go from a ground flag and a variant index, where 0 is the base
 * variant, to a slot and an entry in it.
 */
#include "game/map/blocks/block_info.h"

#include "core/chunk_rows.h"
#include "core/members/member_tags.h"
#include "core/skip_nod_list.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "game/map/document/live_nods.h"
#include "game/map/macroblock/macro_block_info.h"
#include "plug/geometry/solid.h"
#include "scene/objects/link.h"
#include "scene/objects/mobil.h"

#include <algorithm>

namespace {

// Skips records in old blocks. Nobody knows any more what they meant.
void SkipOldRecords(CClassicArchive& archive, void (*skipRest)(CClassicArchive&))
{
    std::vector<u32> counted;
    // Only the length of the vector matters: it says how many records follow. The numbers in it
    // are not used.
    archive.DoCount(&counted, 4 * sizeof(u32));
    for (size_t i = 0; i < counted.size(); ++i) {
        // Temporaries take the values, so they are read and dropped. Each record has to be
        // consumed to its end, tail included, or the reads after it would start at the wrong
        // place.
        DoFields(archive, s32(), s32(), s32());
        skipRest(archive);
    }
}

void SkipIdsAndBytes(CClassicArchive& archive)
{
    std::vector<CMwId> ids;
    std::vector<u8> bytes;
    DoList(archive, ids);
    archive.DoArray(&bytes);
}

// For records whose tail is a single nod. The wrapper has the signature that SkipOldRecords
// expects.
void DoUnusedNod(CClassicArchive& archive) { DoUnusedNods(archive, 1); }

constexpr SMwEnum kWayPointNames{ "EWayPointType", EnumOf<EWayPointType>.Values };

} // namespace

// clang-format off
MW_CLASS_TABLE(CGameCtnBlockInfo) = {
    .ClassId = 0x0304E000,
    .Members = {
        FIELD(ProdState),
        NODE(VariantBaseGround, CGameCtnBlockInfoVariantGround, .Access = kReadWrite | kRefusesNull),
        NODE(VariantBaseAir, CGameCtnBlockInfoVariantAir, .Access = kReadWrite | kRefusesNull),
        NODE(AdditionalVariantsGround, CGameCtnBlockInfoVariantGround, .Access = kReadWrite | kRefusesNull, ADD(AddVariantGround)),
        NODE(AdditionalVariantsAir, CGameCtnBlockInfoVariantAir, .Access = kReadWrite | kRefusesNull, ADD(AddVariantAir)),
        FIELD(IsPillar),
        FIELD_AS(EdWayPointType, WayPointType),
        FIELD(BaseType),
        FIELD(SymmetricalBlockInfoId),
        FIELD(Dir),
        NODE(SymmetricalBlockInfoConnected, CGameCtnBlockInfo),
        FIELD_AS(EdNoRespawn, NoRespawn),
        FIELD(IconAutoUseGround),
        NODE(IconMacroBlockInfo, CGameCtnMacroBlockInfo, .Access = kRead, SET(SetIconMacroBlockInfo)),
        NODE(PrecalcPartParams, CGameCtnPrecalcPartParams),
        FIELD(PrecalcPartLoc),
        FIELD(CharPhySpecialPropertyCustomizable),
        NODE(CharPhySpecialProperty, CPlugCharPhySpecialProperty),
        NODE(WaypointSpecialProperty, CGameWaypointSpecialProperty),
        NODE(PodiumInfo, CGamePodiumInfo),
        NODE(IntroInfo, CGamePodiumInfo),
        NODE(FogVolumeBox, CPlugFogVolumeBox),
        NODE(Sound1, CPlugSound),
        FIELD(Sound1Loc),
        NODE(Sound2, CPlugSound),
        FIELD(Sound2Loc),
        FIELD(Name, .Access = kRead, .Tags = kReadOnlyForScripts | kUserText),
        VALUE(bool, IsRoad, .Access = kRead, .Tags = kReadOnlyForScripts, GET(GetIsRoad)),
        VALUE(bool, IsTerrain, .Access = kRead, .Tags = kReadOnlyForScripts, GET(IsTerrain)),
        ENUM_FIELD(WayPointType, kWayPointNames, .Access = kRead, .Tags = kReadOnlyForScripts),
        FIELD(NoRespawn, .Access = kRead, .Tags = kReadOnlyForScripts),
        VALUE(CGameCtnBlockInfoVariantGround*, VariantGround, .Access = kRead, .Tags = kReadOnlyForScripts, GET(GetUsableGround)),
        VALUE(CGameCtnBlockInfoVariantAir*, VariantAir, .Access = kRead, .Tags = kReadOnlyForScripts, GET(GetUsableAir)),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(
            it.ArchiveOldUnitsAndMobils(archive);
            it.IconFid.Set(ReadField<OldNod>(archive).Get()))},
        {0x001, kReadOnly, RUNS(it.ArchiveOldUnitsAndMobils(archive))},
        {0x002, kReadOnly, STORES(it.m_OldZoneId)},
        {0x003, kReadOnly, STORES(it.IsPillar, bool(), it.m_OldZoneId)},
        {0x004, kReadOnly, RUNS(
            it.ArchiveOldUnitsAndMobils(archive);
            DoFields(archive, u8(), u32(), u16()))},
        {0x005, kReadOnly, RUNS(
            it.ArchiveOldUnitsAndMobils(archive);
            DoFields(archive, u8(), u32(), u16(), u16()))},
        {0x006, kReadOnly, STORES(it.IsPillar, it.m_OldZoneId)},
        {0x007, kReadOnly, RUNS(
            DoFields(archive, it.VariantBaseGround->SpawnLoc);
            it.VariantBaseAir->SpawnLoc = it.VariantBaseGround->SpawnLoc)},
        {0x008, kReadOnly, RUNS(
            it.ArchiveOldUnitsAndMobils(archive);
            DoFields(archive, u8(), u32(), u16(), u16(), CFastString()))},
        {0x009, kSaved, RUNS(
            DoFields(archive, it.IsPillar);
            if (!archive.IsWriting) it.m_AppliesOldZoneId = false)},
        {0x00A, kReadOnly, STORES(it.WayPointType, it.VariantBaseGround->HelperMobil, it.VariantBaseAir->HelperMobil)},
        {0x00B, kReadOnly, STORES(u32(), it.VariantBaseGround->HelperMobil, it.VariantBaseAir->HelperMobil,
                                  it.VariantBaseGround->FacultativeHelperMobil)},
        {0x00C, kReadOnly, STORES(it.VariantBaseGround->SpawnLoc, it.VariantBaseAir->SpawnLoc)},
        {0x00D, kReadOnly, STORES(bool())},
        {0x00E, kReadOnly, STORES(it.WayPointType, it.VariantBaseGround->HelperMobil, it.VariantBaseAir->HelperMobil,
                                  it.VariantBaseGround->FacultativeHelperMobil)},
        {0x00F, kSaved, STORES(it.NoRespawn)},
        {0x010, kReadOnly, RUNS(
            SkipOldRecords(archive, SkipIdsAndBytes);
            SkipOldRecords(archive, SkipIdsAndBytes))},
        {0x011, kReadOnly, RUNS(
            DoUnusedNodList(archive);
            DoUnusedNodList(archive))},
        {0x012, kReadOnly, STORES(it.VariantBaseGround->LegacyTrigger, it.VariantBaseAir->LegacyTrigger)},
        {0x013, kSaved, STORES(it.IconAutoUseGround)},
        {0x014, kReadOnly, STORES(OldNod())},
        {0x015, kSaved, STORES(it.PrecalcPartParams, it.PrecalcPartLoc)},
        {0x016, kReadOnly, RUNS(SkipOldRecords(archive, SkipIdsAndBytes))},
        {0x017, kSaved, STORES(it.StoredFlag)},
        {0x018, kReadOnly, RUNS(SkipOldRecords(archive, DoUnusedNod))},
        {0x019, kReadOnly, RUNS(DoUnusedNodList(archive))},
        {0x01A, kReadOnly, RUNS(
            it.VariantBaseGround->ArchiveAutoTerrains(archive);
            DoFields(archive, bool()))},
        {0x01B, kReadOnly, RUNS(DoUnusedNodList(archive))},
        {0x01C, kReadOnly, STORES(CMwId(), u32(), 0.f)},
        {0x01D, kReadOnly, RUNS(
            DoFields(archive, u32(), u32(), u32(), it.IsPillar, u32());
            it.ArchiveOldUnits(archive))},
        {0x01E, kReadOnly, RUNS(
            it.VariantBaseGround->ArchiveMobils(archive);
            it.VariantBaseAir->ArchiveMobils(archive))},
        {0x01F, kReadOnly, STORES(it.CharPhySpecialProperty)},
        {0x020, kSaved, RUNS(
            u32 version = 4;
            if (!CheckChunkVersion(archive, &version)) return;
            DoFields(archive, it.CharPhySpecialProperty, it.WaypointSpecialProperty);
            if (version >= 2) DoFields(archive, it.PodiumInfo);
            if (version >= 3) DoFields(archive, it.IntroInfo);
            if (version >= 4) DoFields(archive, it.CharPhySpecialPropertyCustomizable))},
        {0x021, kReadOnly, RUNS(
            DoFields(archive, OldNod(), it.Dir, it.VariantBaseGround->ManualSymmetries,
                     it.VariantBaseAir->ManualSymmetries))},
        {0x022, kSavedExceptR, STORES(it.IconMacroBlockInfo)},
        {0x023, kSaved, RUNS(it.ArchiveBaseVariants(archive))},
        {0x024, kReadOnly, STORES(OldNod(), it.Dir)},
        {0x025, kReadOnly, STORES(u32())},
        {0x026, kSaved, STORES(it.WayPointType)},
        {0x027, kSaved, RUNS(DoNodListWithoutNulls(archive, it.AdditionalVariantsGround))},
        {0x028, kSaved, STORES(it.SymmetricalBlockInfoId, it.Dir)},
        {0x029, kSaved, STORES(it.FogVolumeBox)},
        {0x02A, kSaved, RUNS(
            u32 version = 1;
            if (!CheckChunkVersion(archive, &version)) return;
            DoFields(archive, it.Sound1);
            if (version >= 1) DoFields(archive, it.Sound2, it.Sound1Loc, it.Sound2Loc))},
        {0x02B, kSaved, RUNS(
            u32 version = 1;
            if (!CheckChunkVersion(archive, &version)) return;
            DoFields(archive, it.BaseType);
            if (version == 0 && ReadField<u32>(archive) == 1) it.BaseType = EBaseRole::Generator)},
        {0x02C, kSaved, RUNS(DoNodListWithoutNulls(archive, it.AdditionalVariantsAir))},
        {0x02D, kReadOnly, RUNS(it.ProdState = ReadField<bool>(archive) ? EProdState::Obsolete : EProdState::Release)},
        {0x02E, kSaved, VERSIONED(0, DoFields(archive, it.ProdState))},
    },
};
// clang-format on

CGameCtnBlockInfo::CGameCtnBlockInfo()
{
    IconUseAutoRender = true;
    // Both base variants exist before this body runs, and the methods below use them without a
    // null test. The class table declares them with kRefusesNull, which keeps this true.
    VariantBaseGround->Name = "Variant Ground";
    VariantBaseAir->Name = "Variant Air";
    // The object stays in s_All until its destructor, which has to take it out, or the set would
    // keep a dangling pointer.
    s_All.insert(this);
}

CGameCtnBlockInfo::~CGameCtnBlockInfo() { s_All.erase(this); }

// Only the two base variants get default cells. AddVariantGround and AddVariantAir call
// InitVariant without them.
void CGameCtnBlockInfo::OnCreate()
{
    InitVariant(*VariantBaseGround, true);
    InitVariant(*VariantBaseAir, true);
}

EBlockKind CGameCtnBlockInfo::GetKind() const { return GetKindInfo().Kind; }

// The answer also steers the conversion of old files: terrain gets no start or finish from its
// name, and gets one piece of ground instead of one for each column.
bool CGameCtnBlockInfo::IsTerrain() const
{
    const EBlockKind kind = GetKind();
    return kind == EBlockKind::Flat || kind == EBlockKind::Frontier || kind == EBlockKind::Transition;
}

// Gives a variant one slot for each piece that blocks of this kind have and, if `addDefaultUnits` is set, the cells of
// a new block. Some kinds never stand in the air: their variants for the air get neither.
void CGameCtnBlockInfo::InitVariant(CGameCtnBlockInfoVariant& variant, bool addDefaultUnits) const
{
    const SBlockKindInfo& kind = GetKindInfo();
    const u32 slotCount = u32((variant.IsGround() ? kind.GroundSlots : kind.AirSlots).size());
    variant.ResetMobilSlots(slotCount);
    // The default cells form one column that starts at the origin: a DefaultUnitCount of 2 gives
    // (0, 0, 0) and (0, 1, 0).
    for (u32 y = 0; addDefaultUnits && slotCount && y < kind.DefaultUnitCount; ++y) variant.AddUnit({ 0, y, 0 });
}

// Adds a copy, so the caller keeps its own object; `source` must not be null. The index of the new
// variant for GetVariantGround is the new size of the list, so the first one added has index 1.
// Each addition also moves the global numbers of the additional air variants up by one, because
// SplitVariantIndex counts those of the ground first.
void CGameCtnBlockInfo::AddVariantGround(CGameCtnBlockInfoVariantGround* source)
{
    const CMwNodRef<CGameCtnBlockInfoVariantGround> variant = new CGameCtnBlockInfoVariantGround;
    InitVariant(*variant, false);
    variant->CopyFromGround(*source, VariantBaseGround->Kind);
    AdditionalVariantsGround.push_back(variant);
}

// Works as AddVariantGround does, but with the slots and the base variant for the air. No other
// global number changes, as these variants come last.
void CGameCtnBlockInfo::AddVariantAir(CGameCtnBlockInfoVariantAir* source)
{
    const CMwNodRef<CGameCtnBlockInfoVariantAir> variant = new CGameCtnBlockInfoVariantAir;
    InitVariant(*variant, false);
    variant->CopyFromAir(*source, VariantBaseAir->Kind);
    AdditionalVariantsAir.push_back(variant);
}

// The ground comes first in the chunk. If its Archive has stopped within the chunk, nothing more
// is taken from there and the air variant stays as it was.
void CGameCtnBlockInfo::ArchiveBaseVariants(CClassicArchive& archive)
{
    VariantBaseGround->Archive(archive);
    if (!archive.HasStoppedInChunk) VariantBaseAir->Archive(archive);
}

// Old blocks had no variants, but one list of cells on the ground and one in the air.
void CGameCtnBlockInfo::ArchiveOldUnits(CClassicArchive& archive)
{
    // This value belongs to the air variant but stands before both lists in the file, so it has to
    // be read first.
    DoFields(archive, VariantBaseAir->PillarsForCompatibility);
    VariantBaseGround->ArchiveUnits(archive);
    VariantBaseAir->ArchiveUnits(archive);
}

void CGameCtnBlockInfo::ArchiveOldUnitsAndMobils(CClassicArchive& archive)
{
    // Only the id and IsPillar are kept; the other numbers are read to get past them. After them
    // the file has the cells of both variants, then the mobils of both, with the ground first each
    // time.
    DoFields(archive, Ident.Id, u32(), u32(), u32(), IsPillar, u32(), u32());
    ArchiveOldUnits(archive);
    ArchiveOldMobils(archive, *VariantBaseGround);
    ArchiveOldMobils(archive, *VariantBaseAir);
}

// Finds the trigger among the objects of an old block: the solid that can be touched but not seen.
static CPlugSolid* FindTrigger(const CSceneMobil& mobil)
{
    // The first match in the order of the links wins. Objects that are no mobils and parts without
    // a solid or a tree are passed over, and the result is null if nothing matches.
    for (const auto& link : mobil.GetLinks()) {
        const auto* const part = NodAs<CSceneMobil>(link->Object.Get());
        CPlugSolid* solid = part ? part->GetSolid() : nullptr;
        // If the part's solid has a Model, both the test and the result use that Model instead of
        // the part's own solid.
        if (solid && solid->Model) solid = solid->Model.Get();
        const CPlugTree* const tree = solid ? solid->GetTree() : nullptr;
        if (tree && tree->Flags.IsCollidable && !tree->Flags.IsVisible) return solid;
    }
    return nullptr;
}

void CGameCtnBlockInfo::ArchiveOldMobils(CClassicArchive& archive, CGameCtnBlockInfoVariant& variant)
{
    std::vector<CFastBuffer<CMwNodRef<CSceneMobil>>> slots;
    archive.DoCount(&slots, sizeof(u32));
    // Here the file decides the number of slots. It may be lower than what the kind of block
    // needs, so OnArchiveRead grows the slots later.
    variant.ResetMobilSlots(u32(slots.size()));
    for (u32 slot = 0; slot < slots.size(); ++slot) {
        archive.DoUnversionedNodList(&slots[slot]);
        for (const auto& mobil : slots[slot]) {
            // OnArchiveRead calls a method on each entry of a slot without a null test, so empty
            // places must not get in.
            if (!mobil) continue;
            variant.AddMobil(slot, mobil.Get());
            // The first trigger that turns up in any slot stays; once there is one, later mobils
            // are not searched.
            if (!variant.WayPointTriggerSolid) variant.WayPointTriggerSolid = FindTrigger(*mobil);
        }
    }
}

void CGameCtnBlockInfo::OnArchiveRead()
{
    CGameCtnCollector::OnArchiveRead();
    // Has to come before the waypoint is derived from the name: it can set WayPointType back to
    // None, and the name counts only in that case.
    ConvertOldTriggers();
    VariantBaseAir->ConvertPillars();
    // GetVariants puts the two base variants first, and the loop over `base` relies on this.
    const std::vector<CGameCtnBlockInfoVariant*> variants = GetVariants();
    for (size_t base = 0; base < 2; ++base) {
        for (const auto& slot : variants[base]->MobilSlots)
            for (const auto& mobil : slot) mobil->MakeMobilStaticAndReflected();
        // Reading chunk 0x009 clears m_AppliesOldZoneId, so files with that chunk skip this step
        // even if they also hold an old zone id.
        if (m_AppliesOldZoneId) variants[base]->ApplyZoneId(m_OldZoneId);
    }
    if (m_DerivesWayPointFromName && WayPointType == EWayPointType::None) DeriveWayPointFromName();
    // Ground that the file names itself takes precedence; the cells are consulted only if there is
    // none.
    if (VariantBaseGround->AutoTerrains.empty()) DeriveAutoTerrainsFromUnits();
    const SBlockKindInfo& kind = GetKindInfo();
    for (CGameCtnBlockInfoVariant* variant : variants) {
        // The slots grow before UpdateDerived runs, so that it finds a slot for each piece of this
        // kind. This covers the additional variants too.
        variant->GrowMobilSlots(u32((variant->IsGround() ? kind.GroundSlots : kind.AirSlots).size()));
        variant->UpdateDerived(GetKind());
    }
}

// Old files hold one trigger for each variant. Depending on WayPointType, the trigger belongs to the waypoint or to a
// change of physics.
void CGameCtnBlockInfo::ConvertOldTriggers()
{
    const bool isZ = WayPointType == EWayPointType::InsideToOutsideZ;
    const bool isY = WayPointType == EWayPointType::InsideToOutsideY;
    for (CGameCtnBlockInfoVariant* variant : GetVariants()) {
        const CMwNodRef<CPlugSolid> solid = variant->TakeLegacyTrigger();
        // A variant without an old trigger keeps the trigger solids that it has, such as one that
        // ArchiveOldMobils found.
        if (!solid) continue;
        if (isZ || isY) {
            variant->PhysicsModTriggerSolid = solid;
            variant->PhysicsModTriggerType = isZ ? EPhysicsModTrigger::PlusZ : EPhysicsModTrigger::PlusY;
        } else
            variant->WayPointTriggerSolid = solid;
    }
    // The values from InsideToOutsideZ on are no waypoints, so none of them may remain. The reset
    // has to follow the loop's use of the type, and it happens even if no variant had a trigger.
    if (WayPointType >= EWayPointType::InsideToOutsideZ) WayPointType = EWayPointType::None;
}

void CGameCtnBlockInfo::DeriveWayPointFromName()
{
    const EBlockKind kind = GetKind();
    const bool isClip = kind == EBlockKind::Clip || kind == EBlockKind::FreeClip;
    const std::string name = Ident.Id.GetText();
    const auto has = [&](const char* word) { return name.find(word) != name.npos; };
    // Pillars never get a waypoint from their name.
    if (IsPillar) return;
    if (!IsTerrain() && !isClip) {
        // The order of the tests matters: "RoadStartFinishLine" also contains "Finish" and would
        // become a plain finish if that were tested first. Each match returns at once, so that the
        // test for checkpoints cannot replace it.
        if (has("StartFinishLine")) return void(WayPointType = EWayPointType::StartFinish);
        if (has("Finish")) return void(WayPointType = EWayPointType::Finish);
        if (has("StartLine")) return void(WayPointType = EWayPointType::Start);
    }
    // Terrain and clips reach this test as well. The search is case-sensitive, hence the two
    // spellings.
    if (has("Checkpoint") || has("CheckPoint")) WayPointType = EWayPointType::Checkpoint;
}

// Finds the ground that the block needs, for files that do not name this ground. Each column needs the ground that its
// first cell names. A terrain block has one column only.
void CGameCtnBlockInfo::DeriveAutoTerrainsFromUnits()
{
    CGameCtnBlockInfoVariantGround& ground = *VariantBaseGround;
    // The terrain case below reads the first cell, so the list must not be empty. A block without
    // cells keeps an empty list of ground.
    if (ground.BlockUnitInfos.empty()) return;
    // The zone's index and direction are separate parameters because terrain passes 0 and north,
    // while other blocks pass the values of the cell.
    const auto add = [&](const GmInt3& offset, const CGameCtnBlockUnitInfo& unit, u32 zoneIndex, u32 zoneDir) {
        ground.AutoTerrains.push_back(new CGameCtnAutoTerrain);
        ground.AutoTerrains.back()->Offset = offset;
        ground.AutoTerrains.back()->CreateGenealogy(unit.TerrainZoneId, zoneIndex, zoneDir);
    };
    if (IsTerrain())
        add({}, *ground.BlockUnitInfos[0], 0, kNorth);
    else {
        // The key holds x in its upper 32 bits and z in its lower ones: column (2, 5) becomes 2 *
        // 4294967296 + 5 = 8589934597. As y is left out, cells above one another share a key.
        std::unordered_set<u64> columns;
        for (const auto& unit : ground.BlockUnitInfos) {
            const auto [x, y, z] = unit->Offset;
            // `second` is true only for the first cell of a column in the order of the list,
            // whatever its height. Cells (0, 0, 0), (0, 1, 0) and (1, 0, 0) thus give two entries,
            // at (0, 0, 0) and (1, 0, 0).
            if (columns.insert(u64(x) << 32 | z).second)
                add({ s32(x), s32(y), s32(z) }, *unit, unit->TerrainZoneIndex, unit->TerrainZoneDir);
        }
    }
    // Both values go with the derived entries. A file that names its own ground does not get here
    // and keeps what it has.
    ground.AutoTerrainHeightOffset = 0;
    ground.AutoTerrainWithFrontiers = false;
}

template <class T> static T* PickVariant(const CMwNodRef<T>& base, const auto& additional, u32 index)
{
    // Additional variants count from 1: with two of them, index 2 gives additional[1] and index 3
    // gives null.
    return index == 0 ? base.Get() : index <= additional.size() ? additional[index - 1].Get() : nullptr;
}

CGameCtnBlockInfoVariantGround* CGameCtnBlockInfo::GetVariantGround(u32 index) const
{
    return PickVariant(VariantBaseGround, AdditionalVariantsGround, index);
}

CGameCtnBlockInfoVariantAir* CGameCtnBlockInfo::GetVariantAir(u32 index) const
{
    return PickVariant(VariantBaseAir, AdditionalVariantsAir, index);
}

CGameCtnBlockInfoVariant* CGameCtnBlockInfo::GetVariant(bool isGround, u32 index) const
{
    // Two returns are needed, because the two pointer types have no common type for a conditional
    // expression.
    if (isGround) return GetVariantGround(index);
    return GetVariantAir(index);
}

CGameCtnBlockInfo::SVariantIndex CGameCtnBlockInfo::SplitVariantIndex(u32 global) const
{
    // Global numbers run through the base ground (0), the base air (1), the additional ground
    // variants and then the additional air ones. With three for the ground and two for the air, 2
    // to 4 are ground 1 to 3, and 5 and 6 are air 1 and 2. A higher number gives a default
    // SVariantIndex. The tests stand in this order so that no subtraction goes below zero.
    if (global < 2) return { global == 0, 0 };
    const u32 ground = u32(AdditionalVariantsGround.size()), air = u32(AdditionalVariantsAir.size());
    if (global - 2 < ground) return { true, global - 1 };
    if (global - 2 - ground < air) return { false, global - 1 - ground };
    return {};
}

std::vector<CGameCtnBlockInfoVariant*> CGameCtnBlockInfo::GetVariants() const
{
    std::vector<CGameCtnBlockInfoVariant*> variants{ VariantBaseGround.Get(), VariantBaseAir.Get() };
    for (const auto& variant : AdditionalVariantsGround) variants.push_back(variant.Get());
    for (const auto& variant : AdditionalVariantsAir) variants.push_back(variant.Get());
    // The order is that of SplitVariantIndex, but once an empty place has been removed, the
    // positions after it no longer match the global numbers.
    std::erase(variants, nullptr); // a damaged file may leave empty places
    return variants;
}

std::vector<CGameCtnBlockInfoVariantGround*> CGameCtnBlockInfo::GetVariantsGround() const
{
    std::vector<CGameCtnBlockInfoVariantGround*> variants;
    for (CGameCtnBlockInfoVariant* variant : GetVariants())
        if (variant->IsGround()) variants.push_back(static_cast<CGameCtnBlockInfoVariantGround*>(variant));
    return variants;
}

bool CGameCtnBlockInfo::IsVariantGroundUsable() const
{
    // With GroundUsableFromAutoTerrains set, a named piece of ground can stand in for missing
    // cells. Mobils are required in either case.
    const bool hasGround = GroundUsableFromAutoTerrains && !VariantBaseGround->AutoTerrains.empty();
    return (!VariantBaseGround->BlockUnitInfos.empty() || hasGround) && VariantBaseGround->HasMobils();
}

bool CGameCtnBlockInfo::IsVariantAirUsable() const
{
    return !VariantBaseAir->BlockUnitInfos.empty() && VariantBaseAir->HasMobils();
}

bool CGameCtnBlockInfo::HasReplacementUnits() const
{
    return std::ranges::any_of(GetVariants(), [](const auto* variant) { return variant->FindFirstReplacementUnit(); });
}

CMwNodRef<CSceneMobil> CGameCtnBlockInfo::CreateMobilInstance(bool isGround, u32 variant, u32 slot, u32 entry) const
{
    // A variant, slot or entry that does not exist leads to a null result, not to an error.
    const CGameCtnBlockInfoVariant* const shape = GetVariant(isGround, variant);
    CSceneMobil* const model = shape ? shape->GetMobil(slot, entry) : nullptr;
    const CMwNodRef<CSceneMobil> mobil = model ? model->Duplicate() : nullptr;
    if (mobil && mobil->GetTree()) mobil->GetTree()->Flags.IsPickable = true;
    return mobil;
}

void CGameCtnBlockInfo::AttachHelperTrees(CSceneMobil& mobil, bool isGround, u32 variant, bool isVisible,
                                          const GmIso4* locationInMobil) const
{
    const CGameCtnBlockInfoVariant* const shape = GetVariant(isGround, variant);
    const auto attach = [&](const CMwNodRef<CSceneMobil>& helper, const char* name) {
        // A helper without a tree is passed over before the named tree is looked up, so it leaves
        // no empty tree in the mobil.
        if (!helper || !helper->GetTree()) return;
        CPlugTree& tree = mobil.FindOrCreateTree(CMwId(name));
        // The variant's helper is shared by all blocks that use this model, so its tree is copied
        // before its location changes.
        const CMwNodRef<CPlugTree> copy = helper->GetTree()->DeepCopy();
        if (locationInMobil) copy->SetLocation(GmIso4().SetMult(copy->Location, *locationInMobil));
        tree.AddChild(copy.Get());
        // The flags are set on the named parent, not on the copy. A hidden helper must not cast a
        // shadow, so both flags get the same value.
        tree.Flags.IsShadowCaster = tree.Flags.IsVisible = isVisible;
    };
    if (!shape) return;
    attach(shape->HelperMobil, "HelperTree");
    attach(shape->FacultativeHelperMobil, "HelperTreeConstruction");
    // Comes after both helpers, so that the box takes in the new children.
    if (mobil.GetTree()) mobil.GetTree()->UpdateBBox();
}

CMwNodRef<CSceneMobil> CGameCtnBlockInfo::CreateHelperMobil(bool isGround, u32 variant, bool isVisible) const
{
    const CGameCtnBlockInfoVariant* const shape = GetVariant(isGround, variant);
    // Callers get null instead of an empty mobil if the variant has neither helper.
    if (!shape || (!shape->HelperMobil && !shape->FacultativeHelperMobil)) return {};
    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    AttachHelperTrees(*mobil, isGround, variant, isVisible);
    return mobil;
}

static const CGameCtnBlockInfoMobil* FindMobilEntry(const CGameCtnBlockInfoVariant* variant, u32 slot, u32 entry)
{
    // The single place for the checks of the variant, slot and entry: a failure of any of them
    // gives null.
    const auto* const mobils = variant ? variant->GetMobilSlot(slot) : nullptr;
    return mobils && entry < mobils->size() ? (*mobils)[entry].Get() : nullptr;
}

CGameCtnSolidDecals* CGameCtnBlockInfo::FindSolidDecals(bool isGround, u32 variant, u32 slot, u32 entry, CMwId typeId,
                                                        u32 intensity, u32 index) const
{
    const CGameCtnBlockInfoMobil* const mobil = FindMobilEntry(GetVariant(isGround, variant), slot, entry);
    const std::vector<CGameCtnSolidDecals*> found =
        mobil ? mobil->FindDecals(typeId, intensity) : std::vector<CGameCtnSolidDecals*>();
    // For an entry that exists, `index` runs from 0 to one less than CountSolidDecals returns for
    // the same arguments: with a count of 3, index 2 is the last and 3 gives null.
    return index < found.size() ? found[index] : nullptr;
}

s32 CGameCtnBlockInfo::CountSolidDecals(bool isGround, u32 variant, u32 slot, u32 entry, CMwId typeId,
                                        u32 intensity) const
{
    // This value stands for the first entry of the slot. Only this method treats it so;
    // FindSolidDecals takes `entry` literally.
    constexpr u32 kAnyEntry = 0xFFFFFFFF;
    const CGameCtnBlockInfoMobil* const mobil =
        FindMobilEntry(GetVariant(isGround, variant), slot, entry == kAnyEntry ? 0 : entry);
    // -1 means that there is no such mobil, 0 that the mobil exists but has no decals of this type
    // and intensity.
    return mobil ? s32(mobil->FindDecals(typeId, intensity).size()) : -1;
}

// Keeps a copy, because the caller may go on changing `source`.
void CGameCtnBlockInfo::SetIconMacroBlockInfo(CGameCtnMacroBlockInfo* source)
{
    const CMwNodRef<CGameCtnMacroBlockInfo> copy(source ? new CGameCtnMacroBlockInfo : nullptr);
    if (source) copy->CopyFrom(*source);
    // The icon is copied too, so that each object owns its own. A source without one leaves the
    // present IconCache in place.
    if (source && source->IconCache) IconCache = std::make_unique<SGameCtnCollectorIcon>(*source->IconCache);
    IconMacroBlockInfo = copy; // comes last, because `source` may be the object that this replaces
}
