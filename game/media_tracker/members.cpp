/*
 * Builds the table through which the interface reads, writes and triggers members of the media
 * tracker's editor, together with the helpers its rows call. A row made by one of the macros below
 * holds small functions that cast the node to the editor and then read a value, store one or run
 * an action. Writes to the clip first check that it can be edited, then change the selected track,
 * block or trigger, and last tell the editor through MarkMapAsModified, OnClipChanged or Refresh.
 * Longer work is asked for by setting a status. The helpers keep no state of their own: selection,
 * time and ghost lists stay in the editor.
 */
#include "core/class_registry.h"
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/cameras/game_camera.h"
#include "game/cameras/player_camera_set.h"
#include "game/clips/blocks/camera_map.h"
#include "game/clips/blocks/drovalink.h"
#include "game/clips/blocks/ghost.h"
#include "game/clips/blocks/image.h"
#include "game/clips/blocks/text.h"
#include "game/clips/cameras/camera_game.h"
#include "game/clips/cameras/effect_tracking.h"
#include "game/hud/name_labels.h"
#include "game/media_tracker/cameras.h"
#include "game/media_tracker/clip_edits.h"
#include "game/media_tracker/edited_values.h"
#include "game/media_tracker/map_modes.h"
#include "game/media_tracker/screen.h"
#include "game/media_tracker/shot_look.h"
#include "game/media_tracker/tasks.h"
#include "game/replays/race_ghost.h"
#include "game/resources.h"
#include "game/scene/game_scene.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"
#include "system/packs/pack_desc.h"
#include "system/paths.h"

#include <algorithm>
#include <functional>

// The members that buttons and entries show and change. The commands and the edited values are in commands.cpp and
// edited_values.cpp.

using Editor = CGameCtnZizuzUzeveda;

