/*
 * Turns the stored zone ids of a ground column into zones of this collection, and derives from a
 * column the ground that its neighbours must have. RebuildGenealogy comes first: it resolves the
 * ids, falls back on other ground where one is unknown, and keeps the old ids for saving in that
 * case. The neighbour methods need such a rebuilt column, because they follow its zones. They copy
 * the column, take zones off its end or add some, and enter the ground to which the last one
 * leads. CompareNeighbourGenealogies relates two adjoining columns in this way.
 */
#include "core/log.h"
#include "game/map/catalog/collection.h"
#include "game/map/patterns.h"
#include "game/map/terrain/genealogy_relations.h"
#include "game/map/terrain/zone_transition.h"

#include <algorithm>

using FrontierWay = std::vector<CGameCtnZoneFrontier*>;

// Null marks a frontier that was not found, so a way with a single gap is as useless as an empty
// one.
static bool LeadsThere(const FrontierWay& way) { return !way.empty() && std::ranges::count(way, nullptr) == 0; }

// Logs an id once per collection, however many columns name it. Unassigned ids are not worth a
// message.
void CGameCtnCollection::ReportUnknownZone(CMwId zoneId) const
{
    if (zoneId.IsAssigned() && m_ReportedZoneIds.insert(zoneId.Value).second)
        Log("[Map] \"" + CollectionId.GetText() + "\" has no zone \"" + zoneId.GetText() + "\"");
}

// Returns the frontier zones by which the ground changes from the void to `zone`, in this order. The list is empty if
// `zone` is itself a frontier from the void, or if its frontier is unknown. It holds null if the frontier from the void
// is missing.
FrontierWay CGameCtnCollection::FindWayFromVoid(const CGameCtnZone& zone) const
{
    // With a frontier F from A to B, the flat zone B gives { VoidToB }, while F gives { VoidToA, F
    // }. A transition takes the way of the frontier that its ReplacementZoneId names.
    if (zone.IsKindOf(ClassIdOf<CGameCtnZoneFlat>)) return { FindVoidFrontier(zone.ZoneId) };
    const auto* const transition = NodAs<CGameCtnZoneTransition>(&zone);
    CGameCtnZoneFrontier* const frontier = FindFrontierZone(transition ? transition->ReplacementZoneId : zone.ZoneId);
    if (!frontier || frontier->IsFromVoid()) return {};
    return { FindVoidFrontier(frontier->ParentZoneId), frontier };
}

// Returns true if `zone` is a transition without the piece `index`. Returns false if `index` is kNoIndex.
static bool LacksPiece(const CGameCtnZone& zone, u32 index)
{
    const auto* const transition = NodAs<CGameCtnZoneTransition>(&zone);
    return transition && index != CGameCtnZoneGenealogy::kNoIndex && !transition->GetPiece(index);
}

