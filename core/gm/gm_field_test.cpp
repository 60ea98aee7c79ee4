#include "core/gm/gm_field.h"

#include "core/archive.h"
#include "core/log.h"

#include <gtest/gtest.h>

static GmField2 FourCells()
{
    GmField2 field;
    field.Rect = { 0, 0, 10, 10 };
    field.Default = { -7, 1 };
    field.SetCounts(2, 2);
    for (u32 i = 0; i < 4; ++i) field.At(i % 2, i / 2) = { float(i), 0 };
    return field;
}

TEST(Fields, InterpolateBetweenCells)
{
    const GmField2 field = FourCells();
    EXPECT_EQ(field.GetScalar({ 5, 5 }), 3);
    EXPECT_EQ(field.GetScalar({ 2.5f, 0 }), 0.5f);
    EXPECT_EQ(field.GetScalar({ 2.5f, 2.5f }), 1.5f);
    EXPECT_EQ(field.GetScalar({ 10, 10 }), 3);
    EXPECT_EQ(field.GetScalar({ 10.0001f, 10 }), -7);
    EXPECT_EQ(GmField2().GetScalar({ 0.5f, 0.5f }), 0); // a field without cells
    EXPECT_EQ(field.GetNearestValue({ 99, -5 }).Length, 1);
}

TEST(Fields, InterpolateDirectionsTheShortWay)
{
    GmField2 wind = FourCells();
    for (u32 i = 0; i < 4; ++i) wind.At(i % 2, i / 2) = { 2, i % 2 ? 3.0f : -3.0f };
    EXPECT_NEAR(std::fabs(wind.GetVector({ 2.5f, 0 }).Angle), kPi, 1e-5);
    for (u32 i = 0; i < 4; ++i) wind.At(i % 2, i / 2) = { 1, i % 2 ? kPi : 0 };
    EXPECT_NEAR(wind.GetVector({ 2.5f, 0 }).Length, 0, 1e-5);
    // Opposite winds cancel out. The direction is then the mean of their angles.
    EXPECT_NEAR(wind.GetVector({ 2.5f, 0 }).Angle, kPi / 2, 1e-5);
}

TEST(Fields, RefuseFilesWithAWrongCellCount)
{
    GmField2 field = FourCells(), read;
    CClassicBufferMemory buffer;
    CClassicArchive writer(buffer, CClassicArchive::Writes), reader(buffer, CClassicArchive::Reads);
    field.Archive(writer);
    EXPECT_EQ(field.GetScalar({ 5, 5 }), 3);
    buffer.SetPosition(0);
    read.Archive(reader);
    EXPECT_EQ(read.GetScalar({ 2.5f, 2.5f }), 1.5f);

    const CLogCapture quiet;
    buffer.Bytes[36] = 3; // now the number of columns is wrong
    buffer.SetPosition(0);
    EXPECT_THROW(read.Archive(reader), CClassicBufferException);
    EXPECT_EQ(read.GetScalar({ 5, 5 }), -7);
}

TEST(Fields, PackedFieldsFindTheLeafOfEachCell)
{
    constexpr u32 kLeaf = 0x80000000;
    // The left half of the grid is one leaf. The right half is parted by y, and its lower part once more by x.
    const std::vector<u32> nodes = { 2, kLeaf | 127 << 8, 4, 2, kLeaf | 0, kLeaf | 64 << 8, kLeaf | 32 << 8 };
    GmField2Packed field(2, nodes, 4, 4);
    field.Rect = { 0, 0, 4, 4 };
    field.Max = 127;
    const auto cell = [&](float x, float y) { return field.GetNearestValue({ x, y }).Length; };
    EXPECT_EQ(cell(0, 0), 127);
    EXPECT_EQ(cell(1, 3), 127);
    EXPECT_EQ(cell(2, 1), 0);
    EXPECT_EQ(cell(3, 1), 64);
    EXPECT_EQ(cell(2, 2), 32);
    EXPECT_NEAR(field.GetNearestValue({ 0, 0 }).Angle, -kPi, 1e-5);
    EXPECT_EQ(GmField2Packed(2, { 0, 0 }, 4, 4).GetNearestValue({ 1, 1 }).Length, 0); // the tree has no leaf there
}
