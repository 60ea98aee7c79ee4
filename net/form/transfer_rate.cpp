/*
 * Keeps a running sum per channel; Expire stops at the first entry that is recent enough, so Push
 * needs times that do not go back.
 */
#include "net/form/transfer_rate.h"

void CNetTransferInfoQueue::Push(u32 size, ENetChannel channel, u32 now)
{
    m_Entries.push_back({ size, now, channel });
    TotalOf(channel) += size;
}

void CNetTransferInfoQueue::Expire(u32 oldest)
{
    for (; !m_Entries.empty() && m_Entries.front().Time < oldest; m_Entries.pop_front())
        TotalOf(m_Entries.front().Channel) -= m_Entries.front().Size;
}
