#pragma once

#include "game/application/server_request.h"
#include "game/online/ctn_server_info.h"
#include "game/session/network.h"

#include <functional>
#include <memory_resource>
#include <unordered_map>

class CGameCtnNetForm;
class CGameDownloads;
class CGameInputRelay;
class CGameMapNeeds;
class CGameMapExchange;
class CGameMapList;
class CGameModeServices;
class CGamePlayerInfo;
class CGamePlaygroundScript;
class CGameWebResources;
class CNetScriptHttpManager;
class SGameModeServices;
class SGameNetMenus;
class SGameNetPlayground;
struct SGameCtnMapOverrides;
struct SGameSeatRequest;
struct SGameServerAnswers;
struct SKeptSettings;

// Networked games on maps: everybody gets the same map and the files for it, round after round.
//
//   start.h          how the application starts and ends the session
//   ctn_players.cpp  who may join, and what happens then
//   rounds/          from the menus through the rounds and back:
//     menus.cpp        hosting, or finding a server
//     joining.h        asking the server and the player before a game begins
//     prepare.cpp      the next map, on all machines
//     map_list.h       which maps are played
//     map_file.h       the file of the map that is played
//     map_content.h    what else maps need, and which skins players wear
//     seats.h          who plays, who watches, and in which team
//     in_game_menu.h   what players choose while they play
//     votes.h          what players decide together
//     questions.h      what players want to know of the server
//     forms.cpp        the messages about maps, seats and teams
class CGameCtnNetwork : public CGameNetwork, public SNetworkGameServices {
    MW_CLASS(CGameCtnNetwork, CGameNetwork)

    CGameCtnNetwork(CGameMasterServer* masterServer, CGameCtnApp* app);
    ~CGameCtnNetwork() override;

    virtual void Initialize(); // called once the application has its settings: game/session/start.h
    void InitNetwork(CSystemFids* cacheFolder, u64 cacheBytes) override;
    void ShutdownNetwork() override;

    std::optional<SGameServerRequest> Command; // a request to start or to join a game, which the menus carry out

    // The steps of the main loop.
    CMwRoutineOf<SMenuChoice> MainLoop_Menus() override;
    CMwRoutineOf<SSetUp> MainLoop_SetUp() override;
    CMwRoutineOf<ENext> MainLoop_RoundPrepare(bool isFirst) override;
    CMwRoutineOf<ENext> MainLoop_RoundEnd() override;
    // Each kind of game overrides StartRoundPlayground and EndRoundPlayground, which begin and end what players see of
    // a round.
    virtual CMwRoutine StartRoundPlayground() { return {}; }
    // returns Leave if the application is ending
    virtual CMwRoutineOf<ENext> EndRoundPlayground() { return {}; }
    void OnRoundStarted() override;
    void OnRoundEnded() override;
    void ResetForMenus();
    void ResetSession(); // prepares for another game

    void Tick() override;
    void OnPlaygroundSyncForm(CGameNetFormPlaygroundSync& form, u8 sender) override;

    std::unique_ptr<CGameInputRelay> InputRelay; // kinds of games may have their own: play/input_relay.h

    CMwNodRef<CGamePlaygroundScript> ModeScript; // the script that rules the game; null unless it runs on this machine
    CFastStringInt ModeOfScriptSettings;         // title and name of the mode that the server's script settings are for
    CMwNodRef<CGamePlaygroundScript> FailedModeForDebugging; // the mode that ended the last game with an error
    // The web requests of the last mode. They go on after its end, because it may have sent results when its server
    // closed.
    CMwNodRef<CNetScriptHttpManager> RequestsOfLastMode;
    const std::unique_ptr<CGameModeServices> OwnModeServices;
    // what the scripts of modes can ask of the session: OwnModeServices
    SGameModeServices* ModeServices;

    // The records of players and servers.
    CMwNodRef<CGameNetPlayerInfo> CreatePlayerInfo() override;
    CMwNodRef<CGameNetServerInfo> CreateServerInfo() override;
    CMwNodRef<CGameNetPlayerInfo> FindCachedPlayerInfo(const CFastString& login) override;
    CGamePlayerInfo* GetKeptPlayerInfo(const CFastString& login, bool create); // also finds players who have left
    void ForgetModeVariables(); // clears the `Local` variables that modes have declared for players
    CGameCtnNetServerInfo& GetCtnServerInfo() const { return static_cast<CGameCtnNetServerInfo&>(*ServerInfo); }

    // Checks of players who want to join, and of maps.
    CFastString CheckJoinRequest(const CNetClientInfo& client, const SGameRequestData& request) const override;
    CFastString CheckPlayer(const CGameNetPlayerInfo& player) const override;
    // returns why players could not fetch the map; empty: they can
    CFastString CheckMapSize(const CSystemFid* file) const;
    // returns why no map fits the server's settings; always empty, because no kind of game checks this
    virtual CFastString CheckPlaylist() const { return {}; }

