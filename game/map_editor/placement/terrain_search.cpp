#include "game/map_editor/placement/terrain_search.h"

#include "game/map/blocks/block_info_kinds.h"
#include "game/map/catalog/collection.h"
#include "game/map/patterns.h"
#include "game/map/terrain/genealogy_relations.h"
#include "game/map/terrain/zone_transition.h"
#include "game/map_editor/placement/placement.h"

#include <algorithm>

static constexpr u32 kSlots = 9; // the points of a column: one towards each of its eight neighbours, and the middle

// One look that a column can have, with the ground at each of its nine points. `Points` holds numbers that stand for
// this ground, because numbers are quick to compare.
struct SNode {
    CMwNodRef<CGameCtnZoneGenealogy> Column;
    std::array<u16, kSlots> Points;
};

// Keeps what searches on one map have computed, because users who build much need the same results again and again.
class CTerrainSearchCache {
public:
    explicit CTerrainSearchCache(const CGameCtnChallenge& map)
        : m_Grid(map.Grid), m_Collection(*map.Collection), m_MapHeight(s32(map.Grid->GetSize().y))
    {
    }
    bool IsOf(const CGameCtnChallenge& map) const
    {
        // The numbers that stand for ground have only 16 bits. Once there are this many of them, the next search starts
        // with an empty cache.
        constexpr size_t kManyPoints = 10'000;
        return m_Grid.lock() == map.Grid && m_Points.size() < kManyPoints;
    }

    const SNode& Get(const CGameCtnZoneGenealogy& column)
    {
        std::vector<u64> key = GetKey(column);
        key.insert(key.end(), { u64(uintptr_t(column.CurrentZone)), column.CurrentIndex, column.Dir });
        const auto [found, isNew] = m_Nodes.try_emplace(std::move(key));
        SNode& node = found->second;
        if (!isNew) return node;
        node.Column = new CGameCtnZoneGenealogy;
        node.Column->CopyFrom(column);
        std::array<CGameCtnZoneGenealogy, kSlots> points;
        m_Collection.GetNeighbourGenealogies(column, points);
        for (u32 slot = 0; slot < kSlots; ++slot) node.Points[slot] = GetPoint(points[slot]);
        return node;
    }

    u32 GetDistance(u16 a, u16 b)
    {
        if (a == b) return 0;
        const auto [found, isNew] = m_Distances.try_emplace(u32(a) << 16 | b);
        if (isNew) {
            const CGameCtnZoneGenealogy &first = *m_Points[a], &second = *m_Points[b];
            bool viaTails;
            if (CompareGenealogiesEx(first, second, &viaTails) != EGenealogyRelation::Same)
                found->second =
                    u32(first.Zones.size() + second.Zones.size()) - 2 * GetCommonPrefixLength(first, second);
        }
        return found->second;
    }

    // `point` is the number of some ground. Returns this number, then those of the same ground without its last zone,
    // without its last two, and so on down to the base zone.
    std::vector<u16> GetWay(u16 point)
    {
        std::vector<u16> way{ point };
        CGameCtnZoneGenealogy ground;
        ground.CopyZonesFrom(*m_Points[point]);
        while (ground.Zones.size() > 1) {
            ground.RemoveLastZone();
            way.push_back(GetPoint(ground));
        }
        return way;
    }

    // Returns the looks that a column can have on the ground of `point`: this flat ground itself, other flat ground
    // that can follow it, or a piece that joins the two.
    const std::vector<const SNode*>& GetCandidates(u16 point)
    {
        const auto [found, isNew] = m_Candidates.try_emplace(point);
        if (isNew) found->second = CollectCandidates(*m_Points[point]);
        return found->second;
    }

private:
    static std::vector<u64> GetKey(const CGameCtnZoneGenealogy& ground)
    {
        std::vector<u64> key;
        for (const CGameCtnZone* zone : ground.Zones) key.push_back(u64(uintptr_t(zone)));
        return key;
    }

