/*
 * Holds and transfers the description of a server or a client: its game, version and computer
 * name, and for a server also its local addresses. The order of calls in each ArchiveFields is the
 * order of the bytes, so a change there needs the same change at the other end. A client's
 * addresses are not sent at all.
 */
#include "net/form/infos.h"

#include "net/socket/address.h"

#include <algorithm>

MW_CLASS_TABLE(CNetServerInfo) = {
    .ClassId = 0x12002000,
    .Members = {
        FIELD(GameID),
        FIELD(GameVersion),
        FIELD(SessionTitleId),
        FIELD(HostName),
        VALUE(CFastString, LocalIP, .Access = kRead, GET(GetLocalIP)),
        VALUE(u32, LocalUDPPort, .Access = kRead, GET(GetLocalUDPPort)),
        VALUE(u32, LocalTCPPort, .Access = kRead, GET(GetLocalTCPPort)),
        VALUE(CFastString, RemoteIP, .Access = kRead, GET(GetRemoteIP)),
        VALUE(u32, RemoteUDPPort, .Access = kRead, GET(GetRemoteUDPPort)),
        VALUE(u32, RemoteTCPPort, .Access = kRead, GET(GetRemoteTCPPort)),
    },
};

MW_CLASS_TABLE(CNetClientInfo) = {
    .ClassId = 0x12003000,
    .Members = {
        FIELD(GameID),
        FIELD(GameVersion),
        FIELD(HostName),
        VALUE(CFastString, LocalIP, .Access = kRead, GET(GetLocalIP)),
        VALUE(CFastString, RemoteIP, .Access = kRead, GET(GetRemoteIP)),
    },
};

CNetServerInfo::CNetServerInfo(CFastString gameId, CFastString gameVersion)
    : GameID(std::move(gameId)), GameVersion(std::move(gameVersion))
{
}

// Writes or reads the name of a computer. Tabs and line ends become blanks, so that the name stays in one line when a
// tool shows the list of banned players.
static void DoHostName(SNetFormCursor& fields, CFastString* name)
{
    fields.DoText(name, 0, 255);
    // DoText has refused the other control characters, so only tab, line feed and carriage return
    // are left to replace. A writer has already sent the name unchanged by now, which is why the
    // reader must replace them too.
    std::ranges::replace_if(
        *name, [](char c) { return u8(c) < ' '; }, ' ');
}

void CNetServerInfo::ArchiveFields(SNetFormCursor& fields)
{
    // This text and HostName may be empty, the two between may not. The shortest server info takes
    // 21 bytes: 1 + 5 + 2 + 1 for the texts and 12 for the addresses.
    fields.DoText(&SessionTitleId, 0, 255);
    fields.DoText(&GameID, 4, 255);
    fields.DoText(&GameVersion, 1, 255);
    DoHostName(fields, &HostName);
    fields.DoAddress(&LocalTcp);
    fields.DoAddress(&LocalUdp);
}

void CNetServerInfo::SetAddresses(u32 ip, u16 tcpPort, u16 udpPort)
{
    // ArchiveFields reads only the Local pair, so the Remote pair keeps what is set here.
    LocalTcp = RemoteTcp = { ip, tcpPort };
    LocalUdp = RemoteUdp = { ip, udpPort };
}

CFastString CNetServerInfo::GetLocalIP() const { return SockAddrToString(LocalTcp, false); }
CFastString CNetServerInfo::GetRemoteIP() const { return SockAddrToString(RemoteTcp, false); }

CNetClientInfo::CNetClientInfo(CFastString gameId, CFastString gameVersion)
    : GameID(std::move(gameId)), GameVersion(std::move(gameVersion))
{
}

void CNetClientInfo::ArchiveFields(SNetFormCursor& fields)
{
    fields.DoText(&GameID, 4, 255);
    fields.DoText(&GameVersion, 1, 255);
    DoHostName(fields, &HostName);
}

CFastString CNetClientInfo::GetLocalIP() const { return SockAddrToString(Local); }
CFastString CNetClientInfo::GetRemoteIP() const { return SockAddrToString(Remote); }
