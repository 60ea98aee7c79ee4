/*
 * Keeps the list of known maps and map folders in step with the disk and with maps in memory.
 * `m_Infos` holds references to the entries and sets their order, while the indexes by file and by
 * uid hold plain pointers, so removals go through `EraseInfos`, which renews the first index and
 * marks the second as outdated. A refresh passes each listed file to `GetOrCreateForFid`, renews
 * the folders, sorts, and then drops maps whose files are gone. `UpdateMapInfo` instead fills an
 * entry from a map in memory.
 */
#include "game/map/lists/map_info_cache.h"

#include "game/map/decoration/decoration.h"
#include "game/map/document/challenge.h"
#include "game/user_folders.h"
#include "platform/text.h"
#include "plug/font/text_state.h"

#include <algorithm>

// The cast relies on `MakeInfo` making objects of this class; a function that replaces it must do
// so too.
static CGameCtnChallengeInfo& InfoOf(const CMwNodRef<CGameFid>& item)
{
    return static_cast<CGameCtnChallengeInfo&>(*item);
}

CGameMapInfoCache& MapInfoCache()
{
    static CGameMapInfoCache s_Cache;
    return s_Cache;
}

CGameCtnChallengeInfo* CGameMapInfoCache::FindByFid(const CSystemFid* fid) const
{
    if (!fid) return nullptr;
    const auto found = m_ByFid.find(&fid->GetMaster());
    // An entry that has received another file leaves its old key behind in the index. The
    // comparison with its present file keeps that key from finding it.
    return found != m_ByFid.end() && found->second->GetFid() == found->first ? found->second : nullptr;
}

CGameCtnChallengeInfo* CGameMapInfoCache::FindByUid(CMwId uid)
{
    if (!uid.IsAssigned()) return nullptr;
    // Sets the flag and rebuilds the index only if it was outdated. `try_emplace` never replaces,
    // so of several maps with one uid the first in the list wins.
    if (!std::exchange(m_AreUidsKnown, true)) {
        m_ByUid.clear();
        for (const CMwNodRef<CGameFid>& item : m_Infos)
            if (!item->IsFolder()) m_ByUid.try_emplace(InfoOf(item).MapIdent.Id.Value, &InfoOf(item));
    }
    const auto found = m_ByUid.find(uid.Value);
    return found == m_ByUid.end() ? nullptr : found->second;
}

CGameCtnChallengeInfo* CGameMapInfoCache::FindByUidText(std::string_view uid)
{
    if (uid.empty()) return nullptr;
    CGameCtnChallengeInfo* const info = FindByUid(CMwId::FromUniqueName(uid));
    // The uids of older maps are plain names. Only CMwId(uid) finds them, because CMwId::FromUniqueName never returns a
    // plain name.
    return info ? info : FindByUid(CMwId(uid));
}

CGameCtnChallengeInfo* CGameMapInfoCache::FindByStrippedName(std::u16string_view name) const
{
    const auto found = std::ranges::find(m_Infos, name, [](const auto& item) { return StripStyleCodes(item->Name); });
    return found == m_Infos.end() ? nullptr : &InfoOf(*found);
}

void CGameMapInfoCache::AddToCache(CGameCtnChallengeInfo& info)
{
    // Nothing here looks for an existing entry of the same file, so callers do that first.
    m_Infos.push_back(&info);
    if (info.GetFid()) m_ByFid[info.GetFid()] = &info;
    if (m_AreUidsKnown && !info.IsFolder()) m_ByUid.try_emplace(info.MapIdent.Id.Value, &info);
}

template <class F> bool CGameMapInfoCache::EraseInfos(F isErased)
{
    if (std::erase_if(m_Infos, [&](const auto& item) { return isErased(InfoOf(item)); }) == 0) return false;
    // Building the index anew also drops the keys of former files. Removed entries may be
    // destroyed by now, so no pointer to them may stay in use.
    m_ByFid.clear();
    for (const CMwNodRef<CGameFid>& item : m_Infos)
        if (item->GetFid()) m_ByFid[item->GetFid()] = &InfoOf(item);
    m_AreUidsKnown = false;
    return true;
}

bool CGameMapInfoCache::RemoveFromCache(const CGameCtnChallengeInfo& info)
{
    return EraseInfos([&](const auto& each) { return &each == &info; });
}

void CGameMapInfoCache::PruneCache()
{
    EraseInfos([](const auto& info) { return !info.GetFid() && !info.GetFolder(); });
}

void CGameMapInfoCache::ClearCache()
{
    EraseInfos([](const auto&) { return true; });
}

void CGameMapInfoCache::ReadInfo(CGameCtnChallengeInfo& info, CSystemFid& fid)
{
    const CMwId uid = info.MapIdent.Id;
    info.ReadFromFid(fid);
    m_ByFid[&fid] = &info;
    // The uid index is keyed by the old id, so it is outdated only if the id has changed.
    if (info.MapIdent.Id != uid) m_AreUidsKnown = false;
}

