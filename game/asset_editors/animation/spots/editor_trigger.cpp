/*
 * Keeps a list of capsule triggers and lets the user pick, move, turn, resize, add and remove them
 * in the scene. Input goes to the gizmos first, whose callbacks write to m_Selection and
 * m_Triggers; keys that stand for an action are queued and run at the next Update. m_Triggers is
 * the master copy: Synchronise derives the pickable capsules and the gizmo places from it, and has
 * to follow any change in the number or size of triggers, because Draw reads m_Capsules by the
 * same index. Drags, additions and removals first take an undo state from the clip editor.
 */
#include "game/asset_editors/animation/spots/editor_trigger.h"

#include "core/archive.h"
#include "core/text/format.h"
#include "game/asset_editors/animation/editor_anim_clip.h"
#include "game/cameras/editor_camera.h"
#include "game/editors/editor.h"
#include "game/editors/gizmos/control_edit.h"
#include "game/editors/gizmos/drawing.h"
#include "game/scene/game_scene.h"
#include "hms/physics/coll_zone.h"
#include "input/keys.h"
#include "input/port.h"
#include "scene/helpers/debug_text.h"
#include "scene/helpers/surface_drawing.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"

#include <algorithm>

MW_CLASS_TABLE(CGameEditorTrigger) = { .ClassId = 0x03150000, .Factory = MwNew<CGameEditorTrigger> };

// Values 1 and 2 of a trigger are the radius of its capsule, and the length of the capsule without its round ends.
static float& Radius(SPlugAnimPhasedClipRef& trigger) { return trigger.Value1; }
static float& Length(SPlugAnimPhasedClipRef& trigger) { return trigger.Value2; }

struct CGameEditorTrigger::SAction {
    const char *Name, *KeysInHelp; // what the help shows: the action, and the keys that run it
    void (CGameEditorTrigger::*Run)();
    u32 Text; // the value of "_TextChar" for the key that runs the action; 0: no key does
    bool WithControl = false;
};
// The order has to match EAction, whose values are indices into this table. OnInput never queues
// AddTrigger, because it turns away events with the value 0 before it searches the table.
const CGameEditorTrigger::SAction CGameEditorTrigger::s_Actions[kActionCount] = {
    { "AddTrigger", "False", &Self::AddAtPointer, 0 },
    { "RemoveTrigger", "MIsStroke(Delete)", &Self::RemoveSelected, SInputKey("DELETE") << 16 },
    { "CenterCameraOnSelection", "MIsStroke(Return)", &Self::CenterCamera, SInputKey("RETURN") << 16 },
    { "DrawHelp", "MIsStroke(H) && MIsDown(LControl)", &Self::ToggleHelp, SInputKey("H") << 16, true },
};

CGameEditorTrigger::CGameEditorTrigger() : CGameEditorTrigger(SHost()) {}
CGameEditorTrigger::CGameEditorTrigger(const SHost& host)
    : m_Host(host), m_Gizmos(new CGameControlEdit({ .InputPort = host.InputPort, .Camera = host.Camera }))
{
    m_Gizmos->Selection.OnSelectionChanged = { *this, &CGameEditorTrigger::OnSelectionChanged };
    m_Gizmos->Move.OnDrag = { *this, &CGameEditorTrigger::OnMoveDrag };
    m_Gizmos->Rotate.OnDrag = { *this, &CGameEditorTrigger::OnRotateDrag };
    m_Gizmos->Move.Kind = CGameControlMove::EKind::FacingCamera;
    m_Gizmos->Rotate.IsInCorner = true;
    // Without both a camera and an input port the gizmos stay off, as in an editor made by the
    // default constructor.
    m_Gizmos->SetEnabled(host.Camera && host.InputPort);
    Synchronise();
}

CGameEditorTrigger::~CGameEditorTrigger() = default;

void CGameEditorTrigger::SetTriggers(std::span<const SPlugAnimPhasedClipRef> triggers)
{
    m_Triggers.assign(triggers.begin(), triggers.end());
    // Indices past the end have to go, because GetSelectionCenter looks them up unchecked. If 4
    // triggers become 2, a selection of 1 and 3 shrinks to 1.
    std::erase_if(m_Selection, [&](u32 trigger) { return trigger >= m_Triggers.size(); });
    Synchronise();
}

