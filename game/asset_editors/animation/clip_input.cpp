// How the user selects joints and handles, and drags them.
#include "game/asset_editors/animation/clip_actions.h"
#include "game/cameras/editor_camera.h"
#include "game/editors/gizmos/control_edit.h"
#include "game/undo_stack.h"
#include "hms/physics/coll_zone.h"
#include "input/device.h"
#include "input/port.h"
#include "plug/character/char_phy_model.h"
#include "scene/pocs/camera.h"

#include <algorithm>

using Options = SGameEditorAnimClipOptions;
using EGizmoMode = Options::EGizmoMode;

// clang-format off
const CGameEditorAnimClip::SAction CGameEditorAnimClip::s_Actions[kActionCount] = {
    { "RotateMode",              "MIsStroke(1)",                         &Self::SetGizmoMode<EGizmoMode::Rotate>,             "_1",            SAction::kAny },
    { "MoveMode",                "MIsStroke(2)",                         &Self::SetGizmoMode<EGizmoMode::MoveGlobal>,         "_2",            SAction::kAny },
    { "AutoMode",                "MIsStroke(3)",                         &Self::SetGizmoMode<EGizmoMode::Auto>,               "_3",            SAction::kAny },
    { "DrawJointRefs",           "MIsStroke(R) && MIsDown(LControl)",    &Self::Toggle<&Options::DrawJointRefs>,              "_R",            SAction::kControl },
    { "DrawSockets",             "MIsStroke(K) && MIsDown(LControl)",    &Self::Toggle<&Options::DrawSockets>,                "_K",            SAction::kControl },
    { "DrawBoneLines",           "MIsStroke(L) && MIsDown(LControl)",    &Self::Toggle<&Options::DrawBoneLines>,              "_L",            SAction::kControl },
    { "DrawVertexInfluences",    "MIsStroke(I) && MIsDown(LControl)",    &Self::Toggle<&Options::DrawVertexInfluences>,       "_I",            SAction::kControl },
    { "DrawHelp",                "MIsStroke(H) && MIsDown(LControl)",    &Self::Toggle<&Options::DrawHelp>,                   "_H",            SAction::kControl },
    { "DrawBoneInfos",           "False",                                &Self::Toggle<&Options::DrawBoneInfos>,              "_1",            SAction::kNever },
    { "DrawRefBox",              "MIsStroke(B) && MIsDown(LControl)",    &Self::Toggle<&Options::DrawRefBox>,                 "_B",            SAction::kControl },
    { "PinJoint",                "MIsStrokeMouse(ButLeft) && MIsDown(Capital)", &Self::PinJoint,                              "_MouseButLeft", SAction::kCapital },
    { "Debug",                   "MIsStroke(D) && MIsDown(LControl)",    &Self::Toggle<&Options::Debug>,                      "_D",            SAction::kControl },
    { "BlockOnConstraint",       "MIsStroke(C) && MIsDown(LControl)",    &Self::Toggle<&Options::BlockOnConstraint>,          "_C",            SAction::kControl },
    { "PickModeClassic",         "MIsStroke(P) && MIsDown(LControl)",    &Self::Toggle<&Options::PickModeClassic>,            "_P",            SAction::kControl },
    { "ResetJointRotLocal",      "MIsStroke(X) && !MIsDown(LShift)",     &Self::ResetJointRotLocal,                           "_X",            SAction::kNoShift },
    { "ResetAllJointsRotLocal",  "MIsStroke(X) && MIsDown(LControl)",    &Self::ResetAllJointsRotLocal,                       "_X",            SAction::kControl },
    { "ResetJointRotGlobal",     "MIsStroke(X) && MIsDown(LShift)",      &Self::ResetJointRotGlobal,                          "_X",            SAction::kShift },
    { "DrawFrameShadows",        "MIsStroke(S) && MIsDown(LControl)",    &Self::Toggle<&Options::DrawFrameShadows>,           "_S",            SAction::kControl },
    { "CenterCameraOnSelection", "MIsStroke(Return)",                    &Self::CenterCameraOnSelection,                      "_Return",       SAction::kAny },
    { "DrawRefFrame",            "MIsStroke(F) && MIsDown(LControl)",    &Self::Toggle<&Options::DrawRefFrame>,               "_F",            SAction::kControl },
    { "GlobalModeSwitch",        "MIsStroke(A) && MIsDown(LControl)",    &Self::Toggle<&Options::GlobalMode>,                 "_A",            SAction::kControl },
};
// clang-format on

