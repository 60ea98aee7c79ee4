#include "game/session/tools/kept_settings.h"

#include "core/archive.h"
#include "core/archive_fields.h"
#include "core/log.h"
#include "core/text/encode.h"
#include "game/current_game.h"
#include "game/map/document/challenge.h"
#include "game/online/script_settings.h"
#include "game/players/player_services.h"
#include "game/players/team_profile.h"
#include "game/session/ctn_network.h"
#include "game/session/role.h"
#include "game/session/rounds/forms.h"
#include "game/session/server_lists.h"
#include "game/session/tools/server_settings.h"
#include "game/session/tools/settings_file.h"
#include "game/session/tools/vote_rules.h"
#include "system/config/config.h"
#include "system/crypto/digest.h"
#include "system/packs/pack_manager.h"

#include <algorithm>

using FValues = SKeptSettings::FValues;

namespace {

// The settings of a mode's script, and the mode for which they were set.
struct SModeSettings {
    void Archive(CClassicArchive& archive)
    {
        DoFields(archive, Mode);
        ArchiveScriptSettings(archive, List);
    }
    CFastStringInt Mode;
    CScriptSettings List;
};

template <class F> std::vector<u8> WriteValue(F archiveValue)
{
    CClassicBufferMemory bytes;
    CClassicArchive archive(bytes, CClassicArchive::Writes);
    archiveValue(archive);
    return std::move(bytes.Bytes);
}
template <class F> bool ReadValue(const std::vector<u8>& value, F archiveValue) // returns false if the value is damaged
{
    CClassicBufferMemory bytes(value);
    CClassicArchive archive(bytes, CClassicArchive::Reads);
    try {
        return archiveValue(archive), true;
    } catch (const CClassicBufferException&) {
        return false;
    }
}
SModeSettings ReadModeSettings(const std::vector<u8>& value)
{
    SModeSettings settings;
    ReadValue(value, [&](CClassicArchive& archive) { settings.Archive(archive); });
    return settings;
}

CFastString NameModeSettings(const CFastStringInt& mode)
{
    return mode.empty() ? kModeSettings : kModeSettings + CFastString(" ") + UrlEncode(mode);
}
bool AreModeSettings(const CFastString& method) { return method.starts_with(kModeSettings); }

// Lets content come from an address in the owner's own network, because the owner's tools have named it.
void MarkAsOwners(const CMwNodRef<CSystemPackDesc>& content, u32 kind)
{
    if (!content) return;
    content->MayUrlBeInPrivateNetwork = true;
    content->ContentKind = kind;
}

template <auto Archive> void ArchiveOverrides(CClassicArchive& archive, CGameCtnNetwork& session)
{
    const auto& former = session.OwnMapOverrides;
    const auto overrides = std::make_shared<SGameCtnMapOverrides>(former ? *former : SGameCtnMapOverrides());
    Archive(archive, *overrides);
    if (archive.IsWriting) return;
    for (const auto& mod : overrides->Mods) MarkAsOwners(mod.Pack, CSystemConfig::MapMod + 1);
    MarkAsOwners(overrides->Music, CSystemConfig::MapSkin + 1);
    session.OwnMapOverrides = overrides;
}

void ArchiveForcedSkins(CClassicArchive& archive, CGameCtnNetwork&)
{
    const auto doSkin = [&](CMwNodRef<CSystemPackDesc>& skin) {
        CSystemPackManager::ArchivePackDescRef(archive, &skin, false);
        if (!archive.IsWriting) MarkAsOwners(skin, CSystemConfig::VehicleSkin + 1);
    };
    auto remaps = g_PlayerServices.SkinRemaps;
    auto others = g_PlayerServices.RandomForcedSkins;
    archive.DoCount(&remaps);
    for (auto& remap : remaps) {
        DoFields(archive, remap.Name);
        doSkin(remap.Skin);
    }
    archive.DoCount(&others);
    for (auto& skin : others) doSkin(skin);
    if (archive.IsWriting) return;
    g_PlayerServices.SkinRemaps = std::move(remaps);
    g_PlayerServices.RandomForcedSkins = std::move(others);
}

void ArchiveTeams(CClassicArchive& archive, CGameCtnNetwork& session)
{
    for (u32 team = 0; team < 3; ++team) {
        CGameTeamProfile& profile = session.GetCtnServerInfo().GetTeamProfile(team);
        CFastStringInt name = profile.GetName();
        float primary = profile.GetPrimaryHue(), secondary = profile.GetSecondaryHue();
        DoFields(archive, name, primary, secondary, profile.ZonePath);
        if (archive.IsWriting) continue;
        profile.SetName(name);
        profile.SetPrimaryHue(primary);
        profile.SetSecondaryHue(secondary);
        profile.MarkChanged(true);
    }
}

void ArchiveRatios(CClassicArchive& archive, CGameCtnNetwork& session)
{
    auto& ratios = session.VoteRules.Ratios;
    archive.DoCount(&ratios, 2 * sizeof(u32));
    for (SGameVoteRules::SRatio& each : ratios) {
        DoFields(archive, each.Method, each.Ratio);
        if (!IsVoteRatio(each.Ratio)) each.Ratio = -1; // older versions kept minus infinity, which also forbids votes
    }
}

// Settings that are kept, too, but are not among the options of GetServerOptions.
constexpr const char* kTeams = "SetTeamInfo";
constexpr struct {
    const char* Method;
    void (*Archive)(CClassicArchive& archive, CGameCtnNetwork& session);
} kOtherSettings[] = {
    { kTeams, ArchiveTeams },
    { "SetForcedMods", ArchiveOverrides<ArchiveForcedMods> },
    { "SetForcedMusic", ArchiveOverrides<ArchiveForcedMusic> },
    { "SetForcedSkins", ArchiveForcedSkins },
    { "LoadBlackList",
      [](CClassicArchive& archive, CGameCtnNetwork& session) { session.Lists->Black.ArchiveUnlessDefault(archive); } },
    { "LoadGuestList",
      [](CClassicArchive& archive, CGameCtnNetwork& session) { session.Lists->Guests.ArchiveUnlessDefault(archive); } },
    { "SetConnectionRates",
      [](CClassicArchive& archive, CGameCtnNetwork& session) {
          DoFields(archive, session.Settings.DownloadRate, session.Settings.UploadRate);
          if (!archive.IsWriting) ApplyNetRates(session);
      } },
    { "DisableHorns", [](CClassicArchive& archive,
                         CGameCtnNetwork& session) { DoFields(archive, session.GetCtnServerInfo().DisableHorns); } },
    { "SetCallVoteRatios", ArchiveRatios },
};

FValues CollectSettings(CGameCtnNetwork& session)
{
    FValues all;
    for (const SServerOption& option : ListServerOptions()) {
        if (!option.Apply) continue;
        FOptionValue value = (option.GetSaved ? option.GetSaved : option.Get)(session);
        all[option.SetMethod.Name] = WriteValue([&](CClassicArchive& archive) { DoField(archive, value); });
    }
    for (const auto& other : kOtherSettings)
        all[other.Method] = WriteValue([&](CClassicArchive& archive) { other.Archive(archive, session); });
    // in a local game, the settings of the mode belong to that game, and not to the server
    const bool playsAlone = session.ModeScript && !session.IsInNetworkGame;
    if (!playsAlone) {
        SModeSettings settings{ session.ModeOfScriptSettings, session.GetCtnServerInfo().ScriptSettings };
        all[NameModeSettings(settings.Mode)] = WriteValue([&](CClassicArchive& archive) { settings.Archive(archive); });
    }
    return all;
}

constexpr const char* kUnreadable = "It could not be read.";

// Applies a setting. Returns why it could not be applied, or an empty text if nothing is wrong with it. Settings of
// another mode are applied when that mode begins.
CFastString ApplySetting(CGameCtnNetwork& session, const CFastString& method, const std::vector<u8>& value)
{
    if (AreModeSettings(method)) {
        SModeSettings settings;
        if (!ReadValue(value, [&](CClassicArchive& archive) { settings.Archive(archive); })) return kUnreadable;
        if (settings.Mode == session.ModeOfScriptSettings)
            // settings of other modes are applied when these modes begin
            session.GetCtnServerInfo().ScriptSettings = std::move(settings.List);
        return {};
    }
    for (const auto& other : kOtherSettings)
        if (method == other.Method)
            return ReadValue(value, [&](CClassicArchive& archive) { other.Archive(archive, session); }) ? ""
                                                                                                        : kUnreadable;
    const SServerOption* const option = FindServerOption(method);
    if (!option) return {}; // a setting that this version does not know
    FOptionValue wanted = option->Get(session);
    if (!ReadValue(value, [&](CClassicArchive& archive) { DoField(archive, wanted); })) return kUnreadable;
    CGameCtnNetServerInfo& server = session.GetCtnServerInfo();
    // Sets the ladder mode here, because ApplyNextLadderMode does nothing without a master server that has a ladder.
    if (method == "SetLadderMode") server.NextLadderMode = CGameCtnNetServerInfo::ELadderMode(std::get<s32>(wanted));
    // With 0 places, only players on the guest list can play. Apply refuses this while the list is empty. But the list
    // may be loaded later, so 0 places are set here without Apply.
    const bool isForGuests = method == "SetMaxPlayers" && wanted == FOptionValue(0);
    if (isForGuests) server.NextMaxPlayerCount = 0;
    return isForGuests ? CFastString() : option->Apply(session, wanted);
}

// Returns the settings of a mode as the file keeps them. Settings that players have voted for are left out, because
// they only last until the server stops: `beforeVotes` holds the values from before the votes. What the server's owner
// has just changed, from `former` to `now`, replaces these values.
std::vector<u8> WithoutVoted(const std::vector<u8>& beforeVotes, const std::vector<u8>& former,
                             const std::vector<u8>& now)
{
    SModeSettings settings = ReadModeSettings(beforeVotes), changed = ReadModeSettings(now);
    const SModeSettings known = ReadModeSettings(former);
    std::erase_if(changed.List, [&](const auto& setting) {
        return std::ranges::any_of(
            known.List, [&](const auto& each) { return each->Name == setting->Name && each->Value == setting->Value; });
    });
    MergeScriptSettings(settings.List, changed.List);
    settings.Mode = changed.Mode;
    return WriteValue([&](CClassicArchive& archive) { settings.Archive(archive); });
}

void KeepAsOwners(SKeptSettings& kept, const FValues& before, const FValues& said)
{
    for (auto [method, value] : said) {
        const auto lasting = kept.FormerValues.find(method);
        if (lasting != kept.FormerValues.end() && AreModeSettings(method))
            lasting->second = value = WithoutVoted(lasting->second, before.at(method), value);
        else
            kept.FormerValues.erase(method);
        kept.OfOwner[method] = kept.Unsaved[method] = value;
    }
    SaveUnsavedSettings(kept);
}

} // namespace

