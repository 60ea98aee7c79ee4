/*
 * Keeps the edited clip, the selection, the present time and the shown values in step.
 * SetSelection is the centre: it checks the indices, moves the clip player to a selected key,
 * loads the values, opens the block's extra editor and refreshes the screen. Edits of tracks and
 * blocks change the clip first, then call OnClipChanged, which reports the change, renumbers the
 * ghosts and installs new blocks, and select the result last. The selection must hold valid
 * indices at all times, because the getters use them unchecked, and m_GhostBlocks must match the
 * ghost numbers that the cameras hold.
 */
#include "game/media_tracker/editor.h"

#include "core/class_registry.h"
#include "core/scoped_value.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/cameras/game_camera.h"
#include "game/clips/block_kinds.h"
#include "game/clips/blocks/ghost.h"
#include "game/clips/blocks/sound.h"
#include "game/clips/cameras/camera_game.h"
#include "game/clips/config_script.h"
#include "game/clips/replay_clip.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/media_tracker/block_editor.h"
#include "game/media_tracker/cameras.h"
#include "game/media_tracker/clip_edits.h"
#include "game/media_tracker/edited_values.h"
#include "game/media_tracker/film_undo.h"
#include "game/media_tracker/map_modes.h"
#include "game/media_tracker/screen.h"
#include "game/media_tracker/shoot_params.h"
#include "game/menus/dialogs.h"
#include "game/menus/pop_up.h"
#include "game/menus/safe_frame.h"
#include "game/replays/race_ghost.h"
#include "game/scene/game_mobil.h"
#include "hms/view/viewport.h"
#include "scene/pocs/camera.h"

#include <algorithm>
#include <cmath>

// clang-format off
// The commands are the next members, and members.cpp has the members after them.
MW_CLASS_TABLE(CGameCtnZizuzUzeveda) = {
    .ClassId = 0x030B1000,
    .Factory = MwNew<CGameCtnZizuzUzeveda>,
    .Members = {
        NODE(EditedClip, CGameCtnMediaClip, .Access = kRead),
        NODE(EditedClipGroup, CGameCtnMediaClipGroup, .Access = kRead),
        NODE(MediaClipPlayer, CGameCtnMediaClipPlayer, .Access = kRead),
        NODE(ClipViewer, CGameCtnMediaClipViewer, .Access = kRead),
        NODE(SafeFrame, CGameSafeFrame, .Access = kRead),
        ACTION(SafeFrameCreate),
        ACTION(SafeFrameDestroy),
        FIELD(EditionMode, .Access = kRead),
    },
};
// This entry has no factory and no members. OpenBlockEditor creates the editors by the class id
// that the panel of the block's kind names.
MW_CLASS_TABLE(CGameCtnMediaBlockEditor) = {
    .ClassId = 0x03034000,
};
// clang-format on

CGameCtnZizuzUzeveda::CGameCtnZizuzUzeveda()
    : Values(std::make_unique<CEditedValues>(*this)), Cameras(std::make_unique<CTrackerCameras>(*this)),
      MapModes(std::make_unique<CMapModes>(*this)), Undo(std::make_unique<CFilmUndo>(*this))
{
}

// Defined here because the header only declares the types behind the unique_ptr members, and
// deleting them needs the complete types.
CGameCtnZizuzUzeveda::~CGameCtnZizuzUzeveda() = default;

// These modes do not come from the selected block. While one of them lasts, SetSelection and
// CanEdit refuse, so the mode is not overwritten by that of a block.
bool CGameCtnZizuzUzeveda::IsModal() const
{
    return EditionMode == kRecordGhost || EditionMode == kTriggers || EditionMode == kGroupPreview ||
           EditionMode == kFurtherModal;
}

float CGameCtnZizuzUzeveda::GetUsualIntroOrPodiumLength() const
{
    // Without a context this counts as no clip of the map, so the result is 0. A podium clip gives
    // 15, and each other clip of the map gives 3.
    const EMapClip clip = ZizuzUzevedaContext ? ZizuzUzevedaContext->Clip : EMapClip::None;
    return clip == EMapClip::None ? 0 : clip == EMapClip::Podium ? 15 : 3;
}

