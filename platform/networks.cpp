/*
 * Walks the system's list of interface addresses and gathers the IPv4 broadcast addresses of
 * active interfaces as numbers in host byte order; the list is empty if the system gives none.
 */
#include "platform/networks.h"

#include <algorithm>
#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>

std::vector<u32> ListBroadcastAddresses()
{
    std::vector<u32> addresses;
    ifaddrs* all = nullptr;
    if (getifaddrs(&all) != 0) return addresses;
    for (const ifaddrs* i = all; i; i = i->ifa_next) {
        const bool isNetwork = i->ifa_addr && i->ifa_addr->sa_family == AF_INET && i->ifa_flags & IFF_UP;
        if (!isNetwork || !(i->ifa_flags & IFF_BROADCAST) || !i->ifa_broadaddr) continue;
        const auto toIp = [](const sockaddr* address) {
            return ntohl(reinterpret_cast<const sockaddr_in*>(address)->sin_addr.s_addr);
        };
        const u32 ip = toIp(i->ifa_broadaddr);
        // Leaves out an address that is merely the interface's own, and one already listed, as
        // when two adapters are in the same network.
        if (ip != 0 && ip != toIp(i->ifa_addr) && std::ranges::find(addresses, ip) == addresses.end())
            addresses.push_back(ip);
    }
    freeifaddrs(all);
    return addresses;
}
