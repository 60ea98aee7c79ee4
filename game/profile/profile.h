#pragma once

#include "core/buffer.h"
#include "game/identifier.h"
#include "game/profile/chunk.h"

class CGameCtnCampaign;
class CGameCtnChallengeInfo;
class CGamePlayerProfileChunk_AccountSettings;
class CGamePlayerProfileChunk_EditorSettings;
class CGamePlayerProfileChunk_GameScores;
class CGamePlayerProfileChunk_GameSettings;
class CGamePlayerProfileChunk_GameStats;
class CGamePlayerProfileChunk_GlobalInterfaceSettings;
class CGamePlayerProfileChunk_InterfaceSettings;
class CGamePlayerProfileChunk_ScriptPersistentTraits;
class CGamePlayerProfileChunk_VehiclesSettings;
class CInputBindingsConfig;
class CScriptTraitsPersistent;
struct SGamePlayerMapScore;

// All that belongs to a player: account, friends, settings and scores. Most of it lies in chunks, which can be uploaded
// one by one. Chunks with the data of a title are only in use after BindTitle was called for this title.
class CGamePlayerProfile : public CMwNod {
    MW_CLASS(CGamePlayerProfile, CMwNod)

    CGamePlayerProfile();
    virtual void Init(); // fills the profile of a new player
    void OnArchiveRead() override;

    // Chunks, by class, name and title. An empty title stands for the platform. If there is no such chunk, FindChunk
    // returns null, and GetChunk makes one. With the class alone, FindChunk returns the first chunk of that class,
    // whatever the title, and does not load it.
    CGamePlayerProfileChunk* FindChunk(u32 classId) const;
    CGamePlayerProfileChunk* FindChunk(u32 classId, std::string_view chunkName, std::string_view gameName) const;
    CGamePlayerProfileChunk* GetChunk(u32 classId, const CFastString& chunkName = {}, const CFastString& gameName = {});
    template <class T> T* Get(const CFastString& chunkName = {}, const CFastString& gameName = {})
    {
        return static_cast<T*>(GetChunk(ClassIdOf<T>, chunkName, gameName));
    }
    bool RemoveChunk(CGamePlayerProfileChunk& chunk); // never removes the account and its logins
    bool IsChunkRemoved(u32 classId, std::string_view chunkName, std::string_view gameName) const;
    std::vector<CMwNodRef<CGamePlayerProfileChunk>> CollectChunks(std::string_view title) const;
    const CFastBuffer<CMwNodRef<CGamePlayerProfileChunk>>& GetChunks() const { return Chunks; }

    struct SChunkName {
        u32 ClassId = 0;
        CFastString ChunkName, GameName;
        void Archive(CClassicArchive& archive);
    };
    struct SUpload {
        std::vector<CMwNodRef<CGamePlayerProfileChunk>> Chunks;
        std::vector<SChunkName> Removed;
    };
    SUpload CollectChunksToUpload(std::string_view title) const;
    bool HasChangesForTitle(std::string_view title) const;
    void ClearRemovedChunks(std::span<const SChunkName> uploaded);

    CGamePlayerProfileChunk_AccountSettings& EnsureAccountSettings();
    void BindTitle(const CFastString& title); // an empty text stands for no title
    // The settings that pages change and the game obeys: those of the bound title, or those of the platform if no title
    // is bound.
    CGamePlayerProfileChunk_GameSettings& GetGameSettings();
    CGamePlayerProfileChunk_InterfaceSettings& GetInterfaceSettings();
    void RefreshScoresAndStats();
    void MergeScoreRecords(std::span<const SGamePlayerMapScore> records);

    struct SPlayed {
        SGameCtnIdentifier Map;
        CFastStringInt Name;
        u32 PlayTime = 0, EditTime = 0; // in seconds
        u32 Resets = 0, Finishes = 0;
        u32 LocalGameKind = 0;
        bool IsRaceMapType = true; // true: `PlayTime` in solo counts as InSoloRace; false: as InSoloScript
    };
    void AddPlayStatistics(const SPlayed& played);
    CMwNodRef<CInputBindingsConfig> GetInputBindings(const CFastString& setName, bool create);