bool CGameEditorAnimClip::IsHeld(SInputName input) const
{
    // Without an input port, each input counts as not held.
    return m_Host.InputPort && m_Host.InputPort->GetInputState(Input(input)).Value;
}

// The return value tells the caller whether the event was used. An event goes first to the camera
// or the gizmos, then to the wheel zoom, then to the action table. Actions are just queued here,
// not run.
bool CGameEditorAnimClip::OnInput(const SInputValue& event)
{
    if (!GetClip() || !OrbitalCamera) return false;
    const auto held = Hold(this);
    // The receiver of the mouse stays fixed while the editor is busy, so pressing or releasing Alt
    // in the middle of a drag does not hand the rest of it to the camera.
    if (!IsBusy()) m_IsMouseForCamera = IsHeld("_LMenu");
    const bool isButton = event.Input == Input("_MouseButLeft") || event.Input == Input("_MouseButRight");
    // A press in the view ends a choice made in the joint list, so OnSelectionChanged goes by the
    // mouse buttons again. Releases and presses that steer the camera leave the flag alone.
    if (isButton && event.Value && !m_IsMouseForCamera) m_IsListChoice = false;
    // The event is not used up here: it still goes on to the camera or the gizmos below.
    if (State.Options.FirstPersonCameraPreview) LookAside(event);
    if (m_IsMouseForCamera ? OrbitalCamera->OnInputEvent(event) : m_Gizmos && m_Gizmos->OnInput(event)) return true;
    // Releases come with the value 0 and must not start an action. While the editor is busy, a key
    // could otherwise change the pose under a running drag.
    if (IsBusy() || !event.Value) return false;
    if (event.Input == Input("_MouseZ")) {
        constexpr float kZoomStep = 0.1f, kLeastMotion = 0.01f;
        SCameraOrbitalKey view = OrbitalCamera->GetOrbitKey();
        const float wheel = event.BitsAsReal();
        // The wheel value gives the direction alone: 0.3 and 3 both add 0.1 to the distance, and
        // -3 takes 0.1 away. Motion of 0.01 or less changes nothing, but the event still counts as
        // used.
        if (std::fabs(wheel) > kLeastMotion) view.Distance += wheel > 0 ? kZoomStep : -kZoomStep;
        OrbitalCamera->SetFromOrbitKey(view);
        return true;
    }

    // With Control, a letter only runs the actions for Control: else Control+X would first reset single joints as well,
    // and undo would need a second step.
    const bool isControl = IsHeld("_LControl"), isShift = IsHeld("_LShift");
    // Indexed by SAction::Modifier, so the order here must follow that enumeration. With Control
    // and Shift both held, X matches just the Control entry, ResetAllJointsRotLocal, because both
    // Shift entries require Control to be up. The entry for Caps Lock ignores the other keys.
    const bool isWith[] = { true, isControl, !isControl && isShift, !isControl && !isShift, IsHeld("_Capital"), false };
    const size_t before = m_ActionQueue.size();
    // The loop does not stop at the first match, because several actions share an input: _X stands
    // in three rows, and the modifier picks among them.
    for (u32 action = 0; action < kActionCount; ++action)
        if (event.Input == Input(s_Actions[action].Input) && isWith[s_Actions[action].Modifier])
            m_ActionQueue.push_back(action);
    return m_ActionQueue.size() != before;
}