CGameCtnChallengeInfo* CGameMapInfoCache::GetOrCreateForFid(CSystemFid& file)
{
    CSystemFid& fid = file.GetMaster();
    CGameCtnChallengeInfo* const known = FindByFid(&fid);
    if (known && known->IsFileUnchanged()) return known;
    // A known entry stays in the list even if its file holds no map any more; `RefreshCache` drops
    // it later.
    if (!IsMapFile(fid)) return nullptr;
    if (known) {
        ReadInfo(*known, fid);
        return known;
    }
    const CMwNodRef<CGameFid> made = MakeInfo();
    CGameCtnChallengeInfo& info = InfoOf(made);
    info.ReadFromFid(fid);
    // An entry whose file is missing or has moved gets `fid`. Copies and other versions of a map have the same uid.
    const auto isForFid = [&](const auto& item) {
        const CGameCtnChallengeInfo& entry = InfoOf(item);
        return entry.MapIdent.Id == info.MapIdent.Id && (!entry.GetFid() || info.IsMovedFrom(entry));
    };
    // The lookup by uid spares a map with a new uid the walk through the whole list.
    const auto found = FindByUid(info.MapIdent.Id) ? std::ranges::find_if(m_Infos, isForFid) : m_Infos.end();
    if (found == m_Infos.end()) {
        AddToCache(info);
        return &info;
    }
    CGameCtnChallengeInfo& moved = InfoOf(*found);
    // The old entry takes the file over, so that whoever holds it follows the move. The entry made
    // above served only for the comparison and is discarded.
    ReadInfo(moved, fid);
    return &moved;
}

void CGameMapInfoCache::ReadFolder(std::span<CSystemFid* const> files)
{
    for (CSystemFid* fid : files) GetOrCreateForFid(*fid);
    SortAndRefreshCache();
}

void CGameMapInfoCache::RefreshCache(SMwBoundMethod<bool, const CGameCtnChallengeInfo&> isGoneMapDropped)
{
    // Finds moved files before it drops the maps whose files are gone, so that a moved map keeps its entry.
    ReadFolder(UserFolders().ListFids(kMapsFolder, ClassIdOf<CGameCtnChallenge>));
    EraseInfos([&](const CGameCtnChallengeInfo& info) {
        // An entry that never had a file does not count as gone and stays.
        if (info.IsFolder() || !info.IsFileGone()) return false;
        return isGoneMapDropped.Function ? isGoneMapDropped(info) : info.Kind != EMapKind::Campaign;
    });
}

void CGameMapInfoCache::SortAndRefreshCache()
{
    EraseInfos([](const auto& info) { return info.IsFolder(); });
    CGameFid::AddFolderItemsOfKind(m_Infos, kMapsFolder, kMapsFolder, SSystemStdFolders::kNone, MakeInfo);
    std::ranges::stable_sort(m_Infos, CGameFid::CompareForList, &CMwNodRef<CGameFid>::operator*);
    // Sorting can change which of several maps with the same uid comes first, so the index must be
    // rebuilt.
    m_AreUidsKnown = false;
}

CGameCtnChallengeInfo* CGameMapInfoCache::UpdateMapInfo(CGameCtnChallenge& map, CSystemFid* fid, bool create)
{
    if (!fid) fid = map.Fid;
    if (fid) fid = &fid->GetMaster();
    CGameCtnChallengeInfo* info = FindByFid(fid);
    if (!info) { // several files may hold the same map: each has an entry of its own
        CGameCtnChallengeInfo* const sameMap = FindByUid(map.Identifier.Id);
        // An entry without a file can take on this map and its file. One that has a file stays as
        // it is, and the map gets a new entry if `create` is set.
        if (sameMap && !sameMap->GetFid()) info = sameMap;
        // the entry belongs to a file, so a map without a file does not change it
        if (sameMap && !info && !fid) return sameMap;
    }
    if (!info) {
        if (!create) return nullptr;
        const CMwNodRef<CGameFid> made = MakeInfo();
        info = &InfoOf(made);
        // The list takes its reference before `made` gives up its own, so `info` stays valid after
        // this block.
        AddToCache(*info);
    }
    info->Name = map.MapName;
    info->SetIdent(map.Identifier);
    if (!info->GetFid() && fid) {
        info->SetFid(fid);
        m_ByFid[fid] = info;
    }
    info->CreatedWithEditorSimple = map.CreatedWithEditorSimple;
    info->DecorationIdent = map.GetDecorationIdentifier();
    // A price of 0 leaves the entry's former price in place.
    if (map.CopperPrice != 0) info->CopperPrice = map.CopperPrice;
    info->PackMask = map.GetPackMask();
    info->TitleId = map.TitleId;
    info->MapType = map.GetMapType();
    info->MapStyle = map.GetMapStyle();
    info->LapRace = map.IsLapRace;
    if (map.ChallengeParameters) info->SMedalTimes::operator=(*map.ChallengeParameters);
    m_AreUidsKnown = false;
    return info;
}

CGameCtnChallengeInfo* CGameCtnChallenge::UpdateMapInfo(CSystemFid* fid, bool create)
{
    CGameCtnChallengeInfo* const info = MapInfoCache().UpdateMapInfo(*this, fid, create);
    // If there is no entry, the map keeps the link it had.
    if (info) MapInfo = info;
    return info;
}
