/*
 * Lets the user lay traffic lanes on a map as splines in its traffic graph, and run traffic on
 * them as a preview. The selected lanes are a run of CursorNumberOfLanes neighbouring splines from
 * CurrentGraphSplineBaseIndex on, and they are edited together, one key per lane at a time. Each
 * input event first moves the cursor and finds the key under it, then goes to undo, clicks, cursor
 * keys or dragging. Edits only mark the shown lanes as outdated; Update shapes them anew once per
 * frame at most. Start must run before the rest, and Stop takes back what it set up.
 */
#include "game/map_editor/traffic/editor_traffic.h"

#include "control/lookup.h"
#include "core/class_registry.h"
#include "game/application/ctn_app.h"
#include "game/editors/outline_box.h"
#include "game/map/blocks/block_info_kinds.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/input.h"
#include "game/map_editor/traffic/traffic_preview.h"
#include "game/scene/game_scene.h"
#include "hms/physics/coll_zone.h"
#include "input/port.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/traffic/spline_3d.h"
#include "scene/helpers/colors.h"
#include "scene/helpers/scene_helpers.h"
#include "scene/scene3d.h"
#include "scene/vehicles/traffic/mgr_traffic_phy.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameCtnEditorTraffic) = {
    .ClassId = 0x03158000,
    .Factory = MwNew<CGameCtnEditorTraffic>,
    .Members = {
        FIELD(IsInsertionMode),
        FIELD(DrawClipsPassingPoints),
        FIELD(EnableClipsMagnetization),
        FIELD(MagnetizationRadius),
        FIELD(AirClipYIncr),
        FIELD(EnableSplinesBoundariesEdition),
        ACTION(CycleCurrentLane),
        FIELD(CurrentGraphSplineBaseIndex, .Access = kRead),
        FIELD(CursorNumberOfLanes, SET(SetCursorNumberOfLanes)),
        FIELD(CursorVerticalOffset),
        FIELD(CursorYaw),
        FIELD(CursorCenterWorldPos),
        FIELD(MagnetCursorYawPitchRoll),
        FIELD(PickKeyRadius),
        FIELD(CursorVerticalOffsetMin),
        FIELD(CursorVerticalStep),
        FIELD(CursorRotationStep),
        FIELD(CursorLanesSpacing),
        ACTION(NewCurrentLanes),
        ACTION(DeleteCurrentLanes),
        ACTION(StartTrafficPreview),
        ACTION(StopTrafficPreview),
        FIELD(PhyPeriod),
        NODE(TrafficGraph, CPlugTrafficGraph),
    },
};
// clang-format on

constexpr SToolButton kTrafficButtons[] = {
    { "ButtonStartTrafficPreview", "StartTrafficPreview" },
    { "ButtonStopTrafficPreview", "StopTrafficPreview" },
};

CGameCtnEditorTraffic::CGameCtnEditorTraffic() = default;
CGameCtnEditorTraffic::~CGameCtnEditorTraffic() = default;

// Null while the tool is stopped, because Stop clears m_Editor, so callers check the result.
CGameCtnChallenge* CGameCtnEditorTraffic::GetMap() const { return m_Editor ? m_Editor->Challenge.Get() : nullptr; }

void CGameCtnEditorTraffic::Start(CGameCtnEditorCommon& editor)
{
    m_Editor = &editor;
    const CGameCtnChallenge* const map = GetMap();
    if (!map || !map->Grid) return;
    // The graph has to be set before the selection is looked at. Stop drops the graph but keeps
    // CurrentGraphSplineBaseIndex, which is how an earlier selection survives.
    TrafficGraph = map->Traffic.Graph;
    // if there are lanes that the user has worked on before, these stay selected
    if (GetCurrentLanes().empty()) SelectLastLanes();
    CGameScene* const scene = editor.GameScene.Get();
    // The cursor finds the ground by its collisions, which must be up to date.
    if (scene && scene->GetMgrCollision()) scene->GetMgrCollision()->UpdateAll();
    // Without a scene, or if the setup fails, lanes can still be edited but are not shown as
    // shapes.
    if (scene && SetupTrafficPreview(*scene, *map)) {
        CMwNodRef<CSceneHelperMgr> view;
        view.SetNod(CreateNodByClassId(ClassIdOf<CSceneHelperMgrTrafficPhy>));
        m_ShownLanes = std::make_unique<CShownHelper>(*scene->GetScene(), view);
        m_AreLanesOutdated = true;
    }
    BindToolButtons(editor, *this, kTrafficButtons);
    ZonesChanged();
}

