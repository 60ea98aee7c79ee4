#include "game/application/maps/course.h"

#include "game/map/document/challenge.h"
#include "system/fid.h"

SCourseRules::SCourseRules(const CGameCtnChallenge& map) : MapType(map.GetMapType()), LapCount(map.NbLaps)
{
    if (map.BlockStock) Blocks = map.BlockStock->Stocks;
}

SMapIdentity::SMapIdentity(const CGameCtnChallenge& map)
    : Identifier(map.Identifier), TitleId(map.TitleId), Author(map.Author)
{
}

void SMapIdentity::GiveTo(CGameCtnChallenge& map) const
{
    map.Identifier = Identifier;
    map.TitleId = TitleId;
    map.Author = Author;
}

CCourseResults::CCourseResults(const CGameCtnChallenge& map)
    : m_Rules(map), m_Times(*map.ChallengeParameters), m_AuthorScore(map.ChallengeParameters->AuthorScore),
      m_TargetTime(map.TargetTime), m_IsValidatedForScriptModes(map.ChallengeParameters->IsValidatedForScriptModes),
      m_Run(map.ChallengeParameters->RaceValidateGhost), m_Identity(map), m_File(map.Fid),
      m_IsModified(map.IsCourseModified)
{
}

void CCourseResults::GiveBack(CGameCtnChallenge& map) const
{
    if (m_Rules != SCourseRules(map)) return;
    CGameCtnChallengeParameters& parameters = *map.ChallengeParameters;
    static_cast<SMedalTimes&>(parameters) = m_Times;
    parameters.AuthorScore = m_AuthorScore;
    parameters.IsValidatedForScriptModes = m_IsValidatedForScriptModes;
    parameters.RaceValidateGhost = m_Run;
    map.TargetTime = m_TargetTime;
    if (m_IsModified || m_File.Get() != map.Fid) return; // a copy is a map of its own
    m_Identity.GiveTo(map);
    map.IsCourseModified = false;
}