    // Called when players come and go.
    bool AdmitPlayer(CGameNetPlayerInfo& player) override;
    void OnPlayerSynchronised(CGameNetPlayerInfo& player) override;
    void OnPlayerInfoChanged(CGameNetPlayerInfo& player) override;
    void OnGuestsChanged() override;
    void OnPlayerDisconnected(CGameNetPlayerInfo& player) override;
    void OnPlayerLeft(CGameNetPlayerInfo& player) override;
    void OnPlayerKicked(CGameNetPlayerInfo& player) override;
    void OnPlayerBanned(CGameNetPlayerInfo& player) override { OnPlayerKicked(player); }
    void OnPlayerOnlineInfos(const SGamePlayerOnlineInfos& infos) override;
    void UpdatePlayingPlayers(CGameNetPlayerInfo& player) override;
    void UpdatePlayerCounts();

    bool IsServerInfoReady(const CGameNetServerInfo& serverToList) const override;
    void OnServerInfoUpdated(CGameNetServerInfo& server, bool isNew) override;
    void OnAnswer(const SGameAnswerData& answer) override;
    void OnDisconnected(const CFastString& reason) override;

    bool OnGameFormReceived(CGameNetForm& form) override;
    bool AcceptFormFromPeer(const CGameNetForm& form) const override;
    bool ShouldRelayForm(const CGameNetForm& form) const override;

    // Votes, and the commands that run after them. The host can also run such commands without a vote: rounds/votes.h
    void OnVoteEnded(bool hasPassed) override;
    bool RunVotableCommand(const CFastString& name, const std::vector<CFastString>& parameters) override;
    void CastVote(bool isYes);
    bool RoundMustEnd = false; // tells the code that plays the round to end it

    // The application calls these functions.
    bool IsGameRunning() const override { return IsInNetworkGame; }
    bool TryToFillPlaylist() override;
    bool HasMapsForSettings(CFastString* whyNot) const override { return *whyNot = CheckPlaylist(), whyNot->empty(); }
    CMwRoutineOf<SGameServerScriptSettings> GetScriptSettings() override;
    const CGameAvatar* FindAvatarOfPlayer(const CFastString& login) const override;

    // Adds a server to the player's favourites, or removes it. Returns false on failure. ChangeFavourite is null
    // without `NetMenus`.
    std::function<CMwRoutineOf<bool>(CFastString server, bool adds)> ChangeFavourite;

    // The menus and the playground around this session, or null. The code that sets them must also reset them.
    SGameNetMenus* NetMenus = nullptr;
    SGameNetPlayground* NetPlayground = nullptr;
    // The last race, also that of a game on this machine. The player may save it even when the next game runs.
    CMwNodRef<CGameCtnReplayRecord> LastRaceReplay;
    void KeepRaceReplay(); // makes the present race the last one, if it is worth it

    const std::unique_ptr<CGameMapList> Maps;
    // Returns what replaces the mods and the music of maps: null or empty if nothing does. If this machine hosts the
    // game, its tools have set the replacements, otherwise the server has sent them.
    const SGameCtnMapOverrides* GetMapOverrides() const override;
    const std::vector<CMwNodRef<CSystemPackDesc>>* GetFilesOfMapAsGuest() const override;
    // what replaces the maps' mods and music: `OwnMapOverrides` while this machine hosts the game, else
    // `ServerMapOverrides`. Null: nothing is replaced
    std::shared_ptr<const SGameCtnMapOverrides> OwnMapOverrides, ServerMapOverrides;
    const std::unique_ptr<CGameMapExchange> MapFile;
    const std::unique_ptr<CGameMapNeeds> MapNeeds;
    const std::unique_ptr<SGameSeatRequest> SeatRequest;
    std::unordered_map<CFastString, u32> FormerTeams; // the teams of players who have left in this round, by login
    const std::unique_ptr<SGameServerAnswers> ServerAnswers;
    const std::unique_ptr<SKeptSettings> Kept; // the settings of the server's owner: tools/kept_settings.h
    CMwNodRef<CSystemFids> CacheFolder;        // where downloaded files are kept; null: nowhere
    CMwNodRef<CGameDownloads> Downloads;       // `Downloads` and `WebResources` are null without a master server
    CMwNodRef<CGameWebResources> WebResources;

    CGameCtnNetServerInfo::EValidationMode ValidationMode = CGameCtnNetServerInfo::EValidationMode::Top3;
    u32 ValidationSeed = 0;
    bool InGetReplaysMode = false, IsInRefereeMode = false;
    CFastStringInt LastErrorText; // why the player did not get online

private:
    // Members that only tools use
    u32 GetNextChallengeIndex() const;
    bool IsSpectator() const;
    void GetFilesToSubmit() {} // does nothing: no server asks for files
    void GetDrovaNetResource_OnCancel();

    void SendTimeSync();
    void LoadPlayerTagsAndZoneFlags();
    void CountSpectators();
    void ShowVoteLine();

    u32 m_RoundStart = 0; // when the round began, in ms of the program's timer
    CFastStringInt m_VoteLine;
    // Keeps all entries of `m_KeptPlayers` in one place, so that a search finds them in the processor's cache.
    std::pmr::unsynchronized_pool_resource m_KeptPlayersMemory;
    // the players who are or were in this game, by login
    std::pmr::unordered_map<CFastString, CMwNodRef<CGamePlayerInfo>> m_KeptPlayers{ &m_KeptPlayersMemory };
};

// Return the session of an application, and the downloads of that session. Either may be null.
CGameCtnNetwork* GetSession(const CGameApp& app);
CMwNodRef<CGameDownloads> GetDownloads(const CGameApp& app);
