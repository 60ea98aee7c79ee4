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
struct SGameMasterServerSide;
struct SGameNetMembers;
struct SGameNetTuning;
struct SGamePlayerOnlineInfos;
struct SGameServerLists;
struct SRpcUser;
enum class EServerInfoUpdate : u8;

// Networked games, from the menus through their rounds and back. It is there as long as the application; each kind of
// game derives its own.
//
//   role.h          hosting, joining, and what the session is at the moment
//   players.h       who is in the game, and who has to go
//   sending.h       messages to players, by their ids
//   receiving.h     what comes from them
//   admission.cpp   who may join
//   server_lists.h  who may not
//   browser.h       the servers that a player can choose from
//   main_loop.cpp   one step after the other
//   visit.h         what the server of somebody else changes for as long as he is there
//   tools/          what programs beside the game may do
class CGameNetwork : public CMwNod {
    MW_CLASS(CGameNetwork, CMwNod)

    CGameNetwork(CGameMasterServer* masterServer, CGameCtnApp* app);
    ~CGameNetwork() override;

    virtual void ApplySystemConfig(const CSystemConfig& config);
    virtual void InitNetwork(CSystemFids* cacheFolder, u64 cacheBytes); // null: nothing is downloaded
    virtual void ShutdownNetwork();
    virtual void ApplyNetworkTuning(const SGameNetTuning& tuning);

    // From the menus to the menus. It ends when the player leaves them, or when the server that he has chosen plays
    // another title: started again, it goes on there. Destroyed, it ends round and game first.
    CMwRoutine MainLoop();

    // The steps of the main loop
    enum class EMenuAction : u32 { Host, Join, Quit };
    struct SMenuChoice {
        EMenuAction Action = EMenuAction::Quit;
        CMwNodRef<CGameNetServerInfo> Server = {}; // to join
        EGameRole Role = EGameRole::Player;
        CFastString Password = {};
        bool IsOfTool = false;
    };
    struct SSetUp {
        bool IsCancelled = false;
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

    std::optional<SMenuChoice> PendingJoin; // of another title's server

    virtual void Tick(); // once a frame, while networking is enabled

    // Records
    virtual CMwNodRef<CGameNetPlayerInfo> CreatePlayerInfo() = 0;
    virtual CMwNodRef<CGameNetServerInfo> CreateServerInfo() = 0;
    virtual CMwNodRef<CGameNetPlayerInfo> FindCachedPlayerInfo(const CFastString& /*login*/) { return {}; } // who left

    // Who may join. The answer is why not; empty: he may.
    virtual CFastString CheckJoinRequest(const CNetClientInfo& client, const SGameRequestData& request) const;
    virtual CFastString CheckPlayer(const CGameNetPlayerInfo& player) const; // once more is known of him

    // Players come and go
    virtual bool AdmitPlayer(CGameNetPlayerInfo& player); // false: he has to go
    virtual void OnPlayerSynchronised(CGameNetPlayerInfo&) {}
    virtual void OnPlayerInfoChanged(CGameNetPlayerInfo& player);
    virtual void OnPlayerDisconnected(CGameNetPlayerInfo& player);
    virtual void OnPlayerLeft(CGameNetPlayerInfo&) {}
    virtual void OnPlayerKicked(CGameNetPlayerInfo&) {}
    virtual void OnPlayerBanned(CGameNetPlayerInfo&) {}
    virtual void OnPlayerOnlineInfos(const SGamePlayerOnlineInfos&) {}
    virtual void UpdatePlayingPlayers(CGameNetPlayerInfo& player);
    virtual void OnScreenAdded(CGameNetPlayerInfo&) {} // that the server can show him something on
    virtual void OnScreenRemoved(CGameNetPlayerInfo&) {}

    // Servers
    virtual void OnServerInfoUpdated(CGameNetServerInfo&, bool /*isNew*/) {}
    virtual bool IsServerInfoReady(const CGameNetServerInfo& server) const; // to be shown
    virtual void OnJoinedServer(CGameNetServerInfo&) {}
    virtual void OnConnectFailed(const CFastString& reason);
    virtual void OnDisconnected(const CFastString& reason);
    virtual void OnAnswer(const SGameAnswerData& answer); // of the server that let the player in
    virtual void ReadServerInfoKeepingLocal(CClassicArchive& archive, EServerInfoUpdate kind); // a relay has its own
    virtual void StartRelay();

