/*
 * Lets the user join spots of a map by paths for walking bodies, take such paths away and watch a
 * preview of the bodies. Input events update the cursor position and the hovered spot, and a click
 * on a spot then records a walk, samples a straight path or removes a way, depending on the mode.
 * Both kinds of new path end in Connect, which changes the graph, while Update draws from the same
 * hovered and chosen spots. Start must come first, because it sets the editor and the bodies that
 * the path methods use, and Stop lets go of them.
 */
#include "game/map_editor/traffic/editor_body.h"

#include "control/lookup.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/editors/edit_view_context.h"
#include "game/map/document/challenge.h"
#include "game/map_editor/cursor/picking.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/traffic/straight_path.h"
#include "game/scene/game_scene.h"
#include "hms/physics/coll_zone.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "scene/characters/bodies/helper_mgr_body.h"
#include "scene/characters/bodies/mgr_body.h"
#include "scene/helpers/colors.h"
#include "scene/scene3d.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameCtnEditorBody) = {
    .ClassId = 0x03177000,
    .Factory = MwNew<CGameCtnEditorBody>,
    .Members = {
        ACTION(StartBodiesPreview),
        ACTION(StopBodiesPreview),
        ACTION(SwitchToGhostPathMode),
        ACTION(SwitchToStraightPathMode),
        ACTION(SwitchToRemoveMode),
        ACTION(SwitchToPathSpotsMode),
        ACTION(SwitchMarkersVisible),
        FIELD(GhostSamplingPeriod),
        FIELD(VannockSpeed),
    },
};
// clang-format on

static float GetRadius(const SPlugAnimPhasedClipRef& spot) { return spot.Value1 + 0.00001f; }

// The second name in each pair is that of an action in the class table above, so the two must be
// changed together.
constexpr SToolButton kBodyButtons[] = {
    { "ButtonStartBodiesPreview", "StartBodiesPreview" },
    { "ButtonStopBodiesPreview", "StopBodiesPreview" },
    { "ButtonBodyGhostPathMode", "SwitchToGhostPathMode" },
    { "ButtonBodyStraightPathMode", "SwitchToStraightPathMode" },
    { "ButtonBodyPathSpotsMode", "SwitchToPathSpotsMode" },
    { "ButtonBodyRemovePathMode", "SwitchToRemoveMode" },
    { "ButtonTxt", "SwitchMarkersVisible" },
};

CGameCtnEditorBody::CGameCtnEditorBody() = default;
CGameCtnEditorBody::~CGameCtnEditorBody() = default;

void CGameCtnEditorBody::Start(CGameCtnEditorCommon& editor)
{
    m_Editor = &editor;
    m_HoveredSpot = m_StartSpot = kNone; // the list of spots may have changed
    // The ways are pairs of indexes into the list of spots, so they mean nothing once that list
    // has changed.
    m_UndoableWays.clear();
    // Ghost mode can record nothing without the hook, so the tool falls back to straight paths.
    if (!RecordPathHook && m_PathMode == EPathMode::Ghost) m_PathMode = EPathMode::Straight;
    if (editor.Challenge && editor.GameScene) m_Bodies = CPreviewBodies::Create(*editor.GameScene, *editor.Challenge);
    // Without bodies the tool still starts, but FindSpot then returns kNone, so no spot can be
    // hovered or pressed.
    if (m_Bodies)
        m_ShownBodies = std::make_unique<CShownHelper>(*editor.GameScene->GetScene(), new CSceneHelperMgrBody);
    UpdateCollisions();
    BindToolButtons(editor, *this, kBodyButtons);
    UpdateButtons();
}

void CGameCtnEditorBody::Stop()
{
    // The order matters here. Stopping the preview needs the manager in m_Bodies, and both the
    // buttons and the bindings are reached through m_Editor, which is therefore cleared last.
    m_Recording.Abort();
    StopBodiesPreview();
    m_ShownBodies = nullptr;
    m_Bodies = nullptr;
    if (m_Editor) UpdateBindingsForOwner(m_Editor->FrameRoot.Get(), *this, false);
    m_Editor = nullptr;
}

