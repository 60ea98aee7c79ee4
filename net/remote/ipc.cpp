#include "net/remote/ipc.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/commands/frame_moments.h"
#include "core/text/format.h"
#include "net/remote/connection.h"
#include "net/remote/server_calls.h"
#include "net/socket/address.h"

#include <algorithm>
#include <sys/socket.h>

constexpr std::string_view kTransport = "kvz://remote";

MW_CLASS_TABLE(CNetIPC) = {
    .ClassId = 0x12020000,
    .Factory = MwNew<CNetIPC>,
    .Members = {
        FIELD(Port),
        FIELD(VersionString),
        FIELD(MaxPacketSize),
    },
};

CNetIPC::~CNetIPC()
{
    if (!m_TickCommand) return;
    m_TickCommand->Stop();
    CMwCmdBufferCore::s_Instance->RemoveHighFreqFastCall(MwBind<&CNetIPC::FlushAll>(*this));
    RpcUnregisterTransport(kTransport);
    while (!m_Connections.empty()) Close(m_Connections.back());
}

bool CNetIPC::Listen(const SSockAddr& allowedOtherMachine, u16 port, SSockAddr bindAddress, int backlog,
                     u32 maxPacketSize)
{
    m_AllowedOtherMachine = allowedOtherMachine;
    MaxPacketSize = maxPacketSize;
    if (SockAddrIsLoopback(allowedOtherMachine)) bindAddress = { kLoopbackAddress };
    if (!m_Socket.Open(false, &port, bindAddress)) return false;
    Port = port;
    m_Socket.Listen(backlog == -1 ? SOMAXCONN : backlog);
    xmlrpc_limit_set(XMLRPC_XML_SIZE_LIMIT_ID, maxPacketSize);

    CMwCmdBufferCore& core = *CMwCmdBufferCore::s_Instance;
    m_TickCommand = &core.GetBuffer(kMomentReceive).AddFastCall(MwBind<&CNetIPC::Tick>(*this));
    core.AddHighFreqFastCall(MwBind<&CNetIPC::FlushAll>(*this));
    RpcRegisterTransport(CFastString(kTransport),
                         [this](u32 handle, const CFastString& target, const CFastString& text) {
                             return RemoteSend(handle, target, text);
                         });
    return true;
}

// Calls `action` for a connection. If `action` fails, this connection is closed, and no other.
template <class F> void CNetIPC::Try(const FConnection& connection, F action)
{
    try {
        if (connection->Socket.IsOpen()) action(*connection);
    } catch (const CNetSystemError&) {
        Close(connection);
    }
}

void CNetIPC::Close(const FConnection& connection)
{
    const FConnection closed = connection;
    if (std::erase(m_Connections, closed) == 0) return;
    closed->Socket.Close();
    if (OnConnection) OnConnection(closed->Auth, true);
}

void CNetIPC::Tick()
{
    const std::shared_ptr<bool> isInTick = m_IsInTick; // keeps the flag alive if a method ends the remote control
    if (*isInTick) return;                             // a method may let frames pass, which call Tick again
    *isInTick = true;
    Accept();
    for (const FConnection& connection : std::vector(m_Connections))
        Try(connection, [this](CRemoteConnection& each) { Receive(each); });
    *isInTick = false;
}

void CNetIPC::FlushAll()
{
    for (const FConnection& connection : std::vector(m_Connections))
        Try(connection, std::mem_fn(&CRemoteConnection::Flush));
}

void CNetIPC::Accept()
{
    try {
        CNetTcpConnectedSocket socket;
        for (SSockAddr peer; m_Socket.Accept(false, &socket, &peer);) {
            const bool isAllowed = m_AllowedOtherMachine.Ip == 0 || SockAddrIsLoopback(peer) ||
                                   (peer.Ip == m_AllowedOtherMachine.Ip &&
                                    (m_AllowedOtherMachine.Port == 0 || peer.Port == m_AllowedOtherMachine.Port));
            if (isAllowed) Greet(std::move(socket), peer);
            socket.Close();
        }
    } catch (const CNetSystemError&) { // for example, the tool that wanted to connect has gone
    }
}

