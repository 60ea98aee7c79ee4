#pragma once

#include "hms/visual_id.h"
#include "plug/shading/shader.h"
#include "system/fid_parameters.h"

#include <optional>
#include <unordered_map>

class CHmsLightMap;

// The parts of the number by which the shader of a pass is chosen.
enum EHmsPass : u32 {
    kPassAmbient,
    kPassSun,
    kPassSunAsOcclusion,
    kPassSpot,
    kPassBall,
    kPassPeel,
    kPassIndirect,
    kPassSeveralLights,
    kPassShBlocks, // the scenery, as spherical harmonics; no code here draws this pass
    kPassShIndirect,

    kPassKindMask = 0xF,
    kPassLayerShift = 4, // the layer of texture coordinates, in two bits
    kPassWithAccumulation = 1 << 6,
    kPassWithoutGamma = 1 << 7,
    // If the target is one of the three directional ones, one of these two flags is set: kPassComputedNormals if the
    // shader must compute the normals of the surface, otherwise kPassDirectional.
    kPassDirectional = 1 << 8,
    kPassComputedNormals = 1 << 9,
    kPassHyperbolic = 1 << 10, // for lamps whose light fades by GxLightBall::HyperNorm2
    kPassCoefShift = 11,       // from this bit on: the coefficient of the harmonics, in six bits
    kPassWeightsOnly = 1 << 17,
    kPassCubeShadow = 1 << 18,
};

SHmsVIdFilter GetLitFilter(); // selects the scenery that has baked light

constexpr u32 PassFlag(EHmsPass flag, bool isSet) { return isSet ? u32(flag) : 0; }

// Loads each shader once, from the files that the light map names.
class CHmsPassShaders {
public:
    explicit CHmsPassShaders(CHmsLightMap& map) : m_Map(map) {}

    struct SSource {
        CMwNodRef<CSystemFid> File; // null if there is no shader for the pass
        CSystemFidParameters Parameters = CSystemFidParameters();
        // true: `File` serves passes with and without kPassWithAccumulation; false: these have different files
        bool ServesAllBlendsIntoTarget = false;
    };
    SSource GetSource(u32 key) const;
    CPlugShader* Get(u32 key);
    // Returns the shader for a coefficient of the harmonics of sprites and probes.
    CPlugShader* GetForCoef(bool isIndirect, u32 coef);
    // Returns the key of the shader for a surface of the scenery, or none if the pass leaves the surface out.
    std::optional<u32> GetKeyFor(const CPlugShader& surface, u32 key) const;
    CPlugShader* GetFor(const CPlugShader& surface, u32 key)
    {
        const std::optional<u32> own = GetKeyFor(surface, key);
        return own ? Get(*own) : nullptr;
    }

private:
    CMwNodRef<CPlugShader> Load(u32 key);
    bool UseShaderBitmapsAsTargets(CPlugShader& shader, u32 key);

    CHmsLightMap& m_Map;
    std::unordered_map<u32, CMwNodRef<CPlugShader>> m_Shaders, m_CoefShaders;
};
