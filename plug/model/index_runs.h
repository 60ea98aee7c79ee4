/*
 * Keeps a sequence of numbers compact by storing half-open runs, which ForEach expands again in
 * the order they were added. Adding 3, 4 and 7 stores { 3, 5 } and { 7, 8 }.
 */
#pragma once

#include "platform/types.h"

#include <vector>

// Numbers in a chosen order, stored as runs of numbers that follow one another.
class CIndexRuns {
public:
    struct SRun {
        u32 First, End;
    };

    CIndexRuns() = default;
    explicit CIndexRuns(u32 count) { Add({ 0, count }); } // holds the numbers from 0 to count - 1

    void Add(u32 number) { Add({ number, number + 1 }); }
    void Add(const SRun& run)
    {
        // Only the last run can grow, so the order of adding is kept: 7, 3, 4 gives { 7, 8 } and {
        // 3, 5 }. An empty run is never stored, which IsEmpty relies on.
        if (!m_Runs.empty() && m_Runs.back().End == run.First)
            m_Runs.back().End = run.End;
        else if (run.First < run.End)
            m_Runs.push_back(run);
    }
    bool IsEmpty() const { return m_Runs.empty(); }
    u32 GetCount() const
    {
        u32 count = 0;
        for (const auto& [first, end] : m_Runs) count += end - first;
        return count;
    }
    template <class Do> void ForEach(Do call) const
    {
        for (const auto& [first, end] : m_Runs)
            for (u32 number = first; number < end; ++number) call(number);
    }
    auto begin() const { return m_Runs.begin(); }
    auto end() const { return m_Runs.end(); }

private:
    std::vector<SRun> m_Runs;
};
