#include "core/commands/cmd_buffer_core.h"
#include "net/chat/xmpp.h"
#include "net/socket/address.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

constexpr const char* kHeader = "<?xml version='1.0'?><stream:stream id='s1' from='localhost' version='1.0'>";
constexpr const char* kFeatures =
    "<stream:features><mechanisms><mechanism>PLAIN</mechanism></mechanisms></stream:features>";

// The server says what a test tells it to; the frames of the game run while it waits.
class Chat : public testing::Test {
protected:
    Chat()
    {
        Core->IsEnabled = true;
        Core->SetFixedStep(true, 10);
        u16 port = 0;
        EXPECT_TRUE(Listener.Open(true, &port, { kLoopbackAddress }));
        Listener.Listen(1);
        Client.Start();
        Session = Client.OpenSession({ .User = "bob",
                                       .Server = "localhost",
                                       .Password = "secret",
                                       .Language = "en",
                                       .ServerAddress = { kLoopbackAddress, port },
                                       .BindAddress = { kLoopbackAddress } });
    }

    bool Frame()
    {
        Core->Frame();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        if (!Server.IsOpen()) return Listener.Accept(true, &Server, &Peer);
        u8 room[4096];
        const std::span<const u8> bytes = Server.Receive(room);
        Received.append(bytes.begin(), bytes.end());
        return true;
    }
    void Run(int frames = 20)
    {
        while (frames--) Frame();
    }
    // All that came up to this text.
    CFastString Await(std::string_view text)
    {
        for (int frame = 0; frame < 1000 && Received.find(text) == text.npos; ++frame) Frame();
        const size_t end = Received.find(text);
        EXPECT_NE(end, text.npos) << text << " in " << Received;
        const CFastString all = Received.substr(0, end + text.size());
        Received.erase(0, all.size());
        return all;
    }
    void Say(std::string_view text, size_t piece = 100000)
    {
        for (; !text.empty(); text.remove_prefix(std::min(piece, text.size()))) {
            Server.Send({ reinterpret_cast<const u8*>(text.data()), std::min(piece, text.size()) });
            Frame();
        }
        Run();
    }
    void LogIn(size_t piece = 100000)
    {
        Await("version=\"1.0\">");
        Say(CFastString(kHeader) + kFeatures, piece);
        Await("AGJvYgBzZWNyZXQ=</auth>");
        Say("<success/>\n", piece);
        Await("version=\"1.0\">");
        Say(CFastString(kHeader) + "<stream:features><bind/></stream:features>", piece);
        EXPECT_EQ(Await("</iq>").find("from"), CFastString::npos);
        Say("<iq type='result' id='1'><bind><jid>bob@localhost/pc</jid></bind></iq>", piece);
        Await("<query xmlns=\"jabber:iq:roster\">");
        Say("<iq type='result' id='2'><query xmlns='jabber:iq:roster'><item jid='ann@localhost'/></query></iq>", piece);
        EXPECT_TRUE(Session->IsConnected()) << Error();
    }
    CFastString Error() const
    {
        CFastString text;
        Session->GetError(&text);
        return text;
    }

    const CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    CNetTcpUnconnectedServerSocket Listener;
    CNetTcpConnectedSocket Server;
    SSockAddr Peer;
    CNetXmpp Client;
    CNetXmppSession* Session = nullptr;
    CFastString Received;
};

TEST_F(Chat, StanzasCountOnceWhateverTheirPieces)
{
    LogIn(7);
    Say("<message from='ann@localhost/x' type='chat'><body>hi &lt;b> \xC3\xA9</body></message>"
        "<presence from='ann@localhost/x'><show>away</show><status>x &amp; y</status></presence>"
        "<iq type='set' id='p1'><query xmlns='jabber:iq:roster'><item jid='cid@localhost'/>"
        "<item jid='ann@localhost' subscription='both'/></query></iq>",
        1);
    SNetXmppMessage message;
    ASSERT_TRUE(Session->PopMessage(&message));
    EXPECT_EQ(message.Body, u"hi <b> é");
    EXPECT_FALSE(Session->PopMessage(&message));

    ASSERT_EQ(Session->GetRoster().size(), 2u);
    const SNetXmppRosterItem& ann = Session->GetRoster()[0];
    ASSERT_EQ(ann.Resources.size(), 1u);
    EXPECT_EQ(ann.Resources[0].Show, "away");
    EXPECT_EQ(ann.Resources[0].Status, u"x & y");
    EXPECT_EQ(ann.ChangeCount, 1u);
    Say("<presence type='unavailable' from='ann@localhost'/>");
    EXPECT_TRUE(Session->GetRoster()[0].Resources.empty());

    for (int i = 0; i < 2; ++i) Await("<iq id=\"p1\" from=\"bob@localhost/pc\" type=\"result\"></iq>");
    Session->SendMessage("ann@localhost", "chat", u"a\x1 <é>");
    Await("to=\"ann@localhost\" xml:lang=\"en\" type=\"chat\">");
    Await("<body>a &lt;\xC3\xA9&gt;</body>");
    EXPECT_EQ(Received.find("p1"), CFastString::npos);
}

TEST_F(Chat, StrangersChangeNothing)
{
    LogIn();
    Say("<presence type='subscribe' from='eve@evil'/><presence type='error' from='eve@evil'/><presence "
        "from='eve@evil/x'/>"
        "<iq type='get' from='eve@evil'><query xmlns='jabber:iq:roster'/></iq>"
        "<iq type='set' from='bob@localhost.evil'><query xmlns='jabber:iq:roster'><item jid='eve@evil'/></query></iq>");
    EXPECT_TRUE(Session->IsConnected());
    EXPECT_EQ(Error(), "");
    EXPECT_EQ(Session->GetRoster().size(), 1u);
}

TEST_F(Chat, WhatIsNoStanzaIsPassed)
{
    LogIn();
    Say(" \n </query>");
    Say(" <message from='ann@localhost/x'><body>hi</body></message>");
    SNetXmppMessage message;
    EXPECT_TRUE(Session->PopMessage(&message));
    EXPECT_EQ(Error(), "");
}

TEST_F(Chat, TheStreamEndsBeforeTheConnection)
{
    LogIn();
    Session->Disconnect();
    Await("</stream:stream>");
    EXPECT_THROW(Run(), CNetSystemError);
}

TEST_F(Chat, BrokenXmlEndsTheSession)
{
    LogIn();
    Say("<message><>");
    EXPECT_EQ(Error(), "Unexpected answer.");
}

TEST_F(Chat, PasswordsStayWhereTheServerWantsNone)
{
    Await("version=\"1.0\">");
    Say(CFastString(kHeader) + "<stream:features><mechanisms><mechanism>X</mechanism></mechanisms></stream:features>");
    EXPECT_EQ(Error(), "Sasl authentication failed.");
    EXPECT_EQ(Received, "");
}

} // namespace
