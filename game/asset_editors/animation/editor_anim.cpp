/*
 * Runs the editor of an animation file: it holds the file, the character that shows it and at most
 * one clip editor. Selecting a clip or a phase of a spot just stores indices. In each frame,
 * DrawHelpers carries out queued work and then compares the wanted clip, file and model with the
 * last ones, and opens a new clip editor if they differ. CloseClipEditor hands the options and the
 * view on to the next clip editor and must run before the file, the body or the screen is
 * replaced, because the clip editor works on them.
 */
#include "game/asset_editors/animation/editor_anim.h"

#include "control/lists/list_item.h"
#include "core/gm/gm_real.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/asset_editors/animation/anim_screen.h"
#include "game/asset_editors/animation/editor_anim_clip.h"
#include "game/asset_editors/animation/spots/edited_item.h"
#include "game/asset_editors/animation/spots/editor_trigger.h"
#include "game/asset_editors/animation/spots/spots.h"
#include "game/cameras/editor_camera.h"
#include "game/cameras/game_camera.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/scene/game_scene.h"
#include "game/undo_stack.h"
#include "game/user_folders.h"
#include "hms/view/camera_rect.h"
#include "input/port.h"
#include "plug/character/char_phy_model.h"
#include "plug/geometry/solid2_model.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"
#include "system/archive_nod.h"
#include "system/crypto/digest.h"

// clang-format off
MW_CLASS_TABLE(CGameEditorAnim) = {
    .ClassId = 0x03157000,
    .Members = {
        NODE(ClipList_Items, CControlListItem, .Access = kRead),
        NODE(SpotList_Items, CControlListItem, .Access = kRead),
        NODE(TrackList_Items, CControlListItem, .Access = kRead),
    },
};

// The rows of the class table of CGameEditorAnim that come behind those of its commands.
struct SAnimEditorMembers {
    using Self = CGameEditorAnim;
    using Whole = CGameEditorAnim;
    static constexpr CMwClassInfo& ClassInfo = CGameEditorAnim::ClassInfo;
    static SMwPartInfo PartInfo;
};
// These rows follow the three lists in the table above and the commands. The 3 must change
// together with the number of rows in that table.
MW_PART_TABLE(SAnimEditorMembers, [](CGameEditorAnim& editor) { return &editor; }) = {
    3 + CGameEditorAnim::kCommandCount,
    {
        METHOD(ModelOpenFromName, "Name"),
        METHOD(ClipSelect, "Name"),
        NODE(ClipEditor, CGameEditorAnimClip, .Access = kRead),
        NODE(AnimFile, CPlugAnimFile, .Access = kRead),
        FIELD(ClipIndex, .Access = kRead),
    },
};
// clang-format on

CGameEditorAnim::CGameEditorAnim(SStart start) : m_Start(std::move(start)) {}
// The clip editor was given a pointer to this editor and must let go of it before the members are
// destroyed.
CGameEditorAnim::~CGameEditorAnim() { CloseClipEditor(); }

void CGameEditorAnim::InitEditor(CGameCtnApp& app)
{
    CGameCtnEditor::InitEditor(app);
    AnimFile = m_Start.AnimFile;
    // LoadCharacter asks for this flag: a file given at the start stays, while without one the
    // animations of the character are copied.
    m_HasOwnFile = bool(AnimFile);
    m_Spot = m_Start.Spot;
    // Must come before LoadCharacter, which puts the body at this place.
    m_StartLocation = GetStartLocation();
    m_Screen = std::make_unique<CAnimScreen>(*this);
    SetFrameRoot(m_Screen->GetRoot());
    LoadCharacter(nullptr);
    // Comes last, so that what was loaded at the start does not count as a change by the user.
    MarkAsSaved();
}

void CGameEditorAnim::UninitEditor()
{
    // The clip editor uses the body, the screen and the file, so it is closed before they are
    // released below.
    CloseClipEditor();
    SetFullScreen(true); // the next editor expects the whole screen
    m_Body = nullptr;
    m_ShownItem = nullptr;
    StatusLabel = {};
    m_Screen = nullptr;
    AnimFile = nullptr;
    m_Character = {};
    CGameCtnEditor::UninitEditor();
}

// Hides the screen without touching m_IsFullScreen, so that Resume can bring back the former
// state.
void CGameEditorAnim::Suspend()
{
    CGameCtnEditor::Suspend();
    if (m_Screen) m_Screen->SetShown(false);
}

void CGameEditorAnim::Resume()
{
    CGameCtnEditor::Resume();
    SetFullScreen(m_IsFullScreen);
}

void CGameEditorAnim::SetFullScreen(bool isFull)
{
    m_IsFullScreen = isFull;
    if (m_Screen) m_Screen->SetShown(!isFull);
    // The camera may be missing, for example before there is a scene. The flag is stored
    // nevertheless, and Resume applies it again.
    if (GameCamera && GameCamera->SceneCamera)
        SetDrawRect(GameCamera->SceneCamera->GetHmsCamera(), isFull ? kWholeScreen : GetViewRect());
}

