#include "hms/lightmap/param.h"

#include "plug/shading/load_parameters.h"

MW_CLASS_TABLE(CHmsLightMapParam) = {
    .ClassId = 0x0602B000,
    .Factory = MwNew<CHmsLightMapParam>,
};

void CHmsLightMapParam::SetFromLoadParameters(const CSystemFidParameters& source, CSystemFidParameters& used,
                                              bool hasThreeDirTargets, bool hasLightIndexMaps)
{
    CPlugParameterReader parameters(source, used);
    IsNight = parameters.ReadNumberOrZero("IsNight") != 0;
    IsBump = true;
    SkipTyTz = !hasThreeDirTargets || parameters.ReadNumberOrZero("Skip_PreLightGenTyTz") != 0;
    ComputeLightIndex = hasLightIndexMaps && parameters.ReadNumberOrZero("Skip_LightIndex") == 0;

    // A light map with a single target has no colours by day: red tells how much of the sky reaches each texel, and
    // green how much of the sun.
    AmbDirOccAsRedGreen = !hasThreeDirTargets && !IsNight;
    const bool isLitByLamps = !hasThreeDirTargets && IsNight;
    LAmbQ = isLitByLamps ? 1 : 256;
    LDirQ = isLitByLamps ? 25 : 64;
    LPntQ = AmbDirOccAsRedGreen ? 1 : 25;
}

bool CHmsLightMapParam::IsOnlyIndirectDir0() const
{
    return OnlyIndirectDir0Mode == kAlways || (OnlyIndirectDir0Mode == kByDay && !IsNight);
}

u32 CHmsLightMapParam::GetAmbientSampleCount(EHmsLightMapQuality quality) const
{
    using enum EHmsLightMapQuality;
    if (quality == VeryFast) return 1;
    return quality >= Default && quality <= Ultra ? LAmbQ : (LAmbQ + 1) / 2;
}
