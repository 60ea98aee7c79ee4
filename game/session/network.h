#pragma once

#include "core/buffer.h"
#include "core/commands/routine.h"
#include "core/nod_link.h"
#include "game/session/handshake.h"
#include "game/session/tools/call_vote.h"
#include "net/form/session_config.h"
#include "net/socket/address_lookup.h"

#include <array>
#include <optional>

class CGameBills;
class CGameCtnApp;
class CGameMasterServer;
class CGameNetClient;
class CGameNetFileTransfer;
class CGameNetForm;
class CGameNetFormAdmin;
class CGameNetFormPlaygroundSync;
class CGameNetPlayerInfo;
class CGameNetServer;
class CGameNetServerInfo;
class CGamePlayersUI;
class CGamePlaygroundUIConfigMgr;
class CGameRemoteControlListener;
class CGameServerBrowser;
class CGameTunnel;
class CGameVisit;
class CMwCmdContainer;
class CMwCmdFiber;
class CNetClient;
class CNetServer;
class CNetUPnP;
class CPlugBitmap;
class CSystemConfig;
class CSystemFids;
class CSystemFile;
class CSystemPackDesc;
class CSystemPackManager;
struct SGameSessionForMasterServer;
struct SGameNetMembers;
struct SGameNetTuning;
struct SGamePlayerOnlineInfos;
struct SGameServerLists;
struct SRpcUser;
enum class EServerInfoUpdate : u8;

// A session: networked games, from the menus through their rounds and back. One session exists for as long as the
// application runs: a CGameDrovaSphereNetwork, which derives from this class.
//
//   role.h          hosting, joining, and what the session is at the moment
//   players.h       who is in the game, and who has to go
//   sending.h       messages to players, by their ids
//   receiving.h     messages from other machines
//   admission.cpp   who may join
//   server_lists.h  who may not join, who is a guest, and who is ignored
//   browser.h       the servers that a player can choose from
//   main_loop.cpp   the steps of a game, one after the other
//   visit.h         what another server changes while the player is there
//   tools/          methods for programs that control or watch the game
class CGameNetwork : public CMwNod {
    MW_CLASS(CGameNetwork, CMwNod)

    CGameNetwork(CGameMasterServer* masterServer, CGameCtnApp* app);
    ~CGameNetwork() override;

    virtual void ApplySystemConfig(const CSystemConfig& config);
    // without `cacheFolder`, no shared files are downloaded
    virtual void InitNetwork(CSystemFids* cacheFolder, u64 cacheBytes);
    virtual void ShutdownNetwork();
    virtual void ApplyNetworkTuning(const SGameNetTuning& tuning);

    // Lets the player choose a server or host a game, and plays it, again and again, until the player goes back to the
    // main menu. If the player chooses a server with another title, the loop ends, too: the application then changes
    // the title and starts the loop again. If the loop is destroyed earlier, it first ends the round and the game.
    CMwRoutine MainLoop();

    // The steps of the main loop, and what they return:
    enum class EMenuAction : u32 { Host, Join, Quit };
    struct SMenuChoice {
        EMenuAction Action = EMenuAction::Quit;
        CMwNodRef<CGameNetServerInfo> Server = {}; // the server to join
        EGameRole Role = EGameRole::Player;
        CFastString Password = {};
        bool IsOfTool = false;
    };
    struct SSetUp {
        bool HasFailed = false;
        CMwNodRef<CPlugBitmap> LoadingImage = {};
    };
    enum class ENext : u32 { GoOn, Leave };
    virtual CMwRoutineOf<SMenuChoice> MainLoop_Menus() { return {}; }
    virtual CMwRoutineOf<SSetUp> MainLoop_SetUp() { return {}; }
    virtual CMwRoutine MainLoop_RefereeSetUp(CFastString /*password*/) { return {}; }
    virtual CMwRoutineOf<ENext> MainLoop_RoundPrepare(bool /*isFirst*/) { return {}; }
    virtual CMwRoutineOf<ENext> MainLoop_PlayRound() { return {}; }
    virtual CMwRoutineOf<ENext> MainLoop_RoundEnd();
    virtual CMwRoutine MainLoop_Clean();
    virtual void OnRoundStarted() {}
    virtual void OnRoundEnded() {}

