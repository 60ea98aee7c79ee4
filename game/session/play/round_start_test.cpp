#include "game/session/play/round_start.h"

#include "tests/net_machines.h"

#include <gtest/gtest.h>

namespace {

using CMachine = CNetMachine<>;

CGameCtnNetServerInfo& ServerOf(CMachine& machine) { return static_cast<CGameCtnNetServerInfo&>(*machine->ServerInfo); }

// How long it takes, in ms from the frame after its start; it has to succeed.
u32 TimeToStart(CMachine& machine)
{
    constexpr u32 kStep = 100;
    std::optional<bool> result;
    const auto run = [&]() -> CMwRoutine { result = co_await NetLoop_Synchronize(*machine); };
    CMwRoutine routine = run();
    u32 frames = 0;
    while (machine.Do([&] { return routine.Resume(); })) {
        EXPECT_EQ(machine->LocalPlayer->ForcedSpectator, true);
        machine.Frame(kStep);
        ++frames;
    }
    EXPECT_EQ(result, true);
    EXPECT_EQ(machine->LocalPlayer->ForcedSpectator, false);
    return (frames - 1) * kStep;
}

// Most of them are in time.
CGamePlayerInfo& AddGuests(CMachine& host, u8 count)
{
    for (u8 id = 3; id < 3 + count; ++id) {
        host.AddSilentPlayer("guest" + std::to_string(id), id);
        auto& guest = static_cast<CGamePlayerInfo&>(*FindPlayerInfoById(*host, id));
        guest.State = kNetPreparing;
        guest.PlaygroundRoundNum = id == 3 ? 0 : 1'000'000;
    }
    return static_cast<CGamePlayerInfo&>(*FindPlayerInfoById(*host, 3));
}

} // namespace

TEST(RoundStart, CountsTheRounds)
{
    CMachine machine("ada");
    ServerOf(machine).PlaygroundRoundNum = 5;
    ServerOf(machine).PlaygroundRoundNumToPlay = 7;
    for (const u32 round : { 7, 8 }) {
        EXPECT_EQ(TimeToStart(machine), 0u); // the second call
        EXPECT_EQ(ServerOf(machine).PlaygroundRoundNum, round);
        EXPECT_EQ(ServerOf(machine).PlaygroundRoundNumToPlay, round);
        EXPECT_EQ(static_cast<CGamePlayerInfo&>(*machine->LocalPlayer).PlaygroundRoundNum, round);
    }
}