void CNetIPC::Greet(CNetTcpConnectedSocket socket, const SSockAddr& peer)
{
    const FConnection connection = std::make_shared<CRemoteConnection>(std::move(socket));
    m_Connections.push_back(connection);
    connection->Auth.Origin = SockAddrToString(peer, true);
    if (OnConnection) OnConnection(connection->Auth, false);
    CFastString refusal;
    RpcCheckLogin("User", kRpcOpenPassword, connection->Auth, &refusal);
    Try(connection, [this](CRemoteConnection& each) { each.Send(0, VersionString); });
}

// Reads what a tool sends, and runs its calls. The amount in each tick is limited, because a tool may send calls faster
// than they run, or read the answers too slowly.
void CNetIPC::Receive(CRemoteConnection& connection)
{
    constexpr size_t kMaxCalls = 8;
    u8 room[16384];
    connection.Flush();
    RunCalls(connection);
    for (int i = 0; i < 64 && (i == 0 || !connection.IsSending()); ++i) {
        if (!connection.Socket.IsOpen() || connection.Calls.size() > kMaxCalls) return;
        std::span<const u8> bytes = connection.Socket.Receive(room);
        if (bytes.empty()) return;
        // Many tools send the size and the text of a call one after the other. Their system holds the text back until
        // this one has confirmed the size, which it would otherwise do 40 ms later.
        connection.Socket.ConfirmAtOnce();
        while (!bytes.empty())
            if (connection.Reader.Read(&bytes, MaxPacketSize)) {
                Handle(connection, connection.Reader.GetHandle(), std::move(connection.Reader.Text));
                if (!connection.Socket.IsOpen()) return;
            }
    }
}

void CNetIPC::Handle(CRemoteConnection& connection, u32 handle, CFastString text)
{
    constexpr u32 kCallOfTool = 0x80000000;
    RemoveControlChars(text);
    if (!(handle & kCallOfTool)) {
        if (handle == connection.LastGameCallHandle) RpcDeliverAnswer(handle, true, text);
        return;
    }
    connection.Calls.push_back({ handle, std::move(text) });
    if (connection.Calls.size() == 1) RunCalls(connection);
}

// Runs the waiting calls of a tool. All tools of a machine share its address, so after a wrong password from one of
// them the others must wait to log in, too. The tool with the wrong password then moves behind the others, so that they
// go first.
void CNetIPC::RunCalls(CRemoteConnection& connection)
{
    auto& calls = connection.Calls;
    while (!calls.empty() && !RpcMustLoginWait(calls.front().Text, connection.Auth)) {
        const CRemoteConnection::SCall call = std::move(calls.front());
        calls.pop_front();
        CFastString response;
        RpcProcessRequest(call.Text, &response, connection.Auth);
        if (!connection.Socket.IsOpen()) return; // the call may have closed the connection, or ended the remote control
        connection.Send(call.Handle, response);
        if (!RpcMustLoginWait(call.Text, connection.Auth)) continue;
        const auto place = std::ranges::find(m_Connections, &connection, &FConnection::get);
        std::rotate(place, place + 1, m_Connections.end());
    }
}

// Sends a call of the game to the tools. The number in "kvz://remote?api=2" is a mask: bit 1 is set, so the call only
// goes to tools whose ApiIndex is 1. Returns false if no tool gets the call.
bool CNetIPC::RemoteSend(u32 handle, std::string_view targetWithApiMask, const CFastString& text)
{
    constexpr std::string_view kVersions = "kvz://remote?api=";
    u32 versions = ~0u;
    if (targetWithApiMask.starts_with(kVersions) &&
        !ParseNatural(targetWithApiMask.substr(kVersions.size()), &versions))
        versions = 0;
    bool isSent = false;
    for (const FConnection& connection : std::vector(m_Connections))
        if (connection->Auth.CallbacksEnabled && versions >> connection->Auth.ApiIndex & 1)
            Try(connection, [&](CRemoteConnection& each) {
                each.LastGameCallHandle = handle;
                each.Send(handle, text);
                isSent = true;
            });
    return isSent;
}
