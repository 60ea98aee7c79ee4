/*
 * Keeps the stack of frontiers under a column, the heights to which they lead, and the piece of
 * ground on top. Zones and ZoneHeights run in parallel: adding or removing a zone changes both,
 * and equal sizes are the sign that the heights are known. SetCurrentZone stores the shown piece,
 * then lets ComputeHeights derive the heights from BaseHeight and UpdateZoneIds derive the ids
 * from the pointers. The chunks name zones by id only, so reading them leaves Zones and
 * CurrentZone as they are.
 */
#include "game/map/terrain/genealogy.h"

#include "core/chunk_rows.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/patterns.h"
#include "game/map/terrain/zone_transition.h"

#include <limits>

// clang-format off
MW_CLASS_TABLE(CGameCtnZoneGenealogy) = {
    .ClassId = 0x0311D000,
    .Factory = MwNew<CGameCtnZoneGenealogy>,
    .Members = {
        FIELD(CurrentZoneId),
        FIELD(CurrentIndex),
        FIELD(Dir),
        FIELD(ZoneIds),
        NODE(CurrentZone, CGameCtnZone, .Access = kRead),
        FIELD(Zones, .Target = ClassIdOf<CGameCtnZone>, .Access = kRead),
        FIELD(ZoneHeights, .Access = kRead),
        FIELD(BaseHeight, .Access = kRead),
        FIELD(BottomHeight, .Access = kRead),
        FIELD(TopHeight, .Access = kRead),
        ACTION(RemoveLastZoneId),
        ACTION(AddZoneId),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(
            DoList(archive, it.ZoneIds);
            archive.DoArray(&it.ZoneHeights))},
        {0x001, kReadOnly, RUNS(
            DoFields(archive, it.CurrentIndex, it.Dir);
            it.IsLegacyState = true)},
        {0x002, kSaved, RUNS(
            if (archive.IsWriting) it.UpdateZoneIds(false);
            SIds ids = it.GetIdsToSave();
            DoList(archive, ids.ZoneIds);
            DoFields(archive, ids.CurrentIndex, ids.Dir, ids.CurrentZoneId);
            if (!archive.IsWriting) it.SetIds(std::move(ids)))},
    },
};
// clang-format on

void CGameCtnZoneGenealogy::Reset()
{
    ClearZones();
    ClearZoneIds();
    SetCurrentState({}, kNoIndex, kNorth);
    BaseHeight = -1;
    SetHeights(0, 0);
}

void CGameCtnZoneGenealogy::ClearZones()
{
    Zones.clear();
    ZoneHeights.clear();
    CurrentZone = nullptr;
}

void CGameCtnZoneGenealogy::AddZone(CGameCtnZoneFrontier& zone)
{
    // Two empty buffers have equal sizes too, so the first zone gets a height only if BaseHeight
    // is set. If it gets none, the sizes differ from then on, and later zones get none either
    // until ComputeHeights runs. The test comes before the push, which changes the size of Zones.
    const bool hasHeight = AreHeightsKnown() && !(Zones.empty() && BaseHeight == -1);
    const s32 last = ZoneHeights.empty() ? BaseHeight : ZoneHeights.back();
    Zones.push_back(&zone);
    if (hasHeight) ZoneHeights.push_back(WrappingSum(last, zone.GetHeightChange()));
}

void CGameCtnZoneGenealogy::RemoveLastZone()
{
    if (Zones.empty()) return;
    // Goes first because AreHeightsKnown compares the sizes, which would differ once Zones has
    // lost its last entry.
    if (AreHeightsKnown()) ZoneHeights.pop_back();
    Zones.pop_back();
}

void CGameCtnZoneGenealogy::ReplaceFirstZone(CGameCtnZoneFrontier& zone)
{
    if (Zones.empty()) return;
    Zones[0] = &zone;
    if (Zones.size() > 1) RebaseHeights();
}

void CGameCtnZoneGenealogy::RemoveFirstZone(bool rebase)
{
    // The only zone of a column is not removed. With heights { 0, 2, 5 }, rebasing gives { 0, 0, 3
    // } and erasing leaves { 0, 3 }; without rebasing, { 2, 5 } is left.
    if (Zones.size() < 2) return;
    if (AreHeightsKnown()) {
        if (rebase) RebaseHeights();
        ZoneHeights.erase(ZoneHeights.begin());
    }
    Zones.erase(Zones.begin());
}

