// Campaigns: what the player and others have reached in them.
#include "game/application/ctn_app.h"
#include "game/application/online_scores.h"
#include "game/application/profiles/local_scores.h"
#include "game/flow/scores/map_records.h"
#include "game/flow/scores/points.h"
#include "game/flow/scores/zone_update.h"
#include "game/map/lists/campaign.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/identity.h"
#include "game/scores/league_manager.h"
#include "game/scores/scores.h"

#include <algorithm>

using FCampaign = CMwNodRef<CGameCtnCampaign>;

// Puts the official campaigns before the dynamic ones and leaves out null entries, so callers can
// use each element without a test. Campaigns from GetOrCreateExtraCampaign are not included.
std::vector<FCampaign> CGameOnlineScores::CollectCampaigns() const
{
    std::vector<FCampaign> campaigns;
    for (const auto* const list : { &m_App.OfficialCampaigns, &m_App.DynamicCampaigns })
        std::ranges::copy_if(*list, std::back_inserter(campaigns), [](const FCampaign& each) { return bool(each); });
    return campaigns;
}

// Returns a campaign that comes from no file, such as that of a group of players. The campaign is made when it is first
// asked for.
CGameCtnCampaign& CGameOnlineScores::GetOrCreateExtraCampaign(const CFastStringInt& name, CMwId id)
{
    // Name and id must both match. The same id under another name gets a campaign of its own.
    const auto known = std::ranges::find_if(
        m_GroupCampaigns, [&](const auto& each) { return each->Name == name && each->CampaignId == id; });
    if (known != m_GroupCampaigns.end()) return **known;
    constexpr int kGroups = 5;
    // The list owns the new campaign through a reference, so the returned object stays where it is
    // when the list grows.
    CGameCtnCampaign& campaign = *m_GroupCampaigns.emplace_back(new CGameCtnCampaign);
    campaign.Name = name;
    campaign.CampaignId = campaign.IconId = id;
    for (int i = 0; i < kGroups; ++i) campaign.AddChallengeGroup();
    return campaign;
}

// Counts per campaign and kind, in the order of CollectCampaigns and then of the kinds in the
// inner loop. Pairs without medals are left out: a campaign with medals in kinds 0 and 5 only adds
// two entries.
std::vector<SGameMedalCount> CGameOnlineScores::CollectAllCampaignMedalCounters() const
{
    std::vector<SGameMedalCount> counts;
    for (const FCampaign& campaign : CollectCampaigns())
        for (const u32 kind : { 0, 1, 5, 2, 6 }) {
            const SMedalCounts medals = campaign->CountMedalsForMapType(EMapTypeCode(kind));
            if (medals.NbMedals != 0) counts.push_back({ campaign->CampaignId.GetText(), kind, medals });
        }
    return counts;
}

// What the player has reached.

void CGameOnlineScores::RefreshCampaignPlayerScores(CGameCtnCampaign& campaign)
{
    // Comes before the checks, so that the maps have current medals even if there are no scores to
    // apply, and before the count below.
    campaign.UpdateMedals();
    CGamePlayerProfileChunk_GameScores* const own = GetSignedInOrCurrentScores();
    const CGameCampaignScores* const scores =
        CampaignsScoresManager ? CampaignsScoresManager->FindCampaign(campaign.CampaignId) : nullptr;
    // Does not wait for the player's turn, but gives up. UpdateCampaign therefore calls
    // WaitForOwnTurn before it comes here.
    if (!own || !scores || !IsSignedInPlayersTurn()) return;
    constexpr u32 kKinds = 8;
    for (u32 kind = 0; kind < kKinds; ++kind) {
        CGamePlayerOfficialScores* const record = own->FindPlayerScores(campaign.CampaignId, kind);
        // Kinds without a record are skipped, and no record is made here.
        if (!record) continue;
        RefreshPlayerScoresIdentity(*record);
        const u32 medals = CountMedalsOnMapsOfKind(campaign, kind);
        // The count of a campaign that has ended stays frozen. Otherwise, if 12 is stored and the
        // maps now give 13, 13 is set and committed at once, and an equal count leaves the value
        // untouched.
        if (!scores->HasCampaignEnded && medals != record->Value.Current) {
            record->Value.SetNew(medals);
            record->Value.Commit();
        }
        // Also done if the player's own count is unchanged, because the scores of the others may
        // be new.
        CampaignsScoresManager->ApplyCampaignPlayerScores(campaign.CampaignId, kind, *record, GetZonesForScores(),
                                                          true);
    }
}

