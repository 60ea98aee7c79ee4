/*
 * Keeps what the records of servers and players have in common, and tracks how much of a record
 * must be sent again. Passwords pass through SetServerMode into ServerHostName, whose mark and
 * letter tell what is a server and who needs a password. Changes of the host name or the rates end
 * in RefreshKind, which raises LevelToSend to at least State. Archive and ArchiveState carry the
 * record between programs, while ReadHost fills it from the master server's list.
 */
#include "game/online/server_info.h"

#include "core/archive_fields.h"
#include "net/socket/address.h"
#include "xml/fields.h"

#include <algorithm>

constexpr std::string_view kServerMark = "#SRV#";

// The order has to match the texts of PingEnum in the table below, from no star to four.
enum class CGameNetServerInfo::EPing : u32 { None, Slow, Fair, Good, Best };

MW_CLASS_TABLE(CGameNetServerInfo) = {
    .ClassId = 0x0302E000,
    .Members = {
        VALUE(bool, IsIdle_ForMasterServer, .Access = kRead, GET(IsIdle)),
        VALUE(bool, IsOnline, .Access = kRead, GET(IsOnline)),
        VALUE(bool, IsServer, .Access = kRead, GET(IsServer)),
        VALUE(bool, IsPrivate, .Access = kRead, GET(IsPrivate)),
        VALUE(bool, IsPrivateForSpectator, .Access = kRead, GET(IsPrivateForSpectator)),
        VALUE(bool, AcceptReferees, .Access = kRead, GET(AcceptsReferees)),
        FIELD(RefereesCount),
        FIELD(LadderMatchId, .Access = kRead),
        FIELD(DownloadRate, .Access = kRead),
        FIELD(UploadRate, .Access = kRead),
        VALUE(EPing, PingEnum, .Access = kRead, .Values = {"    ", "*   ", "**  ", "*** ", "****"}, GET(GetPingEnum)),
        VALUE(u32, Ping, .Access = kRead, GET(GetPing)),
        FIELD(ServerHostName, SET(SetServerHostName)),
        FIELD(State, .Access = kRead),
        FIELD(ChallengeSequenceNumber, .Access = kRead),
        FIELD(QuickInfoReceived, .Access = kRead),
        FIELD(RoundTrip, .Access = kRead),
        FIELD(CallVoteEnabled),
        FIELD(AdvertisingSuffix),
    },
};

void CGameNetServerInfo::RefreshKind()
{
    CNetMasterHost::RefreshKind();
    IsDirty = true;
    UpgradeInfoLevel(EServerInfoUpdate::State);
}

bool CGameNetServerInfo::IsServer() const { return ServerHostName.starts_with(kServerMark); }

bool CGameNetServerInfo::HasMark(char mark) const
{
    // The length must fit exactly: "#SRV#p" has the mark 'p', but "#SRV#px" has none.
    return ServerHostName.size() == kServerMark.size() + 1 && IsServer() && ServerHostName.back() == mark;
}

CGameNetServerInfo::EPing CGameNetServerInfo::GetPingEnum() const
{
    // Each limit belongs to the slower class: 199 ms is Best, 200 ms is Good. kNoRoundTrip is the
    // largest u32, so it ends up as None.
    return RoundTrip < 200    ? EPing::Best
           : RoundTrip < 700  ? EPing::Good
           : RoundTrip < 2000 ? EPing::Fair
           : RoundTrip < 5000 ? EPing::Slow
                              : EPing::None;
}

EServerInfoUpdate CGameNetServerInfo::UpgradeInfoLevel(EServerInfoUpdate level)
{
    // Comparing levels relies on the enumerators standing in rising order. With State stored, a
    // call with Settings stores Settings and returns State.
    return std::exchange(LevelToSend, std::max(LevelToSend, level));
}

void CGameNetServerInfo::RaisePendingUpdate(EServerInfoUpdate level)
{
    // LevelToSend stays untouched until ApplyPendingChanges takes the level over.
    m_LevelOfPendingChanges = std::max(m_LevelOfPendingChanges, level);
}

void CGameNetServerInfo::ApplyPendingChanges()
{
    // This raises the level to State even if nothing is pending; a higher pending level then
    // raises it further.
    RefreshKind();
    UpgradeInfoLevel(std::exchange(m_LevelOfPendingChanges, EServerInfoUpdate::None));
}