void CGameEditorAnim::Notice(std::u16string_view text, SGameEditorNotices::EColor color)
{
    Notices.Add(Translated(text), color);
}

// The character.

// Returns where the character stands: at the place that `m_Start` gives, or without one, high above a corner of the
// map. If there is no map either, the character stands above the origin.
GmIso4 CGameEditorAnim::GetStartLocation() const
{
    const GmVec3& given = m_Start.Location.Transl;
    // One coordinate that differs from 0 is enough for a given place. A location at the origin
    // counts as not given, even if it has a rotation.
    if (!RealsAreNearlyEqual(given.x, 0) || !RealsAreNearlyEqual(given.y, 0) || !RealsAreNearlyEqual(given.z, 0))
        return m_Start.Location;
    const GmVec3 up{ 0, 1, 0 };
    const CGameCtnChallenge* const map = App->GetChallenge();
    if (!map || !map->Grid) return { GmMat3().SetRotYQuarterTurns(2), up };
    constexpr u32 kFromCorner = 3;
    // In a map of 48 x 40 x 48 cells this is the cell 45, 40, 45. `up` then adds another 1 to the
    // height.
    const GmNat3 cell{ map->Size.x - kFromCorner, map->Size.y, map->Size.z - kFromCorner };
    return { GmMat3().SetRotYQuarterTurns(2), map->Grid->GetCellGeometry().CellCenterToWorld(cell) + up };
}

void CGameEditorAnim::LoadCharacter(CSystemFid* skin)
{
    // The new character is loaded into a local variable first. If it has no model, the method
    // returns and the present character, file and clip editor stay as they are.
    SAnimCharacter character = LoadDefaultCharacter(*App, skin);
    if (!character.Model) return;
    // The clip editor holds the instance of the old body and may be editing the file that is
    // replaced below, so it goes first. The next frame finds another model and opens a new one.
    CloseClipEditor();
    m_Body = nullptr;
    m_Character = std::move(character);
    m_DrawnRefBox = { { 0, 0.1f, 0 }, { 0.1f, 0.1f, 0.1f } };
    if (!m_HasOwnFile) {
        // Edits a copy, so that players keep their animations.
        AnimFile = m_Character.Animations ? CloneNodViaArchive(*m_Character.Animations) : nullptr;
        ClipIndex = AnimFile ? 0 : kNoAnimIndex;
        MakeClipEditable();
        // The fresh copy is the state against which later changes are measured.
        MarkAsSaved();
    }
    m_Body = std::make_unique<CShownBody>(GameScene.Get(), m_Character.Model, m_StartLocation);
}

EMwParamResult CGameEditorAnim::ModelOpenFromName(const CFastStringInt& name)
{
    // If no file is found at this path, the present character stays. The command reports
    // kParamDone in both cases.
    if (CSystemFid* const skin = UserFolders().FindFidByAbsolutePath(name, kSkinsFolder)) LoadCharacter(skin);
    return kParamDone;
}

// The clips of the animation file.

EMwParamResult CGameEditorAnim::ClipSelect(const CFastString& name)
{
    if (AnimFile) SelectClip(AnimFile->FindClip(CMwId(name)));
    return kParamDone;
}

// Selects a clip. If it is a phase of a spot, selects this spot and phase, otherwise no spot.
void CGameEditorAnim::SelectClip(u32 clip)
{
    // The test for kNoAnimIndex keeps "no clip" from matching a phase that has no clip. If several
    // phases use the same clip, the first one found is selected.
    for (u32 spot = 0; clip != kNoAnimIndex && spot < AnimFile->PhasedClips.size(); ++spot)
        for (u32 phase = 0; phase < GetPhaseCount(AnimFile->PhasedClips[spot]); ++phase)
            if (AnimFile->FindPhasedClipPhase(spot, phase) == clip) {
                if (spot != m_Spot) SelectSpot(spot);
                return SelectPhase(phase);
            }
    // While a spot is selected, OpenSelectedClipIfNew replaces ClipIndex by the clip of the spot's
    // phase. The spot must therefore be deselected, or the clip chosen here would be lost in the
    // next frame.
    if (IsSpotSelected()) SelectSpot(kNoAnimIndex);
    ClipIndex = clip;
    SelectClipInList();
    MakeClipEditable();
}

// Returns whether the list of clips shows only the phases of the selected spot. It shows all clips if no spot is
// selected, or if the file has more than three clips for each spot, because some of them then belong to no spot.
bool CGameEditorAnim::ListsPhases() const
{
    // With 2 spots, up to 6 clips are shown as phases, and from the seventh clip on the list shows
    // all. The spot is checked first, because AnimFile can be null when none is selected.
    return IsSpotSelected() &&
           AnimFile->Clips.size() <= AnimFile->PhasedClips.size() * SPlugAnimPhasedClip::kPhaseCount;
}