    // Campaigns that the player has put together, one for each environment: game/profile/own_campaigns.cpp.
    // GetOwnCampaign makes one with five groups if the player has none for this environment.
    CMwNodRef<CGameCtnCampaign> GetOwnCampaign(CMwId collection);
    s32 IndexOfCampaign(const CGameCtnCampaign& campaign) const;
    bool IsInOwnCampaign(const CGameCtnChallengeInfo& map) const;
    void RemoveMap(CGameCtnChallengeInfo& map); // removes the map from all campaigns that the player has put together
    void UpdateCampaignMedals();                // counts the medals on the maps of the player's own campaigns
    void RelinkCampaigns();                     // links the player's own campaigns with the maps that exist now

    bool HasOnlineAccount() const;
    CFastStringInt GetDisplayProfileName() const; // the name that cards show

    void RememberSavedState();                               // called when the profile has just been read or saved
    void MergeSavedChanges(const CGamePlayerProfile& saved); // takes over what another program has saved

    CFastString ProfileName; // the name of the profile's file, without its ending
    // in seconds, with the time in the map editor, but without games on the network
    u32 TotalPlayTime = 0;
    CMwNodRef<CGamePlayerProfileChunk_AccountSettings> AccountSettings;
    CMwNodRef<CGamePlayerProfileChunk_GameSettings> GameSettings;
    CMwNodRef<CGamePlayerProfileChunk_GameScores> GameScores;
    CMwNodRef<CGamePlayerProfileChunk_GameStats> GameStats;
    CMwNodRef<CGamePlayerProfileChunk_GlobalInterfaceSettings> GlobalInterfaceSettings;
    CMwNodRef<CGamePlayerProfileChunk_InterfaceSettings> InterfaceSettings;
    CMwNodRef<CGamePlayerProfileChunk_VehiclesSettings> VehiclesSettings;
    CMwNodRef<CGamePlayerProfileChunk_EditorSettings> EditorSettings;
    CMwNodRef<CGamePlayerProfileChunk_ScriptPersistentTraits> ScriptPersistentTraits;
    CMwNodRef<CScriptTraitsPersistent> ScriptPersistentTraits_NoTitle; // stored in a file of its own
    // ScriptPersistentTraits_NoTitle in its stored form, as this program has last read it from its file or written it
    std::vector<u8> ScriptTraitsInFile;
    bool AskOpponents = false;

    struct SHotSeat {
        std::array<CFastString, 8> Players;
        // 0: each turn ends after `Time`, in ms, even within a run. 1: each player has `Rounds` whole runs.
        u8 Mode = 1, Carried = 0;
        u32 Time = 15000, Rounds = 5;
        bool operator==(const SHotSeat&) const = default;
    };
    SHotSeat HotSeat;

    u64 FileDate = 0;
    bool NoSave = false;    // not saved: the program has made it by itself, or is a server that only signs in with it
    bool NeedsSave = false; // the profile is saved with the next save, even if another profile is current then

private:
    void ArchiveProfile(CClassicArchive& archive);
    void LinkPlatformChunks();
    void BindMapRecords(const CFastString& title);
    void UnlinkChunk(const CGamePlayerProfileChunk& chunk);
    const CFastBuffer<CMwNodRef<CInputBindingsConfig>>& ListInputBindings() const;
    const CFastBuffer<CMwNodRef<CGameCtnCampaign>>& ListCampaigns() const;

    CFastBuffer<CMwNodRef<CGamePlayerProfileChunk>> Chunks;
    CFastBuffer<CMwNodRef<CMwNod>> PackagesInfosChunks; // always empty: there are no such chunks
    struct SStoredChunk {
        u32 ClassId = 0;
        CMwNodRef<CGamePlayerProfileChunk> Chunk;
        void Archive(CClassicArchive& archive);
    };
    std::vector<SStoredChunk> m_Unknown; // chunks of a newer program, whose classes this one lacks
    std::vector<SChunkName> m_Removed;
    struct SInFile {
        u32 TotalPlayTime = 0;
        bool AskOpponents = false;
        SHotSeat HotSeat;
    } m_InFile; // the values as this program has last read or written them
    mutable CFastBuffer<CMwNodRef<CInputBindingsConfig>> m_ListedInputBindings; // made anew whenever the list is read
    mutable CFastBuffer<CMwNodRef<CGameCtnCampaign>> m_ListedCampaigns;
};
