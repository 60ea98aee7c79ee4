/*
 * Gathers received bytes in one buffer and cuts packets from it by the 4-byte length before each.
 * After an Add, Next is called until it no longer returns Complete; m_Done marks what it has
 * returned, which the next Add erases.
 */
#include "net/session/frame_reader.h"

#include <cstring>

void CNetFrameReader::Add(std::span<const u8> bytes)
{
    m_Bytes.erase(m_Bytes.begin(), m_Bytes.begin() + ptrdiff_t(m_Done));
    m_Done = 0;
    m_Bytes.insert(m_Bytes.end(), bytes.begin(), bytes.end());
}

CNetFrameReader::EResult CNetFrameReader::Next(std::vector<u8>* frame)
{
    u32 length = 0;
    const std::span<const u8> rest = std::span(m_Bytes).subspan(m_Done);
    if (rest.size() < sizeof length) return Incomplete;
    std::memcpy(&length, rest.data(), sizeof length);
    // m_Done stays where it is, so later calls return Damaged again.
    if (length == 0 || length > m_MaxSize) return Damaged;
    if (rest.size() - sizeof length < length) return Incomplete;
    const std::span<const u8> packet = rest.subspan(sizeof length, length);
    frame->assign(packet.begin(), packet.end());
    m_Done += sizeof length + length;
    return Complete;
}
