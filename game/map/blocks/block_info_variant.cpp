/*
 * Registers the members and file chunks of block variants, manages their cells and mobils, and
 * derives the size, box and symmetries that placing a block relies on. Chunks or callers first
 * fill BlockUnitInfos and MobilSlots. UpdateDerived then resets the finders and works out Size,
 * the box and the symmetries in that order, because mirroring a cell needs Size. Turned offsets
 * and boxes are computed from these results, so they describe the cells as they were at the last
 * UpdateDerived. Setters for mobils share ToMobil, which lets a caller give either a mobil or a
 * solid.
 */
#include "game/map/blocks/block_info_variant.h"

#include "core/bits.h"
#include "core/chunk_rows.h"
#include "core/members/member_tags.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/document/live_nods.h"
#include "hms/item.h"
#include "plug/physics/surface.h"
#include "scene/objects/mobil.h"

#include <algorithm>
#include <unordered_map>

// Returns a mobil as it is, and a new mobil for a solid. Null for anything else.
static CMwNodRef<CSceneMobil> ToMobil(CMwNod* nod)
{
    if (auto* const given = NodAs<CSceneMobil>(nod)) return given;
    auto* const solid = NodAs<CPlugSolid>(nod);
    if (!solid) return {};
    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    mobil->SetSolid(solid);
    return mobil;
}

// Leaves the entry as it was if `nod` is neither a mobil nor a solid. The pointers differ just
// when ToMobil has made a new mobil, so a mobil given by the caller keeps its own settings.
static void TakeMobil(CGameCtnBlockInfoMobil& entry, CMwNod* nod)
{
    const CMwNodRef<CSceneMobil> mobil = ToMobil(nod);
    if (!mobil) return;
    entry.Mobil = mobil;
    if (mobil.Get() != nod) entry.MakeMobilStaticAndReflected();
}

// Tools read the entries of a slot, but set them by giving a mobil or a solid.
static void SetMobilEntry(void* entry, CMwNod* nod)
{
    TakeMobil(**static_cast<CMwNodRef<CGameCtnBlockInfoMobil>*>(entry), nod);
}
// The slot's class is CMwNod because a mobil and a solid must both get through to SetMobilEntry,
// which sorts them out.
static constexpr SMwNodSlot s_MobilEntry = { ClassIdOf<CMwNod>, MwGetCounted, SetMobilEntry };
#define MOBILS(name, slot)                                                                                             \
    ROW(name, ParamKind<MobilSlot>, .Array = ArrayOps<MobilSlot>, .Slot = s_MobilEntry,                                \
        .Access = kReadWrite | kAdd | kRemove | kRefusesNull, GET(GetMobils<slot>),                                    \
        .Add = SetterOf<&Self::AddMobilTo<slot>>(&Self::AddMobilTo<slot>),                                             \
        .Sub = SetterOf<&Self::RemoveMobilFrom<slot>>(&Self::RemoveMobilFrom<slot>))

