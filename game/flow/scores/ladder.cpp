/*
 * Turns the ladder points of the local player into a place in each of his zones by means of the
 * ranking curves, and fetches newer rankings from the master server. A fetch that brings something
 * ends in RecomputeLadderRank, which ranks, saves and then tells the menus. All ranking passes
 * through UpdateLadderPlayerScores, which first refreshes the record in the profile and then
 * decides whether the rank in the player's ladder info changes too.
 */
#include "game/flow/scores/ladder.h"

#include "core/text/format.h"
#include "game/application/online_scores.h"
#include "game/current_game.h"
#include "game/flow/scores/zone_update.h"
#include "game/players/player_info.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_scores.h"
#include "game/profile/identity.h"
#include "game/profile/profile.h"
#include "game/scores/scores.h"

#include <algorithm>
#include <cmath>

static void ApplyLadderPoints(CGameLadderScores& scores, CGamePlayerOfficialScores& record, float points)
{
    // The value is a whole number, so 1234.567 points become 1235, and negative points count as 0.
    // The text in the zone entries below is made from the unrounded points and reads 1234.57.
    record.Value.SetNew(u32(std::lround(std::max(points, 0.f))));
    record.Value.Commit();
    record.Value.IsChanged = false;
    for (const auto& [key, entry] : record.GetZones()) {
        SGameZoneScores& zone = scores.List.Get(key);
        const SGameRankingCurve* const curve = zone.FindCurve(0);
        entry->SetName(record.NickName);
        entry->Login = record.Login;
        // A zone that has no curve of type 0 gives no place, which is stored as kNoScore.
        entry->SetRank(curve ? curve->RankForPoints(points) : kNoScore);
        entry->Score = Widen(Format("%.2f", points));
        entry->Count = zone.PlayersCount;
    }
}

u32 UpdateLadderPlayerScores(CGameLadderScores& scores, bool canLoseRank)
{
    const CGamePlayerProfile* const profile = GetSignedInOrCurrentProfile();
    CGamePlayerInfo* const player = CurrentGame().LocalPlayer.Get();
    if (!profile || !profile->GameScores || !profile->AccountSettings || !player) return 0;
    CMwNodRef<CGamePlayerOfficialScores>& record = profile->GameScores->LadderRecord;
    if (!record) record = new CGamePlayerOfficialScores;
    // Must come before ApplyLadderPoints, which copies the login and nickname from the record and
    // fills just those zones that the record already has.
    RefreshPlayerScoresIdentity(*record);
    SPlayerLadderInfo& ladder = player->Ladder;
    ApplyLadderPoints(scores, *record, ladder.LadderScore);

    const auto& steps = profile->AccountSettings->LeagueSteps;
    const CGameHighScore* const world = steps.empty() ? nullptr : record->FindZone(steps[0]);
    // The zone entries are already rewritten here, so these cases keep the former LadderRank but
    // not the former entries. With 0 points the rank stays even if `canLoseRank` is set.
    if (!world || ladder.LadderScore == 0 || (world->GetRank() == kNoScore && !canLoseRank)) return 0;
    const u32 former = std::exchange(ladder.LadderRank, world->GetRank());
    // A smaller number is a better place: from 100 to 90 is a gain of 10. From 100 to 140 gives 0,
    // because the unsigned difference would wrap around.
    return former == SPlayerLadderInfo::kUnknown || former < ladder.LadderRank ? 0 : former - ladder.LadderRank;
}

void CGameOnlineScores::StartUpdateLadderScores()
{
    if (LadderScoresTask.IsIdle()) LadderScoresTask.Start(UpdateLadderScores());
}

CMwRoutine CGameOnlineScores::UpdateLadderScores()
{
    // This reference keeps the rankings alive while the routine waits for the download, even if
    // the member is set to something else meanwhile.
    const CMwNodRef<CGameLadderScores> scores = LadderScores;
    const auto* const account = GetSignedInOrCurrentAccount();
    if (!scores || !IsConnected() || !account || account->OnlinePath.empty()) co_return;
    const SGameScoreRequest what = { CurrentGame().MasterServer->LadderScoresTime, kLadderScores,
                                     g_OnlineSettings.LadderGrace, g_OnlineSettings.LadderAge,
                                     g_OnlineSettings.LadderRetry };
    if (!co_await FetchNewZoneScores(
            Downloads, scores.Get(), scores->List,
            { "GetLadderScores", CGameZoneScoresList::EFile::Ladder, what, { account->OnlinePath } }))
        co_return;
    RecomputeLadderRank();
}

// Finds the player's places in the ladder rankings that this machine has stored, even if they were fetched for another
// player. The places in the profile stay until the master server has told the player's points.
void CGameOnlineScores::RankPlayerInLadder()
{
    const CGamePlayerInfo* const player = CurrentGame().LocalPlayer.Get();
    const auto* const account = GetSignedInOrCurrentAccount();
    const auto* const scores = GetSignedInOrCurrentScores();
    if (!LadderScores || !IsConnected() || !IsSignedInPlayersTurn() || !player || !account || !scores) return;
    const SPlayerLadderInfo& ladder = player->Ladder;
    const bool hasRank = ladder.LadderRank != SPlayerLadderInfo::kUnknown;
    // Going on would write 0 points over the stored record. If there is no record yet, the update
    // below runs nevertheless and creates one.
    if (!hasRank && ladder.LadderScore == 0 && scores->LadderRecord) return;
    // The ranking curve knows the places for some numbers of points only, and estimates all others. So the player's own
    // points and place are added to it.
    if (hasRank && !account->LeagueSteps.empty())
        LadderScores->SetPlayerPoints(account->LeagueSteps[0], ladder.LadderRank, ladder.LadderScore);
    UpdateLadderPlayerScores(*LadderScores, false);
}

void CGameOnlineScores::RecomputeLadderRank()
{
    RankPlayerInLadder();
    SaveLadderScores();
    NotifyMenus();
}
