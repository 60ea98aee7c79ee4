#include "game/session/account/inform_buddies.h"

#include "core/commands/clock.h"
#include "game/session/messages/buddy_form.h"
#include "game/session/network.h"
#include "net/session/client.h"

namespace {

// Connects to other servers by a CNetClient of its own, because that of the session may be stopped, or connected to a
// game.
class CBuddyMessenger {
public:
    explicit CBuddyMessenger(const CGameNetwork& session)
        : m_Client(new CNetClient(session.GameName, session.GameVersion))
    {
        SNetSessionConfig config = session.Config;
        config.ClientTcpPort = config.ClientUdpPort = 0; // 0: any free port
        m_IsStarted = m_Client->Start(config);
    }

    CMwRoutine Tell(const SServerWithBuddies& server, CGameNetFormBuddy& form)
    {
        if (!m_IsStarted) co_return;
        const CMwNodRef<CNetServerInfo> info(new CNetServerInfo);
        info->SetAddresses(server.Address.Ip, server.Address.Port, server.Address.Port);
        const CMwNodRef<CNetConnection> connection(&m_Client->Connect(*info, nullptr));
        while (connection->GetStateClass() == CNetConnection::SettingUp) co_await Frame();
        bool isSent = connection->IsUsable();
        for (const CFastString& buddy : server.Buddies) {
            form.ReceiverLogin = buddy;
            isSent = isSent && m_Client->Send(form, connection.Get());
        }
        constexpr u32 kBudget = 4096; // in bytes
        while (isSent && connection->IsUsable() && m_Client->FlushConnection(*connection, kBudget)) co_await Frame();
        // in ms: how long the connection stays open after the last message, because a server may ignore news that come
        // together with the disconnection
        constexpr u32 kLinger = 1000;
        for (const u32 start = MwGetTime(EMwClock::Computer);
             isSent && connection->IsUsable() && MwGetTime(EMwClock::Computer) - start < kLinger;)
            co_await Frame();
        m_Client->Disconnect(connection.Get());
        co_await Frame();
    }

private:
    std::suspend_always Frame()
    {
        m_Client->ReceiveAndDispatch();
        m_Client->SendAndMaintain();
        return NextFrame();
    }

    const CMwNodRef<CNetClient> m_Client;
    bool m_IsStarted;
};

} // namespace

CMwRoutine InformBuddies(CMwNodRef<CGameNetwork> session, CFastString login, CFastStringInt nickName,
                         std::vector<SServerWithBuddies> servers)
{
    if (servers.empty()) co_return;
    CBuddyMessenger messenger(*session);
    CGameNetFormBuddy form;
    form.Login = login;
    form.NickName = nickName;
    // All servers are told at the same time, because one that cannot be reached takes a minute.
    std::vector<CMwRoutine> running;
    for (const SServerWithBuddies& server : servers) running.push_back(messenger.Tell(server, form));
    while (!running.empty()) {
        co_await NextFrame();
        std::erase_if(running, [](CMwRoutine& each) { return !each.Resume(); });
    }
}
