#pragma once

#include "game/map/lists/challenge_info.h"

// A map of a group, as files name it.
struct SGameCtnChallengeGroupEntry {
    SGameCtnIdentifier Ident;
    CFastStringInt FileName; // path, such as ":user:\Maps\A1.Map.Kvz"; empty if only the identifier is known
    bool IsMarked = false;   // a mark that files hold, but that the game does not use
};

// Maps of a campaign that follow one another.
class CGameCtnChallengeGroup : public CMwNod, public SMedalCounts {
    MW_CLASS(CGameCtnChallengeGroup, CMwNod)

    CGameCtnChallengeGroup();

    bool LoadMaps(bool isInternal);                               // returns false if some maps are missing
    void AddChallenge(CGameCtnChallengeInfo& map, bool isMarked); // does not set the map's Kind: LoadMaps does
    bool RemoveChallenge(CGameCtnChallengeInfo& map);
    s32 FindMap(const CGameCtnChallengeInfo* map) const;
    s32 FindMapByIdentifier(const SGameCtnIdentifier& map) const;
    bool IsMarked(const SGameCtnIdentifier& map) const;
    void UpdateMedals();
    u32 CleanChallenges(); // removes entries whose map is not in `Maps`; returns how many stay
    void EmptyChallenges();

    std::vector<SGameCtnChallengeGroupEntry> MapEntries;
    std::vector<CMwNodRef<CGameCtnChallengeInfo>> Maps; // the maps of `MapEntries` that were found
    CFastStringInt Name;
    bool Unlocked = true, IsInternal = true;

    EMedal Medal = EMedal::None; // the lowest of the player's medals on the maps; a locked map counts as none

private:
    enum class ELayout { Idents, Marks, FileNames };
    void ArchiveEntries(CClassicArchive& archive, ELayout layout);
    void ReadFileEntries(CClassicArchive& archive);
    CFastStringInt GetNameForUi() const { return Unlocked ? Name : u"$aaa" + Name; }
    void SetName(const CFastStringInt& name) { Name = name; }
};
