#pragma once

#include "core/text/text.h"

// What is known of the graphics adapter. This program draws nothing and looks for no adapter, so the record stays that
// of a machine without one. Code that chooses defaults by it must work without an adapter.
struct SGraphicsAdapter {
    struct SMode {
        u32 Width, Height;
    };

    CFastStringInt Error; // why there is no adapter
    u32 VendorId = 0, DeviceId = 0;
    u64 DriverVersion = 0;       // four numbers of 16 bits, the first one in the highest bits
    u32 ShaderLevel = 0;         // 0 to 5
    u32 VertexShaderVersion = 0; // 0: the processor runs the vertex shaders
    u32 VideoMemoryMB = 0, SharedMemoryMB = 0;
    CFastString Description;
    u32 DesktopWidth = 0, DesktopHeight = 0, DesktopBytesPerPixel = 0;
    bool HasDxt = false, HasHalfFloatVertexTextures = false;
    u32 LinkedGpuCount = 1;
    std::vector<SMode> Modes; // ordered by width

    // Measured speeds: calculations for vertices, calculations for pixels, bytes written, and anisotropic filtering at
    // the levels 1, 2, 4, 8 and 16.
    static constexpr u32 kSpeedCount = 8;
    bool HasSpeeds = false;
    float Speeds[kSpeedCount] = {};
};
inline SGraphicsAdapter GraphicsAdapter;

void DetectGraphicsAdapter();