// Undoes Start in reverse: the preview ends first, then the shown lanes go, then the setup beneath
// them. m_Editor is cleared last because the steps before need it. The checks let this run even if
// Start was never called.
void CGameCtnEditorTraffic::Stop()
{
    StopTrafficPreview();
    m_ShownLanes = nullptr;
    if (m_Editor && m_Editor->GameScene && m_Editor->App) TeardownTrafficPreview(*m_Editor->GameScene, *m_Editor->App);
    if (m_Editor) UpdateBindingsForOwner(m_Editor->FrameRoot.Get(), *this, false);
    m_CurrentZoneBox = m_OtherZonesBox = {};
    TrafficGraph = {};
    m_Editor = nullptr;
}

// Lanes.

CGameCtnEditorTraffic::CLanes CGameCtnEditorTraffic::GetCurrentLanes() const
{
    // Added up in 64 bits, because a large base index plus the number of lanes could wrap around
    // in 32 and pass the check. With base 4 and 3 lanes, end is 7, so a graph of 6 splines gives
    // no lanes.
    const u64 end = u64(CurrentGraphSplineBaseIndex) + CursorNumberOfLanes;
    if (!TrafficGraph || CurrentGraphSplineBaseIndex == kNone || end > TrafficGraph->Splines.size()) return {};
    CLanes lanes;
    for (u32 i = CurrentGraphSplineBaseIndex; i < end; ++i) lanes.push_back(TrafficGraph->Splines[i].Get());
    // All or nothing: one missing spline empties the result. Callers can thus rely on either no
    // lanes or exactly CursorNumberOfLanes of them, none null.
    return std::ranges::count(lanes, nullptr) ? CLanes() : lanes;
}

void CGameCtnEditorTraffic::SelectLastLanes()
{
    const size_t count = TrafficGraph ? TrafficGraph->Splines.size() : 0;
    // With 7 splines and 3 lanes the base becomes 4, so splines 4 to 6 are selected. With fewer
    // splines than lanes, nothing is.
    CurrentGraphSplineBaseIndex = count < CursorNumberOfLanes ? kNone : u32(count - CursorNumberOfLanes);
    // Keys are indexes into the lanes that were selected before, so they mean nothing for the new
    // ones.
    m_PickedKey = m_DraggedKey = -1;
}

void CGameCtnEditorTraffic::SetCursorNumberOfLanes(u32 count)
{
    constexpr u32 kMax = 256; // no road has more lanes
    if (count == CursorNumberOfLanes) return;
    // At least 1, because GetLaneCursor subtracts 1 from this unsigned number and CycleCurrentLane
    // relies on it to avoid dividing by zero.
    CursorNumberOfLanes = std::clamp(count, 1u, kMax);
    SelectLastLanes();
}

// Moves on by one spline, not by a whole group: with two lanes, splines 0 and 1 are followed by 1
// and 2. An empty graph never reaches the modulo, since 0 is less than any number of lanes.
void CGameCtnEditorTraffic::CycleCurrentLane()
{
    const size_t count = TrafficGraph ? TrafficGraph->Splines.size() : 0;
    CurrentGraphSplineBaseIndex =
        count < CursorNumberOfLanes ? kNone : u32((CurrentGraphSplineBaseIndex + 1) % count); // kNone + 1 is 0
    m_PickedKey = m_DraggedKey = -1;
}

