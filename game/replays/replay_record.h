#pragma once

#include "core/nod_link.h"
#include "game/author_info.h"
#include "game/replays/race_ghost.h"
#include "game/replays/replay_map.h"

class CGameMapCutScene;
class CGamePlayerInfo;

// A session on a map: the ghosts of those who drove, the map itself, and the clip that was made of the session, if any.
class CGameCtnReplayRecord : public CMwNod {
    MW_CLASS(CGameCtnReplayRecord, CMwNod)

    static constexpr u32 kNone = 0xFFFFFFFF;

    void OnArchiveRead() override;
    CGameCtnChallenge* GetChallenge() const { return Map.Get(); }
    void SetChallenge(CGameCtnChallenge* map) { Map.Set(map); }

    // Starts the recording at `startTime`, which is a game time. kNone stands for the next moment at which ghosts take
    // a sample, as they usually do every 100 ms. With `onlyHumans`, players of any type but Human are left out.
    void StartRecord(CGameCtnChallenge* map, std::span<CGamePlayer* const> players, u32 startTime, bool onlyHumans);
    void SetupRecording(CGameCtnChallenge* map, u32 startTime);
    void StopRecord();
    // Drops what was recorded, and records the same players from now on.
    void RestartRecord();
    u32 GetRecordStartTime() const { return m_RecordStartTime; } // kNone while nothing is recorded
    // Adds a ghost for a player. If `vehicle` is unassigned, the ghost gets the vehicle of the map. `info` is null for
    // a player who has left: then the ghost has no name, login or skins.
    CGameCtnGhost& CreatePlayerGhost(const CGamePlayerInfo* info, const SGameCtnIdentifier& vehicle);
    CGameCtnGhost* FindGhostByLogin(std::string_view login) const;
    void RemoveGhostAt(u32 index);
    void AddGhostsToClip(); // lets `Clip`, if there is one, show all of `Ghosts`

    // Returns the ghosts of the replay, also if an editor has moved them from `Ghosts` into the clip.
    std::vector<CMwNodRef<CGameCtnGhost>> GetGhosts() const;
    u32 GetDuration() const;
    CGameCtnGhost* GetBestGhost() const; // the ghost with the best time; null if there is no result
    struct STimeAndRespawns {
        u32 Time, Respawns;
    };
    STimeAndRespawns GetBestTimeAndRespawns() const;
    CGameCtnGhost* GetBestStuntsGhost() const;
    u32 GetBestStuntsScore() const;
    u32 GetReplayFormat() const;      // the latest format of its ghosts, or the current one if there are none
    u32 GetCommonGhostFormat() const; // kNone if the ghosts have different formats
    bool IsValidationReplay() const;  // true if the only ghost has inputs, but no samples
    bool IsNothingToSave() const;

    // Returns a copy in which the ghost has its inputs, but no samples. Returns null unless `Ghosts` holds exactly one
    // ghost.
    CMwNodRef<CGameCtnReplayRecord> CreateValidationCopy();
    void CollectFileRefs(std::vector<CMwNodRef<CSystemPackDesc>>& files) const;

    CReplayMap Map;
    CMwNodRef<CGameCtnMediaClip> Clip;
    CFastBuffer<CMwNodRef<CGameCtnGhost>> Ghosts;
    SGameCtnAuthorInfo Author;
    CMwId TitleId;                                   // the title in which the replay was last saved
    std::vector<CMwNodLink<CSystemFid>> SourceFiles; // the merged files, or the one where the replay is saved

private:
    CGameMapCutScene* GetCutScene() const; // returns `Clip`
    SGhostInputEvents& GetOldInputEvents();
    void ReadGhosts(CClassicArchive& archive, u32 format);
    void ReadOldInputEvents(CClassicArchive& archive, bool isOldest);

    CMwNodRef<CMwNod> HumanTimeToGameTimeFunc;
    u32 m_RecordStartTime = kNone;
    u32 ReservedWord = kNone;
    std::shared_ptr<SGhostInputEvents> m_OldInputEvents; // the inputs of the only ghost, while an old file is read
    bool m_MustAddGhostsToClip = false;
};