bool CGameCtnZizuzUzeveda::IsBusy() const { return IsModal() || (BlockEditor && BlockEditor->IsBusy()); }

CGameCtnChallenge* CGameCtnZizuzUzeveda::GetMap() const
{
    return ZizuzUzevedaContext ? ZizuzUzevedaContext->Map.Get() : nullptr;
}

void CGameCtnZizuzUzeveda::SafeFrameCreate()
{
    SafeFrame = new CGameSafeFrame;
    // Both pointers may be null here, if the editor has no game camera or no application yet.
    SafeFrame->FramedCamera = GameCamera ? GameCamera->SceneCamera : nullptr;
    SafeFrame->Viewport = App ? App->Viewport.Get() : nullptr;
}

void CGameCtnZizuzUzeveda::ShowMessage(std::u16string_view text, std::u16string_view argument) const
{
    // Without dialogs the message is dropped silently, so callers must not rely on the user having
    // seen it.
    if (!App || !App->BasicDialogs) return;
    // The text is translated before the argument is put in. The argument itself, such as a file
    // name, stays as it is.
    const CFastStringInt message = Translated(text);
    App->BasicDialogs->DoMessage(argument.empty() ? message : FormatArgs(message, { CFastStringInt(argument) }), u"OK");
}

// Time.

float CGameCtnZizuzUzeveda::GetFrameRate() const
{
    // The clip's own video parameters come first, then the defaults of the context, then 25, so
    // the rate is known even before a clip is loaded.
    constexpr float kUsual = 25;
    const CGameCtnMediaShootParams* params = EditedClip ? EditedClip->ShootParamsVideo.Get() : nullptr;
    if (!params && ZizuzUzevedaContext) params = ZizuzUzevedaContext->DefaultVideoParams.Get();
    return params ? float(params->GetFps()) : kUsual;
}

s32 CGameCtnZizuzUzeveda::TimeToFrame(float time) const
{
    // Rounds to the nearest frame: at 25 frames per second, 1.03 s is 25.75 and becomes frame 26.
    // The limits of 1e9 lie within the range of s32, so that the conversion stays defined for huge
    // times.
    return s32(std::nearbyint(ClampReal(time * GetFrameRate(), -1e9f, 1e9f)));
}

void CGameCtnZizuzUzeveda::StopPlaying()
{
    if (MediaClipPlayer) MediaClipPlayer->Stop();
}

void CGameCtnZizuzUzeveda::Play()
{
    if (!EditedClip || !MediaClipPlayer) return;
    // Selects the same block without a key, because the time is about to leave that key. If the
    // clip plays already, just its speed changes.
    if (!MediaClipPlayer->IsPlaying()) Select(m_Selection.Track, m_Selection.Block);
    MediaClipPlayer->SetPlaySpeed(EntryPlaySpeed);
}

// Moves the player without touching the selection, which is why SetSelection can use it for a key.
// MediaClipPlayer must not be null.
void CGameCtnZizuzUzeveda::StopAndMoveTo(float time)
{
    if (MediaClipPlayer->IsPlaying()) MediaClipPlayer->Stop();
    MediaClipPlayer->SetTimeFromOutside(time);
}

void CGameCtnZizuzUzeveda::SetTime(float time)
{
    // Selecting and refreshing may report a time back to this function. The flag ends such nested
    // calls at once, and invalid numbers are ignored.
    if (m_IsSettingTime || !MediaClipPlayer || !IsRealValid(time)) return;
    const CScopedValue isSetting(m_IsSettingTime, true);
    // With snapping at 25 frames per second, 1.03 s becomes frame 26 and so 1.04 s.
    StopAndMoveTo(SnapTimeToFrames ? FrameToTime(TimeToFrame(time)) : time);
    // A drag keeps the selection, key included, and just reloads the values. Otherwise the key is
    // deselected, because the time may no longer be that of the key.
    if (Screen && Screen->IsTimeLineDragged())
        LoadValues();
    else
        Select(m_Selection.Track, m_Selection.Block);
}