namespace {

// The limits keep the cast within s32, whose largest value is 2147483647; a float beyond that
// range has no defined conversion. The cast cuts off fractions, so 1.2345 s gives 1234.
s32 ToMs(float seconds) { return s32(ClampReal(seconds * 1000, -2e9f, 2e9f)); }
float FromMs(s32 ms) { return float(ms) * 0.001f; }

// Changes the start or the end of the selected block, which stays selected. `present` is the time that is changed. If
// it is shown as `ms`, it stays as it is, because it can be finer than a millisecond.
void ChangeBlockRange(Editor& editor, float (CGameCtnMediaBlock::*present)() const,
                      bool (*change)(CGameCtnMediaTrack&, u32 block, float time), s32 ms)
{
    const auto [clip, track, block, key] = editor.GetSelection();
    // The block index is checked before GetSelectedBlock is followed, so no selection ends here.
    // The comparison is made in whole milliseconds: a start of 1.2345 s is shown as 1234, and if
    // the entry writes 1234 back, nothing happens. Without it, that write would move the start to
    // 1.234 s.
    if (!editor.CanEdit() || block < 0 || ToMs((editor.GetSelectedBlock()->*present)()) == ms) return;
    // Selects the same block again by track and block alone; the key of the old selection is not
    // passed on.
    editor.Select(track, block);
    // If the change is refused, the function ends here, and neither the clip nor the screen is
    // updated.
    if (!change(*editor.GetSelectedTrack(), u32(block), FromMs(ms))) return;
    editor.OnClipChanged();
    editor.Refresh();
}

// Moves the time by whole frames. It does not check for an open dialog, so the rows that call it
// test IsModal first.
void StepFrame(Editor& editor, s32 by)
{
    // Going through the frame number puts the result on a frame even if the current time lies
    // between two. Adding `by` to the time itself would keep that offset.
    const float time = editor.FrameToTime(editor.TimeToFrame(editor.GetTime()) + by);
    editor.SetTime(time);
    if (editor.Screen) editor.Screen->ShowTime(time);
}

// Stores the speed even while the clip stands still, so the entry shows it; a running player gets
// it at once as well.
void SetPlaySpeed(Editor& editor, float speed)
{
    if (!IsRealValid(speed)) return; // otherwise the time of the clip would become invalid
    editor.EntryPlaySpeed = speed;
    if (editor.MediaClipPlayer && editor.MediaClipPlayer->IsPlaying()) editor.MediaClipPlayer->SetPlaySpeed(speed);
}

// Evens out the speed along the selected camera path. For a block of another kind it does nothing.
void SmoothSpeed(Editor& editor)
{
    const auto [clip, track, block, key] = editor.GetSelection();
    auto* const path = editor.GetSelectedBlockOfKind<CGameCtnMediaBlockCameraPath>();
    // Both tests come before the selection is touched, so a refused call leaves the selected key
    // as it was.
    if (!path || !editor.CanEdit()) return;
    editor.Select(track, block);
    path->EvenOutSpeed();
    editor.MarkMapAsModified();
}

// Asks for a task by setting the editor's status, and drops the request without a message if the
// clip cannot be edited. Rows that should also work on a clip that cannot be edited, such as
// saving or taking a picture, set the status themselves after testing IsModal.
void Request(Editor& editor, EEditorStatus task)
{
    if (editor.CanEdit()) editor.SetStatus(task);
}

using CGhostBlocks = std::vector<CMwNodRef<CGameCtnMediaBlock>>;

CFastStringInt GetTargetName(const CGhostBlocks& ghosts, s32 index)
{
    if (index == -1) return u"-1-" + Translated(u"None");
    if (index == 0) return Translated(u"Local Player");
    // The unsigned cast lets one comparison cover both ends: -2 becomes -3 and then a huge number,
    // which is past the end of the list.
    if (u32(index - 1) >= ghosts.size()) return u"???";
    // The cast is unchecked, so the list may hold nothing but ghost blocks.
    const auto& block = static_cast<const CGameCtnMediaBlockGhost&>(*ghosts[u32(index - 1)]);
    const auto* const ghost = NodAs<CGameCtnGhost>(block.GhostModel.Get());
    // A block whose model is missing or is not a ghost still gets a text, as there is no nickname
    // to read.
    return ghost ? FromUtf8(std::to_string(index)) + u"-" + ghost->Driver.Nickname : u"???";
}

// Gives the selected block the next camera of the game, or the previous one if `by` is -1. After the last camera comes
// the first one.
void StepGameCamera(Editor& editor, u32 by)
{
    auto* const block = editor.GetSelectedBlockOfKind<CGameCtnMediaBlockCameraGame>();
    const CGameCtnMediaContext* const context =
        editor.ZizuzUzevedaContext ? editor.ZizuzUzevedaContext->MediaContext.Get() : nullptr;
    const CGamePlayerCameraSet* const cameras = context ? context->CameraSet.Get() : nullptr;
    // The test for zero cameras must come before the lines below, where `count - 1` would wrap
    // around and the remainder would divide by zero.
    if (!block || !cameras || cameras->GetCamCount() == 0 || !editor.CanEdit()) return;
    // An index past the end counts as the last camera, so a step forward from an unknown camera
    // leads to the first one.
    const u32 count = cameras->GetCamCount(), current = std::min(cameras->IndexOfCamById(block->GameCamId), count - 1);
    // Adding `count` makes the step back work in unsigned numbers. With 5 cameras, current 0 and
    // `by` -1, the sum wraps around to 4, the last camera. Without `count` it would be 4294967295,
    // whose remainder by 5 is 0, and the camera would not change. Forward from 4, the sum is 10
    // and the remainder 0.
    const CMwId next = cameras->GetCam((current + count + by) % count)->Id;
    // The default camera is stored as kDefaultCam and not by its own id, so the block refers to
    // the default and not to that particular camera.
    block->GameCamId = next == cameras->CamsMaster->DefaultCameraId ? kDefaultCam : next;
    // If there is a free camera under control, its present position and angles go into the block
    // as its free key.
    if (editor.Cameras->ControlCamFree) block->Free = editor.Cameras->ControlCamFree->GetCameraKey();
    editor.MarkMapAsModified();
    editor.SetTime(editor.GetTime());
}

// Moves a target to the next or previous ghost. `target` is a reference into a block or into the
// edited values, so the assignment changes it in place. T can be signed or unsigned, while the
// player counts in u32: a signed -1 goes in as 4294967295, and the result is cast back to T.
template <class T> void StepTarget(Editor& editor, T& target, bool isNext)
{
    if (!editor.CanEdit()) return;
    const CGameCtnMediaClipPlayer& player = *editor.MediaClipPlayer;
    target = T(isNext ? player.NextGhostIndex(u32(target), false) : player.PrevGhostIndex(u32(target), false));
    editor.MarkMapAsModified();
}

// Gives the name without its folders, or an empty text if no file is set.
CFastStringInt GetFileName(const CSystemPackDesc* file)
{
    return file ? PathGetFileName(file->Name) : CFastStringInt();
}

// Stands in for the last step of OF_BLOCK_THEN where a field needs nothing more than being stored.
void KeepAsIs(Editor&) {}
// Switches the selected block off. The next frame switches it on again, with its new values.
void SwitchOffBlock(Editor& editor) { editor.GetSelectedBlock()->SwitchOff(); }

// Puts the focus on the name in the given list; it does not change the name itself. A row below 0
// means that nothing is selected and must be stopped before the cast to u32, which would make it a
// huge row.
void Rename(Editor& editor, const char* list, s32 row)
{
    if (!editor.Screen || !editor.CanEdit() || row < 0) return;
    editor.Screen->FocusName(list, u32(row));
}

// Serves both the reload button and a write to the file name, which calls it once the new name is
// stored in the block.
void ReloadPicture(Editor& editor)
{
    auto* const map = editor.GetSelectedBlockOfKind<CGameCtnMediaBlockFxCameraMap>();
    if (!map || !editor.CanEdit()) return;
    map->ReloadFile();
    // Must come before OnClipChanged, so that the block is no longer installed with the old
    // picture when the clip is set up again.
    map->Uninstall();
    editor.OnClipChanged(); // installs the block with the new picture
}

// Switches a way of showing the scene on or off. Holding the pointer keeps it on, and letting go
// of it ends it; as the type is shared_ptr<void>, the owner needs to know nothing about the object
// behind it.
void Toggle(std::shared_ptr<void>& look, const Editor& editor,
            std::shared_ptr<void> (*show)(const CGameCtnMediaContext&))
{
    // The condition covers `look || !context` as a whole. A look that is on is dropped, without a
    // context the result is null too, and `show` is called just when the look is off and a context
    // exists.
    look = look || !editor.ZizuzUzevedaContext ? nullptr : show(*editor.ZizuzUzevedaContext->MediaContext);
}

// Makes another ghost the reference and loads the clip again for it. An index past the end of the
// list, or an open dialog, leaves everything as it was.
void ChooseReferenceGhost(Editor& editor, u32 ghost)
{
    if (ghost >= editor.GhostList.size() || editor.IsModal()) return;
    editor.ZizuzUzevedaGhostRefIndex = ghost;
    // The time is read before the clip is loaded again and set afterwards, so the user stays at
    // the same place whatever the loading does to it.
    const float time = editor.GetTime();
    editor.ReloadClip();
    editor.SetTime(time);
}

} // namespace

