#pragma once

#include "core/engine.h"
#include "core/id.h"
#include "hms/config.h"

// The engine of the scene graph: zones, and what is seen, lit and heard in them.
class CHmsEngine : public CMwEngine {
public:
    CHmsEngine() : CMwEngine(0x06) { Config->OnCreate(); }

    const CMwId PackedVisualId{ "PackedVisual" };        // the name of meshes that are put together from others
    const CMwNodRef<CHmsConfig> Config = new CHmsConfig; // for viewports that are given no other
};
