#pragma once

#include "core/class_registry.h"
#include "core/engine.h"
#include "core/id.h"
#include "hms/config.h"

// The engine of the scene graph: zones, and what is seen, lit and heard in them.
class CHmsEngine : public CMwEngine {
public:
    CHmsEngine() : CMwEngine(0x06) { Config->OnCreate(); }

    // Returns null for the ids that classes had formerly, because only files may still use those.
    CMwNod* CreateByClassId(u32 classId) const override
    {
        return RemapLegacyClassId(classId) == classId ? CMwEngine::CreateByClassId(classId) : nullptr;
    }

    static constexpr const char* kPackedVisualName = "PackedVisual"; // the name of meshes that are merged from others
    const CMwId PackedVisualId{ kPackedVisualName };
    // the config that a viewport gets when it no longer uses the config of a scene
    const CMwNodRef<CHmsConfig> Config = new CHmsConfig;
};
