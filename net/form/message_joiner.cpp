#include "net/form/message_joiner.h"

CNetMessageJoiner::EResult CNetMessageJoiner::Add(u16 number, u8 index, bool isLast, std::span<const u8> part,
                                                  std::vector<u8>* message)
{
    constexpr size_t kOverhead = 128; // an estimate of the memory that a part takes besides its bytes
    const auto [at, isNew] = m_Messages.try_emplace(number);
    Started += isNew;
    SMessage& pending = at->second;
    const bool isBehindLast = pending.Count != 0 && index >= pending.Count;
    const bool isSecondLast = isLast && (pending.Count != 0 || (!isNew && pending.Parts.rbegin()->first > index));
    if (isBehindLast || isSecondLast || !pending.Parts.try_emplace(index, part.begin(), part.end()).second)
        return Refused;
    ++PartsReceived;
    if (isLast) pending.Count = index + 1u;
    pending.Bytes += part.size() + kOverhead;
    m_Bytes += part.size() + kOverhead;
    if (pending.Parts.size() == pending.Count) {
        message->clear();
        for (const auto& [i, bytes] : pending.Parts) message->insert(message->end(), bytes.begin(), bytes.end());
        Drop(at);
        ++Completed;
        return Complete;
    }
    while (m_Bytes > kMaxBytes) Drop(FindOldest(number));
    return Kept;
}

void CNetMessageJoiner::DropBefore(u16 number)
{
    while (!m_Messages.empty()) {
        const auto oldest = FindOldest(number);
        if (s16(u16(oldest->first - number)) >= 0) break;
        Drop(oldest);
    }
}

// Returns the oldest message. Because numbers begin again at 0 after 65535, the search starts half a round after
// `newest`. If it finds no message up to 65535, it goes on at 0.
CNetMessageJoiner::FMessages::iterator CNetMessageJoiner::FindOldest(u16 newest)
{
    const auto oldest = m_Messages.lower_bound(u16(newest + 0x8000));
    return oldest == m_Messages.end() ? m_Messages.begin() : oldest;
}

void CNetMessageJoiner::Drop(FMessages::iterator message)
{
    m_Bytes -= message->second.Bytes;
    m_Messages.erase(message);
}
