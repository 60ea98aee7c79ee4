/*
 * Keeps the list of known replays, with what the header of each file says. m_Infos holds the
 * references that keep the entries alive, while m_ByFid finds an entry by its file through plain
 * pointers, so an entry has to leave the map before it leaves the list. A refresh drops entries
 * whose files are gone, reads the headers of the listed files, and ends by making the folder
 * entries anew and sorting the list.
 */
#include "game/map/lists/replay_record_info.h"

#include "game/user_folders.h"
#include "system/paths.h"
#include "system/read_header_chunk.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CGameCtnReplayRecordInfo) = {
    .ClassId = 0x03094000,
    .Members = {
        FIELD_AS(ChallengeId, Summary.Map.Id, .Access = kRead),
        FIELD_AS(CollectionId, Summary.Map.Collection, .Access = kRead),
        FIELD_AS(BestTime, Summary.BestTime),
        FIELD_AS(PlayerNickname, Summary.PlayerNickname),
        FIELD_AS(PlayerLogin, Summary.PlayerLogin),
    },
};
// clang-format on

void CGameCtnReplayRecordInfo::ReadFromFid(CSystemFid& fid)
{
    CFastStringInt name = fid.FileName; // without ".Replay.Kvz"
    // Two calls, because the name has two extensions: A.B.Replay.Kvz becomes A.B.Replay and then
    // A.B.
    PathRemoveLastExtension(name);
    PathRemoveLastExtension(name);
    SetFid(name, &fid, kReplaysFolder);
    // If the chunk is missing or damaged, Summary keeps what it had, which is the time 0 for a new
    // entry.
    if (const auto chunk = fid.OpenHeaderChunk(SGameCtnReplaySummary::kChunkId)) Summary.Read(*chunk);
    Author = ReadVersionedHeaderChunk<SGameCtnAuthorInfo>(fid, SGameCtnReplaySummary::kAuthorChunkId, 1);
}

void CGameCtnReplayRecordInfo::SetNameAndPath(std::u16string_view folderName, std::u16string_view parentPath)
{
    CGameFid::SetNameAndPath(folderName, parentPath);
    CameWithGame = false;
}

CGameReplayInfos& ReplayRecordInfos()
{
    static CGameReplayInfos s_Infos;
    return s_Infos;
}

CGameCtnReplayRecordInfo* CGameReplayInfos::FindByFid(const CSystemFid& fid) const
{
    const auto found = m_ByFid.find(&fid);
    // An entry that no longer points to this file does not count, even if the map still has it
    // under the old key.
    return found != m_ByFid.end() && found->second->GetFid() == &fid ? found->second : nullptr;
}

CGameCtnReplayRecordInfo& CGameReplayInfos::GetOrCreateReplayInfo(CSystemFid& fid, bool cameWithGame)
{
    CGameCtnReplayRecordInfo* info = FindByFid(fid);
    // Once the flag is true it stays true, whatever later calls pass.
    if (info)
        info->CameWithGame |= cameWithGame;
    else {
        info = new CGameCtnReplayRecordInfo;
        info->CameWithGame = cameWithGame;
        m_Infos.push_back(info);
        m_ByFid[&fid] = info;
    }
    info->ReadFromFid(fid);
    return *info;
}

bool CGameReplayInfos::Remove(const CGameCtnReplayRecordInfo& info)
{
    const auto found = std::ranges::find(m_Infos, &info, &CMwNodRef<CGameFid>::Get);
    if (found == m_Infos.end()) return false;
    std::erase_if(m_ByFid, [&](const auto& entry) { return entry.second == &info; });
    m_Infos.erase(found);
    return true;
}

void CGameReplayInfos::DeleteAll()
{
    m_ByFid.clear();
    m_Infos.clear();
}

void CGameReplayInfos::RefreshReplayInfos()
{
    const std::vector<CSystemFid*> files = UserFolders().ListFids(kReplaysFolder, ClassIdOf<CGameCtnReplayRecord>);
    const auto isGone = [](const CGameFid& info) {
        return !info.IsFolder() && !(info.GetFid() && info.GetFid()->Exists());
    };
    // The map goes first: isGone follows its plain pointers, which the next line may leave
    // dangling.
    std::erase_if(m_ByFid, [&](const auto& entry) { return isGone(*entry.second); });
    std::erase_if(m_Infos, [&](const auto& info) { return isGone(*info); });
    UpdateReplayInfos(files);
}

void CGameReplayInfos::UpdateReplayInfos(std::span<CSystemFid* const> files)
{
    // If this folder is missing, the loop passes false for each file.
    const CSystemFids* const campaigns = UserFolders().GetFolder(SSystemStdFolders::kInData, kCampaignsFolder);
    for (CSystemFid* fid : files)
        GetOrCreateReplayInfo(*fid, campaigns && fid->Folder && campaigns->IsAncestorOrSelfOf(*fid->Folder));
    PublishReplayInfos();
}

void CGameReplayInfos::PublishReplayInfos()
{
    // Folder entries are not in m_ByFid, so they can be dropped from the list alone before the
    // next call adds them anew.
    std::erase_if(m_Infos, [](const auto& info) { return info->IsFolder(); });
    CGameFid::AddFolderItemsOfKind(m_Infos, kReplaysFolder, kReplaysFolder, SSystemStdFolders::kNone,
                                   []() -> CGameFid* { return new CGameCtnReplayRecordInfo; });
    std::ranges::stable_sort(m_Infos, CGameFid::CompareForList, &CMwNodRef<CGameFid>::operator*);
}