// clang-format off
MW_CLASS_TABLE(CGameCtnBlockInfoVariant) = {
    .ClassId = 0x0315B000,
    .Members = {
        NODE(BlockUnitInfos, CGameCtnBlockUnitInfo, .Access = kReadWrite | kRefusesNull),
        FIELD(Name, .Tags = kReadOnlyForScripts),
        VALUE(bool, IsAllUnderground, .Access = kRead, .Tags = kReadOnlyForScripts, GET(IsAllUnderground)),
        VALUE(bool, IsPartUnderground, .Access = kRead, .Tags = kReadOnlyForScripts, GET(IsPartUnderground)),
        FIELD(Size, .Access = kRead, .Tags = kReadOnlyForScripts),
        FIELD(HelperMobil, .Target = ClassIdOf<CMwNod>, SET(SetHelperMobil)),
        NODE(WayPointTriggerSolid, CPlugSolid),
        FIELD(PhysicsModTriggerType),
        NODE(PhysicsModTriggerSolid, CPlugSolid),
        NODE(ScreenInteractionTriggerSolid, CPlugSolid),
        FIELD(FacultativeHelperMobil, .Target = ClassIdOf<CMwNod>, SET(SetFacultativeHelperMobil)),
        FIELD_AS(HasManualSymmetryH, ManualSymmetries.H),
        FIELD_AS(HasManualSymmetryV, ManualSymmetries.V),
        FIELD_AS(HasManualSymmetryD1, ManualSymmetries.D1),
        FIELD_AS(HasManualSymmetryD2, ManualSymmetries.D2),
        FIELD_AS(HasVolumeSymmetryH, VolumeSymmetries.H, .Access = kRead),
        FIELD_AS(HasVolumeSymmetryV, VolumeSymmetries.V, .Access = kRead),
        FIELD_AS(HasVolumeSymmetryD1, VolumeSymmetries.D1, .Access = kRead),
        FIELD_AS(HasVolumeSymmetryD2, VolumeSymmetries.D2, .Access = kRead),
        FIELD(HasFreeClips, .Access = kRead),
        FIELD(SymmetricalVariantIndex),
        FIELD(CardinalDir),
        BITS(IsObsoleteVariant, VariantFlags),
        BITS(IsFakeReplacement, VariantFlags),
        BITS(AutoChangeVariantOff, VariantFlags),
        BITS(DontPlaySound1, VariantFlags),
        BITS(DontPlaySound2, VariantFlags),
        FIELD(MultiDir),
        FIELD(SpawnLoc),
        FIELD_AS(OffsetBoundingBoxMin, OffsetBoundingBox.Min, .Access = kRead),
        FIELD_AS(OffsetBoundingBoxMax, OffsetBoundingBox.Max, .Access = kRead),
        MOBILS(Mobils00, 0), MOBILS(Mobils01, 1), MOBILS(Mobils02, 2), MOBILS(Mobils03, 3), MOBILS(Mobils04, 4),
        MOBILS(Mobils05, 5), MOBILS(Mobils06, 6), MOBILS(Mobils07, 7), MOBILS(Mobils08, 8), MOBILS(Mobils09, 9),
        MOBILS(Mobils10, 10), MOBILS(Mobils11, 11), MOBILS(Mobils12, 12), MOBILS(Mobils13, 13), MOBILS(Mobils14, 14),
        FIELD(VariantBaseType),
        FIELD_AS(BlockUnitModels, BlockUnitInfos, .Access = kRead, .Tags = kReadOnlyForScripts),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(
            it.ArchiveUnits(archive);
            DoFields(archive, it.ManualSymmetries, it.SpawnLoc, it.Name))},
        {0x001, kReadOnly, RUNS(
            it.ArchiveMobils(archive);
            DoFields(archive, it.LegacyTrigger, it.HelperMobil, it.FacultativeHelperMobil))},
        {0x002, kSaved, STORES(it.MultiDir)},
        {0x003, kSaved, RUNS(
            u32 version = 1;
            if (!CheckChunkVersion(archive, &version)) return;
            DoFields(archive, it.SymmetricalVariantIndex);
            if (version == 0) return DoFields(archive, it.CardinalDir);
            u8 dir = u8(it.CardinalDir);
            u8 type = u8(it.VariantBaseType);
            DoFields(archive, dir, type);
            it.CardinalDir = ECardinalDir(dir);
            it.VariantBaseType = EVariantBaseRole(type))},
        {0x004, kSaved, RUNS(DoBits(archive, &it.VariantFlags))},
        {0x005, kSaved, VERSIONED(0, {
            it.ArchiveMobils(archive);
            DoFields(archive, it.HelperMobil, it.FacultativeHelperMobil);
        })},
        {0x006, kSaved, RUNS(it.ArchiveTriggers(archive))},
    },
};

// Chunk 0x000 is only read: it holds the terrains and a bool that is dropped. Saving uses 0x001,
// which also holds AutoTerrainPlaceType, so a variant read from 0x000 keeps the default Auto.
MW_CLASS_TABLE(CGameCtnBlockInfoVariantGround) = {
    .ClassId = 0x0315C000,
    .Factory = MwNew<CGameCtnBlockInfoVariantGround>,
    .Members = {
        NODE(AutoTerrains, CGameCtnAutoTerrain, .Access = kReadWrite | kRefusesNull),
        FIELD(AutoTerrainWithFrontiers),
        FIELD(AutoTerrainHeightOffset),
        FIELD(AutoTerrainPlaceType),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(
            it.ArchiveAutoTerrains(archive);
            DoFields(archive, bool()))},
        {0x001, kSaved, VERSIONED(0, {
            it.ArchiveAutoTerrains(archive);
            DoFields(archive, it.AutoTerrainPlaceType);
        })},
    },
};

// The pillar is read but not written back. OnArchiveRead calls ConvertPillars, which moves this
// information to the first cell.
MW_CLASS_TABLE(CGameCtnBlockInfoVariantAir) = {
    .ClassId = 0x0315D000,
    .Factory = MwNew<CGameCtnBlockInfoVariantAir>,
    .Members = {
        NODE(PillarsForCompatibility, CGameCtnBlockInfo),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(it.PillarsForCompatibility)},
    },
};
// clang-format on

