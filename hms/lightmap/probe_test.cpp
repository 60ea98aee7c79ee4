/*
 * Checks the probes and cells of a light probe partition, which belongs to a zone, against values
 * worked out by hand for small grids. A test first calls Setup, which makes the levels, and then
 * adds probes from the kinds of the cells or from columns at walls. One test instead loads stored
 * probe grids and compares what is saved again.
 */
#include "core/log.h"
#include "hms/lightmap/probe_grid.h"
#include "hms/lightmap/probe_partition.h"
#include "hms/zone.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"

namespace {

class LightProbes : public testing::Test {
protected:
    static constexpr u32 kNone = CHmsLightProbePartition::kHoldsKind;
    static u32 Flags(u32 faces, u32 x, u32 y, u32 z) { return faces | x << 6 | y << 14 | z << 22; }

    void ExpectProbe(u32 index, GmVec3 position, u32 flags, std::array<u8, 3> cornerCell) const
    {
        SCOPED_TRACE(index);
        EXPECT_LT(Length(Partition.Probes.at(index).Position - position), 1e-4f);
        EXPECT_EQ(Partition.Probes[index].OpenFacesAndCellSize, flags);
        EXPECT_EQ(Partition.Probes[index].CornerCell, cornerCell);
    }

    // The partition is taken from the zone, so the zone has to be declared first.
    CHmsZone Zone;
    CHmsLightProbePartition& Partition = Zone.GetLightProbePartition();
};

} // namespace

TEST(LightProbeGrid, OldProbesAreSavedInTheNewForm)
{
    const CLogCapture quiet;
    std::vector<SWord> old = { 2, 1, 1 };
    for (u32 i = 0; i < 12; ++i) old.push_back(float(i));
    std::vector<SWord> saved = old;
    old.push_back(2);
    // The older form stores just the number of probes, 2. The newer one also has the order 3, the
    // 27 floats of a probe (3 * 3 colours of 3 floats) and the 54 values of both probes.
    saved.insert(saved.end(), { 3, 27, 2, 54 });
    for (u32 i = 0; i < 54; ++i)
        for (auto* words : { &old, &saved }) words->push_back(float(i) / 4);

    for (const std::vector<u8>& file : { MakeStoredObject(0x06027000, old), MakeStoredObject(0x06027001, saved) }) {
        CHmsLightProbeGrid grid;
        // These differ from 3 and 27, so loading the older form has to set both.
        grid.ShOrder = grid.FloatsPerProbe = 1;
        ASSERT_TRUE(Load(grid, file));
        EXPECT_EQ(ToHex(Save(grid)), ToHex(MakeStoredObject(0x06027001, saved)));
    }
    old[15] = 0x10000001;
    CHmsLightProbeGrid grid;
    EXPECT_FALSE(Load(grid, MakeStoredObject(0x06027000, old)));
    saved.erase(saved.begin() + 19, saved.end());
    saved[17] = 1000;
    saved[18] = 0;
    EXPECT_FALSE(Load(grid, MakeStoredObject(0x06027001, saved))) << "a thousand probes without values";
}

TEST_F(LightProbes, LevelsHalveDownToOneCell)
{
    // Larger cells are not merged until the smaller sides have caught up, and odd counts are
    // rounded up: with cells 8 high and 32 wide, 9 rows become 5 and then 3 before the width is
    // halved too.
    const struct {
        GmVec3 CellSize;
        std::vector<GmNat3> Counts;
    } cases[] = {
        { { 1, 1, 1 }, { { 8, 1, 2 }, { 4, 1, 1 }, { 2, 1, 1 }, { 1, 1, 1 } } },
        { { 32, 8, 32 }, { { 3, 9, 3 }, { 3, 5, 3 }, { 3, 3, 3 }, { 2, 2, 2 }, { 1, 1, 1 } } },
        { { 32, 8, 32 }, { { 2, 1, 2 }, { 1, 1, 1 } } },
    };
    for (const auto& [cellSize, expected] : cases) {
        ASSERT_TRUE(Partition.Setup({ expected[0], cellSize, {} }));
        std::vector<GmNat3> counts;
        for (const auto& level : Partition.Levels) counts.push_back(level.Counts);
        EXPECT_EQ(counts, expected);
    }
    EXPECT_FALSE(Partition.Setup({ { 4, 0, 4 }, { 1, 1, 1 }, {} }));
    EXPECT_FALSE(Partition.Setup({ { 256, 1, 1 }, { 1, 1, 1 }, {} }));
    EXPECT_FALSE(Partition.BuildProbes({}));
}

