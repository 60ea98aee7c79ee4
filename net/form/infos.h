#pragma once

#include "net/form/nod.h"

// The game and the addresses of a server.
class CNetServerInfo : public CNetNod {
    MW_CLASS(CNetServerInfo, CNetNod)

    CNetServerInfo() = default;
    CNetServerInfo(CFastString gameId, CFastString gameVersion);
    // leaves out the remote addresses, which the receiver fills in itself
    void ArchiveFields(SNetFormCursor& fields) override;
    bool IsReliable() const override { return true; }

    void SetAddresses(u32 ip, u16 tcpPort, u16 udpPort);

    CFastString GameID, GameVersion, SessionTitleId, HostName;
    SSockAddr LocalTcp, LocalUdp, RemoteTcp, RemoteUdp;

private:
    CFastString GetLocalIP() const;
    CFastString GetRemoteIP() const;
    u32 GetLocalUDPPort() const { return LocalUdp.Port; }
    u32 GetLocalTCPPort() const { return LocalTcp.Port; }
    u32 GetRemoteUDPPort() const { return RemoteUdp.Port; }
    u32 GetRemoteTCPPort() const { return RemoteTcp.Port; }
};

class CNetClientInfo : public CNetNod {
    MW_CLASS(CNetClientInfo, CNetNod)

    CNetClientInfo() = default;
    CNetClientInfo(CFastString gameId, CFastString gameVersion);
    void ArchiveFields(SNetFormCursor& fields) override;
    bool IsReliable() const override { return true; }

    CFastString GameID, GameVersion, HostName;
    // On the server, `Remote` is the address that the client's datagrams come from. Until the first datagram arrives,
    // `Remote` is the address of the TCP connection.
    SSockAddr Local, Remote;

private:
    CFastString GetLocalIP() const;
    CFastString GetRemoteIP() const;
};