    // What players send. True: it is done with, and goes to nobody else.
    virtual bool OnGameFormReceived(CGameNetForm& form);
    virtual bool AcceptFormFromPeer(const CGameNetForm&) const { return true; } // for another player
    virtual bool ShouldRelayForm(const CGameNetForm&) const { return true; }
    virtual void OnPlaygroundSyncForm(CGameNetFormPlaygroundSync&, u8 /*sender*/) {}

    // Votes: tools/votes.h
    virtual void OnVoteChanged() {}   // or who may vote
    virtual void OnGuestsChanged() {} // of the list: they take no places
    virtual void OnVoteEnded(bool /*hasPassed*/) {}
    // True: it was one of the game's own commands, which are no remote methods.
    virtual bool RunVotedCommand(const CFastString& /*name*/, const std::vector<CFastString>& /*parameters*/)
    {
        return false;
    }

    CMwNodLink<CGameCtnApp> App;
    CGameRemoteControlListener* Listener = nullptr;
    std::unique_ptr<CSystemFile> ServerLog;                  // opened by whoever runs a server: server_log.h
    CFastStringInt MapsFolder;                               // where tools may write, ended by '\\'; empty: nowhere
    CFastString GameName = "TavokGame", GameVersion = "0.0"; // others do not play together
    SNetSessionConfig Config;
    struct SSettings {
        bool AreApplied = false;                           // those of the user; else what follows
        u32 DownloadRate = 0x100000, UploadRate = 0x10000; // bytes a second
        u32 BroadcastLength = 20;                          // ports beyond the first one where servers are searched
        bool UsesUPnP = false, ForcesLocalAddress = false;
        CFastString ForcedAddress, BlackListUrl;
        bool AllowsUpload = true, AllowsDownload = true;
        bool AllowsSpectatorRelays = false; // of a server: then its places stay as they are
    } Settings;
    CMwNodRef<CGameNetServer> Server; // both are there while networking is enabled, also when only one is used
    CMwNodRef<CGameNetClient> Client;
    CMwNodRef<CGameMasterServer> MasterServer; // may be null
    CMwNodRef<CGameNetFileTransfer> FileTransfer;
    CMwNodLink<CSystemPackManager> PackManager;
    CMwNodRef<CNetUPnP> UPnP;
    struct SForcedAddress { // of the settings, where they give a name
        CNetAddressLookup Lookup;
        SSockAddr Address; // as it was last found
    } ForcedAddress;
    u32 LineTime = 0;                          // ms: when its address, and the router, were last looked after
    const CMwNodRef<CMwCmdContainer> Commands; // while networking is enabled

    // Who is there
    CMwNodRef<CGameNetServerInfo> ServerInfo; // of the own server, or the one that was joined
    CMwNodRef<CGameNetPlayerInfo> LocalPlayer;
    CFastBuffer<CMwNodRef<CGameNetPlayerInfo>> PlayerInfos;    // the local one first
    CFastBuffer<CMwNodRef<CGameNetPlayerInfo>> PlayingPlayers; // who does not watch
    const std::unique_ptr<SGameNetMembers> Members;            // what else the session knows of each: players.h
    std::vector<u8> RefereeIds;
    const std::unique_ptr<SGameServerLists> Lists;
    const std::unique_ptr<CGameServerBrowser> Browser;
    CFastBuffer<CMwNodRef<CGameNetServerInfo>> OnlinePlayers;  // all hosts that the browser knows
    CFastBuffer<CMwNodLink<CGameNetServerInfo>> OnlineServers; // those to choose from

