/*
 * Reads the times from the global CMwCmdBufferCore, which moves them on in each enabled frame.
 */
#include "core/commands/clock.h"

#include "core/commands/cmd_buffer_core.h"

u32 MwGetTime(EMwClock clock)
{
    const CMwCmdBufferCore* const core = CMwCmdBufferCore::s_Instance;
    if (!core) return 0;
    if (clock == EMwClock::Physics) return core->SimulationTimeMs;
    return clock == EMwClock::Game ? core->GetGameTime() : core->GetComputerTime();
}
