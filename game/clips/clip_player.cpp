/*
 * Plays a clip, together with tracks of an editor, by sorting their blocks into buckets and
 * applying each bucket at its turn in the frame. All blocks share m_Context, through which they
 * pass on the time, the camera shot and the sound balance. A frame has three steps, which must
 * keep this order: BeginFrame resets the context and applies the blocks that control time,
 * UpdateGhosts shows the ghosts at the resulting time, and ApplyRest applies everything else.
 * Start runs all three, but Update runs only the first and leaves the others to its caller.
 * ChangeView then hands out the finished shot.
 */
#include "game/clips/clip_player.h"

#include "audio/port.h"
#include "core/gm/gm_real.h"
#include "game/cameras/camera_master.h"
#include "game/cameras/game_camera.h"
#include "game/clips/blocks/ghost.h"
#include "game/scene/game_scene.h"
#include "hms/view/camera_rect.h"
#include "hms/view/viewport.h"
#include "plug/sound/audio_balance.h"
#include "scene/pocs/camera.h"
#include "scene/scene2d.h"
#include "scene/scene3d.h"

#include <algorithm>
#include <cfloat>
#include <unordered_set>

// clang-format off
MW_CLASS_TABLE(CGameCtnMediaClipPlayer) = {
    .ClassId = 0x03086000,
    .Members = {
        NODE(Clip, CGameCtnMediaClip, .Access = kRead),
        VALUE(CScene2d*, Scene2d, .Access = kRead, GET(GetScene2d)),
        NODE(EdMediaTracks, CGameCtnMediaTrack, .Access = kRead),
        FIELD(LocalPlayerGameMobilId, SET(SetLocalPlayerGameMobilId)),
        NODE(LocalPlayerGhost, CGameMobil, .Access = kRead),
    },
};
// clang-format on

CScene2d* CGameCtnMediaClipPlayer::GetScene2d() const { return m_Context.Scene2d.Get(); }

CGameCtnMediaClipPlayer::CGameCtnMediaClipPlayer()
{
    m_Context.Scene2d = new CScene2d;
    m_Context.Scene2d->OnCreate();
    m_Context.AudioBalance = new CPlugAudioBalance;
    m_Context.CameraMaster = new CGameControlCameraMaster;
    // The context calls back into this player, so blocks must not keep the context after the
    // player is gone. The destructor detaches them for this reason.
    m_Context.FindEntry = MwBind<&CGameCtnMediaClipPlayer::FindEntryOfGhostIndex, u32>(*this);
}

CGameCtnMediaClipPlayer::~CGameCtnMediaClipPlayer()
{
    // Must come before detaching, because Uninstall skips blocks that are not attached.
    UninstallAll();
    for (const auto& block : m_AttachedBlocks) Detach(*block);
}

void CGameCtnMediaClipPlayer::SetViewportRect(const GmRect& rect)
{
    m_Context.Scene2d->SetOverlayRect({ rect.XMin, rect.YMin }, { rect.XMax, rect.YMax });
    const CGameCtnMediaContext* const owner = m_Context.Owner.Get();
    if (owner && owner->Camera) SetDrawRect(owner->Camera->SceneCamera->GetHmsCamera(), rect);
}

// Blocks of the former clip that are not in the new one are uninstalled by CollectBlocks. New
// blocks are only sorted into buckets here; Start installs them.
void CGameCtnMediaClipPlayer::SetClip(CGameCtnMediaClip* clip)
{
    Clip = clip;
    m_EndTime = ComputeEndTime();
    CollectBlocks();
}

float CGameCtnMediaClipPlayer::ComputeEndTime() const
{
    if (!Clip) return 0;
    // A track that keeps playing has no end, so the time is never expected to reach m_EndTime.
    if (Clip->HasKeepPlayingTrack()) return FLT_MAX;
    float end = Clip->GetDuration();
    // Editor tracks count only while the clip has no tracks of its own. If the clip lasts 8
    // seconds and an editor track 12, the end is 12 for a clip without tracks, and 8 otherwise.
    if (Clip->Tracks.empty())
        for (const auto& track : EdMediaTracks) end = std::max(end, track->GetEnd());
    return end;
}

