/*
 * Encodes values and decodes them again, and bounds the error that the cut to few bytes may cause.
 * Some tests also compare the exact bytes, which fixes the stored format as well as the precision.
 */
#include "core/gm/gm_packed.h"

#include "core/archive.h"
#include "tests/nearly.h"

TEST(PackedGeometry, PositionsReadBackToACentimetre)
{
    EXPECT_EQ(EncodeFixed24(0), (GmPacked<3>{ 0x80, 0, 0 }));
    // The float 0.002 is slightly more than 2 mm, so 1 / 0.002 falls just short of 500 and is cut
    // to 499, or 0x1F3.
    EXPECT_EQ(EncodeFixed24(1), (GmPacked<3>{ 0x80, 0xF3, 0x01 }));
    EXPECT_FLOAT_EQ(DecodeFixed24(EncodeFixed24(1)), 0.998f);
    // Too large a number becomes the greatest one, and does not wrap to a negative one.
    EXPECT_NEAR(DecodeFixed24(EncodeFixed24(20000)), 16777.2f, 0.1f);
    EXPECT_NEAR(DecodeFixed24(EncodeFixed24(-20000)), -16777.2f, 0.1f);
    const GmVec3 position = { 12.5f, -300.25f, 1000 };
    // Each axis loses up to about 2 mm, which makes 3.5 mm along the diagonal; the rest of the
    // limit leaves room for rounding.
    EXPECT_LT(Distance(DecodeVec3Fixed24(EncodeVec3Fixed24(position)), position), 0.006f);
}

TEST(PackedGeometry, DirectionsAndRotationsReadBackNearlyEqual)
{
    EXPECT_EQ(EncodeDirection8({ 0, 0, 1 }), (GmPacked<2>{ 0, 127 }));
    EXPECT_EQ(DecodeDirection8({ 0, 0 }), GmVec3({ 1, 0, 0 }));
    EXPECT_EQ(DecodeVectorLog(EncodeVectorLog({})), GmVec3());
    // The mark for no length is -32768, with its low byte 0 first.
    EXPECT_EQ(EncodeVectorLog({}), (GmPacked<4>{ 0, 0x80, 0, 0 }));
    // The angles reach 2.8 and 1.5, just short of pi and pi / 2, so all quadrants are covered but
    // not the seam or the poles.
    for (s32 i = -7; i < 8; ++i) {
        for (s32 j = -6; j < 7; ++j) {
            const float a = float(i) * 0.4f, b = float(j) * 0.25f;
            const GmVec3 dir = { std::cos(a) * std::cos(b), std::sin(a) * std::cos(b), std::sin(b) };
            EXPECT_LT(Distance(DecodeDirection8(EncodeDirection8(dir)), dir), 0.08f);
            EXPECT_LT(Distance(DecodeDirection16(EncodeDirection16(dir)), dir), 3e-4f);
            const GmVec3 speed = dir * 0.01f;
            EXPECT_LT(Distance(DecodeVectorLog(EncodeVectorLog(speed)), speed), 1e-3f);
            // For a = b = 0 this gives w = -1. Half the angle is then pi, and decoding returns w =
            // -1 again.
            const GmQuat turn = GmQuat().SetFromEuler(a, b, a + b);
            EXPECT_LT(Distance(DecodeRotation8(EncodeRotation8(turn)), turn), 0.1f);
            EXPECT_LT(Distance(DecodeRotation16(EncodeRotation16(turn)), turn), 5e-4f);
        }
    }
}

TEST(PackedGeometry, RotationsInFilesTakeThreeBytes)
{
    CClassicBufferMemory buffer;
    CClassicArchive writer(buffer, CClassicArchive::Writes), reader(buffer, CClassicArchive::Reads);
    GmQuat().SetRotZ(1).ArchiveCompressed(writer);
    // Half the angle of the turn in steps of pi / 255, then the axis of the turn, which is z.
    EXPECT_EQ(buffer.Bytes, (std::vector<u8>{ 40, 0, 127 }));
    // Both archives use the same buffer, so it must be rewound before reading.
    buffer.SetPosition(0);
    GmQuat read;
    read.ArchiveCompressed(reader);
    // The code 40 stands for half an angle of 0.493 instead of 0.5, an error of about 0.007.
    EXPECT_LT(Distance(read, GmQuat().SetRotZ(1)), 0.02f);
}