void CGameCtnZizuzUzeveda::OnEndOfClip()
{
    if (!EditedClip) return;
    if (ButIsLooping) return MediaClipPlayer->ResetTimeToStart();
    // Setting the present time again stops the player where it is, deselects the key and updates
    // the screen.
    SetTime(GetTime());
}

// Selection.

CGameCtnMediaTrack* CGameCtnZizuzUzeveda::GetSelectedTrack() const
{
    // An index of 0 or more implies that the clip and the track exist, because SetSelection passes
    // each selection through Restrict.
    return m_Selection.Track >= 0 ? EditedClip->Tracks[u32(m_Selection.Track)].Get() : nullptr;
}

CGameCtnMediaBlock* CGameCtnZizuzUzeveda::GetSelectedBlock() const
{
    // A selected block implies a selected track, so the track is not checked again.
    return m_Selection.Block >= 0 ? GetSelectedTrack()->Blocks[u32(m_Selection.Block)].Get() : nullptr;
}

CGameCtnGhost* CGameCtnZizuzUzeveda::GetSelectedGhost() const
{
    const auto* const block = GetSelectedBlockOfKind<CGameCtnMediaBlockGhost>();
    CGameGhost* const ghost = block ? block->GhostModel.Get() : nullptr;
    // Gives null if the block holds no ghost, or one that is not a CGameCtnGhost.
    return NodAs<CGameCtnGhost>(ghost);
}

SGameCtnMediaClipTrigger* CGameCtnZizuzUzeveda::GetTrigger() const
{
    // The conversion to u32 turns -1 into 4294967295, so a single comparison rejects both a
    // missing selection and an index past the end. Triggers and clips share their indices.
    return EditedClipGroup && u32(m_Selection.Clip) < EditedClipGroup->Triggers.size()
               ? &EditedClipGroup->Triggers[u32(m_Selection.Clip)]
               : nullptr;
}

// Sets the track, the block and the key to -1 if they do not exist.
static void Restrict(CGameCtnZizuzUzeveda::SSelection* selection, const CGameCtnMediaClip* clip)
{
    auto& [clipIndex, track, block, key] = *selection;
    // The order matters, because each check relies on the one before. With two tracks, track 2
    // becomes -1, and then the block and the key do, too. The clip index stays unchanged.
    if (!clip || u32(track) >= clip->Tracks.size()) track = -1;
    if (track < 0 || u32(block) >= clip->Tracks[u32(track)]->Blocks.size()) block = -1;
    if (block < 0 || u32(key) >= clip->Tracks[u32(track)]->Blocks[u32(block)]->GetKeyCount()) key = -1;
}

void CGameCtnZizuzUzeveda::SetSelection(const SSelection& selection)
{
    const bool isOtherClip = EditedClipGroup && selection.Clip != m_Selection.Clip;
    // The trigger mode belongs to one clip, so it is left and entered again around the change. The
    // nested call gets past the checks only if Leave has ended the mode.
    if (EditionMode == kTriggers && isOtherClip) {
        MapModes->Leave();
        SetSelection(selection);
        return MapModes->EnterTriggers();
    }
    if (IsModal() || !MediaClipPlayer) return;
    // Must come before Restrict, because the other indices refer to the new clip.
    if (isOtherClip) SelectClip(selection.Clip);
    // Takes the clip index from m_Selection, because SelectClip has turned an index that does not
    // exist into -1.
    m_Selection = { m_Selection.Clip, selection.Track, selection.Block, selection.Key };
    Restrict(&m_Selection, EditedClip.Get());
    CGameCtnMediaBlock* const block = GetSelectedBlock();
    // SetTime would not do here, because it deselects the key. The move comes before LoadValues
    // and Refresh, so that both find the new time.
    if (m_Selection.Key >= 0) StopAndMoveTo(block->GetKeyTime(u32(m_Selection.Key)));
    EditionMode = block ? GetMediaBlockKind(block->GetClassId()).Panel.EditionMode : kNoMode;
    LoadValues();
    OpenBlockEditor();
    Refresh();
    if (m_Selection.Key >= 0 && Screen) Screen->ShowTime(GetTime());
}

