#pragma once

#include "core/text/text.h"
#include "platform/sockets.h"

constexpr SSockAddr SockAddrFromOctets(u8 a, u8 b, u8 c, u8 d, u16 port = 0)
{
    return { u32(a) << 24 | u32(b) << 16 | u32(c) << 8 | d, port };
}
constexpr u32 kLoopbackAddress = 0x7F000001, kBroadcastAddress = 0xFFFFFFFF;

// Returns a text such as "10.0.0.1:2350". The port is left out if it is 0.
CFastString SockAddrToString(const SSockAddr& address, bool withPort = true);
bool ParseDottedAddress(std::string_view text, SSockAddr* address);
inline bool IsDottedAddressText(std::string_view text)
{
    SSockAddr address;
    return ParseDottedAddress(text, &address);
}
// `text` may also be the name of a host. Looking up a name can take a while. Returns only zeros if the name is unknown.
// If the host has several addresses, `choice` tells which one to return. After the last one, the first one follows.
SSockAddr SockAddrFromString(const CFastString& text, u32 choice = 0);

bool SockAddrIsPrivate(const SSockAddr& address);
// Returns whether `server` is "localhost" or an address of this machine. What is sent there cannot be overheard.
bool IsThisMachine(std::string_view server);
inline bool SockAddrIsLoopback(const SSockAddr& address) { return address.Ip == kLoopbackAddress; }

// Returns an address of this machine: a public one if there is one, else a private one, and the loopback address only
// if there is no other. `preferredAmongEquals` may be empty.
SSockAddr ChooseLocalAddress(const SSockAddr& preferredAmongEquals, std::span<const u32> own);
SSockAddr ChooseLocalAddress(const SSockAddr& preferredAmongEquals, CFastString* hostName);