TEST_F(LightProbes, OpenSpaceHasOneProbe)
{
    Partition.Setup({ { 255, 3, 2 }, { 1, 1, 1 }, {} });
    ASSERT_TRUE(Partition.BuildProbes(std::vector<u8>(255 * 3 * 2, 1)));
    ASSERT_EQ(Zone.GetLightProbePartition().Probes.size(), 1u);
    ExpectProbe(0, { 128, 2, 1 }, Flags(0x3F, 255, 4, 2), { 0, 0, 0 }); // 255, because 256 does not fit into 8 bits
    for (const auto& level : Partition.Levels) EXPECT_EQ(level.Cells, std::vector<u32>(level.Cells.size(), 0));
}

TEST_F(LightProbes, SpaceAroundAnObstacleIsSplitIntoSeveralProbes)
{
    Partition.Setup({ { 4, 1, 2 }, { 2, 4, 2 }, { 100, 0, 0 } });
    EXPECT_FALSE(Partition.BuildProbes(std::vector<u8>(7, 1)));
    Partition.BuildProbes(std::vector<u8>(8, 3)); // makes probes that the next call has to replace
    // The right half is open, so its four cells share probe 0 of the coarser level. The finer
    // cells get theirs afterwards, in cell order.
    ASSERT_TRUE(Partition.BuildProbes(std::vector<u8>{ 1, 2, 1, 1, 0, 1, 1, 1 }));
    EXPECT_EQ(Partition.Levels[0].Cells, (std::vector<u32>{ 1, 2, 0, 0, kNone, 3, 0, 0 }));
    ExpectProbe(0, { 106, 2, 2 }, Flags(0x3F, 2, 1, 2), { 2, 0, 0 });
    // The middle of the cell is at a height of 2, and the raised probe lies 1 above it. 0x3B lacks
    // bit 2, the +y face.
    ExpectProbe(2, { 103, 3, 1 }, Flags(0x3B, 1, 1, 1), { 1, 0, 0 });
    Partition.SetShOrder(2);
    EXPECT_EQ(Partition.ShCoefs.size(), 4u * 4);
}

TEST_F(LightProbes, SideProbesLieCloseToTheirWall)
{
    Partition.Setup({ { 2, 4, 1 }, { 10, 10, 10 }, {} });
    // Just the last column counts. The others lie outside the grid in x, y or z, or end before
    // they begin.
    const CHmsLightProbePartition::SColumnAtWall columnsAtWalls[] = {
        { 2, 0, 1, 0, 1, 0 }, { 0, 0, 5, 0, 1, 0 }, { 0, 3, 1, 0, 1, 0 }, { 0, 0, 1, 1, 1, 0 }, { 1, 1, 4, 0, 1, -1 },
    };
    Partition.AddProbesAtWalls(columnsAtWalls);
    ASSERT_EQ(Partition.Probes.size(), 1u);
    // The column reaches from 10 to 40 in y, so its middle is 25. The walls are at x = 20 and z =
    // 0, and the probe keeps 0.5 away from both.
    ExpectProbe(0, { 19.5f, 25, 0.5f }, Flags(0x1E, 1, 3, 1), { 1, 1, 0 });
    EXPECT_EQ(Partition.Levels[0].Cells, (std::vector<u32>{ kNone, kNone, kNone, 0, kNone, 0, kNone, 0 }));
}
