/*
 * Keeps the record of a game server and passes it between machines. Archive handles the
 * description of a host and ArchiveState the state of its game; both rely on helpers in which the
 * same statements read and write, so the order of the fields is the format and must match on both
 * sides. Settings for later wait in members that begin with Next, until ApplyPendingChanges or
 * ApplyNextMaxCounts takes them over. Team profiles report changes to their record through a
 * callback, which raises its info level.
 */
#include "game/online/ctn_server_info.h"

#include "core/archive_fields.h"
#include "core/text/format.h"
#include "core/text/i18n.h"
#include "game/game_state.h"
#include "game/map/lists/challenge_info.h"
#include "game/online/ladder_server_type.h"
#include "game/online/script_settings.h"
#include "game/player_name.h"
#include "game/players/team_profile.h"
#include "plug/font/text_state.h"
#include "system/packs/pack_manager.h"

#include <algorithm>

// The counts of places go through getters that add the extra guests, so they can differ from the
// raw numbers in `Places`. Setters stand where a value must be normalized, limited or connected to
// the record.
MW_CLASS_TABLE(CGameCtnNetServerInfo) = {
    .ClassId = 0x030BB000,
    .Factory = MwNew<CGameCtnNetServerInfo>,
    .Members = {
        FIELD(ServerName, SET(SetServerName)),
        FIELD(Comment),
        FIELD(ServerVersionBuild, .Access = kRead),
        FIELD(PlayerName, .Access = kRead),
        FIELD(IsBuddy_HackForServerInfoUsedAsPlayer, .Access = kRead),
        VALUE(u32, PlayerCount, .Access = kRead, GET(GetPlayerCount)),
        VALUE(u32, MaxPlayerCount, .Access = kRead, GET(GetMaxPlayerCount)),
        VALUE(CFastString, PlayerCountOverMax, .Access = kRead, GET(GetPlayerCountOverMax)),
        VALUE(u32, SpectatorCount, .Access = kRead, GET(GetSpectatorCount)),
        VALUE(u32, MaxSpectatorCount, .Access = kRead, GET(GetMaxSpectatorCount)),
        FIELD(PlayersLevelMin, .Access = kRead),
        FIELD(PlayersLevelAvg, .Access = kRead),
        FIELD(PlayersLevelMax, .Access = kRead),
        FIELD(ServerLevel, .Access = kRead),
        FIELD(LadderMode, .Access = kRead, .Values = {"No Ladder", "Forced"}),
        FIELD(LadderServerLimitMax),
        FIELD(LadderServerLimitMin),
        VALUE(bool, HasBuddies, .Access = kRead, GET(GetHasBuddies)),
        FIELD(IsFavourite, .Access = kRead),
        FIELD(NbChallenges, .Access = kRead),
        FIELD(AllowDownload),
        FIELD(DisableHorns),
        FIELD(HideServer),
        FIELD(ValidationMode, .Values = {"|RefereeMode|Top3", "|RefereeMode|All"}),
        FIELD(ValidationAction_Invalid, .Values = {"None", "Log", "Reset score", "Ban"}),
        FIELD(ValidationAction_NA, .Values = {"None", "Log", "Reset score", "Ban"}),
        FIELD(IsWarmUp),
        FIELD(PlaygroundRoundNum, .Access = kRead),
        FIELD(PlaygroundRoundNumToPlay, .Access = kRead),
        VALUE(CFastString, GameStateName, .Access = kRead, GET(GetStateName)),
        VALUE(CGameTeamProfile*, TeamProfile0, GET(GetTeam<0>), SET(SetTeam<0>)),
        VALUE(CGameTeamProfile*, TeamProfile1, GET(GetTeam<1>), SET(SetTeam<1>)),
        VALUE(CGameTeamProfile*, TeamProfile2, GET(GetTeam<2>), SET(SetTeam<2>)),
        FIELD(NextMaxPlayerCount, SET(SetNextMaxPlayerCount)),
        FIELD(NextMaxSpectatorCount, SET(SetNextMaxSpectatorCount)),
        FIELD(NextLadderMode, .Values = {"No Ladder", "Forced"}),
        FIELD(NextVehicleNetQuality, .Values = {"Low", "High"}),
    },
};

