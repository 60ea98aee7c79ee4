#pragma once

#include "platform/types.h"

#include <compare>
#include <span>
#include <string>
#include <vector>

// An IPv4 address, its first octet highest, and a port.
struct SSockAddr {
    u32 Ip = 0;
    u16 Port = 0;

    auto operator<=>(const SSockAddr&) const = default;
};

// Errors have the same numbers on all systems, because players read them in messages.
constexpr u32 kSocketWouldBlock = 10035, kSocketMessageTooLong = 10040, kSocketAddressInUse = 10048,
              kSocketNoRoom = 10055;

// A socket that never waits, except in IsConnectDone. Operations return 0 or the number of an error.
class CHostSocket {
public:
    enum EKind { Datagram, Stream };

    CHostSocket() = default;
    CHostSocket(CHostSocket&& other) noexcept;
    CHostSocket& operator=(CHostSocket&& other) noexcept;
    ~CHostSocket() { Close(); }

    bool IsOpen() const { return m_Handle >= 0; }
    u32 Open(EKind kind);
    void Close();

    u32 Bind(const SSockAddr& address);
    u32 Listen(int backlog);
    u32 Accept(CHostSocket* accepted, SSockAddr* peer);
    u32 Connect(const SSockAddr& peer); // returns 0 once the attempt has begun; IsConnectDone tells how it ends
    bool IsConnectDone(u32* error, int waitMs = 0);
    u32 ShutdownSend();
    u32 GetLocalAddress(SSockAddr* address) const;

    u32 AllowBroadcast();
    u32 ReuseAddress();
    u32 ResetOnClose(); // Close will then drop what is not sent yet, so that the port is free at once
    u32 SetNoDelay(bool enable);
    u32 ConfirmAtOnce(); // tells the peer without delay that the data received so far has arrived

    u32 Send(std::span<const u8> data, u32* sent);
    u32 Receive(std::span<u8> room, u32* received);
    u32 SendTo(const SSockAddr& peer, std::span<const u8> datagram);
    u32 ReceiveFrom(std::span<u8> room, u32* received, SSockAddr* peer);

private:
    friend std::vector<bool> FindReadableSockets(std::span<const CHostSocket* const>);
    u32 SetOption(int level, int option, const void* value, u32 size);

    int m_Handle = -1;
};

// Returns for each socket whether it has something to read, or an end or an error to tell.
std::vector<bool> FindReadableSockets(std::span<const CHostSocket* const> sockets);

bool HasDefaultRoute(); // for IPv4

// Returns the machine's addresses, with those on the way to other networks first. Addresses that lead nowhere, such as
// 127.0.0.1, are only listed if there are no others.
std::vector<u32> ListHostAddresses();
std::string GetHostName();
std::vector<u32> ResolveHostName(const std::string& name); // may wait for an answer from the network
