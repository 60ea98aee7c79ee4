#pragma once

#include "core/engine.h"
#include "core/id.h"

class CHmsEngine : public CMwEngine {
public:
    CHmsEngine() : CMwEngine(0x06) {}

    const CMwId PackedVisualId{ "PackedVisual" }; // the name of meshes that are put together from others
};
