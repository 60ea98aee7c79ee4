/*
 * Lets several networked games play together in one test process, over the loopback address. The
 * clock and the player ids are globals, so each machine keeps its own and puts them in place while
 * its Do runs an action. A test calls Host on one machine and Join on others, then calls Frame on
 * each in turn, because Frame moves the clock of one machine only.
 */
#pragma once

#include "core/commands/cmd_buffer_core.h"
#include "game/current_game.h"
#include "game/online/ctn_server_info.h"
#include "game/online/master_server.h"
#include "game/players/player_info.h"
#include "game/session/browser.h"
#include "game/session/ctn_network.h"
#include "game/session/game_client.h"
#include "game/session/game_server.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "net/socket/address.h"

#include <algorithm>
#include <stdexcept>

// Functions for sessions that play together. After SetUpNetwork and EnableNetwork, one session is passed to HostGame,
// and the others to JoinGame.
inline void SetUpNetwork(CGameNetwork& session)
{
    session.GameName = "DrovaSphere";
    session.GameVersion = "392";
    // Port 0 lets the system choose a free port, so that several sessions can listen on one
    // computer. The number is thus not known beforehand, and JoinGame takes the address from the
    // host's LocalTcp.
    session.Config.TcpPort = session.Config.UdpPort = session.Config.P2PPort = 0;
    session.Config.BindAddress = { kLoopbackAddress };
    session.InitNetwork(nullptr, 0);
}
inline void HostGame(CGameNetwork& session, u32 players = 8, u32 spectators = 8)
{
    auto& places = static_cast<CGameCtnNetServerInfo&>(*session.ServerInfo).Places;
    places.MaxPlayers = players;
    places.MaxSpectators = spectators;
    SetHosting(session, true);
    session.IsInNetworkGame = true;
    SetGameState(session, kNetRoundStart, true);
}
// The network of `host` must be enabled already, because the address comes from its Server. This
// runs no frame; the test has to run them for both sides.
inline void JoinGame(CGameNetwork& session, const CGameNetwork& host, EGameRole role = EGameRole::Player,
                     const CFastString& password = {})
{
    const CMwNodRef<CGameNetServerInfo> server = session.CreateServerInfo();
    server->SetAddress(host.Server->Info->LocalTcp);
    server->UpdateServerInfo();
    session.IsInNetworkGame = true;
    // Whatever error a test finds later then belongs to this attempt to join.
    session.ErrorText.clear();
    session.Browser->JoinServer(*server, role, password);
    SetGameState(session, kNetSetUp, true);
}

