/*
 * Turns a saved replay into a clip that can be played. GetReplayClip converts the ghosts to runs,
 * picks the run that the replay follows, and chooses a group of clips from the map.
 * FindTriggerHits then compares the path of that run with the triggers of the group.
 * CreateClipFromReplay builds the clip from the result. Samples count in milliseconds, clips in
 * seconds, so times are converted here.
 */
#include "game/clips/replay_clip.h"

#include "game/current_game.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "game/players/player_info.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/replays/replay_record.h"

#include <algorithm>

constexpr float kSecondsPerMs = 0.001f;

SMediaRun MakeMediaRun(CGameCtnGhost& ghost)
{
    const SGhostSamples& samples = ghost.GetSamples();
    // Without samples there is no start time to convert, so the run begins at 0.
    const u32 start = samples.GetCount() != 0 ? samples.GetStartTime() : 0;
    return { &ghost, ghost.Driver.Nickname, float(start) * kSecondsPerMs,
             float(samples.GetDuration()) * kSecondsPerMs };
}

std::vector<SMediaTriggerHit> FindTriggerHits(const CGameCtnMediaClipGroup& group, const SGhostSamples& samples,
                                              const CMapGrid& map)
{
    std::vector<SMediaPathPoint> path(samples.GetCount());
    // A repeated sample takes the position of the point before it, so the path must be filled from
    // front to back, and sample 0 must not be a repeated one.
    for (u32 i = 0; i < path.size(); ++i)
        path[i] = { float(samples.GetTime(i)) * kSecondsPerMs,
                    samples.IsRepeated(i) ? path[i - 1].Position : samples.GetPosition(i) };
    u32 elsewhere = group.kNone;
    // Looks for a clip that has tracks but no cells in its trigger. If clips 1 and 3 both qualify,
    // the later one, 3, is used.
    for (u32 i = 0; i < group.Clips.size(); ++i) {
        const bool isNew = group.Clips[i]->Tracks.empty();
        if (i != group.ExcludedClipIndex && group.Triggers[i].Coords.empty() && !isNew) elsewhere = i;
    }
    return FindTriggerHits(group.Triggers, path, map.GetCellGeometry(), map.GetSize(), group.ExcludedClipIndex,
                           elsewhere);
}

CMwNodRef<CGameCtnMediaClip> GetReplayClip(CGameCtnReplayRecord& replay, SMediaClipParts parts)
{
    // This is the replay's clip itself and not a copy, and `parts` has no effect on it.
    if (replay.Clip) return replay.Clip;
    SMediaReplay media{ .Duration = float(replay.GetDuration()) * kSecondsPerMs };
    for (const auto& ghost : replay.Ghosts) media.Runs.push_back(MakeMediaRun(*ghost));
    if (const CGamePlayerInfo* const local = CurrentGame().LocalPlayer.Get()) {
        CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
        const auto isLocal = [&](const auto& ghost) {
            const CFastString& login = ghost->Driver.Login;
            return login == local->GetLogin() || (profile && profile->EnsureAccountSettings().IsOwnLogin(login));
        };
        // Chooses the earliest run of the local player, or of all players if the local player has none. A player can
        // have several, because one who watches the others for a while starts a new run afterwards.
        const auto getOrder = [&](const auto& ghost) {
            const u32 start = ghost->GetSamples().GetStartTime();
            // False sorts before true, so runs of the local player come first. With local runs
            // from 9000 and 4000 and another player's from 0, the run from 4000 wins.
            return std::pair(start == CGameGhost::kNone || !isLocal(ghost), start);
        };
        media.LocalRun = u32(std::ranges::min_element(replay.Ghosts, {}, getOrder) - replay.Ghosts.begin());
    }
    if (const CGameCtnChallenge* const map = replay.Ghosts.empty() ? nullptr : replay.GetChallenge()) {
        // The clips for the end of the race are preferred, but a group without tracks would show
        // nothing.
        const bool hasEndRace = map->ClipGroupEndRace && map->ClipGroupEndRace->HasTracks();
        media.Group = hasEndRace ? map->ClipGroupEndRace.Get() : map->ClipGroupInGame.Get();
        if (media.Group && !map->Grid) return nullptr;
        // LocalRun keeps its large default value if there is no local player. Then the first ghost
        // leads.
        const u32 leader = media.LocalRun < replay.Ghosts.size() ? media.LocalRun : 0;
        if (media.Group) media.Hits = FindTriggerHits(*media.Group, replay.Ghosts[leader]->GetSamples(), *map->Grid);
    }
    return CreateClipFromReplay(media, parts);
}
