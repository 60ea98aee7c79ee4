#pragma once

#include "core/engine.h"
#include "input/port.h"

// Owns the port through which the program hears its user.
class CInputEngine : public CMwEngine {
public:
    CInputEngine() : CMwEngine(0x13) {}
    void Shutdown() override { Port = {}; }

    // Null where nobody listens: on servers, and while assets are imported.
    static CInputPort* GetPort()
    {
        const CMwEngineMain* const engines = CMwEngineMain::s_Instance;
        const CInputEngine* const engine = engines ? static_cast<CInputEngine*>(engines->GetEngine(0x13)) : nullptr;
        return engine ? engine->Port.Get() : nullptr;
    }

    CMwNodRef<CInputPort> Port;
};