// Stops at 255 instead of wrapping: 300 becomes 255, where a plain cast would give 44.
static u8 ToByte(u32 count) { return u8(std::min(count, 255u)); }

CGameCtnNetServerInfo::CGameCtnNetServerInfo() = default;
CGameCtnNetServerInfo::~CGameCtnNetServerInfo()
{
    // A profile can outlive the record if somebody else holds it. Its callback captures `this`, so
    // it must be removed here, or a later change would call into a destroyed record.
    for (u32 team = 0; team < m_Teams.size(); ++team) SetTeamProfile(team, nullptr);
}

CFastString CGameCtnNetServerInfo::GetStateName() const { return GetGameStateName(State); }

// Guests count on both sides: 5 players and 2 extra guests with a limit of 16 give "7/18". A
// record that is no server gives an empty text.
CFastString CGameCtnNetServerInfo::GetPlayerCountOverMax() const
{
    return IsServer() ? Format("%u/%u", GetPlayerCount(), GetMaxPlayerCount()) : CFastString();
}

void CGameCtnNetServerInfo::SetNextMaxPlayerCount(const u32& count)
{
    // At least one player must fit, so 0 becomes 1. The limit of spectators may be 0.
    NextMaxPlayerCount = std::clamp(count, 1u, 255u);
}
void CGameCtnNetServerInfo::SetNextMaxSpectatorCount(const u32& count) { NextMaxSpectatorCount = ToByte(count); }

// Leaves out the extra guests, unlike GetMaxCountsWithOffsets: with a limit of 16 and 2 extra
// guests, this gives 16 and the other 18.
void CGameCtnNetServerInfo::GetMaxCounts(u32* players, u32* spectators) const
{
    *players = Places.MaxPlayers;
    *spectators = Places.MaxSpectators;
}

void CGameCtnNetServerInfo::GetMaxCountsWithOffsets(u32* players, u32* spectators) const
{
    *players = GetMaxPlayerCount();
    *spectators = GetMaxSpectatorCount();
}

void CGameCtnNetServerInfo::SetServerName(const CFastStringInt& name)
{
    ServerName = name;
    NormalizePlayerName(ServerName);
    RefreshKind();
}

void CGameCtnNetServerInfo::ApplyPendingChanges()
{
    CGameNetServerInfo::ApplyPendingChanges();
    UsesChangingValidationSeed = NextUsesChangingValidationSeed;
    // The info level rises only if the ladder mode or the vehicle quality differs. The seed
    // setting is copied before this test, so it takes effect even on an early return, but does not
    // raise the level by itself.
    if (LadderMode == NextLadderMode && VehicleNetQuality == NextVehicleNetQuality) return;
    LadderMode = NextLadderMode;
    VehicleNetQuality = NextVehicleNetQuality;
    UpgradeInfoLevel(EServerInfoUpdate::Settings);
}

// Setting the next limits as well keeps a later ApplyNextMaxCounts from bringing back older ones.
// The number of people on the server is not considered here.
void CGameCtnNetServerInfo::SetMaxCounts(u32 players, u32 spectators)
{
    Places.MaxPlayers = NextMaxPlayerCount = ToByte(players);
    Places.MaxSpectators = NextMaxSpectatorCount = ToByte(spectators);
}

void CGameCtnNetServerInfo::ApplyNextMaxCounts()
{
    // With 10 players, a limit of 16 and a next limit of 8, the limit becomes 10. The next limit
    // stays 8, so a later call with 9 players lowers it to 9.
    if (NextMaxPlayerCount != Places.MaxPlayers) Places.MaxPlayers = std::max(NextMaxPlayerCount, Places.Players);
    if (NextMaxSpectatorCount != Places.MaxSpectators)
        Places.MaxSpectators = std::max(NextMaxSpectatorCount, Places.Spectators);
}

CFastStringInt CGameCtnNetServerInfo::GetLadderLevelHint() const
{
    // The type serves as an index into the names of the enum, so its values must run from 0 in the
    // order of that table. The name found is also the key for the translation.
    const char* const name = EnumOf<ELadderServerType>.Values.begin()[u32(ToLadderServerType(LadderLevelHint))];
    return CFastStringInt(CClassicI18n::s_Instance.Translate(WidenLatin1(name)));
}