    std::optional<SMenuChoice> PendingJoin; // the chosen server, while the application changes to its title

    virtual void Tick(); // called once a frame, while networking is enabled

    // The records of players and servers.
    virtual CMwNodRef<CGameNetPlayerInfo> CreatePlayerInfo() = 0;
    virtual CMwNodRef<CGameNetServerInfo> CreateServerInfo() = 0;
    // Returns the record that is kept of a player who was in this game before. Null if there is none.
    virtual CMwNodRef<CGameNetPlayerInfo> FindCachedPlayerInfo(const CFastString& /*login*/) { return {}; }

    // CheckJoinRequest and CheckPlayer return why a player may not join, or an empty text.
    virtual CFastString CheckJoinRequest(const CNetClientInfo& client, const SGameRequestData& request) const;
    // called when a player joins or no longer wants to watch, and when the master server first tells the player's
    // points
    virtual CFastString CheckPlayer(const CGameNetPlayerInfo& player) const;

    // Called when players come, change or go.
    virtual bool AdmitPlayer(CGameNetPlayerInfo& player); // returns false if the player has to leave
    virtual void OnPlayerSynchronised(CGameNetPlayerInfo&) {}
    virtual void OnPlayerInfoChanged(CGameNetPlayerInfo& player);
    virtual void OnPlayerDisconnected(CGameNetPlayerInfo& player);
    virtual void OnPlayerLeft(CGameNetPlayerInfo&) {}
    virtual void OnPlayerKicked(CGameNetPlayerInfo&) {}
    virtual void OnPlayerBanned(CGameNetPlayerInfo&) {}
    virtual void OnPlayerOnlineInfos(const SGamePlayerOnlineInfos&) {}
    virtual void UpdatePlayingPlayers(CGameNetPlayerInfo& player);
    // called when a player begins to take part in the game, perhaps several times for the same player
    virtual void OnParticipantAdded(CGameNetPlayerInfo&) {}
    virtual void OnParticipantRemoved(CGameNetPlayerInfo&) {}

    // Servers
    virtual void OnServerInfoUpdated(CGameNetServerInfo&, bool /*isNew*/) {}
    virtual bool IsServerInfoReady(const CGameNetServerInfo& serverToList) const; // whether lists can show the server
    virtual void OnJoinedServer(CGameNetServerInfo&) {}
    virtual void OnConnectFailed(const CFastString& reason);
    virtual void OnDisconnected(const CFastString& reason);
    virtual void OnAnswer(const SGameAnswerData& answer); // called with the answer of the server that let the player in
    // Reads the server's record on a relay, which keeps its own rates, and its own setting for votes.
    virtual void ReadServerInfoKeepingLocal(CClassicArchive& archive, EServerInfoUpdate kind);
    virtual void StartRelay();

    // Handles a message about the game. Returns true if the message is used up, so that nobody else gets it.
    virtual bool OnGameFormReceived(CGameNetForm& form);
    // whether a server passes this message on from one player to others
    virtual bool AcceptFormFromPeer(const CGameNetForm&) const { return true; }
    virtual bool ShouldRelayForm(const CGameNetForm&) const { return true; }
    virtual void OnPlaygroundSyncForm(CGameNetFormPlaygroundSync&, u8 /*sender*/) {}

    // Called when a vote (tools/votes.h) or the guest list changes. OnVoteChanged means that a vote has begun or was
    // cancelled, that the local player has voted, or that the server has told how many players have voted.
    virtual void OnVoteChanged() {}
    virtual void OnGuestsChanged() {} // the guest list has changed, and with it the free places
    virtual void OnVoteEnded(bool /*hasPassed*/) {}
    // Runs a command of the game's own, after a vote or because the host wants it. Returns false if `name` is no such
    // command, or if there is no such map.
    virtual bool RunVotableCommand(const CFastString& /*name*/, const std::vector<CFastString>& /*parameters*/)
    {
        return false;
    }