    u16 GetPoint(const CGameCtnZoneGenealogy& ground)
    {
        const auto [found, isNew] = m_PointIds.try_emplace(GetKey(ground), u16(m_Points.size()));
        if (isNew) m_Points.emplace_back(new CGameCtnZoneGenealogy)->CopyZonesFrom(ground);
        return found->second;
    }

    std::vector<const SNode*> CollectCandidates(const CGameCtnZoneGenealogy& base)
    {
        std::vector<const SNode*> candidates;
        const CGameCtnZoneFrontier* const last = base.GetLastZone();
        if (!last) return candidates;
        const auto add = [&](CGameCtnZoneFrontier* step, CGameCtnZone* zone, u32 index, u32 dir) {
            CGameCtnZoneGenealogy column;
            column.CopyZonesFrom(base);
            if (step) column.AddZone(*step);
            column.SetCurrentZone(zone, index, dir);
            if (zone && column.BottomHeight >= 0 && column.TopHeight <= m_MapHeight) candidates.push_back(&Get(column));
        };
        for (const auto& zone : m_Collection.ZoneList) {
            if (zone->IsKindOf(ClassIdOf<CGameCtnZoneFlat>)) {
                if (zone->ZoneId == last->ChildZoneId) add(nullptr, zone.Get(), 0, kNorth);
            } else if (auto* const frontier = NodAs<CGameCtnZoneFrontier>(zone.Get())) {
                if (frontier->ParentZoneId != last->ChildZoneId) continue;
                for (u32 index = 0; index < kFullPattern; ++index) {
                    if (!HasPiece(*frontier, index)) continue;
                    const bool isTwofold = index == 2 || index == 11, isRound = index == 4 || index == 13;
                    for (u32 dir = 0; dir < (isRound ? 1 : isTwofold ? 2 : 4); ++dir)
                        add(frontier, frontier, index, dir);
                }
                add(frontier, frontier->ChildZone.Get(), 0, kNorth);
            } else if (auto* const transition = NodAs<CGameCtnZoneTransition>(zone.Get()))
                AddTransitions(*transition, *last, add);
        }
        return candidates;
    }

    void AddTransitions(CGameCtnZoneTransition& zone, const CGameCtnZoneFrontier& last, auto add) const
    {
        CGameCtnZoneFrontier* const step = m_Collection.FindFrontierZone(zone.ReplacementZoneId);
        // A transition that has a Model is only a piece of that Model. Such a transition is skipped, because all pieces
        // are added with the Model.
        if (zone.Model || !step || step->ParentZoneId != last.ChildZoneId) return;
        const bool isCustom = zone.TransitionType == EZoneTransitionType::Custom;
        for (u32 index = 0; index < (isCustom ? 1 : zone.SubTransitions.size()); ++index)
            for (u32 dir = 0; zone.GetPiece(index) && dir < 4; ++dir) add(step, &zone, index, dir);
    }

    // Returns whether a frontier, the strip between two kinds of flat ground, has this piece. Its block model must have
    // a mobil for the piece, or no mobils at all. A zone with IsLargeZone only has pieces for which IsLargeZonePattern
    // returns true.
    static bool HasPiece(const CGameCtnZoneFrontier& zone, u32 index)
    {
        if (zone.IsLargeZone && !IsLargeZonePattern(index)) return false;
        const CGameCtnBlockInfoVariant* const model =
            zone.BlockInfoFrontier ? zone.BlockInfoFrontier->VariantBaseGround.Get() : nullptr;
        return model && (!model->HasMobils() || model->GetMobil(index, 0));
    }

    const std::weak_ptr<const CMapGrid> m_Grid;
    const CGameCtnCollection& m_Collection;
    const s32 m_MapHeight;
    std::map<std::vector<u64>, SNode> m_Nodes;
    std::map<std::vector<u64>, u16> m_PointIds;
    std::vector<CMwNodRef<CGameCtnZoneGenealogy>> m_Points;
    std::unordered_map<u32, u32> m_Distances;
    std::unordered_map<u16, std::vector<const SNode*>> m_Candidates;
};