CGameTeamProfile& CGameCtnNetServerInfo::GetTeamProfile(u32 team) const
{
    // Creating the profile on demand changes the record, though callers see a const method; hence
    // the cast. `team` must be below 3, since nothing checks it.
    if (!m_Teams[team]) const_cast<CGameCtnNetServerInfo*>(this)->MakeTeamProfile(team);
    return *m_Teams[team];
}

void CGameCtnNetServerInfo::MakeTeamProfile(u32 team)
{
    // Hues run once round the color circle from 0 to 1: 0 is red, 1/3 green and 2/3 blue. The
    // first team has no name.
    constexpr struct {
        const char16_t* Name;
        float Hue;
    } kTeams[] = { { u"", 1 / 3.f }, { u"Blue", 2 / 3.f }, { u"Red", 0 } };
    const CMwNodRef<CGameTeamProfile> profile(new CGameTeamProfile);
    profile->SetName(kTeams[team].Name);
    profile->SetPrimaryHue(kTeams[team].Hue);
    profile->SetSecondaryHue(kTeams[team].Hue);
    // The profile is attached last, so filling in its first values cannot call
    // OnTeamProfileChanged and raise the info level.
    SetTeamProfile(team, profile.Get());
}

void CGameCtnNetServerInfo::CreateTeamProfiles()
{
    for (u32 team = 0; team < m_Teams.size(); ++team) MakeTeamProfile(team);
}

void CGameCtnNetServerInfo::SetTeamProfile(u32 team, CGameTeamProfile* profile)
{
    // The old profile is disconnected before the new one takes its place, so that later changes to
    // it no longer reach this record. After a null, GetTeamProfile creates a default profile when
    // the team is next asked for.
    if (m_Teams[team]) m_Teams[team]->OnChanged = {};
    m_Teams[team] = profile;
    if (profile) profile->OnChanged = [this] { OnTeamProfileChanged(); };
}

void CGameCtnNetServerInfo::OnTeamProfileChanged()
{
    RefreshKind();
    UpgradeInfoLevel(EServerInfoUpdate::Settings);
}

void CGameCtnNetServerInfo::BuildMapList()
{
    constexpr size_t kMaxListed = 15, kMaxName = 30;
    MapList.clear();
    Collections.clear();
    // A record without a session gets empty lists and a count of 0.
    const std::vector<CGameServerMaps::SMap> maps = Maps ? Maps->GetServerMaps() : std::vector<CGameServerMaps::SMap>();
    // Counts the maps of the whole session up to 255, not just the 15 that are listed.
    NbChallenges = ToByte(u32(maps.size()));
    for (size_t i = 0; i < std::min(maps.size(), kMaxListed); ++i) {
        // Wraps round at the end: with 20 maps and the current one at 18, the list takes 18, 19, 0
        // and so on up to 12. The division cannot be by zero, because the loop does not run
        // without maps.
        const CGameCtnChallengeInfo& map = *maps[(Maps->GetCurrentServerMap() + i) % maps.size()].Info;
        // Each environment is stored once, and maps refer to it by index. With at most 15 maps
        // listed, the index fits into a byte.
        auto collection = std::ranges::find(Collections, map.MapIdent.Collection);
        if (collection == Collections.end()) collection = Collections.insert(collection, map.MapIdent.Collection);
        // Style codes are removed before the name is cut, so they neither use up the 30 characters
        // nor get cut in half.
        MapList.push_back({ .Name = StripStyleCodes(map.Name).substr(0, kMaxName),
                            .GoldTime = map.GoldTime,
                            .CopperPrice = u16(std::min(map.CopperPrice, 0xFFFFu)),
                            .Collection = u8(collection - Collections.begin()) });
    }
}

