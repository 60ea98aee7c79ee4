#pragma once

#include "core/nod_link.h"
#include "game/author_info.h"
#include "game/map/catalog/collector_list.h"
#include "game/map/document/challenge.h"
#include "game/map/medals.h"

// The rules that hold on a map's course. Undo does not take back a change of these rules.
struct SMapRules {
    SMapRules() = default;
    explicit SMapRules(const CGameCtnChallenge& map);
    bool operator==(const SMapRules&) const = default;

    CFastStringInt MapType;
    u32 LapCount = 0;
    CFastBuffer<CGameCtnCollectorList::SStock> Blocks; // the blocks that players may use
};

// What a map is known by, for example in players' records. A map with another course gets another identity: see
// SetNewIdentity.
struct SMapIdentity {
    explicit SMapIdentity(const CGameCtnChallenge& map);
    void ApplyTo(CGameCtnChallenge& map) const;

    SGameCtnIdentifier Identifier;
    CMwId TitleId;
    SGameCtnAuthorInfo Author;
};

// Remembers what a map had on one course, for each set of rules: the times for medals, the validation and the map's
// identity. With the former rules, the map gets these back, but the identity only if this course was saved.
class CCourseResults {
public:
    void Keep(const CGameCtnChallenge& map, const SMapRules& rules);
    // Gives the map the results that were kept for its present rules. Changes nothing if there are none.
    void RestoreTo(CGameCtnChallenge& map) const;

private:
    struct SKeptResults {
        SKeptResults(const CGameCtnChallenge& map, const SMapRules& rules);

        SMapRules Rules;
        SMedalTimes Times;
        u32 AuthorScore, TargetTime;
        bool IsValidatedForScriptModes;
        CMwNodRef<CGameCtnGhost> Run;
        SMapIdentity Identity;
        CMwNodLink<CSystemFid> File;
        std::vector<CGameCtnChallenge::SCourseFile> FilesWithSameCourse;
        bool IsCourseModified; // true: this course was not saved, so the map's identity is not restored
    };
    std::vector<SKeptResults> m_KeptResults;
};
