#pragma once

#include "core/nod.h"
#include "net/remote/remote_control.h"
#include "net/socket/sockets.h"

class CMwCmdFastCall;
class CRemoteConnection;

// Connects tools with the remote control by TCP. Also sends the game's own calls to the tools that have enabled them.
class CNetIPC : public CMwNod {
    MW_CLASS(CNetIPC, CMwNod)

    ~CNetIPC() override;

    // Tools on this machine may always connect, others only from `allowedOtherMachine`. If the Ip of
    // `allowedOtherMachine` is 0, every tool may. Returns false if no port could be opened.
    bool Listen(const SSockAddr& allowedOtherMachine, u16 port, SSockAddr bindAddress, int backlog = 8,
                u32 maxPacketSize = 0x100000);

    std::function<void(SRpcUser& caller, bool isClosed)> OnConnection;
    u32 Port = 0;
    CFastString VersionString = "KVZRemote 2"; // greets every tool
    u32 MaxPacketSize = 0;

private:
    // The connections are shared, because a loop may still hold one that was closed meanwhile.
    using FConnection = std::shared_ptr<CRemoteConnection>;

    void Tick();
    void FlushAll();
    void Accept();
    void Greet(CNetTcpConnectedSocket socket, const SSockAddr& peer);
    void Receive(CRemoteConnection& connection);
    void Handle(CRemoteConnection& connection, u32 handle, CFastString text);
    void RunCalls(CRemoteConnection& connection);
    bool RemoteSend(u32 handle, std::string_view targetWithApiMask, const CFastString& text);
    template <class F> void Try(const FConnection& connection, F action);
    void Close(const FConnection& connection);

    SSockAddr m_AllowedOtherMachine;
    CNetTcpUnconnectedServerSocket m_Socket;
    CMwNodRef<CMwCmdFastCall> m_TickCommand;
    // a tool that has used a wrong password moves to the end, so that another tool has the next try
    std::vector<FConnection> m_Connections;
    const std::shared_ptr<bool> m_IsInTick = std::make_shared<bool>(false);
};