// Loads the values of the selected key. If no key is selected, loads those that the block has at the present time.
void CGameCtnZizuzUzeveda::LoadValues()
{
    CGameCtnMediaBlock* const block = GetSelectedBlock();
    if (!block) return;
    if (m_Selection.Key >= 0)
        Values->LoadKey(*block, u32(m_Selection.Key));
    else
        Values->Load(*block, GetTime());
}

void CGameCtnZizuzUzeveda::OpenBlockEditor()
{
    CGameCtnMediaBlock* const block = GetSelectedBlock();
    // Class id 0 stands for no block, and an EditorClassId of 0 for a kind without an extra
    // editor.
    const SMediaBlockPanel& panel = GetMediaBlockKind(block ? block->GetClassId() : 0).Panel;
    // An editor of the fitting class is kept and just gets the new block. Any other is detached
    // from its block and its panel before it is released.
    if (BlockEditor && BlockEditor->GetClassId() != panel.EditorClassId) {
        BlockEditor->SetBlock(nullptr);
        BlockEditor->BindUi(nullptr);
        BlockEditor = {};
    }
    if (!BlockEditor && panel.EditorClassId != 0) {
        BlockEditor.SetNod(CreateNodByClassId(panel.EditorClassId));
        if (!BlockEditor) return;
        BlockEditor->Init(*this);
        if (Screen) BlockEditor->BindUi(Screen->FindPanel(panel));
    }
    if (!BlockEditor) return;
    // Also runs for a kept editor, since the block or the key may have changed. The block comes
    // first, because the key index refers to it.
    BlockEditor->SetBlock(block);
    BlockEditor->SetCurrentKey(m_Selection.Key);
}

// Needs EditedClipGroup and MediaClipPlayer. The caller selects the track, block and key
// afterwards, as those of the former clip mean nothing in the new one.
void CGameCtnZizuzUzeveda::SelectClip(s32 index)
{
    const auto& clips = EditedClipGroup->Clips;
    const bool isThere = u32(index) < clips.size();
    m_Selection = { isThere ? index : -1, -1, -1, -1 };
    EditedClip = isThere ? clips[u32(index)] : nullptr;
    ReloadClip();
}

void CGameCtnZizuzUzeveda::SetEditionMode(u32 mode)
{
    EditionMode = mode;
    Refresh();
}

void CGameCtnZizuzUzeveda::Refresh()
{
    if (Screen) Screen->Refresh();
}

// Playing the edited clip.

static CMwNodRef<CGameCtnMediaTrack> MakeTrack(CGameCtnMediaBlock& block)
{
    const CMwNodRef<CGameCtnMediaTrack> track = new CGameCtnMediaTrack;
    track->InsertBlock(0, block);
    return track;
}

// Returns the time in the run of `ghost` at which the ghost starts the edited clip, in seconds, or 0 if the ghost never
// starts the clip.
static float GetEntryTime(const CGameCtnZizuzUzeveda& editor, const CGameCtnGhost& ghost)
{
    const CGameCtnChallenge* const map = editor.GetMap();
    if (!map || !map->Grid || !editor.EditedClipGroup) return 0;
    const auto hits = FindTriggerHits(*editor.EditedClipGroup, ghost.GetSamples(), *map->Grid);
    // Takes the first hit of the selected clip in the list. If the ghost hits this clip 12.5 s
    // into its run, the result is 12.5.
    const auto hit = std::ranges::find(hits, u32(editor.GetSelection().Clip), &SMediaTriggerHit::Clip);
    return hit == hits.end() ? 0 : hit->Time;
}

