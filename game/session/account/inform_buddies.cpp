#include "game/session/account/inform_buddies.h"

#include "game/session/game_client.h"
#include "game/session/messages/buddy_form.h"
#include "game/session/network.h"
#include "game/session/wait.h"

CMwRoutine InformBuddies(CMwNodRef<CGameNetwork> session, CFastString login, CFastStringInt nickName,
                         std::vector<SServerWithBuddies> servers)
{
    // Also when the routine is destroyed.
    struct CVisit {
        CVisit(CGameNetClient& client, CNetServerInfo& server)
            : Client(&client), Connection(&client.Connect(server, nullptr, false, false))
        {
        }
        CVisit(const CVisit&) = delete;
        ~CVisit() { Client->Disconnect(Connection.Get()); }

        const CMwNodRef<CGameNetClient> Client;
        const CMwNodRef<CNetConnection> Connection;
    };
    for (const auto& [server, buddies] : servers) {
        if (!session->Client) co_return;
        const CVisit visit(*session->Client, *server);
        CNetConnection& connection = *visit.Connection;
        co_await WaitUntil([&] { return connection.GetStateClass() != CNetConnection::SettingUp; });
        for (const CFastString& buddy : buddies) {
            CGameNetFormBuddy form;
            form.BuddyLogin = buddy;
            form.Login = login;
            form.NickName = nickName;
            if (!visit.Client->Send(form, &connection)) break;
        }
        constexpr u32 kBudget = 4096;
        while (connection.IsUsable() && visit.Client->FlushConnection(connection, kBudget)) co_await NextFrame();
    }
}
