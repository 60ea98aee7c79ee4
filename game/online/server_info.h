#pragma once

#include "net/master/host.h"

class CXmlShortNameChildFields;

// How much of a server's record is to be sent again, from the least to the most.
enum class EServerInfoUpdate : u8 { None, State, Settings, All };

// A server, a player whom the master server lists, or the game on this machine.
class CGameNetServerInfo : public CNetMasterHost {
    MW_CLASS(CGameNetServerInfo, CNetMasterHost)

    void Archive(CClassicArchive& archive) override; // archives what a server tells programs that look for servers
    // Archives what the players on the server need to know, as far as `kind` asks for it.
    virtual void ArchiveState(CClassicArchive& archive, EServerInfoUpdate kind);
    // reads a server or a player, as the master server lists them; always returns true
    virtual bool ReadXml(const TiXmlElement& host) = 0;

    void RefreshKind() override; // marks the record as changed; to be called after every change of it
    bool IsServer() const override;
    bool IsIdle() const override { return ServerHostName.empty(); }
    const CFastString* GetServerHostName() const override { return &ServerHostName; }
    bool IsPrivate() const { return m_IsPrivate || HasMark('p') || HasMark('f'); }
    bool IsPrivateForSpectator() const { return m_IsPrivateForSpectator || HasMark('s') || HasMark('f'); }
    bool AcceptsReferees() const { return m_AcceptsReferees; }
    virtual void GetMaxCounts(u32* players, u32* spectators) const = 0;
    virtual void GetMaxCountsWithOffsets(u32* players, u32* spectators) const = 0;
    virtual u32 GetVehicleNetQuality() const = 0; // 2 for the high quality, 1 for the low one; no code calls it
    // Values that a kind of game can exchange with the master server, as "rt", "scn" and "sn". No kind here has any.
    virtual u32 GetRtValue() const { return 0; }
    virtual void SetRtValue(u32) {}
    virtual CFastStringInt GetScnText() const { return {}; }
    virtual void SetSnText(const CFastStringInt&) {}

    // raises LevelToSend to `level`, but never lowers it; returns the former LevelToSend
    EServerInfoUpdate UpgradeInfoLevel(EServerInfoUpdate level);
    void RaisePendingUpdate(EServerInfoUpdate level);
    virtual void ApplyPendingChanges();

    void SetServerMode(bool isServer, bool isPrivate, bool isPrivateForSpectator, bool acceptsReferees);
    void UpdateServerMode(bool isServer); // calls SetServerMode with the values that follow from the passwords
    void SetPlayerPassword(const CFastString& password);
    void SetSpectatorPassword(const CFastString& password);
    void SetRefereePassword(const CFastString& password);
    const CFastString& GetPlayerPassword() const { return m_PlayerPassword; }
    const CFastString& GetSpectatorPassword() const { return m_SpectatorPassword; }
    const CFastString& GetRefereePassword() const { return m_RefereePassword; }
    void SetServerHostName(const CFastString& joinedServerLogin);
    void ClearServerHostName() { SetServerHostName({}); }
    void SetRates(u32 download, u32 upload);
    u32 GetDownloadRate() const { return DownloadRate; }

    static constexpr u32 kNoRoundTrip = 0xFFFFFFFF;

    u32 State = 0;
    u32 ChallengeSequenceNumber = 0;
    u32 RoundTrip = 0; // ms
    u32 LadderMatchId = 0xFFFFFFFF;
    u32 RefereesCount = 0;
    bool CallVoteEnabled = true;
    bool QuickInfoReceived = false;
    CFastString AdvertisingSuffix;
    CFastString CannotJoinReason;     // empty: this program knows no reason
    bool IsServerModeChanged = false; // becomes true when a server's passwords or mode are set; no code reads it
    bool IsDirty = true;
    // How much of the record has to be sent; None once that was done.
    EServerInfoUpdate LevelToSend = EServerInfoUpdate::State;

protected:
    void ReadHost(const CXmlShortNameChildFields& fields);

    u32 DownloadRate = 0x100000, UploadRate = 0x10000; // bytes a second
    // For a server: kServerMark, and a letter if players or spectators need a password. For a player: the login of the
    // server that the player has joined, or an empty text.
    CFastString ServerHostName;

private:
    bool HasMark(char mark) const;
    enum class EPing : u32;
    EPing GetPingEnum() const;
    u32 GetPing() const { return RoundTrip == kNoRoundTrip ? 999 : RoundTrip; }

    CFastString m_PlayerPassword, m_SpectatorPassword, m_RefereePassword;
    bool m_IsPrivate = false, m_IsPrivateForSpectator = false, m_AcceptsReferees = false;
    EServerInfoUpdate m_LevelOfPendingChanges = EServerInfoUpdate::None;
};