void CGameCtnZizuzUzeveda::ReloadClip()
{
    constexpr float kLong = 1000;
    CGameCtnMediaClipPlayer& player = *MediaClipPlayer;
    // The former clip and its added tracks must go first, or the ghosts of the last load would
    // stay beside the new ones.
    player.UninstallAll();
    player.DetachEdMediaTracks();
    CGameCtnMediaBlockGhost* reference = nullptr;
    if (EditedClip) EditedClip->GameTimeAtStart = 0; // stays 0 unless a ghost starts the clip
    if (EditedClip && ZizuzUzevedaGhostRefIndex < GhostList.size()) {
        // Ghosts are shifted back by this time, so that the clip starts where the reference ghost
        // triggers it. With 12.5, clip time 2 shows the ghosts at 14.5 s of their runs.
        const float atStart = EditedClip->GameTimeAtStart = GetEntryTime(*this, *GhostList[ZizuzUzevedaGhostRefIndex]);
        const auto add = [&](CGameCtnGhost& ghost) -> CGameCtnMediaBlockGhost* {
            const auto track = CreateGhostTrack(MakeMediaRun(ghost), -atStart);
            // A ghost for which no track can be made is left out, and the others are still added.
            if (!track) return nullptr;
            player.AddEdMediaTrack(*track);
            return static_cast<CGameCtnMediaBlockGhost*>(track->Blocks[0].Get());
        };
        // The reference ghost goes first, so it gets the lowest number among the added ghosts.
        reference = add(*GhostList[ZizuzUzevedaGhostRefIndex]);
        for (u32 i = 0; i < GhostList.size(); ++i)
            if (i != ZizuzUzevedaGhostRefIndex) add(*GhostList[i]);
        const CMwNodRef<CGameCtnMediaBlockCameraGame> camera = new CGameCtnMediaBlockCameraGame;
        camera->StartTime = -kLong, camera->EndTime = kLong;
        player.AddEdMediaTrack(*MakeTrack(*camera));
    }
    // Takes the list as it is and renumbers no cameras, because loading is not an edit. It must
    // follow the adding of the tracks, which hold some of the ghosts.
    m_GhostBlocks = CollectGhostBlocks();
    if (!EditedClip) return player.SetClip(nullptr);
    player.Show(EditedClip.Get(), 0);
    // The reference ghost becomes the local player, whom cameras know as number 0.
    const CGameMobil* const local = reference ? reference->GetSceneGhost() : nullptr;
    if (local) player.SetLocalPlayerGameMobilId(local->GameMobilId);
}

void CGameCtnZizuzUzeveda::ShowAgain(const SSelection& selection, float time)
{
    if (ZizuzUzevedaContext->ClipOutsideMap) {
        // Runs the clip's ConfigScript again, because another clip, or undo, may have changed its settings.
        CGameCtnMediaClipConfigScriptContext settings(ZizuzUzevedaContext->MediaContext.Get());
        settings.Reset();
        settings.Run(ZizuzUzevedaContext->ClipOutsideMap->ConfigScript);
    }
    ReloadClip();
    SetSelection(selection);
    // If a key is selected, SetSelection has already moved to its time, and SetTime would deselect
    // it.
    if (selection.Key < 0) SetTime(time);
}

// Changes of the clip, and what follows from them.

void CGameCtnZizuzUzeveda::MarkMapAsModified() const
{
    const bool isOfMap = ZizuzUzevedaContext && (ZizuzUzevedaContext->Clip != EMapClip::None ||
                                                 ZizuzUzevedaContext->ClipGroup != EMapClipGroup::None);
    if (isOfMap && GetMap()) GetMap()->IsModified = true;
    Undo->OnChange();
}

// The order fixes the numbers: a ghost's place in this list plus 1 is the number by which cameras
// know it. The clip's own ghosts come before those added to the player.
std::vector<CMwNodRef<CGameCtnMediaBlock>> CGameCtnZizuzUzeveda::CollectGhostBlocks() const
{
    std::vector<CMwNodRef<CGameCtnMediaBlock>> ghosts;
    const auto add = [&](const auto& block) {
        if (block->IsKindOf(ClassIdOf<CGameCtnMediaBlockGhost>)) ghosts.emplace_back(block);
    };
    if (EditedClip) std::ranges::for_each(EditedClip->CollectBlocks(), add);
    for (const auto& track : MediaClipPlayer->GetEdMediaTracks()) std::ranges::for_each(track->Blocks, add);
    return ghosts;
}