// Turns the first-person preview with the mouse, no further than the clip allows players to look.
void CGameEditorAnimClip::LookAside(const SInputValue& event)
{
    GmVec2 pointer;
    if (!m_Gizmos || !m_Gizmos->View.IsCursorInView(&pointer)) return;
    // LookRanges holds the full width of the view range, so half of it is allowed to each side: a
    // range of 1.5 lets the player look from -0.75 to 0.75. std::clamp needs ranges that are not
    // negative, which MoveHandleOrLookRanges ensures with std::fabs.
    const GmVec2 way = m_Host.InputPort->Mouse->Delta, ranges = State.Edited.Camera.LookRanges * 0.5f;
    if (event.Input == Input("_MouseX")) m_LookAside.x = std::clamp(m_LookAside.x + way.x, -ranges.x, ranges.x);
    // Subtracted, unlike x, so the vertical pointer movement counts in the opposite direction.
    if (event.Input == Input("_MouseY")) m_LookAside.y = std::clamp(m_LookAside.y - way.y, -ranges.y, ranges.y);
}

// Brings the mouse handling back to rest, as if all buttons had been let go. The gizmos stay
// disabled until UpdateGizmoLocation enables them again.
void CGameEditorAnimClip::ReleaseHeldInputs()
{
    m_IsMouseForCamera = false;
    if (m_Gizmos) m_Gizmos->SetEnabled(false); // also ends a drag
    if (!OrbitalCamera) return;
    // The camera follows the buttons through events, so it gets a release, value 0, for both of
    // them. Without it, the camera could go on turning with a button whose real release it never
    // received.
    for (const SInputName button : { SInputName("_MouseButLeft"), SInputName("_MouseButRight") })
        OrbitalCamera->OnInputEvent({ Input(button), 0 });
    OrbitalCamera->ResetScroll();
}

// Selecting.

void CGameEditorAnimClip::UpdateSelectables()
{
    // Rebuilds the list of what a click can hit from the current layer and moment. The entries
    // hold placements computed now, so the list is out of date as soon as the pose, the layer or
    // the character's location changes.
    if (!m_Gizmos) return;
    std::vector<SGmSurfPickItem>& items = m_Gizmos->Selection.Selectables;
    items.clear();
    const SAnimClipMoment& edited = State.Edited;
    switch (State.Options.GetLayer()) {
    case ELayer::RootMotionLayer: {
        // The root motion is in the space of the character, and MultLeft takes it from there into
        // the world.
        const GmIso4 place = GmIso4().SetFromTransQuat(edited.RootMotion).MultLeft(m_Character.Location);
        items.push_back({ { m_BodyCapsule.get(), place } });
        break;
    }
    case ELayer::AuxLayer: {
        // Before a pose has been evaluated there are no joints, so the capsule then stands one
        // unit above the origin of the character.
        const GmVec3 hips = edited.Pose.Globals.empty() ? GmVec3{ 0, 1, 0 } : edited.Pose.Globals[0].Trans;
        // The capsule stands across from the hips: x and z change sign and the height stays. Hips
        // at (0.2, 0.9, 0.1) put it at (-0.2, 0.9, -0.1) from the character. Just the translation
        // of the character is added, not its rotation.
        items.push_back(
            { { m_BodyCapsule.get(), { {}, GmVec3{ -hips.x, hips.y, -hips.z } + m_Character.Location.Transl } } });
        break;
    }
    case ELayer::CameraLayer:
        items.push_back({ { m_CameraHandle.get(), GetFirstPersonPlace() } });
        break;
    default:
        // With the skin, VertexJoints turns the place that was hit into a joint, so the selection
        // then holds joint indices. OnSelectionChanged relies on that.
        if (!m_Skin.VertexJoints.empty())
            items.push_back({ { &m_Skin.Surf, m_Character.Location }, 0, m_Skin.VertexJoints });
    }
}