// Returns the location of the trigger in the scene. The capsule lies along the x axis of this location.
GmIso4 CGameEditorTrigger::GetLocation(const SPlugAnimPhasedClipRef& trigger) const
{
    return GmIso4().SetFromTransQuat(
        { GmQuat().SetFromEuler(trigger.Yaw, 0, 0), trigger.Position + m_Host.ItemPosition });
}

GmIso4 CGameEditorTrigger::GetLastSelectedLocation() const
{
    if (m_Triggers.empty()) return { {}, m_Host.ItemPosition };
    // m_LastSelected is not adjusted when triggers are removed or read back, so it may lie past
    // the end of the list.
    return GetLocation(m_Triggers[m_LastSelected < m_Triggers.size() ? m_LastSelected : 0]);
}

// Serves both directions: the count, the plain memory of the triggers, then the selection. A
// change to the layout of SPlugAnimPhasedClipRef therefore changes the stored state too.
void CGameEditorTrigger::ArchiveState(CClassicArchive& archive)
{
    archive.DoCount(&m_Triggers, sizeof(SPlugAnimPhasedClipRef));
    archive.DoData(m_Triggers.data(), u32(m_Triggers.size() * sizeof(SPlugAnimPhasedClipRef)));
    archive.DoArray(&m_Selection);
    if (archive.IsWriting) return;
    m_Gizmos->Selection.Selected = m_Selection;
    // SetTriggers assigns to m_Triggers, so it gets a copy and not a view of the buffer that it
    // overwrites.
    SetTriggers(std::vector(m_Triggers.begin(), m_Triggers.end()));
}

// The gizmos with which the user selects, moves, turns and resizes triggers.

GmVec3 CGameEditorTrigger::GetSelectionCenter() const
{
    GmVec3 center;
    // Each trigger adds its share of the mean: places 0 and 9 give 0 + 4.5. With an empty
    // selection the loop does not run, so nothing is divided by zero.
    for (const u32 trigger : m_Selection)
        center += (m_Triggers[trigger].Position + m_Host.ItemPosition) / float(m_Selection.size());
    return center;
}

// Rebuilds what the gizmos know from m_Triggers and m_Selection. The mode is left alone while a
// gizmo is busy, since this also runs in the middle of a move.
void CGameEditorTrigger::Synchronise()
{
    using EMode = CGameControlEdit::EMode;
    if (!m_Gizmos->IsBusy()) m_Gizmos->SetMode(m_Selection.empty() ? EMode::Select : EMode::Move);
    const GmIso4 center{ {}, GetSelectionCenter() };
    m_Gizmos->Move.SetLocation(center);
    m_Gizmos->Rotate.Location = center;
    m_Capsules.clear();
    m_Gizmos->Selection.Selectables.clear();
    for (u32 i = 0; i < m_Triggers.size(); ++i) {
        // The selectables keep pointers to these capsules. A deque does not move its elements when
        // it grows at the end; a vector would leave the earlier pointers dangling.
        GmSurfCapsule& capsule = m_Capsules.emplace_back();
        capsule.Direction = { 1, 0, 0 };
        capsule.Length = Length(m_Triggers[i]);
        capsule.Radius = Radius(m_Triggers[i]);
        // Puts the middle of the capsule at the trigger's place: a length of 6 runs from -3 to 3,
        // plus the round ends.
        capsule.Start.x = -capsule.Length / 2;
        m_Gizmos->Selection.Selectables.push_back({ { &capsule, GetLocation(m_Triggers[i]) }, i });
    }
}

void CGameEditorTrigger::OnSelectionChanged()
{
    m_Selection = m_Gizmos->Selection.Selected;
    if (!m_Selection.empty()) m_LastSelected = m_Selection[0];
    Synchronise();
}