// Adds one spline without points for each lane, each with a flow descriptor of its own. As they
// are the newest splines, SelectLastLanes then selects just these.
void CGameCtnEditorTraffic::NewCurrentLanes()
{
    if (!TrafficGraph) return;
    for (u32 i = 0; i < CursorNumberOfLanes; ++i)
        TrafficGraph->AddSpline(new CPlugSpline3D, new CPlugTrafficFlowDescriptor);
    SelectLastLanes();
    OnLanesChanged();
}

void CGameCtnEditorTraffic::DeleteCurrentLanes()
{
    const size_t count = GetCurrentLanes().size();
    // Goes from the last lane to the first, because each removal shifts the splines behind it.
    // With base 4 and 3 lanes it removes 6, 5 and 4.
    for (size_t i = count; i-- > 0;) TrafficGraph->RemoveSpline(u32(CurrentGraphSplineBaseIndex + i));
    SelectLastLanes();
    // If nothing was selected, nothing was removed, and the map must not count as modified.
    if (count > 0) OnLanesChanged();
}

void CGameCtnEditorTraffic::OnLanesChanged()
{
    // Only sets a flag, because a drag comes here with each input event and shaping the lanes each
    // time would be wasted work.
    m_AreLanesOutdated = true;
    // the map keeps its validation, because it can still be driven as before
    if (CGameCtnChallenge* const map = GetMap()) map->IsModified = true;
}

// The cursor.

GmVec3 CGameCtnEditorTraffic::GetLaneCursor(u32 lane) const
{
    // On a clip, the cursor takes the clip's yaw, pitch and roll, so that the lanes lie across the
    // road there. Elsewhere only the user's yaw counts.
    const GmVec3 turn = m_IsSnappedToClip ? MagnetCursorYawPitchRoll : GmVec3{ CursorYaw, 0, 0 };
    // Spreads the lanes evenly about the centre. With a spacing of 4, three lanes lie at -4, 0 and
    // 4, and two at -2 and 2.
    GmVec3 offset{ (float(lane) - float(CursorNumberOfLanes - 1) / 2) * CursorLanesSpacing, 0, 0 };
    return CursorCenterWorldPos + offset.RotateByQuat(GmQuat().SetFromEuler(turn.x, turn.y, turn.z));
}

// Gives one point for each side of the block unit under the cursor that has a clip, at most four.
// Outside any block, or on a block that is itself a clip, there are none.
std::vector<CGameCtnEditorTraffic::SPassingPoint> CGameCtnEditorTraffic::GetPassingPointsAtCursor() const
{
    const CMapGrid* const grid = GetMap() ? GetMap()->Grid.get() : nullptr;
    const CGameCtnBlockUnit* const unit = grid ? grid->GetBlockUnitAtWorldPos(CursorCenterWorldPos) : nullptr;
    std::vector<SPassingPoint> points;
    if (!unit || unit->Block->IsClip()) return points;
    for (u32 side = 0; side < 4; ++side) {
        const CMwNodRef<CGameCtnBlockInfoClip> clip = unit->GetClip(side);
        if (!clip) continue;
        // The point is given as if for one fixed side. The location for `side` then turns it and
        // brings it into the world, so the same formula serves all four.
        GmVec3 point{ clip->PassingPointPosX, clip->PassingPointPosY, grid->GetCellGeometry().SquareSize / 2 };
        point.MultIso4(grid->GetCoordLocation(unit->GetAbsoluteCoord(), side));
        point.y += CursorVerticalOffset;
        points.push_back({ .Position = point,
                           .YawPitchRoll = { float(side) * kPi / 2, clip->PassingPointPitch, clip->PassingPointRoll },
                           .IsInAir = !unit->Block->Flags.IsGround });
    }
    return points;
}

