/*
 * Tests the decal grid through its public methods: the replacing of old decals in a full cell, the
 * counts, the range of cells for a box, and the life of kinds. In the fixture, the models 70 and
 * 71 become the kinds 0 and 1. `Near` lies in a grid cell with a ring, `Outside` in the outside
 * cell.
 */
#include "hms/mgr_vis_dyna_decal_2d.h"

#include "core/gm/gm_random.h"
#include "plug/shading/decals/decal_model.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>

namespace {

// A grid of 4 x 2 x 3 cells that begins at (100, 0, 0). Each cell is a cube with sides of 10. Only cells below x = 120
// can have decals.
struct Decals2d : testing::Test {
    Decals2d()
    {
        Manager.Configure({ { 10, 10, 10 }, { 4, 2, 3 }, { 100, 0, 0 } });
        // The box spans x = 105 to 115, so the two columns from 100 to 120 get rings; y and z are
        // clamped to the grid.
        Manager.EnsureRings({ {}, { 5, 100, 100 } }, { {}, { 110, 0, 0 } });
        Manager.AcquireKind(Model(70));
        Manager.AcquireKind(Model(71));
    }
    CPlugDecalModel& Model(u32 number)
    {
        if (!Models[number]) Models[number] = new CPlugDecalModel;
        return *Models[number];
    }
    bool Add(u32 model, const GmVec3& at, u32 atlasCell = 0, float size = 1, float opacity = 1)
    {
        return Manager.AddDecal(Model(model), { {}, at }, size, true, atlasCell, opacity);
    }
    // Works only while the decals in the grid are small: with a wider margin, the range can begin
    // with the outside cell or a neighbour.
    CHmsMgrVisDynaDecal2d::SCell& CellAt(const GmVec3& at) { return *Manager.GetCellRange({ at, {} })[0]; }

    std::map<u32, CMwNodRef<CPlugDecalModel>> Models;
    CHmsMgrVisDynaDecal2d Manager;
    const GmVec3 Near{ 115, 15, 25 }, Outside{ 90, 5, 5 };
};

} // namespace

TEST_F(Decals2d, CellKeepsOnlyTheNewest64Decals)
{
    // The 65th decal pushes out the first, the only one of model 70, whose count falls to 0.
    // Opacity 1.5 is clamped to 255, and 0.5 becomes 127.
    for (u32 i = 0; i < 65; ++i) EXPECT_TRUE(Add(i == 0 ? 70 : 71, Near, i, 1, i == 64 ? 1.5f : 0.5f));
    const auto& ring = *CellAt(Near).Ring;
    // The unary plus makes an int of the bit-field, to which std::tuple could not bind a
    // reference.
    EXPECT_EQ(std::tuple(ring.size(), +ring.back().AtlasCell, +ring.front().AtlasCell), std::tuple(64u, 1, 64));
    EXPECT_EQ(std::pair(+ring.back().Opacity, +ring.front().Opacity), std::pair(127, 255));
    EXPECT_EQ(CellAt(Near).CountByKind, (std::vector<u32>{ 0, 64 }));
    EXPECT_FALSE(Add(72, Near));
    EXPECT_FALSE(Add(70, { 135, 5, 5 }));
}

TEST_F(Decals2d, DecalCountsMatchAPlainListAfterRandomSteps)
{
    u32 seed = 1;
    // Value and Kind of the decals that are expected at `Outside` and at `Near`, from the last in the ring to the first
    std::vector<std::pair<u32, u32>> lists[2];
    for (u32 step = 0; step < 3000; ++step) {
        const u32 kind = GmRandIntSeeded(&seed, 0, 1), place = GmRandIntSeeded(&seed, 0, 1);
        auto& list = lists[place];
        auto& cell = CellAt(place ? Near : Outside);
        // The step is stored as the atlas cell and so identifies the decal; 2999 fits into its 15
        // bits.
        Add(70 + kind, place ? Near : Outside, step);
        list.push_back({ step, kind });
        if (list.size() > 64) list.erase(list.begin());
        if (GmRandIntSeeded(&seed, 0, 59) == 0) {
            std::vector<CHmsMgrVisDynaDecal2d::SDecalRef> removed;
            for (const SHmsDecal2d& decal : *cell.Ring) {
                if (GmRandIntSeeded(&seed, 0, 1)) continue;
                // Does to the list what RemoveDecals does to the ring: the last decal, which is
                // first in the list, takes the place of the removed one.
                removed.push_back({ &cell, &decal });
                *std::ranges::find(list, std::pair<u32, u32>(+decal.AtlasCell, decal.Kind)) = list.front();
                list.erase(list.begin());
            }
            Manager.RemoveDecals(removed);
        }
        ASSERT_TRUE(std::equal(list.rbegin(), list.rend(), cell.Ring->begin(), cell.Ring->end(),
                               [](auto& entry, auto& decal) { return entry.first == decal.AtlasCell; }));
        const auto count = [&](auto& of) { return std::ranges::count(of, kind, &std::pair<u32, u32>::second); };
        ASSERT_EQ(cell.CountByKind[kind], count(list));
        ASSERT_EQ(Manager.GetKinds()[kind].DecalCount, count(lists[0]) + count(lists[1]));
        ASSERT_EQ(Manager.GetDecalCount(), lists[0].size() + lists[1].size());
    }
}

TEST_F(Decals2d, CellRangeGrowsWithTheLargestDecalInTheGrid)
{
    EXPECT_EQ(Manager.CellIndex(Near), 1 + 4 * (1 + 2 * 2));
    EXPECT_EQ(Manager.CellIndex({ 141, 5, 5 }), -1);
    Add(70, Outside, 0, 50);
    EXPECT_EQ(Manager.GetCellRange({ Near, {} }).size(), 1u);
    // Size 6 gives a margin of about 6.007. Around the offset (15, 15, 25) this covers 3 cells
    // along x, 2 along y and 2 along z, and crosses the grid's border at y = 20, so the outside
    // cell comes first.
    Add(70, Near, 0, 6);
    const auto cells = Manager.GetCellRange({ Near, {} });
    ASSERT_EQ(cells.size(), 1u + 3 * 2 * 2);
    EXPECT_TRUE(cells[0]->Box.IsEmpty());
    EXPECT_EQ(cells[1]->Box, (GmBoxAligned{ { 105, 5, 15 }, { 5, 5, 5 } }));
    EXPECT_EQ(cells[11]->Box, (GmBoxAligned{ Near, { 11, 11, 11 } }));
}

TEST_F(Decals2d, KindStaysUntilItsLastUserReleasesIt)
{
    Manager.ResetCellsAndFlag();
    Add(71, Near);
    Manager.AcquireKind(Model(70));
    Manager.ReleaseKind(Model(70));
    EXPECT_FALSE(Manager.HaveKindsChangedSinceReset());
    Manager.ReleaseKind(Model(70));
    EXPECT_TRUE(Manager.HaveKindsChangedSinceReset());
    EXPECT_EQ(Manager.GetKinds()[0].Model.Get(), &Model(71));
    // The decal still has kind 1, but only kind 0 is left, so just the cell's count and the total
    // change.
    Manager.RemoveDecals({ { &CellAt(Near), &CellAt(Near).Ring->front() } });
    EXPECT_EQ(Manager.GetDecalCount(), 0u);

    // One kind is left from before, so 255 of these 300 find room.
    for (u32 number = 100; number < 400; ++number) Manager.AcquireKind(Model(number));
    EXPECT_EQ(Manager.GetKinds().size(), 256u);
}
