/*
 * Converts addresses from and to text, sorts them into private and public ones, and chooses one
 * for this machine. The first octet is in the top byte of Ip, so a range can be tested with one
 * shift. Only text that is not a dotted address leads to a name lookup.
 */
#include "net/socket/address.h"

#include "core/text/format.h"

#include <algorithm>
#include <charconv>

CFastString SockAddrToString(const SSockAddr& address, bool withPort)
{
    const u32 ip = address.Ip;
    const CFastString text = Format("%u.%u.%u.%u", ip >> 24, ip >> 16 & 0xFF, ip >> 8 & 0xFF, ip & 0xFF);
    return withPort && address.Port != 0 ? text + Format(":%u", address.Port) : text;
}

// Writes `*address` only on success.
bool ParseDottedAddress(std::string_view text, SSockAddr* address)
{
    constexpr std::string_view kBlanks = " \t\r\n"; // pasted addresses may have blanks around them
    // For a text of blanks only, both searches return npos. The minimum and the overflow of npos +
    // 1 to 0 then leave an empty text.
    text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
    text = text.substr(0, text.find_last_not_of(kBlanks) + 1);
    const char* at = text.data();
    const char* const end = at + text.size();
    const auto number = [&](auto* value) {
        // The type of `value` sets the range: 256 fails for an octet and 65536 for a port.
        const auto [next, error] = std::from_chars(at, end, *value);
        at = next;
        return error == std::errc();
    };
    SSockAddr parsed;
    for (int i = 0; i < 4; ++i) {
        u8 octet = 0;
        if (i != 0 && (at == end || *at++ != '.')) return false;
        if (!number(&octet)) return false;
        parsed.Ip = parsed.Ip << 8 | octet;
    }
    if (at != end && (*at++ != ':' || !number(&parsed.Port))) return false;
    if (at != end) return false;
    *address = parsed;
    return true;
}

SSockAddr SockAddrFromString(const CFastString& text, u32 choice)
{
    SSockAddr address;
    if (text.empty() || ParseDottedAddress(text, &address)) return address;
    const std::vector<u32> found = ResolveHostName(text);
    // With three addresses, choice 4 gives index 1. The port stays 0.
    if (!found.empty()) address.Ip = found[choice % found.size()];
    return address;
}

bool IsThisMachine(std::string_view server)
{
    SSockAddr address;
    if (!ParseDottedAddress(server, &address)) return EqualsNoCase(server, "localhost");
    return address.Ip >> 24 == 127 || std::ranges::count(ListHostAddresses(), address.Ip) != 0;
}

bool SockAddrIsPrivate(const SSockAddr& address)
{
    const u32 ip = address.Ip;
    return ip >> 16 == 0xC0A8 || ip >> 24 == 10 || ip >> 24 == 0 || ip == kLoopbackAddress || ip >> 20 == 0xAC1;
}

SSockAddr ChooseLocalAddress(const SSockAddr& preferredAmongEquals, std::span<const u32> own)
{
    const auto isValid = [](const SSockAddr& address) {
        return address.Ip >> 24 != 0 && address.Ip != kBroadcastAddress;
    };
    SSockAddr best = preferredAmongEquals;
    for (const u32 ip : own) {
        // The first valid public address ends the search, so a public preferred address wins at
        // once.
        if (isValid(best) && !SockAddrIsPrivate(best)) break;
        const SSockAddr candidate = { ip };
        if (!isValid(candidate)) continue;
        const bool isBetter = !isValid(best) || (SockAddrIsLoopback(best) && !SockAddrIsLoopback(candidate));
        if (!SockAddrIsPrivate(candidate) || isBetter) best = candidate;
    }
    return isValid(best) ? best : SSockAddr{ kLoopbackAddress };
}

SSockAddr ChooseLocalAddress(const SSockAddr& preferredAmongEquals, CFastString* hostName)
{
    *hostName = GetHostName();
    if (hostName->empty()) *hostName = "unknown";
    return ChooseLocalAddress(preferredAmongEquals, ListHostAddresses());
}
