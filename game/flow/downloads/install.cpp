/*
 * Moves downloaded maps, replays and light maps to the places where the game looks for them. Maps
 * and replays are loaded first, to check their class and to derive the target name from their
 * content; `MoveTo` then replaces the target if the player agrees, and the lists of maps or
 * replays learn of the new file. If no target can be found, the player is told that the format is
 * invalid. Light maps go to the cache folder without questions or messages.
 */
#include "game/flow/downloads/install.h"

#include "core/text/format.h"
#include "game/application/files.h"
#include "game/application/profiles/local_scores.h"
#include "game/application/translated.h"
#include "game/map/collection_names.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/replay_record_info.h"
#include "game/menus/dialog_answers.h"
#include "game/replays/replay_names.h"
#include "game/replays/replay_record.h"
#include "game/user_folders.h"
#include "hms/lightmap/cache/container.h"
#include "system/archive_nod.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/paths.h"

// Turns a text that others have chosen into a single file or folder name, so that it cannot lead to another folder.
static CFastStringInt MakeSingleName(std::u16string_view text)
{
    // Text that is still no single name after the clean-up becomes `_`, so the paths built from it
    // keep their number of folders.
    const CFastStringInt name = PathSanitize(text, 0);
    return IsSingleName(name) ? name : u"_";
}

// Returns nothing if the player keeps the former file.
static CMwRoutineOf<std::optional<SResult>> MoveTo(CGameCtnApp& app, CMwNodRef<CSystemFid> file,
                                                   CMwNodRef<CSystemFid> target)
{
    // If a link on the disk makes the paths of `file` and `target` lead to the same file, there is nothing to move.
    if (IsSameFile(file->GetFullFileName(), target->GetFullFileName())) co_return SResult();
    // Declining is not an error: the empty optional lets the callers return false without a
    // message.
    if (target->Exists() && !co_await AskToOverwrite(app.BasicDialogs, target->GetFullFileName()))
        co_return std::nullopt;
    target->UnlinkNod(); // forgets the former content, so that the next use of the file loads the new one
    const SResult moved = MoveFileEnsuringFolder(file->GetFullFileName(), target->GetFullFileName());
    // After a failure, `file` stays on the disk and known to the game.
    if (!moved) co_return moved;
    target->ForgetIncomplete();
    // The content has moved, so the entry of the old place has to go, or it would name a file that
    // is no longer there.
    DeleteFileAndRemoveFid(*file);
    co_return SResult();
}

// Installing maps.

static CMwNodRef<CSystemFid> FindPlace(const SDownloadedMap& download)
{
    // The class is checked before the file is loaded. Each empty result of this function ends as
    // "Invalid file format" in the caller.
    if (download.File->GetContentClassId() != ClassIdOf<CGameCtnChallenge>) return {};
    const auto map = LoadNodRefFromFid<CGameCtnChallenge>(*download.File);
    // `map` keeps the content alive, and the file is free to be moved.
    download.File->UnlinkNod();
    if (!map) return {};
    const CFastStringInt name = MakeSingleName(map->MapName) + u".Map.Kvz";
    if (!download.Folder.empty()) {
        // A folder that was asked for has to lie in one of the user's known folders, and the
        // complete path must not lead out of them. With the folder "Maps\Cup\" and a map named
        // "Loop", the path is "Maps\Cup\Loop.Map.Kvz" below the roots.
        const CFastStringInt folder = PathSanitize(download.Folder, kPathFolder | kPathSeparators);
        const bool isOfMaps = UserFolders().FindKindOfPath(folder) >= 0;
        return isOfMaps && LeadsDown(folder + name)
                   ? UserFolders().FindFid(SSystemStdFolders::kRoots, folder + name, true)
                   : nullptr;
    }
    // Without a folder, the path is type, environment, author and name. No backslash is added
    // after `type`, so it must end with one unless it is empty. The other parts are made single
    // names, so a backslash in an author's name cannot add a level.
    const CFastStringInt type = PathSanitize(map->GetMapType(), kPathFolder | kPathSeparators);
    const CFastStringInt path = type + MakeSingleName(FromUtf8(GetCollectionName(map->Identifier.Collection))) + u'\\' +
                                MakeSingleName(FromUtf8(map->Identifier.Author.GetText())) + u'\\' + name;
    return LeadsDown(path) ? UserFolders().FindFid(kDownloadedMapsFolder, path, true) : nullptr;
}

