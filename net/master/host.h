#pragma once

#include "net/form/infos.h"

class TiXmlElement;

// The address, names and kind of a server or of a player's game, for example one that the master server lists.
class CNetMasterHost : public CMwNod {
    MW_CLASS(CNetMasterHost, CMwNod)

    CNetMasterHost();
    void Archive(CClassicArchive& archive) override;

    void SetAddress(const SSockAddr& address);
    void SetNames(CFastString hostName, CFastString titleId);
    void CopyFromServerInfo(const CNetServerInfo& info);
    void UpdateServerInfo();

    virtual void WriteXml(TiXmlElement& /*host*/, bool /*isActive*/) {}
    virtual void RefreshKind() { HostKind = GetKind(); }
    virtual bool IsOnline() const { return true; }
    virtual bool IsServer() const { return false; }
    virtual bool IsFull() const { return false; }
    virtual bool IsIdle() const { return true; }
    virtual const CFastString* GetServerHostName() const { return nullptr; }
    virtual u8 GetKind() const { return 0x40; }
    bool IsKindValid() const { return (HostKind & 0xE0) == 0x40; }

    u8 HostKind = 0x40;
    SSockAddr Address;
    CFastString NetHostName, TitleIdName;
    CMwNodRef<CNetServerInfo> ServerInfo;
    bool InfoFilled = false; // whether CopyFromServerInfo has set ServerInfo, which Archive then leaves as it is

private:
    void SetNetHostName(const CFastString& name);
};

// The description of a master server. No code here uses it.
class CNetMasterServerInfo : public CMwNod {
    MW_CLASS(CNetMasterServerInfo, CMwNod)

    enum class ELevel : u32 { Beginner, Normal, Expert, Unknown };

    CFastString Addr, Path, Name;
    ELevel Level = ELevel::Unknown;
    u32 NbOnline = 0, NbServer = 0;
};