void CGameEditorAnim::SelectClipInList()
{
    // The rows are either phases or clips, so the number of the row has to follow the same choice
    // as in FillLists.
    if (m_Screen && m_Screen->Clips) m_Screen->Clips->SelectCard(ListsPhases() ? m_Phase : ClipIndex);
}

// Needs a file. In a file without clips, index 0 lies behind the end, which OpenSelectedClipIfNew
// and MakeClipEditable check for.
void CGameEditorAnim::SelectFirstSpotOrClip() { AnimFile->PhasedClips.empty() ? SelectClip(0) : SelectSpot(0); }

void CGameEditorAnim::OpenAnimations(const CMwNodRef<CPlugAnimFile>& file, CFastStringInt name)
{
    CloseClipEditor();
    AnimFile = file;
    // From now on a change of the character keeps this file instead of taking the animations of
    // the new character.
    m_HasOwnFile = true;
    m_ItemOrAnimName = std::move(name);
    SelectFirstSpotOrClip();
    MarkAsSaved();
}

// Saves the file and then the item into one buffer and returns the checksum of its bytes. Two
// different results mean that the content has changed; whatever is missing adds no bytes.
u64 CGameEditorAnim::ComputeDigest() const
{
    CClassicBufferMemory content;
    if (AnimFile) CSystemArchiveNod::SaveNodToBuffer(content, *AnimFile);
    if (m_Item) CSystemArchiveNod::SaveNodToBuffer(content, *m_Item);
    return ComputeCrc64({ reinterpret_cast<const char*>(content.Bytes.data()), content.Bytes.size() });
}

void CGameEditorAnim::MakeClipEditable()
{
    // The file given at the start is left as it is: its baked clips are not converted.
    if (!AnimFile || AnimFile == m_Start.AnimFile || ClipIndex >= AnimFile->Clips.size()) return;
    const SPlugAnimClip& clip = AnimFile->Clips[ClipIndex];
    // A clip that exists just in its baked form gets an edition clip here. Without one,
    // OpenSelectedClipIfNew does not open a clip editor for it.
    if (clip.BakedClip != kNoAnimIndex && clip.EditionClip == kNoAnimIndex) AnimFile->ConvertClipToEdition(ClipIndex);
}

void CGameEditorAnim::CloseClipEditor()
{
    // Forgets the last attempt even if no clip editor is open, so that the next frame tries again,
    // also for the same clip.
    m_LastOpenAttempt = {};
    m_Triggers = nullptr;
    // The member is empty before Release runs, so nothing called from there finds a clip editor
    // that is half closed. The local reference keeps the object alive until its options have been
    // read.
    const CMwNodRef<CGameEditorAnimClip> closed = std::exchange(ClipEditor, {});
    if (!closed) return;
    if (closed->OrbitalCamera) m_View = closed->OrbitalCamera->GetOrbitKey();
    closed->Release();
    m_OptionsForNextClip = closed->State.Options;
    // The stored states belong to the closed clip editor, so they must not be applied to the next
    // one.
    m_UndoStack = nullptr;
}

// Opens a new clip editor if another clip, file or model is to be edited. The new clip editor keeps the options and the
// view of the former one.
void CGameEditorAnim::OpenSelectedClipIfNew()
{
    if (IsSpotSelected()) ClipIndex = AnimFile->FindPhasedClipPhase(m_Spot, m_Phase);
    const SOpenAttempt wanted{ AnimFile.Get(), m_Character.Model.Get(), ClipIndex };
    // Failed attempts are remembered, too. A clip that cannot be edited is thus not tried again in
    // each frame, but just after the clip, the file or the model has changed.
    if (wanted == m_LastOpenAttempt) return;
    CloseClipEditor();
    // Has to follow CloseClipEditor, which resets this member.
    m_LastOpenAttempt = wanted;
    if (!AnimFile || ClipIndex >= AnimFile->Clips.size() || AnimFile->Clips[ClipIndex].EditionClip == kNoAnimIndex)
        return;
    m_UndoStack = std::make_shared<SUndoStack>([this](CClassicArchive& archive) { ArchiveState(archive); });
    ClipEditor = new CGameEditorAnimClip;
    ClipEditor->Setup({ .Editor = this,
                        .GameScene = GameScene,
                        .Camera = GameCamera ? GameCamera->SceneCamera.Get() : nullptr,
                        .InputPort = GetInputPort(),
                        .UndoStack = m_UndoStack },
                      m_Screen->ForClips,
                      { .Model = m_Character.Model,
                        .Instance = m_Body ? m_Body->GetInstance() : 0xFFFFFFFF,
                        .Location = m_ShownItem ? GetFirstTriggerLocation() : m_StartLocation,
                        .Physics = m_Character.Physics,
                        .DrawnRefBox = m_DrawnRefBox },
                      *AnimFile, ClipIndex);
    ClipEditor->State.Options = m_OptionsForNextClip;
    // Setup has called CreateTimeLineIo, too, but the time line needs the option SnapOnFrame, whose value is only known
    // now.
    ClipEditor->CreateTimeLineIo();
    // m_View is unset until a clip editor has been closed. The first one keeps the view that its
    // camera starts with.
    if (m_View) ClipEditor->OrbitalCamera->SetFromOrbitKey(*m_View);
    // CloseClipEditor has dropped the triggers, so toggling switches them on here.
    if (m_Item) ToggleTriggerEditing();
}

