/*
 * Takes an official run from the request to start it to the money for its medals, shows the
 * summary of a race, and moves the player to another zone. StartOfficialRecordAttempt fills
 * app.CurrentOfficialRecord, and CheckStartAllowed then asks the master server and sets the
 * record's state. The answer also fills app.OfficialRunTerms, from which OnOfficialRecordEnded
 * later pays, so the terms have to last for the whole run. These routines are suspended during
 * dialogs and requests, so the answer handlers check that the app still exists.
 */
#include "game/flow/scores/official_records.h"

#include "core/commands/clock.h"
#include "core/text/format.h"
#include "game/application/online_scores.h"
#include "game/application/server_wait.h"
#include "game/application/translated.h"
#include "game/dialogs/confirmations.h"
#include "game/dialogs/player/check_request.h"
#include "game/dialogs/player/map_rankings.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/campaign.h"
#include "game/map/lists/map_info_cache.h"
#include "game/menus/menu_answers.h"
#include "game/online/official_record.h"
#include "game/players/player_info.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/identity.h"
#include "game/scores/known_scores.h"
#include "game/scores/league.h"
#include "game/scores/scores.h"

#include <algorithm>
#include <numeric>

void UpdateOfficialRecordsPeriod(CGameCtnApp& app)
{
    const CGameMasterServer* const server = app.Game.MasterServer.Get();
    const SGameNamedValue* const period = server ? server->FindOnlineSetting("OfficialRecordsPeriod") : nullptr;
    // Without a server or the setting, the former earliest start stays in force.
    if (period) app.OfficialRunTerms->EarliestStart = GetTimeAfter(period->Value);
}

// The start of an official run.

using FRecord = CMwNodRef<CGameOfficialRecord>;

static CMwRoutine OnOfficialRecordBrokenOnStart(CGameCtnApp& app, FRecord record)
{
    co_await ShowMessage(app.BasicDialogs,
                         FormatArgs(Translated(u"Official error mode:\n%1"), { record->StartRequestErrorMessage }));
    if (auto* const account = GetSignedInOrCurrentAccount())
        account->AddQuenzars(app.OfficialRunTerms->MoneyIfStartFails);
    // Comes last, so that the record keeps its Broken state and error text while the message is on
    // the screen.
    record->Reset();
}

static CMwNodRef<CGameMasterServerRequest> NewStartRequest(CGameCtnApp& app, FRecord record)
{
    // The handler holds the record itself but has only a link to the app, so it does nothing if
    // the app is gone when the answer arrives.
    const CMwNodLink<CGameCtnApp> link = &app;
    // Without a map, an empty id is used and sent.
    const CMwId map = record->Challenge ? record->Challenge->Identifier.Id : CMwId();
    return new CGameMasterServerRequest(
        record->IsCustom ? "StartCustomOfficialRecord" : "StartOfficialRecord",
        { { "u", map.GetText() }, { "a", record->IsCustom ? app.OfficialRunTerms->CustomAdSuffix : CFastString() } },
        [link, record](const CGameMasterAnswer& answer) {
            if (!link) return;
            record->ValidationSeed = answer.Number("vs");
            record->UploadReplayKey = answer.Number("uk");
            // Amounts beyond the size of MedalMoney are ignored. If the answer has fewer, the rest
            // stay at the 0 that CheckStartAllowed has set.
            auto amount = link->OfficialRunTerms->MedalMoney.begin();
            for (const TiXmlElement* const entry : answer.List("mm"))
                if (amount != link->OfficialRunTerms->MedalMoney.end())
                    *amount++ = CXmlShortNameChildFields(*entry).Number("v");
            link->OfficialRunTerms->MoneyIfStartFails = std::atoi(answer.Text("cc").c_str());
        });
}

// Asks the master server whether the player may start an official run. If so, starts it.
static CMwRoutine CheckStartAllowed(CGameCtnApp& app, FRecord record)
{
    using EState = CGameOfficialRecord::EState;
    record->State = EState::Starting;
    // The terms are cleared before the question, so that money from an earlier run cannot be paid
    // if this answer names none.
    app.OfficialRunTerms->MedalMoney = {};
    app.OfficialRunTerms->MoneyIfStartFails = 0;
    // If the check says no, the state goes back to None. That is not a broken start: no message is
    // shown here and no money is given.
    if (!co_await CheckRequestAllowed(app, NewStartRequest(app, record), !record->IsCustom)) {
        record->State = EState::None;
        co_return;
    }
    // The two times enclose the start request alone, not the check before it, during which the
    // player may be looking at a dialog.
    record->StartRequestTime = MwGetTime(EMwClock::Computer);
    const SGameMasterResult end = co_await AskMasterServer(NewStartRequest(app, record));
    record->StartResponseTime = MwGetTime(EMwClock::Computer);
    // The flags and the state are set together from the one result: a success is allowed, running
    // and not broken, a failure the opposite.
    record->IsAllowed = record->IsRunning = bool(end);
    record->IsBroken = !end;
    record->State = end ? EState::Running : EState::Broken;
    if (end) co_return;
    record->StartRequestErrorMessage = end.Text;
    co_await OnOfficialRecordBrokenOnStart(app, record);
}