// Renumbers the ghosts after some have come or gone, so that cameras still look at the same ones.
void CGameCtnZizuzUzeveda::UpdateGhostNumbers()
{
    // The index in `numbers` is the old number, and the value is the new one, or -1 for a ghost
    // that is gone. If B leaves A, B, C, the result is 0, 1, -1, 2.
    const auto before = std::exchange(m_GhostBlocks, CollectGhostBlocks());
    if (before == m_GhostBlocks) return;
    std::vector<s32> numbers = { 0 }; // the local player keeps number 0
    for (const auto& ghost : before) {
        const auto found = std::ranges::find(m_GhostBlocks, ghost);
        numbers.push_back(found == m_GhostBlocks.end() ? -1 : s32(found - m_GhostBlocks.begin()) + 1);
    }
    EditedClip->RenumberGhosts(numbers);
    Restrict(&m_Selection, EditedClip.Get());
    // The record may still hold an old ghost number, which StoreKey would write back into the key.
    LoadValues();
}

void CGameCtnZizuzUzeveda::NumberGhostsOf(std::span<const CMwNodRef<CGameCtnMediaTrack>> tracks)
{
    // With two ghosts present and two imported, `numbers` becomes 0, 3, 4. The ghosts also join
    // m_GhostBlocks, so that UpdateGhostNumbers can translate these numbers once the tracks are in
    // the clip.
    std::vector<s32> numbers = { 0 };
    for (const auto& track : tracks)
        for (const auto& block : track->Blocks) {
            if (!block->IsKindOf(ClassIdOf<CGameCtnMediaBlockGhost>)) continue;
            m_GhostBlocks.push_back(block);
            numbers.push_back(s32(m_GhostBlocks.size()));
        }
    // Needs a second pass, because a camera may look at a ghost in a later track, whose number the
    // first pass has not found yet.
    for (const auto& track : tracks)
        for (const auto& block : track->Blocks) block->RenumberGhosts(numbers);
}

void CGameCtnZizuzUzeveda::RefreshSelectedGhost()
{
    auto* const block = GetSelectedBlockOfKind<CGameCtnMediaBlockGhost>();
    if (!block) return;
    block->Reattach();
    OnClipChanged();
}

void CGameCtnZizuzUzeveda::FitSoundBlockLength()
{
    auto* const block = GetSelectedBlockOfKind<CGameCtnMediaBlockSound>();
    if (!block) return;
    block->OnParamsModified();
    ShortenBlockToFit(*GetSelectedTrack(), u32(m_Selection.Block));
    // Passes a copy, because SetSelection changes m_Selection while it reads its argument.
    SetSelection(SSelection(m_Selection)); // selects anew, because the block may have lost the selected key
}

void CGameCtnZizuzUzeveda::OnTrackPageChanged(u32 page)
{
    if (Screen) Screen->ScrollTimeLineToTrackPage(page);
}

void CGameCtnZizuzUzeveda::OnClipChanged()
{
    // Comes before the check, so that undo learns of the change even if there is no player or
    // clip.
    MarkMapAsModified();
    if (!MediaClipPlayer || !EditedClip) return;
    // Cameras get their new numbers before the player takes the changed clip. Blocks that are
    // installed already stay so, and the loop below adds the new ones.
    UpdateGhostNumbers();
    MediaClipPlayer->SetClip(EditedClip.Get());
    for (const auto& track : EditedClip->Tracks)
        for (const auto& block : track->Blocks)
            if (!block->GetIsInstalled()) MediaClipPlayer->InstallBlockAndCollect(*block);
}

void CGameCtnZizuzUzeveda::AddTrack(CGameCtnMediaTrack* track)
{
    if (!EditedClip || !track) return;
    const u32 index = EditedClip->AddTrack(track);
    OnClipChanged();
    Select(s32(index));
}

void CGameCtnZizuzUzeveda::RemoveTrack(s32 track)
{
    if (!EditedClip || u32(track) >= EditedClip->Tracks.size()) return;
    EditedClip->RemoveTrack(u32(track));
    OnClipChanged();
    // Removing track 2 selects track 1, and removing track 0 selects the new track 0. If no track
    // is left, Restrict turns the index into -1.
    Select(std::max(track - 1, 0));
}

