#pragma once

#include "core/class_registry.h"
#include "core/engine.h"
#include "core/id.h"
#include "hms/config.h"

// The engine of the scene graph: zones, and what is seen, lit and heard in them.
class CHmsEngine : public CMwEngine {
public:
    CHmsEngine() : CMwEngine(0x06) { Config->OnCreate(); }

    // The ids that its classes once had are for files alone.
    CMwNod* CreateByClassId(u32 classId) const override
    {
        return RemapLegacyClassId(classId) == classId ? CMwEngine::CreateByClassId(classId) : nullptr;
    }

    static constexpr const char* kPackedVisualName = "PackedVisual"; // of meshes that are put together from others
    const CMwId PackedVisualId{ kPackedVisualName };
    const CMwNodRef<CHmsConfig> Config = new CHmsConfig; // for viewports that are given no other
};
