#include "game/flow/quick_save.h"

#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/maps/map_facts.h"
#include "game/application/maps/running_map.h"
#include "game/application/replays.h"
#include "game/application/translated.h"
#include "game/flow/editing/tasks.h"
#include "game/flow/main_loop.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/map_info_cache.h"
#include "game/map/lists/replay_record_info.h"
#include "game/map_editor/editor_common.h"
#include "game/menus/dialog_answers.h"
#include "game/players/player_info.h"
#include "game/playground/playground.h"
#include "game/profile/profile.h"
#include "game/replays/replay_names.h"
#include "game/replays/replay_record.h"
#include "game/user_folders.h"
#include "system/archive_nod.h"
#include "system/file_operations.h"
#include "system/paths.h"

#include <algorithm>

CMwNodRef<CGameCtnGhost> FindLatestLocalPlayerGhost(const CGameCtnApp& app, bool usesFormerReplay)
{
    const CGamePlayerInfo* const player = app.Game.LocalPlayer.Get();
    return player ? FindLatestPlayerGhost(app, *player, usesFormerReplay) : nullptr;
}

CMwNodRef<CGameCtnGhost> FindLatestPlayerGhost(const CGameCtnApp& app, const CGamePlayerInfo& player,
                                               bool usesFormerReplay)
{
    const auto* const playground = dynamic_cast<CGamePlayground*>(app.CurrentPlayground.Nod());
    if (!playground) return nullptr;
    const CGameCtnReplayRecord* const replay =
        usesFormerReplay ? playground->PrevReplayRecord.Get() : playground->ReplayRecord.Get();
    return replay ? replay->FindGhostByLogin(player.GetLogin()) : nullptr;
}

// The GhostTag of runs that the player has saved as the solution of a puzzle.
constexpr std::string_view kSolution = "Solution";

// Returns whether only the player may replace the run in `file`: a better one, or a saved solution. A quicker run may
// have been driven on other blocks.
static bool HoldsRunToKeep(CSystemFid& file, u32 time)
{
    const u32 best = file.Exists() ? ReplayRecordInfos().GetOrCreateReplayInfo(file, false).Summary.BestTime : 0;
    if (best == 0 || best < time) return best != 0;
    const auto replay = LoadNodRefFromFid<CGameCtnReplayRecord>(file);
    file.UnlinkNod();
    return replay && !replay->Ghosts.empty() && replay->Ghosts[0]->GhostTag == CMwId(kSolution);
}

static bool HoldsOnlyARun(CSystemFid& file)
{
    const auto replay = LoadNodRefFromFid<CGameCtnReplayRecord>(file);
    file.UnlinkNod();
    return replay && !replay->Clip;
}

// `id` is the title in which a run was driven. Old replays do not tell it.
static bool IsOtherTitle(const CGameCtnApp& app, CMwId id) { return id.IsAssigned() && id != app.GetCurrentTitleId(); }

// Finds the file with the player's run on `map` in the current title. Maps of the same name have a file each, such as
// "player_Bay" and "player_Bay 2", and so has a map in each title. The ids of the map and the title in the file tell
// which one it is.
//
// The player may also have saved a film in such a file. Films are never overwritten: if all these files hold films, a
// new run is saved in an unused file, and a run is loaded from the film with the highest number. Looks at all of these
// files, because deleted files leave gaps in the numbers.
//
// A map gets a new id when its author renames or changes it. To load a run, takes the file with the map's name if no
// file has the id. The caller has to check whether the run fits the map.
static CSystemFid* FindQuickSave(const CGameCtnApp& app, const CGameCtnChallenge& map, bool isToWrite)
{
    constexpr std::u16string_view kEnding = u".Replay.kvz";
    const CSystemFids* const folder = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kAutosavesFolder);
    CFastStringInt name = GetDefaultReplayName(app, map.MapName);
    if (const CSystemFid* const first = UserFolders().FindFid(kAutosavesFolder, name))
        name = first->FileName; // FindFid shortens names that are too long for the disk
    const size_t stem = name.size() - kEnding.size();
    const auto files = folder ? ListFiles(folder->GetFullDirName(), name.substr(0, stem) + u"*") : std::nullopt;
    CSystemFid* film = nullptr;
    for (const CFastStringInt& each : files.value_or(std::vector<CFastStringInt>())) {
        const size_t end = each.find_first_not_of(u" 0123456789", stem);
        // The game's own names have only a number behind the name of the map. Any other file belongs to another map, or
        // was named by the player.
        if (end == each.npos || each.substr(end) != kEnding) continue;
        CSystemFid* const file = UserFolders().FindFid(kAutosavesFolder, each);
        if (!file) continue;
        const SGameCtnReplaySummary& summary = ReplayRecordInfos().GetOrCreateReplayInfo(*file, false).Summary;
        if (summary.Map.Id != map.Identifier.Id || IsOtherTitle(app, summary.TitleId)) continue;
        if (HoldsOnlyARun(*file)) return file;
        if (!film || std::pair(each.size(), each) > std::pair(film->FileName.size(), film->FileName)) film = file;
    }
    if (!isToWrite) return film ? film : UserFolders().FindFid(kAutosavesFolder, name);
    const auto isTaken = [&name] {
        const CSystemFid* const file = UserFolders().FindFid(kAutosavesFolder, name);
        return file && file->Exists();
    };
    for (u32 number = 2; isTaken(); ++number)
        name = GetDefaultReplayName(app, map.MapName + u' ' + FromUtf8(std::to_string(number)));
    return UserFolders().FindFid(kAutosavesFolder, name, true);
}

