/*
 * Fetches the rankings of zones from the master server. GetSoloRequest says what the server offers
 * and how old scores may be, FetchNewZoneScores asks for the zones that are due, and FetchFiles
 * brings the named files here and returns their contents, which the list then reads. Each zone's
 * fetch state decides whether it is asked for again.
 */
#include "game/flow/scores/zone_update.h"

#include "game/current_game.h"
#include "system/fid.h"

SGameScoreRequest GetSoloRequest()
{
    const CGameMasterServer* const server = CurrentGame().MasterServer.Get();
    if (!server) return {};
    // A server with both features gives 1 | 2 = 3. One with neither gives 0, and then
    // UpdateSoloScores asks for nothing.
    const u32 kinds = (server->HasFeature("SoloMedalsScores") ? kMedalScores : 0) |
                      (server->HasFeature("SoloSkillsScores") ? kSkillScores : 0);
    return { server->SoloScoresTime, kinds, g_OnlineSettings.SoloGrace, g_OnlineSettings.SoloAge,
             g_OnlineSettings.SoloRetry };
}

// Takes its arguments by value, because they must outlive the caller's expressions while the
// coroutine waits.
CMwRoutineOf<std::vector<CFastString>> FetchFiles(CMwNodRef<CGameDownloads> downloads,
                                                  std::vector<SDownloadedData> files)
{
    constexpr u32 kBehindPages = 3000;
    std::vector<CFastString> contents;
    for (const SDownloadedData& file : files) {
        if (downloads && !file.IsPresent())
            co_await downloads->DownloadOrUpdateFile(file.File, { file.Url, file.Checksum }, {}, kBehindPages,
                                                     { .IsSilent = true, .TellsErrors = false });
        // A file that did not come reads as empty and is dropped, so the result can be shorter
        // than `files` and its indices do not match.
        if (CFastString content = file.Read(); !content.empty()) contents.push_back(std::move(content));
    }
    // Deletes the files, because later ones have other names and would not replace them. If two campaigns have the same
    // ranking, both read the same file in this frame.
    co_await NextFrame();
    for (const SDownloadedData& file : files)
        if (file.File) file.File->DeleteOnDisk(false);
    co_return contents;
}

// `owner` is not read: holding it keeps the node that contains `list` alive across the waits. If
// World and World|France are due and the files bring only World, the result is true and
// World|France gets a failure.
CMwRoutineOf<bool> FetchNewZoneScores(CMwNodRef<CGameDownloads> downloads, CMwNodRef<CMwNod> owner,
                                      CGameZoneScoresList& list, SZoneScoresUpdate update)
{
    using FFiles = std::vector<SDownloadedData>;
    std::erase_if(update.Zones,
                  [&](const CFastStringInt& zone) { return !list.Get(zone).Fetch.NeedsUpdate(update.What); });
    if (update.Zones.empty()) co_return false;
    const CMwNodRef<CGameMasterServerRequestFor<FFiles>> request = new CGameMasterServerRequestFor<FFiles>(
        update.Request,
        { { "c", update.Campaign },
          { "d", FormatPackedTimeSeparated(update.What.ServerDataDate, "") },
          { "k", update.What.Kinds } },
        [](const CGameMasterAnswer& answer, FFiles& files) { files = ReadDownloadList(answer, u".dat"); });
    request->AddList("z", update.Zones, [](const CFastStringInt& zone) {
        return CGameMasterServerRequestParams{ { "k", zone } };
    });
    const SGameMasterResult end = co_await AskMasterServer(request);
    // Success without files leaves the fetch states as they are. A failed request goes on instead,
    // so that the last loop can note the failure.
    if (end && request->Answer.empty()) co_return false;
    bool isRead = false;
    // `|=` does not short-circuit, so every file is read even after one has succeeded.
    for (const CFastString& file : co_await FetchFiles(downloads, request->Answer))
        isRead |= list.ReadFile(update.Kind, std::span(reinterpret_cast<const u8*>(file.data()), file.size()),
                                update.What, update.HasCampaignEnded);
    for (const CFastStringInt& zone : update.Zones) // notes a failure for the zones that the files lack
        if (SGameFetchState& fetch = list.Get(zone).Fetch; fetch.NeedsUpdate(update.What)) fetch.NoteFailure();
    co_return isRead;
}