CMwRoutineOf<bool> InstallDownloadedMap(CGameCtnApp& app, SDownloadedMap map)
{
    const CMwNodRef<CSystemFid> target = FindPlace(map);
    // The message that is shown unless a later step replaces or clears it. It also stays if the
    // map was moved but no map info could be made from it.
    CFastStringInt error = Translated(u"Invalid file format");
    if (target) {
        const std::optional<SResult> moved = co_await MoveTo(app, map.File, target);
        // The player keeps the former map. In a Drova code, this makes the action count as
        // refused.
        if (!moved) co_return false;
        if (!*moved)
            error = Translated(u"Could not save the map!", moved->Why);
        else if (GetChallengeInfoForFile(app, *target))
            error.clear();
    }
    if (!error.empty()) {
        co_await ShowMessage(app.BasicDialogs, error);
        co_return false;
    }
    // Asked last, when the map lies at its final place, because the queued action refers to it by
    // its path there.
    if (map.AsksToPlay &&
        co_await AskYesNo(app.BasicDialogs, { Translated(u"Do you want to play with this map now?") }))
        app.PendingDrovaCodeActions.push_back({ .Kind = SGamePendingAction::PlayMap,
                                                .ReopensDrovalinkBrowser = 1,
                                                .Wides = { target->GetFullFileName() } });
    co_return true;
}

void InstallLightMapFile(CGameCtnApp& app, CSystemFid& mapFile, CSystemFid& file)
{
    const auto map = LoadNodRefFromFid<CGameCtnChallenge>(mapFile);
    const auto container = CHmsLightMapContainer::Open(file);
    const auto content = container ? container->LoadDescription<CHmsLightMapCache>() : nullptr;
    // Null checks come first: both the map and the description of the light map must load before
    // their keys can be compared.
    const bool isOfMap = map && content && content->Key.ChallengeJointId == map->GetLightMapInfo().Key;
    // A light map that is already in the cache or the title is kept, and without a cache folder
    // nothing is stored.
    if (isOfMap && app.CacheFolder && !CHmsLightMapContainer::FindInCacheOrTitle(*app.CacheFolder, content->Key))
        MoveFileEnsuringFolder(file.GetFullFileName(),
                               app.CacheFolder->GetFullDirName() + CHmsLightMapContainer::MakeFileName(*content));
    // Runs in every case, so the caller must not use `file` afterwards, even if the light map did
    // not fit.
    DeleteFileAndRemoveFid(file);
}

// Downloaded replays.

CMwRoutineOf<bool> InstallDownloadedReplay(CGameCtnApp& app, CMwNodRef<CSystemFid> file)
{
    CMwNodRef<CSystemFid> target;
    if (file->GetContentClassId() == ClassIdOf<CGameCtnReplayRecord>) {
        const auto replay = LoadNodRefFromFid<CGameCtnReplayRecord>(*file);
        file->UnlinkNod();
        // A replay without its map is refused as an invalid format, and `target` stays null.
        if (replay && replay->GetChallenge()) {
            // The name comes from the content of the replay, not from the name of the downloaded
            // file. It can hold text chosen by others, so it is made a single name below.
            const CFastStringInt name = BuildReplayName(*replay, { .WithPlayerName = true, .WithMapName = true });
            target = UserFolders().FindFid(kDownloadedReplaysFolder, MakeSingleName(name) + u".Replay.Kvz", true);
        }
    }
    CFastStringInt error = Translated(u"Invalid file format");
    if (target) {
        const std::optional<SResult> moved = co_await MoveTo(app, file, target);
        if (!moved) co_return false;
        if (*moved) {
            // Only after the move, so that the list reads the new content of the target.
            ReplayRecordInfos().UpdateReplayInfos(std::array{ target.Get() });
            co_return true;
        }
        error = Translated(u"Could not save the replay!", moved->Why);
    }
    co_await ShowMessage(app.BasicDialogs, error);
    co_return false;
}