// The condition of a clip's trigger. It counts while somebody drives, but not in replays and editors.
enum class EMediaTriggerCondition : u32 {};
// The position of a text is the value it stands for: 0 is "None" and 3 is "Already Triggered". The
// enum has no named constants, so changing the order here would change what stored triggers appear
// to mean.
template <>
inline constexpr SMwEnum EnumOf<EMediaTriggerCondition> = {
    "", { "None", "RaceTime <", "RaceTime >", "Already Triggered", "Speed <", "Speed >", "Not Already Triggered" }
};

// Returns a reference, so the case without a clip group needs a list that outlives the call; the
// static empty one serves for that.
const CFastBuffer<CMwNodRef<CGameCtnMediaClip>>& CGameCtnZizuzUzeveda::ListClips() const
{
    static const CFastBuffer<CMwNodRef<CGameCtnMediaClip>> s_None;
    return EditedClipGroup ? EditedClipGroup->Clips : s_None;
}

const CFastBuffer<CMwNodRef<CGameCtnMediaTrack>>& CGameCtnZizuzUzeveda::ListTracks() const
{
    static const CFastBuffer<CMwNodRef<CGameCtnMediaTrack>> s_None;
    return EditedClip ? EditedClip->Tracks : s_None;
}

// False without a scene or without labels in it, so the switch can be shown at any time.
bool CGameCtnZizuzUzeveda::ShowsPlayerNames() const
{
    const CGameHud3d* const names = GameScene ? GameScene->Hud3d.Get() : nullptr;
    return names && names->Settings.Players;
}

