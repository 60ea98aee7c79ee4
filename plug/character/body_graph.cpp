/*
 * Keeps a graph of spots in three flat arrays that refer to each other by index. An edge is a slot
 * in EdgePaths and two half-edges, one for each direction, and a vertex lists the half-edges that
 * leave it. Removing an edge empties its slots instead of erasing them, which keeps the other
 * indices valid. Only RemapSpots renumbers vertices, and it corrects the half-edges accordingly.
 * Indices are checked when a graph is loaded, because the other methods rely on them.
 */
#include "plug/character/body_graph.h"

#include "core/archive.h"
#include "plug/character/body_path.h"

#include <algorithm>

// Files store these structs as they are in memory.
static_assert(sizeof(CPlugBodyGraph::SVertex) == 24 && sizeof(CPlugBodyGraph::SHalfEdge) == 12);

// clang-format off
MW_CLASS_TABLE(CPlugBodyGraph) = {
    .ClassId = 0x09100000,
    .Factory = MwNew<CPlugBodyGraph>,
    .Chunks = {
        {0x000, kSaved, [](Self& graph, CClassicArchive& archive) {
            u32 version = 1;
            if (!CheckChunkVersion(archive, &version)) return;
            // Nothing is kept, but both lists have to be read to get past them.
            if (version == 0) { // data that is of no use any more
                std::vector<CMwNodRef<CMwNod>> nods;
                std::vector<std::array<u8, 40>> records;
                archive.DoNodList(&nods);
                return archive.DoArray(&records);
            }
            archive.DoArray(&graph.Vertices);
            archive.DoArray(&graph.HalfEdges);
            archive.DoNodList(&graph.EdgePaths);
            if (!graph.IsConsistent()) archive.ThrowCorrupted("An index in a body graph is too large");
        }},
    },
};
// clang-format on

static std::span<const u32> HalfEdgesOf(const CPlugBodyGraph::SVertex& vertex)
{
    return { vertex.HalfEdges.data(), vertex.HalfEdgeCount };
}

bool CPlugBodyGraph::IsConsistent() const
{
    // The casts to unsigned turn -1 into a very large number, so one comparison rejects negative
    // indices too.
    const auto isInUse = [&](const SHalfEdge& half) { return u32(half.Edge) < EdgePaths.size() && IsVertex(half.To); };
    // A half-edge is either in use, with two valid indices, or removed, with -1 in both.
    for (const SHalfEdge& half : HalfEdges)
        if (!isInUse(half) && (half.Edge != -1 || half.To != -1)) return false;
    for (const SVertex& vertex : Vertices) {
        // This must come before HalfEdgesOf, whose span would otherwise reach beyond the array.
        if (vertex.HalfEdgeCount > vertex.HalfEdges.size()) return false;
        // A vertex may not list a removed half-edge.
        for (u32 index : HalfEdgesOf(vertex))
            if (index >= HalfEdges.size() || !isInUse(HalfEdges[index])) return false;
    }
    return true;
}

s32 CPlugBodyGraph::FindVertex(u32 spotIndex) const
{
    const auto found = std::ranges::find(Vertices, spotIndex, &SVertex::SpotIndex);
    return found == Vertices.end() ? -1 : s32(found - Vertices.begin());
}

s32 CPlugBodyGraph::AddVertex(u32 spotIndex)
{
    if (const s32 found = FindVertex(spotIndex); found >= 0) return found;
    Vertices.push_back({ spotIndex });
    return s32(Vertices.size()) - 1;
}

s32 CPlugBodyGraph::FindHalfEdge(s32 from, s32 to) const
{
    // The result is an index into HalfEdges, not a place in the vertex's own list.
    if (!IsVertex(from) || !IsVertex(to)) return -1;
    for (u32 index : HalfEdgesOf(Vertices[from]))
        if (HalfEdges[index].To == to) return s32(index);
    return -1;
}

s32 CPlugBodyGraph::FindEdge(s32 from, s32 to) const
{
    const s32 there = FindHalfEdge(from, to), back = FindHalfEdge(to, from);
    // A half-edge from a vertex to itself is found in both directions. It is not a pair, which is
    // why the two indices must differ.
    const bool isPair = there >= 0 && back >= 0 && there != back && HalfEdges[there].Edge == HalfEdges[back].Edge;
    return isPair ? HalfEdges[there].Edge : -1;
}