void CGameNetServerInfo::SetServerMode(bool isServer, bool isPrivate, bool isPrivateForSpectator, bool acceptsReferees)
{
    m_IsPrivate = isServer && isPrivate;
    m_IsPrivateForSpectator = isServer && isPrivateForSpectator;
    m_AcceptsReferees = isServer && acceptsReferees;
    // Clearing the name also runs RefreshKind, so the record is marked as changed on this path,
    // too.
    if (!isServer) return ClearServerHostName();
    ServerHostName = kServerMark;
    // 'p' stands for players only, 's' for spectators only and 'f' for both; without a password
    // the name stays the bare mark.
    if (isPrivate || isPrivateForSpectator) ServerHostName += !isPrivateForSpectator ? 'p' : !isPrivate ? 's' : 'f';
    IsServerModeChanged = true;
    RefreshKind();
}

void CGameNetServerInfo::UpdateServerMode(bool isServer)
{
    SetServerMode(isServer, !m_PlayerPassword.empty(), !m_SpectatorPassword.empty(), !m_RefereePassword.empty());
}

void CGameNetServerInfo::SetPlayerPassword(const CFastString& password)
{
    if (password == m_PlayerPassword) return;
    m_PlayerPassword = password;
    IsServerModeChanged = true;
    UpdateServerMode(IsServer());
}

void CGameNetServerInfo::SetSpectatorPassword(const CFastString& password)
{
    if (password == m_SpectatorPassword) return;
    m_SpectatorPassword = password;
    IsServerModeChanged = true;
    UpdateServerMode(IsServer());
}

void CGameNetServerInfo::SetRefereePassword(const CFastString& password)
{
    if (password == m_RefereePassword) return;
    m_RefereePassword = password;
    // A referee password adds no letter to the host name; it only decides m_AcceptsReferees.
    UpdateServerMode(IsServer());
}

void CGameNetServerInfo::SetServerHostName(const CFastString& joinedServerLogin)
{
    ServerHostName = joinedServerLogin;
    RefreshKind();
}

void CGameNetServerInfo::SetRates(u32 download, u32 upload)
{
    DownloadRate = download;
    UploadRate = upload;
    RefreshKind();
}

void CGameNetServerInfo::Archive(CClassicArchive& archive)
{
    CNetMasterHost::Archive(archive);
    // Without a valid kind, nothing follows the part of the base class, and QuickInfoReceived
    // keeps its value.
    if (!IsKindValid()) return;
    DoFields(archive, ServerHostName);
    if (!archive.IsWriting) QuickInfoReceived = true;
}

void CGameNetServerInfo::ArchiveState(CClassicArchive& archive, EServerInfoUpdate kind)
{
    constexpr u32 kSpectatorBit = 1u << 31, kPlayerBit = 1 << 30, kRefereeBit = 1 << 29;
    // The three highest bits of the word carry the flags, so only the lower 29 bits of State
    // travel: 0xFFFFFFFF arrives as 0x1FFFFFFF.
    u32 word = (State & (kRefereeBit - 1)) | (IsPrivateForSpectator() ? kSpectatorBit : 0) |
               (IsPrivate() ? kPlayerBit : 0) | (m_AcceptsReferees ? kRefereeBit : 0);
    DoFields(archive, word, ChallengeSequenceNumber);
    if (!archive.IsWriting) {
        State = word & (kRefereeBit - 1);
        m_IsPrivateForSpectator = word & kSpectatorBit;
        m_IsPrivate = word & kPlayerBit;
        m_AcceptsReferees = word & kRefereeBit;
    }
    if (kind == EServerInfoUpdate::All) DoFields(archive, DownloadRate, UploadRate);
    // Reader and writer must pass the same kind, since the bytes do not tell which fields follow.
    if (kind < EServerInfoUpdate::Settings) return;
    u8 isVoteEnabled = CallVoteEnabled;
    DoFields(archive, isVoteEnabled);
    CallVoteEnabled = isVoteEnabled != 0;
}

void CGameNetServerInfo::ReadHost(const CXmlShortNameChildFields& fields)
{
    SSockAddr address;
    ParseDottedAddress(fields.Text("p"), &address); // does not read host names, because they would have to be looked up
    // A port outside 1 to 65535, such as 70000, is ignored and leaves the address as the line
    // above made it.
    if (const u32 port = fields.Number("q"); port != 0 && port <= 0xFFFF) address.Port = u16(port);
    AdvertisingSuffix = fields.Text("ad");
    SetAddress(address);
    SetNames(fields.Text("hn"), fields.Text("ti"));
}