namespace {

// A coordinate of 0xFFFFFFFF, which is what unsigned arithmetic gives for a step below 0, becomes
// -1. Cells just outside a block's lowest corner thus get the negative offsets that boxes and
// ground levels work with.
GmInt3 ToInt3(const GmNat3& cell) { return { s32(cell.x), s32(cell.y), s32(cell.z) }; }
GmInt3 Sum(const GmInt3& a, const GmInt3& b)
{
    return { WrappingSum(a.x, b.x), WrappingSum(a.y, b.y), WrappingSum(a.z, b.z) };
}

// Finds the first unit at an offset, for code that asks for many offsets.
class CUnitsByOffset {
public:
    static constexpr u32 kNone = CGameCtnBlockInfoVariant::kNone;

    // `cells` may be any list whose elements have an Offset, and Find returns indexes into it.
    // Where several cells share an offset the lowest index wins: the grid fills a place only while
    // it is kNone, and emplace does not replace an existing key.
    CUnitsByOffset(const auto& cells, const GmNat3& size) : m_Size(size)
    {
        // The volume is a double because the product of three u32 values can exceed 64 bits. With
        // 10 cells, a box of 160 places still gets a grid, while one of 161 goes to m_Sparse, so a
        // few far-apart cells cannot demand a huge grid.
        const double volume = double(size.x) * size.y * size.z;
        if (volume <= 16.0 * double(cells.size())) m_Grid.resize(size_t(volume), kNone);
        for (u32 i = 0; i < cells.size(); ++i) {
            const GmNat3& offset = cells[i].Offset;
            if (!IsInside(offset)) continue; // only damaged files have offsets outside the block's box
            // An empty grid is the sign that m_Sparse is in use, here and in Find.
            if (m_Grid.empty())
                m_Sparse.emplace(offset, i);
            else if (u32& place = m_Grid[GetPlace(offset)]; place == kNone)
                place = i;
        }
    }
    u32 Find(const GmNat3& offset) const
    {
        // This test must come before GetPlace, which gives wrong places for offsets outside the
        // box. In a box of 2 by 1 by 2, the offset (2, 0, 0) would get place 2, which belongs to
        // (0, 0, 1).
        if (!IsInside(offset)) return kNone;
        if (!m_Grid.empty()) return m_Grid[GetPlace(offset)];
        const auto found = m_Sparse.find(offset);
        return found == m_Sparse.end() ? kNone : found->second;
    }

private:
    struct SHash {
        // z is mixed in last, so two cells that differ only in z never get the same hash.
        size_t operator()(const GmNat3& cell) const
        {
            return (u64(cell.x) * 0x9E3779B97F4A7C15 ^ cell.y) * 0xC2B2AE3D27D4EB4F ^ cell.z;
        }
    };
    bool IsInside(const GmNat3& offset) const
    {
        return offset.x < m_Size.x && offset.y < m_Size.y && offset.z < m_Size.z;
    }
    // x runs fastest, then z, then y. In a box with x 3, y 2 and z 4, the offset (1, 1, 2) gets
    // place (1 * 4 + 2) * 3 + 1 = 19, and the last cell (2, 1, 3) gets 23. The cast to size_t
    // comes first so that the products are not cut to 32 bits.
    size_t GetPlace(const GmNat3& offset) const
    {
        return (size_t(offset.y) * m_Size.z + offset.z) * m_Size.x + offset.x;
    }

    GmNat3 m_Size;
    std::vector<u32> m_Grid; // used if the cells fill at least a 16th of the block's box, otherwise m_Sparse is
    std::unordered_map<GmNat3, u32, SHash> m_Sparse;
};

} // namespace

// Both corners belong to the box, so a box around one cell has Min equal to Max. Adding a cell
// never shrinks the box.
void SBlockBox::Add(const GmInt3& cell)
{
    Min = { std::min(Min.x, cell.x), std::min(Min.y, cell.y), std::min(Min.z, cell.z) };
    Max = { std::max(Max.x, cell.x), std::max(Max.y, cell.y), std::max(Max.z, cell.z) };
}