// A drag is one step for undo, or none if it is cancelled.
bool CGameEditorTrigger::TrackDragForUndo(EGameControlDragPhase phase)
{
    if (phase == EGameControlDragPhase::Begin) {
        // The copy serves two ends: each update is computed from it, and a cancelled drag is
        // restored from it.
        m_DragStart = m_Triggers;
        if (m_Host.ClipEditor) m_Host.ClipEditor->TakeUndoState();
    }
    if (phase == EGameControlDragPhase::Cancel) {
        m_Triggers = m_DragStart;
        if (m_Host.ClipEditor) m_Host.ClipEditor->DropUndoState();
    }
    if (phase == EGameControlDragPhase::Cancel || phase == EGameControlDragPhase::End) Synchronise();
    return phase == EGameControlDragPhase::Update;
}

void CGameEditorTrigger::OnMoveDrag(EGameControlDragPhase phase, const GmVec3& change)
{
    if (!TrackDragForUndo(phase)) return;
    const bool isResizing = m_Host.InputPort && m_Host.InputPort->GetInputState(Input("_LControl")).Value;
    for (const u32 i : m_Selection) {
        // `change` counts from the start of the drag, so each update starts afresh from the copy.
        // This also takes back a resize if Ctrl is released during the drag.
        m_Triggers[i] = m_DragStart[i];
        if (isResizing) {
            Length(m_Triggers[i]) = std::clamp(Length(m_DragStart[i]) + change.x + change.z, 0.f, 10.f);
            // A radius of 0.5 dragged up by 3 would be 3.5 and is held at 2.
            Radius(m_Triggers[i]) = std::clamp(Radius(m_DragStart[i]) + change.y, 0.2f, 2.f);
        } else {
            m_Triggers[i].Position += change;
        }
    }
    Synchronise(); // so that the user sees the new sizes
}

void CGameEditorTrigger::OnRotateDrag(EGameControlDragPhase phase, const GmVec3& drag)
{
    if (!TrackDragForUndo(phase)) return;
    // No Synchronise is needed per update: Draw takes the direction from m_Triggers, and the
    // pickable capsules catch up when the drag ends.
    for (const u32 i : m_Selection) m_Triggers[i].Yaw = m_DragStart[i].Yaw - drag.x;
}

// Inputs and actions.

bool CGameEditorTrigger::IsBusy() const
{
    const CGameControlCameraEditorOrbital* const camera =
        m_Host.ClipEditor ? m_Host.ClipEditor->OrbitalCamera.Get() : nullptr;
    // Either kind of drag counts. OnInput also asks the gizmos alone, to tell their own drag from
    // one of the camera.
    return m_Gizmos->IsBusy() || (camera && camera->IsDragging());
}

void CGameEditorTrigger::ReleaseHeldInputs()
{
    m_Gizmos->SetEnabled(false); // this ends a drag, even if the gizmos are switched on again at once
    m_Gizmos->SetEnabled(m_Host.Camera && m_Host.InputPort);
}

bool CGameEditorTrigger::OnInput(const SInputValue& event)
{
    using EMode = CGameControlEdit::EMode;
    const auto isHeld = [&](SInputName input) {
        return m_Host.InputPort && m_Host.InputPort->GetInputState(Input(input)).Value;
    };
    // during a drag, the gizmos get the input, whichever keys are held
    if (m_Gizmos->IsBusy() || (!IsBusy() && !isHeld("_LMenu"))) {
        // A drag keeps the mode it began with, even if the right button changes meanwhile.
        if (!m_Gizmos->IsBusy())
            m_Gizmos->SetMode(m_Selection.empty()        ? EMode::Select
                              : isHeld("_MouseButRight") ? EMode::Rotate
                                                         : EMode::Move);
        if (m_Gizmos->OnInput(event)) return true;
    }
    // The clip editor does not get the key Return, with which it would turn the camera to the character.
    if (event.Input == Input("_Return") && !m_Selection.empty()) return true;
    if (IsBusy() || event.Input != Input("_TextChar") || !event.Value) return false;
    // The growth of the queue tells whether a key matched. H without Ctrl matches nothing, so the
    // event is left to the caller.
    const size_t before = m_ActionQueue.size();
    for (u32 action = 0; action < kActionCount; ++action)
        if (event.Value == s_Actions[action].Text && (!s_Actions[action].WithControl || isHeld("_LControl")))
            m_ActionQueue.push_back(action);
    return m_ActionQueue.size() != before;
}

