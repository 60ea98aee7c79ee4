#include "game/session/tools/ladder_match.h"

#include "game/current_game.h"
#include "game/map/document/challenge.h"
#include "game/players/player_info.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/session/ctn_network.h"
#include "game/session/mode_script/score.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/session/rounds/map_file.h"
#include "game/session/sending.h"

#include <algorithm>

using ELadderMode = CGameCtnNetServerInfo::ELadderMode;

bool CGameLadderMatch::IsRanked() const
{
    return m_Session.IsHosting && IsPlayingOnInternet(m_Session) && m_Session.MasterServer->MayHostLadderMatches &&
           m_Session.GetCtnServerInfo().LadderMode != ELadderMode::NoLadder;
}

void CGameLadderMatch::Discard()
{
    for (const auto& score : m_Scores) score->IsRegisteredForLadderMatch = false;
    m_Scores.clear();
    m_Excluded.clear();
}

// Does nothing if `request` is null.
static CMwRoutine SendToMasterServer(CMwNodRef<CGameMasterServerRequest> request)
{
    if (request) co_await AskMasterServer(request);
}

CMwRoutine CGameLadderMatch::Open()
{
    Discard();
    CGameCtnNetServerInfo& server = m_Session.GetCtnServerInfo();
    if (std::exchange(server.LadderMode, server.NextLadderMode) != server.NextLadderMode)
        server.UpgradeInfoLevel(EServerInfoUpdate::All);
    const CGameCtnChallenge* const map = m_Session.MapFile->Map.Get();
    return SendToMasterServer(IsRanked() && map ? m_Session.MasterServer->OpenLadderMatch(server.RefereesCount, *map)
                                                : nullptr);
}

void CGameLadderMatch::Add(CGamePlaygroundScore& score)
{
    const auto isKnown = [&](const FScores& scores) {
        return std::ranges::find(scores, &score, [](const auto& each) { return each.Get(); }) != scores.end();
    };
    const CGamePlayerInfo* const player = score.User.Get();
    const bool takesPart = player && player->GetPlayerId() != SNetPlayerIdPool::kNone && !player->IsRelay;
    if (!IsRanked() || !takesPart || isKnown(m_Scores) || isKnown(m_Excluded)) return;
    score.LadderRankSortValue = 0;
    score.IsRegisteredForLadderMatch = true;
    m_Scores.emplace_back(&score);
}

void CGameLadderMatch::Exclude(const CGamePlayerInfo& player)
{
    const auto found = std::ranges::find(m_Scores, &player, [](const auto& score) { return score->User.Get(); });
    if (found == m_Scores.end()) return;
    (*found)->IsRegisteredForLadderMatch = false;
    m_Excluded.push_back(*found);
    m_Scores.erase(found);
}

std::vector<CGameMasterServer::SMatchResult> RankLadderScores(CGameLadderMatch::FScores scores)
{
    std::ranges::stable_sort(scores, {}, [](const auto& score) {
        return std::pair(score->LadderRankSortValue == 0, score->LadderRankSortValue);
    });
    std::vector<CGameMasterServer::SMatchResult> results;
    s32 former = 0; // LadderRankSortValue of the player before, or 0, which no ranked player has
    for (u32 rank = 0; const auto& score : scores) {
        const CGamePlayerInfo* const player = score->User.Get();
        if (!player) continue; // the player has left
        const s32 value = score->LadderRankSortValue;
        if (std::exchange(former, value) != value) ++rank;
        results.push_back({ player->GetLogin(), player->GetPlayerId(), value == 0 ? 0 : rank,
                            player->Ladder.LadderScore, player->GetPlayerId() != SNetPlayerIdPool::kNone });
    }
    return results;
}

// Tells all machines how the match has changed the players' ladder points. `answer` has the new points.
static void TellPoints(CGameCtnNetwork& session, const std::vector<CGameMasterServer::SMatchResult>& results,
                       bool isTeamMatch, const CGameMasterAnswer& answer)
{
    using SResult = CGameMasterServer::SMatchResult;
    const auto first = std::ranges::count(results, 1u, &SResult::Rank);
    const auto unranked = std::ranges::count(results, 0u, &SResult::Rank);
    // The players of a team share a rank, and win, even if nobody else is ranked.
    const bool isDraw = first > 1 && first + (isTeamMatch ? 0 : unranked) == std::ssize(results);
    CGameNetFormPlayground form(CGameNetFormPlayground::LadderResults);
    for (const TiXmlElement* const entry : answer.List("r")) {
        const CXmlShortNameChildFields fields(*entry);
        const auto result = std::ranges::find(results, fields.Text("l"), &SResult::Login);
        if (result == results.end() || fields.Text("v").empty()) continue;
        const bool isFirst = result->Rank == 1;
        form.Results.push_back({ .Points = fields.Real("v") - result->Points,
                                 .WinsDrawsLosses = { isFirst && !isDraw, isFirst && isDraw, !isFirst && first != 0 },
                                 .Login = result->Login });
    }
    if (!session.IsHosting) return OnLadderResults(session, form); // the server has closed, so only its host is told
    if (!form.Results.empty()) SendGameFormToAll(session, form);
}

