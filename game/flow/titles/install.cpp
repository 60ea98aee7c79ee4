#include "game/flow/titles/install.h"

#include "core/log.h"
#include "core/text/format.h"
#include "game/application/content/caches.h"
#include "game/application/content/start_up.h"
#include "game/application/maps/load.h"
#include "game/application/profiles/local_scores.h"
#include "game/application/translated.h"
#include "game/flow/titles/load.h"
#include "game/flow/titles/stations.h"
#include "game/map/lists/campaign.h"
#include "game/menus/dialog_answers.h"
#include "game/online/master_server.h"
#include "game/profile/profile.h"
#include "game/session/ctn_network.h"
#include "game/session/downloads/update_run.h"
#include "game/user_folders.h"
#include "net/master/errors.h"
#include "system/engine.h"

using FDialogs = CMwNodRef<CGameDialogs>;

// Getting the pack that the station expects.

static CFastStringInt ToText(const SSha256& checksum) { return Widen(ChecksumToHex(checksum)); }

// Tells the player, or with `isSilent` only the log, that the expected pack is not stored online. Returns whether the
// pack on this computer can be used instead: an older or newer one can, but not one without the title's content.
static CMwRoutineOf<bool> WarnOfMissingPack(FDialogs dialogs, FTitle title, SSha256 expected, bool isSilent)
{
    const bool isNone = title->Pack.IsWithoutContent;
    if (isSilent)
        Log((isNone ? "...ERROR: Load failed. Title pack for "
                    : "...WARNING: Expected version of the title pack for ") +
            title->GetTitleId() + " not found.");
    else if (isNone)
        co_await ShowMessage(
            dialogs, FormatArgs(Translated(u"Unable to load %1.\nTitle pack not found and not stored in the cloud."),
                                { title->Name }));
    else
        co_await ShowMessage(
            dialogs, FormatArgs(Translated(u"The expected title pack for %1 was not found.\nExpected checksum: "
                                           u"%2\nFound checksum: %3\nTitle pack with expected checksum is not stored "
                                           u"in the cloud and cannot be downloaded"),
                                { title->Name, ToText(expected), ToText(title->Pack.Checksum) }));
    co_return !isNone;
}

static CMwRoutineOf<SGamePackagesResult> FetchPacks(CGameDrovaSphere& app, SGamePackages packages)
{
    const CMwNodRef<CGameDownloads> downloads = GetDownloads(app);
    if (!downloads) co_return SGamePackagesResult();
    co_return co_await DownloadOrUpdateTitlePackages(downloads, std::move(packages));
}

static CMwRoutineOf<SGamePackagesResult> FetchPack(CGameDrovaSphere& app, const CGameDrovaTitle& title,
                                                   SSha256 checksum, bool isSilent)
{
    SGamePackages packages{ .DefaultFolder = UserFolders().GetFolder(SSystemStdFolders::kOfUser, kPacksFolder),
                            .IsSilent = isSilent };
    packages.Files.push_back({ .Checksum = checksum, .DisplayName = title.Name });
    return FetchPacks(app, std::move(packages));
}

// Returns false if the master server has not answered, for example because the connection is broken, or because the
// player has cancelled.
static bool HasAnswered(const CGameDrovaSphere& app)
{
    // Errors from this number on come from HTTP or from the connection, and not from the master server.
    constexpr s32 kErrorsOfTheWeb = 400;
    const CGameMasterServer* const server = app.Game.MasterServer.Get();
    return server && server->LastError >= 0 && server->LastError < kErrorsOfTheWeb;
}

static CMwRoutineOf<bool> FetchExpectedPack(CGameDrovaSphere& app, FTitle& title, CMwNodRef<CGameStation> station,
                                            bool isSilent)
{
    const SSha256 expected = station->ProfileRecord->TitleChecksum;
    if (!station->ProfileRecord->StoredOnline)
        co_return co_await WarnOfMissingPack(app.BasicDialogs, title, expected, isSilent);
    const CMwId id = title->Id;
    const SGamePackagesResult end = co_await FetchPack(app, *title, expected, isSilent);
    if (!end.IsOk) {
        station->PlaysLocalPackNextTime = !title->Pack.IsWithoutContent;
        // Nobody can choose the title again on a server (`isSilent`), so the server plays the pack that it has, unless
        // this pack lacks the title's content.
        co_return isSilent && !title->Pack.IsWithoutContent;
    }
    title = app.FindTitle(id);
    co_return bool(title);
}

static CMwRoutineOf<bool> FindExpectedPack(CGameDrovaSphere& app, FTitle& title, bool isSilent, bool asksForNewer)
{
    // If the pack of a title is missing here, an empty title stands in for it, without a pack author.
    const bool isFromPack = title->HasPackAuthor || title->Pack.IsWithoutContent;
    const CMwNodRef<CGameStation> station =
        isFromPack && title != app.TestedTitle ? FindStation(app, title->Id) : nullptr;
    if (!station || station->HasFixedTitle()) co_return true;
    const std::shared_ptr<const SGameStationDesc> wanted = station->ProfileRecord;
    if (!title->Pack.IsWithoutContent) {
        const bool playsLocalPack = std::exchange(station->PlaysLocalPackNextTime, false) || !asksForNewer;
        if (title->Pack.Checksum == wanted->TitleChecksum || playsLocalPack) co_return true;
        const bool isTold = co_await ChangeTitleOfStation(app, station, title);
        // The station now expects the pack that is on this computer, unless the station could not be changed, or the
        // master server knows a newer pack.
        if (title->Pack.Checksum == wanted->TitleChecksum) {
            if (!isSilent) co_await AskToUploadTitle(app, station, title);
            co_return true;
        }
        // Without an answer of the master server, the player plays the pack that is on this computer.
        if (!isTold && !HasAnswered(app)) co_return true;
    }
    co_return co_await FetchExpectedPack(app, title, station, isSilent);
}