s32 CPlugBodyGraph::AddEdge(s32 from, s32 to, CPlugBodyPath* path)
{
    if (!path || !IsVertex(from) || !IsVertex(to) || from == to) return -1;
    if (const s32 edge = FindEdge(from, to); edge >= 0) {
        EdgePaths[edge] = path;
        // The new path leads from `from` to `to`, which may be the opposite of the old one.
        HalfEdges[FindHalfEdge(from, to)].RunsAgainstPath = 0;
        HalfEdges[FindHalfEdge(to, from)].RunsAgainstPath = 1;
        return edge;
    }
    const auto canLead = [&](s32 a, s32 b) {
        return FindHalfEdge(a, b) < 0 && Vertices[a].HalfEdgeCount < Vertices[a].HalfEdges.size();
    };
    // Both ends are checked before anything is changed, so a refused edge leaves the graph as it
    // was. A lone half-edge between the two also prevents a new edge.
    if (!canLead(from, to) || !canLead(to, from)) return -1;
    const s32 edge = s32(EdgePaths.size());
    EdgePaths.emplace_back(path);
    AddHalfEdge(from, { edge, to, 0 });
    AddHalfEdge(to, { edge, from, 1 });
    return edge;
}

void CPlugBodyGraph::RemoveEdge(s32 from, s32 to)
{
    const s32 edge = FindEdge(from, to);
    if (edge < 0) return;
    // The slot stays, empty, so that later edges keep their indices.
    EdgePaths[edge] = nullptr;
    RemoveHalfEdge(from, to);
    RemoveHalfEdge(to, from);
}

// With `newSpots` { 2, kNoSpot, 0 } and vertices for the spots 0, 1 and 2, the middle vertex goes.
// The others get the spots 2 and 0 and the places 0 and 1, and a half-edge to vertex 2 then leads
// to vertex 1.
void CPlugBodyGraph::RemapSpots(std::span<const u32> newSpots)
{
    std::vector<s32> places; // the new place of each vertex, or -1 if it is removed
    s32 count = 0;
    for (size_t i = 0; i < Vertices.size(); ++i) {
        SVertex& vertex = Vertices[i];
        vertex.SpotIndex = vertex.SpotIndex < newSpots.size() ? newSpots[vertex.SpotIndex] : kNoSpot;
        places.push_back(vertex.SpotIndex == kNoSpot ? -1 : count++);
        // Vertices still have their old indices here, as the removal needs them.
        for (s32 other = 0; vertex.SpotIndex == kNoSpot && other < s32(Vertices.size()); ++other) {
            RemoveEdge(s32(i), other);
            RemoveHalfEdge(s32(i), other); // an edge consists of two half-edges, and files may lack one of them
            RemoveHalfEdge(other, s32(i));
        }
    }
    // Renumbering has to wait until all edges of removed vertices are gone, because they are found
    // by the old values of `To`.
    for (SHalfEdge& half : HalfEdges)
        if (half.To >= 0) half.To = places[size_t(half.To)];
    std::erase_if(Vertices, [](const SVertex& vertex) { return vertex.SpotIndex == kNoSpot; });
}

// The caller makes sure that the vertex has a free entry.
void CPlugBodyGraph::AddHalfEdge(s32 from, const SHalfEdge& halfEdge)
{
    SVertex& vertex = Vertices[from];
    vertex.HalfEdges[vertex.HalfEdgeCount++] = u32(HalfEdges.size());
    HalfEdges.push_back(halfEdge);
}

void CPlugBodyGraph::RemoveHalfEdge(s32 from, s32 to)
{
    const s32 index = FindHalfEdge(from, to);
    if (index < 0) return;
    SVertex& vertex = Vertices[from];
    // Later entries move up and the freed one becomes 0: { 0, 2, 4, 6 } without 2 becomes { 0, 4,
    // 6, 0 }.
    const auto freed = std::ranges::remove(std::span(vertex.HalfEdges).first(vertex.HalfEdgeCount), u32(index));
    std::ranges::fill(freed, 0);
    vertex.HalfEdgeCount -= u32(freed.size());
    HalfEdges[index].Edge = HalfEdges[index].To = -1;
}
