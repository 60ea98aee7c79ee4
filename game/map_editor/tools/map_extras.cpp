/*
 * Takes snapshots of a map's decals, traffic lanes, clips, animation slots and body paths, and
 * applies the difference between two of them for undo and redo. CMapExtrasRecorder takes one
 * snapshot when it is constructed and another when it is destroyed, and stores those kinds that
 * differ. ApplyMapExtrasChange reads such a change forwards or backwards and passes each kind on
 * to be replaced. Parts are looked up in the map again at that time, because it may have changed
 * since the recording.
 */
#include "game/map_editor/tools/map_extras.h"

#include "core/log.h"
#include "game/clips/clip_group.h"
#include "game/map/catalog/collection.h"
#include "game/map/catalog/decal_set.h"
#include "game/map/document/challenge.h"
#include "game/map_editor/decals/decal_finder.h"
#include "game/map_editor/decals/editor_decals.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/placement/items.h"
#include "game/map_editor/placement/placement.h"
#include "game/scene/game_scene.h"
#include "game/scene/stage/map_stage.h"
#include "plug/character/body_graph.h"
#include "plug/character/body_path.h"
#include "plug/traffic/spline_3d.h"
#include "plug/traffic/traffic_graph.h"
#include "scene/scene3d.h"

#include <algorithm>

using FClipGroup = CMwNodRef<CGameCtnMediaClipGroup> CGameCtnChallenge::*;
// The order must match the Clips array of SMapExtras, since both are read with the same index.
static constexpr FClipGroup kClipGroups[] = { &CGameCtnChallenge::ClipGroupInGame, &CGameCtnChallenge::ClipGroupEndRace,
                                              &CGameCtnChallenge::ClipGroupGamePlay };

// Snapshot and map must not share a spline: otherwise an edit of the lane on the map would also
// change the recorded state.
static CMwNodRef<CPlugSpline3D> CopySpline(const CPlugSpline3D& spline)
{
    const CMwNodRef<CPlugSpline3D> copy = new CPlugSpline3D;
    copy->CopyFrom(spline);
    return copy;
}

// Describes each end of a way by the position of its item and the spot on it. Indices into the
// list of spots would not do, as ReplaceWays has to find the ends in a list made later.
static std::vector<SMapExtras::SBodyPath> ListWays(const CGameCtnChallenge& map)
{
    std::vector<SMapExtras::SBodyPath> ways;
    const CPlugBodyGraph* const graph = map.Traffic.BodyGraph.Get();
    if (!graph || graph->GetVertices().empty()) return ways;
    const CBodySpots spots = ListBodySpots(map);
    // The index is not checked here, so the caller must have compared it with the number of spots.
    const auto getEnd = [&](const CPlugBodyGraph::SVertex& vertex) {
        const auto& [item, spot] = spots[vertex.SpotIndex];
        return SMapExtras::SBodyPath::SEnd{ item->GetPosition(), spot };
    };
    for (const CPlugBodyGraph::SVertex& from : graph->GetVertices())
        for (const u32 index : std::span(from.HalfEdges).first(from.HalfEdgeCount)) {
            const auto& [edge, other, runsAgainstPath] = graph->GetHalfEdges()[index];
            const CPlugBodyGraph::SVertex& to = graph->GetVertices()[size_t(other)];
            // An edge can be reached from both of its ends. Taking only the half that runs along
            // the path lists each way once, with its direction. The maximum checks both ends at
            // once: with 5 spots, the indices 2 and 5 are skipped.
            if (runsAgainstPath == 0 && std::max(from.SpotIndex, to.SpotIndex) < spots.size())
                ways.push_back({ getEnd(from), getEnd(to), graph->GetEdgePaths()[size_t(edge)] });
        }
    return ways;
}

SMapExtras::SMapExtras(const CGameCtnChallenge& map) : Decals(map.DecalsData), Ways(ListWays(map))
{
    // Splines and flow descriptors belong together by index, as do clips and triggers below. Only
    // the splines are copied; the flow descriptors are shared with the map.
    if (const CPlugTrafficGraph* const graph = map.Traffic.Graph.Get())
        for (size_t i = 0; i < graph->Splines.size(); ++i)
            Lanes.push_back({ CopySpline(*graph->Splines[i]), graph->FlowDescriptors[i] });
    for (size_t i = 0; i < Clips.size(); ++i)
        if (const CGameCtnMediaClipGroup* const group = (map.*kClipGroups[i]).Get())
            for (size_t clip = 0; clip < group->Clips.size(); ++clip)
                Clips[i].push_back({ group->Clips[clip], group->Triggers[clip] });
    for (const SGameCtnAnimSlot& slot : map.AnimSlots) AnimSlots.push_back({ slot });
}

