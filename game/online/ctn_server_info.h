#pragma once

#include "core/id.h"
#include "game/online/server_info.h"
#include "script/setting.h"
#include "system/crypto/digest.h"

#include <array>

class CGameCtnChallengeInfo;
class CGameCtnNetServerInfo;
class CGameTeamProfile;

// Tells the record of a server about the maps of its session. A record may be without a session.
class CGameServerMaps {
public:
    struct SMap {
        CMwNodRef<CGameCtnChallengeInfo> Info; // never null
        bool IsHidden = false;                 // true: ArchiveDetails leaves the map out
        u32 UnusedValue = 0;
    };
    virtual std::vector<SMap> GetServerMaps() const = 0;
    virtual u32 GetCurrentServerMap() const = 0;
    virtual void UpdatePackMask(CGameCtnNetServerInfo& server) = 0;
    virtual bool HasPlayground() const = 0;

protected:
    ~CGameServerMaps() = default;
};

// A host of games on maps: its places, its maps and its teams. The players in the lists of the master server have such
// a record, too, whether they host a game or not.
class CGameCtnNetServerInfo : public CGameNetServerInfo {
    MW_CLASS(CGameCtnNetServerInfo, CGameNetServerInfo)

    enum class EVehicleNetQuality : u32 { Low, High };
    enum class ELadderMode : u32 { NoLadder, Forced };
    enum class EValidationMode : u32 { Top3, All };
    enum class EValidationAction : u32 { None, Log, ResetScore, Ban };

    CGameCtnNetServerInfo();
    ~CGameCtnNetServerInfo() override;

    void Archive(CClassicArchive& archive) override;
    void ArchiveState(CClassicArchive& archive, EServerInfoUpdate kind) override;
    void WriteXml(TiXmlElement& host, bool isPlayingOnline) override;
    bool ReadXml(const TiXmlElement& host) override;

    bool IsFull() const override { return Places.Players >= Places.MaxPlayers; }
    bool IsSpectatorFull() const { return Places.Spectators >= Places.MaxSpectators; }
    void GetMaxCounts(u32* players, u32* spectators) const override;
    void GetMaxCountsWithOffsets(u32* players, u32* spectators) const override;
    u32 GetVehicleNetQuality() const override { return VehicleNetQuality == EVehicleNetQuality::High ? 2 : 1; }

    void SetServerName(const CFastStringInt& name);
    void ApplyPendingChanges() override;
    void SetMaxCounts(u32 players, u32 spectators); // sets the limits for the current map and for the next ones
    // Applies NextMaxPlayerCount and NextMaxSpectatorCount, but never removes the place of somebody who is on the
    // server.
    void ApplyNextMaxCounts();
    void BuildMapList(); // lists up to 15 maps, beginning with the current one
    CFastStringInt GetLadderLevelHint() const;

    // Team profiles are created when they are first asked for, because lists hold thousands of records.
    CGameTeamProfile& GetTeamProfile(u32 team) const;
    void CreateTeamProfiles(); // replaces all profiles by new ones

    // The places on the server. People on the guest list take none: ExtraGuestPlayers and ExtraGuestSpectators count
    // them. The master server gets each count and each limit with these numbers added.
    struct SPlaces {
        u32 WithoutHost(u32 count) const { return count - (HasHostWithoutPlace && count > 0); }

        u32 Players = 1, ExtraGuestPlayers = 0, MaxPlayers = 16;
        u32 Spectators = 0, ExtraGuestSpectators = 0, MaxSpectators = 16;
        bool HasHostWithoutPlace = false; // one of the players only hosts the game, and takes no place; no code sets it
    };
    struct SListedMap {
        CFastStringInt Name;
        u32 GoldTime;
        u16 CopperPrice;
        u8 Collection; // the index of the map's environment in `Collections`
    };

