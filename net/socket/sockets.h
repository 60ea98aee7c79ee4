#pragma once

#include "core/text/text.h"
#include "platform/sockets.h"

// An error of a socket or a connection. It usually ends the connection.
struct CNetSystemError {
    enum EKind : u32 { CallFailed, ClosedByPeer, AddressInUse } Kind;
    CFastString Where;
    u32 Code = 0;
};

constexpr u32 kMaxDatagramSize = 1400;

// A socket opens at the port that is asked for, or at the next free one if that is taken. `*port` then tells which.
class CNetSocket {
public:
    bool IsOpen() const { return m_Socket.IsOpen(); }
    void Close() { m_Socket.Close(); }
    bool ShutdownSend() { return IsOpen() && m_Socket.ShutdownSend() == 0; }
    u16 GetLocalPort() const; // returns 0 if the socket has no port
    const CHostSocket& GetHostSocket() const { return m_Socket; }

protected:
    bool Bind(u16* port, const SSockAddr& address);

    CHostSocket m_Socket;
};

class CNetUDP : public CNetSocket {
public:
    bool Open(u16* port, const SSockAddr& bindAddress);
    bool SendTo(const SSockAddr& peer, std::span<const u8> datagram); // returns false if the datagram had to be dropped
    // Datagrams that hold nothing, or more than any peer sends, come back empty.
    bool ReceiveFrom(std::vector<u8>* datagram, SSockAddr* peer); // false when there is none
};

class CNetTcpConnectedSocket : public CNetSocket {
public:
    CNetTcpConnectedSocket() = default;
    explicit CNetTcpConnectedSocket(CHostSocket&& socket) { m_Socket = std::move(socket); }

    bool Writable();                    // false while the connection is still being made, or takes no more data
    u32 Send(std::span<const u8> data); // returns how many bytes were sent
    std::span<const u8> Receive(std::span<u8> room);
    void ConfirmAtOnce() { m_Socket.ConfirmAtOnce(); }
};

class CNetTcpUnconnectedClientSocket : public CNetSocket {
public:
    bool Open(bool noDelay, u16* port, const SSockAddr& bindAddress);
    CNetTcpConnectedSocket Connect(const SSockAddr& peer);
};

class CNetTcpUnconnectedServerSocket : public CNetSocket {
public:
    bool Open(bool noDelay, u16* port, const SSockAddr& bindAddress);
    void Listen(int backlog) { m_Socket.Listen(backlog); }
    bool Accept(bool noDelay, CNetTcpConnectedSocket* accepted, SSockAddr* peer); // false if no client waits
};
