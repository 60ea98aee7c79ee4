/*
 * Checks that the boxes and the grid of a volume convert into each other without loss, that
 * scaling keeps the space, and that bad sizes and files are refused.
 */
#include "game/map/document/box_volume.h"

#include "core/archive.h"

#include <gtest/gtest.h>

#include <numeric>
#include <random>

using SBox = SGameCtnBoxVolume::SBox;
using SGrid = SGameCtnBoxVolume::SGrid;

TEST(BoxVolume, BoxesCoverTheGridOnce)
{
    std::mt19937 random(1);
    for (u32 round = 0; round < 100; ++round) {
        SGrid grid({ 12, 4, 12 });
        // The density goes from 0 of 8 to 8 of 8, so that empty and full grids occur, too.
        for (u8& byte : grid.Bytes) byte = random() % 8 < round % 9;
        SGameCtnBoxVolume volume;
        volume.ExtractBoxes(grid, { 3, 1, 3 }, {});
        EXPECT_EQ(volume.Rasterize({}, { 3, 3, 3 }).Bytes, grid.Bytes);
        // Overlapping boxes would draw the same grid, so their sizes are added up and compared
        // with the number of set cells.
        size_t covered = 0;
        for (const auto& [min, max] : volume.Boxes)
            covered += size_t(max.x - min.x + 1) * (max.y - min.y + 1) * (max.z - min.z + 1);
        EXPECT_EQ(covered, size_t(std::accumulate(grid.Bytes.begin(), grid.Bytes.end(), 0))) << "boxes overlap";
    }
}

TEST(BoxVolume, ScaledBoxesCoverTheSamePlaces)
{
    SGameCtnBoxVolume volume{ { 1, 1, 1 }, { { { 2, 0, 5 }, { 2, 0, 5 } } } };
    volume.Scale({ 3, 1, 3 });
    EXPECT_EQ(volume.Steps, (GmNat3{ 3, 1, 3 }));
    EXPECT_EQ(volume.Boxes[0], (SBox{ { 6, 0, 15 }, { 8, 0, 17 } }));
    EXPECT_TRUE(volume.Contains({ { 2, 0, 5 }, { 1, 0, 2 } }));
    EXPECT_FALSE(volume.Contains({ { 3, 0, 5 }, { 0, 0, 0 } }));
}

TEST(BoxVolume, RefusesHugeVolumesAndStepsOfZero)
{
    // One axis has 255 * 65,536 = 16,711,680 cells, which is below the limit, but two axes
    // together exceed it.
    const SGameCtnBoxVolume volume{ { 0x10000, 0x10000, 0x10000 }, { { {}, { 1, 1, 1 } } } };
    EXPECT_TRUE(volume.Rasterize({}, { 254, 254, 254 }).Bytes.empty());
    EXPECT_TRUE(volume.Rasterize({ 1, 0, 0 }, {}).Bytes.empty());
    CClassicBufferMemory buffer(std::vector<u8>(16)); // a volume of zeros only, so that its steps are 0, too
    CClassicArchive archive(buffer, CClassicArchive::Reads);
    SGameCtnBoxVolume read;
    EXPECT_THROW(read.Archive(archive), CClassicBufferException);
}