// Quarter turns swap the roles of x and z, so the result lies in a box of blockSize.z by
// blockSize.x. For a size of (3, 1, 2), the offset (2, 0, 0) becomes (1, 0, 2) for dir 1, (0, 0,
// 1) for dir 2 and (0, 0, 0) for dir 3. A `dir` of 4 or more returns the offset unturned.
GmInt3 RotateUnitOffset(const GmInt3& offset, const GmNat3& blockSize, u32 dir)
{
    const auto [x, y, z] = offset;
    // Unsigned arithmetic wraps, so offsets outside the block work too: with a size of 3, x = -1
    // is mirrored to 3. GetRotatedBox needs this, as its corners may lie beyond the cells.
    const s32 mirroredX = s32(blockSize.x - 1 - u32(x)), mirroredZ = s32(blockSize.z - 1 - u32(z));
    const GmInt3 turned[] = { { x, y, z }, { mirroredZ, y, x }, { mirroredX, y, mirroredZ }, { z, y, mirroredX } };
    return dir < std::size(turned) ? turned[dir] : offset;
}

CGameCtnBlockInfoVariant::CGameCtnBlockInfoVariant()
{
    // The default spawn is halfway along x and 0.35 of a square along z. With a SquareSize of 32,
    // for example, that is 16 and 11.2. Reading chunk 0x000 replaces it.
    SpawnLoc.Transl = { 0.5f * g_CellGeometry.SquareSize, 1.7f, 0.35f * g_CellGeometry.SquareSize };
}

// Reading changes only the list. Size, the box and the symmetries still describe the earlier cells
// until UpdateDerived runs.
void CGameCtnBlockInfoVariant::ArchiveUnits(CClassicArchive& archive)
{
    DoUnversionedNodListWithoutNulls(archive, BlockUnitInfos);
}

// The first symmetry that is set decides. Mirroring a turned block equals turning its mirrored
// shape the other way, and a symmetry lets that mirrored shape be replaced by a plain turn of the
// block.
u32 CGameCtnBlockInfoVariant::SSymmetries::MirrorDir(u32 dir) const
{
    using enum EBlockSymmetry;
    // Mirroring z and then x is a half turn, which is why H uses MirrorZ.
    if (H) return SideInSymmetry(MirrorZ, dir);
    if (V) return SideInSymmetry(MirrorX, dir);
    // The diagonals are crossed on purpose: ComputeSymmetries sets D1 from SwapXZ, but
    // SwapAndMirror is used here. Swapping x and z and then mirroring x gives (mirroredZ, y, x),
    // the quarter turn for dir 1 in RotateUnitOffset, so the direction has to change by that turn.
    if (D1) return SideInSymmetry(SwapAndMirror, dir);
    return D2 ? SideInSymmetry(SwapXZ, dir) : dir;
}

// The u32 in front is a placeholder: it is written as 0, and its value is dropped on reading. It
// has to stay, or the four flags would be read from the wrong position.
void CGameCtnBlockInfoVariant::SSymmetries::Archive(CClassicArchive& archive)
{
    DoFields(archive, u32(), H, V, D1, D2);
}

void CGameCtnBlockInfoVariant::ArchiveMobils(CClassicArchive& archive)
{
    // Clearing first keeps entries of an earlier state from surviving in the slots that the count
    // brings back.
    if (!archive.IsWriting) MobilSlots.clear();
    archive.DoCount(&MobilSlots, sizeof(u32));
    for (MobilSlot& slot : MobilSlots) DoUnversionedNodListWithoutNulls(archive, slot);
}

void CGameCtnBlockInfoVariant::ArchiveTriggers(CClassicArchive& archive)
{
    // Version 1 is what gets written. On reading, CheckChunkVersion puts the stored version here,
    // and version 0 ends after the three solids.
    u32 version = 1;
    if (!CheckChunkVersion(archive, &version)) return;
    DoFields(archive, PhysicsModTriggerSolid, ScreenInteractionTriggerSolid, WayPointTriggerSolid);
    if (version >= 1) return DoFields(archive, PhysicsModTriggerType);
    // Older files do not store PhysicsModTriggerType. A trigger that lies flat then gets the type PlusY.
    const CPlugTree* const tree = PhysicsModTriggerSolid ? PhysicsModTriggerSolid->GetTree() : nullptr;
    if (!tree || !tree->Surface || !tree->Surface->GetGmSurf()) return;
    const GmBoxAligned box = tree->Surface->GetGmSurf()->GetLocalBox();
    // A half height of 1 with a half depth of 16 gives PlusY, while 8 and 4 leave the type as it
    // was, which is PlusZ in a new variant. The width in x plays no part.
    if (box.HalfDiag.z > box.HalfDiag.y) PhysicsModTriggerType = EPhysicsModTrigger::PlusY;
}

