/*
 * Stands in for a rendering engine: it lists changed resources, leaves compiling to a function
 * that a test supplies, and reports a device that the test can alter.
 */
#pragma once

#include "plug/renderer.h"

#include <vector>

// Notes which resources have changed, and answers as a test wants.
struct CRecordingRenderer final : CPlugRenderer {
    using FCompiler = bool (*)(const CPlugFileGPU& file, SGpuCompiledProgram* result);
    explicit CRecordingRenderer(FCompiler compiler = nullptr) : Compiler(compiler) {}

    void OnChanged(CPlug& resource) override { Changed.push_back(&resource); }
    bool Compile(const CPlugFileGPU& file, SGpuCompiledProgram* result) override
    {
        // Without a compiler each request fails and `result` stays untouched.
        return Compiler && Compiler(file, result);
    }
    SDevice GetDevice() const override { return Device; }

    FCompiler Compiler;
    SDevice Device{ .Caps = kLightMaps | kDepthShadows, .VideoMemory = 1 << 30, .MaxTextureSize = 4096 };
    std::vector<const CPlug*> Changed;
};
