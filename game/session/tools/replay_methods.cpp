/*
 * Saves replays of the current game, either when a tool asks for it or by AutoSaveReplay, if the
 * settings want it. Both go through SaveCurrentReplay, where an empty name means that the name is
 * built automatically. ShouldAutoSaveReplays weighs the configuration, the server's setting and
 * the profile, and also answers the tool that asks whether saving is enabled. Two more methods
 * exist just to refuse.
 */
#include "game/session/tools/server_methods.h"

#include "game/application/ctn_app.h"
#include "game/application/replays.h"
#include "game/map/lists/replay_record_info.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/profile.h"
#include "game/replays/replay_names.h"
#include "game/replays/replay_record.h"
#include "game/session/ctn_network.h"
#include "game/session/rounds/screen_interfaces.h"
#include "game/session/server_log.h"
#include "game/user_folders.h"
#include "platform/machine.h"
#include "plug/font/text_state.h"
#include "system/archive_nod.h"
#include "system/config/config.h"
#include "system/packs/used_files.h"
#include "system/paths.h"

#include <optional>

namespace {

constexpr const char *kNothingToSave = "No replay to save", *kNotSupported = "Not Supported.";

// Without a profile the answer is no.
bool IsWantedInProfile()
{
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    const auto* const settings = profile ? &profile->GetGameSettings() : nullptr;
    return settings && settings->AutoSaveReplayOnMulti;
}

// Returns whether each round is saved as a replay, which the configuration can forbid. Players on a server go by the
// setting in their profile. A server saves the rounds if either its own setting or that of the profile says so.
bool ShouldAutoSaveReplays(const CGameCtnNetwork& session)
{
    const CSystemConfig* const config = session.App ? session.App->Config.Get() : nullptr;
    // Comes first because the configuration overrules both other settings. Without an application
    // there is no configuration to forbid anything.
    if (config && config->DisableReplayRecording) return false;
    // A session that hosts without being a server or in a network game saves nothing, whatever the
    // settings say.
    if (!session.IsServer && session.IsHosting && !session.IsInNetworkGame) return false;
    const bool isPlayer = !session.IsServer && session.IsInNetworkGame;
    // If a server has saving on and a player's profile has it off, the server saves and the player
    // does not, since isPlayer hides the server's setting.
    return (!isPlayer && session.GetCtnServerInfo().AutoSaveReplays) || IsWantedInProfile();
}

xmlrpc_value* IsAutoSaveReplaysEnabled(CGameCtnNetwork& session, const SToolCall& call)
{
    return xmlrpc_bool_new(call, ShouldAutoSaveReplays(session));
}

// Servers get a folder of their own, named after them without style codes: "Cup" gives
// "Cup\Autosaves\". If nothing is left of the name, or for players, it is just "Autosaves\".
CFastStringInt GetAutoSaveFolder(const CGameCtnNetwork& session)
{
    CFastStringInt folder;
    if (session.IsServer) folder = PathSanitize(StripStyleCodes(session.GetCtnServerInfo().ServerName), 0);
    if (!folder.empty()) folder += u'\\';
    return folder + u"Autosaves\\";
}

// Returns an empty text once the file is written, otherwise the reason. The name is relative to
// the folder for automatic saves, also when a tool has chosen it.
CFastString SaveCurrentReplay(CGameCtnNetwork& session, const CFastStringInt& asked)
{
    constexpr const char* kFailed = "Could not save file.";
    // Also checks the application, which is dereferenced below to set author and title.
    const CMwNodRef<CGameCtnReplayRecord> replay =
        session.NetPlayground && session.App ? session.NetPlayground->GetReplay(false) : nullptr;
    if (!replay || replay->IsNothingToSave()) return kNothingToSave;
    SetReplayAuthorAndTitle(*session.App, *replay);
    CFastStringInt name =
        !asked.empty()
            ? PathSanitize(asked, kPathSeparators | kPathDrive | kPathClimbs)
            : BuildReplayName(
                  *replay, { .Prefix = u"AutoSave_", .WithPlayerName = true, .WithDate = true, .WithMapName = true });
    PathEnsureExtension(name, ".Replay.Kvz");
    // Checked on the final name, after sanitizing and with the extension, and before a file is
    // looked up for it.
    if (!LeadsDown(name) || !HasOnlyLegalChars(name)) return kFailed;
    const CMwNodRef<CSystemFid> file = UserFolders().FindFid(kReplaysFolder, GetAutoSaveFolder(session) + name, true);
    // Exists only if no name was asked for, so saves that a tool has named are not marked as the
    // game's own. It lasts until the function returns and so covers the writing.
    std::optional<CUsedFilesRecorder::CWhileGameSaves> unasked;
    if (asked.empty()) unasked.emplace();
    const bool isSaved = file && CSystemArchiveNod::SaveNodToFid(*file, *replay);
    // Done after a failure too, so the entry of the file does not stay linked to the replay.
    if (file) file->UnlinkNod();
    if (!isSaved) return kFailed;
    // Only for a file that was really written, so the list of replays gets no entry for a failed
    // one.
    ReplayRecordInfos().UpdateReplayInfos(std::array{ file.Get() });
    return {};
}

// Replays of the best races and replays that validate a time are not supported.
CFastString SaveBestGhostsReplay(CGameCtnNetwork&, const CFastString& login, const CFastString& /*name*/)
{
    // An empty login asks for all players and is answered as if there were nothing to save.
    return login.empty() ? kNothingToSave : kNotSupported;
}
// The table announces bytes as the result, but a method that only refuses can return a text.
CFastString GetValidationReplay(CGameCtnNetwork&, const CFastString& /*login*/) { return kNotSupported; }

} // namespace

