/*
 * Looks up names on a detached thread that shares ownership of the answer, so Start and Forget
 * need not wait for it.
 */
#include "net/socket/address_lookup.h"

#include "net/socket/address.h"

#include <atomic>
#include <thread>

struct CNetAddressLookup::SAnswer {
    SSockAddr Address;
    std::atomic<bool> IsThere = false;
};

void CNetAddressLookup::Start(const CFastString& name, u32 choice)
{
    m_Answer = std::make_shared<SAnswer>();
    const auto ask = [answer = m_Answer, name, choice] {
        answer->Address = SockAddrFromString(name, choice);
        // Must come after the address, because TakeResult reads the address once it sees this
        // flag.
        answer->IsThere = true;
    };
    if (name.empty() || IsDottedAddressText(name)) return ask();
    std::thread(ask).detach();
}

std::optional<SSockAddr> CNetAddressLookup::TakeResult()
{
    if (!m_Answer || !m_Answer->IsThere) return {};
    return std::exchange(m_Answer, nullptr)->Address;
}