static CTerrainSearchCache& GetTerrainSearchCache(const CEditedMap& map)
{
    std::shared_ptr<CTerrainSearchCache>& cache = map.TerrainSearchCache;
    if (!cache || !cache->IsOf(*map.Challenge)) cache = std::make_shared<CTerrainSearchCache>(*map.Challenge);
    return *cache;
}

namespace {

// The points of all columns in a rectangle. Neighbouring columns share the points between them. Fixed points must keep
// their ground. The others still have the ground of the map, which the search may change.
class CLattice {
public:
    CLattice(const GmNat3& min, const GmNat3& max)
        : m_Min(min), m_Rows(2 * (max.x - min.x) + 3), m_Width(2 * (max.z - min.z) + 3), m_Points(m_Rows * m_Width)
    {
    }

    struct SPoint {
        u16 Ground = 0;
        bool IsFixed = false;
    };
    size_t GetPlace(const GmNat3& column, u32 slot) const
    {
        constexpr s32 kX[kSlots] = { 0, -1, -1, -1, 0, 1, 1, 1, 0 }, kZ[kSlots] = { 1, 1, 0, -1, -1, -1, 0, 1, 0 };
        const u32 row = 2 * (column.x - m_Min.x) + 1 + u32(kX[slot]),
                  position = 2 * (column.z - m_Min.z) + 1 + u32(kZ[slot]);
        return row * m_Width + position;
    }
    SPoint& At(size_t place) { return m_Points[place]; }

    void Write(const GmNat3& column, const SNode& node, auto isMeant)
    {
        for (u32 slot = 0; slot < kSlots; ++slot) {
            const size_t place = GetPlace(column, slot);
            if (!m_Points[place].IsFixed && isMeant(place / m_Width, place % m_Width))
                m_Points[place] = { node.Points[slot], true };
        }
    }
    void FixBorderOnly()
    {
        for (size_t row = 1; row + 1 < m_Rows; ++row)
            for (size_t position = 1; position + 1 < m_Width; ++position)
                m_Points[row * m_Width + position].IsFixed = false;
    }

private:
    const GmNat3 m_Min;
    const size_t m_Rows, m_Width;
    std::vector<SPoint> m_Points;
};

constexpr u32 kMaxSteps = 20100;

class CSearch {
public:
    CSearch(const CEditedMap& map, const SColumnRect& inner)
        : m_Grid(GetGrid(map)), m_Inner(inner), m_Outer(Grow(inner, m_Grid.GetSize())),
          m_Cache(GetTerrainSearchCache(map)), m_Lattice(m_Outer.Min, m_Outer.Max)
    {
        ForEachColumn(m_Outer, [&](const GmNat3& column) {
            if (const CGameCtnZoneGenealogy* const ground = m_Grid.GetTerrainCell(column))
                m_Lattice.Write(column, m_Cache.Get(*ground), [](size_t, size_t) { return true; });
        });
        m_Lattice.FixBorderOnly();
    }
    // Returns whether there are too many columns: each takes at least one step of the search, which gives up after
    // kMaxSteps.
    bool IsTooLarge() const
    {
        return (m_Outer.Max.x - m_Outer.Min.x + 1) * (m_Outer.Max.z - m_Outer.Min.z + 1) >= kMaxSteps;
    }
    void Wish(const GmNat3& column, const CGameCtnZoneGenealogy& ground, auto isMeant)
    {
        m_Lattice.Write(column, m_Cache.Get(ground), isMeant);
    }
    // Returns a test that is true for all points of the columns in `m_Inner`, except those at its outer edge.
    auto BetweenMiddles() const
    {
        return [low = GmNat3{ 2 * (m_Inner.Min.x - m_Outer.Min.x) + 1, 0, 2 * (m_Inner.Min.z - m_Outer.Min.z) + 1 },
                high = GmNat3{ 2 * (m_Inner.Max.x - m_Outer.Min.x) + 1, 0, 2 * (m_Inner.Max.z - m_Outer.Min.z) + 1 }](
                   size_t row, size_t position) {
            return low.x <= row && row <= high.x && low.z <= position && position <= high.z;
        };
    }
    std::optional<TerrainTargets> Run(const GmNat3& start);

private:
    static SColumnRect Grow(const SColumnRect& rect, const GmNat3& size)
    {
        constexpr u32 kMargin = 4;
        const auto low = [=](u32 value) { return value - std::min(value, kMargin); };
        return { { low(rect.Min.x), 0, low(rect.Min.z) },
                 { std::min(rect.Max.x + kMargin, size.x - 1), 0, std::min(rect.Max.z + kMargin, size.z - 1) } };
    }
    static void ForEachColumn(const SColumnRect& rect, auto call)
    {
        for (u32 x = rect.Min.x; x <= rect.Max.x; ++x)
            for (u32 z = rect.Min.z; z <= rect.Max.z; ++z) call(GmNat3{ x, 0, z });
    }

