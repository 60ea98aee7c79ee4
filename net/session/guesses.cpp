/*
 * Makes an address wait for one second after NoteWrong was called for it, and logs the mistake.
 */
#include "net/session/guesses.h"

#include "core/commands/clock.h"
#include "core/log.h"

// Without the port, a new connection from the same address has to wait, too.
static CFastString GetAddressOf(const CFastString& origin) { return origin.substr(0, origin.find(':')); }

bool CNetGuesses::MustWait(const CFastString& origin)
{
    constexpr u32 kPause = 1000;
    const u32 now = MwGetTime(EMwClock::Computer);
    std::erase_if(m_WrongOnes, [now](const auto& each) { return now - each.second >= kPause; });
    return m_WrongOnes.contains(GetAddressOf(origin));
}

void CNetGuesses::NoteWrong(const CFastString& origin, const CFastString& mistake)
{
    m_WrongOnes[GetAddressOf(origin)] = MwGetTime(EMwClock::Computer);
    Log(mistake + " from " + origin);
}
