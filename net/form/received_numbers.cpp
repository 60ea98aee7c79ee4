/*
 * Tells new message numbers from repeated, late and far ones by a ring of marks, and counts the
 * lost ones.
 */
#include "net/form/received_numbers.h"

#include <algorithm>
#include <bit>

CNetReceivedNumbers::CNetReceivedNumbers(u16 window) : m_Window(window), m_Marks(std::bit_ceil(u32(window))) {}

bool CNetReceivedNumbers::Accepts(u16 number) const
{
    constexpr u16 kFarthest = 16384;
    if (m_Window == 0 || number == Expected) return true;
    // Both distances wrap at 65536: with 5 expected, 65534 is 7 behind.
    const u16 behind = u16(Expected - number), ahead = u16(number - Expected);
    if (behind < m_Window) return !m_Marks[number % m_Marks.size()];
    return ahead < std::max(m_Window, kFarthest);
}

void CNetReceivedNumbers::Record(u16 number)
{
    const s32 ahead = s16(u16(number - Expected));
    if (ahead < 0) { // a late message, which was counted as lost when a newer one came
        if (Lost > 0) --Lost;
        if (-ahead < m_Window) MarkOf(number) = true;
        return;
    }
    const u32 skipped = u32(ahead);
    // Clears marks left by numbers from earlier rounds of the ring; otherwise skipped messages
    // that still come late would be refused as repeated.
    for (u32 i = 0; i < std::min<u32>(skipped, u32(m_Marks.size())); ++i) MarkOf(u16(Expected + i)) = false;
    MarkOf(number) = true;
    Expected = u16(number + 1);
    Lost += skipped;
    Total += skipped + 1;
}