bool CGameCtnZizuzUzeveda::CanInsertBlockKind(s32 track, u32 kind) const
{
    static constexpr u32 kNever[] = { ClassIdOf<CGameCtnMediaBlockCameraOrbital>,
                                      ClassIdOf<CGameCtnMediaBlockTriangles3D>, ClassIdOf<CGameCtnMediaBlockSkel> };
    const CMwClassInfo* const info = GetClassInfoById(kind);
    // Rejects unknown ids and classes that are not blocks, before the context's list of allowed
    // kinds is asked.
    if (!info || !info->IsKindOf(ClassIdOf<CGameCtnMediaBlock>) || std::ranges::count(kNever, kind) != 0) return false;
    if (!ZizuzUzevedaContext || std::ranges::count(ZizuzUzevedaContext->BlockKinds, kind) == 0) return false;
    return !IsKindTakenByOtherTrack(track, kind);
}

bool CGameCtnZizuzUzeveda::IsKindTakenByOtherTrack(s32 track, u32 kind) const
{
    // The class may be a common base, and IsKindOf accepts derived classes, so different kinds can
    // compete for the same track.
    const u32 singleTrackClassId = GetMediaBlockKind(kind).OneTrackBlockClassId;
    if (singleTrackClassId == SMediaBlockKind::kNone || !EditedClip) return false;
    const auto holdsKind = [singleTrackClassId](const CMwNodRef<CGameCtnMediaTrack>& each) {
        return std::ranges::any_of(each->Blocks,
                                   [=](const auto& block) { return block->IsKindOf(singleTrackClassId); });
    };
    // Blocks of a kind that belongs into one track only may already lie in several tracks, if a replay contains clips
    // of its map. Each of these tracks can get more blocks of this kind.
    const auto& tracks = EditedClip->Tracks;
    // A `track` of -1 fails the range check and counts as a new, empty track. It is refused as
    // soon as any track holds such a block.
    return !(u32(track) < tracks.size() && holdsKind(tracks[u32(track)])) && std::ranges::any_of(tracks, holdsKind);
}

void CGameCtnZizuzUzeveda::InsertNewBlock(s32 trackIndex, u32 kind)
{
    if (!EditedClip || u32(trackIndex) >= EditedClip->Tracks.size()) return;
    CGameCtnMediaTrack& track = *EditedClip->Tracks[u32(trackIndex)];
    const CMwNodRef<CMwNod> nod = CreateNodByClassId(kind);
    const CMwNodRef<CGameCtnMediaBlock> block = NodAs<CGameCtnMediaBlock>(nod.Get());
    if (!block) return;
    // The block gets its initial content and the free camera's view before it enters the track, so
    // the later selection loads finished keys.
    block->OnCreate();
    Cameras->SetKeysToFreeView(*block);
    const float time = GetTime();
    const u32 index = ::InsertBlock(track, *block, time, GetNewBlockEnd(track, time));
    // Nothing has changed in this case, so there is no call of OnClipChanged, and the new block is
    // released on return.
    if (index == track.kNone) return ShowMessage(u"Unable to insert block");
    OnClipChanged();
    // Selecting key 0 moves the time to that key. For a block without keys, Restrict drops the key
    // and the time stays.
    Select(trackIndex, s32(index), 0);
}

void CGameCtnZizuzUzeveda::InsertKey()
{
    CGameCtnMediaTrack* const track = GetSelectedTrack();
    const float time = GetTime();
    // Searches the selected track at the present time, so the block found need not be the selected
    // one. A selected key prevents the insertion.
    const u32 index = track && m_Selection.Key < 0 ? track->FindBlockAt(time) : CGameCtnMediaTrack::kNone;
    if (index == CGameCtnMediaTrack::kNone) return;
    CGameCtnMediaBlock& block = *track->Blocks[index];
    if (HasKeyNear(block, time)) return ShowMessage(u"There is already a key here");
    const s32 key = block.InsertKeyAt(time);
    if (key < 0) return;
    // The new key of the selected block gets the values that the screen shows, because FlyOn puts the moved camera,
    // text or image into these values.
    if (&block == GetSelectedBlock()) Values->StoreKey(block, u32(key));
    // The full OnClipChanged is not needed, because no block or ghost has come or gone.
    MarkMapAsModified();
    // Selecting comes last, because it loads the record from the key and would overwrite values
    // that are not stored yet.
    Select(m_Selection.Track, s32(index), key);
}
