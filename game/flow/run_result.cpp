/*
 * Turns the latest run of a player at this machine into lasting data: records in a profile, the
 * author's time of an edited map, or a ghost file. Storage that depends on a finish goes through
 * FindFinishedRun, so a run that broke off leaves nothing there. The storing functions read the
 * current map from the app and do nothing without one, so they have to run before the map is
 * closed.
 */
#include "game/flow/run_result.h"

#include "game/application/flow.h"
#include "game/application/maps/default_ghosts.h"
#include "game/application/maps/running_map.h"
#include "game/application/profiles/local_scores.h"
#include "game/application/replays.h"
#include "game/application/translated.h"
#include "game/editors/editor.h"
#include "game/flow/quick_save.h"
#include "game/local_game.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/map_info_cache.h"
#include "game/menus/dialog_answers.h"
#include "game/players/player_info.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/profile.h"
#include "game/replays/replay_record.h"
#include "game/user_folders.h"
#include "system/archive_nod.h"
#include "system/fids.h"

#include <algorithm>

// Improves the entry that the profile has for this map, and does nothing if there is none. An
// equal time is no record: with a BestTime of 50000, a run of 50000 changes nothing, while 49999
// replaces it.
static void KeepRecord(CGamePlayerProfile& player, const CGameCtnChallengeInfo& map, u32 time)
{
    CGamePlayerProfileChunk_GameScores* const scores = player.GameScores.Get();
    SGamePlayerMapScore* const record = scores ? scores->Maps.Get(map.MapIdent) : nullptr;
    if (!record || time >= record->BestTime) return;
    record->BestTime = time;
    // Keeps the higher medal, so that a new best time cannot take away a medal that the entry
    // already has.
    record->Medal = std::max(record->Medal, u32(map.GetMedalForTime(time)));
    record->IsUnsent = true;
    player.NeedsSave = true;
}

// Returns null if there is no player, no ghost or no finish. A race time of kUnknown marks a run
// that did not reach the finish.
static CMwNodRef<CGameCtnGhost> FindFinishedRun(const CGameCtnApp& app, const CMwNodRef<CGamePlayerInfo>& player)
{
    const CMwNodRef<CGameCtnGhost> run = player ? FindLatestPlayerGhost(app, *player, false) : nullptr;
    return run && run->Result.RaceTime != SGameCtnGhostRaceResult::kUnknown ? run : nullptr;
}

bool HasFinished(const CGameCtnApp& app, const CMwNodRef<CGamePlayerInfo>& player)
{
    return bool(FindFinishedRun(app, player));
}

bool HasAnyLocalPlayerFinished(const CGameCtnApp& app)
{
    return std::ranges::any_of(app.Flow->GetLocalPlayers(),
                               [&](const auto& player) { return HasFinished(app, player.User); });
}

std::optional<SPlaygroundResult> StoreRunResult(CGameCtnApp& app)
{
    const CGameCtnChallenge* const map = app.GetChallenge();
    // Starts with the info that the map carries. The lookup below replaces it, perhaps with null,
    // if its id is not that of the map.
    CMwNodRef<CGameCtnChallengeInfo> info = map ? map->MapInfo : nullptr;
    // Only looks for the id if it must, because another file may hold the same map with other medal times.
    if (map && !(info && info->MapIdent.Id == map->Identifier.Id)) info = MapInfoCache().FindByUid(map->Identifier.Id);
    const ELocalGame kind = app.LocalGame.Kind;
    const bool isRace = IsPlayMode(kind) || HasSeveralPlayers(kind);
    // True if the map came with the replay, and is not in the player's lists.
    const bool isAgainstReplay = !info && kind == kLocalReplayOpponent;
    // A missing info is accepted only in a race against a replay. The loop then returns a time
    // without keeping a record.
    if (!isRace || !map || !map->IsRaceMapType() || (!info && !isAgainstReplay)) return {};
    if (app.GetRunningMap()->AreModelsMissing) return {};

    std::optional<SPlaygroundResult> result;
    for (const auto& [user, profile] : app.Flow->GetLocalPlayers()) {
        const CMwNodRef<CGameCtnGhost> run = FindFinishedRun(app, user);
        if (!run) continue;
        // Without info there is no earlier time or medal to compare with, and nothing for
        // KeepRecord or the refresh below to work on.
        if (!info) return SPlaygroundResult{ {}, kNoScore, run->Result.RaceTime, EMedal::None, EMedal::None };
        // Takes the old best time and medal before anything is updated. If several players have
        // finished, the last one in the list decides the result.
        result = { info, info->BestTime, run->Result.RaceTime, info->Medal, info->Medal };
        if (profile) KeepRecord(*profile, *info, run->Result.RaceTime);
    }
    if (!result) return {};
    // Comes after the loop, so that the records of all players are in their profiles before the
    // info is refreshed.
    UpdateChallengeInfoLocalScores(app, *info);
    if (kind == kLocalSplitScreen) return {}; // the result can show one player only
    // Reads the medal again after the refresh. The other medal in the result stays the old one, so
    // the two differ if the run earned a better medal.
    result->Medal = info->Medal;
    return result;
}

