#pragma once

#include "core/nod_link.h"
#include "game/author_info.h"
#include "game/map/catalog/collector_list.h"
#include "game/map/document/challenge.h"
#include "game/map/medals.h"

// The rules of a map, beside all that is placed on it. Editors change them without a step of undo.
struct SCourseRules {
    SCourseRules() = default;
    explicit SCourseRules(const CGameCtnChallenge& map);
    bool operator==(const SCourseRules&) const = default;

    CFastStringInt MapType;
    u32 LapCount = 0;
    CFastBuffer<CGameCtnCollectorList::SStock> Blocks; // the blocks that players may use
};

// What a map is known by, for example in players' records. A map with another course gets another identity: see
// SetNewIdentity.
struct SMapIdentity {
    explicit SMapIdentity(const CGameCtnChallenge& map);
    void GiveTo(CGameCtnChallenge& map) const;

    SGameCtnIdentifier Identifier;
    CMwId TitleId;
    SGameCtnAuthorInfo Author;
};

// The results on a course for each set of rules, such as its medals, and the identity that the map had with them.
class CCourseResults {
public:
    void Keep(const CGameCtnChallenge& map, const SCourseRules& rules);
    void GiveBack(CGameCtnChallenge& map) const; // for the same course: restores the results for its present rules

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
        bool IsModified; // changed since it was saved: its identity is not restored
    };
    std::vector<SReached> m_Reached;
};
