/*
 * Keeps the address, names and kind of a host, saves and loads them, and mirrors them in
 * ServerInfo. The setters change the host's own fields and then call RefreshKind, which a derived
 * class may override; they leave ServerInfo as it is until UpdateServerInfo runs.
 */
#include "net/master/host.h"

MW_CLASS_TABLE(CNetMasterHost) = {
    .ClassId = 0x12015000,
    .Members = {
        FIELD(NetHostName, SET(SetNetHostName)),
        FIELD(TitleIdName),
    },
};

MW_CLASS_TABLE(CNetMasterServerInfo) = {
    .ClassId = 0x12019000,
    .Members = {
        FIELD(Addr),
        FIELD(Path),
        FIELD(Name),
        FIELD(Level, .Values = {"Beginner", "Normal", "Expert"}),
        FIELD(NbOnline),
        FIELD(NbServer),
    },
};

CNetMasterHost::CNetMasterHost() : ServerInfo(new CNetServerInfo) {}

void CNetMasterHost::Archive(CClassicArchive& archive)
{
    archive.DoNat8(&HostKind);
    // The kind comes first so that a load can stop at one outside 0x40 to 0x5F; the address and
    // names then keep their former values.
    if (!archive.IsWriting && !IsKindValid()) return;
    archive.DoNat32(&Address.Ip);
    archive.DoNat16(&Address.Port);
    archive.DoString(&NetHostName);
    archive.DoString(&TitleIdName);
    if (!archive.IsWriting && !InfoFilled) UpdateServerInfo();
}

void CNetMasterHost::SetAddress(const SSockAddr& address)
{
    Address = address;
    RefreshKind();
}

void CNetMasterHost::SetNetHostName(const CFastString& name)
{
    NetHostName = name;
    RefreshKind();
}

void CNetMasterHost::SetNames(CFastString hostName, CFastString titleId)
{
    NetHostName = std::move(hostName);
    TitleIdName = std::move(titleId);
    RefreshKind();
}

void CNetMasterHost::CopyFromServerInfo(const CNetServerInfo& info)
{
    InfoFilled = true;
    CNetServerInfo& own = *ServerInfo;
    own.GameID = info.GameID;
    own.GameVersion = info.GameVersion;
    own.SessionTitleId = info.SessionTitleId;
    own.HostName = info.HostName;
    own.LocalTcp = info.LocalTcp;
    own.LocalUdp = info.LocalUdp;
    own.RemoteTcp = info.RemoteTcp;
    own.RemoteUdp = info.RemoteUdp;
    Address = info.RemoteTcp;
    NetHostName = info.HostName;
    TitleIdName = info.SessionTitleId;
    RefreshKind();
}

void CNetMasterHost::UpdateServerInfo()
{
    constexpr u16 kUsualPort = 7000;
    // A host with an IP but port 0 gets 7000 in ServerInfo, while Address.Port stays 0 and is
    // saved as 0 again. With no IP either, the port stays 0.
    const u16 port = Address.Port == 0 && Address.Ip != 0 ? kUsualPort : Address.Port;
    ServerInfo->SetAddresses(Address.Ip, port, port);
    ServerInfo->SessionTitleId = TitleIdName;
    ServerInfo->HostName = NetHostName;
}
