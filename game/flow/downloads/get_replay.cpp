#include "game/flow/downloads/get_replay.h"

#include "game/application/ctn_app.h"
#include "game/application/maps/translated.h"
#include "game/application/replays.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/map_info_cache.h"
#include "game/map/lists/replay_record_info.h"
#include "game/menus/dialog_answers.h"
#include "game/online/downloaded_data.h"
#include "game/online/master_server.h"
#include "game/replays/replay_record.h"
#include "system/archive_nod.h"

using FFiles = std::vector<SDownloadedData>;

// Of the record there may only be the ghost: with the map that it was driven on it is a replay.
static bool MakeReplay(const CGameCtnApp& app, CSystemFid& file, CMwId mapId)
{
    const CMwNodRef<CMwNod> content = CSystemArchiveNod::LoadNodFromFid(file);
    file.UnlinkNod();
    if (!content || content->IsKindOf(ClassIdOf<CGameCtnReplayRecord>)) return bool(content);
    if (!content->IsKindOf(ClassIdOf<CGameCtnGhost>)) return false;
    auto& ghost = static_cast<CGameCtnGhost&>(*content);
    const CGameCtnChallengeInfo* const info = MapInfoCache().FindByUid(mapId);
    CSystemFid* const mapFile = info ? info->GetFid() : nullptr;
    const auto map = mapFile ? LoadNodRefFromFid<CGameCtnChallenge>(*mapFile) : nullptr;
    if (!map) return false;
    const CMwNodRef<CGameCtnReplayRecord> replay = new CGameCtnReplayRecord;
    replay->SetChallenge(map.Get());
    SetReplayOrigin(app, *replay);
    replay->Ghosts.push_back(&ghost);
    const bool isSaved = CSystemArchiveNod::SaveNodToFid(file, *replay);
    file.UnlinkNod();
    return isSaved;
}

static CMwRoutineOf<CFastStringInt> FetchReplays(CMwNodRef<CGameDownloads> downloads, CMwId map, CFastString login)
{
    constexpr u32 kPatience = 10000;
    const CMwNodRef<CGameMasterServerRequestFor<FFiles>> request = new CGameMasterServerRequestFor<FFiles>(
        "GetReplay", { { "uid", map.GetText() }, { "l", login } },
        [](const CGameMasterAnswer& answer, FFiles& files) { files = ReadDownloadedData(answer, u".Replay.Kvz"); });
    request->Patience = kPatience;
    const SGameMasterEnd end = co_await AskMasterServer(request);
    if (request->IsTooLate) co_return Translated(u"Download error. Unable to join server.\nPlease try again later.");
    if (!end) co_return Translated(u"Download error\n") + end.Text;
    bool hasReplay = false;
    for (const SDownloadedData& data : request->Answer) {
        if (!data.File) continue;
        if (!data.IsPresent()) {
            const SGameDownloadEnd fetched = co_await downloads->DownloadOrUpdateFile(
                data.File, { data.Url, data.Checksum }, {}, 0, { .IsQuiet = true });
            if (fetched.IsStuck) break;
        }
        if (!data.IsPresent() || !MakeReplay(downloads->App, *data.File, map)) continue;
        ReplayRecordInfos().UpdateReplayInfos(std::array{ data.File });
        hasReplay = true;
    }
    if (!hasReplay) co_return {};
    co_return Translated(u"A new replay was successfully downloaded.\nYou can race against it\n"
                         u"or view it with the replay editor");
}

CMwRoutine LaunchGetReplayRequest(CMwNodRef<CGameDownloads> downloads, CMwId map, CFastString login)
{
    CGameCtnApp& app = downloads->App;
    const CMwNodRef<CGameDialogs> dialogs = app.BasicDialogs;
    app.CloseMenus();
    CFastStringInt outcome;
    {
        const CShownDialog waiting(
            *dialogs, dialogs->DoWaitMessage({ .Message = Translated(u"Please wait..."), .Abort = u"Cancel" }));
        auto fetching = FetchReplays(downloads, map, login);
        while (fetching.Resume()) {
            if (waiting.IsCancelled()) co_return;
            co_await NextFrame();
        }
        outcome = co_await std::move(fetching);
    }
    if (!outcome.empty()) co_await ShowMessage(dialogs, outcome);
}