void CGameCtnEditorTraffic::MagnetizeCursorToClip()
{
    // Cleared first, so that each early return below leaves the cursor unsnapped and GetLaneCursor
    // goes back to CursorYaw.
    m_IsSnappedToClip = false;
    if (!EnableClipsMagnetization) return;
    const std::vector<SPassingPoint> points = GetPassingPointsAtCursor();
    const auto getDistance = [this](const SPassingPoint& point) {
        return Length(point.Position - CursorCenterWorldPos);
    };
    const auto nearest = std::ranges::min_element(points, {}, getDistance);
    // Written as a negated comparison so that a distance of NaN does not snap either. A distance
    // equal to the radius is already too far.
    if (nearest == points.end() || !(getDistance(*nearest) < MagnetizationRadius)) return;
    m_IsSnappedToClip = true;
    MagnetCursorYawPitchRoll = nearest->YawPitchRoll;
    // The height is set from the clip's point and not added to the old cursor, so it does not grow
    // when the cursor snaps again and again.
    CursorCenterWorldPos = nearest->Position + GmVec3{ 0, nearest->IsInAir ? AirClipYIncr : 0, 0 };
}

// Shrinks the radius to the best distance so far, so later keys must be nearer. With radius 5 and
// keys at distances 4, 6 and 3, key 2 wins. The first of two equally near keys stays, and -1 means
// that none is within reach.
static s32 FindNearestKey(const CPlugSpline3D& lane, const GmVec3& point, float radius)
{
    s32 found = -1;
    for (u32 i = 0; i < lane.GetPointCount(); ++i)
        if (const float distance = Length(lane.GetPoint(i) - point); distance < radius) {
            radius = distance;
            found = s32(i);
        }
    return found;
}

s32 CGameCtnEditorTraffic::FindPickedKey() const
{
    const CLanes lanes = GetCurrentLanes();
    if (lanes.empty()) return -1;
    // The radius counts for the first lane only. On the others, the key with the same index must
    // be the nearest one, at whatever distance. So a cursor that is turned the wrong way round
    // picks nothing, and a picked key exists on every lane.
    const s32 key = FindNearestKey(*lanes[0], GetLaneCursor(0), PickKeyRadius);
    for (u32 i = 1; i < lanes.size() && key >= 0; ++i)
        if (FindNearestKey(*lanes[i], GetLaneCursor(i), std::numeric_limits<float>::max()) != key) return -1;
    return key;
}

void CGameCtnEditorTraffic::UpdateCursor()
{
    // If the ray hits nothing, the cursor stays where it was.
    if (const auto point = CastCursorRay(*m_Editor, CursorVerticalOffset)) CursorCenterWorldPos = *point;
    m_PickedKey = FindPickedKey(); // must come first, because the cursor may then snap to a clip, away from the mouse
    MagnetizeCursorToClip();
}

// Inputs.

bool CGameCtnEditorTraffic::OnInputEvent(const SInputValue& event)
{
    // During a preview the tool leaves all input to the editor.
    if (!m_Editor || m_HiddenDuringPreview) return false;
    UpdateCursor();
    const CInputPort* const port = m_Editor->GetInputPort();
    const auto isHeld = [port](SInputKey key) { return port && port->IsKeyDown(key); };
    // With Alt held the editor gets the event, but the cursor has already followed the mouse.
    if (isHeld("LMENU") || isHeld("RMENU")) return false;
    const SInputDesc* const underground = GetInput(EMapAction::UndergroundMode);
    // In this tool, the key of the underground mode raises the cursor, so the editor must not get it. The mode's button
    // still works.
    if (event.Input == underground && port && port->GetInputState(underground).Value != 0) return true;
    // Returns false, so the editor sees this key as well.
    if (IsTyped(event, "SPACE")) {
        IsInsertionMode = !IsInsertionMode;
        return false;
    }
    // The first handler that returns true ends the chain. Dragging comes last, so a click that
    // places or removes keys never starts a drag.
    return (IsInsertionMode && (OnUndo(event) || OnClickInInsertionMode(event))) || ChangeCursorByKey(event) ||
           OnDrag(event);
}