CGameCtnBlockUnitInfo* CGameCtnBlockInfoVariant::GetUnit(u32 index) const
{
    return index < BlockUnitInfos.size() ? BlockUnitInfos[index].Get() : nullptr;
}

// Units are dereferenced without a test, so the list must hold no nulls. The chunk reader and the
// kRefusesNull flag of BlockUnitInfos serve this rule, and code that fills the list directly has
// to keep it as well.
static CGameCtnBlockUnitInfo* FindUnit(const auto& units, auto isWanted)
{
    const auto found = std::ranges::find_if(units, [&](const auto& unit) { return isWanted(*unit); });
    return found == units.end() ? nullptr : found->Get();
}

// The finder narrows the search to one column, so only the height is left to compare.
CGameCtnBlockUnitInfo* CGameCtnBlockInfoVariant::FindUnitAt(const GmNat3& offset) const
{
    for (const auto& place : FindColumn(offset.x, offset.z))
        if (BlockUnitInfos[place.Index]->Offset.y == offset.y) return BlockUnitInfos[place.Index].Get();
    return nullptr;
}

// Neither the finders nor Size are updated here, so call UpdateDerived once all units are added.
// The reference stays valid while the list grows, as each unit is an object of its own.
CGameCtnBlockUnitInfo& CGameCtnBlockInfoVariant::AddUnit(const GmNat3& offset)
{
    BlockUnitInfos.push_back(new CGameCtnBlockUnitInfo(offset, 0, 0));
    return *BlockUnitInfos.back();
}

// Counts up to the top unit, gaps included: units at heights 0 and 3 give 4. A column without
// units gives 0.
u32 CGameCtnBlockInfoVariant::GetColumnHeight(u32 x, u32 z) const
{
    u32 height = 0;
    for (const auto& place : FindColumn(x, z)) height = std::max(height, BlockUnitInfos[place.Index]->Offset.y + 1);
    return height;
}

bool CGameCtnBlockInfoVariant::HasTerrainModifierUnits() const
{
    return FindUnit(BlockUnitInfos, [](const auto& unit) { return unit.TerrainModifierId.IsAssigned(); });
}

CGameCtnBlockUnitInfo* CGameCtnBlockInfoVariant::FindFirstReplacementUnit() const
{
    return FindUnit(BlockUnitInfos, [](const auto& unit) { return bool(unit.ReplacementBlockInfo); });
}

// One and the same unit must name the model and allow the direction. `ownDir` is reduced to 0 to 3
// first, while `replacedDir` is compared as given.
bool CGameCtnBlockInfoVariant::IsReplacedBy(const CGameCtnBlockInfo& replacedModel, u32 ownDir, u32 replacedDir) const
{
    return FindUnit(BlockUnitInfos, [&](const auto& unit) {
        const std::vector<u32> dirs = DirectionsOfMode(ownDir % 4, unit.ReplacementDir);
        return unit.ReplacementBlockInfo.Get() == &replacedModel && std::ranges::find(dirs, replacedDir) != dirs.end();
    });
}

bool CGameCtnBlockInfoVariant::HasPillarUnits() const
{
    return FindUnit(BlockUnitInfos, [](const auto& unit) { return bool(unit.PillarBlockInfo); });
}

bool CGameCtnBlockInfoVariant::HasPillarUnitAt(u32 x, u32 z) const
{
    return std::ranges::any_of(FindColumn(x, z),
                               [&](const auto& place) { return bool(BlockUnitInfos[place.Index]->PillarBlockInfo); });
}

CGameCtnBlockUnitInfo* CGameCtnBlockInfoVariant::FindFirstClipUnit() const
{
    return FindUnit(BlockUnitInfos, [](const auto& unit) { return bool(unit.Clips[kNorth]); });
}

void CGameCtnBlockInfoVariant::ApplyZoneId(CMwId id)
{
    for (const auto& unit : BlockUnitInfos) unit->TerrainZoneId = id;
}

CGameCtnBlockInfoVariant::EGroundLevel CGameCtnBlockInfoVariant::GetNeighbourGroundLevel(const GmNat3& offset,
                                                                                         u32 clipSide) const
{
    // Macroblocks may have several units in one cell. It is enough if one of them has a clip on this side.
    const auto hasClip = [&](const auto& place) {
        const CGameCtnBlockUnitInfo& unit = *BlockUnitInfos[place.Index];
        return unit.Offset.y == offset.y && unit.GetClip(clipSide);
    };
    const bool isOpen = std::ranges::any_of(FindColumn(offset.x, offset.z), hasClip);
    // The neighbour may lie outside the block, for example at x = -1, hence the signed offset.
    return isOpen ? GetGroundLevelAt(ToInt3(MoveBySide(offset, clipSide))) : kUndefined;
}