// Reads or writes the name of the server, and the counts and limits of players and spectators. A host who takes no
// place is not counted.
void CGameCtnNetServerInfo::ArchivePlaces(CClassicArchive& archive)
{
    const u32 guestPlayers = Places.HasHostWithoutPlace ? Places.ExtraGuestPlayers : 0;
    const u32 guestSpectators = Places.HasHostWithoutPlace ? Places.ExtraGuestSpectators : 0;
    // Each number travels as one byte. Without a host who takes no place, 5 players with a limit
    // of 16 are simply sent as 5 and 16.
    u8 counts[] = { ToByte(Places.WithoutHost(Places.Players) + guestPlayers),
                    ToByte(Places.WithoutHost(Places.MaxPlayers) + guestPlayers),
                    ToByte(Places.Spectators + guestSpectators), ToByte(Places.MaxSpectators + guestSpectators) };
    DoFields(archive, counts[0], counts[1], counts[2], counts[3], ServerName);
    if (archive.IsWriting) return;
    Places.Players = counts[0];
    Places.MaxPlayers = counts[1];
    Places.Spectators = counts[2];
    Places.MaxSpectators = counts[3];
    // The name was read straight into the field, past SetServerName, so it has to be normalized
    // here.
    NormalizePlayerName(ServerName);
}

void CGameCtnNetServerInfo::ArchiveGameFlags(CClassicArchive& archive)
{
    // Bits 0 to 3 hold the four switches, bits 4 and 5 the ladder mode and bit 6 the vehicle
    // quality. Warm-up with downloads allowed and a forced ladder gives 1 + 8 + 16 = 25.
    u32 flags = IsWarmUp | IsTeamMode << 1 | UnusedStateFlag << 2 | AllowDownload << 3 | (u32(LadderMode) & 3) << 4 |
                (u32(VehicleNetQuality) & 1) << 6;
    DoFields(archive, flags);
    if (archive.IsWriting) return;
    IsWarmUp = flags & 1;
    IsTeamMode = flags >> 1 & 1;
    UnusedStateFlag = flags >> 2 & 1;
    AllowDownload = flags >> 3 & 1;
    // Two bits can hold 0 to 3, but the enum has two values, so whatever is not 0 is read as
    // Forced.
    LadderMode = flags >> 4 & 3 ? ELadderMode::Forced : ELadderMode::NoLadder;
    VehicleNetQuality = EVehicleNetQuality(flags >> 6 & 1);
}

void CGameCtnNetServerInfo::ArchiveTeams(CClassicArchive& archive)
{
    for (u32 i = 0; i < m_Teams.size(); ++i) {
        // Missing profiles are created here, so that the same number of teams is written and read
        // even if nobody has used them yet. Values behind setters pass through local copies, which
        // are applied only when reading.
        CGameTeamProfile& team = GetTeamProfile(i);
        CFastStringInt name = team.GetName();
        float primary = team.GetPrimaryHue(), secondary = team.GetSecondaryHue();
        CMwNodRef<CSystemPackDesc> emblem = team.GetEmblem();
        DoFields(archive, name, primary, secondary, team.ZonePath, team.City, team.PresentationDrovalinkUrl);
        CSystemPackManager::ArchivePackDescRef(archive, &emblem, false);
        if (archive.IsWriting) continue;
        team.SetName(name);
        team.SetPrimaryHue(primary);
        team.SetSecondaryHue(secondary);
        team.SetEmblem(emblem.Get());
        team.MarkChanged(false);
    }
}

// New fields belong into this function or into ArchiveFurtherState, because older programs step over them.
static void SkipFurtherData(CClassicArchive& archive)
{
    // The size written is 0, as nothing follows yet. A reader skips as many bytes as the sender
    // has announced.
    u32 size = 0;
    DoFields(archive, size);
    if (!archive.IsWriting) archive.SkipData(size);
}

// `kind` decides which blocks are present and is not written here, so the reader must pass the
// same one as the writer. The flags and the further state belong to every kind.
void CGameCtnNetServerInfo::ArchiveState(CClassicArchive& archive, EServerInfoUpdate kind)
{
    CGameNetServerInfo::ArchiveState(archive, kind);
    DoFields(archive, PlaygroundRoundNum, PlaygroundRoundNumToPlay, ValidationSeed, RoundStartTime, MapUid, MapCheck,
             MapChecksum, LadderMatchId);
    ArchiveGameFlags(archive);
    if (kind == EServerInfoUpdate::All) {
        ArchivePlaces(archive);
        DoFields(archive, Description);
    }
    if (kind >= EServerInfoUpdate::Settings) {
        // The average is sent as a whole number, so 1234.7 arrives as 1234. Negative values and
        // NaN become 0, and the cap at 4e9 keeps the conversion within 32 bits, beyond which it
        // would be undefined.
        u32 level = PlayersLevelAvg > 0 ? u32(std::min(PlayersLevelAvg, 4e9f)) : 0;
        DoFields(archive, level);
        if (!archive.IsWriting) PlayersLevelAvg = float(level);
        ArchiveTeams(archive);
        DoFields(archive, ModeVersion, ModeName);
    }
    ArchiveFurtherState(archive);
}