// Takes back points that the user has placed since this tool was opened. Otherwise the map's own undo would remove what
// was built before them. Older points stay, because nothing would bring them back.
bool CGameCtnEditorTraffic::OnUndo(const SInputValue& event)
{
    const EMapAction action = FindMapAction(event);
    // Redo is taken as well while the newest key is on these lanes, though it does nothing.
    // Otherwise it would change the map in the middle of laying lanes.
    if ((action != EMapAction::Undo && action != EMapAction::Redo) || !IsNewestKeyOn(GetCurrentLanes())) return false;
    // Events with value 0 are kept from the editor too, but take back nothing, so one press
    // removes one key per lane.
    if (action == EMapAction::Undo && event.Value != 0) RemoveLastKeys();
    return true;
}

bool CGameCtnEditorTraffic::IsNewestKeyOn(const CLanes& lanes) const
{
    // PlaceKeys notes only the first lane of the group, so comparing that one is enough.
    return !lanes.empty() && !m_PlacedOn.empty() && m_PlacedOn.back().Get() == lanes[0];
}

bool CGameCtnEditorTraffic::OnClickInInsertionMode(const SInputValue& event)
{
    const CLanes lanes = GetCurrentLanes();
    const bool isLeft = IsPressed(event, "_MouseButLeft"), isMiddle = IsPressed(event, "_MouseButMiddle");
    if (isLeft || isMiddle) {
        // New lanes also reset m_PickedKey to -1. PlaceKeys below therefore adds their first key,
        // even if the click was on a key of the old lanes.
        if (isMiddle || lanes.empty() || std::ranges::any_of(lanes, &CPlugSpline3D::IsClosed)) NewCurrentLanes();
        return PlaceKeys(), true;
    }
    if (!IsPressed(event, "_MouseButRight") || lanes.empty()) return false;
    return RemoveLastKeys(), true;
}

// Adds a key to the end of each current lane. If the user has clicked on the first key, closes the lanes instead if
// they can be closed. Does nothing if the user has clicked on another key.
void CGameCtnEditorTraffic::PlaceKeys()
{
    const CLanes lanes = GetCurrentLanes();
    // A lane needs two points before it can be closed, and one lane that cannot close keeps the
    // whole group open.
    const auto canClose = [](const CPlugSpline3D* lane) { return !lane->IsClosed() && lane->GetPointCount() >= 2; };
    if (m_PickedKey > 0 || (m_PickedKey == 0 && !std::ranges::all_of(lanes, canClose))) return;
    for (u32 i = 0; i < lanes.size(); ++i)
        m_PickedKey == 0 ? lanes[i]->CloseLoop() : lanes[i]->AddPoint(GetLaneCursor(i));
    // One entry per click, however many lanes there are. Closing the lanes counts as a click too.
    if (!lanes.empty()) m_PlacedOn.emplace_back(lanes[0]);
    OnLanesChanged();
}

void CGameCtnEditorTraffic::RemoveLastKeys()
{
    const CLanes lanes = GetCurrentLanes();
    // Must come before the removal, because DeleteCurrentLanes selects other lanes. Keys that were
    // there before have no entry, so a right click on them pops nothing.
    if (IsNewestKeyOn(lanes)) m_PlacedOn.pop_back();
    for (CPlugSpline3D* const lane : lanes) lane->RemoveLastPoint();
    // When the last key goes, the lanes go with it, so that no splines without points stay in the
    // graph.
    if (std::ranges::all_of(lanes, [](const CPlugSpline3D* lane) { return lane->GetPointCount() == 0; }))
        DeleteCurrentLanes();
    OnLanesChanged();
}