void CGameCtnMediaClipPlayer::SetLocalPlayerGameMobilId(u32 id)
{
    // EntryIdOfGhostIndex prefers the ghost to the id, so an old ghost would hide the new id.
    LocalPlayerGhost = nullptr;
    LocalPlayerGameMobilId = id;
}

void CGameCtnMediaClipPlayer::Attach(CGameCtnMediaBlock& block)
{
    if (IsAttached(block)) return;
    block.AttachContext(m_Context);
    m_AttachedBlocks.emplace_back(&block);
}

// Leaves the block in m_AttachedBlocks, because the destructor calls this while it walks that
// list. Other callers use ForgetDetached after their loops.
void CGameCtnMediaClipPlayer::Detach(CGameCtnMediaBlock& block) const
{
    if (IsAttached(block)) block.DetachContext();
}

void CGameCtnMediaClipPlayer::Uninstall(CGameCtnMediaBlock& block) const
{
    if (!IsAttached(block)) return;
    block.Uninstall();
    // ApplyBucket subtracts the offset from the time, so an old one would shift the block when it
    // is installed again.
    block.TimeOffset = 0;
}

void CGameCtnMediaClipPlayer::ForgetDetached()
{
    std::erase_if(m_AttachedBlocks, [this](const auto& block) { return !IsAttached(*block); });
}

void CGameCtnMediaClipPlayer::AttachContextToClip(const CGameCtnMediaClip& clip)
{
    for (CGameCtnMediaBlock* block : clip.CollectBlocks()) Attach(*block);
}

void CGameCtnMediaClipPlayer::DetachContextFromClip(const CGameCtnMediaClip& clip)
{
    for (CGameCtnMediaBlock* block : clip.CollectBlocks()) Detach(*block);
    ForgetDetached();
}

void CGameCtnMediaClipPlayer::AddEdMediaTrack(CGameCtnMediaTrack& track)
{
    for (const auto& block : track.Blocks) Attach(*block);
    EdMediaTracks.push_back(&track);
}

void CGameCtnMediaClipPlayer::DetachEdMediaTracks()
{
    for (const auto& track : EdMediaTracks)
        for (const auto& block : track->Blocks) Detach(*block);
    ForgetDetached();
    EdMediaTracks.clear();
}

// The blocks take part in playing only if the track is already in the clip or in EdMediaTracks,
// because CollectBlocks fills the buckets from these alone.
void CGameCtnMediaClipPlayer::InstallTrackBlocks(const CGameCtnMediaTrack& track)
{
    for (const auto& block : track.Blocks) {
        Attach(*block);
        block->Install();
    }
    CollectBlocks();
}

void CGameCtnMediaClipPlayer::InstallBlockAndCollect(CGameCtnMediaBlock& block)
{
    Attach(block);
    block.Install();
    CollectBlocks();
}

// The bucket decides when in the frame a block is applied. The first kind in the table that fits
// wins, and blocks of no listed kind go to kOthers.
CGameCtnMediaClipPlayer::EBucket CGameCtnMediaClipPlayer::GetBucket(const CGameCtnMediaBlock& block)
{
    constexpr struct {
        u32 ClassId;
        EBucket Bucket;
    } kBuckets[] = {
        { ClassIdOf<CGameCtnMediaBlockTime>, kTimes },
        { ClassIdOf<CGameCtnMediaBlockTimeSpeed>, kTimeSpeeds },
        { ClassIdOf<CGameCtnMediaBlockGhost>, kGhosts },
        { ClassIdOf<CGameCtnMediaBlockCameraEffect>, kCameraEffects },
        { ClassIdOf<CGameCtnMediaBlockBulletFx_Deprecated>, kDeprecated },
        { ClassIdOf<CGameCtnMediaBlockCharVis_Deprecated>, kDeprecated },
    };
    for (const auto& [classId, bucket] : kBuckets)
        if (block.IsKindOf(classId)) return bucket;
    return kOthers;
}

