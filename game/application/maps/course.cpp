#include "game/application/maps/course.h"

#include "system/fid.h"

#include <algorithm>

SCourseRules::SCourseRules(const CGameCtnChallenge& map) : MapType(map.GetMapType()), LapCount(map.NbLaps)
{
    if (map.BlockStock) Blocks = map.BlockStock->Stocks;
}

SMapIdentity::SMapIdentity(const CGameCtnChallenge& map)
    : Identifier(map.Identifier), TitleId(map.TitleId), Author(map.Author)
{
}

void SMapIdentity::ApplyTo(CGameCtnChallenge& map) const
{
    map.Identifier = Identifier;
    map.TitleId = TitleId;
    map.Author = Author;
}

CCourseResults::SKeptResults::SKeptResults(const CGameCtnChallenge& map, const SCourseRules& rules)
    : Rules(rules), Times(*map.ChallengeParameters), AuthorScore(map.ChallengeParameters->AuthorScore),
      TargetTime(map.TargetTime), IsValidatedForScriptModes(map.ChallengeParameters->IsValidatedForScriptModes),
      Run(map.ChallengeParameters->RaceValidateGhost), Identity(map), File(map.Fid), Copies(map.Copies),
      IsModified(map.IsCourseModified)
{
}

void CCourseResults::Keep(const CGameCtnChallenge& map, const SCourseRules& rules)
{
    std::erase_if(m_KeptResults, [&](const SKeptResults& former) { return former.Rules == rules; });
    m_KeptResults.emplace_back(map, rules);
}

void CCourseResults::RestoreTo(CGameCtnChallenge& map) const
{
    const auto reached = std::ranges::find(m_KeptResults, SCourseRules(map), &SKeptResults::Rules);
    if (reached == m_KeptResults.end()) return;
    CGameCtnChallengeParameters& parameters = *map.ChallengeParameters;
    static_cast<SMedalTimes&>(parameters) = reached->Times;
    parameters.AuthorScore = reached->AuthorScore;
    parameters.IsValidatedForScriptModes = reached->IsValidatedForScriptModes;
    parameters.RaceValidateGhost = reached->Run;
    map.TargetTime = reached->TargetTime;
    // the former identity only fits a course that was saved, and only in the same file
    if (reached->IsModified || reached->File.Get() != map.Fid) return;
    reached->Identity.ApplyTo(map);
    map.Copies = reached->Copies;
    map.IsCourseModified = false;
}