void CGameEditorTrigger::RunAction(u32 action)
{
    // Busy is tested again here, because a drag may have begun after the key was queued; the
    // action is then dropped.
    if (action < kActionCount && !IsBusy()) (this->*s_Actions[action].Run)();
}

void CGameEditorTrigger::Update()
{
    // The queue is emptied before the first action runs, so an action could queue another one for
    // the next update without disturbing this loop.
    for (const u32 action : std::exchange(m_ActionQueue, {})) RunAction(action);
}

// Adds a trigger where the pointer meets the scene.
void CGameEditorTrigger::AddAtPointer()
{
    constexpr float kFarthest = 1000;
    const CHmsCollZone* const zone = m_Host.GameScene ? m_Host.GameScene->GetMgrCollision() : nullptr;
    const auto ray = m_Gizmos->View.GetCursorRay();
    if (!zone || !ray) return;
    const SHmsCollHit hit = zone->FindFirstContact({}, { ray->Origin, ray->Direction * kFarthest });
    if (!hit) return;
    // Taken only once the ray has hit something, so that a miss leaves no empty undo step.
    if (m_Host.ClipEditor) m_Host.ClipEditor->TakeUndoState();
    // Positions are stored relative to the item: a hit at x = 12 with the item at x = 10 gives 2.
    m_Triggers.push_back({ .Position = hit.Point - m_Host.ItemPosition, .ClipName = m_Host.Spot });
    Synchronise();
}

// Removes the selected triggers. If the spot has only one trigger, that one stays. If it has several, the user can
// remove all of them at once.
void CGameEditorTrigger::RemoveSelected()
{
    if (m_Selection.empty() || m_Triggers.size() < 2) return;
    if (m_Host.ClipEditor) m_Host.ClipEditor->TakeUndoState();
    // The last trigger fills each gap, so the highest index has to go first. Then the one that
    // moves is never still waiting for removal. With 0 and 3 selected out of four, 3 is popped,
    // then trigger 2 moves to place 0.
    std::ranges::sort(m_Selection, std::greater());
    for (const u32 trigger : m_Selection) {
        m_Triggers[trigger] = m_Triggers.back();
        m_Triggers.pop_back();
    }
    m_Gizmos->Selection.ClearSelection();
    // Has to be empty before Synchronise, which would look up the removed indices.
    m_Selection.clear();
    Synchronise();
}

void CGameEditorTrigger::CenterCamera()
{
    if (!m_Selection.empty() && m_Host.ClipEditor && m_Host.ClipEditor->OrbitalCamera)
        m_Host.ClipEditor->OrbitalCamera->SetTargetedPosition(GetSelectionCenter());
}

void CGameEditorTrigger::Draw(const SEditorHelperDrawContext& context) const
{
    constexpr GmVec4 kColors[] = { { 0, 0, 1, 0.3f }, { 1, 1, 0, 0.3f }, { 0, 1, 0, 0.3f } };
    // While something is dragged, no trigger is shown as hovered.
    const u32 hovered = IsBusy() ? kNothingPicked : m_Gizmos->GetHoveredIndex();
    for (u32 i = 0; context.Scene && i < m_Triggers.size(); ++i) {
        const bool isSelected = std::ranges::find(m_Selection, i) != m_Selection.end();
        GmSurfSphere end;
        end.Radius = m_Capsules[i].Radius;
        const GmIso4 middle = GetLocation(m_Triggers[i]);
        // The capsule is drawn as a ball swept along its axis, from half the length before the
        // middle to half the length after it. A length of 0 leaves just the ball.
        const GmVec3 way = middle.GetAxisX() * m_Capsules[i].Length;
        CSceneSurfaceDrawer().DrawSwept(*context.Scene->Triangles1, end, { {}, middle.Transl - way / 2 }, way,
                                        kColors[isSelected ? 2 : i == hovered]);
    }
    CSceneDebugTextCursor page({ 0.97f, 0.97f }, context.NormalizedOverlay);
    page.Print("TriggerEditor");
    page.Position = { 0.97f, -0.38f };
    for (const SAction& action : s_Actions)
        if (m_ShowsHelp) page.Print(Format("$s%23s : %s", action.Name, action.KeysInHelp));
    m_Gizmos->Draw(context.NormalizedOverlay, {});
}