const CGameCtnBlockInfoVariant::MobilSlot* CGameCtnBlockInfoVariant::GetMobilSlot(u32 slot) const
{
    return slot < MobilSlots.size() ? &MobilSlots[slot] : nullptr;
}

// Only a missing or empty slot gives null. Entry 5 of a slot with three entries gives entry 0,
// whereas SetMobil and RemoveMobil ignore such an index.
CGameCtnBlockInfoMobil* CGameCtnBlockInfoVariant::GetMobilEntry(u32 slot, u32 entry) const
{
    const MobilSlot* const mobils = GetMobilSlot(slot);
    return !mobils || mobils->empty() ? nullptr : (*mobils)[entry < mobils->size() ? entry : 0].Get();
}

CSceneMobil* CGameCtnBlockInfoVariant::GetMobil(u32 slot, u32 entry) const
{
    const CGameCtnBlockInfoMobil* const mobil = GetMobilEntry(slot, entry);
    return mobil ? mobil->Mobil.Get() : nullptr;
}

// Slots alone do not count: a variant with no slots, or with only empty ones, has no mobils.
bool CGameCtnBlockInfoVariant::HasMobils() const { return !std::ranges::all_of(MobilSlots, &MobilSlot::empty); }

// Drops all entries, including those in slots that remain. GrowMobilSlots, in contrast, keeps them
// and never shrinks the list.
void CGameCtnBlockInfoVariant::ResetMobilSlots(u32 count) { MobilSlots.assign(count, {}); }
void CGameCtnBlockInfoVariant::GrowMobilSlots(u32 count)
{
    if (count > MobilSlots.size()) MobilSlots.resize(count);
}

void CGameCtnBlockInfoVariant::AddMobil(u32 slot, CMwNod* nod)
{
    // The nod is tested before an entry is pushed, so that an unsuitable one does not leave an
    // entry without a mobil. For a solid, the mobil made by this test is discarded and SetMobil
    // makes the one that is kept. Slots are not created here; ResetMobilSlots or GrowMobilSlots
    // must have done so.
    if (slot >= MobilSlots.size() || !ToMobil(nod)) return;
    MobilSlots[slot].push_back(new CGameCtnBlockInfoMobil);
    SetMobil(slot, u32(MobilSlots[slot].size() - 1), nod);
}

void CGameCtnBlockInfoVariant::SetMobil(u32 slot, u32 entry, CMwNod* nod)
{
    if (slot < MobilSlots.size() && entry < MobilSlots[slot].size()) TakeMobil(*MobilSlots[slot][entry], nod);
}

// Later entries move down by one, so indexes held elsewhere may then mean another mobil. The slot
// stays even when it becomes empty, which keeps the numbers of the other slots.
void CGameCtnBlockInfoVariant::RemoveMobil(u32 slot, u32 entry)
{
    if (slot < MobilSlots.size() && entry < MobilSlots[slot].size())
        MobilSlots[slot].erase(MobilSlots[slot].begin() + entry);
}

void CGameCtnBlockInfoVariant::SetHelperMobil(CMwNod* nod)
{
    const CMwNodRef<CSceneMobil> mobil = ToMobil(nod);
    // Null clears the helper, but an object of an unsuitable class leaves it alone. Testing
    // `mobil` alone could not tell these two cases apart.
    if (mobil || !nod) HelperMobil = mobil;
}

void CGameCtnBlockInfoVariant::SetFacultativeHelperMobil(CMwNod* nod)
{
    const CMwNodRef<CSceneMobil> mobil = ToMobil(nod);
    // The same rule as in SetHelperMobil: null clears, an unsuitable object changes nothing.
    if (mobil || !nod) FacultativeHelperMobil = mobil;
}

CMwNodRef<CPlugSolid> CGameCtnBlockInfoVariant::TakeLegacyTrigger()
{
    // The exchange empties LegacyTrigger, so a second call returns null. The local reference keeps
    // the mobil alive until its solid has been put into the result.
    const CMwNodRef<CSceneMobil> trigger = std::exchange(LegacyTrigger, {});
    CPlugSolid* const solid = trigger ? trigger->GetSolid() : nullptr;
    // A solid that has a Model is replaced by that Model.
    return solid && solid->Model ? solid->Model : solid;
}

