#pragma once

#include "core/class_ids.h"

struct SGpuCompiledProgram;

// The interface to a renderer. The engine tells it which resources have changed, lets it compile GPU programs, and asks
// what its device can do. There is at most one renderer, and this program has none.
class CPlugRenderer {
public:
    enum ECap : u32 { kDepthShadows = 0x40, kFilteredShadows = 0x80, kLightMaps = 0x200 };
    struct SDevice {
        u32 Caps = 0;
        u64 VideoMemory = 0; // in bytes
        u32 MaxTextureSize = 0;
    };

    static CPlugRenderer* Get() { return s_Instance; }
    static void NotifyChanged(CPlug& resource)
    {
        if (s_Instance) s_Instance->OnChanged(resource);
    }

    // Called for most changes of bitmaps, visuals, vertex streams and shaders. Each change sets a mark in the resource,
    // which the renderer clears. While the mark is set, only bitmaps report the same change again.
    virtual void OnChanged(CPlug& resource) = 0;
    // Returns false if the program's text is faulty.
    virtual bool Compile(const CPlugFileGPU& file, SGpuCompiledProgram* result) = 0;
    virtual SDevice GetDevice() const = 0;

protected:
    CPlugRenderer() { s_Instance = this; }
    ~CPlugRenderer() { s_Instance = nullptr; }

private:
    static inline CPlugRenderer* s_Instance = nullptr;
};