void CGameCtnEditorBody::UpdateCollisions() const
{
    CGameScene* const scene = m_Editor ? m_Editor->GameScene.Get() : nullptr;
    if (scene && scene->GetMgrCollision()) scene->GetMgrCollision()->UpdateAll();
}

// Buttons.

void CGameCtnEditorBody::UpdateButtons() const
{
    CControlBase* const screen = m_Editor ? m_Editor->FrameRoot.Get() : nullptr;
    SetControlVisible(FindControlByName(screen, "ButtonStartBodiesPreview"), !m_HiddenDuringPreview);
    SetControlVisible(FindControlByName(screen, "ButtonStopBodiesPreview"), bool(m_HiddenDuringPreview));
    // The names are indexed by EPathMode, so their order has to follow that of the enum.
    constexpr const char* kModes[kPathModes] = { "ButtonBodyGhostPathMode", "ButtonBodyStraightPathMode",
                                                 "ButtonBodyPathSpotsMode", "ButtonBodyRemovePathMode" };
    for (u32 i = 0; i < kPathModes; ++i) SetControlSelected(FindControlByName(screen, kModes[i]), i == u32(m_PathMode));
    SetControlReadOnly(FindControlByName(screen, kModes[u32(EPathMode::Ghost)]), !RecordPathHook);
    SetControlSelected(FindControlByName(screen, "ButtonTxt"), m_AreSpotMarkersVisible);
}

void CGameCtnEditorBody::SetPathMode(EPathMode mode)
{
    m_PathMode = mode;
    // SamplePath reads the collision zone, so the zone is brought up to date before the user picks
    // spots for a straight path.
    if (mode == EPathMode::Straight || mode == EPathMode::Spots) UpdateCollisions();
    UpdateButtons();
}

void CGameCtnEditorBody::SwitchMarkersVisible()
{
    m_AreSpotMarkersVisible = !m_AreSpotMarkersVisible;
    UpdateButtons();
}

void CGameCtnEditorBody::StartBodiesPreview()
{
    // A non-null m_HiddenDuringPreview also serves as the sign that a preview is running, so a
    // second start does nothing.
    if (!m_Bodies || m_HiddenDuringPreview) return;
    UpdateCollisions();
    m_Bodies->GetManager().StartBodies();
    m_HiddenDuringPreview = std::make_unique<CHiddenControls>(*m_Editor, "ButtonStopBodiesPreview");
    UpdateButtons();
}

void CGameCtnEditorBody::StopBodiesPreview()
{
    // The exchange ends the running state before UpdateButtons reads it, and returns early if
    // there was no preview. m_Bodies cannot be null after this line, because a preview starts only
    // with bodies and Stop ends it before it drops them.
    if (!std::exchange(m_HiddenDuringPreview, nullptr)) return;
    m_Bodies->GetManager().StopBodies();
    UpdateButtons();
}

// Spots and the ways between them. In the graph, the key of a vertex is the place of its spot in the list.

s32 CGameCtnEditorBody::FindSpot(const GmVec3& point) const
{
    constexpr float kReach = 1;
    if (!m_Bodies) return kNone;
    const auto& spots = m_Bodies->Spots;
    // The first spot in list order wins, not the nearest one: with spots at distances 0.9 and 0.2,
    // in this order, the one at 0.9 is returned. A distance of exactly 1 is out of reach.
    const auto found =
        std::ranges::find_if(spots, [&](const auto& spot) { return Length(spot.Position - point) < kReach; });
    return found == spots.end() ? kNone : s32(found - spots.begin());
}

