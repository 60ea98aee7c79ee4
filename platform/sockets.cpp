/*
 * Wraps IPv4 sockets that never block, and turns the system's error codes into a numbering of its
 * own, in which 0 is success. A socket gets its handle from Open or Accept, and the other methods
 * work on that handle. Connect only starts an attempt, whose outcome IsConnectDone tells.
 * Addresses and ports are in host byte order outside and are converted just before and after the
 * system calls. The functions at the end list this computer's addresses, best first, and look up
 * names.
 */
#include "platform/sockets.h"

#include <algorithm>
#include <cerrno>
#include <fstream>
#include <utility>

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {

// Different codes may share a number: EPIPE and ECONNRESET both give 10054. A code that is not in
// the table is returned unchanged.
u32 ErrorNumber(int error)
{
    constexpr struct {
        int Host;
        u32 Number;
    } kErrors[] = {
        { EINTR, 10004 },        { EBADF, 10009 },        { EACCES, 10013 },       { EPERM, 10013 },
        { EFAULT, 10014 },       { EINVAL, 10022 },       { EMFILE, 10024 },       { ENFILE, 10024 },
        { EAGAIN, 10035 },       { EINPROGRESS, 10036 },  { EALREADY, 10037 },     { ENOTSOCK, 10038 },
        { EDESTADDRREQ, 10039 }, { EMSGSIZE, 10040 },     { EPROTOTYPE, 10041 },   { ENOPROTOOPT, 10042 },
        { EOPNOTSUPP, 10045 },   { EAFNOSUPPORT, 10047 }, { EADDRINUSE, 10048 },   { EADDRNOTAVAIL, 10049 },
        { ENETDOWN, 10050 },     { ENETUNREACH, 10051 },  { ENETRESET, 10052 },    { ECONNABORTED, 10053 },
        { ECONNRESET, 10054 },   { EPIPE, 10054 },        { ENOBUFS, 10055 },      { ENOMEM, 10055 },
        { EISCONN, 10056 },      { ENOTCONN, 10057 },     { ESHUTDOWN, 10058 },    { ETIMEDOUT, 10060 },
        { ECONNREFUSED, 10061 }, { EHOSTDOWN, 10064 },    { EHOSTUNREACH, 10065 },
    };
    const auto* known = std::ranges::find(kErrors, error, [](const auto& row) { return row.Host; });
    return known == std::end(kErrors) ? u32(error) : known->Number;
}

// Reads errno, so no other system call may come between the failed one and this.
u32 Result(int status) { return status == 0 ? 0 : ErrorNumber(errno); }

sockaddr_in ToHost(const SSockAddr& address)
{
    sockaddr_in host = {};
    host.sin_family = AF_INET;
    host.sin_port = htons(address.Port);
    host.sin_addr.s_addr = htonl(address.Ip);
    return host;
}

SSockAddr FromHost(const sockaddr_in& host) { return { ntohl(host.sin_addr.s_addr), ntohs(host.sin_port) }; }

const sockaddr* Generic(const sockaddr_in& host) { return reinterpret_cast<const sockaddr*>(&host); }
sockaddr* Generic(sockaddr_in& host) { return reinterpret_cast<sockaddr*>(&host); }

std::string InterfaceOfDefaultRoute()
{
    std::ifstream routes("/proc/net/route");
    std::string line, name, destination;
    std::getline(routes, line); // skips the line with the titles of the columns
    // The file gives destinations in hexadecimal, and eight zeros stand for the default route. The
    // inner getline drops the remaining columns, so that the next round starts at a new line.
    while (routes >> name >> destination && std::getline(routes, line))
        if (destination == "00000000") return name;
    return {};
}

constexpr int kPatience = 60000; // ms

// Makes a stream notice within about a minute that the other computer or the line has died. Otherwise, the stream would
// need a quarter of an hour, or would never notice while nothing is sent. It asks ten times before it gives up, because
// a bad line may lose several questions in a row.
void NoticeSilence(int stream)
{
    // The first question comes after 30 s of silence and the next ones every 3 s. The limit of 60
    // s leaves 30 s for them, hence 30 / 3 = 10 questions. The last option also limits how long
    // sent data may stay unconfirmed.
    constexpr int kOptions[][3] = { { SOL_SOCKET, SO_KEEPALIVE, 1 },
                                    { IPPROTO_TCP, TCP_KEEPIDLE, 30 },
                                    { IPPROTO_TCP, TCP_KEEPINTVL, 3 },
                                    { IPPROTO_TCP, TCP_USER_TIMEOUT, kPatience } };
    for (const auto& [level, option, value] : kOptions) setsockopt(stream, level, option, &value, sizeof value);
}

} // namespace