// Rebuilds the buckets from the current tracks, and must run again when tracks or blocks change.
// It installs nothing, but uninstalls blocks that have gone.
void CGameCtnMediaClipPlayer::CollectBlocks()
{
    // The old list holds references, so removed blocks stay alive until they are uninstalled
    // below.
    const CBlocks before = std::exchange(m_CollectedBlocks, {});
    for (CBlocks& bucket : m_Buckets) bucket.clear();
    const auto collect = [this](const CGameCtnMediaTrack& track) {
        for (const auto& block : track.Blocks) {
            // Only the last block of the track may go on after its end. Earlier blocks must still
            // make way for the next one.
            block->KeepPlaying = track.IsKeepPlaying && block == track.Blocks.back();
            m_CollectedBlocks.push_back(block);
            m_Buckets[GetBucket(*block)].push_back(block);
        }
    };
    for (const auto& track : EdMediaTracks) collect(*track);
    // Sets the editor's ghosts aside, so that the clip's tracks start with an empty ghost bucket.
    // With the ghosts A and B in the clip and C in the editor, the bucket ends up as A, B, C,
    // which are numbers 1, 2 and 3.
    m_Buckets[kEdGhosts] = std::exchange(m_Buckets[kGhosts], {});
    if (Clip)
        for (const auto& track : Clip->Tracks) collect(*track);
    // The ghosts of the clip come before those of the editor, so that they have the same numbers as when the clip plays
    // alone.
    m_Buckets[kGhosts].insert(m_Buckets[kGhosts].end(), m_Buckets[kEdGhosts].begin(), m_Buckets[kEdGhosts].end());
    // Uninstalls the blocks that are in none of the tracks any more.
    std::unordered_set<const CMwNod*> blocks;
    for (const auto& block : m_CollectedBlocks) blocks.insert(block.Get());
    for (const auto& block : before)
        if (!blocks.contains(block.Get())) Uninstall(*block);
    ChooseLocalPlayerGhost();
}

// Must run again whenever the ghost bucket changes, since the number in the clip refers to a place
// in that bucket.
void CGameCtnMediaClipPlayer::ChooseLocalPlayerGhost()
{
    const CBlocks& ghosts = m_Buckets[kGhosts];
    if (!Clip || Clip->LocalPlayerGhostId == CGameCtnMediaClip::kNone) {
        // LocalPlayerGameMobilId stays, so an id given from outside still names the local player.
        LocalPlayerGhost = nullptr;
        return;
    }
    // This is a reference, so the corrections below change the clip itself. With three ghosts, 7
    // becomes 0, which like 1 means the first ghost, while 3 means the last. Without ghosts the
    // number becomes kNone, and later calls choose no ghost until it is set again.
    u32& id = Clip->LocalPlayerGhostId;
    if (id > ghosts.size()) id = 0;
    if (ghosts.empty()) id = CGameCtnMediaClip::kNone;
    LocalPlayerGhost =
        ghosts.empty() ? nullptr : static_cast<CGameCtnMediaBlockGhost&>(*ghosts[std::max(id, 1u) - 1]).GetSceneGhost();
    // A ghost that is in the scene takes the place of the id from outside. If it is not there yet,
    // the id remains in use.
    if (LocalPlayerGhost) LocalPlayerGameMobilId = kNone;
}

void CGameCtnMediaClipPlayer::Show(CGameCtnMediaClip* clip, float speed, u32 localPlayerMobilId)
{
    // Comes before SetClip, because it clears the ghost that SetClip may choose.
    SetLocalPlayerGameMobilId(localPlayerMobilId);
    SetClip(clip);
    Start();
    // Comes last, because Start sets the speed to 0.
    SetPlaySpeed(speed);
}