// Saves the player's latest run in a file, unless the file holds one to keep. The run comes from the playground's
// newest replay or, with `usesFormerReplay`, from the replay before it. `isAskedFor` is set if the player wants to save
// the solution of a puzzle: then saves the run that has finished on the present blocks, and shows a message.
CMwRoutine QuickSavePlayerBestGhost(CGameCtnApp& app, bool usesFormerReplay, bool isAskedFor)
{
    CGameCtnChallenge* const map = app.GetChallenge();
    const CMwNodRef<CGameCtnGhost> ghost = map && isAskedFor ? map->ChallengeParameters->RaceValidateGhost
                                                             : FindLatestLocalPlayerGhost(app, usesFormerReplay);
    if (map && !ghost && isAskedFor) co_await Tell(app, u"You must finish the map before its solution can be saved.");
    if (!map || !ghost || (usesFormerReplay && !MapInfoCache().FindByUid(map->Identifier.Id))) co_return;
    // Test drives may begin in the middle of the map, so they only count in the editor of a puzzle, where they show its
    // solution. A race on a puzzle lacks the blocks of the solution, and a race that was given up has no time.
    const bool isSolution = app.Editor && app.Editor->GetMapEditor() == CGameEditorModule::EMapEditor::Puzzle;
    const bool isRace = !app.Editor && map->Kind != EMapKind::OldPuzzle;
    const bool isGivenUp = map->IsRaceMapType() && ghost->Result.RaceTime == SGameCtnGhostRaceResult::kUnknown;
    if (!isAskedFor && (!(isSolution || isRace) || isGivenUp || app.GetRunningMap()->AreModelsMissing)) co_return;
    const CMwNodRef<CGameCtnReplayRecord> replay = new CGameCtnReplayRecord;
    replay->SetChallenge(map);
    SetReplayAuthorAndTitle(app, *replay);
    replay->Ghosts.push_back(ghost);
    if (isAskedFor) ghost->GhostTag = CMwId(kSolution);
    CSystemFid* const file = FindQuickSave(app, *map, true);
    if (file && !isAskedFor && HoldsRunToKeep(*file, ghost->Result.RaceTime)) co_return;
    const SResult saved =
        file ? CSystemArchiveNod::SaveNodToFid(*file, *replay, kSaveCompressed | kSaveWithoutEditorData)
             : SResult{ u"No file can have this name" };
    if (!saved) {
        if (isAskedFor) co_await ShowMessage(app.BasicDialogs, Translated(u"Could not save the replay!", saved.Why));
        co_return;
    }
    file->UnlinkNod(); // the next code that opens the file gets a replay of its own
    ReplayRecordInfos().UpdateReplayInfos(std::array{ file });
    if (!isAskedFor) co_return;
    map->IsModified = false; // the player's blocks are in the file
    co_await Tell(app, u"Solution saved.");
}

CMwRoutineOf<CMwNodRef<CGameCtnGhost>> QuickLoadPlayerBestGhost(CGameCtnApp& app)
{
    const CMwNodRef<CGameCtnChallenge> map = app.GetChallenge();
    CSystemFid* const file = map ? FindQuickSave(app, *map, false) : nullptr;
    const auto replay = file ? LoadNodRefFromFid<CGameCtnReplayRecord>(*file) : nullptr;
    const CMwNodRef<CGameCtnChallenge> driven = replay ? replay->GetChallenge() : nullptr;
    // If the solution is valid, the puzzle editor and the simple editor replace the blocks on the map by those of the
    // solution. The full editor accepts no solution.
    CGameCtnEditorCommon* const editor = GetMapEditor(app);
    const bool isSameMap = driven && driven->Identifier.Id == map->Identifier.Id;
    if (!driven || (!editor && (!isSameMap || IsOtherTitle(app, replay->TitleId))) || replay->GetGhosts().empty() ||
        driven->IsLapRace != map->IsLapRace || driven->NbLaps != map->NbLaps)
        co_return nullptr;
    if (IsPlayableReplayFormat(replay->GetCommonGhostFormat(), map->Identifier.Collection)) {
        if (!editor || editor->LoadBlocksFromMap(*driven)) co_return replay->GetGhosts()[0];
        if (isSameMap) co_await ShowMessage(app.BasicDialogs, Translated(u"The solution is not valid for this map."));
        co_return nullptr;
    }
    const auto nameOf = [](u32 version) { return Widen(FormatReplayVersion(version)); };
    const CFastStringInt message =
        FormatArgs(Translated(u"Solution version (%1) is not compatible\nwith the current game version (%2)."),
                   { nameOf(replay->GetReplayFormat()), nameOf(CGameCtnGhost::kCurrentFormat) });
    co_await ShowMessage(app.BasicDialogs, message);
    co_return nullptr;
}