bool CGameCtnEditorTraffic::ChangeCursorByKey(const SInputValue& event)
{
    // The number of lanes is fixed during a drag, because changing it would select other lanes and
    // end the drag. A key that cannot act, such as S at the lowest offset, returns false and stays
    // free for the editor.
    const bool isDragging = m_DraggedKey >= 0;
    if (IsTyped(event, "E") && !isDragging)
        SetCursorNumberOfLanes(CursorNumberOfLanes + 1);
    else if (IsTyped(event, "A") && !isDragging && CursorNumberOfLanes > 1)
        SetCursorNumberOfLanes(CursorNumberOfLanes - 1);
    else if (IsTyped(event, "Z"))
        CursorVerticalOffset += CursorVerticalStep;
    else if (IsTyped(event, "S") && CursorVerticalOffset - CursorVerticalStep >= CursorVerticalOffsetMin)
        CursorVerticalOffset -= CursorVerticalStep;
    else if (IsTyped(event, "Q"))
        CursorYaw += CursorRotationStep;
    else if (IsTyped(event, "D"))
        CursorYaw -= CursorRotationStep;
    else
        return false;
    return true;
}

bool CGameCtnEditorTraffic::OnDrag(const SInputValue& event)
{
    const CLanes lanes = GetCurrentLanes();
    if (IsPressed(event, "_MouseButLeft") && !IsInsertionMode && !lanes.empty() && m_PickedKey >= 0) {
        // The lanes may differ in length, so a key counts as an end if it is the last on any of
        // them. On a lane of 5 keys that is key 4.
        const bool isEnd = m_PickedKey == 0 || std::ranges::any_of(lanes, [this](const CPlugSpline3D* lane) {
                               return m_PickedKey + 1 == s32(lane->GetPointCount());
                           });
        if (!isEnd || EnableSplinesBoundariesEdition) return m_DraggedKey = m_PickedKey, true;
    }
    if (m_DraggedKey < 0) return false;
    if (m_Editor->GetInputs().IsLeftButtonDown) {
        // The key exists on each lane, because FindPickedKey found it on all of them and a change
        // of selection resets m_DraggedKey.
        for (u32 i = 0; i < lanes.size(); ++i) lanes[i]->MovePoint(u32(m_DraggedKey), GetLaneCursor(i));
        OnLanesChanged();
    } else
        m_DraggedKey = -1;
    return true;
}

// What happens in each frame.

void CGameCtnEditorTraffic::Update(const SEditorHelperDrawContext& context)
{
    if (context.Scene) DrawCursors(*context.Scene->Lines0);
    // Called without a preview as well, to keep the time of the last frame up to date.
    RunPreview(context.TimeMs);
    const bool canShow = m_Editor && m_Editor->GameScene && !m_HiddenDuringPreview && m_DraggedKey < 0;
    // The flag is only cleared if the lanes can be shown. During a drag or a preview it stays set,
    // and the lanes are shaped once that is over.
    if (canShow && std::exchange(m_AreLanesOutdated, false)) ShapeLanes(*m_Editor->GameScene);
}

static void AddSpot(CPlugVisualIndexedLines& lines, const GmVec3& center)
{
    // Seven circles inside one another, with radii from 6/7 to 24/7, look like a filled spot.
    for (int i = 2; i <= 8; ++i) lines.AddCircle(kOrange, center, { 0, 1, 0 }, float(i) * 3 / 7, 6);
}