// Returns false if there is not even a default frontier from the void, if no current zone is
// found, or if the current zone does not fit the column.
bool CGameCtnCollection::RebuildGenealogy(CGameCtnZoneGenealogy& column, s32 baseHeight, bool computeHeights) const
{
    // Taken before the column is emptied, because the lookups and the last step below need the ids
    // as they were stored.
    CGameCtnZoneGenealogy::SIds ids = column.GetIdsToSave();
    column.SetHeights(-1, -1);
    column.ClearZones();
    column.BaseHeight = baseHeight;

    bool isKnown = true;
    const auto find = [&](auto* zone, CMwId id) {
        // Only the first unknown zone of a column is reported, and the current zone is looked up
        // first. A column with the way VoidToGone and the zone Gone therefore logs just "Gone".
        if (!zone && std::exchange(isKnown, false)) ReportUnknownZone(id);
        return zone;
    };
    const bool hasCurrent = ids.CurrentZoneId.IsAssigned();
    CGameCtnZone* zone = hasCurrent ? find(FindZone(ids.CurrentZoneId), ids.CurrentZoneId) : nullptr;
    FrontierWay way;
    for (const CMwId id : ids.ZoneIds) way.push_back(find(FindFrontierZone(id), id));
    const bool isWayStored = LeadsThere(way);
    // A way with a gap is not mended but replaced as a whole by the one that leads to the current
    // zone.
    if (!isWayStored && zone) way = FindWayFromVoid(*zone);
    if (!LeadsThere(way)) way = { DefaultZoneVoidFrontier.Get() };
    if (!way[0]) return false;
    for (CGameCtnZoneFrontier* frontier : way) column.AddZone(*frontier);

    u32 index = ids.CurrentIndex, dir = ids.Dir % 4;
    // Ground that is shown in place of the stored zone has no piece or direction, so both start
    // again at 0.
    const auto showGround = [&](CGameCtnZone* ground) {
        zone = ground;
        index = dir = 0;
    };
    const CGameCtnZoneFrontier& last = *way.back();
    // Without a current zone the column shows the ground at the end of its way. If the stored way
    // is good but names a current zone that is missing, the index decides in the next step.
    if (!zone && !(hasCurrent && isWayStored)) showGround(last.ChildZone.Get());
    if (!zone || LacksPiece(*zone, index)) {
        isKnown = false;
        column.IsLegacyState = false;
        // An index below kFullPattern can be a piece of a frontier, so the last frontier stands in
        // and keeps index and direction. From kFullPattern on, the ground behind that frontier is
        // shown.
        if (index >= kFullPattern)
            showGround(FindZone(last.ChildZoneId));
        else
            zone = way.back();
    }
    const bool fits = column.SetCurrentZone(zone, index, dir);
    // The heights depend on the current zone: on the way { VoidToA, F } with a rise of 2, the
    // bottom is 2 for the ground B but 0 for F itself. They must therefore follow SetCurrentZone.
    if (computeHeights) column.ComputeHeights(baseHeight);
    // Must come last, because SetCurrentZone makes the column save the zone that it shows. The
    // stored ids would be lost with the next save.
    if (!isKnown) column.SetIdsToSave(std::move(ids));
    return fits && zone;
}

// A border of the kind Child lies on the ground behind its last frontier. The other kinds show
// that frontier itself. The id is unassigned if the border has no way or its frontier is unknown.
CMwId CGameCtnCollection::GetBorderZoneId(const CGameCtnZoneTransition& transition, u32 side) const
{
    const CGameCtnZoneTransition::SBorder& border = transition.Borders[side];
    const CMwId id = border.Genealogy->ZoneIds.empty() ? CMwId() : border.Genealogy->ZoneIds.back();
    if (border.Border != EZoneTransitionBorder::Child) return id;
    const CGameCtnZoneFrontier* const frontier = FindFrontierZone(id);
    return frontier ? frontier->ChildZoneId : CMwId();
}

void CGameCtnCollection::RebuildTransitionGenealogies(CGameCtnZoneTransition& transition) const
{
    for (u32 side = 0; side < 4; ++side) {
        CGameCtnZoneGenealogy& column = *transition.Borders[side].Genealogy;
        // GetBorderZoneId reads ZoneIds, so the ids to save must be back in place before the state
        // is set. An earlier rebuild may have put other ground there.
        column.SetIds(column.GetIdsToSave());
        column.SetCurrentState(GetBorderZoneId(transition, side), 0, kNorth);
        RebuildGenealogy(column, 0, true);
    }
}

// The slots 0 to 7 are the neighbours around a cell, and 8 is the cell itself. Returns the slot that becomes `slot`
// when a piece of ground is turned to `dir`.
static u32 TurnSlotBack(u32 slot, u32 dir) { return slot == 8 ? slot : (slot - 2 * dir) % 8; }

// Turning a piece shifts the ring of eight slots by two per direction. For slot 0 and direction 1,
// 0 - 2 wraps as a u32, and the remainder by 8 is still 6, as 8 divides the range of a u32.
bool CGameCtnCollection::GetFrontierNeighbourFlag(u32 slot, u32 dir, u32 pieceIndex)
{
    return Pattern3x3GetSlot(Pattern3x3Get(pieceIndex), TurnSlotBack(slot, dir));
}

