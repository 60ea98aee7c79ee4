#pragma once

#include "game/map/lists/challenge_info.h"

#include <unordered_map>

// All maps that the game knows, and all folders for maps. Campaigns and other code also hold entries, so that an entry
// may outlive its removal from this list.
class CGameMapInfoCache {
public:
    CGameCtnChallengeInfo* FindByFid(const CSystemFid* fid) const;
    CGameCtnChallengeInfo* FindByUid(CMwId uid);                // the first map of the list that has this uid
    CGameCtnChallengeInfo* FindByUidText(std::string_view uid); // like FindByUid, for a uid that is given as text
    CGameCtnChallengeInfo* FindByStrippedName(std::u16string_view name) const;
    CGameCtnChallengeInfo* GetOrCreateForFid(CSystemFid& fid); // updates the entry; null if the file holds no map

    void ReadFolder(std::span<CSystemFid* const> files);
    // Reads the list from the disk again. A map whose file is gone leaves the list if `isGoneMapDropped` returns true
    // for it. Without `isGoneMapDropped`, all such maps leave the list, except those of campaigns that came with the
    // game.
    void RefreshCache(SMwBoundMethod<bool, const CGameCtnChallengeInfo&> isGoneMapDropped = {});
    void SortAndRefreshCache(); // renews the entries of folders, but not those of maps, and sorts the list

    void AddToCache(CGameCtnChallengeInfo& info);
    bool RemoveFromCache(const CGameCtnChallengeInfo& info);
    // See CGameCtnChallenge::UpdateMapInfo.
    CGameCtnChallengeInfo* UpdateMapInfo(CGameCtnChallenge& map, CSystemFid* fid, bool create);
    void PruneCache(); // removes entries that stand for no file and no folder
    void ClearCache();
    // Folders come first, then maps by name. New entries stay at the end until SortAndRefreshCache.
    const CGameFid::List& GetInfos() const { return m_Infos; }

    // Makes each entry of the list, be it for a map or a folder.
    CGameFid::FFactory MakeInfo = []() -> CGameFid* { return new CGameCtnChallengeInfo; };

private:
    template <class F> bool EraseInfos(F isErased); // returns true if it has removed any
    void ReadInfo(CGameCtnChallengeInfo& info, CSystemFid& fid);

    CGameFid::List m_Infos;
    std::unordered_map<const CSystemFid*, CGameCtnChallengeInfo*> m_ByFid;
    // The maps by their ids; only complete while m_AreUidsKnown is set.
    std::unordered_map<u32, CGameCtnChallengeInfo*> m_ByUid;
    bool m_AreUidsKnown = false;
};
CGameMapInfoCache& MapInfoCache();
