#include "game/play_actions.h"

#include "input/bindings_config.h"

#include <gtest/gtest.h>

static u32 CountActions(const CInputBindingsConfig& config)
{
    u32 count = 0;
    while (config.GetAction(count)) ++count;
    return count;
}

TEST(PlayActions, AreRegisteredOnce)
{
    const CMwNodRef<CInputBindingsConfig> config = new CInputBindingsConfig;
    AddPlayButtons(*config);
    AddPlayButtons(*config);
    EXPECT_EQ(CountActions(*config), 20u);
    AddPlayAxes(*config);
    EXPECT_EQ(CountActions(*config), 22u);
    EXPECT_EQ(config->GetAction(7), PlayAction("Chat"));
    EXPECT_EQ(PlayAction("Camera free")->ObjectIndex, 20);
    EXPECT_EQ(PlayAction("_CameraYAxis")->ObjectIndex, 0x102);
    EXPECT_EQ(PlayAction("_CameraYAxis")->Kind, EInputValueKind::RelativeAxis);
}

TEST(PlayActions, ThoseOfTheParentStay)
{
    const SInputDesc other = { .Name = "Snapshot", .DeviceIndex = 0, .ObjectIndex = 7 };
    const CMwNodRef<CInputBindingsConfig> config = new CInputBindingsConfig;
    config->Parent = new CInputBindingsConfig;
    config->Parent->AddAction(&other);
    AddPlayButtons(*config);
    EXPECT_EQ(CountActions(*config), 19u);
    EXPECT_EQ(config->GetAction(6), PlayAction("Chat"));
}
