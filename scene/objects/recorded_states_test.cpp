/*
 * Checks how recorded characters, bullets and events are written, read, blended and shifted in
 * time. Store writes a record to memory, and Read must use up exactly the bytes it is given, so a
 * round trip catches values that are lost or added. Byte counts and word positions are fixed
 * numbers here, and a change of layout makes them fail. Bytes makes data by hand where Store is no
 * help, such as version 0, which can only be read, and damaged input.
 */
#include "scene/objects/recorded_states.h"

#include "core/archive.h"
#include "core/log.h"

#include <bit>
#include <cstring>
#include <gtest/gtest.h>

// The words of an SSceneCharVisState. Some tests set each word to its own index, to tell the words apart.
using CharWords = std::array<u32, 30>;

// Archive serves both directions and is not const, so the record comes as a copy and callers can
// pass constants. Without a version, the default of Archive applies, if it has one.
template <class Record, class... Version> static std::vector<u8> Store(Record record, Version... version)
{
    CClassicBufferMemory buffer;
    CClassicArchive archive(buffer, CClassicArchive::Writes);
    record.Archive(archive, version...);
    return std::move(buffer.Bytes);
}

// Returns false if the data cannot be read, or if some of it is left.
template <class Record, class... Version> static bool Read(Record& record, std::vector<u8> bytes, Version... version)
{
    const CLogCapture quiet;
    CClassicBufferMemory buffer(std::move(bytes));
    CClassicArchive archive(buffer, CClassicArchive::Reads);
    try {
        record.Archive(archive, version...);
        return buffer.GetPosition() == buffer.GetSize();
    } catch (const CClassicBufferException&) {
        return false;
    }
}

static std::vector<u8> Bytes(const std::vector<u32>& words)
{
    std::vector<u8> bytes(words.size() * 4);
    std::memcpy(bytes.data(), words.data(), bytes.size());
    return bytes;
}

TEST(RecordedStates, StoreAndReadCharactersInVersions1To9)
{
    CharWords words;
    for (u32 i = 0; i < words.size(); ++i) words[i] = i;
    // The cast compiles only while the struct has exactly 30 words. A new field therefore stops
    // the build here, and the word numbers below must then be adapted.
    const auto state = std::bit_cast<SSceneCharVisState>(words);
    // Bytes for each version. Version 3 adds the 2 bytes of ZoomRatio (92 + 2 = 94), version 7 the
    // three words of UnusedVector (94 + 12 = 106), and versions 8 and 9 one word each.
    const u32 sizes[] = { 92, 92, 94, 90, 90, 94, 106, 110, 114 };
    for (u32 version = 1; version <= 9; ++version) {
        SCOPED_TRACE(version);
        const std::vector<u8> stored = Store(state, version);
        EXPECT_EQ(stored.size(), sizes[version - 1]);
        SSceneCharVisState read;
        ASSERT_TRUE(Read(read, stored, version));
        const auto readWords = std::bit_cast<CharWords>(read);
        // Before version 5, reading sets kIsShown, which is bit 28: the stored 22 is 0x16 and
        // comes back as 0x10000016.
        EXPECT_EQ(readWords[22], version < 5 ? 0x10000016 : 22u);
        const struct {
            u32 Word, Since;
        } added[] = { { 2, 9 }, { 11, 7 }, { 13, 7 }, { 21, 8 }, { 25, 6 }, { 29, 3 } };
        // A word that a version lacks reads as 0. Word 25, for instance, gives 0 in version 5 and
        // 25 from version 6 on.
        for (const auto& [word, since] : added) EXPECT_EQ(readWords[word], version < since ? 0 : word);
        for (u32 word : { 0, 1, 3, 5, 6, 7, 8, 10, 15, 20, 23, 24, 26, 28 }) EXPECT_EQ(readWords[word], word);
        // This is Unsaved. It was 14 in memory, but no version stores it.
        EXPECT_EQ(readWords[14], 0u);
    }
    std::vector<u8> latest = Bytes(
        { 0, 1, 3, 4, 5, 6, 7, 8, 9, 10, 15, 16, 17, 18, 19, 20, 22, 23, 24, 26, 27, 28, 29, 25, 11, 12, 13, 21, 2 });
    // Word 29 is the 23rd in this list. Recordings store only its lower 16 bits, so the list loses the upper two bytes.
    latest.erase(latest.begin() + 22 * 4 + 2, latest.begin() + 23 * 4);
    EXPECT_EQ(Store(state, 9), latest);

    SSceneCharVisState read;
    EXPECT_FALSE(Read(read, std::vector<u8>(200), 10));
    // One byte less than the 114 of version 9.
    EXPECT_FALSE(Read(read, std::vector<u8>(113), 9));
}