// The flow does not count, so a lane made from a spline and an empty flow can serve as a search
// key. The points are compared exactly, which works because snapshots hold copies of them. Both
// splines must be set.
bool SMapExtras::SLane::operator==(const SLane& other) const
{
    const CPlugSpline3D &a = *Spline, &b = *other.Spline;
    if (a.GetPointCount() != b.GetPointCount() || a.IsClosed() != b.IsClosed()) return false;
    for (u32 i = 0; i < a.GetPointCount(); ++i)
        if (a.GetPoint(i) != b.GetPoint(i)) return false;
    return true;
}

// Undoes or redoes what one step has changed in a list: removes what only `from` has, and adds what only `to` has. All
// else stays, because the list may have changed since that step.
template <class T, class FRemove, class FAdd>
static void ReplaceShare(const std::vector<T>& from, const std::vector<T>& to, FRemove remove, FAdd add)
{
    // Each part of `to` cancels just one equal part of `from`, so duplicates are counted. From {
    // A, A, B } to { A, C }, one A and the B are removed, and C is added.
    std::vector<T> gone = from, added;
    for (const T& part : to)
        if (const auto same = std::ranges::find(gone, part); same != gone.end())
            gone.erase(same);
        else
            added.push_back(part);
    std::ranges::for_each(gone, remove);
    std::ranges::for_each(added, add);
}

// Decals.

static std::vector<SBitmapDecal> ReadDecals(const CFastBuffer<u8>& data, CSystemFids& folder)
{
    std::vector<CMwNodRef<CPlugDecalModel>> models;
    SDecalLayer layer(0);
    CClassicBufferMemory buffer({ data.begin(), data.end() });
    CClassicArchive reader(buffer, CClassicArchive::Reads);
    // Without data the layer stays empty and the result has no decals.
    if (!data.empty()) layer.Archive(reader, folder, models);
    return layer.GetBitmapDecals();
}

// Merges a step into decals that have changed since. If the map now has A, B, D and the step leads
// from A, B to B, C, then A goes, B and D stay, and C is appended.
static CFastBuffer<u8> MergeDecals(const CFastBuffer<u8>& now, const CFastBuffer<u8>& from, const CFastBuffer<u8>& to,
                                   CSystemFids& folder)
{
    std::vector<SBitmapDecal> decals = ReadDecals(now, folder);
    const std::vector<SBitmapDecal> former = ReadDecals(from, folder), next = ReadDecals(to, folder);
    const CDecalFinder inFormer(former), inNext(next);
    const auto isNew = [](const CDecalFinder& finder) {
        return [&finder](const SBitmapDecal& decal) { return finder.Find(decal) == CDecalFinder::kNone; };
    };
    // The double negation reads: the decal was there before the step and is missing after it.
    std::erase_if(decals, [&](const SBitmapDecal& decal) { return !isNew(inFormer)(decal) && isNew(inNext)(decal); });
    std::ranges::copy_if(next, std::back_inserter(decals), isNew(inFormer));
    SGameCtnDecalSet merged;
    merged.SetDecals(std::move(decals), {}, folder);
    return { merged.DecalData.begin(), merged.DecalData.end() };
}

static void ReplaceDecals(CGameCtnEditorCommon& editor, const CFastBuffer<u8>& from, const CFastBuffer<u8>& to)
{
    CGameCtnChallenge& map = *editor.Challenge;
    if (from == to) return;
    try {
        CSystemFids* const folder = map.Collection->FolderDecalModels.Get();
        // If nobody has touched the decals since, the recorded data can be taken as it is. Without
        // a folder for the models the decals cannot be read for a merge, so the data is taken
        // whole then, too.
        map.DecalsData = map.DecalsData == from || !folder ? to : MergeDecals(map.DecalsData, from, to, *folder);
    } catch (const CClassicBufferException&) {
        // The exception comes before the assignment, so the map keeps the data it had.
        Log("[Map] The decals of the map are damaged");
    }
    CMapStage* const stage = editor.GameScene ? editor.GameScene->Stage.get() : nullptr;
    CGameCtnEditorDecals* const tool = editor.EditorDecals.Get();
    // If the tool edits the decal set of the stage, it must let go of it before the stage loads
    // its decals anew, and then receive the set that the stage has afterwards.
    const bool isEdited = stage && tool && tool->GetDecalSet() && tool->GetDecalSet() == stage->Decals.get();
    if (isEdited) tool->SetDecalSet(nullptr);
    if (stage) stage->LoadChallengeDecals();
    if (isEdited) tool->SetDecalSet(stage->Decals.get());
}