CMwRoutine StartOfficialRecordAttempt(CGameCtnApp& app, bool isOnCustomServer)
{
    if (!app.CurrentOfficialRecord) app.CurrentOfficialRecord = new CGameOfficialRecord;
    // Holds the record during the waits, even if the app's field is given another one.
    const FRecord record = app.CurrentOfficialRecord;
    // The same object serves one attempt after another, so it is reset before the fields of this
    // attempt are filled in.
    record->Reset();
    record->IsCustom = isOnCustomServer;
    record->Challenge = app.GetChallenge();
    record->ChallengeInfo = record->Challenge ? MapInfoCache().FindByUid(record->Challenge->Identifier.Id) : nullptr;
    record->User = app.Game.LocalPlayer.Get();
    if (isOnCustomServer) {
        app.BasicDialogs->CloseAllDialogs();
        app.CloseMenus();
    }
    const bool isTime = IsTimeReached(MwGetTime(EMwClock::Computer), app.OfficialRunTerms->EarliestStart);
    if (!IsSignedInPlayersTurn())
        co_return; // no attempt starts: somebody else has the turn, but the run would count for the signed-in player
    // A run on a custom server depends on CustomEnabled alone. The other kind needs the earliest
    // start to have passed and the feature to be offered. If the condition fails, the record keeps
    // the map and the player, but no request is sent.
    if (isOnCustomServer ? app.OfficialRunTerms->CustomEnabled : isTime && IsOfferedOnline("OfficialRecords"))
        co_await CheckStartAllowed(app, record);
}

// The end of a run.

CMwRoutine OnOfficialRecordEnded(CGameCtnApp& app, CMwNodRef<CGameCtnChallengeInfo> map, bool isOnCustomServer)
{
    const auto& money = app.OfficialRunTerms->MedalMoney;
    // The s64 start value makes the sum run in 64 bits. The amounts 0, 0, 5 and 2 give 7.
    const s64 sum = std::accumulate(money.begin(), money.end(), s64(0));
    // A sum of 0 skips the payment, the dialog and the update of the medal.
    if (!isOnCustomServer && sum != 0) {
        // The sum is paid before the dialog opens, so it does not depend on the player's answer.
        // It covers all amounts, while the dialog gets the first three.
        if (auto* const account = GetSignedInOrCurrentAccount()) account->AddQuenzars(sum);
        if (app.Menus)
            co_await WaitForAnswer(app.Menus, app.Menus->Part<CConfirmations>().DialogGainMedalMoney_Show(
                                                  { .Bronze = money[0], .Silver = money[1], .Gold = money[2] }));
        if (map) map->UpdateOfficialMedal();
    }
    // The date is set after both kinds of run, whether or not there was money.
    if (map) SetPackedTimeUtcNow(map->OfficialRecordDate);
    const CFastStringInt result = app.CurrentOfficialRecord ? app.CurrentOfficialRecord->ResultMessage : u"";
    if (isOnCustomServer && !result.empty()) co_await ShowMessage(app.BasicDialogs, result);
}

// Leaves its result in OfficialRunTerms->Rankings, where the caller reads it after the wait.
static CMwRoutine GetCustomOfficialChallengeRankings(CGameCtnApp& app, CMwId map)
{
    const CMwNodLink<CGameCtnApp> link = &app;
    co_await AskBehindMessage(
        app.BasicDialogs,
        new CGameMasterServerRequest("GetCustomOfficialChallengeRankings", { { "u", map.GetText() } },
                                     [link](const CGameMasterAnswer& answer) {
                                         if (!link) return;
                                         auto& rankings = link->OfficialRunTerms->Rankings;
                                         // Assigning a new value also drops the scores of the map
                                         // that was asked for before.
                                         rankings = { .Title = answer.TextInt("t") };
                                         for (const TiXmlElement* const entry : answer.List("h"))
                                             rankings.Scores.emplace_back(new CGameHighScore)->ReadFromXml(*entry);
                                     }));
}