// Writes the state for undo or reads it back, depending on the archive. Both directions run
// through the same lines, so the order of the values is the same.
void CGameEditorAnim::ArchiveState(CClassicArchive& archive)
{
    archive.DoBool(&m_IsFullScreen);
    bool hasTriggers = bool(m_Triggers);
    archive.DoBool(&hasTriggers);
    // When writing, the flag still has its own value and nothing happens. When reading, triggers
    // are created or dropped to fit the stored state. Otherwise the data behind the flag would be
    // read by the wrong object.
    if (hasTriggers != bool(m_Triggers)) ToggleTriggerEditing();
    if (m_Triggers) m_Triggers->ArchiveState(archive);
    if (ClipEditor) ClipEditor->ArchiveState(archive);
    // Reading has changed just the flag. This call also shows or hides the screen and sets the
    // view.
    if (!archive.IsWriting) SetFullScreen(m_IsFullScreen);
}

// The work of each frame.

bool CGameEditorAnim::IsBusy() const
{
    return m_PreviewedPhase || (ClipEditor && ClipEditor->IsBusy()) || (m_Triggers && m_Triggers->IsBusy());
}

void CGameEditorAnim::DrawHelpers(const SEditorHelperDrawContext& context)
{
    // Holds a reference for the whole frame, so that the scene outlives any queued work that
    // replaces it.
    const CMwNodRef<CGameScene> scene = GameScene.Get();
    if (scene) scene->BeginFrame(context.TimeMs, context.StepSeconds);
    // The queue and the preview of spots may change the selection. They run before
    // OpenSelectedClipIfNew, so that the right clip is already updated and drawn in this frame.
    RunQueue();
    UpdateSpotPreview();
    OpenSelectedClipIfNew();
    if (m_Triggers) UpdateItemTriggers(context);
    if (ClipEditor) {
        ClipEditor->Update(context.TimeMs, context.StepSeconds);
        ClipEditor->Draw(context);
    }
    FillLists();
    m_Screen->UpdateButtons();
    m_Screen->ShowClipControls(bool(ClipEditor));
    // Without a scene, the lists and buttons above have still been brought up to date.
    if (!scene) return;
    scene->UpdateManagers();
    scene->UpdateVisuals();
}

void CGameEditorAnim::FillLists()
{
    std::vector<CFastString> clips, spots, poses;
    if (ListsPhases()) {
        const SPlugAnimPhasedClip& spot = AnimFile->PhasedClips[m_Spot];
        for (u32 phase = 0; phase < GetPhaseCount(spot); ++phase) clips.push_back(spot.ClipNames[phase].GetText());
    } else if (AnimFile) {
        for (const SPlugAnimClip& clip : AnimFile->Clips) clips.push_back(clip.Name.GetText());
    }
    if (AnimFile)
        for (const SPlugAnimPhasedClip& spot : AnimFile->PhasedClips) spots.push_back(spot.Name.GetText());
    // Poses are numbered from 1 for the user: the pose with index 0 is called "Pose_1".
    for (size_t pose = 0; AnimFile && pose < AnimFile->SkelPoses.size(); ++pose)
        poses.push_back("Pose_" + Grouped(pose + 1));
    const u32 clip = ListsPhases() ? m_Phase : ClipIndex;
    FillNames(m_Screen->Clips.Get(), ClipList_Items, clips, clip, { *this, &CGameEditorAnim::OnClipRow });
    FillNames(m_Screen->Spots.Get(), SpotList_Items, spots, m_Spot, { *this, &CGameEditorAnim::SelectSpot });
    FillNames(m_Screen->Poses.Get(), m_PoseItems, poses, m_StoredPose,
              { *this, &CGameEditorAnim::SelectAndPasteStoredPose });
}

void CGameEditorAnim::ReleaseHeldInputs()
{
    if (ClipEditor) ClipEditor->ReleaseHeldInputs();
    if (m_Triggers) m_Triggers->ReleaseHeldInputs();
}
