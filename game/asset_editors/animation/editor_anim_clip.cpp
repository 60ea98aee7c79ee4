/*
 * Opens one clip of an animation file for editing, closes it again, changes its name, length and
 * looping, and stores or restores its state for undo. Setup closes the former clip, then builds
 * the camera, the gizmos and the screen controls for the new one, and Release takes them down. The
 * controls find their values by name in the member table, so a new clip name or duration goes
 * through its setter, which takes an undo state before the change. m_LastFrameState and
 * m_LastFrameSample are set along with State where a change must not count as the user's.
 */
#include "game/asset_editors/animation/editor_anim_clip.h"

#include "control/editors/time_line.h"
#include "control/lookup.h"
#include "core/members/member_path.h"
#include "core/text/foreign_text.h"
#include "core/text/i18n.h"
#include "game/asset_editors/animation/clip_actions.h"
#include "game/asset_editors/animation/param_rows.h"
#include "game/cameras/editor_camera.h"
#include "game/editors/editor.h"
#include "game/editors/gizmos/control_edit.h"
#include "game/menus/list_rows.h"
#include "game/undo_stack.h"
#include "plug/character/char_phy_model.h"
#include "plug/geometry/solid2_model.h"
#include "scene/pocs/camera.h"

// clang-format off
MW_CLASS_TABLE(CGameEditorAnimClip) = {
    .ClassId = 0x0314B000,
    .Members = {
        FIELD_AS(RemoveRootMotion, State.Options.RemoveRootMotion),
        FIELD_AS(DbgDrawJointCurves, State.Options.DbgDrawJointCurves),
        FIELD_AS(DbgIKs, State.Options.DbgIKs),
        FIELD_AS(DbgTestIK, State.Options.DbgTestIK),
        FIELD_AS(DbgIKTolerance, State.Options.DbgIKTolerance),
        FIELD_AS(DbgJoint, State.Options.DbgJoint),
        FIELD_AS(DbgSkel, State.Options.DbgSkel),
        FIELD_AS(DbgBoneId, State.Options.DbgBoneId),
        FIELD_AS(DbgVal, State.Options.DbgVal, .Min = 0, .Max = 1),
        FIELD_AS(DrawBoneInfos, State.Options.DrawBoneInfos),
        VALUE(u32, Time, .Access = kRead, GET(GetTimeMs)),
        FIELD_AS(PreviewLoop, State.Options.PreviewLoop),
        FIELD_AS(DrawRefBox, State.Options.DrawRefBox),
        FIELD_AS(Collisions, State.Options.Collisions),
        FIELD_AS(CollisionMargin, State.Options.CollisionMargin),
        FIELD_AS(DrawGrid, State.Options.DrawGrid),
        FIELD_AS(DrawJointWeights, State.Options.DrawJointWeights),
        FIELD_AS(JointLimits, State.Options.JointLimits),
        FIELD(LowerJaw, .Min = 0, .Max = 1),
        VALUE(CMwId, ClipName, GET(GetClipName), SET(SetClipName)),
        VALUE(float, ClipDuration, GET(GetClipDuration), SET(SetClipDuration)),
        VALUE(bool, ClipIsLooping, GET(GetClipIsLooping), SET(SetClipIsLooping)),
    },
};
// clang-format on

CGameEditorAnimClip::CGameEditorAnimClip() = default;
// Release also has work to do here: it remakes outdated tracks in the file, and unbinds controls
// that can outlive this object.
CGameEditorAnimClip::~CGameEditorAnimClip() { Release(); }

// The edited animation clip.

SPlugAnimEditionClip* CGameEditorAnimClip::GetClip() const
{
    // The clip is found in two steps: m_Clip is an index into Clips, and the EditionClip found
    // there is an index into EditionClips. Both are checked, so a closed editor or a clip without
    // an editable form gives null. The result points into the file's array, so it is looked up for
    // each use and not kept in a field.
    const u32 edition = m_File && m_Clip < m_File->Clips.size() ? m_File->Clips[m_Clip].EditionClip : kNoAnimIndex;
    return edition != kNoAnimIndex && edition < m_File->EditionClips.size() ? &m_File->EditionClips[edition] : nullptr;
}

