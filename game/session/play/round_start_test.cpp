/*
 * Steps NetLoop_Synchronize by hand on simulated machines, and checks the round numbers, the
 * length of the wait and who is left as a forced spectator. Resume returns true as long as the
 * routine still waits, and time passes only through Frame. TimeToStart drives a single machine to
 * a successful start; the other tests interleave two machines, cut the connection or destroy the
 * routine halfway.
 */
#include "game/session/play/round_start.h"

#include "tests/net_machines.h"

#include <gtest/gtest.h>

namespace {

using CMachine = CNetMachine<>;

CGameCtnNetServerInfo& ServerOf(CMachine& machine) { return static_cast<CGameCtnNetServerInfo&>(*machine->ServerInfo); }

// Returns how long the start takes, in ms from the frame after it has begun. The start has to succeed.
u32 TimeToStart(CMachine& machine)
{
    // Also the resolution of the result: a limit that must be exceeded, not just reached, shows up
    // one step later.
    constexpr u32 kStep = 100;
    std::optional<bool> result;
    // The coroutine reaches its captures through the lambda object, so `run` must outlive
    // `routine`; a temporary lambda would leave it with dangling references.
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
    // The first frame belongs to the NextFrame that NetLoop_Synchronize awaits in any case. An
    // offline start takes that one frame and gives 0; a host alone takes 41 frames and gives 4000.
    return (frames - 1) * kStep;
}

} // namespace

TEST(RoundStart, CountsTheRounds)
{
    CMachine machine("ada");
    ServerOf(machine).PlaygroundRoundNum = 5;
    ServerOf(machine).PlaygroundRoundNumToPlay = 7;
    // From 5 with 7 to play, AdvanceRound goes straight to 7. Then 7 >= 7 raises the number to
    // play to 8, and the round follows.
    for (const u32 round : { 7, 8 }) {
        // the start does not wait, because this is no networked game
        EXPECT_EQ(TimeToStart(machine), 0u);
        EXPECT_EQ(ServerOf(machine).PlaygroundRoundNum, round);
        EXPECT_EQ(ServerOf(machine).PlaygroundRoundNumToPlay, round);
        EXPECT_EQ(static_cast<CGamePlayerInfo&>(*machine->LocalPlayer).PlaygroundRoundNum, round);
    }
}

TEST(RoundStart, WaitsOnlyForPlayersWhoHaveLoadedTheMap)
{
    // The shortest wait ends on reaching 4000 ms. The others must be exceeded: 15000 after the
    // first arrival gives 15100, and 120'000 without any arrival gives 120'100. In the last case,
    // the state of the other player keeps her from counting as missing, so the shortest wait is
    // enough.
    const struct {
        const char* What;
        bool IsHostPlaying, IsOtherHere;
        u32 OtherState, Wait;
    } cases[] = {
        { "alone", true, false, 0, 4000 },
        { "one who never comes", true, true, kNetRoundStart, 15100 },
        { "nobody comes", false, true, kNetRoundStart, 120'100 },
        { "one who still loads the map", true, true, kNetMenus, 4000 },
    };
    for (const auto& [what, isHostPlaying, isOtherHere, state, wait] : cases) {
        SCOPED_TRACE(what);
        CMachine host("host");
        host.Host();
        // FindArrivals skips players who wish to watch, so such a host does not count as the first
        // arrival.
        host->LocalPlayer->WishSpectator = !isHostPlaying;
        if (isOtherHere) {
            host.AddSilentPlayer("eve", 3);
            FindPlayerInfoById(*host, 3)->State = state;
        }
        EXPECT_EQ(TimeToStart(host), wait);
        host->Server->Players.clear();
    }
}

// Both machines start the same round, soon after the later machine has come.
TEST(RoundStart, HostAndGuestStartTheSameRound)
{
    CMachine host("host"), bob("bob");
    host.Host();
    bob.Join(host);
    const auto frame = [&] {
        host.Frame();
        bob.Frame();
    };
    for (int i = 0; i < 50; ++i) frame();
    host.Do([&] { SetGameState(*host, kNetRoundStart, true); });
    bob.Do([&] { SetGameState(*bob, kNetRoundStart, true); });
    for (int i = 0; i < 100; ++i) frame();
    // If Bob were not playing yet, his routine would stop waiting at once and report a lost
    // connection.
    ASSERT_TRUE(bob.Do([&] { return IsPlaying(*bob); }));

    CMwRoutineOf<bool> ofHost = NetLoop_Synchronize(*host), ofBob = NetLoop_Synchronize(*bob);
    int frames = 0;
    // Bob's routine is not resumed here, so he counts as missing and the host has to go on
    // waiting. These frames must take less time than the longest wait for the others, or the host
    // would start without him.
    for (int i = 0; i < 500; ++i, frame()) ASSERT_TRUE(host.Do([&] { return ofHost.Resume(); }));
    bool isHostWaiting = true, isBobWaiting = true;
    for (; isHostWaiting || isBobWaiting; frame()) {
        if (isHostWaiting) isHostWaiting = host.Do([&] { return ofHost.Resume(); });
        // Checked before the next frame, when Bob's machine cannot have reported the change yet;
        // LetGuestsRace must have cleared his flag on the host.
        if (!isHostWaiting)
            for (const auto& each : host->PlayerInfos)
                ASSERT_FALSE(each->ForcedSpectator) << "the mode counts the racers";
        if (isBobWaiting) isBobWaiting = bob.Do([&] { return ofBob.Resume(); });
        ++frames;
        ASSERT_LT(frames, 450);
    }
    EXPECT_EQ(ServerOf(host).PlaygroundRoundNum, 1u);
    // AdvanceRound does nothing on Bob's machine, so this number has come from the host.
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
    // WaitForPlayers noted at its start that the game was online, so its result now depends on
    // IsPlaying alone. The next Resume must end the routine without sitting out the shortest wait.
    host.Do([&] { SetIsServer(*host, false); });
    host->IsInNetworkGame = true;
    EXPECT_FALSE(host.Do([&] { return running.Resume(); }));
    EXPECT_EQ(result, false);
    // WatchesOn keeps the destructor of SWaitingPlayer from clearing the flag.
    EXPECT_TRUE(host->LocalPlayer->ForcedSpectator);
}

// A player whose round was aborted must not stay a spectator, because the next game may be one without other players.
TEST(RoundStart, AbortedStartLeavesNoForcedSpectator)
{
    CMachine host("host");
    host.Host();
    // One Resume stops at the first NextFrame of NetLoop_Synchronize; two or three stop inside the
    // nested WaitForPlayers. Leaving the inner lambda destroys the suspended routine, and the
    // destructor of SWaitingPlayer must clear the flag from either place.
    for (int waits = 1; waits < 4; ++waits) {
        host.Do([&] {
            CMwRoutineOf<bool> routine = NetLoop_Synchronize(*host);
            for (int i = 0; i < waits; ++i) EXPECT_TRUE(routine.Resume());
        });
        EXPECT_FALSE(host->LocalPlayer->ForcedSpectator) << waits;
    }
}