// Returns the place in front of a spot, where a body stands that has left it.
GmIso4 CGameCtnEditorBody::GetExitOfSpot(s32 spot) const
{
    // The caller must have bodies and a valid index, since neither is checked here.
    const SPlugAnimPhasedClipRef& place = m_Bodies->Spots[size_t(spot)];
    const GmMat3 turn = GmMat3().RotateY(place.Yaw);
    // The offset points along z and is turned by the yaw of the spot. With Value1 = 0.5 and a yaw
    // of 0, the exit lies 0.50001 along z from the spot's position.
    return { turn, place.Position + GmVec3{ 0, 0, GetRadius(place) }.MultMat3(turn) };
}

CMwNodRef<CPlugBodyPath> CGameCtnEditorBody::SamplePath(s32 from, s32 to) const
{
    const CHmsCollZone* const zone = m_Editor->GameScene ? m_Editor->GameScene->GetMgrCollision() : nullptr;
    // Connect refuses the empty path that results here, so the click joins nothing and the chosen
    // start is kept.
    if (!zone) return {};
    return SampleStraightPath(*zone,
                              { .Speed = VannockSpeed,
                                .PeriodMs = GhostSamplingPeriod,
                                .GroundSearchHeight = m_Bodies->GetManager().EyesHeight,
                                .Shape = m_Bodies->Shape },
                              GetExitOfSpot(from).Transl, GetExitOfSpot(to).Transl);
}

// Joins two spots by `path`, which also replaces an earlier path between them. Returns false if that is not possible,
// for example because one of the spots has four ways already.
bool CGameCtnEditorBody::Connect(s32 from, s32 to, CPlugBodyPath* path)
{
    CPlugBodyGraph* const graph = m_Bodies->GetGraph();
    if (!graph || !path) return false;
    // A spot that is not in the graph yet has no vertex, and so is not full.
    const auto isFull = [graph](s32 spot) {
        const s32 vertex = graph->FindVertex(u32(spot));
        return vertex >= 0 &&
               graph->GetVertices()[size_t(vertex)].HalfEdgeCount == CPlugBodyGraph::SVertex().HalfEdges.size();
    };
    const bool isJoined = graph->FindHalfEdge(graph->FindVertex(u32(from)), graph->FindVertex(u32(to))) >= 0;
    // A replaced path needs no free place, so only a new way is tested. The test comes before
    // AddVertex, so that a refusal for a full spot adds no vertices.
    if (!isJoined && (isFull(from) || isFull(to))) return false;
    if (graph->AddEdge(graph->AddVertex(u32(from)), graph->AddVertex(u32(to)), path) < 0) return false;
    // A replacement is not noted, so joining spots 2 and 5 twice leaves one entry, and one undo
    // removes their way.
    if (!isJoined) m_UndoableWays.emplace_back(from, to);
    m_Editor->Challenge->IsModified = true; // the map keeps its validation, because it can still be driven as before
    return true;
}

// Removes the way between two spots, if there is one. Returns false if one of the spots is not in the graph.
bool CGameCtnEditorBody::EnsureDisconnected(s32 from, s32 to)
{
    CPlugBodyGraph* const graph = m_Bodies->GetGraph();
    const s32 a = graph ? graph->FindVertex(u32(from)) : kNone, b = graph ? graph->FindVertex(u32(to)) : kNone;
    if (a < 0 || b < 0) return false;
    // Two spots that are in the graph but not joined count as success, so OnSpotPressed lets go of
    // the chosen start.
    if (graph->FindHalfEdge(a, b) < 0 || graph->FindHalfEdge(b, a) < 0) return true;
    graph->RemoveEdge(a, b);
    // The way may have been made as (2, 5) and be removed as (5, 2), so both orders are erased. An
    // entry left behind would use up a later undo without removing anything.
    std::erase_if(m_UndoableWays,
                  [&](const auto& way) { return way == std::pair(from, to) || way == std::pair(to, from); });
    m_Editor->Challenge->IsModified = true;
    return true;
}

