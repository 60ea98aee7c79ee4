/*
 * Checks the stored layouts of two recording classes word by word: a file is loaded, some members
 * are compared, and the object must save to the same bytes.
 */
#include "plug/recording/data_tape.h"
#include "plug/recording/simu_dump.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"

TEST(DataTape, SavesALoadedFileUnchanged)
{
    // In order: version 0, the word 7, one entry (11), two entries (21, 22), one byte (31), the
    // word 8, two bytes (41, 42).
    const std::vector<u8> file =
        MakeStoredObject(0x090CE001, { 0, 7, 1, 11, 2, 21, 22, 1, u8(31), 8, 2, u8(41), u8(42) });
    CPlugDataTape tape;
    ASSERT_TRUE(Load(tape, file));
    EXPECT_EQ(tape.ListB, std::vector<u32>({ 21, 22 }));
    EXPECT_EQ(tape.StreamB, std::vector<u8>({ 41, 42 }));
    EXPECT_EQ(Save(tape), file);
    // This chunk has no version and no second word. The tape still holds 8 from the first load, so
    // the 0 below shows that loading resets it.
    ASSERT_TRUE(Load(tape, MakeStoredObject(0x090CE000, { 7, 0, 0, 1, u8(32) })));
    EXPECT_EQ(tape.StreamA, std::vector<u8>({ 32 }));
    EXPECT_EQ(tape.TapeWord2, 0u);
}

TEST(SimuDump, UsesAChunkIdOfAnotherClassInFiles)
{
    CPlugSimuDump dump;
    EXPECT_EQ(Save(dump), Hex("00 D0 0C 09 01 00 00 00 00 00 00 00 00 00 00 00 01 DE CA FA"));
    // After version 1, the word 7 and a count of 1 comes one state: 9 numbers of rotation, 6 of
    // vectors, 4 flags and 2 reals. That is 21 words, or 84 bytes.
    const std::vector<u8> file =
        MakeStoredObject(0x090CD000, { 1,    7,    1,    1.f,  2.f,  3.f,  4.f, 5.f, 6.f, 7.f, 8.f,  9.f,
                                       10.f, 11.f, 12.f, 13.f, 14.f, 15.f, 0,   1,   1,   0,   16.f, 17.f });
    ASSERT_TRUE(Load(dump, file));
    EXPECT_EQ(Member<u32>(dump, "StateCount"), 1u);
    EXPECT_EQ(dump.States[0].Vectors[1], GmVec3(13, 14, 15));
    EXPECT_EQ(Save(dump), file);
}
