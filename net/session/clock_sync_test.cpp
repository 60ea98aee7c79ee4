#include "core/commands/cmd_buffer_core.h"
#include "net/form/timed.h"
#include "net/session/clock_sync.h"

#include <gtest/gtest.h>

#include <cmath>
#include <deque>
#include <random>

// A server on a line that takes 15 to 25 ms each way. At first, its clock is `offset` ms ahead of the client's.
struct SSimulatedLine {
    explicit SSimulatedLine(s32 offset) : ServerOffset(1000000 + offset)
    {
        Core->IsEnabled = true;
        Core->SetFixedStep(true, 10);
        Core->StartSimulation(true);
        Core->InitSimulationSchedule(1000000);
        Start = Core->Timer.NowMs;
    }
    u32 ServerTime(u32 realTime) const { return u32(s32(realTime - Start) + ServerOffset); }
    s32 Difference() const { return s32(ServerTime(Core->Timer.NowMs) - Core->GetGameTime()); }

    void Run(u32 milliseconds, u32 interval)
    {
        const u32 end = Core->Timer.NowMs + milliseconds;
        while (Core->Timer.NowMs < end) {
            Core->Frame();
            const u32 now = Core->Timer.NowMs;
            if (now - Sent >= interval) {
                Sent = now;
                const u32 there = 15 + Random() % 11, back = 15 + Random() % 11;
                CNetFormPing& answer = UnderWay.emplace_back();
                answer.OriginTime = Core->GetGameTime();
                answer.OriginValue = now;
                answer.PeerReceiveTime = answer.PeerSendTime = ServerTime(now + there);
                answer.ClockRate = 1;
                Arrivals.push_back(now + there + back);
            }
            while (!Arrivals.empty() && Arrivals.front() <= now) {
                Sync.AddSample(UnderWay.front(), false);
                UnderWay.pop_front();
                Arrivals.pop_front();
            }
            Sync.ApplyJump();
            Jumps += std::exchange(Sync.NotifyDiscontinuity, false);
        }
    }

    CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    CNetClockSync Sync{ *Core };
    const s32 ServerOffset;
    u32 Start = 0, Sent = 0, Jumps = 0;
    std::deque<CNetFormPing> UnderWay;
    std::deque<u32> Arrivals;
    std::mt19937 Random{ 1 };
};

TEST(NetClockSync, SmallDifferencesAreCorrectedWithoutAJump)
{
    for (const u32 interval : { 100, 300, 1500, 3000 })
        for (const s32 offset : { 150, -150 }) {
            SCOPED_TRACE(interval);
            SSimulatedLine line(offset);
            line.Run(interval <= 1500 ? 15000 : 60000, interval);
            for (int i = 0; i < 50; ++i) {
                EXPECT_LT(std::abs(line.Difference()), 10);
                line.Run(100, interval);
            }
            EXPECT_EQ(line.Jumps, 0u);
        }
}

// A client does not take over the time of a server whose clock is about to use up its 32 bits. The client's clock would
// soon begin at 0 again, and the steps of the game would wait for ever.
TEST(NetClockSync, IgnoresServerTimesNearThe32BitLimit)
{
    SSimulatedLine line(s32(0xFFFF0000 - 1000000));
    line.Run(3000, 300);
    EXPECT_EQ(line.Jumps, 0u);
    EXPECT_LT(line.Core->GetGameTime(), 2000000u);
}

TEST(NetClockSync, LargeDifferencesTakeOneJump)
{
    for (const s32 offset : { 12000, -12000 }) {
        SSimulatedLine line(offset);
        line.Run(30000, 300);
        EXPECT_LT(std::abs(line.Difference()), 10);
        EXPECT_EQ(line.Jumps, 1u);
    }
}