CPlugSkel* CGameEditorAnimClip::GetSkel() const
{
    const SPlugAnimEditionClip* const clip = GetClip();
    return clip && clip->Skel < m_File->Skels.size() ? m_File->Skels[clip->Skel].Get() : nullptr;
}

// A negative time is raised to 0 first, because converting a negative float to an unsigned number
// is undefined. Fractions are cut off: 0.0127 s gives 12.
u32 CGameEditorAnimClip::GetTimeMs() const { return u32(std::max(0.f, State.Time * 1000)); }
CMwId CGameEditorAnimClip::GetClipName() const { return GetClip() ? m_File->Clips[m_Clip].Name : CMwId(); }
float CGameEditorAnimClip::GetClipDuration() const { return GetClip() ? GetClip()->Duration : 0; }
bool CGameEditorAnimClip::GetClipIsLooping() const { return GetClip() && GetClip()->Looping; }

// Spots refer to clips by name, so the former name is also replaced in the phases of each spot.
// Otherwise they would lose the clip.
static void RenameClip(CPlugAnimFile& file, u32 clip, CMwId name)
{
    const CMwId before = std::exchange(file.Clips[clip].Name, name);
    for (SPlugAnimPhasedClip& phased : file.PhasedClips) std::ranges::replace(phased.ClipNames, before, name);
}

void CGameEditorAnimClip::SetClipName(CMwId name)
{
    // The unchanged name has to leave here, because FindClip below would find this clip itself and
    // the name would be refused.
    if (!GetClip() || name == GetClipName()) return;
    // a second clip of the same name is refused, because spots find their clips by name
    g_MwIsValueRefused = m_File->FindClip(name) != kNoAnimIndex;
    if (g_MwIsValueRefused) return;
    TakeUndoState();
    RenameClip(*m_File, m_Clip, name);
}

void CGameEditorAnimClip::SetClipDuration(float duration)
{
    // Written as !(duration > 0) so that NaN is refused too, since comparisons with NaN are false.
    // Infinity passes that test and needs the second one.
    g_MwIsValueRefused = !(duration > 0) || !std::isfinite(duration);
    if (g_MwIsValueRefused || !GetClip() || duration == GetClipDuration()) return;
    TakeUndoState();
    GetClip()->Duration = duration;
    GetClip()->IsBakingUpToDate = false;
    // Root motion and camera were made for the former length. The marks make Release build them
    // anew.
    MarkTracksAsOutdated();
    if (m_Screen.TimeLine) m_Screen.TimeLine->FitTimeRange();
}

void CGameEditorAnimClip::SetClipIsLooping(bool isLooping)
{
    if (!GetClip() || isLooping == GetClipIsLooping()) return;
    TakeUndoState();
    GetClip()->Looping = isLooping;
    GetClip()->IsBakingUpToDate = false;
}

// Opening and closing a clip.