CMwRoutine CGameLadderMatch::SendResults()
{
    const auto results = RankLadderScores(m_Scores);
    Discard();
    if (results.empty()) return SendToMasterServer(nullptr);
    const CMwNodRef<CGameMasterServerRequest> request =
        m_Session.MasterServer->AddLadderResults(m_Session.ServerInfo->RefereesCount, m_Session.MapFile->Uid, results);
    const bool isTeamMatch = m_Session.GetCtnServerInfo().IsTeamMode;
    request->Read = [&session = m_Session, results, isTeamMatch](const CGameMasterAnswer& answer) {
        TellPoints(session, results, isTeamMatch, answer);
    };
    return SendToMasterServer(request);
}

// The ladder points of the players

// Removes the oldest result. The next ones take over its wins, draws and losses, because the profile has no other count
// of the player's matches.
static void DropOldest(std::vector<CGamePlayerProfileChunk_AccountSettings::SLadderResult>& results)
{
    using SResult = CGamePlayerProfileChunk_AccountSettings::SLadderResult;
    for (u8 SResult::*const count : { &SResult::Wins, &SResult::Draws, &SResult::Losses })
        for (u32 i = 1, left = results[0].*count; i < results.size() && left != 0; ++i) {
            const u32 taken = std::min(left, 255u - results[i].*count);
            results[i].*count = u8(results[i].*count + taken);
            left -= taken;
        }
    results.erase(results.begin());
}

void OnLadderResults(CGameCtnNetwork& session, const CGameNetFormPlayground& form)
{
    for (const auto& [points, winsDrawsLosses, login] : form.Results) {
        auto* const player = static_cast<CGamePlayerInfo*>(FindPlayerInfoByLogin(session, login));
        if (!player) continue;
        SPlayerLadderInfo& ladder = player->Ladder;
        ladder.LadderScore += points;
        ladder.LadderLastPoints = points;
        ladder.LadderWins += winsDrawsLosses[0];
        ladder.LadderDraws += winsDrawsLosses[1];
        ladder.LadderLosses += winsDrawsLosses[2];
        if (player != session.LocalPlayer.Get()) continue;
        player->NetLevel = std::max<u32>(player->NetLevel, kPlayerScores);
        player->MarkChanged();
        CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
        if (!profile) continue;
        CGamePlayerProfileChunk_AccountSettings::SLadderResult result{
            {}, points, winsDrawsLosses[0], winsDrawsLosses[1], winsDrawsLosses[2]
        };
        SetPackedTimeLocalNow(result.Date);
        constexpr size_t kMaxKept = 100; // the most results that the profile keeps; a server may send any number
        auto& results = profile->EnsureAccountSettings().LadderResults;
        results.push_back(result);
        while (results.size() > kMaxKept) DropOldest(results);
    }
}

void ComputeLadderLevels(CGameCtnNetwork& session)
{
    float lowest = std::numeric_limits<float>::max(), highest = 0, sum = 0;
    u32 count = 0;
    for (const auto& each : session.PlayingPlayers) {
        const SPlayerLadderInfo& ladder = static_cast<const CGamePlayerInfo&>(*each).Ladder;
        if (ladder.LadderRank == 0) continue; // ranks begin at 1, so 0 is none
        const float points = ladder.LadderRank == SPlayerLadderInfo::kUnknown ? 0 : ladder.LadderScore;
        lowest = std::min(lowest, points);
        highest = std::max(highest, points);
        sum += points;
        ++count;
    }
    CGameCtnNetServerInfo& server = session.GetCtnServerInfo();
    server.PlayersLevelMin = count ? lowest : 0;
    server.PlayersLevelAvg = count ? sum / float(count) : 0;
    server.PlayersLevelMax = highest;
}
