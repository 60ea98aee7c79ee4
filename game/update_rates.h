#pragma once

#include "platform/types.h"

#include <array>

// How often and how urgently a server sends the state of one player to another player: the farther apart they are, the
// less. The distances are divided into bands.
struct SNetUpdateRateSet {
    static constexpr u32 kBandCount = 4;

    u32 GetBand(float squaredDistance) const;
    bool operator==(const SNetUpdateRateSet&) const = default;

    std::array<float, kBandCount> DistSq = {}; // the squared distance at which each band ends; the last band has no end
    std::array<u32, kBandCount> Period = { 50, 100, 200, 500 }; // in milliseconds
    // For each band: the urgency of sending a state is divided by this number.
    std::array<u32, kBandCount> UrgencyDivisor = { 1, 2, 4, 10 };
};

// Update rates that can replace those of SNetUpdateRates. No code here sets them.
struct SNetUpdateRateSettings {
    SNetUpdateRateSet LanSet, InternetSet;
    bool ReplacesStateSendTimes = false;
    u32 StateSendPeriod = 0, StateSendCatchUp = 0;
    u32 UploadStepPeriod = 0; // 0: unchanged
};

struct SNetUpdateRates {
    // The new LanSet and InternetSet only take effect at the next call of SelectUpdateRateSet, which copies one of them
    // to `Active`.
    void ApplyUpdateRateSettings(const SNetUpdateRateSettings& settings);
    void SelectUpdateRateSet(u32 number) { Active = number == 1 ? LanSet : InternetSet; }

    SNetUpdateRateSet LanSet = { { 100000, 500000, 1000000, 50000000 } },
                      InternetSet = { { 2000, 10000, 100000, 1000000 } };
    SNetUpdateRateSet Active = InternetSet;
    u32 StateSendPeriod = 10; // in milliseconds
    // A client checks every `StateSendPeriod` whether to send its state. After a late check, the next one comes
    // earlier, but by less than `StateSendCatchUp`, in ms.
    u32 StateSendCatchUp = 100;
    u32 UploadStepPeriod = 50;
};
inline SNetUpdateRates g_NetUpdateRates; // the rates that the whole program uses