void SaveUnsavedSettings(SKeptSettings& kept)
{
    if (SaveInSettingsFile(kept.Unsaved)) kept.Unsaved.clear();
}

CServerSettingsKeeper::CServerSettingsKeeper(CGameCtnNetwork* session, EOwnersOrVoters whose)
    : m_Session(session), m_Whose(whose), m_Before(session ? CollectSettings(*session) : FValues())
{
}

CServerSettingsKeeper::~CServerSettingsKeeper()
{
    if (!m_Session || !m_Session->ServerInfo || !m_Session->FileTransfer) return; // the session has ended
    SKeptSettings& kept = *m_Session->Kept;
    FValues said;
    for (auto& [method, value] : CollectSettings(*m_Session)) {
        const auto before = m_Before.find(method);
        if (before == m_Before.end()) continue;
        const bool isCalled = CalledMethod && method.substr(0, method.find(' ')) == CalledMethod;
        if (before->second != value || isCalled) said[method] = value;
    }
    if (m_Whose == Voters) {
        for (const auto& [method, value] : said) kept.FormerValues.emplace(method, m_Before.at(method));
        return;
    }
    KeepAsOwners(kept, m_Before, said);
}

bool IsSetByTools(const CGameCtnNetwork& session, const char* method) { return session.Kept->OfOwner.contains(method); }

