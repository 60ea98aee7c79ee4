/*
 * Runs two steps over the rows of a sea on several threads. Everyone meets at one barrier three
 * times in each Run: to start, between the steps and at the end. The fields are written before the
 * first meeting and only read until the last, so they need no lock.
 */
#include "scene/environment/sea/sea_workers.h"

#include "platform/crash_report.h"

#include <algorithm>
#include <system_error>

// Each share takes an equal part of the rows still left: 10 rows in 4 shares give 0-2, 2-4, 4-7
// and 7-10.
SSeaRows GetSeaShare(u32 rowCount, u32 share, u32 shareCount)
{
    SSeaRows rows{ 0, 0 };
    for (u32 i = 0; i <= share; ++i) rows = { rows.End, rows.End + (rowCount - rows.End) / (shareCount - i) };
    return rows;
}

CSeaWorkers::CSeaWorkers(u32 shareCount) : m_ShareCount(std::clamp(shareCount, 1u, kMaxShares)), m_Barrier(m_ShareCount)
{
    const u32 wanted = m_ShareCount;
    try {
        while (m_Threads.size() + 1 < wanted)
            m_Threads.emplace_back([this, share = u32(m_Threads.size())] { Work(share); });
    } catch (const std::system_error&) {
        // m_ShareCount may change here, because no thread reads it before the first run.
        m_ShareCount = u32(m_Threads.size()) + 1;
        // Threads that were not made must leave the barrier, or everyone would wait for them
        // forever.
        for (u32 i = m_ShareCount; i < wanted; ++i) (void)m_Barrier.arrive_and_drop();
    }
}

CSeaWorkers::~CSeaWorkers()
{
    m_First = nullptr;
    Wait();
}

void CSeaWorkers::Run(u32 rowCount, const FStep& first, const FStep& second)
{
    m_RowCount = rowCount;
    m_First = &first;
    m_Second = &second;
    const SSeaRows own = GetSeaShare(rowCount, m_ShareCount - 1, m_ShareCount);
    Wait();
    first(own);
    Wait();
    second(own);
    Wait();
}

void CSeaWorkers::Work(u32 share)
{
    const CSpareCrashStack stack;
    for (;;) {
        Wait();
        if (!m_First) return;
        const SSeaRows own = GetSeaShare(m_RowCount, share, m_ShareCount);
        (*m_First)(own);
        Wait();
        (*m_Second)(own);
        Wait();
    }
}
