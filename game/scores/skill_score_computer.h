#pragma once

#include "core/nod.h"
#include "core/text/text.h"
#include "system/packed_date_time.h"

class CScript;

// Turns a player's place on a map into points, by a script that the master server can replace. The script runs for this
// object: it reads the members and writes the score.
class CGameSkillScoreComputer : public CMwNod {
    MW_CLASS(CGameSkillScoreComputer, CMwNod)

    CGameSkillScoreComputer();
    ~CGameSkillScoreComputer() override;

    bool CompileScript(std::string_view source); // returns false, and leaves no script, if there are errors
    bool IsCompiled() const { return m_Script != nullptr; }
    // Returns false, and a score of 0, if there is no script or if the script fails.
    bool ComputeSkillScore(u32 record, u32 totalPlayers, u32 sameRecordCount, u32 rank, u32 gameMode, u32* score);

    void OfferScriptTime(const SPackedDateTime& time);
    void AcceptScriptTime();
    bool IsScriptOutdated() const { return m_IsScriptOutdated; }

    SPackedDateTime ScriptTime, ServerScriptTime;

private:
    u32 GameMode = 0, Record = 0;
    float TotalPlayersCount = 0, PlayersWithSameRecordCount = 0, PlayerRank = 0;
    u32 SkillScore = 0;
    bool m_IsScriptOutdated = false;
    std::unique_ptr<CScript> m_Script;
};

// Functions for records in points. The higher record is the better one. `a` and `b` may be kNoScore.
u32 BestOfRecords(u32 a, u32 b);
s32 RecordDifference(u32 a, u32 b);