// Moves all heights but the first by the same amount, so that the second becomes equal to the first.
void CGameCtnZoneGenealogy::RebaseHeights()
{
    if (ZoneHeights.size() < 2) return;
    const s32 step = WrappingSum(ZoneHeights[0], s32(0u - ZoneHeights[1]));
    for (size_t i = 1; i < ZoneHeights.size(); ++i) ZoneHeights[i] = WrappingSum(ZoneHeights[i], step);
}

void CGameCtnZoneGenealogy::EnterLastChildZone()
{
    CurrentZone = Zones.empty() ? nullptr : Zones.back()->ChildZone.Get();
    CurrentIndex = 0;
    Dir = kNorth;
}

// One frontier with flat ground gives 2 - 2 = 0, a second frontier that is itself shown gives 4 -
// 3 = 1, and the flat ground behind it gives 4 - 2 = 2.
s32 CGameCtnZoneGenealogy::GetLevel() const { return s32(2 * Zones.size()) - (IsCurrentFlat() ? 2 : 3); }

s32 CGameCtnZoneGenealogy::GetLastHeight() const
{
    return Zones.empty() || !AreHeightsKnown() ? -1 : ZoneHeights.back();
}

s32 CGameCtnZoneGenealogy::GetParentHeight() const
{
    if (Zones.size() < 2) return BaseHeight == 0 ? 0 : -1;
    return AreHeightsKnown() ? ZoneHeights[Zones.size() - 2] : -1;
}

void CGameCtnZoneGenealogy::SetHeights(s32 bottom, s32 top)
{
    BottomHeight = bottom;
    TopHeight = top;
}

void CGameCtnZoneGenealogy::ComputeHeights(s32 base)
{
    BaseHeight = base;
    SetHeights(-1, -1);
    ZoneHeights.clear();
    for (s32 height = base; const CGameCtnZoneFrontier* zone : Zones)
        ZoneHeights.push_back(height = WrappingSum(height, zone->GetHeightChange()));
    if (!HasZones() || CurrentIndex == kNoIndex) return;

    // Flat ground lies where the last frontier ends. A frontier starts at the height of its
    // parent, and GetBlockYOffset moves it down if it sinks: from 4, a change of -2 puts the
    // bottom at 2.
    if (IsCurrentFlat())
        BottomHeight = GetLastHeight();
    else if (IsCurrentFrontier())
        BottomHeight = WrappingSum(GetLastZone()->GetBlockYOffset(), GetParentHeight());
    else if (IsCurrentTransition()) {
        const auto* const piece = static_cast<const CGameCtnZoneTransition*>(CurrentZone)->GetPiece(CurrentIndex);
        if (!piece) return;
        // The heights of the borders count from the parent's ground, so the lowest of them plus
        // the parent's height is the bottom of the whole piece.
        s32 lowest = std::numeric_limits<s32>::max();
        for (const auto& border : piece->Borders) lowest = std::min(lowest, border.Genealogy->BottomHeight);
        BottomHeight = WrappingSum(GetParentHeight(), lowest);
    }
    TopHeight = WrappingSum(BottomHeight, s32(CurrentZone->Height));
}

SGameCtnTerrainColumn CGameCtnZoneGenealogy::DescribeGround(s32 heightOffset, u32 side) const
{
    SGameCtnTerrainColumn column;
    column.Bottom = column.ParentEdgeHeight = column.ChildEdgeHeight = WrappingSum(BottomHeight, heightOffset);
    column.Top = WrappingSum(TopHeight, heightOffset);
    if (IsCurrentFlat()) column.Form = SGameCtnTerrainColumn::Flat;
    if (!IsCurrentFrontier() && !IsCurrentTransition()) return column;
    column.Form = SGameCtnTerrainColumn::Slope;
    if (IsCurrentFrontier() && side < 4) column.EdgePatternRow = Pattern3x3EdgeRowIndex(CurrentIndex, Dir % 4, side);
    if (const CGameCtnZoneFrontier* const last = GetLastZone()) {
        // The edge on the upper side lies below the top by the Height of the upper zone: with a
        // top of 3 and a Height of 1 it is at 2. The other edge stays at the bottom.
        const bool isUpwards = last->GetBlockYOffset() >= 0;
        const CGameCtnZoneFlat* const upper = (isUpwards ? last->ChildZone : last->ParentZone).Get();
        (isUpwards ? column.ChildEdgeHeight : column.ParentEdgeHeight) =
            WrappingSum(column.Top, -s32(upper ? upper->Height : 0));
    }
    return column;
}

