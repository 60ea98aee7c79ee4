/*
 * Checks the basis by integrating products of its functions over the sphere and by comparing
 * single values with known ones. The factors for each band are compared with fixed numbers, and
 * the coefficients go through a save and a load. No state is shared between the tests.
 */
#include "plug/geometry/spherical_harmonics.h"

#include "core/log.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"

#include <cmath>

TEST(SphericalHarmonics, TheBasisIsOrthonormal)
{
    // The heights and weights of Gauss points along z. With even steps around the z axis, sums over the points are
    // exact integrals of the product of any two functions of the bands 0 to 5.
    constexpr double kPoints[][2] = {
        { 0.1252334085114689, 0.2491470458134028 }, { 0.3678314989981802, 0.2334925365383548 },
        { 0.5873179542866175, 0.2031674267230659 }, { 0.7699026741943047, 0.1600783285433462 },
        { 0.9041172563704749, 0.1069393259953184 }, { 0.9815606342467192, 0.0471753363865118 }
    };
    // A product of two functions turns at most 10 times around the axis, so 24 even steps cancel
    // everything that depends on the angle.
    constexpr u32 kSteps = 24;
    double products[36][36] = {};
    for (const auto& [height, weight] : kPoints)
        for (u32 i = 0; i < 2 * kSteps; ++i) {
            const double z = i < kSteps ? height : -height, angle = 2 * M_PI * (i % kSteps) / kSteps;
            const double radius = std::sqrt(1 - z * z);
            // ShEvalBasis cuts the 9 to kShMaxBandCount, which is 6, so all 36 values are filled.
            const SShBasis basis =
                ShEvalBasis(9, { float(radius * std::cos(angle)), float(radius * std::sin(angle)), float(z) });
            for (u32 a = 0; a < 36; ++a)
                for (u32 b = 0; b < 36; ++b) products[a][b] += weight * 2 * M_PI / kSteps * basis[a] * basis[b];
        }
    for (u32 a = 0; a < 36; ++a)
        for (u32 b = 0; b < 36; ++b) EXPECT_NEAR(products[a][b], a == b, 1e-6) << a << ' ' << b;
}

TEST(SphericalHarmonics, BasisHasTheExpectedSignsAndOrder)
{
    // With y = 0 the functions of negative m vanish: indices 1, 4 and 5. Odd m brings a minus
    // sign, so index 3 is -0.488603 * 0.6.
    const float expected[] = { 0.282095f, 0, 0.390882f, -0.293162f, 0, 0, 0.29016f, -0.524423f, 0.196659f };
    const SShBasis basis = ShEvalBasis(3, { 0.6f, 0, 0.8f });
    for (u32 i = 0; i < 36; ++i) EXPECT_NEAR(basis[i], i < 9 ? expected[i] : 0, 1e-6f) << i;

    // Compares one function of each of the bands 3 to 5 with its formula.
    const float x = 0.48f, y = 0.6f, z = 0.64f, root = std::sqrt(kPi);
    const SShBasis all = ShEvalBasis(6, { x, y, z });
    // Function m of band l is at l * (l + 1) + m, so 9 is l = 3, m = -3; 18 is l = 4, m = -2; 31
    // is l = 5, m = 1.
    EXPECT_NEAR(all[9], -std::sqrt(70.f) * y * (3 * x * x - y * y) / (8 * root), 1e-6f);
    EXPECT_NEAR(all[18], 3 * std::sqrt(5.f) * x * y * (7 * z * z - 1) / (4 * root), 1e-6f);
    EXPECT_NEAR(all[31], -std::sqrt(165.f) * x * (21 * z * z * z * z - 14 * z * z + 1) / (16 * root), 1e-6f);
}

TEST(SphericalHarmonics, CosineAndWindowFactorsDependOnTheBand)
{
    for (const auto& [index, band] : { std::pair(0u, 0u), { 1, 1 }, { 3, 1 }, { 4, 2 }, { 8, 2 }, { 9, 3 } })
        EXPECT_EQ(ShBandOfIndex(index), band);
    EXPECT_FLOAT_EQ(ShCosineLobeFactor(24), -1.f / 24);
    EXPECT_NEAR(ShWindow(kShLanczos, 1, 3), 0.826993f, 1e-6f);
    EXPECT_NEAR(ShWindow(kShHann, 3, 3), 0, 1e-6f);
    // Sharpness 0.5 squares the ratio 1 / 2, so the angle is pi / 4 and the result is 0.5 + 0.5 *
    // 0.707107.
    EXPECT_NEAR(ShWindow(kShHann, 1, 2, 0.5f), 0.8535534f, 1e-6f);
    // Kind 3 is not in the enum. Band 0 returns before the kind is looked at, which also keeps the
    // Lanczos window from dividing 0 by 0.
    for (u32 kind = 0; kind < 4; ++kind) EXPECT_EQ(ShWindow(kind, 0, 3), 1);
    EXPECT_EQ(ShWindow(kShNoWindow, 2, 3), 1);
}

TEST(SphericalHarmonics, FilesHoldThreeChannels)
{
    const CLogCapture quiet;
    CPlugSphericalHarmonics light;
    EXPECT_EQ(ToHex(Save(light)), ToHex(Hex("00 A0 0A 09  00 00 00 00  00 00 00 00  01 DE CA FA")));
    EXPECT_TRUE(light.GetChannel(2).empty());
    light.SetBandCount(3);
    // Three bands give 9 coefficients per channel, so 18 is the first one of channel 2.
    light.Coefs[18] = 5;
    CPlugSphericalHarmonics loaded;
    ASSERT_TRUE(Load(loaded, Save(light)));
    EXPECT_EQ(loaded.GetChannel(2).size(), 9u);
    EXPECT_EQ(loaded.GetChannel(2)[0], 5);
    // The count is only checked when reading: 26 is not divisible by 3, so the load fails.
    light.Coefs.pop_back();
    EXPECT_FALSE(Load(loaded, Save(light)));
}