// An unknown index gives a default offset instead of an error, so check the index first where the
// difference matters.
GmInt3 CGameCtnBlockInfoVariant::GetRotatedUnitOffset(u32 index, u32 dir) const
{
    const CGameCtnBlockUnitInfo* const unit = GetUnit(index);
    return unit ? RotateUnitOffset(ToInt3(unit->Offset), Size, dir) : GmInt3();
}

// After a turn the old Min need not be the lowest corner, so the box is built again from both
// turned corners. For a size of (3, 1, 2) and dir 1, (0, 0, 0) becomes (1, 0, 0) and (2, 0, 1)
// becomes (0, 0, 2), which gives the box from (0, 0, 0) to (1, 0, 2).
SBlockBox CGameCtnBlockInfoVariant::GetRotatedBox(u32 dir) const
{
    const GmInt3 corner = RotateUnitOffset(OffsetBoundingBox.Min, Size, dir);
    SBlockBox box{ corner, corner };
    box.Add(RotateUnitOffset(OffsetBoundingBox.Max, Size, dir));
    return box;
}

// `cell` is where the lowest corner of the turned block stands. The box can still begin below it,
// since OffsetBoundingBox may have negative offsets.
SBlockBox CGameCtnBlockInfoVariant::GetPlacedBox(const GmInt3& cell, u32 dir) const
{
    const SBlockBox box = GetRotatedBox(dir);
    return { Sum(cell, box.Min), Sum(cell, box.Max) };
}

std::vector<u32> CGameCtnBlockInfoVariant::GetAllowedDirs(u32 dir) const { return DirectionsOfMode(dir % 4, MultiDir); }

// Computes everything afresh from the cells, so it can be called again after each change. The one
// exception is ManualSymmetries, which it can only reduce.
void CGameCtnBlockInfoVariant::UpdateDerived(EBlockKind kind)
{
    ResetFinders();
    Kind = kind;
    // Starting at 1 gives a variant without cells the size and box of a single cell.
    Size = { 1, 1, 1 };
    HasFreeClips = false;
    CGameCtnBlockInfoClip* unread = nullptr;
    // Small copies of the cells, which are quicker to go through than BlockUnitInfos. Only cells with clips are looked
    // up there, and most cells have none.
    std::vector<SCell> cells;
    cells.reserve(BlockUnitInfos.size());
    for (const auto& unit : BlockUnitInfos) {
        const GmNat3& offset = unit->Offset;
        Size = { std::max(Size.x, offset.x + 1), std::max(Size.y, offset.y + 1), std::max(Size.z, offset.z + 1) };
        cells.push_back({ offset, false });
        // The loop goes on past the four sides up to kDown. Clips there count for HasFreeClips and
        // for the reading test, but not for HasClips, because the box and the symmetries look at
        // the four sides only.
        for (u32 side = 0; side <= kDown; ++side) {
            const CMwNodRef<CGameCtnBlockInfoClip> clip = unit->GetClip(side);
            if (!clip) continue;
            cells.back().HasClips |= side < 4;
            HasFreeClips |= clip->IsFreeClip();
            if (clip->IsBeingRead()) unread = clip.Get();
        }
    }
    // Max is the last cell, not one past it: a size of (3, 1, 2) gives (2, 0, 1).
    OffsetBoundingBox = { {}, ToInt3({ Size.x - 1, Size.y - 1, Size.z - 1 }) };
    // While a clip is still being read, the variant is handed to it and the work stops. The box
    // then covers just the cells, and the symmetries keep their earlier values, so a half-read
    // clip cannot remove a manual symmetry. If several clips are being read, the last one found
    // gets the variant.
    if (unread) return unread->UpdateAfterReading(*this);

    using enum EBlockKind;
    // For the other kinds, the box grows by the cell beyond each clip that is not free. A clip
    // that leads from x = 0 to x = -1 moves Min.x to -1. Size does not change, so turning still
    // works with the block's own cells.
    if (kind != Road && kind != Clip && kind != FreeClip && kind != RectAsym)
        for (size_t i = 0; i < cells.size(); ++i)
            for (u32 side = 0; cells[i].HasClips && side < 4; ++side)
                if (const auto& clip = BlockUnitInfos[i]->Clips[side]; clip && !clip->IsFreeClip())
                    OffsetBoundingBox.Add(ToInt3(MoveBySide(cells[i].Offset, side)));
    ExtendBoxWithAutoTerrains();
    VolumeSymmetries = ComputeSymmetries(cells);
    // A manual symmetry that the cells lack is cleared for good: it does not come back when a
    // later change makes the cells symmetrical again.
    ManualSymmetries.H &= VolumeSymmetries.H;
    ManualSymmetries.V &= VolumeSymmetries.V;
    ManualSymmetries.D1 &= VolumeSymmetries.D1;
    ManualSymmetries.D2 &= VolumeSymmetries.D2;
}

