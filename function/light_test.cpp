/*
 * Tests the light functions by applying them to one light at chosen positions. The calls within a
 * test build on each other, because the light and the state carry over.
 */
#include "function/light.h"

#include "gx/light.h"
#include "plug/file/block_compression.h"

#include <gtest/gtest.h>

TEST(FuncLight, ColoursComeFromAnImage)
{
    GxLight light;
    CFuncStateRef state;
    CFuncLightColor func;
    func.Image = new CPlugFileImg;
    func.Apply(0.3f, light, state);
    EXPECT_EQ(light.Color, (GmColor{ 1, 1, 1 })); // the image has no pixels yet
    SPlugImgLayout layout;
    layout.Format = EPlugImgFormat::Bgra;
    layout.NbComp = 3;
    layout.Width = 4;
    layout.Height = 1;
    // Each pixel is three bytes: blue, green, red. Position 0.3 picks the second one, 255, 0, 51,
    // so red is 51 / 255 = 0.2.
    func.Image->SetPixels(layout, { 0, 0, 0, 255, 0, 51, 0, 0, 0, 0, 0, 0 });
    func.Apply(0.3f, light, state);
    EXPECT_EQ(light.Color, (GmColor{ 0.2f, 0, 1 }));
    const CMwNodRef<CPlugFileImg> blocks = new CPlugFileImg;
    ASSERT_TRUE(CompressToBlocks(*func.Image, EPlugImgFormat::Bc1Dxt1, *blocks));
    func.Image = blocks;
    // Cleared so that the previous result can't satisfy the next check.
    light.Color = {};
    func.Apply(0.3f, light, state);
    EXPECT_NEAR(light.Color.b, 1, 0.05f);

    func.Image = nullptr;
    func.FctType = EFuncLightType::Flick;
    // The first three positions fall in steps 0, 1 and 2, and only the odd one flashes. The last
    // lies after the flashes.
    for (const auto& [x, value] : { std::pair(0.01f, 0.f), { 0.03f, 1.f }, { 0.06f, 0.f }, { 0.5f, 0.f } }) {
        func.Apply(x, light, state);
        EXPECT_EQ(light.Color.r, value) << x;
    }
}

TEST(FuncLight, FlickeringIntensityIsHeldWhileNoTimePasses)
{
    GxLight light;
    CFuncStateRef state;
    CFuncLightIntensity func;
    func.Apply(0.25f, light, state);
    EXPECT_FLOAT_EQ(light.Intensity, 1);
    func.FctType = EFuncLightType::Flick;
    func.FlickerDuration = 0;
    // Equal ends make the result independent of the random blend.
    func.Intensity0 = func.Intensity1 = 3;
    func.Apply(0.95f, light, state);
    EXPECT_FLOAT_EQ(light.Intensity, 3);
    func.Intensity0 = func.Intensity1 = 5;
    func.Apply(0.95f, light, state); // no time has passed, so the intensity is held
    EXPECT_FLOAT_EQ(light.Intensity, 3);
    func.Apply(0.05f, light, state); // a tenth of a period has passed
    EXPECT_FLOAT_EQ(light.Intensity, 5);
}
