#pragma once

#include "game/online/master_server.h"
#include "game/session/messages/playground_form.h"

class CGameCtnNetwork;
class CGamePlayerInfo;
class CGamePlaygroundScore;

// The match of a hosted game whose results count for the ladder: the master server gets them, ranked, and hears who has
// driven. Elsewhere than on the Internet, and where the server counts nothing, there is none.
class CGameLadderMatch {
public:
    using FScores = std::vector<CMwNodRef<CGamePlaygroundScore>>;
    explicit CGameLadderMatch(CGameCtnNetwork& session) : m_Session(session) {}

    // At once, in the place of the former one. The master server hears of it by the routine; so of the results.
    CMwRoutine Open();
    void Add(CGamePlaygroundScore& score);
    void Remove(const CGamePlayerInfo& player); // for good: he was sent away
    CMwRoutine SendResults();
    void Close();

private:
    bool Counts() const;

    CGameCtnNetwork& m_Session;
    FScores m_Scores, m_Removed;
};

// The lowest value wins, equal ones share a rank, and who has none comes last.
std::vector<CGameMasterServer::SMatchResult> RankLadderScores(CGameLadderMatch::FScores scores);
void TakeLadderResults(CGameCtnNetwork& session, const CGameNetFormPlayground& form); // of the server
void ComputeLadderLevels(CGameCtnNetwork& session); // of who plays here, for those who look for a server
