#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "system/fid_parameters.h"

// What shaders, their passes and their programs can be told while they are loaded.

std::vector<u32> GetLoadParameterClasses(u8 kind); // that read it

template <u8 kind, class V> struct SPlugLoadParameter : CSystemFidParameters::SParam {
    static constexpr u8 kKind = kind;
    SPlugLoadParameter(CMwId name, V value)
        : SParam(kind, name.Value, GetLoadParameterClasses(kind)), Value(std::move(value))
    {
    }

    bool IsDefault() const override { return Value == V(); }
    bool HasSameValue(const SParam& other) const override
    {
        return Value == static_cast<const SPlugLoadParameter&>(other).Value;
    }

    const V Value;
};

// Which flags of a shader are replaced, and by what.
struct SPlugShaderFlagChanges {
    static constexpr u32 kNone = 1u << 31;

    u32 Override = kNone | 0x01FC0000, Override2 = 0x7F00;
    u16 VIdMask = 0, VIdValue = 0;
    u32 RenderFlags = 0, RenderFlags2 = 0;

    bool operator==(const SPlugShaderFlagChanges& other) const;
};
// Values for a parameter of the programs.
struct SPlugGpuFxValues {
    u32 ComponentCount = 1;
    CFastBuffer<GmVec4> Values;
    bool operator==(const SPlugGpuFxValues&) const = default;
};

using SPlugParamBitmap = SPlugLoadParameter<0, CMwNodRef<CSystemFid>>; // in place of that of a sampler
using SPlugGpuParamSkipSampler = SPlugLoadParameter<3, bool>;
using SPlugParamShaderFlags = SPlugLoadParameter<4, SPlugShaderFlagChanges>;
using SPlugGpuParamSkipInProgram = SPlugLoadParameter<5, bool>;
using SPlugParamFuncShaders = SPlugLoadParameter<7, std::vector<CMwNodRef<CSystemFid>>>;
using SPlugParamGpuFx = SPlugLoadParameter<8, SPlugGpuFxValues>;
using SPlugGpuParamDefineNatural = SPlugLoadParameter<9, u32>; // a name in the program's text; 0 leaves it as it is

// The rest of the engine asks to leave out a sampler by a named value.
struct SPlugSkipId {
    const char *Id, *Sampler;
};
inline constexpr SPlugSkipId kSkipIds[] = {
    { "Skip_PreLightGen", "PreLightGen" }, { "Skip_PreLightGenTyTz", "PreLightGenTyTz" },
    { "Skip_LightIndex", "LM_LIndex" },    { "Skip_LightFromMap", "LightFromMap" },
    { "Skip_DirtMarks", "DirtMarks" },     { "Skip_CarDamage", "CarDamage" },
    { "Skip_SkelIndex", "SkelIndex" },
};

// From the named values to what loaders understand.
template <class Skip>
void TranslateSkipIdsToSkipSamplers(const CSystemFidParameters& source, CSystemFidParameters& destination)
{
    for (const auto& [id, sampler] : kSkipIds)
        if (source.GetIdParamValue(CMwId(id))) destination.SetParam(Skip(CMwId(sampler), true));
}

// And back: what a file was loaded without, unless its user asks for that himself, is asked for again next time.
template <class Skip>
void RecordSkipIdsFromProgramParams(const CSystemFidParameters& ofFile, const CSystemFidParameters& asked,
                                    CSystemFidParameters& used)
{
    for (const auto& [id, sampler] : kSkipIds) {
        const u64 key = CMwId(sampler).Value;
        const Skip* skip = asked.GetParam<Skip>(key) ? nullptr : ofFile.GetParam<Skip>(key);
        if (skip) used.SetParam(CSystemFidParameters::SParam_Id(CMwId(id), skip->Value));
    }
}