// Returns the rule that says which joints a click on `joint` selects, and how a drag then moves or turns them. Returns
// null if there is none, as for fingertips.
const SPlugSkelBoneRule* CGameEditorAnimClip::FindRule(u32 joint, bool isRightClick) const
{
    const CPlugSkelSetup* const setup = GetSkel() ? GetSkel()->Setup.Get() : nullptr;
    // A skeleton without a Setup gets the same value as a joint that is not a standard one, so the
    // test below covers both, and `setup` is not null after it.
    const u32 stdJoint = setup ? setup->FindStdJoint(joint) : kStdJointCount;
    const auto isTip = [](const SPlugStdJoint& each) { return std::string_view(each.BipedName).ends_with("Nub"); };
    if (stdJoint == kStdJointCount || isTip(kStdJoints[stdJoint])) return nullptr;
    // The rule tables have no entries for fingertips, so the tips before this joint are taken off
    // its index. With 2 tips before it, standard joint 10 uses rule 8.
    const auto tips = std::count_if(kStdJoints.begin(), kStdJoints.begin() + stdJoint, isTip);
    const std::vector<SPlugSkelBoneRule>& rules = isRightClick ? setup->BoneRulesB : setup->BoneRulesA;
    const size_t index = stdJoint - size_t(tips);
    // A table may be shorter than the list of standard joints; joints past its end have no rule.
    return index < rules.size() ? &rules[index] : nullptr;
}

// Derives the selected joints or handle, the gizmo mode and the rule for the next drag from what
// the gizmos report as picked. It reads the mouse buttons as they are now, so it must run while
// the button of the click is still down, or after OnJointListSelect has set m_IsListChoice.
void CGameEditorAnimClip::OnSelectionChanged()
{
    using EMode = CGameControlEdit::EMode;
    const CFastBuffer<u32>& picked = m_Gizmos->Selection.Selected;
    const bool isLeft = IsHeld("_MouseButLeft"), isRight = IsHeld("_MouseButRight");
    State.SelectedJoints.clear();
    State.IsHandleSelected = !State.Options.EditsPoses() && !picked.empty();
    if (State.IsHandleSelected) {
        // The left button moves a handle and the right one turns it. Root motion is moved with
        // either button, because OnRotateDrag ignores that layer.
        const bool isMoved = isLeft || State.Options.GetLayer() == ELayer::RootMotionLayer;
        m_Gizmos->SetMode(isMoved ? EMode::Move : EMode::Rotate);
    } else if (State.Options.EditsPoses() && picked.size() == 1) {
        State.SelectedJoints.push_back(picked[0]);
        const bool isChosen = isLeft || isRight || m_IsListChoice;
        // The left button wins if both are down, and a choice in the list counts as a left click.
        // If neither applies, no rule is looked up and the picked joint stays selected by itself.
        const SPlugSkelBoneRule* const rule = isChosen ? FindRule(picked[0], isRight && !isLeft) : nullptr;
        if (rule) {
            m_Rule = *rule;
            m_Gizmos->SetMode(EMode(rule->Kind));
            // The click changes this option as a side effect, so it must not become a step for
            // undo.
            SetWithoutUndo(&Options::GlobalMode, rule->Flag != 0);
            // The joints of the rule replace the picked one. Their order matters: the gizmo stands
            // at the first, and TurnJoints checks whether the first is the root.
            State.SelectedJoints.assign(rule->Joints.begin(), rule->Joints.end());
            // Unused places in the rule hold kNoJoint, which would later be used as an index into
            // the pose.
            std::erase(State.SelectedJoints, u32(kNoJoint));
        }
    }
    UpdateGizmoLocation();
}

void CGameEditorAnimClip::UpdateGizmoLocation()
{
    if (!m_Gizmos) return;
    m_Gizmos->SetEnabled(CanEditNow() && !State.Options.FirstPersonCameraPreview);
    const bool isClassic = State.Options.PickModeClassic;
    m_Gizmos->Move.Kind = isClassic ? CGameControlMove::EKind::OneSided : CGameControlMove::EKind::FacingCamera;
    m_Gizmos->Rotate.IsInCorner = !isClassic;
    if (State.Options.GizmoMode != EGizmoMode::Auto) return;
    if (State.SelectedJoints.empty() && !State.IsHandleSelected) {
        // With nothing selected there is nothing to drag, so the gizmos go back to selecting, but
        // not while they are busy, as that would break off the current action.
        if (!m_Gizmos->IsBusy()) m_Gizmos->SetMode(CGameControlEdit::EMode::Select);
        return;
    }
    const SAnimClipMoment& edited = State.Edited;
    // A handle has no joint, so it starts from the identity, and the lines below fill in its
    // position for the layers that have one.
    const GmTransQuat joint =
        State.SelectedJoints.empty() ? GmTransQuat() : edited.Pose.Globals[State.SelectedJoints[0]];
    GmTransQuat place = joint;
    if (State.Options.GetLayer() == ELayer::RootMotionLayer) place.Trans = edited.RootMotion.Trans;
    if (State.Options.GetLayer() == ELayer::CameraLayer) place.Trans = edited.Camera.Pose.Trans;
    // In global mode the axes of the gizmo follow the hips instead of the selected joint. The
    // position stays as it was.
    if (const u16 hips = GetStdJoint(kStdHips); State.Options.GlobalMode && hips != kNoJoint)
        place.Rot = edited.Pose.Globals[hips].Rot;
    // Poses are in the space of the character, but the gizmos work in the world.
    const GmIso4 location = GmIso4().SetFromTransQuat(place).MultLeft(m_Character.Location);
    m_Gizmos->Move.SetLocation(location);
    m_Gizmos->Rotate.Location = location;
}

