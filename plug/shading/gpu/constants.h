#pragma once

#include "platform/types.h"

#include <optional>
#include <string_view>

// What the engine can put into the registers of a GPU program: matrices, lights, fog and so on.
enum class EGpuConstant : u32 {
#define GPU_CONSTANT(name, registerCount) name,
#include "plug/shading/gpu/constants.inc"
#undef GPU_CONSTANT
    Count
};

std::optional<EGpuConstant> FindGpuConstant(std::string_view name);
std::string_view GetGpuConstantName(EGpuConstant constant);
u32 GetGpuConstantRegisterCount(EGpuConstant constant); // a register holds four reals
// Whether each program says for itself how many registers it gives to the constant.
bool HasVariableSize(EGpuConstant constant);