void BeginEditingServerSettings(CGameCtnNetwork& session)
{
    const std::vector<u8> none = WriteValue([](CClassicArchive& archive) { DoFields(archive, CFastString()); });
    RestoreSettings(session);
    for (const char* const method : kPasswordSettings)
        if (!IsSetByTools(session, method)) ApplySetting(session, method, none);
    session.Kept->FormerValues = CollectSettings(session);
}

void AcceptEditedServerSettings(CGameCtnNetwork& session)
{
    const FValues now = CollectSettings(session);
    FValues& ofOwner = session.Kept->OfOwner;
    std::vector<CFastString> dropped;
    for (const char* const method : kMenuSettings)
        if (const auto former = ofOwner.find(method); former != ofOwner.end() && former->second != now.at(method)) {
            dropped.push_back(method);
            ofOwner.erase(former);
            session.Kept->Unsaved.erase(method);
        }
    SaveInSettingsFile({}, dropped);
    std::erase_if(session.Kept->FormerValues, [&](const auto& setting) {
        return std::ranges::find(kPasswordSettings, setting.first) == std::end(kPasswordSettings) ||
               !IsSetByTools(session, setting.first.c_str());
    });
}

void RestoreSettings(CGameCtnNetwork& session)
{
    const FValues now = CollectSettings(session), &ofOwner = session.Kept->OfOwner;
    for (const auto& [method, value] : std::exchange(session.Kept->FormerValues, {}))
        if (const auto passing = now.find(method); passing != now.end() && passing->second != value)
            ApplySetting(session, method, value);
    // sets the owner's teams again, because a server that the player has visited may have had others
    const auto teams = ofOwner.find(kTeams);
    if (teams != ofOwner.end()) ApplySetting(session, kTeams, teams->second);
}