CMwRoutineOf<bool> EnsureNewestTitlePack(CGameDrovaSphere& app, CMwId id)
{
    const FTitle title = app.FindTitle(id);
    const CMwNodRef<CGameStation> station = title && !title->Pack.IsWithoutContent ? FindStation(app, id) : nullptr;
    if (!station || station->HasFixedTitle()) co_return true;
    if (!co_await ChangeTitleOfStation(app, station, title)) co_return false;
    const SSha256 last = station->ProfileRecord->TitleChecksum;
    if (title->Pack.Checksum == last) co_return true;
    if (!station->ProfileRecord->StoredOnline) co_return false;
    const SGamePackagesResult end = co_await FetchPack(app, *title, last, false);
    if (end.IsCancelled && app.Game.MasterServer) app.Game.MasterServer->LastError = kNetCancelled;
    co_return end.IsOk;
}

CMwRoutine FetchTitlesOfStations(CGameDrovaSphere& app)
{
    CGamePlayerProfile* const profile = app.Game.Profile.Get();
    const CGameMasterServer* const server = app.Game.MasterServer.Get();
    if (!profile || !server || !server->IsConnected) co_return;
    const auto stations = profile->Get<CGamePlayerProfileChunk_DrovaSphereStations>()->GetStations();
    // Fetches the packs one by one, so that one that has gone from the server does not stop the others.
    for (const auto& station : stations) {
        if (!station->TitleAssigned || !station->StoredOnline || app.FindTitle(station->TitleId)) continue;
        // A player who chooses the title is told if it has been withdrawn. Otherwise, each start would ask about it.
        SGamePackages packages{ .IsSilent = app.Game.IsDedicatedServer, .MayBeWithdrawn = true };
        packages.Files.push_back(
            { .Checksum = station->TitleChecksum, .DisplayName = Widen(station->TitleId.GetText()) });
        const SGamePackagesResult end = co_await FetchPacks(app, std::move(packages));
        if (end.IsCancelled) co_return;
    }
}

// The files of a title.

// Returns whether the updater knows the group, or has received no list. Files that the updater does not know cannot be
// kept up to date. A list from an earlier evening does not count, because it may be older than the title.
static bool IsListed(const CGameDrovaSphere& app, const CFastString& group)
{
    const CGameMasterServer* const server = app.Game.MasterServer.Get();
    if (!server || server->UpdaterListXml.empty()) return true;
    CGameUpdaterList list;
    list.LoadReceivedOrKeptList(server->UpdaterListXml);
    return list.IsEmpty() || list.HasGroup(group);
}

static bool OpenPacks(CGameDrovaSphere& app, const CGameDrovaTitle& title)
{
    std::vector<CSystemFid*> files;
    for (const CGameDrovaTitle* each = &title; each; each = each->BaseTitle.Get())
        if (each->Pack.Fid) files.push_back(each->Pack.Fid.Get());
    if (!app.Packs.OpenTitle(files, [&](const CFastString& login) { return IsOwnLogin(app, login); })) return false;
    WithdrawContent(app, app.Packs.GetFilesHiddenByTitle());
    return true;
}

static CMwRoutine TellOfFailure(const CGameDrovaSphere& app, FTitle title, bool isSilent)
{
    if (isSilent)
        Log("...ERROR: Load failed. Could not install the title's files for " + title->GetTitleId() + '.');
    else
        co_await ShowMessage(app.BasicDialogs, Translated(u"Could not install or update the title's files..."));
}

CMwRoutineOf<STitleFiles> UpdateAndInstallFilesForTitle(CGameDrovaSphere& app, FTitle& title, bool isSilent,
                                                        bool asksForNewer)
{
    const FTitle former = title;
    if (!co_await FindExpectedPack(app, title, isSilent, asksForNewer)) {
        if (!title) title = former;
        co_return STitleFiles();
    }
    // The updater lists the files of a title under the id of the last title in its chain of base titles.
    const CFastString& group = title->RootTitleIdText;
    if ((!group.empty() && !IsListed(app, group)) || !OpenPacks(app, *title)) {
        co_await TellOfFailure(app, title, isSilent);
        co_return STitleFiles();
    }
    CSystemFids* const folders[] = { CSystemEngine::s_Instance->CreateFolderByPath(u":data:\\Packs\\"),
                                     &GetPacksCacheFolder() };
    std::vector<CSystemFid*> files = app.TitleData.Install(group, folders);
    std::ranges::copy(app.Packs.GetFilesInOpenTitle(), std::back_inserter(files));
    title->ResolveDescFiles();
    co_return STitleFiles{ true, { files.begin(), files.end() } };
}

void AddTitleContentToLists(CGameDrovaSphere& app, const STitleFiles& files)
{
    std::vector<CSystemFid*> all;
    for (const auto& file : files.Files) all.push_back(file.Get());
    AddContent(app, all);
    MarkOfficialArticles(app);
    SelectOfficialCampaigns(app, app.TitleCampaign.Get());
}
