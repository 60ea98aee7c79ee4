// Hosts run their games for days, and meanwhile get another address, another session and another password.
#include "core/text/encode.h"
#include "game/session/play/players_ui.h"
#include "system/crypto/blowfish_key.h"
#include "tests/net_machines.h"
#include "tests/online_game.h"

namespace {

struct LongHosting : COnlineGame {
    LongHosting()
    {
        App->Network = Host.Get();
        SetUpNetwork(*Host);
        SetLocalPlayer(*Host, new CGamePlayerInfo);
        LogIn("<c><l>bob</l><s>S1</s><ip>80.1.2.3</ip></c>");
        Client->IsPlayingOnline = true;
        EXPECT_TRUE(EnableNetwork(*Host, true));
        HostGame(*Host);
        Pass(1);
        Requests.clear();
    }
    ~LongHosting() override { Host->ShutdownNetwork(); }

    void Pass(u32 hours)
    {
        for (u32 minute = 0; minute < 60 * hours; minute += 2) {
            Core->SetFixedStep(true, 120'000);
            Frame();
            Core->SetFixedStep(true, 10);
            for (int i = 0; i < 20; ++i) Frame();
        }
        for (auto& each : Server.TakeRequests()) Requests.push_back(std::move(each));
    }
    size_t Count(const char* name) const
    {
        return size_t(std::ranges::count(Requests, name, &CStandInMasterServer::SReceivedRequest::Name));
    }
    bool IsTold(const std::string& text) const // whether the host's last "LiveUpdate" contained `text`
    {
        const auto last = std::ranges::find(Requests.rbegin(), Requests.rend(), "LiveUpdate",
                                            &CStandInMasterServer::SReceivedRequest::Name);
        return last != Requests.rend() && last->Body.find(text) != std::string::npos;
    }

    const CMwNodRef<CGameCtnNetwork> Host = new CGameCtnNetwork(Client.get(), App.Get());
    std::vector<CStandInMasterServer::SReceivedRequest> Requests;
};

} // namespace

// The master server's list names the present address of a host, because many internet connections get a new one each
// night.
TEST_F(LongHosting, HostReportsANewAddressToTheMasterServer)
{
    Server.Answers["Connect"] = "<c><l>bob</l><s>S1</s><ip>80.9.9.9</ip></c>";
    Pass(1);
    EXPECT_TRUE(IsTold("<ip>80.9.9.9</ip>"));
    EXPECT_EQ(Host->LocalPlayer->Address, Host->ServerInfo->Address);
}

// A host signs in again every ten minutes. The sign-in also brings a new session if the master server does not know the
// former one any more: after a restart of the master server, or because the account has signed in elsewhere.
TEST_F(LongHosting, AServerRenewsItsSession)
{
    App->Game.IsDedicatedServer = true;
    Server.Answers["LiveUpdate"] = "<e><v>9</v></e>";
    Server.Answers["Connect"] = "<c><l>bob</l><s>S2</s><ip>80.1.2.3</ip></c>";
    Client->RequestLiveUpdate({ .EvenIfSignedOut = true, .IsImmediate = true });
    Pass(1);
    EXPECT_GE(Count("Connect"), 5u);
    EXPECT_EQ(Count("OpenSession"), Count("Connect"));
    EXPECT_EQ(Client->Session, "S2");
    Server.Answers["LiveUpdate"] = "<c/>";
    Requests.clear();
    Pass(1);
    EXPECT_EQ(Count("LiveUpdate"), 1u);
}

// The master server has lost its sessions, and with them its list of servers. Players do not find a server that is not
// listed.
TEST_F(LongHosting, ServerIsListedAgainAfterItsSessionIsLost)
{
    Server.Answers["Connect"] = "<c><l>bob</l><s>S2</s><ip>80.1.2.3</ip></c>";
    Pass(1);
    EXPECT_EQ(Count("LiveUpdate"), 1u);
}

// If a host signs in again while the master server has no room for new players, the host keeps the key with which it
// signs its requests.
TEST_F(LongHosting, HostKeepsItsKeyWhenTheMasterServerIsFull)
{
    Client->RequestCipher = std::make_unique<CBlowfishKey>(std::array<u8, 16>());
    Server.Answers["OpenSession"] = "<c><x>1</x></c>";
    Pass(1);
    EXPECT_GT(Count("OpenSession"), 0u);
    EXPECT_TRUE(Client->RequestCipher) << "what this host asks would not be signed any more";
}

// The host soon signs in again if the master server has given it a new key, but has failed before the host was signed
// in with it.
TEST_F(LongHosting, AHalfFinishedSignInIsSoonRepeated)
{
    Server.Answers["OpenSession"] = "<c><k>" + Base64Encode("0123456789abcdef") + "</k></c>";
    Server.Mischief["Connect"] = CStandInMasterServer::Status500;
    Pass(1);
    EXPECT_TRUE(Client->RequestCipher);
    EXPECT_GE(Count("Connect"), 20u) << "the session may not know the key with which the host signs its requests";
}

TEST_F(LongHosting, HostDoesNotRetryARefusedPassword)
{
    Server.Answers["Connect"] = "<e><v>13</v><m>Wrong password</m></e>";
    Pass(5);
    EXPECT_EQ(Count("Connect"), 1u);
    ASSERT_FALSE(Host->Chat.Lines.empty()) << "the host may want to sign in again";
    EXPECT_NE(Host->Chat.Lines[0].find(u"Wrong password"), CFastStringInt::npos);
    EXPECT_TRUE(Client->IsConnected) << "the guests go on playing";
    SetHosting(*Host, false);
    Host->ServerInfo->ClearServerHostName();
    Pass(1);
    EXPECT_FALSE(Client->IsConnected) << "the menus lead to the host's account";
}
