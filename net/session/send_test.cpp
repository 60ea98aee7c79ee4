#include "net/form/session_config.h"
#include "net/session/frame_reader.h"
#include "net/session/send_pace.h"
#include "net/session/send_queue.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

static u8 TakeFirst(CNetSendQueue& queue)
{
    const u8 name = queue.GetFirst()->Bytes[0];
    queue.PopFirst();
    return name;
}

TEST(NetSendQueue, WaitingMessagesGainPriority)
{
    for (const auto& [priority, order] : { std::pair(3u, "ABxC"), std::pair(4u, "ABCx") }) {
        CNetSendQueue queue;
        queue.Push(9, { 'A' }, {});
        queue.Push(3, { 'B' }, {});
        queue.Push(5, { 'C' }, {});
        queue.Push(priority, { 'x' }, {});
        std::string names;
        while (queue.GetFirst()) names += char(TakeFirst(queue));
        EXPECT_EQ(names, order);
    }
}

// The waiting message with the lowest priority number is sent next. Each new message takes 1 off the numbers of those
// that wait already, and never overtakes the first one, which may be half sent.
TEST(NetSendQueue, SendsRandomMessagesInOrderOfPriority)
{
    struct SWaiting {
        u32 Priority;
        u8 Name;
    };
    std::mt19937 random(1);
    for (int round = 0; round < 300; ++round) {
        CNetSendQueue queue;
        std::vector<SWaiting> list;
        for (u32 step = 0; step < 100; ++step) {
            if (random() % 3 == 0 && !list.empty()) {
                ASSERT_EQ(TakeFirst(queue), list.front().Name);
                list.erase(list.begin());
                continue;
            }
            const SWaiting entry = { u32(random() % 8), u8(step) };
            queue.Push(entry.Priority, { entry.Name }, {});
            for (SWaiting& other : list) other.Priority -= other.Priority != 0;
            if (!list.empty()) list.front().Priority = 0;
            const auto behind = [&](const SWaiting& other) { return other.Priority > entry.Priority; };
            list.insert(std::ranges::find_if(list, behind), entry);
        }
    }
}

TEST(NetSendPace, LimitsTheBytesOfEachSendRound)
{
    g_NetSettings.SendRateLimitEnabled = true;
    CNetSendPace pace;
    pace.SendRateLimit = 10000;
    EXPECT_EQ(pace.BeginRound(1000).Budget, 0u);
    EXPECT_EQ(pace.BeginRound(1050).Budget, 0u);
    const CNetSendPace::SRound round = pace.BeginRound(1100);
    EXPECT_EQ(round.Budget, 245u);
    pace.EndRound(round, 0, 1100);
    // If every round uses up its budget for a long time, the budget grows to its maximum.
    u32 budget = 0;
    for (u32 now = 1200; now < 60000; now += 100) {
        const CNetSendPace::SRound next = pace.BeginRound(now);
        budget = next.Budget;
        pace.EndRound(next, 0, now);
    }
    EXPECT_EQ(budget, 983u); // SendGainMax (0.8) of what the least rate of 12,288 bytes a second allows in 100 ms
    g_NetSettings = {};
}

TEST(NetFrameReader, ReadsFramesThatArriveInPieces)
{
    const std::vector<u8> stream = { 2, 0, 0, 0, 'a', 'b', 1, 0, 0, 0, 'c', 4, 0, 0, 0, 'd' };
    for (size_t piece = 1; piece <= stream.size(); ++piece) {
        CNetFrameReader reader(3);
        std::string text;
        CNetFrameReader::EResult result = CNetFrameReader::Incomplete;
        for (size_t at = 0; at < stream.size(); at += piece) {
            reader.Add(std::span(stream).subspan(at, std::min(piece, stream.size() - at)));
            std::vector<u8> frame;
            while ((result = reader.Next(&frame)) == CNetFrameReader::Complete)
                text += std::string(frame.begin(), frame.end()) + ' ';
        }
        EXPECT_EQ(text, "ab c ");
        EXPECT_EQ(result, CNetFrameReader::Damaged); // the last packet is one byte longer than allowed
    }
}
