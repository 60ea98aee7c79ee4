#pragma once

#include "core/nod_link.h"
#include "game/author_info.h"
#include "game/map/catalog/collector_list.h"
#include "game/map/medals.h"

// What a map asks beside all that stands on it. Its editor changes this without a step of undo.
struct SCourseRules {
    SCourseRules() = default;
    explicit SCourseRules(const CGameCtnChallenge& map);
    bool operator==(const SCourseRules&) const = default;

    CFastStringInt MapType;
    u32 LapCount = 0;
    CFastBuffer<CGameCtnCollectorList::SStock> Blocks; // that its players may use
};

// Players' records know a map by it. Another course gets another one: see SetNewIdentity.
struct SMapIdentity {
    explicit SMapIdentity(const CGameCtnChallenge& map);
    void GiveTo(CGameCtnChallenge& map) const;

    SGameCtnIdentifier Identifier;
    CMwId TitleId;
    SGameCtnAuthorInfo Author;
};

// What has been reached on a course, and who it was then.
class CCourseResults {
public:
    explicit CCourseResults(const CGameCtnChallenge& map);
    void GiveBack(CGameCtnChallenge& map) const; // to the same course; not when its rules are other ones by now

private:
    SCourseRules m_Rules;
    SMedalTimes m_Times;
    u32 m_AuthorScore, m_TargetTime;
    bool m_IsValidatedForScriptModes;
    CMwNodRef<CGameCtnGhost> m_Run;
    SMapIdentity m_Identity;
    CMwNodLink<CSystemFid> m_File;
    bool m_IsModified; // since it was saved with them: it gets others
};