// Keeps `run` for the editor of the map's cut scenes. The run is also saved in a file. If the map is saved, too, the
// editor finds the run again after a restart, for as long as the course is the same.
static void KeepForCutScenes(CGameCtnChallenge& map, CGameCtnGhost& run)
{
    map.ChallengeParameters->RaceValidateGhost = &run;
    CSystemFid* const file =
        UserFolders().FindFid(kDefaultGhostsFolder, GetDefaultGhostFileName(map.MapName, true), true);
    // Without a file, the run is kept only through the map.
    if (!file) return;
    // Set before saving, so that the file holds the tag of the course on which the run was driven.
    run.GhostTag = GetCourseTag(map);
    (void)CSystemArchiveNod::SaveNodToFid(*file, run, kSaveCompressed | kSaveWithoutEditorData);
    file->UnlinkNod();
}

void StoreValidationRun(CGameCtnApp& app)
{
    const CMwNodRef<CGameCtnEditor> editor = app.Editor;
    const CMwNodRef<CGameCtnChallenge> map = app.GetChallenge();
    const CMwNodRef<CGameCtnGhost> run = FindFinishedRun(app, app.Game.LocalPlayer.Get());
    if (!editor || !map || !run) return;
    if (editor->GetMapEditor() == CGameEditorModule::EMapEditor::Puzzle)
        map->ChallengeParameters->RaceValidateGhost = run; // the solution, which the player can save
    // Other test drives end here and leave the author's time alone, but a puzzle has its new
    // solution by now.
    if (editor->GetStatus() != EEditorStatus::TestWithParameter || !map->IsRaceMapType()) return;
    map->SetAuthorResult(run->Result.RaceTime, 0);
    map->IsModified = true;
    // The editor is told after the time and the flag are set, so that it finds the new state.
    editor->OnValidationChanged();
    KeepForCutScenes(*map, *run);
}

CMwRoutine StoreCreatedGhost(CGameCtnApp& app)
{
    const CMwNodRef<CGameCtnChallenge> map = app.GetChallenge();
    const CMwNodRef<CGameCtnGhost> run = FindFinishedRun(app, app.Game.LocalPlayer.Get());
    if (app.LocalGame.Kind != kLocalGhost || !map || !run) co_return;
    // Saves without waiting. The routine waits only for the message after a failure.
    const SResult saved = SaveCreatedGhost(app, *map, run);
    if (!saved) co_await ShowMessage(app.BasicDialogs, Translated(u"Could not save the replay!", saved.Why));
}

void StoreRunForCutScenes(CGameCtnApp& app)
{
    const CMwNodRef<CGameCtnEditor> editor = app.Editor;
    CGameCtnChallenge* const map = app.GetChallenge();
    // Asks for no finish, so a run that broke off can be kept for a cut scene, too.
    const CMwNodRef<CGameCtnGhost> run = FindLatestLocalPlayerGhost(app, false);
    if (editor && editor->GetStatus() == EEditorStatus::EditEndRaceReplay && map && run) KeepForCutScenes(*map, *run);
}
