#pragma once

#include "core/class_ids.h"

struct SGpuCompiledProgram;

// Whoever draws, as the engine sees it: it hears what changed, compiles programs and tells what its device can do.
// There is one at most, and none in this program.
class CPlugRenderer {
public:
    enum ECap : u32 { kDepthShadows = 0x40, kFilteredShadows = 0x80, kLightMaps = 0x200 };
    struct SDevice {
        u32 Caps = 0;
        u64 VideoMemory = 0; // in bytes
        u32 MaxTextureSize = 0;
    };

    static CPlugRenderer* Get() { return s_Instance; }
    static void TellChanged(CPlug& resource)
    {
        if (s_Instance) s_Instance->OnChanged(resource);
    }

    // Visuals and vertex streams keep a mark besides, and tell nothing more until it is cleared; bitmaps tell each
    // time.
    virtual void OnChanged(CPlug& resource) = 0;
    virtual bool Compile(const CPlugFileGPU& file, SGpuCompiledProgram* result) = 0; // false: the text is faulty
    virtual SDevice GetDevice() const = 0;

protected:
    CPlugRenderer() { s_Instance = this; }
    ~CPlugRenderer() { s_Instance = nullptr; }

private:
    static inline CPlugRenderer* s_Instance = nullptr;
};