// Aims at the mean position of the selected joints, else at the hips, else at a point one unit
// above the origin of the character. A selected handle has no effect on the target.
void CGameEditorAnimClip::CenterCameraOnSelection()
{
    const std::vector<GmTransQuat>& joints = State.Edited.Pose.Globals;
    GmVec3 target{ 0, 1, 0 };
    if (!State.SelectedJoints.empty()) {
        target = {};
        // Dividing each term gives the mean directly: heights of 1.0 and 1.4 add up as 0.5 + 0.7 =
        // 1.2.
        for (const u32 joint : State.SelectedJoints) target += joints[joint].Trans / float(State.SelectedJoints.size());
    } else if (const u16 hips = GetStdJoint(kStdHips); hips != kNoJoint) {
        target = joints[hips].Trans;
    }
    OrbitalCamera->SetTargetedPositionAndUpdate(target.MultIso4(m_Character.Location));
}

// Changes how the end of a limb is pinned. Each click goes one step further: free, held in its place and rotation, held
// only in its place, free again.
void CGameEditorAnimClip::PinJoint()
{
    // Takes the joint under the pointer, which need not be the selected one.
    const u32 joint = m_Gizmos && State.Options.EditsPoses() ? m_Gizmos->Selection.PickObject() : kNothingPicked;
    // Pins belong to the last joint of an IK chain; a click on another joint does nothing.
    if (joint == kNothingPicked || GetSkel()->GetIkChainEnd(joint) != joint) return;
    SPlugAnimJointIk& pin = State.Edited.Pose.Iks[joint];
    // The old IkRotate becomes the new IkOn, which gives the cycle without a counter. From on with
    // rotation comes on without it, and from there IkRotate is false, so the pin goes off.
    pin = !pin.IkOn ? SPlugAnimJointIk{ true, true } : SPlugAnimJointIk{ pin.IkRotate, false };
}

void CGameEditorAnimClip::OnJointListSelect(u32 joint)
{
    if (!m_Gizmos || !State.Options.EditsPoses() || IsBusy()) return;
    // Shift adds to the selection and Alt removes from it. Shift wins if both are held.
    const bool isAdding = IsHeld("_LShift"), isRemoving = !isAdding && IsHeld("_LMenu");
    CFastBuffer<u32>& selected = m_Gizmos->Selection.Selected;
    if (!isAdding && !isRemoving) selected.clear();
    // Erasing first also when adding keeps the joint from appearing twice and puts it last in the
    // list.
    std::erase(selected, joint);
    if (!isRemoving) selected.push_back(joint);
    // Must be set before OnSelectionChanged, which would otherwise find no mouse button for this
    // choice and skip the rule.
    m_IsListChoice = true;
    OnSelectionChanged();
}

// Dragging. A drag is one step for undo, or none if it is cancelled.