// A computer of a networked game. A test can have several, each with its own clock, player ids and session. Code that
// concerns one computer runs in its `Do`.
template <class Session = CGameCtnNetwork> class CNetMachine {
public:
    explicit CNetMachine(const CFastString& login, bool hasMasterServer = false)
    {
        Do([&] {
            m_Core = CMwCmdBufferCore::CreateGlobal();
            m_Core->IsEnabled = true;
            m_Core->SetFixedStep(true, 10);
            m_Core->StartSimulation(true);
            m_Core->Frame();
            m_Session = new Session(hasMasterServer ? new CGameMasterServer : nullptr, nullptr);
            SetUpNetwork(*m_Session);
            const CMwNodRef<CGamePlayerInfo> player(new CGamePlayerInfo);
            player->SetLogin(login);
            player->Name = WidenLatin1(login);
            Game.LocalPlayer = player.Get();
            SetLocalPlayer(*m_Session, player.Get());
        });
    }
    // The session goes before the core, so that it still has a clock while it shuts down. Both are
    // released here and not as members, because by then Do would have put the former globals back.
    ~CNetMachine()
    {
        Do([&] {
            m_Session->ShutdownNetwork();
            m_Session = nullptr;
            m_Core = nullptr;
        });
    }

    // Runs the action with this machine's globals, and puts the former core and ids back even if
    // the action throws. Do not call it within a Do of the same machine: the second swap would
    // bring the outer ids back. This is why Host and Join call Enable before their own Do. A
    // result is returned by value.
    template <class F> auto Do(F action)
    {
        const SActive active(*this);
        return action();
    }
    Session& operator*() const { return *m_Session; }
    Session* operator->() const { return m_Session.Get(); }

    void Frame(u32 ms = 10)
    {
        Do([&] {
            m_Core->SetFixedStep(true, ms);
            m_Core->Frame();
        });
    }
    void Enable()
    {
        if (!Do([&] { return EnableNetwork(*m_Session, true); })) throw std::runtime_error("no port is free");
    }
    // Hosts a game that anybody may join.
    void Host(u32 players = 8, u32 spectators = 8)
    {
        Enable();
        Do([&] { HostGame(*m_Session, players, spectators); });
    }
    void Join(const CNetMachine& host, EGameRole role = EGameRole::Player, const CFastString& password = {})
    {
        // A machine that already has a client keeps its network, so it can join again without
        // being enabled twice.
        if (!m_Session->Client) Enable();
        Do([&] { JoinGame(*m_Session, *host, role, password); });
    }
    // Adds a player to this server who has no computer: messages to the player are lost, and none come back.
    SNetServerConnectionRef AddSilentPlayer(const CFastString& login, u8 id)
    {
        // The server must exist, so call Host or Enable first. No handshake takes place: the state
        // is set to Connected by hand, and the player is entered both in the server's connections
        // and in PlayerInfos, under the same id. The caller has to choose an id that no other
        // player has.
        return Do([&] {
            const auto client = std::make_shared<SNetServerConnection>();
            const CMwNodRef<CNetClientInfo> info(new CNetClientInfo);
            client->Connection = new CNetConnection(*m_Session->Server, *info, {});
            client->Connection->State = CNetConnection::Connected;
            client->Data = std::make_unique<SGameConnectionInfo>();
            InfoOf(*client).PlayerId = id;
            InfoOf(*client).Role = EGameRole::Player;
            InfoOf(*client).Login = login;
            m_Session->Server->Players.push_back(client);
            const CMwNodRef<CGamePlayerInfo> player(new CGamePlayerInfo);
            player->SetLogin(login);
            player->SetPlayerId(id);
            player->PlayerType = CGameNetPlayerInfo::EPlayerType::Net;
            m_Session->PlayerInfos.push_back(player.Get());
            return client;
        });
    }
    std::vector<std::pair<u8, CFastString>> ListPlayers() const
    {
        std::vector<std::pair<u8, CFastString>> players;
        for (const auto& player : m_Session->PlayerInfos)
            players.emplace_back(player->GetPlayerId(), player->GetLogin());
        // Sorted by id, so that a test can compare the list whatever the order in which players
        // joined.
        std::sort(players.begin(), players.end());
        return players;
    }

    SCurrentGame Game;

private:
    // While an SActive lives, the clock, the player ids and the current game are those of `Machine`.
    struct SActive {
        explicit SActive(CNetMachine& machine)
            : Machine(machine), Core(std::exchange(CMwCmdBufferCore::s_Instance, machine.m_Core.Get()))
        {
            // The swap parks the former ids in m_Ids, and the same swap in the destructor returns
            // them. So Do of machine B may run within Do of machine A: B holds A's ids meanwhile,
            // then gives them back.
            std::swap(g_PlayerIds, Machine.m_Ids);
            Machine.Game.MakeCurrent();
        }
        ~SActive()
        {
            std::swap(g_PlayerIds, Machine.m_Ids);
            CMwCmdBufferCore::s_Instance = Core;
        }
        CNetMachine& Machine;
        CMwCmdBufferCore* const Core;
    };

    // Holds this machine's ids only while no Do runs; during one, they are in g_PlayerIds.
    SNetPlayerIdPool m_Ids;
    CMwNodRef<CMwCmdBufferCore> m_Core;
    CMwNodRef<Session> m_Session;
};
