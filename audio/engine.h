#pragma once

#include "audio/port.h"
#include "core/engine.h"

// Owns the CAudioPort, which plays all sounds of the program.
class CAudioEngine : public CMwEngine {
public:
    CAudioEngine() : CMwEngine(0x10) {}
    void Shutdown() override { Port = {}; }

    // Returns null in programs without sound, such as TavokImporter. A computer without sound has a silent port.
    static CAudioPort* GetPort()
    {
        const CMwEngineMain* const engines = CMwEngineMain::s_Instance;
        const CAudioEngine* const engine = engines ? static_cast<CAudioEngine*>(engines->GetEngine(0x10)) : nullptr;
        return engine ? engine->Port.Get() : nullptr;
    }

    // Keeps the samples of a sound in memory as long as the result is kept, so that the sound starts without a delay.
    // Returns null without a sound or a port.
    static std::shared_ptr<CPlugSound> KeepLoaded(CPlugSound* sound);

    CMwNodRef<CAudioPort> Port;
};