TEST(RecordedStates, ReadCharactersOfVersion0)
{
    std::vector<u32> stored(24);
    for (u32 i = 0; i < stored.size(); ++i) stored[i] = i;
    // Stored words 17, 18 and 21 end up packed in the flags. Just the 1 of 0xC1 is kept, at bit 0.
    // Of 0x0312, 0x12 goes to bit 10 and 3 to bit 18, while 0xABCD moves to WeaponInfo. The 5 of
    // 0xF5 goes to bit 6.
    stored[17] = 0xFFFFFFC1;
    stored[18] = 0xABCD0312;
    stored[21] = 0xF5;
    SSceneCharVisState read;
    ASSERT_TRUE(Read(read, Bytes(stored), 0));
    // Word 22, the flags, is left out of this list and checked on its own. Later words thus stand
    // one place earlier, which is why the second loop uses i - 1.
    const CharWords expected = { 0,  1,  0,  2,  3,  4,  5, 6,          8,  9, 10, 0,  0,  0, 0,
                                 11, 12, 13, 14, 15, 16, 0, 0x00ABCD00, 19, 0, 20, 22, 23, 0 };
    auto words = std::bit_cast<CharWords>(read);
    EXPECT_EQ(words[22], 0x10000000u | 3 << 18 | 0x12 << 10 | 5 << 6 | 1);
    for (u32 i = 0; i < 22; ++i) EXPECT_EQ(words[i], expected[i]) << i;
    for (u32 i = 23; i < 30; ++i) EXPECT_EQ(words[i], expected[i - 1]) << i;
}

TEST(RecordedStates, InterpolateBetweenTwoCharacterStates)
{
    SSceneCharVisState a, b;
    EXPECT_EQ(std::bit_cast<CharWords>(a)[22], 0x10000000u);
    EXPECT_EQ(a.EnergyRatio, 1);
    a.Yaw = 3, b.Yaw = -3;
    a.Pos.x = 2, b.Pos.x = 4;
    a.ZoomRatio = 65535, b.ZoomRatio = 0;
    a.State = 7;
    a.AttractorTarget.x = 1;
    const SSceneCharVisState between = SSceneCharVisState::Interpolate(a, b, 0.5f);
    // From 3 to -3 the yaw takes the short way through pi, not the long one through 0. Pi and -pi
    // are the same direction, so the sign does not matter.
    EXPECT_NEAR(std::fabs(between.Yaw), kPi, 1e-5f);
    EXPECT_EQ(between.Pos.x, 3);
    // Half of 65535 is 32767.5, and the fraction is dropped.
    EXPECT_EQ(between.ZoomRatio, 32767);
    // State and AttractorTarget come from the first state and are not blended; a blend would give
    // 0.5 for the target.
    EXPECT_EQ(between.State, 7u);
    EXPECT_EQ(between.AttractorTarget.x, 1);
}

TEST(RecordedStates, ShiftTimeMovesSetTimesAndKeepsUnsetOnes)
{
    SSceneTimedState state;
    state.Times[0] = kNoTime, state.Times[1] = 100;
    state.ShiftTime(-250);
    EXPECT_EQ(state.Times[0], kNoTime);
    // 100 - 250 would be below zero, so the time stops at 0 instead of wrapping around. It still
    // counts as set, and the next shift moves it to 30.
    EXPECT_EQ(state.Times[1], 0u);
    state.ShiftTime(30);
    EXPECT_EQ(state.Times[1], 30u);
    SSceneCharVisState character; // without an action, ActionTime is 0, and must stay so
    character.ShiftTime(5000);
    EXPECT_EQ(character.ActionTime, 0u);
}