bool CGameCtnZoneGenealogy::FitsLastFrontier(const CGameCtnZone& zone) const
{
    const CGameCtnZoneFrontier* const last = GetLastZone();
    if (!last) return false;
    if (zone.IsKindOf(ClassIdOf<CGameCtnZoneFlat>)) return zone.ZoneId == last->ChildZoneId;
    if (const auto* const transition = NodAs<CGameCtnZoneTransition>(&zone))
        return transition->ReplacementZoneId == last->ZoneId;
    const auto* const frontier = NodAs<CGameCtnZoneFrontier>(&zone);
    if (!frontier) return true;
    // Another frontier still fits if it joins the same two zones. The parent does not count if the
    // last frontier comes from the void.
    return frontier->ChildZone.Get() == last->ChildZone.Get() &&
           (frontier->ParentZone.Get() == last->ParentZone.Get() || last->IsFromVoid());
}

bool CGameCtnZoneGenealogy::SetCurrentZone(CGameCtnZone* zone, u32 index, u32 dir)
{
    const bool fits = !zone || FitsLastFrontier(*zone);
    CurrentZone = zone;
    CurrentIndex = index;
    Dir = ECardinalDir(dir);
    // Has to follow the assignments, because ComputeHeights reads the shown zone and its index.
    if (BaseHeight != -1) ComputeHeights(BaseHeight);
    // Forced, because a new index or direction makes the ids in m_IdsToSave stale even if the
    // zones are the same.
    UpdateZoneIds(true);
    return fits;
}

void CGameCtnZoneGenealogy::SetCurrentState(CMwId zoneId, u32 index, u32 dir)
{
    CurrentZoneId = zoneId;
    CurrentIndex = index;
    Dir = ECardinalDir(dir);
    m_IdsToSave.reset();
}

void CGameCtnZoneGenealogy::SetIds(SIds ids)
{
    SetCurrentState(ids.CurrentZoneId, ids.CurrentIndex, ids.Dir);
    ClearZoneIds();
    ZoneIds = std::move(ids.ZoneIds);
}

void CGameCtnZoneGenealogy::UpdateZoneIds(bool evenIfUpToDate)
{
    // A column that was only read has ids but no pointers. Returning here keeps those ids, so that
    // chunk 0x002 can save them again.
    if (!HasZones()) return;
    const auto hasId = [](CMwId id, const CGameCtnZone* zone) { return id == zone->ZoneId; };
    if (!evenIfUpToDate && hasId(CurrentZoneId, CurrentZone) && std::ranges::equal(ZoneIds, Zones, hasId)) return;
    m_IdsToSave.reset();
    ClearZoneIds();
    for (const CGameCtnZone* zone : Zones) ZoneIds.push_back(zone->ZoneId);
    CurrentZoneId = CurrentZone->ZoneId;
}

void CGameCtnZoneGenealogy::AddZoneId()
{
    const size_t place = ZoneIds.size();
    ZoneIds.push_back(place < m_RemovedIds.size() ? m_RemovedIds[place] : CMwId());
}

void CGameCtnZoneGenealogy::RemoveLastZoneId()
{
    if (ZoneIds.empty()) return;
    // The maximum keeps the buffer from shrinking, so ids from higher places survive: after three
    // ids are cut to one, two calls of AddZoneId bring both back.
    m_RemovedIds.resize(std::max(m_RemovedIds.size(), ZoneIds.size()));
    m_RemovedIds[ZoneIds.size() - 1] = ZoneIds.back();
    ZoneIds.pop_back();
}

// Removes the ids one by one rather than all at once, so that AddZoneId can still bring them back.
void CGameCtnZoneGenealogy::ClearZoneIds()
{
    while (!ZoneIds.empty()) RemoveLastZoneId();
}

void CGameCtnZoneGenealogy::CopyZonesFrom(const CGameCtnZoneGenealogy& other)
{
    if (&other == this) return;
    Reset();
    ZoneIds = other.ZoneIds;
    Zones = other.Zones;
    ZoneHeights = other.ZoneHeights;
    BaseHeight = other.BaseHeight;
}