void RestoreModeSettings(CGameCtnNetwork& session, const CFastStringInt& mode)
{
    const CFastStringInt ofTitle = Widen(GetCurrentTitleId()) + u'\\' + mode;
    if (std::exchange(session.ModeOfScriptSettings, ofTitle) == ofTitle) return;
    CScriptSettings& settings = session.GetCtnServerInfo().ScriptSettings;
    settings.clear();
    const FValues& ofOwner = session.Kept->OfOwner;
    // older versions saved the settings of a mode by its name alone, without the title
    for (const CFastStringInt& name : { ofTitle, mode })
        if (const auto kept = ofOwner.find(NameModeSettings(name)); kept != ofOwner.end()) {
            settings = ReadModeSettings(kept->second).List;
            return;
        }
}

// Sets a random password in place of a saved one that cannot be applied, because a server must rather be closed than
// open to all.
static void ProtectServer(CGameCtnNetwork& session, const CFastString& method)
{
    std::array<u8, 8> bytes;
    RandomBytes(bytes);
    CFastString password = BytesToHex({ reinterpret_cast<const char*>(bytes.data()), bytes.size() });
    ApplySetting(session, method, WriteValue([&](CClassicArchive& archive) { DoFields(archive, password); }));
    Log("A saved password could not be read, so a random one takes its place. Set a new one by " + method);
}

void LoadServerSettings(CGameCtnNetwork& session)
{
    for (const auto& [method, value] : ReadSettingsFile()) {
        constexpr const char* kOfLine[] = { "EnableP2PUpload", "EnableP2PDownload", "SetConnectionRates" };
        const bool isOfLine = std::ranges::find(kOfLine, method) != std::end(kOfLine);
        // Only a dedicated server takes the settings of the connection from this file. Otherwise, the player's own
        // settings count.
        if (!CurrentGame().IsDedicatedServer && isOfLine) continue;
        const CFastString refusal = value ? ApplySetting(session, method, *value) : kUnreadable;
        if (!refusal.empty()) {
            Log("A saved setting of the server could not be applied: " + method + ": " + refusal);
            if (std::ranges::find(kJoinPasswordSettings, method) != kJoinPasswordSettings.end())
                ProtectServer(session, method);
        } else if (method == kModeSettings) // older versions saved this setting without the mode in its name
            session.Kept->OfOwner[NameModeSettings(ReadModeSettings(*value).Mode)] = *value;
        else
            session.Kept->OfOwner[method] = *value;
    }
}
