/*
 * Checks that names, numbers and register counts of the constants agree in both directions, and
 * pins some numbers so that a change of order in constants.inc shows up.
 */
#include "plug/shading/gpu/constants.h"

#include <gtest/gtest.h>

TEST(GpuConstants, EachIsFoundByItsName)
{
    // This total and the sum below follow constants.inc: one more constant with 4 registers makes
    // them 328 and 1038.
    ASSERT_EQ(u32(EGpuConstant::Count), 327u);
    u32 registerCount = 0;
    for (u32 i = 0; i < u32(EGpuConstant::Count); ++i) {
        EXPECT_EQ(FindGpuConstant(GetGpuConstantName(EGpuConstant(i))), EGpuConstant(i));
        registerCount += GetGpuConstantRegisterCount(EGpuConstant(i));
    }
    EXPECT_EQ(registerCount, 1034u);
    // The search heeds case, as the constant is named FogRGB.
    EXPECT_FALSE(FindGpuConstant("fogrgb"));
}

// The number of a constant is its place in constants.inc, so a new one belongs at the end.
TEST(GpuConstants, KeepTheirNumbers)
{
    const struct {
        const char* Name;
        u32 Number, RegisterCount;
    } cases[] = {
        { "VisualPrCamera", 0, 4 },      { "BonesToVisuals", 35, 135 },       { "FogRGB", 127, 1 },
        { "CorpusToLightGenP", 227, 2 }, { "HorizontalTangentVinW", 235, 1 }, { "P3LmBumpTxTyTz", 326, 1 },
    };
    for (const auto& [name, number, registerCount] : cases) {
        EXPECT_EQ(FindGpuConstant(name), EGpuConstant(number)) << name;
        EXPECT_EQ(GetGpuConstantRegisterCount(EGpuConstant(number)), registerCount) << name;
    }
}
