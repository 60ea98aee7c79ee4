#include "game/clips/run_clips.h"

#include "core/log.h"
#include "core/text/format.h"
#include "core/text/i18n.h"
#include "game/clips/blocks/ghost.h"
#include "game/clips/blocks/time.h"
#include "game/clips/cameras/camera_game.h"
#include "system/archive_nod.h"

#include <algorithm>
#include <cfloat>

static CFastStringInt Translate(std::u16string_view text)
{
    return CFastStringInt(CClassicI18n::s_Instance.Translate(text));
}

CFastStringInt GetGhostTrackName(const CFastStringInt& playerName)
{
    return FormatArgs(Translate(u"Ghost:%1"), { playerName });
}

static CMwNodRef<CGameCtnMediaTrack> MakeTrack(CFastStringInt name, CGameCtnMediaBlock& block)
{
    const CMwNodRef<CGameCtnMediaTrack> track = new CGameCtnMediaTrack;
    track->Name = std::move(name);
    track->InsertBlock(0, block);
    return track;
}

CMwNodRef<CGameCtnMediaTrack> CreateGhostTrack(const SMediaRun& run, float startTime, float endLimit,
                                               SMediaRunLook look)
{
    if (!run.Ghost || !(run.Duration > 0)) return nullptr;
    const CMwNodRef<CGameCtnMediaBlockGhost> block = new CGameCtnMediaBlockGhost;
    block->GhostModel = run.Ghost;
    block->StartTime = startTime + run.Start;
    block->EndTime = startTime + run.Start + run.Duration;
    if (endLimit > 0) block->EndTime = std::min(block->EndTime, endLimit);
    block->HideWhenInactive = look.HideWhenInactive;
    block->SkinFlag = look.SkinFlag;
    return MakeTrack(GetGhostTrackName(run.PlayerName), *block);
}

static void AddTimeTrack(CGameCtnMediaClip& clip, float duration)
{
    const CMwNodRef<CGameCtnMediaBlockTime> time = new CGameCtnMediaBlockTime;
    time->Keys.Keys = { { 0, 0, 1 }, { duration, duration, 1 } };
    clip.AddTrack(MakeTrack(Translate(u"|MediaTrack|Time"), *time).Get());
}

static CGameCtnMediaBlockCameraGame& AddCameraTrack(CGameCtnMediaClip& clip, float duration)
{
    const CMwNodRef<CGameCtnMediaBlockCameraGame> camera = new CGameCtnMediaBlockCameraGame;
    camera->EndTime = duration;
    clip.AddTrack(MakeTrack(Translate(u"|MediaTrack|Camera"), *camera).Get());
    return *camera;
}

CMwNodRef<CGameCtnMediaClip> CreateClipFromGhosts(std::span<const SMediaRun> runs, SMediaClipParts parts,
                                                  SMediaRunLook look)
{
    if (runs.empty()) return nullptr;
    const float duration = runs[0].Duration;
    const CMwNodRef<CGameCtnMediaClip> clip = new CGameCtnMediaClip;
    if (parts.WithTime) AddTimeTrack(*clip, duration);
    if (parts.WithCamera) AddCameraTrack(*clip, duration);
    for (const SMediaRun& run : runs) clip->AddTrack(CreateGhostTrack(run, 0, duration, look).Get());
    clip->LocalPlayerGhostId = 0;
    clip->SortTracks();
    return clip;
}

// Its ghosts stay those of the original: nobody changes what was recorded.
static CMwNodRef<CGameCtnMediaClip> CopyClip(CGameCtnMediaClip& clip)
{
    std::vector<CMwNod*> ghosts;
    for (CGameCtnMediaBlock* block : clip.CollectBlocksOfKind(ClassIdOf<CGameCtnMediaBlockGhost>))
        if (CMwNod* const ghost = static_cast<CGameCtnMediaBlockGhost*>(block)->GhostModel.Nod())
            ghosts.push_back(ghost);
    return CloneNodViaArchive(clip, ghosts);
}

// How many bytes its copy is made of.
static size_t GetCopySize(CGameCtnMediaClip& clip)
{
    struct CSizeArchive : CSystemArchiveNod {
        using CSystemArchiveNod::CSystemArchiveNod;
        void DoNodPtr(CMwNod** nod, u32 expectedClass) override
        {
            if (!*nod || !(*nod)->IsKindOf(ClassIdOf<CGameGhost>)) CSystemArchiveNod::DoNodPtr(nod, expectedClass);
        }
    };
    CClassicBufferMemory copy;
    CSizeArchive(copy, CClassicArchive::Writes, CClassicArchive::E).DoRoot(clip);
    return copy.Bytes.size();
}

static void AddTriggeredClip(CGameCtnMediaClip& whole, CGameCtnMediaClip& triggered, float start, float end)
{
    const bool keepsPlaying = triggered.HasKeepPlayingTrack();
    if (!keepsPlaying) end = std::min(end, triggered.GetBlocksEnd() + start);
    if (!(start < end)) return;
    const CMwNodRef<CGameCtnMediaClip> copy = CopyClip(triggered);
    if (!copy) return;
    copy->CropAll(0, end - start);
    copy->ShiftAll(start);
    copy->ExtendKeepPlayingTracks(end);
    whole.AppendTracksFrom(*copy);
}

// Strangers' runs may come into triggers many thousand times: what no longer fits is left out.
static void AddTriggeredClips(CGameCtnMediaClip& whole, const SMediaReplay& replay)
{
    CFileBudget copies(0, 64 << 20);
    const auto& clips = replay.Group->Clips;
    std::vector<size_t> sizes(clips.size()); // 0: not known yet
    for (size_t i = 0; i < replay.Hits.size(); ++i) {
        const auto [time, index] = replay.Hits[i];
        if (index >= clips.size()) continue;
        if (sizes[index] == 0) sizes[index] = GetCopySize(*clips[index]);
        if (!copies.Take(sizes[index]))
            return Log("A replay triggers more clips than fit: the last ones are left out.");
        const float next = i + 1 < replay.Hits.size() ? replay.Hits[i + 1].Time : FLT_MAX;
        AddTriggeredClip(whole, *clips[index], time, std::min(next, replay.Duration));
    }
}

CMwNodRef<CGameCtnMediaClip> CreateClipFromReplay(const SMediaReplay& replay, SMediaClipParts parts)
{
    const CMwNodRef<CGameCtnMediaClip> clip = new CGameCtnMediaClip;
    if (parts.WithTime) AddTimeTrack(*clip, replay.Duration);
    if (parts.WithCamera && !replay.Runs.empty()) {
        CGameCtnMediaBlockCameraGame& camera = AddCameraTrack(*clip, replay.Duration);
        if (!parts.WithTime && replay.LocalRun < replay.Runs.size()) camera.GhostId = replay.LocalRun + 1;
    }
    if (replay.Group) AddTriggeredClips(*clip, replay);
    for (const SMediaRun& run : replay.Runs) clip->AddTrack(CreateGhostTrack(run, 0, replay.Duration).Get());
    for (const auto& track : clip->Tracks) track->IsKeepPlaying = false;
    if (!replay.Runs.empty()) clip->LocalPlayerGhostId = 0;
    clip->SortTracks();
    return clip;
}
