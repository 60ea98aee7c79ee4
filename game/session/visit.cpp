#include "game/session/visit.h"

#include "core/archive.h"
#include "core/commands/cmd_buffer_core.h"
#include "game/online/master_server.h"
#include "game/online/server_info.h"
#include "game/players/net_player_info.h"
#include "game/session/network.h"
#include "game/session/role.h"
#include "net/master/account_rules.h"

CGameVisit::CGameVisit(CGameNetwork& session, const CGameNetServerInfo& server)
    : Server(NormalizeLogin(server.NetHostName, true)), m_Session(session)
{
    CClassicBufferMemory own;
    CClassicArchive archive(own, CClassicArchive::Writes);
    session.ServerInfo->ArchiveState(archive, EServerInfoUpdate::All); // all that a server can tell
    m_Own = std::move(own.Bytes);
}

CGameVisit::~CGameVisit()
{
    CClassicBufferMemory own(std::move(m_Own));
    CClassicArchive archive(own, CClassicArchive::Reads);
    m_Session.ServerInfo->ArchiveState(archive, EServerInfoUpdate::All);
    if (!m_Session.IsServer) m_Session.LocalPlayer->SetPlayerId(0); // the server had given him another one

    CMwCmdBufferCore& core = *CMwCmdBufferCore::s_Instance;
    const bool isRunning = core.IsSimulationEnabled;
    core.StartSimulation(true);
    core.IsSimulationEnabled = isRunning;
}

void CGameVisit::TellMasterServer()
{
    if (!IsPlayingOnInternet(m_Session)) return;
    m_Session.ServerInfo->SetServerHostName(Server);
    m_Session.MasterServer->RequestLiveUpdate(true, false);
}