CMwRoutine ShowPlaygroundResult(CGameCtnApp& app, SPlaygroundResult result)
{
    if (result.IsNetworkGame && !result.ShowsSkillPoints) co_return;
    const CGameChallengeScores* const records = result.Map ? result.Map->GeneralOfficialScores.Get() : nullptr;
    const auto* const account = GetSignedInOrCurrentAccount();
    // Fills in a former record just where the caller knows none, from the stored world ranking.
    // That ranking is searched for the signed-in login, so it must not be used while a friend has
    // the turn.
    if (records && account && IsSignedInPlayersTurn() && IsOfferedOnline("SoloSkillsScores") &&
        !KnownScore(result.FormerRecord))
        result.FormerRecord = records->FindRecordOf(account->OnlineLogin, records->WorldZone);

    const CGamePlayerProfileChunk_GameScores* const own = GetSignedInOrCurrentScores();
    const u32 points = result.Map && own && own->SoloRecord ? own->SoloRecord->Value.Current : kNoScore;
    // The former points are the present ones less the last gain: 100 points with a gain of 30 were
    // 70. The gain is limited to the points, so 20 points with a gain of 30 give 0 instead of
    // wrapping around. Unknown points stay unknown.
    const u32 gain = result.Map ? result.Map->GetLastSkillPointGain() : 0;
    co_await app.DialogEndRaceSummary(
        { .FormerMedal = result.FormerMedal,
          .Medal = result.Medal,
          .FormerRecord = result.FormerRecord,
          .Record = result.RunResult,
          .FormerSkillPoints = points == kNoScore ? kNoScore : points - std::min(points, gain),
          .SkillPoints = points,
          .IsNetworkGame = result.IsNetworkGame,
          .ShowsSkillPoints = result.ShowsSkillPoints,
          .ShowsCustomServerRankings = result.ShowsCustomServerRankings });
    if (!result.ShowsSkillPoints || !result.ShowsCustomServerRankings || !result.Map) co_return;
    // Must finish before the dialog opens, which is given the title from these rankings.
    co_await GetCustomOfficialChallengeRankings(app, result.Map->MapIdent.Id);
    if (app.Menus)
        co_await WaitForAnswer(app.Menus, app.Menus->Part<CMapRankings>().DialogChallengeRankings(
                                              { .Map = result.Map,
                                                .CustomServerRankingsTitle = app.OfficialRunTerms->Rankings.Title,
                                                .ShowsCustomServerRankings = true }));
}

// The zone of the world in which the player is ranked.

// Makes campaigns that have ended ask for their scores once more, because the new zone has other results.
static void ForgetZoneScores(const CGameCtnApp& app)
{
    for (const auto& campaign : app.Scores->CollectCampaigns())
        if (CGameCampaignScores* const scores = campaign->CampaignScores.Get(); scores && scores->HasCampaignEnded)
            for (SGameZoneScores& zone : scores->List.Zones) zone.Fetch = {};
    // The player's own zone entries are cleared whether or not a campaign has ended.
    if (CGamePlayerProfileChunk_GameScores* const own = GetSignedInOrCurrentScores()) own->ClearZoneEntries();
}

CMwRoutineOf<bool> LaunchMoveFromLeagueRequest(CGameCtnApp& app, CMwNodRef<CGameLeague> zone)
{
    const CFastStringInt path = zone->GetPathAndName();
    CGameMasterServer* const server = app.Game.MasterServer.Get();
    // While requests are switched off, the move happens on this machine alone, and the server
    // object is just told the new path.
    if (CGameMasterServer::s_AreRequestsEnabled) {
        const SGameMasterResult end = co_await AskBehindMessage(
            app.BasicDialogs, server ? server->MoveFromLeague(path) : nullptr, u"Updating your zone...");
        if (!end) {
            const CFastStringInt reason = end.Text.empty() ? CFastStringInt() : u":\n" + end.Text;
            co_await ShowMessage(app.BasicDialogs, Translated(u"An error occurred when\nupdating your zone") + reason);
            co_return false;
        }
    } else if (server)
        server->PlayerZonePath = path;
    // Reached after the server has agreed or when requests are off. A refused move has returned
    // above, with the account, the player and the scores untouched.
    if (auto* const account = GetSignedInOrCurrentAccount()) account->SetLeague(zone.Get());
    if (CGamePlayerInfo* const player = app.Game.LocalPlayer.Get()) player->ZonePath = path;
    ForgetZoneScores(app);
    co_return true;
}
