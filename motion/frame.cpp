#include "motion/frame.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/gm/gm_real.h"

u32 GetMotionTime(EMotionClock clock)
{
    const CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance;
    if (!core) return 0;
    if (clock == EMotionClock::Physics) return core->SimulationTimeMs;
    return clock == EMotionClock::Game ? core->GetGameTime() : core->GetComputerTime();
}

u32 TruncateToMs(float ms)
{
    constexpr float kLargest = 0xFFFFFF00;
    return u32(ClampReal(ms, 0, kLargest));
}
