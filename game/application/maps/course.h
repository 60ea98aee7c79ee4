#pragma once

#include "core/nod_link.h"
#include "game/author_info.h"
#include "game/map/catalog/collector_list.h"
#include "game/map/document/challenge.h"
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

// What has been reached on a course, by each set of rules, and who it was then.
class CCourseResults {
public:
    void Keep(const CGameCtnChallenge& map, const SCourseRules& rules);
    void GiveBack(CGameCtnChallenge& map) const; // to the same course: what was reached by its present rules

private:
    struct SReached {
        SReached(const CGameCtnChallenge& map, const SCourseRules& rules);

        SCourseRules Rules;
        SMedalTimes Times;
        u32 AuthorScore, TargetTime;
        bool IsValidatedForScriptModes;
        CMwNodRef<CGameCtnGhost> Run;
        SMapIdentity Identity;
        CMwNodLink<CSystemFid> File;
        std::vector<CGameCtnChallenge::SCopy> Copies;
        bool IsModified; // since it was saved with them: it gets others
    };
    std::vector<SReached> m_Reached;
};