void CGameCtnMediaClipPlayer::Start()
{
    ResetTimeToStart();
    m_PlaySpeed = 0;
    CGameCtnMediaContext* const owner = m_Context.Owner.Get();
    // Start may run again while blocks are installed; the overlay zone must not be added a second
    // time, as UninstallAll removes it once.
    if (!m_AreBlocksInstalled && owner && owner->Viewport)
        owner->Viewport->AddOverlayZone(*m_Context.Scene2d->GetZone(), 3);
    CollectBlocks();
    // Blocks may have been detached since they were listed. Without this, attaching them again
    // would list them twice.
    ForgetDetached();
    for (const auto& block : m_CollectedBlocks) {
        Attach(*block);
        block->Install();
    }
    ChooseLocalPlayerGhost(); // again, because the blocks may have brought the ghost into the scene
    // Must be set before ApplyRest, which otherwise returns at once.
    m_AreBlocksInstalled = true;
    // The first picture is shown without moving time on.
    m_DeltaTime = 0;
    BeginFrame();
    UpdateGhosts();
    ApplyRest();
}

void CGameCtnMediaClipPlayer::UninstallAll()
{
    if (!m_AreBlocksInstalled) return;
    // Cleared first, so that a call made while blocks are being uninstalled returns at once.
    m_AreBlocksInstalled = false;
    // The local list keeps the blocks alive until each one is uninstalled.
    const CBlocks blocks = std::exchange(m_CollectedBlocks, {});
    for (CBlocks& bucket : m_Buckets) bucket.clear();
    for (const auto& block : blocks) Uninstall(*block);
    if (m_Context.Owner && m_Context.Owner->AudioPort) m_Context.Owner->AudioPort->IsSceneMuted = false;
    if (m_Context.Owner && m_Context.Owner->Viewport) {
        m_Context.Owner->Viewport->RemoveOverlayZone(*m_Context.Scene2d->GetZone());
        SetStereoSeparationForced(false);
    }
    SetLocalPlayerGameMobilId(kNone);
    m_Context.LocalPlayerEntry = nullptr;
}

void CGameCtnMediaClipPlayer::SetStereoSeparationForced(bool isForced)
{
    // Callers must make sure that there is an owner with a viewport and, if `isForced`, a clip.
    // Without `isForced` the clip is not read and may be null.
    m_Context.Owner->Viewport->Stereo.SetStereoSeparation(isForced, isForced ? Clip->StereoSepMax : 0);
}

void CGameCtnMediaClipPlayer::SetTimeFromOutside(float time)
{
    // Must be worked out before m_Time changes. Going from 10 to 10.05 is a step of 0.05, a jump
    // to 30 counts as 0.2, and a jump back to 5 as 0.
    m_StepFromOutside = ClampReal(time - GetTime(), 0, 0.2f);
    m_Time = time;
}

void CGameCtnMediaClipPlayer::SetPlaySpeed(float speed)
{
    m_PlaySpeed = speed;
    m_Context.CameraMaster->RestartGlobalEffects();
}

void CGameCtnMediaClipPlayer::Stop()
{
    m_Context.CameraMaster->Shutdown();
    m_PlaySpeed = 0;
}

CGameCtnMediaClipPlayer::SMoment CGameCtnMediaClipPlayer::GetTimeMsAndStep() const
{
    const float time = m_Context.CurrentTime + (Clip ? Clip->GameTimeAtStart : 0);
    // The time is in milliseconds, but the step is in seconds: a CurrentTime of 2 with a
    // GameTimeAtStart of 12.5 gives 14500. The limits matter because converting a negative or too
    // large float to u64 is undefined.
    return { u64(ClampReal(time * 1000, 0, 1e18f)), GetSpeed() * m_DeltaTime };
}

void CGameCtnMediaClipPlayer::Update(float dt)
{
    const CMwNodRef<CGameCtnMediaClipPlayer> held = this; // the callback may release the clip player
    m_DeltaTime = dt;
    if (AutoAdvance) {
        m_Time += double(dt) * GetSpeed();
        // While time runs past the end, this happens at every update, not just once. A paused clip
        // does not call back.
        if (m_PlaySpeed > 0.00001f && m_Time >= m_EndTime && m_EndCallback.Function) m_EndCallback();
    }
    // Checked after the callback, which may have uninstalled the blocks.
    if (m_AreBlocksInstalled) BeginFrame();
}

