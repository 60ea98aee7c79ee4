/*
 * Checks that values written by kMemberValueFuncs come back in the modes Tags, Bytes and Bits, and
 * that the writer produces the expected bytes and text. The first test drives writing and reading
 * from one field table, so both sides go through the fields in the same order.
 */
#include "core/members/member_value.h"

#include "core/gm/gm.h"
#include "tests/fixtures.h"

#include <gtest/gtest.h>

namespace {

struct SState {
    float Speed = 0;
    u32 Lap = 0;
    s16 Steering = 0;
    s8 Gear = 0;
    bool IsBraking = false;
    char Name[8] = {};
    GmVec3 Pos, Up{ 0, 1, 0 };
    GmIso4 Place;
};

// The widths have to hold the values of the test: 9 bits reach 511 for Lap, and 12 bits hold -2048
// to 2047 for Steering. Up and Place have the widths that select the packed forms.
constexpr struct {
    u32 Type;
    SMwMemberValueDesc Desc;
} kFields[] = {
    { 0, { offsetof(SState, Speed), 32 } },    { 1, { offsetof(SState, Lap), 9 } },
    { 7, { offsetof(SState, Steering), 12 } }, { 8, { offsetof(SState, Gear), 4 } },
    { 9, { offsetof(SState, IsBraking), 1 } }, { 12, { offsetof(SState, Name), 7, sizeof SState::Name } },
    { 13, { offsetof(SState, Pos), 96 } },     { 14, { offsetof(SState, Up), 32 } },
    { 15, { offsetof(SState, Place), 144 } },
};

} // namespace

TEST(MemberValues, ReadBackFromTagsBytesAndBits)
{
    SState before, now;
    now = { 12.5f, 300, -2000, -3, true, "Anna", { 1, 2, 3 }, { 0, 0.8f, 0.6f }, {} };
    now.Place.RotateY(1);
    now.Place.Transl = { 4, 5, 6 };
    for (const auto mode : { EMemberValueMode::Tags, EMemberValueMode::Bytes, EMemberValueMode::Bits }) {
        CMwMemberValueWriter writer(mode);
        for (const auto& [type, field] : kFields) {
            EXPECT_TRUE(kMemberValueFuncs[type].Differs(&before, &now, field)) << type;
            EXPECT_FALSE(kMemberValueFuncs[type].Differs(&now, &now, field)) << type;
            EXPECT_TRUE(kMemberValueFuncs[type].Write(writer, &now, field));
        }
        const std::vector<u8> data = writer.Finish();
        // Reading half of the data must fail. In the mode Bits, the fields take 366 bits, or 48
        // bytes with padding. Half of that is 192 bits; Pos ends at bit 190, so Up with its 32
        // bits no longer fits.
        for (size_t size : { data.size(), data.size() / 2 }) {
            SState read;
            CMwMemberValueReader reader(mode, std::span(data).first(size));
            bool isWhole = true;
            for (const auto& [type, field] : kFields)
                isWhole = isWhole && kMemberValueFuncs[type].Read(reader, &read, field);
            EXPECT_EQ(isWhole, size == data.size());
            if (!isWhole) continue;
            EXPECT_EQ(read.Speed, now.Speed);
            EXPECT_EQ(read.Lap, now.Lap);
            EXPECT_EQ(read.Steering, now.Steering);
            EXPECT_EQ(read.Gear, now.Gear);
            EXPECT_TRUE(read.IsBraking);
            EXPECT_STREQ(read.Name, "Anna");
            EXPECT_EQ(read.Pos, now.Pos);
            // The packed forms lose precision, so the checks of Up and the rotation allow a small
            // error.
            EXPECT_LT(Length(read.Up - now.Up), 1e-3f);
            EXPECT_LT(Length(read.Place.GetAxisX() - now.Place.GetAxisX()), 1e-3f);
            EXPECT_EQ(read.Place.Transl, now.Place.Transl);
        }
    }
}

TEST(MemberValues, AreWrittenAsBitsBytesOrTags)
{
    CMwMemberValueWriter bits(EMemberValueMode::Bits), bytes(EMemberValueMode::Bytes),
        fixed(EMemberValueMode::Bytes, 4);
    // 5 is 101 in binary; with five ones above it, the first byte is 11111101, or FD. The 33 bits
    // take 5 bytes, which Finish pads to 8.
    bits.WriteNat("a", 5, 3);
    bits.WriteNat("b", 0x3FFFFFFF, 30);
    EXPECT_EQ(ToHex(bits.Finish()), "FD FF FF FF 01 00 00 00 ");
    for (u32 size : { 8u, 9u, 17u }) bytes.WriteNat("a", 1, size);
    EXPECT_EQ(ToHex(bytes.Finish()), "01 01 00 01 00 00 00 ");
    // The first real fills the capacity of 4 bytes, so the second one must fail.
    EXPECT_TRUE(fixed.WriteRaw("a", 1, 32));
    EXPECT_FALSE(fixed.WriteRaw("b", 1, 32));

    CFastString trace;
    CMwMemberValueWriter tags(EMemberValueMode::Tags, CMwMemberValueWriter::kGrowing, &trace);
    tags.BeginTag("Pos");
    tags.WriteInt("x", -1, 8);
    tags.EndTag("Pos");
    const std::vector<u8> text = tags.Finish();
    EXPECT_EQ(CFastString(text.begin(), text.end()), "<Pos><x>-1</x></Pos>");
    EXPECT_EQ(trace, "<Pos>\r\n\t<x>-1</x>\r\n</Pos>\r\n");
}
