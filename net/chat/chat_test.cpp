/*
 * Runs a chat session against a small server on the loopback address and checks what it sends,
 * stores and reports. The server gets a callback that runs frames of the core, so client and
 * server take turns within a test. Most tests log in, let the server say some XML, and then look
 * at the roster, the messages, the error text or the answer that the server received.
 */
#include "net/chat/xmpp.h"
#include "tests/chat_server.h"

namespace {

class Chat : public testing::Test {
protected:
    Chat()
    {
        Core->IsEnabled = true;
        Core->SetFixedStep(true, 10);
        Client.Start();
        Session = Client.OpenSession({ .User = "bob",
                                       .Server = "localhost",
                                       .Password = "secret",
                                       .Language = "en",
                                       .ServerAddress = { kLoopbackAddress, Server.Port },
                                       .BindAddress = { kLoopbackAddress } });
    }
    // A small piece cuts the server's side of the login into many parts; the default is large
    // enough to leave it whole.
    void LogIn(size_t piece = 100000)
    {
        Server.LogIn(piece);
        EXPECT_TRUE(Session->IsConnected()) << Error();
    }
    CFastString Error() const
    {
        CFastString text;
        Session->GetError(&text);
        return text;
    }

    // Core is declared first because the server's callback uses it. Session is a plain pointer
    // that Client hands out, and the tests do not delete it.
    const CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    CChatServer Server{ [this] { Core->Frame(); } };
    CNetXmpp Client;
    CNetXmppSession* Session = nullptr;
};

TEST_F(Chat, HandlesStanzasOnceIfTheyArriveInPieces)
{
    LogIn(7);
    // In pieces of one byte, even the two bytes of the accented letter arrive apart, and the
    // stanzas are incomplete many times before they can be handled.
    Server.Say("<message from='ann@localhost/x' type='chat'><body>hi &lt;b> \xC3\xA9</body></message>"
               "<presence from='ann@localhost/x'><show>away</show><status>x &amp; y</status></presence>"
               "<iq type='set' id='p1'><query xmlns='jabber:iq:roster'><item jid='cid@localhost'/>"
               "<item jid='ann@localhost' subscription='both'/></query></iq>",
               1);
    SNetXmppMessage message;
    ASSERT_TRUE(Session->PopMessage(&message));
    EXPECT_EQ(message.Body, u"hi <b> é");
    EXPECT_FALSE(Session->PopMessage(&message));

    // The login roster holds ann. The push adds cid, while ann is known already and keeps her
    // place and her resources.
    ASSERT_EQ(Session->GetRoster().size(), 2u);
    const SNetXmppRosterItem& ann = Session->GetRoster()[0];
    ASSERT_EQ(ann.Resources.size(), 1u);
    EXPECT_EQ(ann.Resources[0].Show, "away");
    EXPECT_EQ(ann.Resources[0].Status, u"x & y");
    // A count of 1 shows that the presence was handled once, although its text was parsed again
    // and again while it arrived.
    EXPECT_EQ(ann.ChangeCount, 1u);
    // Without a resource after the address, this presence takes away all resources of the contact.
    Server.Say("<presence type='unavailable' from='ann@localhost'/>");
    EXPECT_TRUE(Session->GetRoster()[0].Resources.empty());

    // The push had two items, and each is answered with a result of its own. The last check of
    // this test makes sure that there is no third.
    for (int i = 0; i < 2; ++i) Server.Await("<iq id=\"p1\" from=\"bob@localhost/pc\" type=\"result\"></iq>");
    // The control character must vanish, and the angle brackets must arrive escaped.
    Session->SendMessage("ann@localhost", "chat", u"a\x1 <é>");
    Server.Await("to=\"ann@localhost\" xml:lang=\"en\" type=\"chat\">");
    Server.Await("<body>a &lt;\xC3\xA9&gt;</body>");
    EXPECT_EQ(Server.Received.find("p1"), CFastString::npos);
}

TEST_F(Chat, StrangersCannotChangeTheRoster)
{
    LogIn();
    // The last sender begins with the player's own address, bob@localhost, but no slash follows
    // it, so it is another account. The roster keeps the one contact from the login.
    Server.Say(
        "<presence type='subscribe' from='eve@evil'/><presence type='error' from='eve@evil'/><presence "
        "from='eve@evil/x'/>"
        "<iq type='get' from='eve@evil'><query xmlns='jabber:iq:roster'/></iq>"
        "<iq type='set' from='bob@localhost.evil'><query xmlns='jabber:iq:roster'><item jid='eve@evil'/></query></iq>");
    EXPECT_TRUE(Session->IsConnected());
    EXPECT_EQ(Error(), "");
    EXPECT_EQ(Session->GetRoster().size(), 1u);
}

// Some servers end the session of a client that does not answer.
TEST_F(Chat, AnswersRequestsThatItDoesNotKnow)
{
    LogIn();
    // The result needs no answer. The ping is a request in a namespace that the session does not
    // handle, so it must be refused under its own id and sent back to its sender.
    Server.Say(
        "<iq type='result' id='old'/><iq type='get' id='s1' from='localhost'><ping xmlns='urn:xmpp:ping'/></iq>");
    const CFastString answer = Server.Await("</error>");
    for (const char* const part : { "to=\"localhost\"", "type=\"error\"", "id=\"s1\"", "<service-unavailable" })
        EXPECT_NE(answer.find(part), answer.npos) << part << " in " << answer;
}

// A gateway to another network says that it is there, and a friend begins to type.
TEST_F(Chat, GoesOnAfterWhatItDoesNotShow)
{
    LogIn();
    // The gateway's presence has no resource and the typing notice has no body, so both are
    // dropped. An error message counts even without a body, and therefore comes out before the
    // text.
    Server.Say(
        "<presence from='gateway.localhost'/><message from='ann@localhost/x' type='chat'><composing/></message>"
        "<message from='ann@localhost/x' type='error'/><message from='ann@localhost/x'><body>hi</body></message>");
    EXPECT_EQ(Error(), "");
    SNetXmppMessage message;
    EXPECT_TRUE(Session->PopMessage(&message) && message.Type == "error");
    EXPECT_TRUE(Session->PopMessage(&message) && message.Body == u"hi");
}

TEST_F(Chat, SkipsTextAndEndTagsBetweenStanzas)
{
    LogIn();
    // Sent on its own, so that the session has to get past it before a stanza follows.
    Server.Say(" \n </query>");
    Server.Say(" <message from='ann@localhost/x'><body>hi</body></message>");
    SNetXmppMessage message;
    EXPECT_TRUE(Session->PopMessage(&message));
    EXPECT_EQ(Error(), "");
}

TEST_F(Chat, TheStreamEndsBeforeTheConnection)
{
    LogIn();
    Session->Disconnect();
    Server.Await("</stream:stream>");
    // Run throws when the connection is gone. The end tag was received before that, which proves
    // the order.
    EXPECT_THROW(Server.Run(), CNetSystemError);
}

TEST_F(Chat, BrokenXmlEndsTheSession)
{
    LogIn();
    // An empty tag name cannot become valid with more input, so the session ends at once instead
    // of waiting for the rest.
    Server.Say("<message><>");
    EXPECT_EQ(Error(), "Unexpected answer.");
}

TEST_F(Chat, SendsNoPasswordToUnknownLoginMechanisms)
{
    // Waits for the end of the client's header and then answers by hand instead of calling LogIn,
    // to offer a mechanism other than PLAIN.
    Server.Await("version=\"1.0\">");
    Server.Say(CFastString(CChatServer::kHeader) +
               "<stream:features><mechanisms><mechanism>X</mechanism></mechanisms></stream:features>");
    EXPECT_EQ(Error(), "Sasl authentication failed.");
    // Await has used up the header, so an empty rest means that no login was sent.
    EXPECT_EQ(Server.Received, "");
}

} // namespace