bool CGameEditorAnimClip::TrackDragForUndo(EGameControlDragPhase phase)
{
    // Returns true just for Update, when the caller should apply the movement. It must run before
    // the caller touches State.Edited, because Begin saves the untouched moment both for undo and
    // in m_DragStart, from which later updates are computed.
    switch (phase) {
    case EGameControlDragPhase::Begin:
        TakeUndoState();
        m_DragStart = State.Edited;
        return false;
    case EGameControlDragPhase::Update:
        return true;
    case EGameControlDragPhase::Cancel:
        // Puts back the whole moment, not just the dragged part. The undo state taken at Begin is
        // left for the caller to remove.
        State.Edited = m_DragStart;
        break;
    case EGameControlDragPhase::End:
        break;
    }
    // Drags of joints set m_IsPosing at their start, so this clears their selection once at the
    // end or on cancel. After the drag of a handle, the selection stays.
    if (std::exchange(m_IsPosing, false)) State.SelectedJoints.clear();
    return false;
}

CAnimPosing::FFindContact CGameEditorAnimClip::GetFindContact() const
{
    // An empty function tells the posing code that there is nothing to collide with.
    if (!GetCollZone()) return nullptr;
    return [this](const SPlugAnimPose& pose) {
        // Asks for the zone again at each call, because it can be gone by then although it existed
        // when the drag began. The function keeps `this`, so it must not outlive the editor.
        const CHmsCollZone* const zone = GetCollZone();
        return zone ? FindBodyContact(*zone, m_Character.Location, *GetSkel(), pose, State.Options.CollisionMargin)
                    : SBodyContact();
    };
}

void CGameEditorAnimClip::OnMoveDrag(EGameControlDragPhase phase, const GmVec3& change)
{
    if (!GetSkel()) return;
    // The gizmo reports the movement in the world. The transposed rotation is the inverse one, and
    // the translation is left out because this is a direction, not a point.
    const GmVec3 way = GmVec3(change).MultMat3Transposed(m_Character.Location);
    const bool isFollowing = TrackDragForUndo(phase);
    if (phase == EGameControlDragPhase::Cancel && m_Host.UndoStack) m_Host.UndoStack->RemoveUndoState();
    if (!State.Options.EditsPoses()) {
        if (isFollowing) MoveHandleOrLookRanges(way);
        return;
    }
    if (phase == EGameControlDragPhase::Begin) {
        // Comes after TrackDragForUndo, so the undo state holds the pose from before the drag. The
        // joints are passed as a list of their own, since the selection is cleared when the drag
        // ends.
        m_Posing.BeginMove(*GetSkel(), State.Edited.Pose, { State.SelectedJoints.begin(), State.SelectedJoints.end() },
                           GetFindContact());
        m_IsPosing = true;
    }
    if (isFollowing) {
        m_Posing.Move(way, IsHeld("_LShift"));
        State.Edited.Pose = m_Posing.GetPose();
    }
    if (GetCollZone()) SetWithoutUndo(&Options::Collisions, m_Posing.WallsHoldLimbs);
}

// `way` is the whole movement since the start of the drag, so each update adds it to m_DragStart.
// From x = 1, updates of 0.2 and then 0.3 give 1.3; adding to the edited value would give 1.5.
void CGameEditorAnimClip::MoveHandleOrLookRanges(const GmVec3& way)
{
    SAnimClipMoment& edited = State.Edited;
    switch (State.Options.GetLayer()) {
    case ELayer::RootMotionLayer:
        edited.RootMotion.Trans = m_DragStart.RootMotion.Trans + way;
        break;
    case ELayer::AuxLayer:
        // The auxiliary pose slides along x alone. A drag purely along z is taken as movement
        // along x, so that this arrow of the gizmo works too.
        edited.Auxiliary.Trans.x = m_DragStart.Auxiliary.Trans.x + (way.x != 0 ? way.x : way.z);
        break;
    default: {
        // The ranges are sideways and upward as the camera sees them, so the movement is first
        // turned into the camera's own axes.
        const GmVec3 seen = RotateByInverseQuat(way, m_DragStart.Camera.Pose.Rot);
        const GmVec2 ranges = m_DragStart.Camera.LookRanges + GmVec2{ seen.x, seen.y };
        // The ranges stay between 0 and pi. Dragging below zero widens them again: 0.2 with a
        // movement of -0.5 gives 0.3, and 3 with 0.5 is cut to pi.
        edited.Camera.LookRanges = { std::min(std::fabs(ranges.x), kPi), std::min(std::fabs(ranges.y), kPi) };
    }
    }
}