// Traffic lanes, cut scenes, and the ways of walking bodies.

using FLanes = std::vector<SMapExtras::SLane>;

// Returns whether two lanes have a piece in common: one was cut from the other, or joined to it.
static bool SharesWay(const CPlugSpline3D& a, const CPlugSpline3D& b)
{
    // Compares pairs of successive points in the same direction. The lanes P, Q, R and Q, R, S
    // share the piece from Q to R, while lanes that only cross at Q share nothing.
    for (u32 i = 1; i < a.GetPointCount(); ++i)
        for (u32 j = 1; j < b.GetPointCount(); ++j)
            if (a.GetPoint(i) == b.GetPoint(j) && a.GetPoint(i - 1) == b.GetPoint(j - 1)) return true;
    return false;
}

// Undo and redo remove the lanes in `from`, and add those in `to`. This function shortens both lists, because lanes
// that the user has changed since must stay as they are: a lane that would take the place of a changed one is not
// added, and the other lanes that it would replace are not removed.
static void LeaveChangedLanes(const CPlugTrafficGraph& graph, FLanes& from, FLanes& to)
{
    // Lanes in both lists cancel each other in pairs and stay on the map. The predicate also
    // erases the partner from `from`, so that a duplicate cannot be matched with it again.
    std::erase_if(to, [&](const SMapExtras::SLane& lane) {
        const auto same = std::ranges::find(from, lane);
        return same != from.end() && (from.erase(same), true);
    });
    const auto sharesWith = [](const FLanes& others) {
        return [&](const SMapExtras::SLane& lane) {
            return std::ranges::any_of(others, [&](const auto& it) { return SharesWay(*it.Spline, *lane.Spline); });
        };
    };
    // Say a step has cut lane A into B and C, and the user then changed C. Undo comes with `from`
    // = B, C and `to` = A. C is no longer on the map, so it is in `changed`; A shares a piece with
    // it and moves to `left`; B shares a piece with A and is not removed. The map keeps B and the
    // changed C.
    FLanes changed, left;
    std::ranges::copy_if(from, std::back_inserter(changed), [&](const SMapExtras::SLane& lane) {
        return std::ranges::none_of(graph.Splines, [&](const auto& it) { return SMapExtras::SLane{ it, {} } == lane; });
    });
    // Must come before the next line, which erases the same lanes from `to`.
    std::ranges::copy_if(to, std::back_inserter(left), sharesWith(changed));
    std::erase_if(to, sharesWith(changed));
    std::erase_if(from, sharesWith(left));
}

// The lists are taken by value because LeaveChangedLanes shortens them, while the recorded change
// must stay whole for the next undo or redo.
static void ReplaceLanes(CPlugTrafficGraph* graph, FLanes from, FLanes to)
{
    if (!graph) return;
    LeaveChangedLanes(*graph, from, to);
    const auto remove = [&](const SMapExtras::SLane& lane) {
        // Returns after the first match, so only one of several equal lanes is removed and no
        // index is used after the list has shifted.
        for (u32 i = u32(graph->Splines.size()); i-- > 0;)
            if (SMapExtras::SLane{ graph->Splines[i], {} } == lane) return graph->RemoveSpline(i);
    };
    ReplaceShare(from, to, remove, [&](const SMapExtras::SLane& lane) {
        // Adds a copy, so that later edits of the lane do not reach the recorded one.
        graph->AddSpline(CopySpline(*lane.Spline).Get(), lane.Flow.Get());
    });
}

static void ReplaceClips(CMwNodRef<CGameCtnMediaClipGroup>& group, const std::vector<SMapExtras::SClip>& from,
                         const std::vector<SMapExtras::SClip>& to)
{
    const auto remove = [&](const SMapExtras::SClip& clip) {
        if (!group) return;
        // Clips are matched by identity, not by content. A clip that was edited since the step is
        // therefore still found.
        const auto found = std::ranges::find(group->Clips, clip.Clip);
        if (found != group->Clips.end()) group->RemoveClip(u32(found - group->Clips.begin()));
    };
    ReplaceShare(from, to, remove, [&](const SMapExtras::SClip& clip) {
        if (!group) group = new CGameCtnMediaClipGroup;
        // AddClip returns the index of the new clip, and its trigger goes to the same index.
        group->Triggers[group->AddClip(clip.Clip.Get())] = clip.Trigger;
    });
    // without clips, the map has no group, like a map that never had any
    if (group && group->Clips.empty() && !from.empty()) group = {};
}

