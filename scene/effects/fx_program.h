#pragma once

#include "plug/shading/gpu/file_gpu.h"

// The text of a program that an effect draws with, without the frame that all programs share. Lines get their ";".
struct SFxProgram {
    using FLines = std::initializer_list<const char*>;

    bool IsPixel = true;
    const char* Version = "2_0";
    FLines Input = {}, Output = {};
    const char* Position = "Position"; // of a vertex program's output; null: it gives all of its structures itself
    FLines Declarations = {};
    FLines Functions = {}; // as they stand, and so is the body if it has its own ";"
    FLines Body = {};
    bool HasOwnSemicolons = false;

    CMwNodRef<CPlugFileGPU> Build() const;
};