void CGameEditorAnimClip::Setup(const SHost& host, const SScreen& screen, const SCharacter& character,
                                CPlugAnimFile& file, u32 clip)
{
    // This comes before the fields are replaced, because remaking the outdated tracks of the
    // former clip still needs its file, index and character.
    Release();
    m_Host = host;
    m_Screen = screen;
    m_Character = character;
    m_File = &file;
    m_Clip = clip;
    State = {};
    m_LastFrameSample = {};
    if (CPlugSkel* const skel = GetSkel()) {
        if (CPlugSkelSetup* const setup = skel->Setup.Get()) {
            setup->BuildStdJointMap(*skel);
            setup->BuildMirrorJoints(*skel);
            setup->BuildJointLimits();
            setup->BuildBoneRules();
        }
        State.Edited.Pose.InitFromSkel(*skel);
    }

    const CPlugCharPhyModel* const physics = character.Physics.Get();
    m_BodyCapsule = std::make_shared<GmSurfCapsule>();
    // Without a physics model, the radius is 0.4, the start is raised to 0.4, and the length is
    // 1.8 - 0.4 = 1.4. The max keeps the length from going below 0 if the eyes are lower than the
    // radius.
    m_BodyCapsule->Radius = physics ? physics->MoveShapeRadius : 0.4f;
    m_BodyCapsule->Start.y = m_BodyCapsule->Radius;
    m_BodyCapsule->Length = std::max(0.f, (physics ? physics->EyesHeight : 1.8f) - m_BodyCapsule->Radius);
    m_CameraHandle = std::make_shared<GmSurfCapsule>();
    m_CameraHandle->Radius = 0.2f;
    m_CameraHandle->Length = 0.6f;

    const GmVec3& place = character.Location.Transl;
    // The camera's target may go three squares from the character along x and z. With squares of
    // size 10 and the character at x = 100, that is 70 to 130.
    const float margin = 3 * g_CellGeometry.SquareSize;
    auto limits = CGameControlCameraEditorOrbital::GetLimitsAroundObject(32, 3);
    limits.TargetMinX = place.x - margin, limits.TargetMaxX = place.x + margin;
    limits.TargetMinZ = place.z - margin, limits.TargetMaxZ = place.z + margin;
    OrbitalCamera = new CGameControlCameraEditorOrbital;
    OrbitalCamera->SetLimits(limits);
    UpdateEditedFromClip();
    CenterCameraOnSelection();
    SetUpGizmos();
    SetUpScreen();
    // Opening a clip is not a change by the user, so the first frame must not store an undo state
    // for it. The copy of State comes last, to include what the steps above have set.
    m_SkipsNextUndoState = true;
    m_LastFrameState = State;
}

void CGameEditorAnimClip::SetUpGizmos()
{
    // Without a camera, m_Gizmos stays null, so code that uses it has to check for this, as IsBusy
    // and ArchiveState do.
    if (!m_Host.Camera) return;
    m_Gizmos = new CGameControlEdit({ .InputPort = m_Host.InputPort, .Camera = m_Host.Camera });
    m_Gizmos->SetMode(CGameControlEdit::EMode::Select);
    m_Gizmos->Selection.OnSelectionChanged = { *this, &CGameEditorAnimClip::OnSelectionChanged };
    m_Gizmos->Move.OnDrag = { *this, &CGameEditorAnimClip::OnMoveDrag };
    m_Gizmos->Rotate.OnDrag = { *this, &CGameEditorAnimClip::OnRotateDrag };
}