static CMwRoutine UpdatePlayerRecords(const CGameCtnApp& app, CMwId id)
{
    const CMwNodRef<CGamePlayerProfileChunk_GameScores> own = GetSignedInOrCurrentScores();
    if (!own || !own->NeedsCampaignPlayerRecords(id, g_OnlineSettings.PlayerRecordsDelay)) co_return;
    // May be null. The request is sent all the same, and its answer is then ignored. The callback
    // holds a reference, so a campaign that was found lives until the answer arrives.
    const FCampaign campaign = FindCampaign(app, id, true);
    const SGameMasterResult end =
        co_await AskMasterServer(CMwNodRef<CGameMasterServerRequest>(new CGameMasterServerRequest(
            "GetCampaignPlayerRecords", { { "c", id.GetText() } }, [campaign](const CGameMasterAnswer& answer) {
                if (!campaign) return;
                for (const TiXmlElement* const entry : answer.List("m")) {
                    const CFastString uid = CXmlShortNameChildFields(*entry).Text("u");
                    // Goes on after a match, so that a map which appears in several groups is
                    // updated in each of them.
                    for (const auto& group : campaign->ChallengeGroups)
                        for (const auto& map : group->Maps)
                            if (map->HasUid(uid)) ReadPlayerMapScore(*entry, *map);
                }
            })));
    // Reports failures as well. `own` was taken before the wait, so the outcome goes to the scores
    // for which the request was made, even if another player has signed in meanwhile.
    own->OnCampaignPlayerRecords(id, bool(end));
}

// The scores of other players in campaigns.

// Returns true if the list has the scores of the player's zone, or if the player has no zone. The list can lack this
// zone after the player has moved, or when another player signs in at this machine. Then even the scores of a campaign
// that has ended are fetched again.
static bool HasOwnZone(CGameZoneScoresList& list)
{
    const auto* const account = GetSignedInOrCurrentAccount();
    const SGameZoneScores* const zone = account ? list.Find(account->OnlinePath) : nullptr;
    // A zone that is listed but has a zero fetch date counts as lacking, because its scores were
    // never fetched.
    return !account || account->OnlinePath.empty() || (zone && !IsPackedTimeZero(zone->Fetch.FetchDate));
}

void CGameOnlineScores::RequestCampaignScores(CMwId id)
{
    if (!IsConnected() || !CampaignsScoresManager) return;
    CGameCampaignScores& scores = CampaignsScoresManager->GetCampaign(id);
    if (scores.HasCampaignEnded && HasOwnZone(scores.List)) return;
    // Allows one update per campaign at a time. A further request has no effect until the running
    // update has left the list.
    if (std::ranges::find(*m_CampaignUpdates, id, &SCampaignUpdate::Campaign) != m_CampaignUpdates->end()) return;
    // Applies the scores that are already here, because the update may take many frames.
    if (CGameCtnCampaign* const campaign = FindCampaign(m_App, id, true)) RefreshCampaignPlayerScores(*campaign);
    // CampaignScoresRequestsCompleter carries the update on, so that task must be running for it
    // to get anywhere.
    m_CampaignUpdates->push_back({ id, UpdateCampaign(id) });
}

CMwRoutine CGameOnlineScores::CampaignScoresRequestsCompleter()
{
    // Shares ownership of the list, because StopTasks gives the member a new one while this loop
    // may still be going through the old one.
    const std::shared_ptr<FCampaignUpdates> updates = m_CampaignUpdates;
    // Resumes each update once per frame and drops those that have ended.
    for (;; co_await NextFrame())
        updates->remove_if([](SCampaignUpdate& campaign) { return !campaign.Update.Resume(); });
}

// Waits while another player has the turn at this machine. The maps show that player's medals then, but the medals of
// the signed-in player are to be counted.
static CMwRoutine WaitForOwnTurn()
{
    while (!IsSignedInPlayersTurn()) co_await NextFrame();
}

// Works in two stages: the player's own records, if the server offers them, and then the scores of
// the zones. Each stage first waits for a connection and for the solo task to be idle, so an
// update can stay in the list for a long time.
CMwRoutine CGameOnlineScores::UpdateCampaign(CMwId id)
{
    // Held by reference across the waits, because ReleaseTitle can clear the member in the
    // meantime.
    const CMwNodRef<CGameCampaignsScoresManager> manager = CampaignsScoresManager;
    const CMwNodRef<CGameCampaignScores> scores = &manager->GetCampaign(id);
    const auto mayAsk = [&] { return IsConnected() && SoloScoresTask.IsIdle(); };

    while (!mayAsk()) co_await NextFrame();
    if (m_App.Game.MasterServer->HasFeature("OfficialRecords")) {
        co_await UpdatePlayerRecords(m_App, id);
        co_await WaitForOwnTurn();
        // Looked up after the waits rather than before, so that a campaign which has gone
        // meanwhile is simply skipped.
        if (CGameCtnCampaign* const campaign = FindCampaign(m_App, id, true)) RefreshCampaignPlayerScores(*campaign);
        NotifyMenus();
    }
    while (!mayAsk() || GetSoloRequest().Kinds == 0) co_await NextFrame();
    // Kept for the whole fetch, so that the tests of `Kinds` below match what was asked for, even
    // if GetSoloRequest returns something else by then.
    const SGameScoreRequest what = GetSoloRequest();
    // The fetch gets a pointer to HasCampaignEnded, the flag by which RequestCampaignScores later
    // decides whether to ask again. If the fetch returns false, nothing is computed or saved.
    if (!co_await FetchNewZoneScores(Downloads, scores.Get(), scores->List,
                                     { "GetCampaignScores", CGameZoneScoresList::EFile::Campaign, what,
                                       GetZonesForScores(), id.GetText(), &scores->HasCampaignEnded }))
        co_return;
    co_await WaitForOwnTurn();
    if (CGameCtnCampaign* const campaign = FindCampaign(m_App, id, true)) {
        // `Kinds` is a set of bits, so both computations can run. They come before the refresh,
        // which applies the manager's scores to the player's records.
        if ((what.Kinds & kSkillScores) != 0) UpdateCampaignSkillPoints(*manager, *campaign);
        if ((what.Kinds & kMedalScores) != 0) UpdateCampaignMedalScores(*manager, *campaign);
        RefreshCampaignPlayerScores(*campaign);
    }
    SaveCampaignScores();
    NotifyMenus();
}

