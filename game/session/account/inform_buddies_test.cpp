/*
 * Steps a host, a friend and the player who goes online frame by frame, and checks that the friend
 * gets exactly one chat line although two other servers are of no use. Nothing runs by itself:
 * each loop has to resume the routine and then give the machines a frame, or no message would
 * move. The network settings are shared by the whole process, so they are put back at the end.
 */
#include "game/session/account/inform_buddies.h"

#include "game/players/buddy.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/profile.h"
#include "game/session/play/chat.h"
#include "net/session/server.h"
#include "tests/net_machines.h"

#include <gtest/gtest.h>

#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {

// A server that is not a game: it never answers, or closes each connection at once.
class CStranger {
public:
    // Non-blocking, so that accept returns -1 at once when nobody calls, instead of halting the
    // test.
    explicit CStranger(bool closes) : m_Closes(closes), m_Socket(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK, 0))
    {
        sockaddr_in address{
            .sin_family = AF_INET, .sin_port = 0, .sin_addr = { htonl(INADDR_LOOPBACK) }, .sin_zero = {}
        };
        socklen_t size = sizeof address;
        bind(m_Socket, reinterpret_cast<sockaddr*>(&address), size);
        // From here the system itself completes TCP connections, even if accept is never called.
        // The silent server can therefore be reached, but sends nothing.
        listen(m_Socket, 1);
        // Port 0 let bind choose a free port, which can only be read back afterwards.
        getsockname(m_Socket, reinterpret_cast<sockaddr*>(&address), &size);
        Address = { .Ip = kLoopbackAddress, .Port = ntohs(address.sin_port) };
    }
    CStranger(const CStranger&) = delete;
    ~CStranger() { close(m_Socket); }
    void Frame() const
    {
        const int caller = m_Closes ? accept(m_Socket, nullptr, nullptr) : -1;
        if (caller != -1) close(caller);
    }

    SSockAddr Address;

private:
    const bool m_Closes;
    const int m_Socket;
};

} // namespace

TEST(InformingBuddies, ReachesBuddiesDespiteUnresponsiveServers)
{
    // The routine ends only after its slowest server, and the silent one is left only when the
    // handshake times out, so the time is cut to fit into the frames allowed below.
    g_NetSettings.HandshakeTimeout = 500;
    CNetMachine<> host("host"), bob("bob"), ada("ada");
    const auto run = [&](int frames) {
        while (frames-- > 0)
            for (CNetMachine<>* const machine : { &host, &bob }) machine->Frame();
    };
    const CMwNodRef<CGamePlayerProfile> profile(new CGamePlayerProfile);
    profile->EnsureAccountSettings().FindOrAddBuddy("ada").NickName = u"Ada";
    bob.Game.Profile = profile.Get();
    host.Host();
    bob.Join(host);
    run(40);
    ASSERT_EQ(host.ListPlayers().size(), 2u);
    const CStranger silent(false), closing(true);
    CMwRoutine informing = ada.Do([&] {
        return InformBuddies(&*ada, "ada", u"Ada",
                             { { silent.Address, { "eve" } },
                               { closing.Address, { "eve", "eve" } },
                               { host->Server->Info->LocalTcp, { "bob", "nobody" } } });
    });
    int frames = 0, framesUntilBobKnows = 0;
    for (; frames < 2000 && ada.Do([&] { return informing.Resume(); }); ++frames) {
        // Adds 1 for each pass that starts with Bob's history still empty. If the line comes
        // during the 12th pass, the count stays at 12 while the silent server is still being
        // waited for.
        framesUntilBobKnows += GetChatHistoryLines(*bob).empty();
        closing.Frame();
        run(1);
        ada.Frame();
    }
    EXPECT_LT(frames, 2000);
    EXPECT_LT(framesUntilBobKnows, 40) << "the silent server holds up the others";
    // Gives a surplus line time to arrive before the exact comparison.
    run(20);
    const std::vector<CFastString> shown{ "$99FYour buddy $<Ada$> just connected to the game." };
    EXPECT_EQ(GetChatHistoryLines(*bob), shown);
    EXPECT_TRUE(host->Chat.Lines.empty()); // only the friend is told

    for (const char* login : { "ada", "max" }) { // "ada" is the same friend again, and Bob does not know "max"
        CMwRoutine another = ada.Do([&] {
            return InformBuddies(&*ada, login, u"The host", { { host->Server->Info->LocalTcp, { "bob" } } });
        });
        while (ada.Do([&] { return another.Resume(); })) run(1), ada.Frame();
        run(20);
        EXPECT_EQ(GetChatHistoryLines(*bob), shown);
    }
    g_NetSettings = {};
}