void CGameEditorAnimClip::SetUpScreen()
{
    BindControlMember(m_Screen.EntryTime.Get(), this, "Time");
    SetControlReadOnly(m_Screen.EntryTime.Get(), true);
    // The second string of each pair must be spelled as in the member table, because the row finds
    // its value by that name. The label is free.
    constexpr struct {
        const char *Label, *Member;
    } kOptions[] = {
        { "Remove Root motion", "RemoveRootMotion" },
        { "Preview Loop", "PreviewLoop" },
        { "Ref Box", "DrawRefBox" },
        { "Collisions", "Collisions" },
        { "Collision Margin", "CollisionMargin" },
        { "Grid", "DrawGrid" },
        { "TestIK", "DbgTestIK" },
        { "IKTolerance", "DbgIKTolerance" },
        { "DbgVal", "DbgVal" },
        { "DbgBoneId", "DbgBoneId" },
        { "DbgIKs", "DbgIKs" },
        { "DbgDrawJointCurves", "DbgDrawJointCurves" },
    };
    CParamRows options(m_Screen.FrameParamTemplate.Get(), m_Screen.FrameClipEditParams.Get(), *this);
    for (const auto& [label, member] : kOptions) options.Add(label, member);
    CParamRows clip(m_Screen.FrameParamTemplate.Get(), m_Screen.FrameClipParams.Get(), *this);
    clip.Add("Clip Name", "ClipName");
    clip.Add("Duration", "ClipDuration");
    SetControlVisible(m_Screen.FrameClipEditParams.Get(), false);
    SetControlVisible(m_Screen.FrameKeyParams.Get(), false);
    SetControlVisible(m_Screen.FrameClipParams.Get(), true);

    m_JointList = FindNamed<CControlListCard>(m_Screen.FrameJoints.Get(), "ListJoints");
    if (m_JointList && GetSkel()) {
        // One row is added for each joint, in the order of JointNames, so the row number that
        // OnJointListSelect receives is also the index of the joint.
        for (const CMwId& name : GetSkel()->JointNames)
            m_JointItems.emplace_back(new CControlListItem)->Str1 = ToStoredText(FromUtf8OrLatin1(name.GetText()));
        m_JointList->AllowMultipleSelection = true;
        FillStr1Rows(*m_JointList, m_JointItems, { *this, &CGameEditorAnimClip::OnJointListSelect });
    }
    CreateTimeLineIo();
    if (m_Screen.TimeLine) m_Screen.TimeLine->FitTimeRange();
}

void CGameEditorAnimClip::Release()
{
    m_Gizmos = nullptr; // the gizmos go first, because this ends a drag that may be going on
    // The tracks are remade while m_File, m_Clip and m_Character are still set, and after the
    // gizmos have ended their drag, so that a last change of the poses is counted.
    if (m_IsRootMotionOld) RemakeRootMotionTrack();
    if (m_IsCameraOld) RemakeCameraTrack();
    // The list belongs to the screen and stays, so its rows and its callback to this object are
    // removed.
    if (m_JointList) FillStr1Rows(*m_JointList, {}, {});
    m_JointItems.clear();
    m_TimeLineIo = nullptr;
    for (const auto& frame : { m_Screen.FrameClipEditParams, m_Screen.FrameClipParams, m_Screen.FrameKeyParams })
        if (frame) frame->RemoveAllControls();
    if (m_Screen.EntryTime) m_Screen.EntryTime->BindMember(nullptr, "");
    OrbitalCamera = nullptr;
    m_ActionQueue.clear();
    m_TimeLineDrag = {};
    m_IsRootMotionOld = m_IsCameraOld = m_IsPosing = m_IsMouseForCamera = m_IsListChoice = m_HasClipEnded = false;
    m_LookAside = {};
    // The rest of State outlives the clip, but this option must go, because IsBusy would otherwise
    // go on returning true.
    State.Options.IsInSpotPreview = false;
    m_SkinPose.clear();
    m_Posing = {};
    m_Host = {};
    m_Screen = {};
    m_Character = {};
    m_File = nullptr;
    m_Clip = kNoAnimIndex;
}

// The layer that is edited, the options, and the actions.

void CGameEditorAnimClip::SetLayer(ELayer layer)
{
    // The layer and the root motion flag are set together here. ToggleRootMotionLayer flips just
    // the flag and leaves CurrentLayer, so a second toggle leads back to the former layer.
    State.Options.CurrentLayer = layer;
    State.Options.IsRootMotionEdited = layer == ELayer::RootMotionLayer;
    State.Options.FirstPersonCameraPreview = false;
}

void CGameEditorAnimClip::ToggleRootMotionLayer() { Toggle<&SGameEditorAnimClipOptions::IsRootMotionEdited>(); }

void CGameEditorAnimClip::SetWithoutUndo(bool SGameEditorAnimClipOptions::*option, bool value)
{
    // The value is written to both copies, so that comparing State with the last frame shows no
    // difference, and the next undo state already contains it.
    State.Options.*option = m_LastFrameState.Options.*option = value;
}

