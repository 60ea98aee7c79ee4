/*
 * Runs frames with and without a scene engine to check that the time of day is updated only while
 * the engine exists.
 */
#include "scene/engine.h"

#include "core/commands/cmd_buffer_core.h"
#include "curve/input_values.h"

#include <gtest/gtest.h>

TEST(SceneEngine, TellsTheTimeOfDayInEveryFrame)
{
    const CMwNodRef<CMwCmdBufferCore> core = CMwCmdBufferCore::CreateGlobal();
    core->IsEnabled = true;
    const auto getAfterFrame = [&] {
        float& value = *FindFuncInputValue(CMwId("LocalDayTime"));
        // The clock never gives -1, so a value that is still -1 shows that no update ran.
        value = -1;
        core->Frame();
        return value;
    };
    {
        CSceneEngine engine;
        engine.OnRegistered();
        for (int i = 0; i < 2; ++i) {
            const float time = getAfterFrame();
            EXPECT_TRUE(time >= 0 && time < 1) << time;
        }
    }
    EXPECT_EQ(getAfterFrame(), -1) << "there is no engine any more";
}
