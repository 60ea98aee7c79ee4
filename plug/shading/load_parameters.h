#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "system/fid_parameters.h"

// Parameters that can be given to shaders, their passes, samplers and programs while they are loaded.

// the classes to which parameters of this kind apply; empty: all of them
std::vector<u32> GetLoadParameterClasses(u8 kind);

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
    // Bits of Override. Most say that the flag of the same name is replaced by its value in RenderFlags or
    // RenderFlags2.
    enum EOverride : u32 {
        kVIds = 1 << 0,
        kShadowDepthBiasExtra = 1 << 1, // sets the shader's flag of this name; without this bit, the flag is cleared
        kIsDoubleSided = 1 << 2,
        kIsFogEyeZEnable = 1 << 3,
        kShadowRecvGrps = 1 << 4,
        kUnnamed = 1 << 5,
        kTransTreeMip = 1 << 6,
        kAlpha01SoftEdges = 1 << 7,
        kAlphaTest = 1 << 8,
        kShadowCasterDisable = 1 << 9,
        kAdditiveBlend = 3 << 26,
        kSortIndex = 1 << 28,
        kIsInsideTunnel = 1 << 29, // sets the shader's flag of this name; without this bit, the flag is cleared
        kNone = 1u << 31,
    };

    bool IsSet() const { return !(Override & kNone); }
    bool Has(EOverride change) const { return IsSet() && Override & change; }
    u32 GetAlphaRef() const { return Override >> 10 & 0xFF; }
    u32 GetStoredState() const { return (Override >> 18 & 0xFF) | (Override2 & 0x7FFF) << 8; }

    u32 Override = kNone | 0x01FC0000, Override2 = 0x7F00;
    u16 VIdMask = 0, VIdValue = 0;
    u32 RenderFlags = 0, RenderFlags2 = 0;

    bool operator==(const SPlugShaderFlagChanges& other) const;
};
// Values for a parameter of the GPU programs.
struct SPlugGpuFxValues {
    u32 ComponentCount = 1;
    CFastBuffer<GmVec4> Values;
    bool operator==(const SPlugGpuFxValues&) const = default;
};

using SPlugParamBitmap = SPlugLoadParameter<0, CMwNodRef<CSystemFid>>; // replaces the bitmap of a sampler
using SPlugGpuParamSkipSampler = SPlugLoadParameter<3, bool>;
using SPlugParamShaderFlags = SPlugLoadParameter<4, SPlugShaderFlagChanges>;
using SPlugParamSkipProgramSampler = SPlugLoadParameter<5, bool>;
using SPlugParamFuncShaders = SPlugLoadParameter<7, std::vector<CMwNodRef<CSystemFid>>>;
using SPlugParamGpuFx = SPlugLoadParameter<8, SPlugGpuFxValues>;
// Gives a define of the program this number, unless it is 0.
using SPlugGpuParamDefineNatural = SPlugLoadParameter<9, u32>;

// Bits in the values of the parameters "Shadow" and "Projector".
inline constexpr u32 kShadowCountMask = 0xFF, kProjectorIsDeferred = 0x400;

// Reads the parameters of a load. Also records each parameter that is read, even one that is not set, because the
// loaded object depends on it.
class CPlugParameterReader {
public:
    CPlugParameterReader(const CSystemFidParameters& source, CSystemFidParameters& used)
        : m_Source(source), m_Used(used)
    {
    }

    template <class P> auto Read(CMwId name = {})
    {
        const P* found = m_Source.GetParam<P>(name.Value);
        const P param = found ? *found : P(name, {});
        m_Used.SetParam(param);
        return param.Value;
    }
    s32 ReadNumberOrZero(std::string_view name, std::vector<u32> classIds = {});
    s32 ReadShaderNumberOrZero(std::string_view name); // for a value on which only shaders, passes and programs depend

private:
    const CSystemFidParameters& m_Source;
    CSystemFidParameters& m_Used;
};

// The named values by which the rest of the engine asks to leave out a sampler.
struct SPlugEngineSkipId {
    const char *Id, *Sampler;
};
inline constexpr SPlugEngineSkipId kEngineSkipIds[] = {
    { "Skip_PreLightGen", "PreLightGen" }, { "Skip_PreLightGenTyTz", "PreLightGenTyTz" },
    { "Skip_LightIndex", "LM_LIndex" },    { "Skip_LightFromMap", "LightFromMap" },
    { "Skip_DirtMarks", "DirtMarks" },     { "Skip_CarDamage", "CarDamage" },
    { "Skip_SkelIndex", "SkelIndex" },
};

// For each of kEngineSkipIds whose value in `source` is not 0, adds a parameter to `skips` that skips the sampler.
template <class Skip>
void TranslateSkipIdsToSkipSamplers(const CSystemFidParameters& source, CSystemFidParameters& skips)
{
    for (const auto& [id, sampler] : kEngineSkipIds)
        if (source.GetIdParamValue(CMwId(id))) skips.SetParam(Skip(CMwId(sampler), true));
}

// Does the reverse of TranslateSkipIdsToSkipSamplers, for an object that uses a loaded file. `ofFile` are the
// parameters that the file depends on. If one of them says whether a sampler of kEngineSkipIds is skipped, the object
// depends on the sampler's Id, too, so this Id is added to `used`. Leaves out samplers that the object itself has asked
// to skip (`asked`).
template <class Skip>
void RecordSkipIdsFromProgramParams(const CSystemFidParameters& ofFile, const CSystemFidParameters& asked,
                                    CSystemFidParameters& used)
{
    for (const auto& [id, sampler] : kEngineSkipIds) {
        const u64 key = CMwId(sampler).Value;
        const Skip* skip = asked.GetParam<Skip>(key) ? nullptr : ofFile.GetParam<Skip>(key);
        if (skip) used.SetParam(CSystemFidParameters::SParam_Id(CMwId(id), skip->Value));
    }
}
