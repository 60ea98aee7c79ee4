/*
 * Checks that the time block is listed once for kind 5 with group 4, and not if either number
 * differs.
 */
#include "game/application/media_context.h"

#include <gtest/gtest.h>

#include <algorithm>

TEST(MediaContext, OffersTimeBlocksOnlyForClipsOutsideMaps)
{
    for (const auto& [clip, clipGroup, isOffered] : { std::tuple(5u, 4u, true), { 5u, 3u, false }, { 4u, 4u, false } })
        EXPECT_EQ(std::ranges::count(ListMediaBlockClassIds(clip, clipGroup), ClassIdOf<CGameCtnMediaBlockTime>),
                  isOffered)
            << clip << " " << clipGroup;
}