    CMwNodLink<CGameCtnApp> App;
    CGameRemoteControlListener* EventListener = nullptr;
    std::unique_ptr<CSystemFile> ServerLog; // null unless this machine runs a server that keeps a log: server_log.h
    // the folder in which tools may write files, ended by '\\'; empty if tools may not write files
    CFastStringInt ToolFilesFolder;
    // only programs with the same name and version can play together
    CFastString GameName = "TavokGame", GameVersion = "0.0";
    SNetSessionConfig Config;
    struct SSettings {
        bool AreApplied = false;                           // true: the user's settings; false: the defaults below
        u32 DownloadRate = 0x100000, UploadRate = 0x10000; // bytes a second
        u32 FurtherSearchPorts = 20; // so many ports after the first one are also searched for servers
        bool UsesUPnP = false, PublishesLocalAddress = false;
        CFastString ForcedPublicAddress, BlackListUrl;
        bool AllowsUpload = true, AllowsDownload = true;
        bool AllowsSpectatorRelays = false; // keeps the higher player ids free for relays
    } Settings;
    // The server and the client both exist while networking is enabled, even if only one of them is used.
    CMwNodRef<CGameNetServer> Server;
    CMwNodRef<CGameNetClient> Client;
    CMwNodRef<CGameMasterServer> MasterServer; // may be null; exists also while the player is offline
    CMwNodRef<CGameNetFileTransfer> FileTransfer;
    CMwNodLink<CSystemPackManager> PackManager;
    CMwNodRef<CNetUPnP> UPnP;
    // the public address of this machine, if the settings name one: a number or a host name
    struct SForcedPublicAddress {
        CNetAddressLookup Lookup;
        SSockAddr Address; // what `Lookup` has last found
    } ForcedPublicAddress;
    u32 LastLocalAddressCheck = 0;             // in ms
    const CMwNodRef<CMwCmdContainer> Commands; // run while networking is enabled

    // Players and servers
    CMwNodRef<CGameNetServerInfo> ServerInfo; // the own server, or the one that was joined
    CMwNodRef<CGameNetPlayerInfo> LocalPlayer;
    CFastBuffer<CMwNodRef<CGameNetPlayerInfo>> PlayerInfos;    // the local player first
    CFastBuffer<CMwNodRef<CGameNetPlayerInfo>> PlayingPlayers; // players who are on the map and do not watch
    const std::unique_ptr<SGameNetMembers> Members;            // what else the session knows of the players: players.h
    std::vector<u8> RefereeIds;
    const std::unique_ptr<SGameServerLists> Lists;
    const std::unique_ptr<CGameServerBrowser> Browser;
    CFastBuffer<CMwNodRef<CGameNetServerInfo>> OnlinePlayers;  // the servers and players that `Browser` has found
    CFastBuffer<CMwNodLink<CGameNetServerInfo>> OnlineServers; // the servers in `OnlinePlayers` that can be chosen

    const std::unique_ptr<CGamePlayersUI> PlayersUI;
    CMwNodRef<CGamePlaygroundUIConfigMgr> UIConfigMgr; // what the players' screens show: play/players_ui.h
    SGameCallVote CallVote;
    SGameVoteRules VoteRules;
    const std::unique_ptr<CGameTunnel> Tunnel; // carries the messages of programs beside the game
    const std::unique_ptr<CGameBills> Bills;
    std::unique_ptr<CGameVisit> Visit;            // null unless the player is on another server, or is joining one
    struct SChat {                                // the lines of the chat: play/chat.h
        CFastBuffer<CFastStringInt> Texts, Lines; // Texts: the lines as sent; Lines: as shown; the newest first
        CFastBuffer<u32> PackedHeaders;
        CFastStringInt Draft; // a line that the player was typing when the entry lost the keyboard, to go on with later
        u32 DraftCursor = 0;
        const SRpcUser* RoutingTool = nullptr; // the tool that decides who sees what players write
        // true: what the server's own player writes goes to the others without a decision of the `RoutingTool`
        bool PassesHostLines = false;
    } Chat;

