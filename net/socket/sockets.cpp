#include "net/socket/sockets.h"

#include <algorithm>

static void Check(u32 error, const char* where)
{
    if (error != 0) throw CNetSystemError{ CNetSystemError::CallFailed, where, error };
}

u16 CNetSocket::GetLocalPort() const
{
    SSockAddr address;
    return IsOpen() && m_Socket.GetLocalAddress(&address) == 0 ? address.Port : 0;
}

bool CNetSocket::Bind(u16* port, const SSockAddr& address)
{
    u32 error;
    // Tries the next port while one is taken. The last port is followed by 0, which stands for any free port.
    while ((error = m_Socket.Bind({ address.Ip, *port })) == kSocketAddressInUse) ++*port;
    if (error != 0) return false;
    *port = GetLocalPort();
    return true;
}

// Takes port `*port`, or the next one that no other socket uses. Lets other sockets share the port only after that,
// because two servers could otherwise take the same one, and get each other's datagrams.
bool CNetUDP::Open(u16* port, const SSockAddr& bindAddress)
{
    if (m_Socket.Open(CHostSocket::Datagram) != 0 || !Bind(port, bindAddress) || m_Socket.AllowBroadcast() != 0)
        return false;
    m_Socket.ReuseAddress();
    return true;
}

bool CNetUDP::SendTo(const SSockAddr& peer, std::span<const u8> datagram)
{
    // With these errors, only this datagram is lost. For example, a computer has no route while it changes to another
    // network, and a firewall may drop single packets (10013).
    constexpr u32 kPassing[] = { kSocketWouldBlock, 10013, 10050, 10051, kSocketNoRoom, 10064, 10065 };
    const u32 error = m_Socket.SendTo(peer, datagram);
    if (std::ranges::find(kPassing, error) == std::end(kPassing)) Check(error, "CNetUDP::SendTo");
    return error == 0;
}

bool CNetUDP::ReceiveFrom(std::vector<u8>* datagram, SSockAddr* peer)
{
    datagram->resize(kMaxDatagramSize);
    u32 size = 0;
    const u32 error = m_Socket.ReceiveFrom(*datagram, &size, peer);
    datagram->resize(error == 0 ? size : 0);
    if (error == kSocketWouldBlock) return false;
    if (error != kSocketMessageTooLong) Check(error, "CNetUDP::ReceiveFrom(1)");
    return true;
}

bool CNetTcpConnectedSocket::Writable()
{
    u32 error = 0;
    if (!m_Socket.IsConnectDone(&error)) return false;
    if (error == kSocketAddressInUse)
        throw CNetSystemError{ CNetSystemError::AddressInUse, "CNetTcpConnectedSocket::Writable(2)", error };
    Check(error, "CNetTcpConnectedSocket::Writable(3)");
    return true;
}

u32 CNetTcpConnectedSocket::Send(std::span<const u8> data)
{
    u32 sent = 0;
    const u32 error = m_Socket.Send(data, &sent);
    if (error != kSocketWouldBlock) Check(error, "CNetTcpConnectedSocket::Send");
    return sent;
}

std::span<const u8> CNetTcpConnectedSocket::Receive(std::span<u8> room)
{
    u32 received = 0;
    const u32 error = m_Socket.Receive(room, &received);
    if (error == kSocketWouldBlock) return {};
    Check(error, "CNetTcpConnectedSocket::Receive(2)");
    if (received == 0) throw CNetSystemError{ CNetSystemError::ClosedByPeer, "CNetTcpConnectedSocket::Receive" };
    return room.first(received);
}

bool CNetTcpUnconnectedClientSocket::Open(bool noDelay, u16* port, const SSockAddr& bindAddress)
{
    return m_Socket.Open(CHostSocket::Stream) == 0 && Bind(port, bindAddress) && m_Socket.ResetOnClose() == 0 &&
           m_Socket.SetNoDelay(noDelay) == 0;
}

CNetTcpConnectedSocket CNetTcpUnconnectedClientSocket::Connect(const SSockAddr& peer)
{
    constexpr u32 kAddressNotAvailable = 10049; // the error code if this port already has a connection to `peer`
    const u32 error = m_Socket.Connect(peer);
    if (error == kSocketAddressInUse || error == kAddressNotAvailable)
        throw CNetSystemError{ CNetSystemError::AddressInUse, "CNetTcpUnconnectedClientSocket::Connect", error };
    Check(error, "CNetTcpUnconnectedClientSocket::Connect");
    return CNetTcpConnectedSocket(std::move(m_Socket));
}

// Takes port `*port`, or the next free one. A port that was left a moment ago counts as free.
bool CNetTcpUnconnectedServerSocket::Open(bool noDelay, u16* port, const SSockAddr& bindAddress)
{
    for (;; ++*port) {
        if (m_Socket.Open(CHostSocket::Stream) != 0) return false;
        m_Socket.ReuseAddress();
        if (!Bind(port, bindAddress) || m_Socket.ResetOnClose() != 0) return false;
        m_Socket.SetNoDelay(noDelay);
        const u32 error = m_Socket.Listen(0);
        // If the address is in use, another server has taken the port since Bind, and the next port is tried.
        if (error != kSocketAddressInUse) return error == 0;
    }
}

bool CNetTcpUnconnectedServerSocket::Accept(bool noDelay, CNetTcpConnectedSocket* accepted, SSockAddr* peer)
{
    CHostSocket socket;
    const u32 error = m_Socket.Accept(&socket, peer);
    if (error == kSocketWouldBlock) return false;
    Check(error, "CNetTcpUnconnectedServerSocket::Accept");
    socket.ResetOnClose();
    socket.SetNoDelay(noDelay);
    *accepted = CNetTcpConnectedSocket(std::move(socket));
    return true;
}
