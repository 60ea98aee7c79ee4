#pragma once

#include "core/engine.h"
#include "input/port.h"

// Owns the port that delivers the player's input.
class CInputEngine : public CMwEngine {
public:
    CInputEngine() : CMwEngine(0x13) {}
    void Shutdown() override { Port = {}; }

    // Returns null if the program reads no input, such as a server or the importer.
    static CInputPort* GetPort()
    {
        const CMwEngineMain* const engines = CMwEngineMain::s_Instance;
        const CInputEngine* const engine = engines ? static_cast<CInputEngine*>(engines->GetEngine(0x13)) : nullptr;
        return engine ? engine->Port.Get() : nullptr;
    }

    CMwNodRef<CInputPort> Port;
};
