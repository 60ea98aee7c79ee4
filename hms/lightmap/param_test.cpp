/*
 * Checks how load parameters and the available targets decide the switches and sample counts of a
 * light map, and which parameters are noted as used.
 */
#include "hms/lightmap/param.h"

#include "system/fid_parameters.h"

#include <gtest/gtest.h>

using SParam_Id = CSystemFidParameters::SParam_Id;

TEST(LightMapParam, SampleCountsFollowTheTargetsAndTheNight)
{
    const struct {
        bool ThreeTargets, IsNight, AsRedGreen;
        u32 Ambient, Directional, Point;
    } cases[] = {
        { false, false, true, 256, 64, 1 },
        { false, true, false, 1, 25, 25 },
        { true, false, false, 256, 64, 25 },
        { true, true, false, 256, 64, 25 },
    };
    // With a single target, day stores two occlusion values and needs one point sample, while
    // night is lit by lamps and needs one ambient sample. With three targets the night changes
    // none of these numbers.
    for (const auto& [threeTargets, isNight, asRedGreen, ambient, directional, point] : cases) {
        CSystemFidParameters source, used;
        source.SetParam(SParam_Id(CMwId("IsNight"), isNight));
        CHmsLightMapParam param;
        param.OnlyIndirectDir0Mode = CHmsLightMapParam::kByDay;
        param.SetFromLoadParameters(source, used, threeTargets, false);
        EXPECT_EQ(std::tie(param.AmbDirOccAsRedGreen, param.LAmbQ, param.LDirQ, param.LPntQ),
                  std::tie(asRedGreen, ambient, directional, point));
        EXPECT_EQ(param.SkipTyTz, !threeTargets);
        EXPECT_EQ(param.IsOnlyIndirectDir0(), !isNight);
        EXPECT_EQ(used.GetIdParamValue(CMwId("IsNight")), isNight);
    }
}

TEST(LightMapParam, DependsOnSkipParametersOnlyIfItHasTheTargets)
{
    const CMwId skipTyTz("Skip_PreLightGenTyTz"), skipIndex("Skip_LightIndex");
    CSystemFidParameters skipping;
    for (CMwId id : { skipTyTz, skipIndex }) skipping.SetParam(SParam_Id(id, 1));
    CHmsLightMapParam param;
    for (bool hasThem : { false, true }) {
        // Starts empty in each pass, so that it shows only what this call has read.
        CSystemFidParameters used;
        param.SetFromLoadParameters(skipping, used, hasThem, hasThem);
        EXPECT_TRUE(param.IsBump && param.SkipTyTz && !param.ComputeLightIndex);
        // Without the targets, the conditions are settled before the skip parameter is looked up,
        // so it is not noted as used.
        for (CMwId id : { skipTyTz, skipIndex }) EXPECT_EQ(used.GetIdParamValue(id), hasThem);
    }
    CSystemFidParameters none, used;
    param.SetFromLoadParameters(none, used, true, true);
    // An absent parameter reads as zero, which means not to skip.
    EXPECT_TRUE(param.ComputeLightIndex);
}

TEST(LightMapParam, LowQualitiesTakeFewerAmbientSamples)
{
    CHmsLightMapParam param;
    // An odd number shows that halving rounds up: (33 + 1) / 2 = 17.
    param.LAmbQ = 33;
    for (u32 quality = 0; u32 count : { 1, 17, 33, 33, 33, 17 })
        EXPECT_EQ(param.GetAmbientSampleCount(EHmsLightMapQuality(quality++)), count);
}
