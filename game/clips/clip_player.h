#pragma once

#include "core/gm/gm_2d.h"
#include "game/clips/block_context.h"
#include "game/clips/clip.h"

#include <array>

// Plays a clip, and the tracks that an editor adds, in a scene of the game. The owner of the clip player calls Update,
// UpdateGhosts and ApplyRest in each frame, and can do other work between these calls.
class CGameCtnMediaClipPlayer : public CMwNod {
    MW_CLASS(CGameCtnMediaClipPlayer, CMwNod)

    static constexpr u32 kNone = 0xFFFFFFFF;

    CGameCtnMediaClipPlayer();
    ~CGameCtnMediaClipPlayer() override;

    void SetMediaContext(CGameCtnMediaContext* context) { m_Context.Owner = context; }
    void SetViewportRect(const GmRect& rect); // a part of the screen, which reaches from -1 to 1
    void SetClip(CGameCtnMediaClip* clip);
    void SetEndTime(float time) { m_EndTime = time; }
    // While the clip plays forwards and AutoAdvance is set, the callback is called in each frame from the end of the
    // clip on. The callback may stop or release the clip player.
    void SetEndCallback(SMwBoundMethod<void> callback) { m_EndCallback = callback; }
    void SetLocalPlayerGameMobilId(u32 id);

    void AttachContextToClip(const CGameCtnMediaClip& clip);
    void DetachContextFromClip(const CGameCtnMediaClip& clip);
    void AddEdMediaTrack(CGameCtnMediaTrack& track);
    void DetachEdMediaTracks();
    const CFastBuffer<CMwNodRef<CGameCtnMediaTrack>>& GetEdMediaTracks() const { return EdMediaTracks; }
    // Functions for editors, which change tracks while the clip plays.
    void InstallTrackBlocks(const CGameCtnMediaTrack& track);
    void InstallBlockAndCollect(CGameCtnMediaBlock& block);
    void CollectBlocks();

    // Installs the clip and plays it from its start. `localPlayerMobilId` is the mobil of the local player, unless the
    // clip names a ghost for that.
    void Show(CGameCtnMediaClip* clip, float speed, u32 localPlayerMobilId = kNone);
    void Start(); // installs the blocks, with the clip paused at its start
    void UninstallAll();
    bool AreBlocksInstalled() const { return m_AreBlocksInstalled; }

    void Update(float dt);
    void UpdateGhosts();
    void ApplyRest();
    // Changes `view` to what the camera of the clip shows, if the clip has a camera now. Shakes `view` if a block of
    // the clip shakes the camera. Returns false if the clip has no camera now.
    bool ChangeView(SGameCameraState* view) const;

    float GetTime() const { return float(m_Time); }
    void SetTimeFromOutside(float time);
    void ResetTimeToStart() { m_Time = Clip ? Clip->PlayStartTime : 0; }
    // Returns how far SetTimeFromOutside has just moved the clip on, in seconds: 0.2 at most, and 0 for a step back.
    float GetStepFromOutside() const { return m_StepFromOutside; }
    void SetPlaySpeedRaw(float speed) { m_PlaySpeed = speed; }
    void SetPlaySpeed(float speed); // also restarts the camera effects
    void Stop();
    bool IsPlaying() const { return m_PlaySpeed != 0; } // also true while the clip plays backwards
    struct SMoment {
        u64 GameTimeMs;
        float ScaledDelta;
    };
    SMoment GetTimeMsAndStep() const; // the game time that is shown, and the length of the last step in seconds

    SMediaBlockContext& GetBlockContext() { return m_Context; }

    // Returns the GameMobilId of a player, or kNone. Here and below, index 0 is the local player, 1 the first ghost
    // block, 2 the second one, and so on.
    u32 EntryIdOfGhostIndex(u32 index) const;
    CGameMobil* FindEntryOfGhostIndex(u32 index) const;
    CGameMobil* FindLocalPlayerEntry() const { return FindEntryOfGhostIndex(0); }
    u32 PrevGhostIndex(u32 index, bool noWrap) const;
    u32 NextGhostIndex(u32 index, bool noWrap) const;

    bool AutoAdvance = true; // if true, Update() moves the time on

private:
    enum EBucket { kTimeSpeeds, kTimes, kDeprecated, kGhosts, kEdGhosts, kOthers, kCameraEffects, kBucketCount };
    using CBlocks = std::vector<CMwNodRef<CGameCtnMediaBlock>>;
    static EBucket GetBucket(const CGameCtnMediaBlock& block);
    CScene2d* GetScene2d() const;

    // Returns false if another clip player has taken over the block.
    bool IsAttached(const CGameCtnMediaBlock& block) const { return block.GetContext() == &m_Context; }
    void Attach(CGameCtnMediaBlock& block);
    void Detach(CGameCtnMediaBlock& block) const;
    void Uninstall(CGameCtnMediaBlock& block) const;
    void ForgetDetached();
    void ChooseLocalPlayerGhost();
    float ComputeEndTime() const;
    float GetSpeed() const { return m_PlaySpeed * m_Context.TimeSpeed; }

    void BeginFrame();
    bool IsInstalledHere(const CGameCtnMediaBlock& block) const { return block.GetIsInstalled() && IsAttached(block); }
    template <class F> void SwitchOffOutOfRange(const CBlocks& blocks, F isInRange) const;
    void ApplyBucket(EBucket bucket, SMediaBlockTime time);
    void ApplyGhosts(EBucket bucket, const SMediaBlockTime& time);
    void AddFocusAndOffsetToShot();
    void SetStereoSeparationForced(bool isForced);

    CMwNodRef<CGameCtnMediaClip> Clip;
    CFastBuffer<CMwNodRef<CGameCtnMediaTrack>> EdMediaTracks;
    u32 LocalPlayerGameMobilId = kNone;
    CMwNodRef<CGameMobil> LocalPlayerGhost; // if set, this is the local player, whatever LocalPlayerGameMobilId says

    SMediaBlockContext m_Context;
    CBlocks m_AttachedBlocks, m_CollectedBlocks;
    std::array<CBlocks, kBucketCount> m_Buckets; // the blocks of each EBucket; lower buckets are applied first
    SMwBoundMethod<void> m_EndCallback;
    bool m_AreBlocksInstalled = false;
    float m_EndTime = 0;
    float m_PlaySpeed = 0;
    double m_Time = 0; // a float would be too coarse after some days: adding the time of a frame would not change it
    float m_DeltaTime = 0, m_StepFromOutside = 0;
};
