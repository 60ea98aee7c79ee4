/*
 * Checks the band limits, and which of the new settings apply at once, later or not at all.
 */
#include "game/update_rates.h"

#include <gtest/gtest.h>

TEST(UpdateRates, BandsFollowTheDistance)
{
    const SNetUpdateRates rates;
    // 100000 lies exactly on the first limit and so belongs to band 1. 60000000 is beyond the last
    // number, 50000000, but stays in band 3.
    const std::pair<float, u32> cases[] = { { 99999, 0 }, { 100000, 1 }, { 999999, 2 }, { 60000000, 3 } };
    for (const auto& [distance, band] : cases) EXPECT_EQ(rates.LanSet.GetBand(distance), band) << distance;
    EXPECT_EQ(rates.Active, rates.InternetSet);
}

TEST(UpdateRates, NewSettingsApplyWhenARateSetIsSelected)
{
    SNetUpdateRates rates;
    const SNetUpdateRateSet before = rates.Active;
    // ReplacesStateSendTimes stays false, so the 77 and 88 must have no effect.
    SNetUpdateRateSettings settings = { .StateSendPeriod = 77, .StateSendCatchUp = 88 };
    settings.LanSet = { { 1, 2, 3, 4 }, { 0, 20, 30, 40 }, { 1, 0, 3, 4 } };
    settings.InternetSet = { { 5, 6, 7, 8 } };
    rates.ApplyUpdateRateSettings(settings);
    EXPECT_EQ(rates.StateSendPeriod, 10u);
    EXPECT_EQ(rates.UploadStepPeriod, 50u);
    EXPECT_EQ(rates.Active, before);
    rates.SelectUpdateRateSet(1);
    EXPECT_EQ(rates.Active.Period[0] + rates.Active.UrgencyDivisor[1], 2u); // periods and divisors of 0 have become 1
    rates.SelectUpdateRateSet(2);
    EXPECT_EQ(rates.Active, settings.InternetSet);
}
