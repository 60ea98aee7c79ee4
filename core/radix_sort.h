#pragma once

#include "platform/types.h"

#include <span>
#include <vector>

// Ranks items by a key. Sorted again in the same number, items with equal keys keep the order they had: sort by the
// last key first to sort by several.
class CFastRadixSort {
public:
    void SortNat32(std::span<const u32> keys);
    void SortIntegers(std::span<const s32> keys);
    void SortReals(std::span<const float> keys);

    std::vector<u32> Ranks; // indices of the keys, the lowest key first

private:
    void SortBits(std::vector<u32> keys);
};
