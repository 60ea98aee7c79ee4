/*
 * Tests how a volume gets its style and how its colours are packed.
 */
#include "hms/mgr_vis_volume.h"

#include <gtest/gtest.h>

TEST(HmsMgrVisVolume, AddsOnlyVolumesWithAStyle)
{
    CHmsMgrVisVolume manager;
    const CHmsMgrVisVolume::SStyle own{ { 9 } };
    manager.Styles = { { { 1 }, 7 }, { { 2 }, 7 }, { { 3 } } };
    // The first two sources find no style, key 7 takes the first of two matches, and `own` goes
    // before the key.
    const CHmsMgrVisVolume::SSource sources[] = { {}, { nullptr, 8 }, { nullptr, 7 }, { &own, 7 } };
    for (const auto& source : sources) manager.AddVolume({}, source, { 1, 0.5f, 0 }, { -1, 0, 1.5f });
    ASSERT_EQ(manager.Volumes.size(), 2u);
    EXPECT_EQ(manager.Volumes[0].DensityAndColorBits[0], 1u);
    EXPECT_EQ(manager.Volumes[1].DensityAndColorBits[0], 9u);
    EXPECT_EQ(manager.Volumes[0].JoinedHighSides, 0xFF0000FF);
    EXPECT_EQ(manager.Volumes[0].JoinedLowSides, 0xFFFF7F00);
}