// Labels are made the first time they are switched on, and later calls just change their setting.
// Hiding them leaves the object in the scene for the next time.
void CGameCtnZizuzUzeveda::ShowPlayerNames(bool areShown)
{
    if (!GameScene || !GameScene->GetScene() || !GameCamera) return;
    // Labels that the scene already has are used as they are, and m_PlayerNames is then not set.
    if (areShown && !GameScene->Hud3d) {
        m_PlayerNames =
            new CNameLabels(*GameScene, *GameCamera, App->Resources ? App->Resources->InterfaceFont.Get() : nullptr);
        GameScene->Hud3d = m_PlayerNames.Get();
    }
    // Tested again because hiding names in a scene that never had labels creates none.
    if (GameScene->Hud3d) GameScene->Hud3d->Settings.Players = areShown;
}

// clang-format off
#define DOES(name, ...) \
    { .Owner = &ClassInfo, .Name = #name, .Type = EMwParam::Action, .Access = kWrite, .Call = { \
        [](CMwNod& nod, std::span<const SMwArgValue>) -> int { [[maybe_unused]] Editor& e = static_cast<Editor&>(nod); __VA_ARGS__; return 0; } } }
// A member without a setter. The editor is const here, so reading it cannot call a method that
// changes it.
#define READS(type, name, ...) \
    { .Owner = &ClassInfo, .Name = #name, .Type = ParamKind<type>, .Access = kRead, .Get = { \
        [](CMwNod& nod, SMwParamValue& out) { const Editor& e = static_cast<Editor&>(nod); out.Store<type>(__VA_ARGS__); }, ParamKind<type> } }
// In the code that writes a member, `value` is the new value.
#define EDITS(type, name, shown, ...) \
    { .Owner = &ClassInfo, .Name = #name, .Type = ParamKind<type>, .Enum = EnumOrNull<type>, \
      .Get = { [](CMwNod& nod, SMwParamValue& out) { [[maybe_unused]] const Editor& e = static_cast<Editor&>(nod); out.Store<type>(shown); }, ParamKind<type> }, \
      .Set = { [](CMwNod& nod, const void* data) { \
                   [[maybe_unused]] Editor& e = static_cast<Editor&>(nod); const type& value = *static_cast<const type*>(data); __VA_ARGS__; }, ParamKind<type> } }
// A field of the selected block. If this block is not a `Block`, the member shows `none` and cannot be changed.
#define OF_BLOCK_THEN(type, name, Block, field, none, Then) \
    EDITS(type, name, e.GetSelectedBlockOfKind<Block>() ? type(e.GetSelectedBlockOfKind<Block>()->field) : type(none), \
        Block* const block = e.GetSelectedBlockOfKind<Block>(); \
        if (!block || !e.CanEdit()) return; \
        block->field = value; e.MarkMapAsModified(); std::invoke(Then, e))
