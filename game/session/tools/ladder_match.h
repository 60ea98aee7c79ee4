#pragma once

#include "game/online/master_server.h"
#include "game/session/messages/playground_form.h"

class CGameCtnNetwork;
class CGamePlayerInfo;
class CGamePlaygroundScore;

// The match of a hosted game whose results count for the ladder: the master server gets them, ranked, and hears who has
// taken part. There is no match outside of the Internet, or if the master server or the server's ladder mode does not
// allow it.
class CGameLadderMatch {
public:
    using FScores = std::vector<CMwNodRef<CGamePlaygroundScore>>;
    explicit CGameLadderMatch(CGameCtnNetwork& session) : m_Session(session) {}

    // Opens a match at once, in place of the former one. The returned routine reports the new match to the master
    // server.
    CMwRoutine Open();
    void Add(CGamePlaygroundScore& score);
    // Takes out a player who was kicked or banned. The player's score cannot be added to this match again.
    void Exclude(const CGamePlayerInfo& player);
    // Closes the match at once. The returned routine sends the results to the master server.
    CMwRoutine SendResults();
    void Discard();

private:
    bool IsRanked() const;

    CGameCtnNetwork& m_Session;
    FScores m_Scores, m_Excluded;
};

// Ranks players by LadderRankSortValue: the lowest wins, and equal ones share a rank. Players without a value come
// last, with the rank 0.
std::vector<CGameMasterServer::SMatchResult> RankLadderScores(CGameLadderMatch::FScores scores);
// called when the server has sent the results
void OnLadderResults(CGameCtnNetwork& session, const CGameNetFormPlayground& form);
// Computes the lowest, mean and highest ladder points of the players who do not watch, for the list of servers. Players
// without a rank (0) are left out. Players whose rank is not known (kUnknown) count with 0 points.
void ComputeLadderLevels(CGameCtnNetwork& session);
