/*
 * Tests the tunnel between a host and the machines that join it: its budget, its size limits, and
 * the order in which messages reach a pipe. The helper Send runs CGameTunnel::Send on a chosen
 * machine. CPipe has `Said` as the program's output and `Heard` as what it has read. The tests set
 * `Pipe` to local objects, so they set it back to null before these go out of scope.
 */
#include "game/session/tools/tunnel.h"

#include "game/session/listener.h"
#include "game/session/messages/tunnel_form.h"
#include "game/session/sending.h"
#include "tests/game_tools.h"

#include <deque>

namespace {

// Stands for a program that reads no more messages than the test allows.
struct CPipe : CGameMessagePipe {
    bool Put(std::span<const u8> message) override
    {
        if (Room == 0) return false;
        --Room;
        // Messages are joined without a separator, so one-letter messages show their number and
        // order in the text.
        Heard.append(message.begin(), message.end());
        return true;
    }
    bool Take(std::vector<u8>* message) override
    {
        if (Said.empty()) return false;
        *message = std::move(Said.front());
        Said.pop_front();
        return true;
    }
    CFastString Heard;
    std::deque<std::vector<u8>> Said;
    u32 Room = 1000;
};

std::vector<u8> Bytes(const CFastString& text) { return { text.begin(), text.end() }; }

class GameTunnel : public CGameToolsTest {
protected:
    static CFastString Send(CNetMachine<>& machine, const CFastString& text, u8 target = CGameNetForm::kServer)
    {
        return machine.Do([&] { return machine->Tunnel->Send(Bytes(text), target); });
    }
    static u32 CountSent(CNetMachine<>& machine)
    {
        // Uses up the budget: after this, the machine's messages are refused until a refill.
        u32 count = 0;
        while (Send(machine, "x").empty()) ++count;
        return count;
    }
};

} // namespace

TEST_F(GameTunnel, LimitsTheRateOfMessages)
{
    CNetMachine<>& bob = Join("bob");
    EXPECT_EQ(CountSent(bob), 5u);
    EXPECT_EQ(Send(bob, "x"), "bandwidth exceeded");
    Run(501);
    EXPECT_EQ(CountSent(bob), 1u);
    // Each machine has its own budget, so bob's messages have not lowered the host's 50.
    EXPECT_EQ(CountSent(*Host), 50u);
    Run(51);
    EXPECT_EQ(CountSent(*Host), 4u);
    Run(1000);
    // Starting from 0, 13 refills of 4 would give 52, but the budget stops at 50.
    EXPECT_EQ(CountSent(*Host), 50u);
}

TEST_F(GameTunnel, RefusesEmptyAndTooLargeMessages)
{
    Join("bob");
    const u8 bob = (*Host)->PlayerInfos[1]->GetPlayerId();
    EXPECT_EQ(Send(*Host, {}, bob), "No data to send.");
    EXPECT_EQ(Send(*Host, CFastString(4096, 'x'), bob), "");
    EXPECT_EQ(Send(*Host, CFastString(4097, 'x'), bob), "Too much data to send! (max 4ko)");
    // Without a target the message goes to the server, where 0x40000 = 262144 bytes are allowed
    // instead of 4096.
    EXPECT_EQ(Send(*Host, CFastString(0x40000, 'x')), "");
    EXPECT_EQ(Send(*Host, CFastString(0x40001, 'x')), "Too much data to send! (max 256ko)");
    const CFastString data = "<base64>aGk=</base64>";
    // 256 does not fit into the u8 of a player id; cut to a byte, it would become 0.
    EXPECT_TRUE(Has(Call("TunnelSendDataToId", { Int(256), data }), "Player unknown."));
    EXPECT_TRUE(Has(Call("TunnelSendDataToLogin", { "BOB, nobody", data }), "Login unknown."));
}

// Players cannot flood others through the tunnel, even with a changed program: messages to all are not passed on, and
// those to one player are limited.
TEST_F(GameTunnel, NobodyFloodsOthers)
{
    CNetMachine<>& eve = Join("eve");
    CNetMachine<>& bob = Join("bob");
    CPipe pipe;
    bob->Tunnel->Pipe = &pipe;
    const auto flood = [&](u8 target) {
        eve.Do([&] {
            for (int i = 0; i < 900; ++i) {
                CGameNetFormTunnel message;
                message.Data = Bytes("x");
                // Sent directly, so the budget in CGameTunnel::Send does not apply.
                SendGameForm(*eve, message, target);
            }
        });
        Run(50);
        // One byte per message makes the size the number of messages that came through. The pipe's
        // room for 1000 is no limit here.
        return std::exchange(pipe.Heard, {}).size();
    };
    EXPECT_EQ(flood(CGameNetForm::kToAll), 0u);
    const size_t count = flood(bob->LocalPlayer->GetPlayerId());
    EXPECT_GE(count, 500u);
    EXPECT_LT(count, 600u);
    bob->Tunnel->Pipe = nullptr;
}

TEST_F(GameTunnel, KeepsMessagesUntilTheReaderHasRoom)
{
    CNetMachine<>& bob = Join("bob");
    CPipe hosts, bobs;
    (*Host)->Tunnel->Pipe = &hosts;
    bob->Tunnel->Pipe = &bobs;
    // Ten messages, but a player's budget is 5: the later ones have to wait for refills.
    for (char c = 'a'; c <= 'j'; ++c) bobs.Said.push_back(Bytes({ c }));
    hosts.Room = 2;
    Run(50);
    EXPECT_EQ(hosts.Heard, "ab");
    hosts.Room = 1;
    Run(1000);
    // The one free place goes to "c", which has waited longest.
    EXPECT_EQ(hosts.Heard, "abc");
    hosts.Room = 100;
    Run(3000);
    EXPECT_EQ(hosts.Heard, "abcdefghij");

    Call("TunnelSendDataToLogin", { "bob", "<base64>aGk=</base64>" });
    Run(10);
    EXPECT_EQ(bobs.Heard, "hi");
    (*Host)->Tunnel->Pipe = bob->Tunnel->Pipe = nullptr;
}