static void ReplaceWays(const CGameCtnChallenge& map, const SMapExtras& from, const SMapExtras& to)
{
    CPlugBodyGraph* const graph = map.Traffic.BodyGraph.Get();
    if (!graph || from.Ways == to.Ways) return;
    const CBodySpots spots = ListBodySpots(map);
    // Finds the present index of a recorded end, or kNoSpot if no item stands there any more. The
    // tolerance allows for small differences in the position of an item.
    const auto find = [&](const SMapExtras::SBodyPath::SEnd& end) {
        constexpr float kTolerance = 0.01f;
        const auto found = std::ranges::find_if(spots, [&](const auto& spot) {
            return spot.second == end.Spot && Length(spot.first->GetPosition() - end.Item) < kTolerance;
        });
        return found == spots.end() ? CPlugBodyGraph::kNoSpot : u32(found - spots.begin());
    };
    const auto remove = [&](const SMapExtras::SBodyPath& way) {
        graph->RemoveEdge(graph->FindVertex(find(way.From)), graph->FindVertex(find(way.To)));
    };
    ReplaceShare(from.Ways, to.Ways, remove, [&](const SMapExtras::SBodyPath& way) {
        const u32 start = find(way.From), end = find(way.To);
        // A way is added only if both ends still exist. The maximum finds a single missing end
        // because kNoSpot is greater than a valid index.
        if (std::max(start, end) != CPlugBodyGraph::kNoSpot)
            graph->AddEdge(graph->AddVertex(start), graph->AddVertex(end), way.Path.Get());
    });
}

void ApplyMapExtrasChange(CGameCtnEditorCommon& editor, const SMapExtrasChange& change, bool isUndo)
{
    // Undo is the same operation as redo with the two snapshots exchanged.
    const SMapExtras &from = isUndo ? change.After : change.Before, &to = isUndo ? change.Before : change.After;
    CGameCtnChallenge& map = *editor.Challenge;
    ReplaceDecals(editor, from.Decals, to.Decals);
    ReplaceLanes(map.Traffic.Graph.Get(), from.Lanes, to.Lanes);
    ReplaceWays(map, from, to);
    for (size_t i = 0; i < from.Clips.size(); ++i) ReplaceClips(map.*kClipGroups[i], from.Clips[i], to.Clips[i]);
    const auto remove = [&](const SMapExtras::SAnimSlot& animSlot) {
        // Slots are matched by value, and only the first match is erased.
        const auto found = std::ranges::find_if(
            map.AnimSlots, [&](const auto& slot) { return SMapExtras::SAnimSlot{ slot } == animSlot; });
        if (found != map.AnimSlots.end()) map.AnimSlots.erase(found);
    };
    ReplaceShare(from.AnimSlots, to.AnimSlots, remove,
                 [&](const SMapExtras::SAnimSlot& animSlot) { map.AnimSlots.push_back(animSlot); });
}

// Recording changes for undo.

CMapExtrasRecorder::CMapExtrasRecorder(CEditedMap& map)
    : m_Map(std::exchange(map.IsRecordingMapExtras, true) ? nullptr : &map)
{
    // Inside another recorder the flag was already set and m_Map is null. The outer one then
    // records the changes of both as one.
    if (m_Map) m_Before = SMapExtras(*map.Challenge);
}

CMapExtrasRecorder::~CMapExtrasRecorder()
{
    if (!m_Map) return;
    m_Map->IsRecordingMapExtras = false;
    SMapExtrasChange change{ std::move(m_Before), SMapExtras(*m_Map->Challenge) };
    bool hasChanged = false;
    // Kinds without a change are emptied on both sides, which keeps the stored step small.
    // Applying two empty lists changes nothing.
    const auto forgetSame = [&](auto& before, auto& after) {
        if (before == after)
            before = after = {};
        else
            hasChanged = true;
    };
    forgetSame(change.Before.Decals, change.After.Decals);
    forgetSame(change.Before.Lanes, change.After.Lanes);
    forgetSame(change.Before.Clips, change.After.Clips);
    forgetSame(change.Before.AnimSlots, change.After.AnimSlots);
    forgetSame(change.Before.Ways, change.After.Ways);
    // A step that left all kinds alone adds neither a record nor a counted change.
    if (!hasChanged) return;
    m_Map->MapExtrasChanges.push_back(std::make_shared<SMapExtrasChange>(std::move(change)));
    ++m_Map->Changes.Others;
}