void CGameCtnZoneGenealogy::CopyFrom(const CGameCtnZoneGenealogy& other)
{
    if (&other == this) return;
    CopyZonesFrom(other);
    CurrentZone = other.CurrentZone;
    SetCurrentState(other.CurrentZoneId, other.CurrentIndex, other.Dir);
    SetHeights(other.BottomHeight, other.TopHeight);
    // Has to follow SetCurrentState, which drops m_IdsToSave.
    if (other.m_IdsToSave) SetIdsToSave(other.GetIdsToSave());
}

bool CGameCtnZoneGenealogy::IsSameShape(const CGameCtnZoneGenealogy& a, const CGameCtnZoneGenealogy& b, u32 turn)
{
    if (a.CurrentZone != b.CurrentZone) return false;
    if (a.IsCurrentFlat()) return true;
    if (a.CurrentIndex != b.CurrentIndex) return false;
    // The unsigned difference may wrap, but 4 divides 2^32, so the remainder is still right: 0 - 3
    // gives 1.
    const u32 quarters = (a.Dir - (b.Dir + turn)) % 4;
    if (quarters == 0) return true;
    if (!a.IsCurrentFrontier()) return false;
    const u32 piece = a.CurrentIndex;
    // the pieces 4 and 13 look the same after every turn, the pieces 2 and 11 after a half turn
    return piece == 4 || piece == 13 || (quarters == 2 && (piece == 2 || piece == 11));
}

namespace {

struct SMirroredPiece {
    u32 Index;
    EBlockSymmetry Symmetry; // how mirroring changes the direction of the piece
};
using enum EBlockSymmetry;
// The row is the piece before mirroring, and Index is the piece after it. Pieces 6 and 7 turn into
// each other, and the others keep their number.
constexpr SMirroredPiece kMirroredFrontier[] = {
    { 0, SwapAndMirror }, { 1, MirrorX },  { 2, SwapAndMirror }, { 3, SwapXZ },   { 4, MirrorZ },
    { 5, MirrorX },       { 7, MirrorX },  { 6, MirrorX },       { 8, MirrorX },  { 9, SwapXZ },
    { 10, SwapXZ },       { 11, MirrorZ }, { 12, MirrorZ },      { 13, MirrorZ },
};
constexpr SMirroredPiece kMirroredTransition[] = {
    { 1, MirrorX }, { 0, MirrorX }, { 3, MirrorX }, { 2, MirrorX }, { 5, MirrorX },  { 4, MirrorX },
    { 6, SwapXZ },  { 7, SwapXZ },  { 8, SwapXZ },  { 9, MirrorX }, { 11, MirrorX }, { 10, MirrorX },
};

} // namespace

void CGameCtnZoneGenealogy::Mirror(bool noHalfTurn)
{
    CGameCtnZone* zone = CurrentZone;
    u32 index = CurrentIndex, dir = Dir % 4;
    const auto mirror = [&](const SMirroredPiece& piece) {
        index = piece.Index;
        dir = SideInSymmetry(piece.Symmetry, dir);
    };
    if (IsCurrentFlat())
        mirror({ index, MirrorZ });
    else if (IsCurrentFrontier()) {
        if (index < std::size(kMirroredFrontier)) mirror(kMirroredFrontier[index]);
    } else if (IsCurrentTransition()) {
        const auto& transition = static_cast<const CGameCtnZoneTransition&>(*CurrentZone);
        const CGameCtnBlockInfo* const model = transition.BlockInfoTransition.Get();
        if (transition.TransitionType != EZoneTransitionType::Custom) {
            const bool isOverlap = transition.TransitionType == EZoneTransitionType::Overlap;
            if (index < std::size(kMirroredTransition) && isOverlap == (index >= transition.kFirstOverlapPiece))
                mirror(kMirroredTransition[index]);
        } else if (model && model->SymmetricalBlockInfoConnected) {
            // A block with a separate mirror image makes the column change to the zone of that
            // other block. If there is no such zone, the column stays unchanged, because nothing
            // has been stored yet.
            zone = model->SymmetricalBlockInfoConnected->ZoneLink.Get();
            if (!zone) return;
            dir = (model->Dir - dir) % 4;
        } else if (model)
            dir = model->VariantBaseGround->ManualSymmetries.MirrorDir(dir);
    }
    // A mirror image after a half turn is the mirror image along the other axis, so the same
    // tables serve both cases.
    SetCurrentZone(zone, index, noHalfTurn ? dir : (dir + 2) % 4);
}