    // The present state
    bool IsServer = false;          // this machine hosts a game, or relays one
    bool IsHosting = false;         // this machine hosts a networked game, and does not relay one
    bool IsRelay = false;           // this machine relays a game, or is going to
    bool IsInNetworkGame = false;   // this machine hosts a networked game, is in one, or is joining one
    bool HasGameSetUpBegun = false; // from the set-up of a game until the player is back in the menus
    bool IsRoundRunning = false;
    bool IsPlayingOrWatchingGuest = false; // another server has let the player take part
    bool IsConnectionGone = false;         // the player could not join, or the connection has ended
    bool IsApplicationQuitting = false;    // the application is ending, so the menus do not come back
    // a tool has started or joined this game, so there may be no player at this machine
    bool IsGameChosenByTool = false;
    CFastStringInt ErrorText; // shown when the player is back in the menus

    struct SStatistics {
        u32 Start = 0; // when SetIsServer last changed `IsServer`, in ms
        u32 Connections = 0, PlayersLeft = 0, PlaySeconds = 0;
        u32 LastSample = 0, Samples = 0, PlayerSum = 0, PlayerMean = 0;
    } Statistics;

    // How many of the server's messages were lost: the latest measurements, in percent, and the number of all lost
    // ones.
    struct SMeasuredPacketLoss {
        static constexpr u32 kNoTime = 0xFFFFFFFF;
        std::array<float, 10> Percent = {};
        std::array<u32, 10> Times;
        u32 NextIndex = 0, Lost = 0;
        SMeasuredPacketLoss() { Times.fill(kNoTime); }
    } PacketLoss;

private:
    // Members for tools and for CGameAnalyzer
    void SetServerInfo(CGameNetServerInfo* server);
    const CFastBuffer<CMwNodRef<CSystemPackDesc>>& GetPackDescs() const;
    CMwNod* GetLocationPacksContent() const { return nullptr; } // always null, because no server has location packs
    bool IsMultiInternet() const;
    bool IsEnabled() const { return bool(Client); }
    CNetServer* GetServer() const;
    CNetClient* GetClient() const;
    void FindServers();
    u32 GetCallVotePercent() const;
    void SetCallVotePercent(const u32& percent);
    const CFastBuffer<CFastStringInt>& GetChatHistoryText() const { return Chat.Texts; }
    const CFastBuffer<u32>& GetChatHistoryUid() const { return Chat.PackedHeaders; }
    const CFastBuffer<CFastStringInt>& GetChatHistoryLines() const { return Chat.Lines; }
    float GetPacketLossRate() const;
    CFastString GetRecvNetRatePretty() const;
    CFastString GetSendNetRatePretty() const;
    u32 CanDoUDP() const;
    s32 GetGamePing() const;
    s32 GetHumanPing() const;
    float GetLatestEpsilon() const;
    float GetSmoothedEpsilon() const;
    u32 GetHttpReceivingRate() const;
    template <auto Rate> u32 SumOfSides() const; // adds up a rate or count of client and server; 0 unless both exist
    u32 GetConnectionCount() const;
    u32 GetPendingCount() const;
    u32 GetAcceptsPerSecond() const;
    u32 GetConnectsPerSecond() const;

    void HandlePendingPlayers();
    void UpdatePacketLoss(u32 now);

    mutable CFastBuffer<CMwNodRef<CSystemPackDesc>> m_AllPackDescs; // the list that GetPackDescs returned last
    u32 RecvNetRate = 0, SendNetRate = 0;                           // always 0, but tools can still read them
    bool m_HasLoadedBlackAndGuestLists = false;
    // in ms: when Tick last looked for changed players, and when it last sent the server's record
    u32 m_PlayerInfosCheckTime = 0, m_ServerInfoTime = 0;
    CMwNodRef<CMwCmdFiber> m_Search;
    const std::unique_ptr<SGameSessionForMasterServer> m_SessionForMasterServer;
};
