#pragma once

#include "core/commands/cmd_buffer_core.h"
#include "net/socket/address.h"
#include "net/socket/sockets.h"

#include <gtest/gtest.h>

#include <functional>
#include <thread>

// A server for instant messages that says what a test tells it to. The frames of the game run while the server waits.
class CChatServer {
public:
    explicit CChatServer(std::function<void()> frame, u32 ip = kLoopbackAddress, u16 port = 0)
        : Port(port), m_Frame(std::move(frame))
    {
        EXPECT_TRUE(m_Listener.Open(true, &Port, { ip }));
        m_Listener.Listen(1);
    }

    void Run(int frames = 20)
    {
        while (frames--) Frame();
    }
    // Waits until the client has sent `text`. Returns all that has come up to the end of `text`, and forgets it.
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
            m_Client.Send({ reinterpret_cast<const u8*>(text.data()), std::min(piece, text.size()) });
            Frame();
        }
        Run();
    }
    // Answers while "bob" logs in with the password "secret". The only friend of "bob" is "ann".
    void LogIn(size_t piece = 100000)
    {
        constexpr const char* kFeatures =
            "<stream:features><mechanisms><mechanism>PLAIN</mechanism></mechanisms></stream:features>";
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
    }

    static constexpr const char* kHeader =
        "<?xml version='1.0'?><stream:stream id='s1' from='localhost' version='1.0'>";
    u16 Port;
    CFastString Received;

private:
    void Frame()
    {
        m_Frame();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        if (!m_Client.IsOpen()) return void(m_Listener.Accept(true, &m_Client, &m_Peer));
        u8 room[4096];
        const std::span<const u8> bytes = m_Client.Receive(room);
        Received.append(bytes.begin(), bytes.end());
    }

    const std::function<void()> m_Frame;
    CNetTcpUnconnectedServerSocket m_Listener;
    CNetTcpConnectedSocket m_Client;
    SSockAddr m_Peer;
};