CMwRoutine CGameCtnEditorBody::RecordPath(s32 from)
{
    const auto held = Hold(this);
    const SWalkedPath walked = co_await RecordPathHook(*m_Editor->App, GetExitOfSpot(from));
    // The bodies are tested again, because they may have changed during the wait. A negative
    // EndSpot becomes a huge size_t and fails the range test, so a walk that ends at no spot joins
    // nothing.
    const bool isThere = m_Bodies && size_t(walked.EndSpot) < m_Bodies->Spots.size();
    if (isThere) Connect(from, walked.EndSpot, walked.Path.Get());
}

// Inputs.

bool CGameCtnEditorBody::OnInputEvent(const SInputValue& event)
{
    constexpr float kCursorHeight = 0.1f;
    if (!m_Editor || m_HiddenDuringPreview) return false;
    // If the ray gives no point, the last cursor position stays in use.
    if (const auto point = CastCursorRay(*m_Editor, kCursorHeight)) m_CursorPos = *point;
    if (OnUndo(event)) return true;
    // The last mode is followed by the first: with four modes, (3 + 1) % 4 = 0. The chosen start
    // is kept when the mode changes.
    if (IsTyped(event, "SPACE")) SetPathMode(EPathMode((u32(m_PathMode) + 1) % kPathModes));
    m_HoveredSpot = FindSpot(m_CursorPos);
    const bool joins = m_PathMode == EPathMode::Straight || m_PathMode == EPathMode::Remove;
    // The right button is consumed only if there is a start to drop. Otherwise the event is left
    // to others.
    if (joins && m_StartSpot != kNone && IsPressed(event, "_MouseButRight")) return m_StartSpot = kNone, true;
    return m_HoveredSpot != kNone && IsPressed(event, "_MouseButLeft") && OnSpotPressed(m_HoveredSpot);
}

// Undo first drops the chosen start, and then takes back the ways that the user has just made between spots. Otherwise
// the map's own undo would remove what was built before them.
bool CGameCtnEditorBody::OnUndo(const SInputValue& event)
{
    if (FindMapAction(event) != EMapAction::Undo || (m_StartSpot == kNone && m_UndoableWays.empty())) return false;
    // An event with value 0 is consumed but undoes nothing, so that it does not reach the map's
    // own undo either.
    if (event.Value == 0) return true;
    if (std::exchange(m_StartSpot, kNone) != kNone) return true;
    // The pair is copied, because both pop_back and EnsureDisconnected change the vector that it
    // comes from.
    const auto [from, to] = m_UndoableWays.back();
    m_UndoableWays.pop_back();
    return EnsureDisconnected(from, to), true;
}

// Depending on the mode, lets the user walk from this spot, or takes it as one end of a way that is made or removed.
// The next spot is then the other end.
bool CGameCtnEditorBody::OnSpotPressed(s32 spot)
{
    // Pressing the chosen start again is ignored, which keeps a spot from being joined to itself.
    if (m_PathMode == EPathMode::Spots || spot == m_StartSpot) return false;
    if (m_PathMode == EPathMode::Ghost) {
        // Only one walk is recorded at a time, so a press during a recording is not consumed.
        if (!RecordPathHook || !m_Editor->App || !m_Recording.IsIdle()) return false;
        m_Recording.Start(RecordPath(spot));
        return true;
    }
    if (m_StartSpot == kNone) return m_StartSpot = spot, true;
    const bool isDone = m_PathMode == EPathMode::Straight
                            ? Connect(m_StartSpot, spot, SamplePath(m_StartSpot, spot).Get())
                            : EnsureDisconnected(m_StartSpot, spot);
    // After a failure the start stays chosen, so the user can press another spot as the end. If
    // spot 3 is the start and spot 7 is full, a press on 7 changes nothing, and a press on 8 can
    // still join 3 and 8.
    if (isDone) m_StartSpot = kNone;
    return true;
}

// What the tool does in each frame.

