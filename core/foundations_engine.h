#pragma once

#include "core/commands/cmd_buffer_core.h"
#include "core/engine.h"

// The engine that comes first and goes last, because it runs the commands of all others.
class CMwFoundationsEngine : public CMwEngine {
public:
    CMwFoundationsEngine() : CMwEngine(0x01) {}

private:
    const CMwNodRef<CMwCmdBufferCore> m_Commands = CMwCmdBufferCore::CreateGlobal();
};
