#pragma once

#include "core/text/text.h"
#include "platform/sockets.h"

constexpr SSockAddr SockAddrFromOctets(u8 a, u8 b, u8 c, u8 d, u16 port = 0)
{
    return { u32(a) << 24 | u32(b) << 16 | u32(c) << 8 | d, port };
}
constexpr u32 kLoopbackAddress = 0x7F000001, kBroadcastAddress = 0xFFFFFFFF;

// "10.0.0.1:2350", the port only where there is one.
CFastString SockAddrToString(const SSockAddr& address, bool withPort = true);
bool ParseDottedAddress(std::string_view text, SSockAddr* address);
inline bool IsDottedAddressText(std::string_view text)
{
    SSockAddr address;
    return ParseDottedAddress(text, &address);
}
// Also the name of a host, which may take its time. Nothing but zeros when nobody knows it.
SSockAddr SockAddrFromString(const CFastString& text);

bool SockAddrIsPrivate(const SSockAddr& address);
bool IsThisMachine(std::string_view server); // nobody overhears what goes there
inline bool SockAddrIsLoopback(const SSockAddr& address) { return address.Ip == kLoopbackAddress; }

// The address that a server announces: a public one before a private one, any before the machine's very own. The
// preferred one, usually none, counts as the first.
SSockAddr ChooseLocalAddress(const SSockAddr& preferred, std::span<const u32> own);
SSockAddr ChooseLocalAddress(const SSockAddr& preferred, CFastString* hostName);
