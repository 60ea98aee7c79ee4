#pragma once

#include "platform/types.h"

#include <span>
#include <vector>

// Ranks items by a key. Items with equal keys stay in the order that Ranks has from the sorting before, if that one had
// as many items. To sort by several keys, therefore sort once by each key, the least important one first. Clear Ranks
// before you sort other items, because the former order means nothing for them.
class CFastRadixSort {
public:
    void SortNat32(std::span<const u32> keys);
    void SortIntegers(std::span<const s32> keys);
    void SortReals(std::span<const float> keys);

    std::vector<u32> Ranks; // indices of the keys, the lowest key first

private:
    void SortBits(std::vector<u32> keys);
};
