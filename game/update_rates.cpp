/*
 * Finds the band of a distance, and takes over new rates with zero periods and divisors raised to
 * 1.
 */
#include "game/update_rates.h"

#include <algorithm>

u32 SNetUpdateRateSet::GetBand(float squaredDistance) const
{
    // A distance equal to a limit belongs to the next band. NaN is below no limit, so it gets the
    // last band, 3.
    u32 band = 0;
    while (band + 1 < kBandCount && !(squaredDistance < DistSq[band])) ++band;
    return band;
}

static SNetUpdateRateSet WithoutZeros(SNetUpdateRateSet set)
{
    for (auto* numbers : { &set.Period, &set.UrgencyDivisor })
        for (u32& number : *numbers) number = std::max(number, 1u);
    return set;
}

void SNetUpdateRates::ApplyUpdateRateSettings(const SNetUpdateRateSettings& settings)
{
    LanSet = WithoutZeros(settings.LanSet);
    InternetSet = WithoutZeros(settings.InternetSet);
    if (settings.ReplacesStateSendTimes) {
        StateSendPeriod = std::max(settings.StateSendPeriod, 1u);
        StateSendCatchUp = settings.StateSendCatchUp ? settings.StateSendCatchUp : 100;
    }
    if (settings.UploadStepPeriod) UploadStepPeriod = settings.UploadStepPeriod;
}
