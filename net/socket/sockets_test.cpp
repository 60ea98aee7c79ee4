/*
 * Runs real loopback sockets to check that two servers racing for one port end up on different
 * ones, and that a failed datagram send returns false for passing network errors but throws for
 * others.
 */
#include "net/socket/address.h"
#include "net/socket/sockets.h"
#include "tests/failing_calls.h"

#include <gtest/gtest.h>

#include <barrier>
#include <thread>

TEST(Sockets, ServersThatStartTogetherGetPortsOfTheirOwn)
{
    const SSockAddr here{ kLoopbackAddress };
    CNetTcpUnconnectedServerSocket first;
    u16 usual = 0;
    ASSERT_TRUE(first.Open(true, &usual, here));
    first = {};
    std::barrier start(2), end(2);
    u16 ports[2];
    const auto serve = [&](u32 server) {
        for (int i = 0; i < 2000; ++i) {
            CNetTcpUnconnectedServerSocket listener;
            // Open overwrites this with the port it got, so without the reset the threads would
            // soon start from different ports and stop competing.
            ports[server] = usual;
            start.arrive_and_wait();
            EXPECT_TRUE(listener.Open(true, &ports[server], here));
            end.arrive_and_wait();
            EXPECT_NE(ports[0], ports[1]);
            // Keeps both listeners open and both ports unchanged until each thread has compared
            // them.
            start.arrive_and_wait();
        }
    };
    std::thread other(serve, 1);
    serve(0);
    other.join();
}

// While a computer connects to another network, or if its firewall drops a packet, datagrams cannot be sent. This must
// not end the connection, which survives such moments.
TEST(Sockets, DatagramsThatCannotBeSentAreDropped)
{
    CNetUDP socket;
    u16 port = 0;
    ASSERT_TRUE(socket.Open(&port, { kLoopbackAddress }));
    bool isSent = false;
    const auto send = [&] { isSent = socket.SendTo({ kLoopbackAddress, port }, std::vector<u8>{ 1 }); };
    for (const u32 error : { EPERM, ENETDOWN, ENETUNREACH, ENOBUFS, EHOSTDOWN, EHOSTUNREACH }) {
        // A real send sets isSent to true, so the false below must come from the failing call.
        send();
        EXPECT_TRUE(isSent);
        RunWithFailingCall(SYS_sendto, error, [&] { EXPECT_NO_THROW(send()) << error; });
        EXPECT_FALSE(isSent) << error;
    }
    RunWithFailingCall(SYS_sendto, EBADF, [&] { EXPECT_THROW(send(), CNetSystemError); });
}
