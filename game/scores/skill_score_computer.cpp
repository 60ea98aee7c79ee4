/*
 * Runs a compiled script on the object's own members to turn a rank into a score, and compares
 * records that may be missing. CompileScript has to succeed first; ComputeSkillScore then fills
 * the members, executes the script and reads SkillScore back. Separately, OfferScriptTime notes
 * whether the server's script has another time than the accepted one, and AcceptScriptTime settles
 * it.
 */
#include "game/scores/skill_score_computer.h"

#include "core/chunk_rows.h"
#include "game/scores/high_score.h"
#include "script/execution_context.h"
#include "script/library.h"

#include <algorithm>

MW_CLASS_TABLE(CGameSkillScoreComputer) = {
    .ClassId = 0x03062000,
    .Factory = MwNew<CGameSkillScoreComputer>,
    .Members = {
        FIELD(GameMode, .Access = kRead),
        FIELD(Record, .Access = kRead),
        FIELD(TotalPlayersCount, .Access = kRead),
        FIELD(PlayersWithSameRecordCount, .Access = kRead),
        FIELD(PlayerRank, .Access = kRead),
        FIELD(SkillScore, .Access = kReadWrite),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.ScriptTime)},
    },
};

CGameSkillScoreComputer::CGameSkillScoreComputer() = default;
CGameSkillScoreComputer::~CGameSkillScoreComputer() = default;

bool CGameSkillScoreComputer::CompileScript(std::string_view source)
{
    constexpr u32 kForThisScript = 0x80; // lets the script see members for tools, which scripts of the game do not see
    SScriptCompilationLog log;
    const SScriptCompilationParams params = { .ContextClassId = ClassInfo.ClassId,
                                              .AccessMask = kForThisScript,
                                              .AllowSuspension = false, // the script has to end in one go
                                              .KeepSource = true,
                                              .EngineLibraries = { "MathLib", "TextLib" },
                                              .FindLibrary = FindCommonScriptLibrary };
    m_Script = ::CompileScript(source, params, &log);
    return IsCompiled();
}

bool CGameSkillScoreComputer::ComputeSkillScore(u32 record, u32 totalPlayers, u32 sameRecordCount, u32 rank,
                                                u32 gameMode, u32* score)
{
    *score = 0;
    if (!m_Script) return false;
    GameMode = gameMode;
    Record = record;
    TotalPlayersCount = float(totalPlayers);
    PlayersWithSameRecordCount = float(sameRecordCount);
    PlayerRank = float(rank);
    // Cleared so that a script which does not write the score yields 0, not the result of the call
    // before.
    SkillScore = 0;
    CScriptExecutionContext context(*m_Script, this);
    context.Execute(0);
    // A score written before the script stopped early is not passed on.
    if (context.GetState() != EScriptExecState::Ended) return false;
    *score = SkillScore;
    return true;
}

void CGameSkillScoreComputer::OfferScriptTime(const SPackedDateTime& time)
{
    // A mere difference counts, so an older time from the server also marks the script as
    // outdated.
    m_IsScriptOutdated = ComparePackedTimes(time, ScriptTime) != 0;
    ServerScriptTime = time;
}

void CGameSkillScoreComputer::AcceptScriptTime()
{
    ScriptTime = ServerScriptTime;
    m_IsScriptOutdated = false;
}

u32 BestOfRecords(u32 a, u32 b)
{
    if (a == kNoScore) return b;
    return b == kNoScore ? a : std::max(a, b);
}

s32 RecordDifference(u32 a, u32 b)
{
    // This also covers two missing records; the next line would return the marker itself as a
    // difference.
    if (a == b) return 0;
    // A missing record counts as 0 points: 500 against none gives 500, none against 500 wraps
    // around and is cast to -500.
    return s32(b == kNoScore ? a : a == kNoScore ? 0 - b : a - b);
}