    const std::unique_ptr<CGamePlayersUI> PlayersUI;
    CMwNodRef<CGamePlaygroundUIConfigMgr> UIConfigMgr; // what the players' screens show: play/players_ui.h
    SGameCallVote CallVote;
    SGameVoteRules VoteRules;
    const std::unique_ptr<CGameTunnel> Tunnel; // of programs beside the game
    const std::unique_ptr<CGameBills> Bills;
    std::unique_ptr<CGameVisit> Visit;            // while he is on the server of somebody else
    struct SChat {                                // play/chat.h
        CFastBuffer<CFastStringInt> Texts, Lines; // as typed and as shown, the newest first
        CFastBuffer<u32> Keys;
        CFastStringInt Draft; // that the player was interrupted in
        u32 DraftCursor = 0;
        const SRpcUser* Router = nullptr; // the tool that decides who sees what players write
        bool PassesServerLines = false;   // all the same
    } Chat;

    // What it is at the moment
    bool IsServer = false;        // hosts a game, or passes one on
    bool IsHosting = false;       // a game of its own
    bool IsRelay = false;         // wants to pass one on
    bool IsInNetworkGame = false; // of its own or of others
    bool IsInSession = false;     // from the set-up to the menus
    bool IsRoundRunning = false;
    bool MayPlay = false;       // the server has said so
    bool IsJoinRefused = false; // or it failed
    bool IsQuitting = false;    // the application ends: no more menus
    bool IsLedByTool = false;   // one has started this game, or joined it: nobody may sit here
    CFastStringInt ErrorText;   // shown in the menus, by whoever comes back there

    struct SStatistics {
        u32 Start = 0; // ms: since it is a server, or none
        u32 Connections = 0, PlayersLeft = 0, PlaySeconds = 0;
        u32 LastSample = 0, Samples = 0, PlayerSum = 0, PlayerMean = 0;
    } Statistics;

    // What is lost on the way from the server, of late.
    struct SPacketLoss {
        static constexpr u32 kNoTime = 0xFFFFFFFF;
        std::array<float, 10> Percent = {};
        std::array<u32, 10> Times;
        u32 Next = 0, Lost = 0;
        SPacketLoss() { Times.fill(kNoTime); }
    } PacketLoss;

private:
    // For tools and the network page of the overlay
    void SetServerInfo(CGameNetServerInfo* server);
    const CFastBuffer<CMwNodRef<CSystemPackDesc>>& GetPackDescs() const;
    CMwNod* GetLocationPacksContent() const { return nullptr; } // no server has any
    bool IsMultiInternet() const;
    bool IsEnabled() const { return bool(Client); }
    CNetServer* GetServer() const;
    CNetClient* GetClient() const;
    void FindServers();
    u32 GetCallVotePercent() const;
    void SetCallVotePercent(const u32& percent);
    const CFastBuffer<CFastStringInt>& GetChatHistoryText() const { return Chat.Texts; }
    const CFastBuffer<u32>& GetChatHistoryUid() const { return Chat.Keys; }
    const CFastBuffer<CFastStringInt>& GetChatHistoryLines() const { return Chat.Lines; }
    float GetPacketLossRate() const;
    CFastString GetRecvNetRatePretty() const;
    CFastString GetSendNetRatePretty() const;
    u32 CanDoUDP() const;
    s32 GetGamePing() const;
    s32 GetHumanPing() const;
    float GetLatestEpsilon() const;
    float GetSmoothedEpsilon() const;
    u32 GetHttpRate() const;
    template <auto Rate> u32 SumOfSides() const; // 0 while there are none
    u32 GetConnectionCount() const;
    u32 GetPendingCount() const;
    u32 GetAcceptRate() const;
    u32 GetConnectRate() const;

    void ProcessPending();
    void UpdatePacketLoss(u32 now);

    mutable CFastBuffer<CMwNodRef<CSystemPackDesc>> m_PackDescs; // as they were last asked for
    u32 RecvNetRate = 0, SendNetRate = 0;                        // nobody counts them any more
    bool m_HasLists = false;
    u32 m_LastPlayerInfos = 0, m_LastServerInfo = 0; // when they were sent
    CMwNodRef<CMwCmdFiber> m_Search;
    const std::unique_ptr<SGameMasterServerSide> m_MasterServerSide;
};