TEST(RecordedStates, StoreAndReadLocatedAndTimedStates)
{
    SSceneLocatedState located;
    located.Location.Transl = { 1, 2, 3 };
    // The struct has 22 words, or 88 bytes. Unsaved is not written, which leaves 84.
    EXPECT_EQ(Store(located).size(), 84u);
    SSceneLocatedState other;
    ASSERT_TRUE(Read(other, Store(located)));
    EXPECT_EQ(other.Location, located.Location);

    SSceneTimedState timed;
    timed.TimeFactor = 5;
    // TimeFactor exists from version 2 on, so version 1 gives 0 for the 5 that was set. The 44
    // bytes of version 3 are the 11 words of the struct.
    const struct {
        u32 Version, Size;
        float TimeFactor;
    } cases[] = { { 1, 52, 0 }, { 2, 56, 5 }, { 3, 44, 5 } };
    for (const auto& [version, size, timeFactor] : cases) {
        SCOPED_TRACE(version);
        SSceneTimedState read;
        EXPECT_EQ(Store(timed, version).size(), size);
        EXPECT_TRUE(Read(read, Store(timed, version), version));
        EXPECT_EQ(read.TimeFactor, timeFactor);
    }
}

TEST(RecordedStates, EventTypeDecidesWhichValuesAreStored)
{
    const u32 sizes[] = { 41, 41, 41, 41, 12, 41, 12, 12, 12, 12, 13, 12, 12, 12,
                          12, 12, 12, 12, 40, 41, 41, 12, 12, 12, 12, 12, 12 };
    SSceneTypedEventList events(SSceneTypedEventList::Characters), read = events;
    // The list starts with the number of its events, which takes 4 bytes. The sizes for shots
    // further down include them: 16 is 4 + 12.
    u32 total = 4;
    for (u32 type = 0; type < 27; ++type) {
        events.Events.push_back(
            { .Type = type, .Time = 50, .Id = 60, .Speed = 2, .SurfaceOrWeapon = 3, .DestroysShield = true });
        total += sizes[type];
    }
    const std::vector<u8> stored = Store(events);
    EXPECT_EQ(stored.size(), total);
    ASSERT_TRUE(Read(read, stored));
    // Writing the read events again must give the same bytes. This compares what each type stores
    // without naming the values here.
    EXPECT_EQ(Store(read), stored);
    EXPECT_TRUE(read.Events[18].DestroysShield);
    EXPECT_EQ(read.Events[20].Speed, 2);

    SSceneTypedEventList objects(SSceneTypedEventList::Shots);
    for (const auto& [type, size] : { std::pair(0u, 16u), { 1u, 40u }, { 2u, 53u }, { 3u, 53u } }) {
        objects.Events = { { .Type = type } };
        EXPECT_EQ(Store(objects).size(), size);
    }
    // One event whose type is the first one past the valid range: 27 for characters, 4 for shots.
    EXPECT_FALSE(Read(read, Bytes({ 1, 27, 0, 0 })));
    EXPECT_FALSE(Read(objects, Bytes({ 1, 4, 0, 0 })));
    EXPECT_FALSE(Read(read, Bytes({ 200'000'000, 0, 0, 0 })));
}

TEST(RecordedStates, ReadStatesFromRecordedSamples)
{
    // Word 99 is skipped by the offset of 4 bytes. Then come a count of 1 with one located state
    // of 22 words, and a count of 2 with two timed states of 11 words each.
    std::vector<u32> words = { 99, 1 };
    words.resize(2 + 22, 7);
    words.push_back(2);
    words.resize(words.size() + 22, 8);
    CClassicBufferMemory recording(Bytes(words));
    CFastBuffer<SSceneLocatedState> located;
    CFastBuffer<SSceneTimedState> timed;
    ReadLocatedAndTimedStates(recording, 4, &located, &timed);
    ASSERT_EQ(located.size(), 1u);
    ASSERT_EQ(timed.size(), 2u);
    EXPECT_EQ(located[0].Unsaved, 7u);
    EXPECT_EQ(timed[1].Id, 8u);

    const CLogCapture quiet;
    CFastBuffer<SSceneCharVisState> characters;
    CClassicBufferMemory damaged(Bytes({ 200'000'000, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0 }));
    EXPECT_THROW(ReadCharVisStates(damaged, 0, &characters), CClassicBufferException);
    // The capacity is still 0, so the huge count was refused before memory was reserved for it.
    EXPECT_EQ(characters.capacity(), 0u);
}
