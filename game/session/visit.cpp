#include "game/session/visit.h"

#include "core/archive.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/text/encode.h"
#include "game/current_game.h"
#include "game/online/master_server.h"
#include "game/online/server_info.h"
#include "game/players/net_player_info.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/session/admission.h"
#include "game/session/game_client.h"
#include "game/session/network.h"
#include "game/session/role.h"
#include "net/master/account_rules.h"
#include "system/crypto/digest.h"

CGameVisit::CGameVisit(CGameNetwork& session, const CGameNetServerInfo& server)
    : ServerLogin(NormalizeLogin(server.NetHostName, false)), m_Session(session)
{
    CClassicBufferMemory own;
    CClassicArchive archive(own, CClassicArchive::Writes);
    session.ServerInfo->ArchiveState(archive, EServerInfoUpdate::All); // saves all that another server can overwrite
    m_OwnServerState = std::move(own.Bytes);
}

CGameVisit::~CGameVisit()
{
    CClassicBufferMemory own(std::move(m_OwnServerState));
    CClassicArchive archive(own, CClassicArchive::Reads);
    m_Session.ServerInfo->ArchiveState(archive, EServerInfoUpdate::All);
    // removes the id that the other server has given to the player
    if (!m_Session.IsServer) m_Session.LocalPlayer->SetPlayerId(0);
    if (!m_OwnLogin.empty() && m_Session.LocalPlayer->GetLogin() == m_LoginThere)
        m_Session.LocalPlayer->SetLogin(m_OwnLogin);

    CMwCmdBufferCore& core = *CMwCmdBufferCore::s_Instance;
    const bool isRunning = core.IsSimulationEnabled;
    core.StartSimulation(true);
    core.IsSimulationEnabled = isRunning;
}

void CGameVisit::OnSentAway(const CFastString& reason)
{
    m_IsLoginTaken = reason == kLoginIsTaken;
    if (const CNetConnection* const server = m_Session.Client ? m_Session.Client->GetMainConnection() : nullptr)
        server->Tcp.GetHostSocket().GetLocalAddress(&m_LocalAddressOnConnection);
}

bool CGameVisit::TakeSubstituteLogin()
{
    constexpr u32 kMaxTimes = 2;
    constexpr size_t kSuffixSize = 4;
    CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    if (!std::exchange(m_IsLoginTaken, false) || HasSentLoginProof || !profile || m_SubstituteLoginCount == kMaxTimes)
        return false;
    CGamePlayerProfileChunk_AccountSettings& account = profile->EnsureAccountSettings();
    CGameNetPlayerInfo& player = *m_Session.LocalPlayer;
    if (m_OwnLogin.empty()) m_OwnLogin = player.GetLogin();
    // The first substitute for a login that is taken is computed from the player's own login and the address of this
    // machine, so that servers know a player who comes back. Behind a router, a server may see another address than
    // last time, and refuse this substitute, too. The second one is random.
    SSha256 suffix = HmacSha256(account.Logins->LoginSuffixKey,
                                m_OwnLogin + '\n' + SockAddrToString(m_LocalAddressOnConnection, false));
    if (++m_SubstituteLoginCount > 1) RandomBytes(suffix);
    player.SetLogin(
        MakeSubstituteLogin(m_OwnLogin, BytesToHex({ reinterpret_cast<const char*>(suffix.data()), kSuffixSize })));
    m_LoginThere = player.GetLogin();
    account.Logins->Add(m_LoginThere); // so that content with this login as its author still counts as the player's own
    return true;
}

void CGameVisit::TellWherePlayerIs()
{
    if (!IsPlayingOnInternet(m_Session)) return;
    m_Session.ServerInfo->SetServerHostName(ServerLogin);
    m_Session.MasterServer->RequestLiveUpdate({ .EvenIfSignedOut = true });
}
