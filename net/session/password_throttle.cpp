/*
 * Remembers when the latest wrong password came from each address, and MustWait holds that address
 * back until 1000 ms have passed.
 */
#include "net/session/password_throttle.h"

#include "core/commands/clock.h"
#include "core/log.h"

static CFastString GetAddressOf(const CFastString& origin) { return origin.substr(0, origin.find(':')); }

bool CNetPasswordThrottle::MustWait(const CFastString& origin)
{
    constexpr u32 kPause = 1000;
    const u32 now = MwGetTime(EMwClock::Computer);
    // Expired entries of all addresses are dropped here. The unsigned difference stays right when
    // the clock wraps past 0.
    std::erase_if(m_LastWrongTimes, [now](const auto& each) { return now - each.second >= kPause; });
    return m_LastWrongTimes.contains(GetAddressOf(origin));
}

void CNetPasswordThrottle::NoteWrong(const CFastString& origin, const CFastString& mistakeForLog)
{
    m_LastWrongTimes[GetAddressOf(origin)] = MwGetTime(EMwClock::Computer);
    Log(mistakeForLog + " from " + origin);
}