void CGameCtnMediaClipPlayer::BeginFrame()
{
    // Blocks set these values anew in each frame. Otherwise the shot of a block that has ended
    // would stay.
    m_Context.HasCameraShot = m_Context.HasFocus = false;
    m_Context.CameraOffset = m_Context.CameraAngles = {};
    m_Context.LocalPlayerEntry = FindLocalPlayerEntry();

    CPlugAudioBalance& balance = *m_Context.AudioBalance;
    balance.SetDefaultValues();
    balance.AttackDuration = balance.ReleaseDuration = 0.02f;
    // At 0.02 seconds a frame this is 0.1, and at 0.1 seconds a frame it is 0.2.
    balance.SustainDuration = std::max(0.1f, 2 * m_DeltaTime); // long enough to last until the next frame
    balance.IsAbsolute = false;

    const CGameCtnMediaContext* const owner = m_Context.Owner.Get();
    if (Clip && owner && owner->Viewport && (owner->IsShooting || owner->IsEditing)) SetStereoSeparationForced(true);

    // These are the values for a frame in which no block changes the time or its speed.
    m_Context.CurrentTime = GetTime();
    m_Context.TimeSpeed = 1;
    const SMediaBlockTime time = { GetTime(), m_PlaySpeed, m_PlaySpeed * m_DeltaTime };
    ApplyBucket(kTimeSpeeds, time);
    ApplyBucket(kTimes, time);
}

static bool IsInRange(const CGameCtnMediaBlock& block, float time)
{
    // Both ends belong to the range, so at time 5 a block from 0 to 5 and one from 5 to 8 are both
    // on.
    return time >= block.GetStart() && (time <= block.GetEnd() || block.KeepPlaying);
}

// Switches off the blocks that must not be on at this time. Other blocks are switched on only afterwards, because a new
// block may control the same thing as a former one.
template <class F> void CGameCtnMediaClipPlayer::SwitchOffOutOfRange(const CBlocks& blocks, F isInRange) const
{
    for (const auto& block : blocks)
        if (IsInstalledHere(*block) && !isInRange(*block)) block->SwitchOff();
}

void CGameCtnMediaClipPlayer::ApplyBucket(EBucket bucket, SMediaBlockTime time)
{
    const float now = time.Time;
    // A block with an offset runs that much later. At time 10 with an offset of 3, it is tested
    // and applied at 7, so a block from 6 to 8 is on.
    const auto isInRange = [now](const CGameCtnMediaBlock& block) { return IsInRange(block, now - block.TimeOffset); };
    const CBlocks& blocks = m_Buckets[bucket];
    SwitchOffOutOfRange(blocks, isInRange);
    for (u32 i = 0; i < blocks.size(); ++i) { // scripts of blocks may change the list
        // The reference keeps the block alive even if a script takes it out of the list.
        const CMwNodRef<CGameCtnMediaBlock> block = blocks[i];
        if (!IsInstalledHere(*block) || !isInRange(*block)) continue;
        time.Time = now - block->TimeOffset;
        block->SwitchOn();
        m_Context.Applied = block.Get();
        block->Apply(time);
    }
}

// Shows the ghosts at the game time that the clip sets, not at the clip's own time. Ghosts move on also while they are
// not seen.
void CGameCtnMediaClipPlayer::ApplyGhosts(EBucket bucket, const SMediaBlockTime& time)
{
    // Whether a ghost is seen depends on the clip's own time, but its pose on `time`. If the clip
    // is at 4 and the game time at 2, a block from 3 to 6 is on and shows the ghost at 2.
    const auto isInRange = [this](const CGameCtnMediaBlock& block) { return IsInRange(block, GetTime()); };
    const CBlocks& blocks = m_Buckets[bucket];
    SwitchOffOutOfRange(blocks, isInRange);
    for (u32 i = 0; i < blocks.size(); ++i) {
        const CMwNodRef<CGameCtnMediaBlock> block = blocks[i];
        if (!IsInstalledHere(*block)) continue;
        if (isInRange(*block)) block->SwitchOn();
        block->Apply(time);
    }
}