// Another kind of block shows the default value of the type, such as 0, false or an empty text.
// Use OF_BLOCK_THEN if a write needs a further step or if the default would mislead, as for a play
// count of 1.
#define OF_BLOCK(type, name, Block, field) OF_BLOCK_THEN(type, name, Block, field, type(), KeepAsIs)
// Without a selected track it shows the default value and ignores writes. A write reports the
// whole clip as changed, while OF_BLOCK just marks the map.
#define OF_TRACK(type, name, field) \
    EDITS(type, name, e.GetSelectedTrack() ? e.GetSelectedTrack()->field : type(), \
        if (!e.GetSelectedTrack() || !e.CanEdit()) return; \
        e.GetSelectedTrack()->field = value; e.OnClipChanged())
// The casts in both directions let a member be shown as another type than the trigger stores; the
// condition is shown as an enum this way. The screen is refreshed after the write.
#define OF_TRIGGER(type, name, field) \
    EDITS(type, name, e.GetTrigger() ? type(e.GetTrigger()->field) : type(), \
        if (!e.GetTrigger() || !e.CanEdit()) return; \
        e.GetTrigger()->field = decltype(e.GetTrigger()->field)(value); e.MarkMapAsModified(); e.Refresh())

// The scope in which the rows below are read: the names they use without a class, such as
// ClassInfo, are found here.
struct SMediaTrackerMembers {
    using Self = CGameCtnZizuzUzeveda;
    using Whole = CGameCtnZizuzUzeveda;
    // Refers to the editor's own class information, so the rows belong to the editor and not to
    // this struct.
    static constexpr CMwClassInfo& ClassInfo = Editor::ClassInfo;
    static SMwPartInfo PartInfo;
};
// ReplayTime counts frames while times snap to frames and milliseconds otherwise. The buttons for
// triggers, ghost recording and group preview leave their mode if it is already on. RenderHq
// compares before it calls Toggle, as writing true twice would otherwise switch it off. In rows
// such as StereoSepMax, the comma keeps the second call under the same `if`; a semicolon would run
// it even when editing is refused. The two orientation weights are static, so a write affects the
// path blocks of every clip. GhostRaceTime is -1 without a ghost.
MW_PART_TABLE(SMediaTrackerMembers, [](Editor& editor) { return &editor; }) = { 8 + Editor::kCommandCount, {
    EDITS(s32, ReplayTime, e.SnapTimeToFrames ? e.TimeToFrame(e.GetTime()) : ToMs(e.GetTime()),
        if (!e.IsModal()) e.SetTime(e.SnapTimeToFrames ? e.FrameToTime(value) : FromMs(value))),
    EDITS(s32, BlockStart, e.GetSelectedBlock() ? ToMs(e.GetSelectedBlock()->GetStart()) : 0, ChangeBlockRange(e, &CGameCtnMediaBlock::GetStart, SetBlockStart, value)),
    EDITS(s32, BlockEnd, e.GetSelectedBlock() ? ToMs(e.GetSelectedBlock()->GetEnd()) : 0, ChangeBlockRange(e, &CGameCtnMediaBlock::GetEnd, SetBlockEnd, value)),
    DOES(ButPrevFrame, if (!e.IsModal()) StepFrame(e, -1)),
    DOES(ButNextFrame, if (!e.IsModal()) StepFrame(e, 1)),
    EDITS(float, EntryPlaySpeed, e.EntryPlaySpeed, SetPlaySpeed(e, value)),
    FIELD(ButIsLooping),
    EDITS(bool, SnapTimeToFrames, e.SnapTimeToFrames, e.SnapTimeToFrames = value; e.Refresh()),
    FIELD(DrawGhostPaths),
    FIELD(DrawCameraPaths),
    DOES(ButClipCam, e.IsCameraClip = true; e.Refresh()),
    DOES(ButFreeCam, e.Cameras->SwitchToFreeCamera(); e.Refresh()),
    DOES(ButResetDir, e.Cameras->ResetAngle(&CGameCtnEdControlCam::ResetPitch, &SCameraFreeKey::Pitch)),
    DOES(ButResetRoll, e.Cameras->ResetAngle(&CGameCtnEdControlCam::ResetRoll, &SCameraFreeKey::Roll)),
    DOES(ButCamAnchorPrev, e.Cameras->ChangeCameraKey(&CGameCtnEdControlCam::PreviousAnchor)),
    DOES(ButCamAnchorNext, e.Cameras->ChangeCameraKey(&CGameCtnEdControlCam::NextAnchor)),
    DOES(ButCamTargetPrev, e.Cameras->ChangeCameraKey(&CGameCtnEdControlCam::PreviousTarget)),
    DOES(ButCamTargetNext, e.Cameras->ChangeCameraKey(&CGameCtnEdControlCam::NextTarget)),
    DOES(ButSave, if (!e.IsModal()) e.SetStatus(EEditorStatus::SaveSimple)),
    DOES(ButShootVideo, Request(e, MediaTask::ShootVideo)),
    DOES(ButShootScreen, if (!e.IsModal()) e.SetStatus(MediaTask::ShootPicture)),
    DOES(ButComputeShadows, if (!e.IsModal()) e.SetStatus(MediaTask::ComputeShadows)),
    DOES(ButPreview, Request(e, MediaTask::Preview)),
    DOES(ButRecordGhost, e.EditionMode == e.kRecordGhost ? e.MapModes->Leave() : Request(e, MediaTask::RecordGhost)),
    DOES(ButShowFullTimeLine, if (e.Screen) e.Screen->ShowWholeTimeLine()),
    DOES(ButTriggerMode, e.EditionMode == e.kTriggers ? e.MapModes->Leave() : e.MapModes->EnterTriggers()),
    DOES(ButPreviewClipGroup, e.EditionMode == e.kGroupPreview ? e.StopGroupPreview() : e.StartGroupPreview()),
    ACTION(ButExportClip),
    ACTION(ButExportClip_OnOk),
    ACTION(ButImportClip),
    ACTION(ButImportClip_OnOk),
    ACTION(ButImportGhosts),
    ACTION(ButImportGhosts_OnOk),
    DOES(ClipRename, Rename(e, "ListCardClip", e.GetSelection().Clip)),
    DOES(TrackRename, Rename(e, "ListCardTrack", e.GetSelection().Track)),
    DOES(ButFrameKeyAdvanced, if (e.Screen) e.Screen->ToggleAdvancedFrame()),
    READS(bool, ClipKeepPlaying, e.EditedClip && e.EditedClip->HasKeepPlayingTrack()),
    DOES(ButSmoothSpeed, SmoothSpeed(e)),
    ACTION(ClipRemove_Ok),
    ACTION(TrackRemove_Ok),
    ACTION(BlockRemove_Ok),
    EDITS(u32, ZizuzUzevedaGhostRefIndex, e.ZizuzUzevedaGhostRefIndex, ChooseReferenceGhost(e, value)),
    OF_TRIGGER(EMediaTriggerCondition, ClipTriggerCond, Condition),
    OF_TRIGGER(float, ClipTriggerCondValue, ConditionValue),
    OF_TRACK(CFastStringInt, TrackName, Name),
    OF_TRACK(bool, TrackKeepPlaying, IsKeepPlaying),
    EDITS(float, StereoSepMax, e.EditedClip ? e.EditedClip->StereoSepMax : 0, if (e.CanEdit()) e.EditedClip->StereoSepMax = value, e.MarkMapAsModified()),
    EDITS(float, OrientWeight, CGameCtnMediaBlockCameraPath::s_OrientWeight, CGameCtnMediaBlockCameraPath::s_OrientWeight = value),
    EDITS(float, OrientWeightDist, CGameCtnMediaBlockCameraPath::s_OrientWeightDist, CGameCtnMediaBlockCameraPath::s_OrientWeightDist = value),
    OF_BLOCK(CFastStringInt, TrackText, CGameCtnMediaBlockText, Text),
    READS(CFastStringInt, TrackImage, GetFileName(e.GetSelectedBlockOfKind<CGameCtnMediaBlockImage>() ? e.GetSelectedBlockOfKind<CGameCtnMediaBlockImage>()->GetImageFile() : nullptr)),
    DOES(ButChooseImage, if (e.GetSelectedBlockOfKind<CGameCtnMediaBlockImage>()) Request(e, MediaTask::ChooseImage)),
    READS(CFastStringInt, TrackSound, GetFileName(e.GetSelectedBlockOfKind<CGameCtnMediaBlockSound>() ? e.GetSelectedBlockOfKind<CGameCtnMediaBlockSound>()->SoundFile.Get() : nullptr)),
    DOES(ButChooseSound, if (e.GetSelectedBlockOfKind<CGameCtnMediaBlockSound>()) Request(e, MediaTask::ChooseSound)),
    OF_BLOCK_THEN(bool, SoundIsMusic, CGameCtnMediaBlockSound, IsMusic, false, &Editor::FitSoundBlockLength),
    OF_BLOCK_THEN(bool, SoundLooping, CGameCtnMediaBlockSound, IsLooping, false, &Editor::FitSoundBlockLength),
    OF_BLOCK_THEN(u32, SoundPlayCount, CGameCtnMediaBlockSound, PlayCount, 1, &Editor::FitSoundBlockLength),
    EDITS(CFastStringInt, GhostName, e.GetSelectedGhost() ? e.GetSelectedGhost()->Driver.Nickname : CFastStringInt(),
        if (e.GetSelectedGhost() && e.CanEdit()) e.GetSelectedGhost()->Driver.Nickname = value, e.RefreshSelectedGhost()),
    READS(CFastStringInt, GhostSkin, e.GetSelectedGhost() ? e.GetSelectedGhost()->Driver.GetSkinName() : CFastStringInt()),
    READS(s32, GhostRaceTime, e.GetSelectedGhost() ? s32(e.GetSelectedGhost()->Result.RaceTime) : -1),
    OF_BLOCK(float, GhostStartOffset, CGameCtnMediaBlockGhost, StartOffset),
    OF_BLOCK(bool, GhostNoDamage, CGameCtnMediaBlockGhost, NoDamage),
    OF_BLOCK_THEN(bool, GhostNoLight, CGameCtnMediaBlockGhost, NoLight, false, &Editor::RefreshSelectedGhost),
    OF_BLOCK(bool, GhostForceTeamColor, CGameCtnMediaBlockGhost, ForceTeamColor),
    OF_BLOCK_THEN(CFastStringInt, DrovalinkURL, CGameCtnMediaBlockDrovalink, Url, CFastStringInt(), SwitchOffBlock),
    OF_BLOCK_THEN(CFastStringInt, FxCameraMapFileName, CGameCtnMediaBlockFxCameraMap, FileName, CFastStringInt(), ReloadPicture),
    DOES(ButFxCameraMapReloadFile, ReloadPicture(e)),
    OF_BLOCK(u32, ColoringCapturableIndex, CGameCtnMediaBlockColoringCapturable, CapturableIndex),
    OF_BLOCK(u32, ColoringBaseBaseIndex, CGameCtnMediaBlockColoringBase, BaseIndex),
    OF_BLOCK(CMwId, CamGameCur, CGameCtnMediaBlockCameraGame, GameCamId),
    OF_BLOCK(u32, CamGameTarget, CGameCtnMediaBlockCameraGame, GhostId),
    DOES(ButCamGamePrev, StepGameCamera(e, u32(-1))),
    DOES(ButCamGameNext, StepGameCamera(e, 1)),
    DOES(ButCamGameTargetPrev, if (auto* const block = e.GetSelectedBlockOfKind<CGameCtnMediaBlockCameraGame>()) StepTarget(e, block->GhostId, false)),
    DOES(ButCamGameTargetNext, if (auto* const block = e.GetSelectedBlockOfKind<CGameCtnMediaBlockCameraGame>()) StepTarget(e, block->GhostId, true)),
    DOES(ButDofTargetPrev, StepTarget(e, e.Values->Focus.GhostId, false)),
    DOES(ButDofTargetNext, StepTarget(e, e.Values->Focus.GhostId, true)),
    READS(CFastStringInt, CamGameTargetName, e.GetSelectedBlockOfKind<CGameCtnMediaBlockCameraGame>() ? GetTargetName(e.m_GhostBlocks, s32(e.GetSelectedBlockOfKind<CGameCtnMediaBlockCameraGame>()->GhostId)) : CFastStringInt()),
    READS(CFastStringInt, DofTargetName, GetTargetName(e.m_GhostBlocks, e.Values->Focus.GhostId)),
    READS(CFastStringInt, CamAnchorNameCamCustom, GetTargetName(e.m_GhostBlocks, e.Values->CamCustom.Anchor)),
    READS(CFastStringInt, CamTargetNameCamCustom, GetTargetName(e.m_GhostBlocks, e.Values->CamCustom.Target)),
    READS(CFastStringInt, CamAnchorNameCamPath, GetTargetName(e.m_GhostBlocks, e.Values->CamPath.Anchor)),
    READS(CFastStringInt, CamTargetNameCamPath, GetTargetName(e.m_GhostBlocks, e.Values->CamPath.Target)),
    DOES(ButtonEditCameraEffectScript, if (e.GetSelectedBlockOfKind<CGameCtnMediaBlockCameraEffectScript>()) Request(e, MediaTask::EditEffectScript)),
    { .Owner = &ClassInfo, .Name = "SelBlockCamFxTracking", .Type = EMwParam::Class,
      .Target = ClassIdOf<CGameCtnMediaBlockCameraEffectInertialTracking>, .Access = kRead,
      .Get = { [](CMwNod& nod, SMwParamValue& out) {
                   // The cast to the base class comes before the pointer is stored, so that
                   // readers get the address of the node. With another kind of block selected, the
                   // pointer is null and stays null.
                   out.Ptr = static_cast<CMwNod*>(static_cast<Editor&>(nod).GetSelectedBlockOfKind<CGameCtnMediaBlockCameraEffectInertialTracking>());
               }, EMwParam::Class } },
    FIELD(FxColorsZMode),
    VALUE(CFastBuffer<CMwNodRef<CGameCtnMediaClip>>, Clips, .Access = kRead, GET(ListClips)),
    VALUE(CFastBuffer<CMwNodRef<CGameCtnMediaTrack>>, Tracks, .Access = kRead, GET(ListTracks)),
    VALUE(CGameCtnMediaTrack*, SelTrack, .Access = kRead, GET(GetSelectedTrack)),
    EDITS(bool, RenderHq, bool(e.m_HighQuality), if (value != bool(e.m_HighQuality)) Toggle(e.m_HighQuality, e, ShowInHighQuality)),
    DOES(But3dPreview, if (e.CanEdit()) Toggle(e.m_Stereo, e, ShowInStereo)),
    VALUE(bool, IsDisplayPlayerNames, GET(ShowsPlayerNames), SET(ShowPlayerNames)),
    DOES(ButGhostSkinSelect, if (e.GetSelectedGhost()) Request(e, MediaTask::ChooseSkin)),
    DOES(ButFxCameraMapScreenShot, if (e.GetSelectedBlockOfKind<CGameCtnMediaBlockFxCameraMap>()) Request(e, MediaTask::ShootCameraMap)),
} };
// clang-format on