void CGameEditorAnimClip::OnRotateDrag(EGameControlDragPhase phase, const GmVec3& drag)
{
    // Root motion has no rotation to edit here. Leaving before TrackDragForUndo keeps such a drag
    // from adding an empty step for undo.
    if (!GetSkel() || State.Options.GetLayer() == ELayer::RootMotionLayer) return;
    const bool isFollowing = TrackDragForUndo(phase);
    // Begin took an undo state, and after a cancel nothing has changed that it could undo.
    if (phase == EGameControlDragPhase::Cancel) DropUndoState();
    if (!State.Options.EditsPoses()) {
        if (isFollowing) TurnCameraOrAuxiliary(drag);
        return;
    }
    if (phase == EGameControlDragPhase::Begin) {
        m_Posing.WallsHoldLimbs = State.Options.Collisions;
        m_Posing.BeginTurn(*GetSkel(), State.Edited.Pose, { State.SelectedJoints.begin(), State.SelectedJoints.end() },
                           GetFindContact());
        m_IsPosing = true;
    }
    if (isFollowing) TurnJoints(drag);
}

// Turns the first-person camera, or in the AuxLayer the auxiliary pose. Only the larger movement of the pointer counts:
// up or down tilts the camera or pose, sideways turns it about the upright axis.
void CGameEditorAnimClip::TurnCameraOrAuxiliary(const GmVec3& drag)
{
    const bool isCamera = State.Options.GetLayer() == ELayer::CameraLayer;
    const GmQuat before = isCamera ? m_DragStart.Camera.Pose.Rot : m_DragStart.Auxiliary.Rot;
    // The camera tilts at most a quarter turn up or down in one drag, counted from where the drag
    // began. The auxiliary pose has no such limit.
    const float around = -drag.x, up = isCamera ? std::clamp(-drag.y, -kPi / 2, kPi / 2) : -drag.y;
    const GmQuat place = GmQuat().SetFromMat3(m_Character.Location);
    // The tilt is multiplied on the right, so it is about the object's own axis. The sideways turn
    // is multiplied on the left and wrapped in `place`, so it is about the upright axis of the
    // world even if the character stands tilted. If both are equally large, the sideways turn is
    // used.
    const GmQuat turned = std::fabs(up) > std::fabs(around)
                              ? before * GmQuat().SetFromEuler(0, up, 0)
                              : place.Conjugate() * GmQuat().SetFromEuler(around, 0, 0) * place * before;
    (isCamera ? State.Edited.Camera.Pose : State.Edited.Auxiliary).Rot = turned;
}

void CGameEditorAnimClip::TurnJoints(const GmVec3& drag)
{
    const u16 hips = GetStdJoint(kStdHips);
    // The inverse of the view is the placement of the camera, whose z axis gives the direction of
    // view. It is brought into the space of the character to fit the pose.
    GmVec3 view = m_Gizmos->View.GetViewIso().Invert().GetAxisZ().MultMat3Transposed(m_Character.Location);
    // Uses the hips as they were when the drag began. With the current ones, turning the hips
    // would change the meaning of the drag while it goes on.
    if (hips != kNoJoint) view = RotateByInverseQuat(view, m_DragStart.Pose.Globals[hips].Rot);
    bool isGlobal = State.Options.GlobalMode;
    const bool isRoot = !State.SelectedJoints.empty() && State.SelectedJoints[0] == 0;
    // The rule may decide for itself whether the turn is global, so isGlobal goes in as the option
    // and may come back changed. The option is then updated without a step for undo, so the gizmo
    // and the next update agree with it.
    const GmQuat turn = GetTurnOfDrag(m_Rule, drag, view, isRoot, &isGlobal);
    SetWithoutUndo(&Options::GlobalMode, isGlobal);
    if (isGlobal)
        m_Posing.TurnGlobally(turn, GmQuat().SetFromMat3(m_Character.Location));
    else
        m_Posing.Turn(turn);
    State.Edited.Pose = m_Posing.GetPose();
}