    CGameServerMaps* Maps = nullptr;
    bool WritesDetails = false; // `Archive` also writes what ArchiveDetails does, such as the names of the maps
    SPlaces Places;
    CFastStringInt ServerName, PlayerName, Description, Comment;
    CFastString Login, ServerVersionBuild;
    bool IsBuddy_HackForServerInfoUsedAsPlayer = false, IsFavourite = false;
    bool IsMarkedInLists = false; // the master server wants this server to be marked in lists
    bool AllowDownload = true, DisableHorns = false;
    bool AreHornsOffAtHost = false; // DisableHorns, as the server that this machine has joined sends it
    // AutoSaveReplays: the server saves replays even if the profile does not ask for it. AutoSaveValidationReplays has
    // no effect.
    bool AutoSaveReplays = true, AutoSaveValidationReplays = false;
    // the setting UseChangingValidationSeed: each map gets another ValidationSeed, for kinds of games that need one
    bool UsesChangingValidationSeed = false, NextUsesChangingValidationSeed = false;
    s32 ClientInputsMaxLatency = 0; // in ms; 0: automatic; server tools can change it, but it has no effect
    u32 HideServer = 0;
    float PlayersLevelMin = 0, PlayersLevelAvg = 0, PlayersLevelMax = 0;
    // The ladder points for which the server is meant. If LadderMode is Forced, players need at least the minimum.
    float LadderServerLimitMax = 0, LadderServerLimitMin = 0;
    float PublishedLadderLimitMax = 0, PublishedLadderLimitMin = 0;
    u32 LadderLevelHint = 0, ServerLevel = 0;
    EVehicleNetQuality VehicleNetQuality = EVehicleNetQuality::Low, NextVehicleNetQuality = EVehicleNetQuality::Low;
    ELadderMode LadderMode = ELadderMode::Forced, NextLadderMode = ELadderMode::Forced;
    u32 NextMaxPlayerCount = 8, NextMaxSpectatorCount = 8;
    EValidationMode ValidationMode = EValidationMode::Top3;
    EValidationAction ValidationAction_Invalid = EValidationAction::Ban,
                      ValidationAction_NA = EValidationAction::ResetScore;

    bool IsWarmUp = false, UnusedStateFlag = false;
    bool IsTeamMode = false; // whether the game is played in teams; the mode decides that
    u32 PlaygroundRoundNum = 0, PlaygroundRoundNumToPlay = 0;
    u32 ValidationSeed = 0;
    u32 RoundStartTime = 0; // in game time, ms
    CMwId MapUid;           // the id of the map that is played
    u32 MapCheck = 0;
    SSha256 MapChecksum = {};

    CFastString PackMaskName;
    std::array<u64, 2> PackMask = {}; // the lower 64 bits first
    std::vector<CMwId> Collections;
    std::vector<SListedMap> MapList;
    u32 NbChallenges = 0;
    CFastBuffer<CFastStringInt> MapNames; // sent and received by ArchiveDetails
    CFastBuffer<u32> UnusedMapValues;
    CScriptSettings ScriptSettings;
    CFastStringInt ModeName, ModeVersion;

private:
    void WriteServerXml(TiXmlElement& host) const;
    void ArchivePlaces(CClassicArchive& archive);
    void ArchiveGameFlags(CClassicArchive& archive);
    void ArchiveTeams(CClassicArchive& archive);
    void ArchiveFurtherState(CClassicArchive& archive);
    void ArchiveDetails(CClassicArchive& archive);
    void MakeTeamProfile(u32 team);
    void OnTeamProfileChanged();
    void SetTeamProfile(u32 team, CGameTeamProfile* profile);

    u32 GetPlayerCount() const { return Places.Players + Places.ExtraGuestPlayers; }
    u32 GetMaxPlayerCount() const { return Places.MaxPlayers + Places.ExtraGuestPlayers; }
    u32 GetSpectatorCount() const { return Places.Spectators + Places.ExtraGuestSpectators; }
    u32 GetMaxSpectatorCount() const { return Places.MaxSpectators + Places.ExtraGuestSpectators; }
    CFastString GetPlayerCountOverMax() const;
    bool GetHasBuddies() const { return false; }
    CFastString GetStateName() const;
    void SetNextMaxPlayerCount(const u32& count);
    void SetNextMaxSpectatorCount(const u32& count);
    template <u32 Team> CGameTeamProfile* GetTeam() const { return &GetTeamProfile(Team); }
    template <u32 Team> void SetTeam(CGameTeamProfile* profile) { SetTeamProfile(Team, profile); }

    mutable std::array<CMwNodRef<CGameTeamProfile>, 3> m_Teams;
};
