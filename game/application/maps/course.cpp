/*
 * Copies the results and the identity of a map out of it and later back into it. CCourseResults
 * holds a record for each set of rules, and RestoreTo looks for the one that equals the map's
 * present rules. The medal times and the validation come back with any match, the identity only
 * under a further condition.
 */
#include "game/application/maps/course.h"

#include "system/fid.h"

#include <algorithm>

SMapRules::SMapRules(const CGameCtnChallenge& map) : MapType(map.GetMapType()), LapCount(map.NbLaps)
{
    // A map without a stock gets an empty list, and therefore has the same rules as one with an
    // empty stock.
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

// The rules come from the caller and need not be the map's present ones. The map must have its
// ChallengeParameters.
CCourseResults::SKeptResults::SKeptResults(const CGameCtnChallenge& map, const SMapRules& rules)
    : Rules(rules), Times(*map.ChallengeParameters), AuthorScore(map.ChallengeParameters->AuthorScore),
      TargetTime(map.TargetTime), IsValidatedForScriptModes(map.ChallengeParameters->IsValidatedForScriptModes),
      Run(map.ChallengeParameters->RaceValidateGhost), Identity(map), File(map.Fid),
      FilesWithSameCourse(map.FilesWithSameCourse), IsCourseModified(map.IsCourseModified)
{
}

void CCourseResults::Keep(const CGameCtnChallenge& map, const SMapRules& rules)
{
    // Drops the older record for these rules, so that RestoreTo can find no outdated one.
    std::erase_if(m_KeptResults, [&](const SKeptResults& former) { return former.Rules == rules; });
    m_KeptResults.emplace_back(map, rules);
}

void CCourseResults::RestoreTo(CGameCtnChallenge& map) const
{
    const auto kept = std::ranges::find(m_KeptResults, SMapRules(map), &SKeptResults::Rules);
    if (kept == m_KeptResults.end()) return;
    CGameCtnChallengeParameters& parameters = *map.ChallengeParameters;
    // The cast limits the assignment to the medal times. The other parameters of the map stay as
    // they are.
    static_cast<SMedalTimes&>(parameters) = kept->Times;
    parameters.AuthorScore = kept->AuthorScore;
    parameters.IsValidatedForScriptModes = kept->IsValidatedForScriptModes;
    parameters.RaceValidateGhost = kept->Run;
    map.TargetTime = kept->TargetTime;
    // The map's identity is restored only if the map was saved with this course, and still has the same file.
    if (kept->IsCourseModified || kept->File.Get() != map.Fid) return;
    kept->Identity.ApplyTo(map);
    map.FilesWithSameCourse = kept->FilesWithSameCourse;
    // Only a record of a saved course gets this far, so the course matches the file again.
    map.IsCourseModified = false;
}
