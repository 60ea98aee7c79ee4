/*
 * Keeps the message being sent in m_First and the others in a map sorted by aged priority, from
 * which PopFirst takes the next one.
 */
#include "net/session/send_queue.h"

#include <algorithm>

void CNetSendQueue::Push(u32 priority, std::vector<u8> bytes, FNetSent onBytesSent, u32 now)
{
    ++m_JoinCount;
    SEntry entry{ std::move(bytes), std::move(onBytesSent), now };
    m_MemorySize += SizeOf(entry);
    // If priorities 3 and 5 join as second and third, their keys are 5 and 8. A fourth message
    // with priority 3 gets 7 and goes between them.
    if (m_First)
        m_RestByAgedPriority.emplace(m_JoinCount + priority, std::move(entry));
    else
        m_First = std::move(entry);
}

SNetWaiting CNetSendQueue::GetWaiting() const
{
    SNetWaiting waiting;
    if (!m_First) return waiting;
    waiting = { m_First->Bytes.size() - m_First->Sent, m_First->JoinTime };
    for (const auto& [priority, entry] : m_RestByAgedPriority) {
        waiting.Bytes += entry.Bytes.size();
        waiting.Since = std::min(waiting.Since, entry.JoinTime);
    }
    return waiting;
}

void CNetSendQueue::PopFirst()
{
    // Takes off what Push added, so Bytes must keep its size during sending; Sent holds the
    // progress instead.
    m_MemorySize -= SizeOf(*m_First);
    m_First.reset();
    if (m_RestByAgedPriority.empty()) return;
    m_First = std::move(m_RestByAgedPriority.begin()->second);
    m_RestByAgedPriority.erase(m_RestByAgedPriority.begin());
}

void CNetSendQueue::Clear()
{
    m_First.reset();
    m_RestByAgedPriority.clear();
    m_MemorySize = 0;
}