void CGameCtnEditorBody::Update(const SEditorHelperDrawContext& context)
{
    if (m_Bodies && m_HiddenDuringPreview) m_Bodies->GetManager().Simulate(context.TimeMs, CPreviewBodies::kStepMs, {});
    if (!context.Scene) return;
    // The circle shows where the cursor is while no spot is in reach. It is left out in Spots
    // mode, where presses on spots do nothing, and once a straight path has its start, because
    // DrawPathToCursor then shows the cursor's end.
    const bool isBeginning = m_PathMode != EPathMode::Spots && !(m_PathMode == EPathMode::Straight && m_StartSpot >= 0);
    if (m_HoveredSpot == kNone && isBeginning) context.Scene->Lines0->AddCircle(kBlue, m_CursorPos, { 0, 1, 0 }, 1, 24);
    if (!m_Bodies) return;
    for (const s32 spot : { m_HoveredSpot, m_StartSpot })
        if (spot != kNone) HighlightSpot(spot, *context.Scene);
    if (m_PathMode == EPathMode::Straight && m_StartSpot != kNone) DrawPathToCursor(*context.Scene);
    if (m_AreSpotMarkersVisible) DrawSpotMarkers(context);
}

void CGameCtnEditorBody::HighlightSpot(s32 spot, const SSceneHelperDrawSet& set) const
{
    const SPlugAnimPhasedClipRef& place = m_Bodies->Spots[size_t(spot)];
    // A spot that has a vertex in the graph is drawn red, and one without is drawn violet.
    const bool leadsOn = m_Bodies->GetGraph() && m_Bodies->GetGraph()->FindVertex(u32(spot)) >= 0;
    set.Triangles0->AddSphere({ .Radius = GetRadius(place),
                                .Color = leadsOn ? GmVec4{ 1, 0, 0, 0.5f } : GmVec4{ 0.5f, 0, 1, 0.5f },
                                .Location = { {}, place.Position } });
}

void CGameCtnEditorBody::DrawPathToCursor(const SSceneHelperDrawSet& set)
{
    if (!m_Bodies->Shape) return;
    const GmIso4 start = GetExitOfSpot(m_StartSpot);
    // Over a spot the end moves to its exit, the same point that SamplePath uses, so the drawing
    // ends where the path would.
    const GmVec3 end = m_HoveredSpot == kNone ? m_CursorPos : GetExitOfSpot(m_HoveredSpot).Transl;
    // The sweep takes a displacement, not an end point: from { 1, 0, 0 } to { 4, 0, 2 } it is { 3,
    // 0, 2 }.
    m_Surfaces.DrawSwept(*set.Triangles0, *m_Bodies->Shape, start, end - start.Transl, { 1, 0.5f, 0, 0.5f });
}

void CGameCtnEditorBody::DrawSpotMarkers(const SEditorHelperDrawContext& context) const
{
    const SGameEditViewContext view = GetMouseView(*m_Editor);
    if (!view.Camera) return;
    const GmMat4 projection = view.GetViewProjectionMatrix();
    for (size_t i = 0; i < m_Bodies->Spots.size(); ++i) {
        const SPlugAnimPhasedClipRef& spot = m_Bodies->Spots[i];
        context.Scene->Lines0->AddAlignedBox({ { 0.5f, 0.05f, 0.5f }, { 0.5f, 0.05f, 0.5f } }, { {}, spot.Position },
                                             kWhite);
        const GmVec3 seen = GmVec3().SetProjected(spot.Position, projection);
        if (seen.z < -1) continue; // the spot lies behind the camera
        // The projected position is scaled to the overlay's 16 by 9 shape, so { 0.5, -0.5 }
        // becomes { 0.8, -0.45 }. The number in the label is the spot's index, which is also its
        // key in the graph.
        context.Overlay16By9.DrawText(FromUtf8(Format("%s[%u]", spot.ClipName.GetText().c_str(), u32(i))),
                                      { 1.6f * seen.x, 0.9f * seen.y, 0 }, {});
    }
}
