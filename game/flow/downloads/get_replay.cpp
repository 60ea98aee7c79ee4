/*
 * Asks the master server for the replays of a login on a map, downloads the files that are not
 * present yet, and installs them for the player. `LaunchGetReplayRequest` steps `FetchReplays`
 * once per frame behind a waiting dialog, so that the player can cancel. `MakeReplay` wraps bare
 * ghosts in a replay first, as the installer accepts nothing but replays that contain their map.
 * Faults travel back as text in `SFetched` and are shown once the waiting dialog is closed.
 */
#include "game/flow/downloads/get_replay.h"

#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/application/replays.h"
#include "game/application/translated.h"
#include "game/flow/downloads/install.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/map_info_cache.h"
#include "game/menus/dialog_answers.h"
#include "game/online/downloaded_data.h"
#include "game/online/master_server.h"
#include "game/replays/replay_record.h"
#include "game/session/ctn_network.h"
#include "system/archive_nod.h"

using FFiles = std::vector<SDownloadedData>;
// Both members can be filled at once: the failure of one file does not discard the replays that
// did arrive.
struct SFetched {
    CFastStringInt Fault = {};
    std::vector<CMwNodRef<CSystemFid>> Replays = {};
};

// Returns true if a downloaded file holds a replay. If it only holds a ghost, first makes a replay of the ghost and the
// map `mapId`.
static bool MakeReplay(const CGameCtnApp& app, CSystemFid& file, CMwId mapId)
{
    const CMwNodRef<CMwNod> content = CSystemArchiveNod::LoadNodFromFid(file);
    // `content` keeps the nod alive, while the file lets go of it and can be loaded or saved anew.
    file.UnlinkNod();
    // Unreadable content gives false. A replay gives true, and its file stays as it is.
    if (!content || content->IsKindOf(ClassIdOf<CGameCtnReplayRecord>)) return bool(content);
    auto* const ghost = NodAs<CGameCtnGhost>(content.Get());
    if (!ghost) return false;
    const CGameCtnChallengeInfo* const info = MapInfoCache().FindByUid(mapId);
    CSystemFid* const mapFile = info ? info->GetFid() : nullptr;
    // On somebody else's server, the player has no file of the map that is played.
    const CMwNodRef<CGameCtnChallenge> played = app.GetChallenge();
    // The ids are compared because the map that is being played need not be the one that was asked
    // for. Without that match, the player's own file of the map is used, if there is one.
    const auto map = played && played->Identifier.Id == mapId ? played
                     : mapFile                                ? LoadNodRefFromFid<CGameCtnChallenge>(*mapFile)
                                                              : nullptr;
    if (!map) return false;
    const CMwNodRef<CGameCtnReplayRecord> replay = new CGameCtnReplayRecord;
    replay->SetChallenge(map.Get());
    SetReplayAuthorAndTitle(app, *replay);
    replay->Ghosts.push_back(ghost);
    // Overwrites the ghost with the replay in the same file, so the caller can go on with the file
    // it passed in.
    const SResult saved = CSystemArchiveNod::SaveNodToFid(file, *replay);
    // Makes the installer load what was written, not the nod in memory.
    file.UnlinkNod();
    return bool(saved);
}

static CMwRoutineOf<SFetched> FetchReplays(CMwNodRef<CGameDownloads> downloads, CMwId map, CFastString login)
{
    constexpr u32 kPatience = 10000;
    const CMwNodRef<CGameMasterServerRequestFor<FFiles>> request = new CGameMasterServerRequestFor<FFiles>(
        "GetReplay", { { "uid", map.GetText() }, { "l", login } },
        [](const CGameMasterAnswer& answer, FFiles& files) { files = ReadDownloadList(answer, u".Replay.Kvz"); });
    // Has to be set before the request is sent.
    request->TimeLeft = kPatience;
    const SGameMasterResult end = co_await AskMasterServer(request);
    // Checked before `end`, so that a server that does not answer in time gets its own text.
    if (request->IsTooLate)
        co_return SFetched{ Translated(u"Download error. Unable to join server.\nPlease try again later.") };
    if (!end) co_return SFetched{ Translated(u"Download error\n") + end.Text };
    SFetched fetched;
    for (const SDownloadedData& data : request->Answer) {
        if (!data.File) continue;
        // A file that is already present is used without a download.
        if (!data.IsPresent()) {
            const SGameDownloadResult download = co_await downloads->DownloadOrUpdateFile(
                data.File, { data.Url, data.Checksum }, {}, 0, { .IsSilent = true });
            // The loop goes on with the other files; if several fail, the last fault is the one
            // shown.
            if (download.Error != 0) fetched.Fault = Translated(u"Download error\n") + download.Why;
            // Gives up on the remaining files, but keeps the replays fetched so far.
            if (download.IsStuck) break;
        }
        // Asks again whether the file is present, since the download above may have failed.
        if (data.IsPresent() && MakeReplay(downloads->App, *data.File, map)) fetched.Replays.push_back(data.File);
    }
    co_return fetched;
}

CMwRoutine LaunchGetReplayRequest(CMwNodRef<CGameDownloads> downloads, CMwId map, CFastString login)
{
    CGameCtnApp& app = downloads->App;
    const CMwNodRef<CGameDialogs> dialogs = app.BasicDialogs;
    app.CloseMenus();
    // Declared outside the block, so that the result outlives the waiting dialog, which closes at
    // the end of the block.
    SFetched fetched;
    {
        const CShownDialog waiting(
            *dialogs, dialogs->DoWaitMessage({ .Message = Translated(u"Please wait..."), .Abort = u"Cancel" }));
        auto fetching = FetchReplays(downloads, map, login);
        // Resumes the request by hand, one step per frame, because a plain `co_await` would leave
        // no moment to look at the Cancel button.
        while (fetching.Resume()) {
            // Leaving here destroys `fetching` with everything it waits for, and closes the
            // dialog. Nothing is installed, and no message follows.
            if (waiting.IsWaitCancelled()) co_return;
            co_await NextFrame();
        }
        // The routine has ended by now, so this only takes its result.
        fetched = co_await std::move(fetching);
    }
    // Covers an answer without files, and files that hold neither a replay nor a usable ghost.
    if (fetched.Fault.empty() && fetched.Replays.empty()) fetched.Fault = Translated(u"Could not load the replay.");
    if (!fetched.Fault.empty()) co_await ShowMessage(dialogs, fetched.Fault);
    // Runs after a fault too, for the files that did arrive. The installer reports its own errors,
    // so only success is announced here.
    for (const auto& replay : fetched.Replays)
        if (co_await InstallDownloadedReplay(app, replay))
            co_await ShowMessage(dialogs, Translated(u"A new replay was successfully downloaded.\nYou can race against "
                                                     u"it\nor view it with the replay editor"));
}

CMwRoutine CGameFlow::FetchReplay(CMwId map, CFastString login)
{
    // Without a downloads object, the request is dropped silently.
    if (const CMwNodRef<CGameDownloads> downloads = GetDownloads(App))
        co_await LaunchGetReplayRequest(downloads, map, std::move(login));
}
