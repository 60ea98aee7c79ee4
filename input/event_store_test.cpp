/*
 * Checks the event store through its public methods: how values are packed, the order of events,
 * iterators that outlive a change, the state after an overflow, and the limit on slots. Most tests
 * add a few events and compare exact results. The test of GetState instead runs thousands of
 * random steps against a plain sorted list.
 */
#include "input/event_store.h"

#include <gtest/gtest.h>

#include <random>

static const SInputDesc s_Button = { EInputValueKind::Button, "Fire" };
static const SInputDesc s_Pointer = { EInputValueKind::Axis, "Aim" };

// Takes a copy of the iterator, so the caller's own one stays where it was.
static std::vector<u32> Values(SInputEventIterator events)
{
    std::vector<u32> values;
    for (SInputEvent event; events.Next(&event);) values.push_back(event.Value);
    return values;
}

TEST(InputEvents, ValuesTake24Bits)
{
    using enum EInputValueKind;
    // Packed numbers are 24 bits wide. An axis is a multiple of 1/65536, limited to 125: -0.5 is
    // -32768, or 0xFF8000 in two's complement. A relative axis is limited to -32767 here and
    // counts in steps of 1/256. A hat at angle 0 packs to 100, which sets it apart from a centred
    // one at 0.
    const struct {
        EInputValueKind Kind;
        float Value;
        u32 Packed;
        float Read;
    } cases[] = {
        { Pov, kHatCentred, 0, -1 },      { Pov, 0, 100, 0 },
        { Pov, 90, 16483, 89.996f },      { Axis, 200, 125 << 16, 125 },
        { Axis, -0.5f, 0xFF8000, -0.5f }, { RelativeAxis, -40000, 0x800100, -32767 },
    };
    for (const auto& [kind, value, packed, read] : cases) {
        EXPECT_EQ(PackInputValue(kind, std::bit_cast<u32>(value)), packed) << value;
        EXPECT_NEAR(std::bit_cast<float>(UnpackInputValue(kind, packed)), read, 0.001f) << value;
    }
    EXPECT_EQ(PackInputValue(Button, 0x80), 1u);
}

TEST(InputEvents, ComeInTheOrderOfTimeThenOfArrival)
{
    SInputEventStore store(4);
    const SInputDesc number = { EInputValueKind::Integer, "Number" };
    // The value 2 arrives after 3 but has an earlier time, so it must come out before it, and
    // behind 1, which has the same time.
    for (const auto& [value, time] : { std::pair(1u, 10u), { 3, 20 }, { 2, 10 }, { 4, 20 } })
        EXPECT_TRUE(store.AddEvent({ &number, value }, time));
    EXPECT_EQ(Values(store.Iterate(0, 20)), (std::vector<u32>{ 1, 2, 3, 4 }));
    // The start is excluded: the events at 10 are left out, and those at 20 come after the end.
    EXPECT_EQ(Values(store.Iterate(10, 19)), std::vector<u32>());
    EXPECT_EQ(store.GetState(&number, 15).Value, 2u);

    SInputEventIterator events = store.Iterate(0, 20);
    SInputEvent event;
    EXPECT_TRUE(events.Next(&event));
    store.AddEvent({ &number, 5 }, 20); // the store is full, so the oldest event goes
    // The iterator stood at position 1. One dropped event makes that index 0 of the queue, so it
    // goes on with 2 and misses nothing.
    EXPECT_EQ(Values(events), (std::vector<u32>{ 2, 3, 4, 5 }));
    events = store.Iterate(0, 20);
    store.Clear();
    EXPECT_FALSE(events.Next(&event));
}

// A click and a quick move of the mouse in one slow frame.
TEST(InputEvents, NoButtonStaysPressedWhenTheStoreOverflows)
{
    SInputEventStore store(256);
    store.AddEvent({ &s_Button, 1 }, 1);
    store.AddEvent({ &s_Button, 0 }, 1);
    // With the two button events, 602 events meet a limit of 256, so the press and the release are
    // both dropped. The slot must remember the release, the later of the two.
    for (u32 i = 0; i < 600; ++i) store.AddEvent(RealInput(&s_Pointer, float(i) / 600), 1);
    EXPECT_EQ(store.GetState(&s_Button).Value, 0u);
    for (u32 frame = 2; frame < 62; ++frame) store.SetStateFrame(frame);
    EXPECT_EQ(store.GetState(&s_Button).Value, 0u);
    EXPECT_TRUE(store.AddEventIfChanged({ &s_Button, 0 }, 62));
    EXPECT_EQ(store.GetState(&s_Button).Time, 1u) << "nothing has changed";
}

TEST(InputEvents, GetStateFindsTheLatestEventUpToATime)
{
    const SInputDesc inputs[] = { { EInputValueKind::Integer, "a" },
                                  { EInputValueKind::Integer, "b" },
                                  { EInputValueKind::Integer, "c" } };
    for (const u32 limit : { 8u, 256u, 0u }) {
        SCOPED_TRACE(limit);
        // The limit is also the seed, so a failure can be repeated.
        std::mt19937 random(limit);
        SInputEventStore store(limit);
        std::vector<SInputEvent> all;
        for (u32 step = 1; step < 5000; ++step) {
            const u32 now = step / 3 + 10;
            // Events come up to 9 units late, which makes a full store receive some that are older
            // than its oldest.
            const SInputEvent event = { { &inputs[random() % 3], step }, now - u32(random() % 10) };
            store.AddEvent(event, event.Time);
            all.insert(std::ranges::upper_bound(all, event.Time, {}, &SInputEvent::Time), event);

            const size_t kept = limit == 0 ? all.size() : std::min<size_t>(limit, all.size());
            // Asks for no time before the oldest kept event, since the store has forgotten most
            // states from before it.
            const u32 time = std::max<u32>(now - u32(random() % 10), all[all.size() - kept].Time);
            const SInputDesc* const input = &inputs[random() % 3];
            u32 expected = 0;
            for (const SInputEvent& known : all)
                if (known.Input == input && known.Time <= time) expected = known.Value;
            ASSERT_EQ(store.GetState(input, time).Value, expected) << step;
        }
    }
}

TEST(InputEvents, HaveRoomFor256Inputs)
{
    SInputEventStore store;
    // The descriptions are equal, but each has its own address and so its own slot.
    const std::vector<SInputDesc> inputs(257, { EInputValueKind::Button, "" });
    for (u32 i = 0; i < 256; ++i) ASSERT_TRUE(store.AddEvent({ &inputs[i], 1 }, 1));
    EXPECT_FALSE(store.AddEvent({ &inputs[256], 1 }, 1));
    EXPECT_EQ(store.GetState(&inputs[255]).Value, 1u);
}
