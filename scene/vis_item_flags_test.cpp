/*
 * Checks how many shadow textures an item gets under each player shadow setting. Every case uses a
 * fresh item, and the counts 3 for local players and 5 for others differ, so a mix-up of the two
 * would show.
 */
#include "scene/vis_item_flags.h"

#include "system/config/config.h"

#include <gtest/gtest.h>

// The settings may allow the shadows of no player, of local players, or of all.
TEST(SceneVisItemFlags, ShadowsFollowThePlayerShadowSetting)
{
    const struct {
        u32 Setting;
        bool HasShadow, IsLocalPlayer;
        u32 Count;
    } cases[] = {
        { 0, true, true, 0 }, { 1, true, true, 3 },  { 1, true, false, 0 },
        { 2, true, true, 3 }, { 2, true, false, 5 }, { 2, false, true, 0 },
    };
    CSystemConfig config;
    for (const auto& [setting, hasShadow, isLocalPlayer, count] : cases) {
        SCOPED_TRACE(testing::Message() << setting << hasShadow << isLocalPlayer);
        config.PlayerShadow = setting;
        CHmsItem item;
        SSceneVisItemFlags{ .HasShadow = hasShadow, .IsLocalPlayer = isLocalPlayer }.ApplyToItem(item, { 3, 5 },
                                                                                                 config);
        EXPECT_EQ(item.Flags.CountShadowTexCasted, count);
        // Self-shadowing follows HasShadow alone: in the first case it stays on although the
        // setting brings the count to 0.
        EXPECT_EQ(item.Flags.CanSelfShadow, hasShadow);
    }
}
