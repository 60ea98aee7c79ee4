/*
 * Checks the conversion of addresses, the choice of a local one, and that a lookup gives its
 * result once.
 */
#include "net/socket/address.h"
#include "net/socket/address_lookup.h"

#include <gtest/gtest.h>

TEST(SockAddr, ConvertsAddressesToTextAndBack)
{
    for (const char* text : { "10.0.0.1", "192.168.1.20:2350", "255.255.255.255:65535" }) {
        EXPECT_TRUE(IsDottedAddressText(text));
        EXPECT_EQ(SockAddrToString(SockAddrFromString(text)), text);
    }
    // Each text breaks one rule. 4294967297 is 2^32 + 1 and would become 1 if it wrapped around in
    // 32 bits.
    for (const char* text :
         { "", "10.0.0.1:65536", "300.1.1.1", "-1.2.3.4", "1.2.3", "1.2.3.4:", "1.2.3.4x", "4294967297.0.0.1" })
        EXPECT_FALSE(IsDottedAddressText(text)) << text;
    EXPECT_EQ(SockAddrFromString(""), SSockAddr());
    EXPECT_EQ(SockAddrToString(SockAddrFromString(" 12.34.56.78:2350 \n")), "12.34.56.78:2350") << "pasted";
}

TEST(SockAddr, ChooseLocalAddressPrefersPublicAddresses)
{
    const u32 own = kLoopbackAddress, home = SockAddrFromString("192.168.0.5").Ip,
              open = SockAddrFromString("81.2.3.4").Ip;
    EXPECT_EQ(ChooseLocalAddress({}, std::vector{ own, home }).Ip, home);
    EXPECT_EQ(ChooseLocalAddress({}, std::vector{ home, open }).Ip, open);
    EXPECT_EQ(ChooseLocalAddress({}, std::vector<u32>()).Ip, own);
    // A public preferred address is returned whole, with its port.
    EXPECT_EQ(ChooseLocalAddress({ open, 7 }, std::vector{ home }), (SSockAddr{ open, 7 }));
    for (const auto& [text, isPrivate] :
         { std::pair("172.15.0.1", false), std::pair("172.16.0.1", true), std::pair("172.31.255.255", true),
           std::pair("172.32.0.1", false), std::pair("127.0.0.1", true), std::pair("127.0.0.2", false) })
        EXPECT_EQ(SockAddrIsPrivate(SockAddrFromString(text)), isPrivate) << text;
}

TEST(NetAddressLookup, ReturnsEachFoundAddressOnce)
{
    CNetAddressLookup lookup;
    lookup.Start("1.2.3.4:5");
    // A dotted address needs no thread, so the result is there at once.
    EXPECT_EQ(lookup.TakeResult(), (SSockAddr{ 0x01020304, 5 }));
    EXPECT_FALSE(lookup.IsRunning() || lookup.TakeResult());
    lookup.Start("localhost");
    std::optional<SSockAddr> found;
    while (lookup.IsRunning()) found = lookup.TakeResult();
    // The loop ends with the call that takes the result, so `found` holds it and is not
    // overwritten by an empty one.
    EXPECT_EQ(found, SSockAddr{ kLoopbackAddress });
}
