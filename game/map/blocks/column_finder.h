#pragma once

#include "platform/types.h"

#include <algorithm>
#include <span>
#include <vector>

// Finds the cells of one column in a list of thousands. When the length of the list has changed, the finder sorts the
// cells again. Code that moves a cell must call Reset.
class CColumnFinder {
public:
    struct SPlace {
        u64 Column;
        u32 Index; // place of the cell in the list that Find was given
    };
    // Returns the cells of a column, in the order of the list.
    template <class List> std::span<const SPlace> Find(const List& cells, u32 x, u32 z)
    {
        if (m_Places.size() != cells.size()) {
            m_Places.clear();
            for (const auto& cell : cells)
                m_Places.push_back({ GetColumnKey(u32(cell->Offset.x), u32(cell->Offset.z)), u32(m_Places.size()) });
            std::ranges::stable_sort(m_Places, {}, &SPlace::Column);
        }
        return std::ranges::equal_range(m_Places, GetColumnKey(x, z), {}, &SPlace::Column);
    }
    void Reset() { m_Places.clear(); }

private:
    static u64 GetColumnKey(u32 x, u32 z) { return u64(x) << 32 | z; }

    std::vector<SPlace> m_Places;
};