// Links from campaigns and their maps to their scores. The links are set while a title is loaded.

void CGameOnlineScores::BindToPlayer()
{
    // LinkCampaignScores uses the manager without a test of its own, so this check has to come
    // first.
    if (!CampaignsScoresManager) return;
    EnsureCampaignPlayerScoresZones();
    for (const FCampaign& campaign : CollectCampaigns()) LinkCampaignScores(*campaign);
    RankPlayerInLadder();
}

// Can run again for the same campaign, for example for another player, and then replaces the old
// links. They lead into the manager and the profile, so UnlinkCampaignScores has to remove them
// before a title's scores are released.
void CGameOnlineScores::LinkCampaignScores(CGameCtnCampaign& campaign)
{
    CGamePlayerProfileChunk_GameScores* const own = GetSignedInOrCurrentScores();
    campaign.CampaignScores = &CampaignsScoresManager->GetCampaign(campaign.CampaignId);
    campaign.CampaignPlayerScores = own ? &own->GetCampaignPlayerScores(campaign.CampaignId) : nullptr;
    const CGameLeagueManager* const zones = m_App.Game.WorldZones.Get();
    const CGameLeague* const world = zones ? zones->FindRootLeague() : nullptr;
    // Without this, linking again would list each map twice: 25 maps would give 50 ids.
    campaign.CampaignScores->Maps.clear();
    for (const auto& group : campaign.ChallengeGroups)
        for (const auto& map : group->Maps) {
            CGameChallengeScores& records = CampaignsScoresManager->GetMap(map->MapIdent.Id.GetText());
            // Falls back to a fixed name if there are no zones or they have no root.
            records.WorldZone = world ? world->Name : u"World";
            records.ScoreKind = map->GetScoreKind();
            map->SetGeneralOfficialScores(&records);
            campaign.CampaignScores->Maps.push_back(map->MapIdent.Id);
        }
}

// Removes only the links. The scores stay in the manager, so they can still be saved afterwards.
void CGameOnlineScores::UnlinkCampaignScores(CGameCtnCampaign& campaign)
{
    for (const auto& group : campaign.ChallengeGroups)
        for (const auto& map : group->Maps) map->SetGeneralOfficialScores(nullptr);
    campaign.CampaignScores = {};
    campaign.CampaignPlayerScores = {};
}

// Keeps the scores of the campaigns that CollectCampaigns returns, so it must run after the
// campaigns of the title are in the app's lists. With empty lists, no id would be kept.
void CGameOnlineScores::PurgeUnusedCampaignScores()
{
    std::vector<CMwId> kept;
    for (const FCampaign& campaign : CollectCampaigns()) kept.push_back(campaign->CampaignId);
    // The profile is purged only if there is one, the manager in either case.
    if (CGamePlayerProfileChunk_GameScores* const own = GetSignedInOrCurrentScores()) own->PurgeCampaigns(kept);
    CampaignsScoresManager->PurgeCampaigns(kept);
}

// Makes an entry for each zone that GetZonesForScores returns, because pages also show zones in which the player is not
// ranked.
void CGameOnlineScores::EnsureCampaignPlayerScoresZones()
{
    CGamePlayerProfileChunk_GameScores* const own = GetSignedInOrCurrentScores();
    const auto* const account = GetSignedInOrCurrentAccount();
    // Without a zone path there is no place in the ranking to prepare, so no record is made.
    if (!own || !account || account->OnlinePath.empty()) return;
    const std::vector<CFastStringInt> zones = GetZonesForScores();
    for (const FCampaign& campaign : CollectCampaigns()) {
        // Makes a record just for the kind that fits the campaign's type.
        // RefreshCampaignPlayerScores skips kinds without a record, so this gives it something to
        // fill in a new campaign.
        CGamePlayerOfficialScores& record =
            own->GetPlayerScores(campaign->CampaignId, CampaignTypeToMapTypeCode(campaign->Type));
        for (const CFastStringInt& zone : zones) record.EnsureZone(zone);
    }
}
