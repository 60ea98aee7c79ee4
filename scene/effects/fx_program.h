#pragma once

#include "plug/shading/gpu/file_gpu.h"

// The parts of the program with which an effect draws. Build puts them together, and adds the ";" to most lines.
struct SFxProgram {
    using FLines = std::initializer_list<const char*>;

    bool IsPixel = true;
    const char* Version = "2_0";
    FLines Input = {}, Output = {};
    // The name of the position in a vertex program's output. If it is null, the program lists all inputs and outputs
    // itself.
    const char* Position = "Position";
    FLines Declarations = {};
    FLines Functions = {}; // Build adds no ";" to these lines
    FLines Body = {};
    bool HasOwnSemicolons = false;

    CMwNodRef<CPlugFileGPU> Build() const;
};