void CGameEditorAnimClip::RunAction(u32 action)
{
    // CanRunAction also checks the range of the index, so it has to come before the access to the
    // table.
    if (GetClip() && CanRunAction(action)) (this->*s_Actions[action].Run)();
}

bool CGameEditorAnimClip::IsBusy() const
{
    return (OrbitalCamera && OrbitalCamera->IsDragging()) || (m_Gizmos && m_Gizmos->IsBusy()) ||
           State.Options.IsInSpotPreview;
}

// Undo.

void CGameEditorAnimClip::AddNotice(std::string_view text) const
{
    if (m_Host.Editor)
        m_Host.Editor->Notices.Add(CFastStringInt(CClassicI18n::s_Instance.Translate(Widen(text))),
                                   SGameEditorNotices::White);
}

void CGameEditorAnimClip::TakeUndoState()
{
    if (!m_Host.UndoStack) return;
    m_Host.UndoStack->PushUndoState();
    AddNotice("UndoState");
}

void CGameEditorAnimClip::DropUndoState()
{
    // Call this just once for a TakeUndoState whose change did not happen. Another call would cost
    // the user an earlier step.
    if (!m_Host.UndoStack) return;
    m_Host.UndoStack->RemoveUndoState();
    AddNotice("RemoveUndoState");
}

// Writes or reads a state for undo. Selection, options and time are written from `m_LastFrameState`, which still has
// their former values, because the state for a change of these is only taken after the change. The clip comes last,
// because the stack can then keep it once for all steps that do not change it.
void CGameEditorAnimClip::ArchiveState(CClassicArchive& archive)
{
    constexpr u32 kClipVersion = 8, kParamsVersion = 5;
    SPlugAnimEditionClip* const clip = GetClip();
    if (!clip) return;
    SGameEditorAnimClipState& user = archive.IsWriting ? m_LastFrameState : State;
    archive.DoArray(&user.SelectedJoints);
    archive.DoBool(&user.IsHandleSelected);
    // The options are stored byte for byte, so they must stay plain data: a member that owns
    // memory would break here.
    archive.DoData(&user.Options, sizeof user.Options);
    archive.DoReal(&user.Time);
    SAnimClipMoment& edited = State.Edited;
    edited.Pose.Archive(archive);
    for (GmTransQuat* key : { &edited.RootMotion, &edited.Auxiliary, &edited.Camera.Pose })
        archive.DoData(key, sizeof *key);
    edited.Camera.LookRanges.Archive(archive);
    archive.DoBool(&m_IsRootMotionOld);
    archive.DoBool(&m_IsCameraOld);
    // When writing, this local holds the present name. When reading, Archive replaces it with the
    // stored one, and the rename follows below.
    CMwId name = GetClipName();
    name.Archive(archive);
    clip->Archive(archive, kClipVersion, kParamsVersion);
    if (archive.IsWriting) return;

    // SetClipName would not do here, because it takes a new undo state in the middle of an undo.
    // RenameClip also brings the spots back to the restored name.
    if (name != GetClipName()) RenameClip(*m_File, m_Clip, name);
    clip->IsBakingUpToDate = false;
    // Playing stops, so that the restored time and pose stay in view.
    State.PlayRate = 0;
    // otherwise, UpdateEditedFromClip would take the restored clip for a new change, and replace the edited pose that
    // was just read
    m_LastFrameSample = Sample();
    m_LastFrameState = State;
    CreateTimeLineIo();
    if (!m_Gizmos) return;
    CFastBuffer<u32>& selected = m_Gizmos->Selection.Selected;
    selected = State.SelectedJoints;
    // Outside pose editing there is a single handle, with index 0. The selection becomes { 0 } if
    // the handle was selected, and empty if not.
    if (!State.Options.EditsPoses()) selected.assign(State.IsHandleSelected ? 1 : 0, 0);
}