// Compares each side with the side onto which the symmetry maps it. Where `unit` has no clip, the
// mirrored unit must have none either.
static bool DoClipsMatch(const CGameCtnBlockUnitInfo& unit, const CGameCtnBlockUnitInfo& mirrored,
                         EBlockSymmetry symmetry)
{
    for (u32 side = 0; side < 4; ++side) {
        const auto &clip = unit.Clips[side], &other = mirrored.Clips[SideInSymmetry(symmetry, side)];
        if (clip ? !clip->IsCompatibleClip(other.Get()) : bool(other)) return false;
    }
    return true;
}

// `cells` must run parallel to BlockUnitInfos, as the same index is used for both. A symmetry
// holds if each cell's image exists and their clips match. Cells at (0, 0, 0), (1, 0, 0) and (0,
// 0, 1) lack V, since (0, 0, 1) is mirrored to the empty (1, 0, 1), but they can have D1, which
// swaps the last two.
CGameCtnBlockInfoVariant::SSymmetries CGameCtnBlockInfoVariant::ComputeSymmetries(const std::vector<SCell>& cells) const
{
    // Without this, a variant with no cells would pass every test and count as fully symmetrical.
    if (cells.empty()) return {};
    const CUnitsByOffset places(cells, Size);
    const auto has = [&](EBlockSymmetry symmetry) {
        for (u32 i = 0; i < cells.size(); ++i) {
            // Blocks that are not square need no test of their own. In a size of (3, 1, 1),
            // swapping x and z sends (2, 0, 0) to (0, 0, 2), which is outside the box and is not
            // found.
            const u32 mirrored = places.Find(CellInSymmetry(symmetry, cells[i].Offset, Size.x, Size.z));
            if (mirrored == kNone) return false;
            if ((cells[i].HasClips || cells[mirrored].HasClips) &&
                !DoClipsMatch(*BlockUnitInfos[i], *BlockUnitInfos[mirrored], symmetry))
                return false;
        }
        return true;
    };
    using enum EBlockSymmetry;
    // The order must match the fields H, V, D1 and D2 of SSymmetries.
    return { has(MirrorZ), has(MirrorX), has(SwapXZ), has(SwapAndMirror) };
}

// Units and mobil entries become new objects, while solids and helper mobils are shared with the
// source. `source` must be another variant, as the own units are cleared first. Size, Kind and the
// box are not copied, so UpdateDerived has to follow.
void CGameCtnBlockInfoVariant::CopyFrom(const CGameCtnBlockInfoVariant& source)
{
    BlockUnitInfos.clear();
    for (const auto& unit : source.BlockUnitInfos) BlockUnitInfos.push_back(new CGameCtnBlockUnitInfo(*unit));
    // Only slots that both variants have are copied. With 2 slots here and 5 in the source, the
    // last 3 are left out, so set the number of slots beforehand if all are wanted. Surplus slots
    // here keep their entries.
    for (size_t slot = 0; slot < std::min(MobilSlots.size(), source.MobilSlots.size()); ++slot) {
        MobilSlots[slot].clear();
        for (const auto& mobil : source.MobilSlots[slot])
            MobilSlots[slot].push_back(new CGameCtnBlockInfoMobil(*mobil));
    }
    WayPointTriggerSolid = source.WayPointTriggerSolid;
    PhysicsModTriggerType = source.PhysicsModTriggerType;
    PhysicsModTriggerSolid = source.PhysicsModTriggerSolid;
    ScreenInteractionTriggerSolid = source.ScreenInteractionTriggerSolid;
    HelperMobil = source.HelperMobil;
    FacultativeHelperMobil = source.FacultativeHelperMobil;
    SpawnLoc = source.SpawnLoc;
    ManualSymmetries = source.ManualSymmetries;
    VolumeSymmetries = source.VolumeSymmetries;
    MultiDir = source.MultiDir;
    VariantFlags = source.VariantFlags;
    Name = source.Name;
}
