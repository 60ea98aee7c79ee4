#include "game/clips/run_clips.h"

#include "core/log.h"
#include "core/text/format.h"
#include "core/text/i18n.h"
#include "game/clips/blocks/ghost.h"
#include "game/clips/blocks/shoot.h"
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

CMwNodRef<CGameCtnMediaTrack> CreateGhostTrack(const SMediaRun& run, float raceStart, float endLimit,
                                               SMediaRunLook look)
{
    if (!run.Ghost || !(run.Duration > 0)) return nullptr;
    const CMwNodRef<CGameCtnMediaBlockGhost> block = new CGameCtnMediaBlockGhost;
    block->GhostModel = run.Ghost;
    block->StartTime = raceStart + run.StartInRace;
    block->EndTime = raceStart + run.StartInRace + run.Duration;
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
    float duration = 0;
    for (const SMediaRun& run : runs) duration = std::max(duration, run.StartInRace + run.Duration);
    const CMwNodRef<CGameCtnMediaClip> clip = new CGameCtnMediaClip;
    if (parts.WithTimeControl) AddTimeTrack(*clip, duration);
    if (parts.WithCamera) AddCameraTrack(*clip, duration);
    for (const SMediaRun& run : runs) clip->AddTrack(CreateGhostTrack(run, 0, duration, look).Get());
    clip->LocalPlayerGhostId = 0;
    clip->SortTracks();
    return clip;
}

CMwNodRef<CGameCtnMediaClip> CopyClip(CGameCtnMediaClip& clip)
{
    std::vector<CMwNod*> ghosts;
    for (CGameCtnMediaBlockGhost* const block : clip.CollectGhostBlocks())
        if (CMwNod* const ghost = block->GhostModel.Nod()) ghosts.push_back(ghost);
    return CloneNodViaArchive(clip, ghosts);
}

// Returns how many bytes CopyClip copies.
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

// `film` refers to players by numbers: 0 is the local player, then follow the ghosts of `film`, then the runs of the
// replay, beginning with the run that the replay follows. Returns, for each of these numbers, the number that the same
// player has in `whole` once `film` is a part of `whole`.
static std::vector<s32> NumberGhosts(const CGameCtnMediaClip& whole, const CGameCtnMediaClip& film, u32 runCount)
{
    const s32 shown = s32(whole.CollectGhostBlocks().size()), own = s32(film.CollectGhostBlocks().size());
    const s32 local = s32(std::max(whole.LocalPlayerGhostId, 1u));
    std::vector<s32> numbers = { 0 };
    for (s32 i = 1; i <= own; ++i) numbers.push_back(shown + i);
    if (runCount > 0) numbers.push_back(local);
    for (s32 run = 1; run <= s32(runCount); ++run)
        if (run != local) numbers.push_back(run);
    return numbers;
}

// `film` is a copy of a clip of the map, and becomes a part of the replay's clip. Removes its blocks that set the time
// of the game or mark parts for a video, because the replay decides both itself. Marks its ghosts, because they have
// not driven in the replay.
static void LeaveTheReplayItsOwn(CGameCtnMediaClip& film)
{
    for (CGameCtnMediaBlockGhost* const ghost : film.CollectGhostBlocks()) ghost->IsFromMapClip = true;
    for (const auto& track : film.Tracks)
        std::erase_if(track->Blocks, [](const auto& block) {
            return block->IsKindOf(ClassIdOf<CGameCtnMediaBlockShoot>) ||
                   block->IsKindOf(ClassIdOf<CGameCtnMediaBlockTime>);
        });
    std::erase_if(film.Tracks, [](const auto& track) { return track->Blocks.empty(); });
}

static void AddFilm(CGameCtnMediaClip& whole, CGameCtnMediaClip& film, u32 runCount, float start, float end)
{
    const bool keepsPlaying = film.HasKeepPlayingTrack();
    if (!keepsPlaying) end = std::min(end, film.GetBlocksEnd() + start);
    if (!(start < end)) return;
    const CMwNodRef<CGameCtnMediaClip> copy = CopyClip(film);
    if (!copy) return;
    copy->RenumberGhosts(NumberGhosts(whole, *copy, runCount));
    copy->CropAll(0, end - start);
    copy->ShiftAll(start);
    copy->ExtendKeepPlayingTracks(end);
    LeaveTheReplayItsOwn(*copy);
    whole.AppendTracksFrom(*copy);
}

// Adds copies of the map's clips to `whole`. The clip that needs no trigger begins with the replay. The other clips
// begin when the run enters their triggers: `replay.Hits` holds these moments. In a replay from a stranger, there may
// be many thousands, so the last copies are left out if all together take too much memory.
static void AddFilms(CGameCtnMediaClip& whole, const SMediaReplay& replay, u32 runCount)
{
    CFileBudget copies(0, 64 << 20);
    const auto& clips = replay.Group->Clips;
    if (replay.Group->ExcludedClipIndex < clips.size())
        AddFilm(whole, *clips[replay.Group->ExcludedClipIndex], runCount, 0, replay.Duration);
    std::vector<SMediaTriggerHit> hits = replay.Hits;
    // A clip without tracks shows nothing, so it must not end the clip before it.
    std::erase_if(
        hits, [&](const SMediaTriggerHit& hit) { return hit.Clip >= clips.size() || clips[hit.Clip]->Tracks.empty(); });
    const auto repeated = std::ranges::unique(hits, {}, &SMediaTriggerHit::Clip);
    hits.erase(repeated.begin(), repeated.end());
    std::vector<size_t> sizes(clips.size()); // the size of each clip's copy; 0 while it is not known yet
    for (size_t i = 0; i < hits.size(); ++i) {
        const auto [time, index] = hits[i];
        if (sizes[index] == 0) sizes[index] = GetCopySize(*clips[index]);
        if (!copies.Take(sizes[index])) return Log("A replay triggers too many clips: the last ones are left out.");
        const float next = i + 1 < hits.size() ? hits[i + 1].Time : FLT_MAX;
        AddFilm(whole, *clips[index], runCount, time, std::min(next, replay.Duration));
    }
}

CMwNodRef<CGameCtnMediaClip> CreateClipFromReplay(const SMediaReplay& replay, SMediaClipParts parts)
{
    const CMwNodRef<CGameCtnMediaClip> clip = new CGameCtnMediaClip;
    // The number of runs that can be seen. Their ghosts come before those of the map's clips, because cameras refer to
    // ghosts by number.
    u32 runCount = 0;
    if (!replay.Runs.empty()) clip->LocalPlayerGhostId = 0;
    for (u32 i = 0; i < replay.Runs.size(); ++i) {
        const CMwNodRef<CGameCtnMediaTrack> track = CreateGhostTrack(replay.Runs[i], 0, replay.Duration);
        if (track) ++runCount;
        if (track && i == replay.LocalRun) clip->LocalPlayerGhostId = runCount;
        clip->AddTrack(track.Get());
    }
    if (parts.WithTimeControl) AddTimeTrack(*clip, replay.Duration);
    if (parts.WithCamera && !replay.Runs.empty()) {
        CGameCtnMediaBlockCameraGame& camera = AddCameraTrack(*clip, replay.Duration);
        if (!parts.WithTimeControl) camera.GhostId = clip->LocalPlayerGhostId;
    }
    if (replay.Group) AddFilms(*clip, replay, runCount);
    for (const auto& track : clip->Tracks) track->IsKeepPlaying = false;
    clip->SortTracks();
    return clip;
}