// Leaves `neighbour` unchanged if the current zone is of none of the three kinds.
void CGameCtnCollection::GetNeighbourGenealogy(const CGameCtnZoneGenealogy& column, u32 slot,
                                               CGameCtnZoneGenealogy& neighbour) const
{
    if (column.IsCurrentFlat())
        neighbour.CopyFrom(column);
    else if (column.IsCurrentFrontier()) {
        neighbour.CopyZonesFrom(column);
        // On the way { VoidToA, F }, a raised neighbour keeps F and enters B. Another one loses F
        // and enters A, the ground from which F starts.
        if (!GetFrontierNeighbourFlag(slot, column.Dir, column.CurrentIndex)) neighbour.RemoveLastZone();
        neighbour.EnterLastChildZone();
    } else if (column.IsCurrentTransition())
        GetTransitionNeighbourGenealogy(column, slot, neighbour);
}

void CGameCtnCollection::GetTransitionNeighbourGenealogy(const CGameCtnZoneGenealogy& column, u32 slot,
                                                         CGameCtnZoneGenealogy& neighbour) const
{
    // Copied before the piece is looked up, so that a missing piece leaves the neighbour equal to
    // the column.
    neighbour.CopyFrom(column);
    const auto& transition = static_cast<const CGameCtnZoneTransition&>(*column.CurrentZone);
    const CGameCtnZoneTransition* const piece = transition.GetPiece(column.CurrentIndex);
    if (!piece) return;
    // A way from FindWayFromVoid ends with the frontier that stands for the transition. It makes
    // room for the zones of the piece.
    neighbour.RemoveLastZone();
    u32 turned = TurnSlotBack(slot, column.Dir);
    if (turned == 8) {
        if (CGameCtnZoneFrontier* const frontier = FindFrontierZone(piece->ReplacementZoneId))
            neighbour.AddZone(*frontier);
    } else {
        using enum EZoneTransitionBorder;
        // Odd slots are corners, and a corner is read from the border of the side after it. Slot 1
        // uses border 1 and slot 7 uses border 0, while the even slot 4 uses border 2.
        const bool isCorner = turned % 2;
        const CGameCtnZoneTransition::SBorder& border = piece->Borders[(turned + isCorner) % 8 / 2];
        const auto& zones = border.Genealogy->Zones;
        // Starts at 1 because the neighbour already has the frontier from the void at the start of
        // its way.
        for (size_t i = 1; i < zones.size(); ++i) neighbour.AddZone(*zones[i]);
        if (isCorner && (border.Border == ParentToChild || border.Border == Straight)) neighbour.RemoveLastZone();
    }
    neighbour.EnterLastChildZone();
}

// Unlike GetNeighbourGenealogy, this keeps a frontier as it is, so that a comparison sees the
// frontier and not the ground beside it.
void CGameCtnCollection::GetNeighbourGenealogyOrCopy(const CGameCtnZoneGenealogy& column, u32 slot,
                                                     CGameCtnZoneGenealogy& neighbour) const
{
    if (column.IsCurrentTransition())
        GetTransitionNeighbourGenealogy(column, slot, neighbour);
    else
        neighbour.CopyFrom(column);
}

void CGameCtnCollection::GetNeighbourGenealogies(const CGameCtnZoneGenealogy& column,
                                                 std::span<CGameCtnZoneGenealogy, 9> neighbours) const
{
    for (u32 slot = 0; slot < 9; ++slot) GetNeighbourGenealogy(column, slot, neighbours[slot]);
}

// The slot is where `b` lies as seen from `a`, and must be 0 to 7. Seen from `b`, `a` lies
// opposite: slot 1 becomes 5, and slot 6 becomes 2.
EGenealogyRelation CGameCtnCollection::CompareNeighbourGenealogies(const CGameCtnZoneGenealogy& a,
                                                                   const CGameCtnZoneGenealogy& b, u32 slot,
                                                                   bool* viaTails) const
{
    CGameCtnZoneGenealogy towardsB, towardsA;
    GetNeighbourGenealogyOrCopy(a, slot, towardsB);
    GetNeighbourGenealogyOrCopy(b, (slot + 4) % 8, towardsA);
    return CompareGenealogiesEx(towardsB, towardsA, viaTails);
}
