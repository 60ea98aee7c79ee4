/*
 * Keeps the station list of the program in step with the records in the player's profile, and
 * moves titles into and out of stations. CreateStations first completes the records and then
 * rebuilds app.Stations from them, so the profile is the source and the list a copy.
 * PutIntoStation and EmptyStation both unload the current title before they go on to
 * ChangeTitleOfStation. That routine writes a station's record only after
 * UpdateDrovaSphereStationInfos has succeeded, so a failed update leaves the record alone.
 */
#include "game/flow/titles/stations.h"

#include "core/text/format.h"
#include "game/application/translated.h"
#include "game/flow/account/online_profile.h"
#include "game/flow/titles/install.h"
#include "game/flow/titles/load.h"
#include "game/menus/dialog_answers.h"
#include "game/profile/profile.h"
#include "game/session/ctn_network.h"
#include "game/session/downloads/package_upload.h"

#include <algorithm>

void CreateStations(CGameDrovaSphere& app)
{
    CGamePlayerProfile* const profile = app.Game.Profile.Get();
    if (!profile) return;
    constexpr s32 kFirst = 1000000;
    constexpr const char* kOwn[] = { "SKVelkan", "BOKyrel", "SKDorlen", "SKArvenna" };
    auto& chunk = *profile->Get<CGamePlayerProfileChunk_DrovaSphereStations>();
    // The place in kOwn fixes the id: SKDorlen, at index 2, gets 1000002. A title that already has
    // a station is skipped, so repeated calls add no duplicates.
    for (s32 i = 0; i < s32(std::size(kOwn)); ++i)
        if (const CMwId title(kOwn[i]); chunk.FindStationByTitle(title) < 0)
            chunk.AddStation(kFirst + i, 1, title, {}, 0);
    // Adds an empty station for the next title, if there is none.
    const auto& stations = chunk.GetStations();
    // One station without a title is enough to skip this. Otherwise the search starts behind the
    // ids of the own titles, at 1000004, and takes the first id that is not in use, for example
    // 1000005 if 1000004 is taken.
    if (std::ranges::all_of(stations, [](const auto& each) { return each->TitleId.IsAssigned(); })) {
        s32 id = kFirst + s32(std::size(kOwn));
        while (chunk.FindStation(id) >= 0) ++id;
        chunk.AddStation(id, 0, {}, {}, 0);
    }
    app.Stations.clear();
    for (const auto& desc : chunk.GetStations()) app.Stations.emplace_back(new CGameStation)->InitFromDesc(desc);
}

void CGameDrovaSphere::RefreshStations() { CreateStations(*this); }

CMwNodRef<CGameStation> FindStation(const CGameDrovaSphere& app, CMwId title)
{
    const auto station = std::ranges::find_if(
        app.Stations, [title](const auto& each) { return each->HasTitle() && each->ProfileRecord->TitleId == title; });
    return station == app.Stations.end() ? nullptr : *station;
}

// Changing the title of a station.

CMwRoutineOf<bool> ChangeTitleOfStation(CGameDrovaSphere& app, CMwNodRef<CGameStation> station, FTitle title)
{
    // The changes go into a copy, because the routine can be suspended or cancelled while it waits
    // for the answer.
    const auto changed = std::make_shared<SGameStationDesc>(*station->ProfileRecord);
    changed->TitleId = title ? title->Id : CMwId();
    if (title) changed->TitleChecksum = title->Pack.Checksum;
    // The flag belongs to one exact pack. It survives only if the checksum is the same as before.
    changed->StoredOnline &= changed->TitleChecksum == station->ProfileRecord->TitleChecksum;
    if (!co_await UpdateDrovaSphereStationInfos(app, changed)) co_return false;
    *station->ProfileRecord = *changed;
    co_return true;
}

// Offers to upload the pack of a title, so that the player has it on other machines.
CMwRoutine AskToUploadTitle(CGameDrovaSphere& app, CMwNodRef<CGameStation> station, FTitle title)
{
    const CMwNodRef<CGameDownloads> downloads = GetDownloads(app);
    // The station may expect another pack than the local one after the master server has answered.
    // Equal checksums show that the local file is the one to upload.
    const bool isWanted =
        !station->ProfileRecord->StoredOnline && station->ProfileRecord->TitleChecksum == title->Pack.Checksum;
    if (!isWanted || !title->Pack.Fid || !downloads || !app.Game.IsConnectedToMasterServer) co_return;
    const CFastStringInt question =
        Translated(u"The title pack is not stored in the cloud.\nDo you want to upload it?");
    if (co_await AskConsent(app.BasicDialogs, { .Message = question }) &&
        co_await UploadTitlePackage(downloads, title->Pack.Fid, title->Pack.Checksum))
        station->ProfileRecord->StoredOnline = true;
}

static CMwRoutineOf<bool> PutIntoStation(CGameDrovaSphere& app, FTitle title, CMwNodRef<CGameStation> station)
{
    if (!title) co_return false;
    co_await UnloadAndTeardownDrovaTitle(app);
    const bool isInstalled = (co_await UpdateAndInstallFilesForTitle(app, title, false)).AreInstalled;
    co_await UnloadAndTeardownDrovaTitle(app); // closes the packs that the installation has opened
    // Without a station or a pack author no record is changed, and the result only tells whether
    // the files are installed.
    if (!isInstalled || !station || !title->HasPackAuthor) co_return isInstalled;
    const bool isChanged = co_await ChangeTitleOfStation(app, station, title);
    co_await AskToUploadTitle(app, station, title);
    co_return isChanged;
}
CMwRoutineOf<bool> CGameDrovaSphere::InstallTitleInStation(FTitle title, CMwNodRef<CGameStation> station)
{
    return PutIntoStation(*this, std::move(title), std::move(station));
}

static CMwRoutineOf<bool> EmptyStation(CGameDrovaSphere& app, CMwNodRef<CGameStation> station)
{
    co_await UnloadAndTeardownDrovaTitle(app);
    co_return co_await ChangeTitleOfStation(app, station, nullptr);
}
CMwRoutineOf<bool> CGameDrovaSphere::RemoveTitleFromStation(CMwNodRef<CGameStation> station)
{
    return EmptyStation(*this, std::move(station));
}
