#pragma once

#include "platform/types.h"

#include <array>

// How often the state of a player goes to the others: seldom to who is far away.
struct SNetUpdateRateSet {
    static constexpr u32 kBandCount = 4;

    u32 GetBand(float squaredDistance) const;
    bool operator==(const SNetUpdateRateSet&) const = default;

    std::array<float, kBandCount> DistSq = {};                  // the last band goes on beyond its own
    std::array<u32, kBandCount> Period = { 50, 100, 200, 500 }; // in milliseconds
    std::array<u32, kBandCount> Divisor = { 1, 2, 4, 10 };      // of a band's urgency; the first band's stays whole
};

// What the settings of a session say of it.
struct SNetUpdateRateSettings {
    SNetUpdateRateSet Set1, Set2;
    bool HasStateSend = false;
    u32 StateSendPeriod = 0, StateSendCatchUp = 0;
    u32 UploadStepPeriod = 0; // 0: as it was
};

struct SNetUpdateRates {
    void ApplyUpdateRateSettings(const SNetUpdateRateSettings& settings); // for the next choice of a set
    void SelectUpdateRateSet(u32 number) { Active = number == 1 ? Set1 : Set2; }

    SNetUpdateRateSet Set1 = { { 100000, 500000, 1000000, 50000000 } }, Set2 = { { 2000, 10000, 100000, 1000000 } };
    SNetUpdateRateSet Active = Set2;
    u32 StateSendPeriod = 10;   // in milliseconds
    u32 StateSendCatchUp = 100; // what a late client makes up for at most
    u32 UploadStepPeriod = 50;
};
inline SNetUpdateRates g_NetUpdateRates; // of the process
