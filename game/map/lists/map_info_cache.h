#pragma once

#include "game/map/lists/challenge_info.h"

#include <unordered_map>

// All maps that the game knows, with the folders that they lie in. Campaigns and others hold entries of their own
// accord: the list only lets go of them.
class CGameMapInfoCache {
public:
    CGameCtnChallengeInfo* FindByFid(const CSystemFid* fid) const;
    CGameCtnChallengeInfo* FindByUid(CMwId uid);                // the first in the list's order; no folder
    CGameCtnChallengeInfo* FindByUidText(std::string_view uid); // as others name it
    CGameCtnChallengeInfo* FindByStrippedName(std::u16string_view name) const;
    CGameCtnChallengeInfo* GetOrCreateForFid(CSystemFid& fid); // as the file is now; null for what is no map

    void ReadFolder(std::span<CSystemFid* const> files);
    // From the disk. Maps whose files are gone leave the list, as far as the filter says, or unless the game came with
    // them.
    void RefreshCache(SMwBound<bool, const CGameCtnChallengeInfo&> isDropped = {});
    void SortAndRefreshCache(); // and the folders

    void AddToCache(CGameCtnChallengeInfo& info);
    bool RemoveFromCache(const CGameCtnChallengeInfo& info);
    CGameCtnChallengeInfo* UpdateMapInfo(CGameCtnChallenge& map, CSystemFid* fid, bool create); // see the map
    void PruneCache(); // of entries that stand for no file and no folder
    void ClearCache();
    const CGameFid::List& GetInfos() const { return m_Infos; } // folders first, then by name

    // The application may list a kind of its own.
    CGameFid::FFactory MakeInfo = []() -> CGameFid* { return new CGameCtnChallengeInfo; };

private:
    template <class F> bool EraseInfos(F isErased); // true when there were any
    void ReadInfo(CGameCtnChallengeInfo& info, CSystemFid& fid);

    CGameFid::List m_Infos;
    std::unordered_map<const CSystemFid*, CGameCtnChallengeInfo*> m_ByFid;
    std::unordered_map<u32, CGameCtnChallengeInfo*> m_ByUid; // once somebody has asked, until the next change
    bool m_AreUidsKnown = false;
};
CGameMapInfoCache& MapInfoCache();