void CGameCtnNetServerInfo::ArchiveFurtherState(CClassicArchive& archive)
{
    u8 areHornsOffAtHost = DisableHorns;
    u32 size = sizeof areHornsOffAtHost;
    DoFields(archive, size);
    // When reading, the byte is taken only if the sender has announced one. What arrives goes to
    // AreHornsOffAtHost, so the setting of this machine is kept.
    if (archive.IsWriting || size >= sizeof areHornsOffAtHost) DoFields(archive, areHornsOffAtHost);
    if (archive.IsWriting) return;
    // With a size of 0 the local variable still holds this machine's own setting, so the size is
    // tested too, and the result is false.
    AreHornsOffAtHost = size != 0 && areHornsOffAtHost;
    // Steps over what a newer program has added: of 5 bytes announced, one was read and 4 are
    // skipped.
    archive.SkipData(size - std::min<u32>(size, sizeof areHornsOffAtHost));
}

void CGameCtnNetServerInfo::Archive(CClassicArchive& archive)
{
    CGameNetServerInfo::Archive(archive);
    // For a record that is no valid server, only the part of the base class is archived, in both
    // directions.
    if (!IsKindValid() || !IsServer()) return;
    // The mask must be brought up to date before it is written below.
    if (archive.IsWriting && Maps) Maps->UpdatePackMask(*this);
    ArchivePlaces(archive);
    if (!archive.IsWriting && ServerName.empty()) SetServerName(WidenLatin1(NetHostName));
    DoFields(archive, PackMaskName, PackMask);
    ArchiveGameFlags(archive);
    if (!archive.IsWriting) {
        // No flag announces the details; bytes left in the buffer mean that they are there. They
        // must therefore come last, and nothing may follow them.
        if (archive.Buffer->GetPosition() < archive.Buffer->GetSize()) ArchiveDetails(archive);
        return;
    }
    if (!WritesDetails) return;
    constexpr u32 kMaxDetails = 0xC000; // in bytes; longer details might not fit into the message
    // The details go into a buffer of their own first, because their size is known only
    // afterwards. If they are too long they are left out as a whole, and the reader, finding the
    // end of the data, does without them.
    CClassicBufferMemory details;
    CClassicArchive writer(details, CClassicArchive::Writes);
    ArchiveDetails(writer);
    if (details.GetSize() <= kMaxDetails) archive.Buffer->WriteAll(details.Bytes.data(), details.GetSize());
}

void CGameCtnNetServerInfo::ArchiveDetails(CClassicArchive& archive)
{
    // Before writing, both lists are rebuilt from the session in one loop, so that entries with
    // the same index belong to the same map. A record without a session writes the lists it
    // already has.
    if (archive.IsWriting && Maps) {
        constexpr size_t kMaxMaps = 255;
        MapNames.clear();
        UnusedMapValues.clear();
        for (const CGameServerMaps::SMap& map : Maps->GetServerMaps()) {
            if (map.IsHidden || MapNames.size() == kMaxMaps) continue;
            MapNames.push_back(map.Info->Name);
            UnusedMapValues.push_back(map.UnusedValue);
        }
    }
    archive.DoCount(&MapNames, 2 * sizeof(u32));
    for (CFastStringInt& text : MapNames) DoFields(archive, text);
    // Only the names have a count in the data. After reading them, the values must get the same
    // length, or the next loop would read too few or too many and shift all that follows.
    UnusedMapValues.resize(MapNames.size());
    for (u32& value : UnusedMapValues) DoFields(archive, value);
    // The reader knows only the maps that were sent, so hidden ones are missing from this count.
    if (!archive.IsWriting) NbChallenges = ToByte(u32(MapNames.size()));
    DoFields(archive, Description, Comment, ServerVersionBuild, ModeVersion, ModeName);
    ArchiveScriptSettings(archive, ScriptSettings);
    SkipFurtherData(archive);
}