void CGameCtnMediaClipPlayer::UpdateGhosts()
{
    // Reads the CurrentTime that BeginFrame has set for this frame, so it must run after it.
    const SMediaBlockTime time = { m_Context.CurrentTime, GetSpeed(), GetSpeed() * m_DeltaTime };
    for (const EBucket bucket : { kDeprecated, kGhosts, kEdGhosts }) ApplyGhosts(bucket, time);
}

void CGameCtnMediaClipPlayer::ApplyRest()
{
    if (!m_AreBlocksInstalled) return;
    const SMediaBlockTime time = { GetTime(), GetSpeed(), GetSpeed() * m_DeltaTime };
    ApplyBucket(kOthers, time);
    ApplyBucket(kCameraEffects, time);
    // Waits for both buckets, since blocks in either may still set the shot, the focus or the
    // offsets.
    if (m_Context.HasCameraShot) AddFocusAndOffsetToShot();
    if (m_Context.Owner && m_Context.Owner->AudioPort)
        m_Context.Owner->AudioPort->TriggerBalance(m_Context.AudioBalance.Get());
}

bool CGameCtnMediaClipPlayer::ChangeView(SGameCameraState* view) const
{
    // Without a shot the view keeps its own camera, but the global effects are applied to it all
    // the same. The result tells whether the clip supplied the shot.
    if (m_Context.HasCameraShot) *view = m_Context.CameraShot;
    m_Context.CameraMaster->ApplyGlobalEffects(view);
    return m_Context.HasCameraShot;
}

void CGameCtnMediaClipPlayer::AddFocusAndOffsetToShot()
{
    SCameraDesc& shot = m_Context.CameraShot.Desc;
    if (m_Context.HasFocus) {
        shot.Lens.DofFocusZ = m_Context.DofFocusZ;
        shot.Lens.DofLensSize = m_Context.DofLensSize;
    }
    // The offset is added as it is, not turned with the shot. The sum is kept in the shot itself,
    // so this may run only once after the shot is set.
    shot.Location.Transl += m_Context.CameraOffset;
    const GmVec3 angles = m_Context.CameraAngles;
    // Refers only to the rotation, so the turn leaves the position as set above.
    GmMat3& rotation = shot.Location;
    rotation.MultRight(GmMat3().SetFromQuat(GmQuat().SetFromEuler(angles.y, angles.x, angles.z)));
}

// Index 0 is the local player, and ghosts count from 1. With two ghosts, 2 is the last one and 3
// gives kNone, as does a ghost that is not in the scene.
u32 CGameCtnMediaClipPlayer::EntryIdOfGhostIndex(u32 index) const
{
    if (index == 0) return LocalPlayerGhost ? LocalPlayerGhost->GameMobilId : LocalPlayerGameMobilId;
    const CBlocks& ghosts = m_Buckets[kGhosts];
    if (index > ghosts.size()) return kNone;
    const CGameMobil* const ghost = static_cast<CGameCtnMediaBlockGhost&>(*ghosts[index - 1]).GetSceneGhost();
    return ghost ? ghost->GameMobilId : kNone;
}

CGameMobil* CGameCtnMediaClipPlayer::FindEntryOfGhostIndex(u32 index) const
{
    const CGameCtnMediaContext* const owner = m_Context.Owner.Get();
    return owner && owner->GameScene ? owner->GameScene->FindGameMobil(EntryIdOfGhostIndex(index)) : nullptr;
}

u32 CGameCtnMediaClipPlayer::PrevGhostIndex(u32 index, bool noWrap) const
{
    const u32 count = u32(m_Buckets[kGhosts].size());
    // With three ghosts, 2 leads to 1, and 0 to 3, or to kNone if `noWrap`. An index that is too
    // high, such as 9 or kNone, leads to the last ghost.
    return index > 0 ? std::min(index - 1, count) : noWrap ? kNone : count;
}

u32 CGameCtnMediaClipPlayer::NextGhostIndex(u32 index, bool noWrap) const
{
    const u32 count = u32(m_Buckets[kGhosts].size());
    return index + 1 <= count ? index + 1 : noWrap ? kNone : 0; // after kNone comes 0, the local player
}
