/*
 * Keeps the name and register count of each constant in a table expanded from constants.inc, as
 * the enum is, so a constant's number is also its index here. The search by name walks the table,
 * while the getters index it directly.
 */
#include "plug/shading/gpu/constants.h"

namespace {

constexpr struct {
    std::string_view Name;
    u32 RegisterCount;
} kConstants[] = {
#define GPU_CONSTANT(name, registerCount) { #name, registerCount },
#include "plug/shading/gpu/constants.inc"
#undef GPU_CONSTANT
};

} // namespace

std::optional<EGpuConstant> FindGpuConstant(std::string_view name)
{
    for (u32 i = 0; i < std::size(kConstants); ++i)
        if (kConstants[i].Name == name) return EGpuConstant(i);
    return std::nullopt;
}

// Count has no entry in the table, so it must not be passed.
std::string_view GetGpuConstantName(EGpuConstant constant) { return kConstants[u32(constant)].Name; }

u32 GetGpuConstantRegisterCount(EGpuConstant constant) { return kConstants[u32(constant)].RegisterCount; }

bool HasVariableSize(EGpuConstant constant)
{
    using enum EGpuConstant;
    for (EGpuConstant variable :
         { BonesToVisuals, BonesToWorlds, SM2_InstanceData, BoEnergyByVSplits, BoBodyS1, SkCarPS0, Clouds3dInst0 })
        if (constant == variable) return true;
    return false;
}
