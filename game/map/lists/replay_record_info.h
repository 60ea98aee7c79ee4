#pragma once

#include "game/author_info.h"
#include "game/files/game_fid.h"
#include "game/map/lists/replay_summary.h"

#include <unordered_map>

// A replay's file in the lists of the game. The map, the best time and the player are read from the file's header,
// without loading the replay.
class CGameCtnReplayRecordInfo : public CGameFid {
    MW_CLASS(CGameCtnReplayRecordInfo, CGameFid)

    void ReadFromFid(CSystemFid& fid);
    void SetNameAndPath(std::u16string_view folderName, std::u16string_view parentPath) override;

    SGameCtnReplaySummary Summary{ .BestTime = 0 }; // the time stays 0 until a summary is read
    SGameCtnAuthorInfo Author;
    bool CameWithGame = true;
};

// All replays that the game knows, and all folders for replays.
class CGameReplayInfos {
public:
    CGameCtnReplayRecordInfo* FindByFid(const CSystemFid& fid) const;
    // Reads the header of the file, even if the file is in the list already.
    CGameCtnReplayRecordInfo& GetOrCreateReplayInfo(CSystemFid& fid, bool cameWithGame);
    bool Remove(const CGameCtnReplayRecordInfo& info);
    void DeleteAll();

    void RefreshReplayInfos(); // reads the list from the disk again
    void UpdateReplayInfos(std::span<CSystemFid* const> files);
    // Folders come first, then replays by name. New replays stay at the end until UpdateReplayInfos or
    // RefreshReplayInfos.
    const CGameFid::List& GetInfos() const { return m_Infos; }

private:
    void PublishReplayInfos();

    CGameFid::List m_Infos;
    std::unordered_map<const CSystemFid*, CGameCtnReplayRecordInfo*> m_ByFid;
};
CGameReplayInfos& ReplayRecordInfos();