TEST(RoundStart, WaitsForWhoPlaysTheSameMap)
{
    const struct {
        const char* What;
        bool IsHostPlaying, IsOtherHere;
        u32 OtherState, Wait;
    } cases[] = {
        { "alone", true, false, 0, 4000 },
        { "one who never comes", true, true, kNetPreparing, 15100 },
        { "nobody comes", false, true, kNetPreparing, 120'100 },
        { "one who still loads the map", true, true, kNetMenus, 4000 },
    };
    for (const auto& [what, isHostPlaying, isOtherHere, state, wait] : cases) {
        SCOPED_TRACE(what);
        CMachine host("host");
        host.Host();
        host->LocalPlayer->WishSpectator = !isHostPlaying;
        if (isOtherHere) {
            host.AddSilentPlayer("eve", 3);
            FindPlayerInfoById(*host, 3)->State = state;
        }
        EXPECT_EQ(TimeToStart(host), wait);
        host->Server->Players.clear();
    }
}

TEST(RoundStart, ManyWaitAgainForWhoIsInTimeAgain)
{
    CMachine host("host");
    host.Host();
    CGamePlayerInfo& eve = AddGuests(host, 4);
    EXPECT_EQ(TimeToStart(host), 15100u);
    EXPECT_EQ(TimeToStart(host), 4000u) << "nobody lets them wait in vain again";
    eve.PlaygroundRoundNum = ServerOf(host).PlaygroundRoundNum + 1;
    EXPECT_EQ(TimeToStart(host), 4000u);
    EXPECT_EQ(TimeToStart(host), 15100u);
    for (u8 id = 4; id < 7; ++id) FindPlayerInfoById(*host, id)->WishSpectator = true;
    EXPECT_EQ(TimeToStart(host), 15100u) << "two are left, and she has the slower computer";
    host->Server->Players.clear();
}

// Whatever he says a moment later, and however late he may come. Among few he may be a friend.
TEST(RoundStart, NobodyMakesEachStartOfManyLong)
{
    const struct {
        const char* What;
        bool (*IsHere)(int round, u32 frame);
        u8 Guests;
        u32 LeastLong, MostLong;
    } cases[] = {
        { "takes it back", [](int round, u32 frame) { return round % 2 == 0 && frame < 10; }, 4, 1, 4 },
        { "comes just in time", [](int, u32 frame) { return frame > 140; }, 4, 1, 4 },
        { "has a slow computer", [](int, u32 frame) { return frame > 140; }, 1, 12, 12 },
    };
    for (const auto& [what, isHere, guests, least, most] : cases) {
        SCOPED_TRACE(what);
        CMachine host("host");
        host.Host();
        CGamePlayerInfo& eve = AddGuests(host, guests);
        u32 longStarts = 0;
        for (int round = 0; round < 12; ++round) {
            eve.PlaygroundRoundNum = 0;
            CMwRoutineOf<bool> start = NetLoop_Synchronize(*host);
            u32 frame = 0;
            for (; host.Do([&] { return start.Resume(); }); ++frame) {
                eve.PlaygroundRoundNum = isHere(round, frame) ? 1'000'000 : 0;
                host.Frame(100);
            }
            longStarts += frame > 50;
        }
        EXPECT_GE(longStarts, least);
        EXPECT_LE(longStarts, most);
        host->Server->Players.clear();
    }
}

// Both start at the same round, soon after the later one has come.
TEST(RoundStart, BringsPlayersTogether)
{
    CMachine host("host"), bob("bob");
    host.Host();
    bob.Join(host);
    const auto frame = [&] {
        host.Frame();
        bob.Frame();
    };
    for (int i = 0; i < 50; ++i) frame();
    host.Do([&] { SetGameState(*host, kNetPreparing, true); });
    bob.Do([&] { SetGameState(*bob, kNetPreparing, true); });
    for (int i = 0; i < 100; ++i) frame();
    ASSERT_TRUE(bob.Do([&] { return IsPlaying(*bob); }));

    CMwRoutineOf<bool> ofHost = NetLoop_Synchronize(*host), ofBob = NetLoop_Synchronize(*bob);
    int frames = 0;
    for (int i = 0; i < 500; ++i, frame()) ASSERT_TRUE(host.Do([&] { return ofHost.Resume(); }));
    bool isHostWaiting = true, isBobWaiting = true;
    for (; isHostWaiting || isBobWaiting; frame()) {
        if (isHostWaiting) isHostWaiting = host.Do([&] { return ofHost.Resume(); });
        if (isBobWaiting) isBobWaiting = bob.Do([&] { return ofBob.Resume(); });
        ++frames;
        ASSERT_LT(frames, 450);
    }
    EXPECT_EQ(ServerOf(host).PlaygroundRoundNum, 1u);
    EXPECT_EQ(ServerOf(bob).PlaygroundRoundNum, 1u);
}

TEST(RoundStart, EndsWithTheConnection)
{
    CMachine host("host");
    host.Host();
    CMwRoutineOf<bool> routine = NetLoop_Synchronize(*host);
    std::optional<bool> result;
    const auto run = [&]() -> CMwRoutine { result = co_await std::move(routine); };
    CMwRoutine running = run();
    for (int i = 0; i < 10; ++i, host.Frame()) ASSERT_TRUE(host.Do([&] { return running.Resume(); }));
    host.Do([&] { SetIsServer(*host, false); });
    host->IsInNetworkGame = true;
    EXPECT_FALSE(host.Do([&] { return running.Resume(); }));
    EXPECT_EQ(result, false);
    EXPECT_TRUE(host->LocalPlayer->ForcedSpectator);
}

// The next game may be one without others.
TEST(RoundStart, AbortedFreesThePlayer)
{
    CMachine host("host");
    host.Host();
    for (int waits = 1; waits < 4; ++waits) {
        host.Do([&] {
            CMwRoutineOf<bool> routine = NetLoop_Synchronize(*host);
            for (int i = 0; i < waits; ++i) EXPECT_TRUE(routine.Resume());
        });
        EXPECT_FALSE(host->LocalPlayer->ForcedSpectator) << waits;
    }
}
