#pragma once

#include "platform/types.h"

#include <span>
#include <vector>

// Ranks items by a key. Items with equal keys keep the order that Ranks has from the last sorting, if the last sorting
// had as many items. To sort by several keys, therefore sort by the least important key first. Before other items are
// sorted, clear Ranks.
class CFastRadixSort {
public:
    void SortNat32(std::span<const u32> keys);
    void SortIntegers(std::span<const s32> keys);
    void SortReals(std::span<const float> keys);

    std::vector<u32> Ranks; // indices of the keys, the lowest key first

private:
    void SortBits(std::vector<u32> keys);
};