void CGameCtnEditorTraffic::DrawCursors(CPlugVisualIndexedLines& lines) const
{
    const CLanes lanes = GetCurrentLanes();
    // Runs over the number of lanes, not over the selected ones, so the cursors show even when
    // nothing is selected.
    for (u32 i = 0; i < CursorNumberOfLanes; ++i) {
        const CPlugSpline3D* const lane = i < lanes.size() ? lanes[i] : nullptr;
        const u32 count = lane ? lane->GetPointCount() : 0;
        // The key was picked at the last input event, and the lanes may have lost points since, so
        // the index is checked again.
        const bool isPicked = m_PickedKey >= 0 && u32(m_PickedKey) < count;
        const GmVec3 cursor = GetLaneCursor(i), picked = isPicked ? lane->GetPoint(u32(m_PickedKey)) : cursor;
        if (!IsInsertionMode)
            AddSpot(lines, picked);
        else if (count > 0)
            AddSpot(lines, lane->GetPoint(count - 1));
        // While inserting, only the first key lights up, since a click there can close the lanes
        // and a click on another key does nothing.
        const bool isOnKey = isPicked && !(IsInsertionMode && m_PickedKey > 0);
        lines.AddCircle(isOnKey           ? kRed
                        : IsInsertionMode ? kGreen
                                          : kBlue,
                        isOnKey ? picked : cursor, { 0, 1, 0 }, 3, 24);
    }
    if (!DrawClipsPassingPoints) return;
    for (const SPassingPoint& point : GetPassingPointsAtCursor())
        for (const GmVec3& axis : { GmVec3{ 0, 1, 0 }, GmVec3{ 0, 0, 1 } })
            lines.AddCircle(kRed, point.Position, axis, 4, 20);
}

// The preview.

void CGameCtnEditorTraffic::StartTrafficPreview()
{
    if (!m_Editor || !m_Editor->GameScene || !m_Editor->App || m_HiddenDuringPreview) return;
    // A drag must end here, because OnInputEvent ignores the release of the button during the
    // preview.
    m_DraggedKey = -1;
    m_PreviewLag = 0;
    StartTraffic(*m_Editor->GameScene, *m_Editor->App);
    // From here on this pointer also tells the other methods that a preview runs.
    m_HiddenDuringPreview = std::make_unique<CHiddenControls>(*m_Editor, "ButtonStopTrafficPreview");
    UpdatePreviewButtons();
}

void CGameCtnEditorTraffic::StopTrafficPreview()
{
    // Stop calls this in any case, so it returns when no preview runs. The pointer is cleared
    // before the buttons are updated, because their visibility follows from it.
    if (!std::exchange(m_HiddenDuringPreview, nullptr)) return;
    StopTraffic(*m_Editor->GameScene);
    UpdatePreviewButtons();
}

void CGameCtnEditorTraffic::UpdatePreviewButtons() const
{
    SetControlVisible(FindControlByName(m_Editor->FrameRoot.Get(), "ButtonStartTrafficPreview"),
                      !m_HiddenDuringPreview);
    SetControlVisible(FindControlByName(m_Editor->FrameRoot.Get(), "ButtonStopTrafficPreview"),
                      bool(m_HiddenDuringPreview));
}

// Moves the preview on to the time of this frame, in steps of PhyPeriod. Limits how short a step can be, and how much
// time is made up for after a late frame, because the editor could hang otherwise.
void CGameCtnEditorTraffic::RunPreview(u32 timeMs)
{
    constexpr double kMaxLag = 1, kShortest = 0.001;
    // The first call has no earlier frame and counts 0 ms. The time is stored before the return
    // below, so the wait before a preview is not made up for. Unsigned subtraction stays right
    // when the clock wraps around.
    const u32 elapsed = timeMs - std::exchange(m_LastFrameMs, timeMs).value_or(timeMs);
    if (!m_HiddenDuringPreview || !m_Editor->GameScene) return;
    // The comparison is false for NaN, so that falls back to the shortest step too, like zero and
    // negative periods.
    const float period = PhyPeriod >= kShortest ? PhyPeriod : float(kShortest);
    // Keeps at most 1 s, or one period if that is longer, as a period of 2 s would otherwise never
    // be reached. At the shortest period a frame thus runs about 1000 steps.
    m_PreviewLag = std::min(m_PreviewLag + elapsed * 0.001, std::max(kMaxLag, double(period)));
    while (m_PreviewLag >= period) {
        m_PreviewLag -= period;
        // Each step gets the time at which it ends. At 5000 ms with a lag of 0.625 s and a period
        // of 0.25 s, the steps are at 4625 and 4875, and 0.125 s is left for the next frame.
        StepTrafficPreview(timeMs - u32(m_PreviewLag * 1000), period, *m_Editor->GameScene);
    }
}