// The limit below concerns replays that the profile does not ask for; a user who wants them gets
// them even on a full disk, as far as they fit.
void AutoSaveReplay(CGameCtnNetwork& session)
{
    if (!ShouldAutoSaveReplays(session)) return;
    // A server saves replays for months, even if no player wants them, and nobody deletes them. So they leave room on
    // the disk for the settings and for what modes keep.
    constexpr u64 kLeastFree = 200 << 20;
    CSystemFids* const folder = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kReplaysFolder);
    // The folder has to exist before the free space of its disk can be asked for. If it cannot be
    // created, the limit is skipped, and the save itself may fail. The limit is 200 * 1024 * 1024
    // = 209715200 bytes, and exactly that much still suffices.
    if (!IsWantedInProfile() && folder && folder->CreateOnDisk() && GetFreeBytes(folder->GetFullDirName()) < kLeastFree)
        return LogServerLine(session, {}, "The replay is not saved, because the disk has less than 200 MB left.");
    // The result is dropped, as there is no tool to answer.
    SaveCurrentReplay(session, {});
}

std::span<const SToolMethod> GetReplayMethods()
{
    // The single text of SaveCurrentReplay is the name; the empty one that the help text mentions
    // is what AutoSaveReplay passes too. The table is static because the returned span points into
    // it.
    static constexpr SToolMethod kMethods[] = {
        { 109, "IsAutoSaveReplaysEnabled", "b:", kRpcUser, kAnySession, kRun<IsAutoSaveReplaysEnabled>,
          "Returns if autosaving of all replays is enabled on the server." },
        { 111, "SaveCurrentReplay", "b:s", kRpcAdmin, kAnySession, kRun<SaveCurrentReplay>,
          "Saves the current replay (vizualisable replays with all players, but not validable). Pass a filename, or '' "
          "for an automatic filename. Only available to Admin." },
        { 112, "SaveBestGhostsReplay", "b:ss", kRpcAdmin, kAnySession, kRun<SaveBestGhostsReplay>,
          "Saves a replay with the ghost of all the players' best race. First parameter is the login of the player (or "
          "'' for all players), Second parameter is the filename, or '' for an automatic filename. Only available to "
          "Admin." },
        { 113, "GetValidationReplay", "6:s", kRpcUser, kAnySession, kRun<GetValidationReplay>,
          "Returns a replay containing the data needed to validate the current best time of the player. The parameter "
          "is the login of the player." },
    };
    return kMethods;
}