    void MakeOrder(const GmNat3& start);
    const std::vector<const SNode*>& GetBestNodes(const GmNat3& column);
    void Assign(u32 length, const SNode* node);

    const CMapGrid& m_Grid;
    const SColumnRect m_Inner, m_Outer;
    CTerrainSearchCache& m_Cache;
    CLattice m_Lattice;
    std::vector<GmNat3> m_Order; // the columns, in the order in which they get their ground
    struct SChosen {
        const SNode* Node;
        size_t ChangeCount; // how many entries m_Changes had before `Node` was chosen
    };
    std::vector<SChosen> m_Chosen;
    std::vector<std::pair<size_t, CLattice::SPoint>> m_Changes; // the points that were changed, as they were before
    std::map<std::array<u32, kSlots>, std::vector<const SNode*>> m_BestNodes;
};

// Fills m_Order from `start` outwards: first with the columns of `m_Inner`, then with those around them.
void CSearch::MakeOrder(const GmNat3& start)
{
    constexpr u32 kWays[] = { 0, 2, 1, 4, 3, 6, 5, 7 };
    const auto getIndex = [&](const GmNat3& column) { return size_t(column.x) * m_Grid.GetSize().z + column.z; };
    std::vector<bool> isListed(size_t(m_Grid.GetSize().x) * m_Grid.GetSize().z);
    m_Order = { { start.x, 0, start.z } };
    isListed[getIndex(start)] = true;
    for (const SColumnRect* rect : { &m_Inner, &m_Outer })
        for (size_t i = 0; i < m_Order.size(); ++i)
            for (const u32 way : kWays) {
                const GmNat3 next = MoveByEightWay(m_Order[i], way);
                if (!IsCellInRectXZ(next, rect->Min, rect->Max) || isListed[getIndex(next)]) continue;
                isListed[getIndex(next)] = true;
                m_Order.push_back(next);
            }
}

// Returns the best looks for a column, beginning with those that change the ground of the map the least. Looks that do
// not agree with fixed points are left out.
const std::vector<const SNode*>& CSearch::GetBestNodes(const GmNat3& column)
{
    constexpr size_t kMaxNodes = 20;
    std::array<u32, kSlots> key;
    std::array<CLattice::SPoint, kSlots> points;
    for (u32 slot = 0; slot < kSlots; ++slot) {
        points[slot] = m_Lattice.At(m_Lattice.GetPlace(column, slot));
        key[slot] = u32(points[slot].Ground) << 1 | points[slot].IsFixed;
    }
    const auto [found, isNew] = m_BestNodes.try_emplace(key);
    if (!isNew) return found->second;

    std::vector<u16> bases;
    for (const CLattice::SPoint& point : points)
        for (const u16 base : m_Cache.GetWay(point.Ground))
            if (std::ranges::none_of(bases, [&](u16 known) { return m_Cache.GetDistance(known, base) == 0; }))
                bases.push_back(base);
    std::vector<std::pair<u32, const SNode*>> nodes;
    for (const u16 base : bases)
        for (const SNode* node : m_Cache.GetCandidates(base)) {
            u32 cost = 0;
            bool fits = true;
            for (u32 slot = 0; fits && slot < kSlots; ++slot) {
                const u32 distance = m_Cache.GetDistance(node->Points[slot], points[slot].Ground);
                fits = distance == 0 || !points[slot].IsFixed;
                cost += distance;
            }
            if (fits) nodes.emplace_back(cost, node);
        }
    std::ranges::stable_sort(nodes, {}, &std::pair<u32, const SNode*>::first);
    for (size_t i = 0; i < std::min(nodes.size(), kMaxNodes); ++i) found->second.push_back(nodes[i].second);
    return found->second;
}

// Gives the look `node` to the column at place `length` - 1 of m_Order. The looks that were chosen before for this
// column and all later ones are undone first. Earlier columns keep theirs.
void CSearch::Assign(u32 length, const SNode* node)
{
    while (!m_Chosen.empty() && m_Chosen.size() >= length) {
        for (; m_Changes.size() > m_Chosen.back().ChangeCount; m_Changes.pop_back())
            m_Lattice.At(m_Changes.back().first) = m_Changes.back().second;
        m_Chosen.pop_back();
    }
    if (length == 0) return;
    m_Chosen.push_back({ node, m_Changes.size() });
    for (u32 slot = 0; slot < kSlots; ++slot) {
        const size_t place = m_Lattice.GetPlace(m_Order[length - 1], slot);
        CLattice::SPoint& point = m_Lattice.At(place);
        if (point.IsFixed) continue;
        m_Changes.emplace_back(place, point);
        point = { node->Points[slot], true };
    }
}

std::optional<TerrainTargets> CSearch::Run(const GmNat3& start)
{
    MakeOrder(start);
    const auto areNeighbours = [](const GmNat3& a, const GmNat3& b) {
        return a.x - b.x + 1 <= 2 && a.z - b.z + 1 <= 2; // a difference of -1 wraps round, so that adding 1 gives 0
    };
    struct SAttempt {
        u32 Length; // how many columns this attempt has given a ground
        const SNode* Last;
    };
    std::vector<SAttempt> open{ { 0, nullptr } };
    u32 previous = 0;
    for (u32 step = 0; !open.empty();) {
        const SAttempt attempt = open.back();
        open.pop_back();
        const u32 length = attempt.Length;
        if (length == m_Order.size()) {
            Assign(length, attempt.Last);
            TerrainTargets targets;
            for (u32 i = 0; i < length; ++i)
                targets.emplace(std::pair(m_Order[i].x, m_Order[i].z), m_Chosen[i].Node->Column);
            return targets;
        }
        if (const u32 former = std::exchange(previous, length);
            length < former) { // no look fits the column at place `former`, so it now gets its look earlier
            std::swap(m_Order[length], m_Order[former]);
            if (length > 0 && !areNeighbours(m_Order[length], m_Order[length - 1])) continue;
        }
        if (++step >= kMaxSteps) return {};
        Assign(length, attempt.Last);
        const auto& nodes = GetBestNodes(m_Order[length]);
        for (size_t i = nodes.size(); i-- > 0;) open.push_back({ length + 1, nodes[i] });
    }
    return {};
}

} // namespace

std::optional<TerrainTargets> SearchTerrainRect(const CEditedMap& map, const GmNat3& start, const SColumnRect& inner,
                                                const TerrainTargets& wishes)
{
    CSearch search(map, inner);
    if (search.IsTooLarge()) return {};
    for (const auto& [column, ground] : wishes)
        search.Wish({ column.first, 0, column.second }, *ground, search.BetweenMiddles());
    return search.Run(start);
}

std::optional<TerrainTargets> SearchTerrainCells(const CEditedMap& map, std::span<const SColumnWish> wishes)
{
    if (wishes.empty()) return TerrainTargets();
    SColumnRect inner{ wishes[0].Coord, wishes[0].Coord };
    for (const auto& [coord, ground] : wishes) {
        inner.Min = { std::min(inner.Min.x, coord.x), 0, std::min(inner.Min.z, coord.z) };
        inner.Max = { std::max(inner.Max.x, coord.x), 0, std::max(inner.Max.z, coord.z) };
    }
    CSearch search(map, inner);
    if (search.IsTooLarge()) return {};
    for (const auto& [coord, ground] : wishes) search.Wish(coord, *ground, [](size_t, size_t) { return true; });
    return search.Run(wishes[0].Coord);
}