// The source keeps -1, which counts as closed, so that no handle has two owners.
CHostSocket::CHostSocket(CHostSocket&& other) noexcept : m_Handle(std::exchange(other.m_Handle, -1)) {}

CHostSocket& CHostSocket::operator=(CHostSocket&& other) noexcept
{
    // The former handle moves to `other` and stays open until that object closes it.
    std::swap(m_Handle, other.m_Handle);
    return *this;
}

u32 CHostSocket::Open(EKind kind)
{
    Close();
    // SOCK_CLOEXEC keeps programs that this one starts from inheriting the socket.
    m_Handle = socket(AF_INET, (kind == Datagram ? SOCK_DGRAM : SOCK_STREAM) | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    // Connections that a listening socket accepts inherit the settings that NoticeSilence makes.
    if (kind == Stream && IsOpen()) NoticeSilence(m_Handle);
    // The options above are set only after a success, so after a failure errno still comes from
    // `socket`.
    return Result(IsOpen() ? 0 : -1);
}

void CHostSocket::Close()
{
    if (IsOpen()) close(std::exchange(m_Handle, -1));
}

u32 CHostSocket::Bind(const SSockAddr& address)
{
    const sockaddr_in host = ToHost(address);
    return Result(bind(m_Handle, Generic(host), sizeof host));
}

u32 CHostSocket::Listen(int backlog) { return Result(listen(m_Handle, backlog)); }

u32 CHostSocket::Accept(CHostSocket* accepted, SSockAddr* peer)
{
    sockaddr_in host = {};
    socklen_t size = sizeof host;
    // Whatever `accepted` held is closed first, even if no connection is waiting. After a failure
    // `peer` stays as it was.
    accepted->Close();
    // The flags are given again because on Linux an accepted socket does not inherit them from the
    // listening one.
    accepted->m_Handle = accept4(m_Handle, Generic(host), &size, SOCK_NONBLOCK | SOCK_CLOEXEC);
    if (!accepted->IsOpen()) return ErrorNumber(errno);
    *peer = FromHost(host);
    return 0;
}

u32 CHostSocket::Connect(const SSockAddr& peer)
{
    const sockaddr_in host = ToHost(peer);
    // EINPROGRESS is the usual answer of a socket that does not block: the attempt goes on, and
    // IsConnectDone reports how it ends.
    if (connect(m_Handle, Generic(host), sizeof host) == 0 || errno == EINPROGRESS) return 0;
    return ErrorNumber(errno);
}

bool CHostSocket::IsConnectDone(u32* error, int waitMs)
{
    // A socket becomes writable when its attempt ends, whether well or badly. A `waitMs` of 0 only
    // looks, and a negative one waits without limit.
    pollfd state = { m_Handle, POLLOUT, 0 };
    *error = 0;
    const int count = poll(&state, 1, waitMs);
    if (count == 0) return false;
    // Saved at once, but it counts only if `poll` failed. Otherwise getsockopt overwrites it with
    // the result of the attempt, where 0 means connected.
    int pending = errno;
    socklen_t size = sizeof pending;
    if (count > 0 && getsockopt(m_Handle, SOL_SOCKET, SO_ERROR, &pending, &size) != 0) pending = errno;
    *error = pending ? ErrorNumber(pending) : 0;
    return true;
}

// The peer sees the end of the stream, while receiving from it remains possible.
u32 CHostSocket::ShutdownSend() { return Result(shutdown(m_Handle, SHUT_WR)); }

u32 CHostSocket::GetLocalAddress(SSockAddr* address) const
{
    sockaddr_in host = {};
    socklen_t size = sizeof host;
    if (getsockname(m_Handle, Generic(host), &size) != 0) return ErrorNumber(errno);
    *address = FromHost(host);
    return 0;
}

u32 CHostSocket::SetOption(int level, int option, const void* value, u32 size)
{
    return Result(setsockopt(m_Handle, level, option, value, size));
}

u32 CHostSocket::AllowBroadcast()
{
    const int on = 1;
    return SetOption(SOL_SOCKET, SO_BROADCAST, &on, sizeof on);
}

u32 CHostSocket::ReuseAddress()
{
    const int on = 1;
    return SetOption(SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
}

u32 CHostSocket::ResetOnClose()
{
    // Lingering is on with a time of 0 s, so closing throws away unsent data and resets the
    // connection instead of ending it in the normal way.
    const linger none = { 1, 0 };
    return SetOption(SOL_SOCKET, SO_LINGER, &none, sizeof none);
}

u32 CHostSocket::SetNoDelay(bool enable)
{
    const int value = enable;
    return SetOption(IPPROTO_TCP, TCP_NODELAY, &value, sizeof value);
}

// The system may return to delayed confirmations by itself, so one call does not settle this for
// the life of the stream.
u32 CHostSocket::ConfirmAtOnce()
{
    const int on = 1;
    return SetOption(IPPROTO_TCP, TCP_QUICKACK, &on, sizeof on);
}

u32 CHostSocket::Send(std::span<const u8> data, u32* sent)
{
    // MSG_NOSIGNAL turns a broken connection into an error; otherwise SIGPIPE would end the
    // program by default. The stream may take only a part of the data, and `sent` tells the caller
    // where to go on.
    const ssize_t count = send(m_Handle, data.data(), data.size(), MSG_NOSIGNAL);
    *sent = count > 0 ? u32(count) : 0;
    // Fetched before SetOption runs, which may change errno.
    const u32 error = Result(count < 0 ? -1 : 0);
    // A busy program may take nothing for a minute, although its computer answers. The system counts that as silence,
    // too, so the stream gets more time while it takes nothing more.
    const int patience = error == kSocketWouldBlock ? 3 * kPatience : kPatience;
    // Set after each attempt, so that the limit falls from 180000 ms back to 60000 ms once the
    // stream takes data again. A failure here does not affect the result.
    SetOption(IPPROTO_TCP, TCP_USER_TIMEOUT, &patience, sizeof patience);
    return error;
}

u32 CHostSocket::Receive(std::span<u8> room, u32* received)
{
    // Success with 0 bytes received into a room that is not empty means that the peer of a stream
    // has finished sending.
    const ssize_t count = recv(m_Handle, room.data(), room.size(), 0);
    *received = count > 0 ? u32(count) : 0;
    return Result(count < 0 ? -1 : 0);
}

u32 CHostSocket::SendTo(const SSockAddr& peer, std::span<const u8> datagram)
{
    const sockaddr_in host = ToHost(peer);
    const ssize_t count = sendto(m_Handle, datagram.data(), datagram.size(), MSG_NOSIGNAL, Generic(host), sizeof host);
    return Result(count < 0 ? -1 : 0);
}

// Uses recvmsg because its flags tell whether the datagram was cut. If 1500 bytes arrive for a
// room of 1000, `received` is 1000, the rest is lost, and the result is kSocketMessageTooLong
// although `peer` is valid.
u32 CHostSocket::ReceiveFrom(std::span<u8> room, u32* received, SSockAddr* peer)
{
    sockaddr_in host = {};
    iovec place = { room.data(), room.size() };
    msghdr message = {};
    message.msg_name = &host;
    message.msg_namelen = sizeof host;
    message.msg_iov = &place;
    message.msg_iovlen = 1;
    const ssize_t count = recvmsg(m_Handle, &message, 0);
    *received = count > 0 ? u32(count) : 0;
    *peer = FromHost(host);
    if (count < 0) return ErrorNumber(errno);
    return message.msg_flags & MSG_TRUNC ? kSocketMessageTooLong : 0;
}

std::vector<bool> FindReadableSockets(std::span<const CHostSocket* const> sockets)
{
    std::vector<pollfd> states;
    for (const CHostSocket* socket : sockets) states.push_back({ socket->m_Handle, POLLIN, 0 });
    // if `poll` fails, all sockets count as readable, because trying to read does not wait
    std::vector<bool> isReadable(sockets.size(), true);
    // The time of 0 makes this a mere look. Errors and hang-ups also set revents, so such sockets
    // count as readable and the next read reports what happened.
    if (poll(states.data(), states.size(), 0) >= 0)
        for (size_t i = 0; i < states.size(); ++i) isReadable[i] = states[i].revents != 0;
    return isReadable;
}

bool HasDefaultRoute() { return !InterfaceOfDefaultRoute().empty(); }

std::vector<u32> ListHostAddresses()
{
    const std::string preferred = InterfaceOfDefaultRoute();
    std::vector<std::pair<int, u32>> ranked;
    ifaddrs* all = nullptr;
    if (getifaddrs(&all) != 0) return {};
    for (const ifaddrs* i = all; i; i = i->ifa_next) {
        if (!i->ifa_addr || i->ifa_addr->sa_family != AF_INET || !(i->ifa_flags & IFF_UP)) continue;
        const u32 ip = FromHost(*reinterpret_cast<const sockaddr_in*>(i->ifa_addr)).Ip;
        // These are the loopback addresses, which begin with 127, and the link-local ones, which
        // begin with 169.254.
        const bool leadsNowhere = ip >> 24 == 127 || ip >> 16 == 0xA9FE;
        // Rank 0 is the interface of the default route, 1 any other, and 2 an address that leads
        // nowhere. The stable sort keeps the system's order within a rank.
        ranked.emplace_back(leadsNowhere ? 2 : i->ifa_name != preferred, ip);
    }
    freeifaddrs(all);
    std::ranges::stable_sort(ranked, {}, [](const auto& entry) { return entry.first; });
    const bool hasOthers = !ranked.empty() && ranked.front().first < 2;
    std::vector<u32> addresses;
    // Addresses of rank 2 are listed only if there is nothing better: ranks 0, 1, 2 give two
    // addresses, while 2, 2 give both.
    for (const auto& [rank, ip] : ranked)
        if (rank < 2 || !hasOthers) addresses.push_back(ip);
    return addresses;
}

std::string GetHostName()
{
    char name[256] = "";
    // The last byte is kept out of reach and stays zero, so even a name that was cut has an end.
    return gethostname(name, sizeof name - 1) == 0 ? name : "";
}

std::vector<u32> ResolveHostName(const std::string& name)
{
    addrinfo wanted = {}, *found = nullptr;
    wanted.ai_family = AF_INET;
    // Without a socket type, the system would list the same address once for each type.
    wanted.ai_socktype = SOCK_STREAM;
    // This may wait for a name server, unlike the calls on sockets above.
    if (getaddrinfo(name.c_str(), nullptr, &wanted, &found) != 0) return {};
    std::vector<u32> addresses;
    for (const addrinfo* i = found; i; i = i->ai_next)
        addresses.push_back(FromHost(*reinterpret_cast<const sockaddr_in*>(i->ai_addr)).Ip);
    freeaddrinfo(found);
    return addresses;
}
