/*
 * Compares BesselI0 with the standard library, and checks that NaN and an overflow to infinity end
 * its loop.
 */
#include "gx/filter_params.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(Bessel, MatchesTheStandardLibrary)
{
    for (float x : { 0.f, 0.5f, 4.f, -4.f, 20.f })
        EXPECT_NEAR(BesselI0(x) / std::cyl_bessel_i(0., std::fabs(x)), 1, 1e-5) << x;
    EXPECT_TRUE(std::isnan(BesselI0(NAN))) << "and it ends";
    EXPECT_TRUE(std::isinf(BesselI0(1000)));
}
