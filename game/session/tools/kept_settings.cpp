#include "game/session/tools/kept_settings.h"

#include "core/archive.h"
#include "core/archive_fields.h"
#include "core/log.h"
#include "core/text/encode.h"
#include "core/text/format.h"
#include "game/current_game.h"
#include "game/map/document/challenge.h"
#include "game/online/script_settings.h"
#include "game/players/player_services.h"
#include "game/players/team_profile.h"
#include "game/session/ctn_network.h"
#include "game/session/role.h"
#include "game/session/rounds/forms.h"
#include "game/session/rounds/map_file.h"
#include "game/session/server_lists.h"
#include "game/session/tools/server_settings.h"
#include "system/config/config.h"
#include "system/crypto/digest.h"
#include "system/crypto/stored_string.h"
#include "system/engine.h"
#include "system/packs/pack_manager.h"

#include <algorithm>

using FValues = SKeptSettings::FValues;

namespace {

// Of the mode for which they were set.
struct SModeSettings {
    void Archive(CClassicArchive& archive)
    {
        DoFields(archive, Mode);
        ArchiveScriptSettings(archive, List);
    }
    CFastStringInt Mode;
    CScriptSettings List;
};

void DoRatios(CClassicArchive& archive, std::vector<SGameVoteRules::SRatio>& ratios)
{
    archive.DoCount(&ratios, 2 * sizeof(u32));
    for (SGameVoteRules::SRatio& each : ratios) DoFields(archive, each.Method, each.Ratio);
}

template <class F> std::vector<u8> WriteValue(F archiveValue)
{
    CClassicBufferMemory bytes;
    CClassicArchive archive(bytes, CClassicArchive::Writes);
    archiveValue(archive);
    return std::move(bytes.Bytes);
}
template <class F> bool ReadValue(const std::vector<u8>& value, F archiveValue) // false: it is damaged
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

// Each mode has its own.
constexpr const char* kModeSettings = "SetModeScriptSettings";
CFastString NameModeSettings(const CFastStringInt& mode)
{
    return mode.empty() ? kModeSettings : kModeSettings + CFastString(" ") + UrlEncode(mode);
}
bool AreModeSettings(const CFastString& method) { return method.starts_with(kModeSettings); }

// The owner's tools may name what lies in his own network.
void MarkAsOwners(const CMwNodRef<CSystemPackDesc>& content, u32 kind)
{
    if (!content) return;
    content->IsUrlOfNeighbour = true;
    content->Kind = kind;
}

template <auto Archive> void ArchiveOverrides(CClassicArchive& archive, CGameCtnNetwork& session)
{
    const auto& former = session.ForcedContent;
    const auto overrides = std::make_shared<SGameCtnMapOverrides>(former ? *former : SGameCtnMapOverrides());
    Archive(archive, *overrides);
    if (archive.IsWriting) return;
    for (const auto& mod : overrides->Mods) MarkAsOwners(mod.Pack, CSystemConfig::MapMod + 1);
    MarkAsOwners(overrides->Music, CSystemConfig::MapSkin + 1);
    session.ForcedContent = overrides;
}

void ArchiveForcedSkins(CClassicArchive& archive, CGameCtnNetwork&)
{
    const auto doSkin = [&](CMwNodRef<CSystemPackDesc>& skin) {
        CSystemPackManager::ArchivePackDescRef(archive, &skin, false);
        if (!archive.IsWriting) MarkAsOwners(skin, CSystemConfig::VehicleSkin + 1);
    };
    auto remaps = PlayerServices.SkinRemaps;
    auto others = PlayerServices.OtherSkins;
    archive.DoCount(&remaps);
    for (auto& remap : remaps) {
        DoFields(archive, remap.Name);
        doSkin(remap.Skin);
    }
    archive.DoCount(&others);
    for (auto& skin : others) doSkin(skin);
    if (archive.IsWriting) return;
    PlayerServices.SkinRemaps = std::move(remaps);
    PlayerServices.OtherSkins = std::move(others);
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

// What is no option of GetServerOptions.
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
      [](CClassicArchive& archive, CGameCtnNetwork& session) { session.Lists->Black.ArchiveOther(archive); } },
    { "LoadGuestList",
      [](CClassicArchive& archive, CGameCtnNetwork& session) { session.Lists->Guests.ArchiveOther(archive); } },
    { "DisableHorns", [](CClassicArchive& archive,
                         CGameCtnNetwork& session) { DoFields(archive, session.GetCtnServerInfo().DisableHorns); } },
    { "SetCallVoteRatios",
      [](CClassicArchive& archive, CGameCtnNetwork& session) { DoRatios(archive, session.VoteRules.Ratios); } },
};

SServerOptions CollectOptions(const CGameCtnNetwork& session)
{
    SServerOptions options = FillServerOptions(session);
    options.IsP2PUpload = session.Settings.AllowsUpload; // also while a full disk has ended all transfers
    options.IsP2PDownload = session.Settings.AllowsDownload;
    return options;
}

FValues CollectSettings(CGameCtnNetwork& session)
{
    FValues all;
    const SServerOptions options = CollectOptions(session);
    for (const SServerOption& option : ListServerOptions()) all[option.Method] = WriteServerOption(option, options);
    for (const auto& other : kOtherSettings)
        all[other.Method] = WriteValue([&](CClassicArchive& archive) { other.Archive(archive, session); });
    const bool playsAlone = session.ModeScript && !session.IsInNetworkGame; // by settings of his own
    if (!playsAlone) {
        SModeSettings settings{ session.SettingsMode, session.GetCtnServerInfo().ScriptSettings };
        all[NameModeSettings(settings.Mode)] = WriteValue([&](CClassicArchive& archive) { settings.Archive(archive); });
    }
    return all;
}

constexpr const char* kUnreadable = "It could not be read.";

// Empty, or why not.
CFastString ApplySetting(CGameCtnNetwork& session, const CFastString& method, const std::vector<u8>& value)
{
    if (AreModeSettings(method)) {
        SModeSettings settings;
        if (!ReadValue(value, [&](CClassicArchive& archive) { settings.Archive(archive); })) return kUnreadable;
        if (settings.Mode == session.SettingsMode)
            session.GetCtnServerInfo().ScriptSettings = std::move(settings.List); // others have theirs when they begin
        return {};
    }
    for (const auto& other : kOtherSettings)
        if (method == other.Method)
            return ReadValue(value, [&](CClassicArchive& archive) { other.Archive(archive, session); }) ? ""
                                                                                                        : kUnreadable;
    const auto options = ListServerOptions();
    const auto option = std::ranges::find(options, method, &SServerOption::Method);
    if (option == options.end()) return {}; // or of another version
    SServerOptions all = CollectOptions(session);
    if (!ReadValue(value, [&](CClassicArchive& archive) { option->Archive(archive, all); })) return kUnreadable;
    CGameCtnNetServerInfo& server = session.GetCtnServerInfo();
    server.NextLadderMode = CGameCtnNetServerInfo::ELadderMode(all.LadderMode.Next); // also offline
    const bool isForGuests = method == "SetMaxPlayers" && all.MaxPlayers.Next == 0;
    if (isForGuests) server.NextMaxPlayerCount = 0; // who are not on their list yet
    return isForGuests ? CFastString() : option->Apply(session, all);
}

// The file: a line for each setting. Others may read it, but not the passwords.

constexpr const char* kPasswords[] = { "SetServerPassword", "SetServerPasswordForSpectator", "SetRefereePassword" };
constexpr std::span kClosing(kPasswords, 2); // without them everybody may join

// These a player types in the menus, and his profile has them. What his tools have set goes before it, until he types
// something else: that is not for a server beside his game.
constexpr const char* kTyped[] = { "SetServerName",    "SetServerComment", "SetMaxPlayers",
                                   "SetMaxSpectators", "AllowMapDownload", "SetLadderMode" };
constexpr std::string_view kOfPlayer = " player";
CFastString NameLine(const CFastString& method)
{
    const bool isTyped = !CurrentGame().IsServer && std::ranges::find(kTyped, method) != std::end(kTyped);
    return isTyped ? method + CFastString(kOfPlayer) : method;
}

struct SStoredSettings {
    CFastString Text;
    std::map<CFastString, CFastString> Lines; // enciphered
    bool IsWhole = true;
};

CSystemFid* FindFile()
{
    CSystemFids* const user = CSystemEngine::s_Instance ? CSystemEngine::s_Instance->GetUserFolder() : nullptr;
    return user ? user->GetOrCreateFidByPath(u"Config\\Server.dat") : nullptr;
}

CFastString Encipher(const std::vector<u8>& value)
{
    return EncipherStoredString(BytesToHex({ reinterpret_cast<const char*>(value.data()), value.size() }));
}

std::optional<std::vector<u8>> Decipher(std::string_view text)
{
    CFastString hex, bytes;
    if (!DecipherStoredString(text, &hex) || hex.empty() || !ParseHexBytes(hex, &bytes)) return {};
    return std::vector<u8>(bytes.begin(), bytes.end());
}

// Formerly it held all settings in one piece, whoever had set them: passwords that a player has typed in the menus,
// too, where those of tools cannot be taken away.
FValues ReadFormerSettings(CClassicArchive& archive)
{
    enum : u32 { InMenus = 1, ByTool };
    u32 version = 0, players = 0, spectators = 0;
    bool areOthersSet = false, areHornsDisabled = false, areTransfersSet = false;
    SServerOptions all;
    SModeSettings mode;
    std::vector<SGameVoteRules::SRatio> ratios;
    DoFields(archive, version, all.Name, all.Comment, all.Password, all.PasswordForSpectator, all.RefereePassword,
             all.HideServer, all.MaxPlayers.Next, all.MaxSpectators.Next, all.LadderMode.Next,
             all.VehicleNetQuality.Next, all.UseChangingValidationSeed.Next, all.IsP2PUpload, all.IsP2PDownload,
             all.CallVoteTimeOut, all.CallVoteRatio, all.AllowMapDownload, all.AutoSaveReplays,
             all.AutoSaveValidationReplays, all.RefereeMode, all.ClientInputsMaxLatency, players, spectators,
             areOthersSet, mode, areHornsDisabled, areTransfersSet);
    DoRatios(archive, ratios);

    FValues values;
    for (const SServerOption& option : ListServerOptions()) values[option.Method] = WriteServerOption(option, all);
    values[kModeSettings] = WriteValue([&](CClassicArchive& written) { mode.Archive(written); });
    values["DisableHorns"] = WriteValue([&](CClassicArchive& written) { DoFields(written, areHornsDisabled); });
    values["SetCallVoteRatios"] = WriteValue([&](CClassicArchive& written) { DoRatios(written, ratios); });
    const auto drop = [&](bool isSet, std::initializer_list<const char*> methods) {
        if (!isSet)
            for (const char* const method : methods) values.erase(method);
    };
    drop(players == ByTool, { "SetMaxPlayers" });
    drop(spectators == ByTool, { "SetMaxSpectators" });
    drop(areOthersSet, { "SetServerName", "SetServerComment", "AllowMapDownload", "SetLadderMode" });
    drop(areTransfersSet, { "EnableP2PUpload", "EnableP2PDownload" });
    if (CurrentGame().IsServer) return values;
    for (const char* const method : kPasswords) values.erase(method);
    if (!all.Password.empty() || !all.PasswordForSpectator.empty())
        Log("The server has no password any more, as a player may have typed the former one: everybody can join until "
            "it is set anew.");
    return values;
}

SStoredSettings ReadFile()
{
    const CSystemFid* const file = FindFile();
    if (!file || !file->Exists()) return {};
    const std::vector<u8> bytes = ReadContent(*file);
    const CFastString text(bytes.begin(), bytes.end());
    SStoredSettings stored{ .Text = text, .Lines = {}, .IsWhole = text.ends_with('\n') };
    if (const auto former = Decipher(text)) {
        const auto read = [&](CClassicArchive& archive) {
            for (const auto& [method, value] : ReadFormerSettings(archive))
                stored.Lines[NameLine(method)] = Encipher(value);
        };
        stored.IsWhole = ReadValue(*former, read);
        return stored;
    }
    for (const CFastString& line : Split(text, "\n", false)) {
        const size_t end = line.find('=');
        if (end != line.npos)
            stored.Lines[line.substr(0, end)] = line.substr(end + 1);
        else
            stored.IsWhole &= line.empty();
    }
    return stored;
}

// What others have set meanwhile stays. Tools may say the same in each round: then nothing is written.
void SaveInFile(const FValues& settings, const std::vector<CFastString>& dropped = {})
{
    CSystemFid* const file = FindFile();
    if (!file || (settings.empty() && dropped.empty())) return;
    SStoredSettings stored = ReadFile();
    CFastString text;
    bool isSaved = true;
    if (!stored.IsWhole) // they may have been there
        for (const char* const method : kClosing) stored.Lines.try_emplace(method);
    for (const auto& [method, value] : settings) {
        CFastString& line = stored.Lines[NameLine(method)];
        if (Decipher(line) != value) isSaved &= !(line = Encipher(value)).empty();
    }
    for (const CFastString& method : dropped) stored.Lines.erase(NameLine(method));
    for (const auto& [method, line] : stored.Lines) text.append(method).append("=").append(line).append("\n");
    if (!isSaved || (text != stored.Text && !file->WriteContent(text)))
        Log("The settings of the server could not be saved.");
}

void KeepAsOwners(SKeptSettings& kept, FValues settings)
{
    for (const auto& [method, value] : settings) {
        kept.OfOwner[method] = value;
        kept.Lasting.erase(method);
    }
    SaveInFile(settings);
}

// Of a mode's settings players may have changed some, and its owner another one.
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

} // namespace

CServerSettingsKeeper::CServerSettingsKeeper(CGameCtnNetwork* session, EWord whose)
    : m_Session(session), m_Whose(whose), m_Before(session ? CollectSettings(*session) : FValues())
{
}

CServerSettingsKeeper::~CServerSettingsKeeper()
{
    if (!m_Session || !m_Session->ServerInfo || !m_Session->FileTransfer) return; // it has ended
    SKeptSettings& kept = *m_Session->Kept;
    FValues said;
    for (auto& [method, value] : CollectSettings(*m_Session)) {
        const auto before = m_Before.find(method);
        if (before == m_Before.end()) continue;
        const bool isSaid = Said && method.substr(0, method.find(' ')) == Said;
        if (before->second != value || isSaid) said[method] = value;
    }
    if (m_Whose == Voters) {
        for (const auto& [method, value] : said) kept.Lasting.emplace(method, m_Before.at(method));
        return;
    }
    const CFastString modeSettings = NameModeSettings(m_Session->SettingsMode);
    const auto mode = said.find(modeSettings), voted = kept.Lasting.find(modeSettings);
    const bool isMixed = mode != said.end() && voted != kept.Lasting.end();
    if (isMixed) mode->second = WithoutVoted(voted->second, m_Before.at(modeSettings), mode->second);
    const std::vector<u8> ofOwner = isMixed ? mode->second : std::vector<u8>();
    KeepAsOwners(kept, std::move(said));
    if (isMixed) kept.Lasting[modeSettings] = ofOwner;
}

bool IsSetByTools(const CGameCtnNetwork& session, const char* method) { return session.Kept->OfOwner.contains(method); }

void BeginTypedSettings(CGameCtnNetwork& session)
{
    const std::vector<u8> none = WriteValue([](CClassicArchive& archive) { DoFields(archive, CFastString()); });
    EndPassingSettings(session);
    for (const char* const method : kPasswords)
        if (!IsSetByTools(session, method)) ApplySetting(session, method, none);
    session.Kept->Lasting = CollectSettings(session);
}

void AcceptTypedSettings(CGameCtnNetwork& session)
{
    const FValues now = CollectSettings(session);
    FValues& ofOwner = session.Kept->OfOwner;
    std::vector<CFastString> dropped;
    for (const char* const method : kTyped)
        if (const auto former = ofOwner.find(method); former != ofOwner.end() && former->second != now.at(method)) {
            dropped.push_back(method);
            ofOwner.erase(former);
        }
    SaveInFile({}, dropped);
    std::erase_if(session.Kept->Lasting, [&](const auto& setting) {
        return std::ranges::find(kPasswords, setting.first) == std::end(kPasswords) ||
               !IsSetByTools(session, setting.first.c_str());
    });
}

void EndPassingSettings(CGameCtnNetwork& session)
{
    const FValues now = CollectSettings(session), &ofOwner = session.Kept->OfOwner;
    for (const auto& [method, value] : std::exchange(session.Kept->Lasting, {}))
        if (const auto passing = now.find(method); passing != now.end() && passing->second != value)
            ApplySetting(session, method, value);
    const auto teams = ofOwner.find(kTeams); // the last server had others
    if (teams != ofOwner.end()) ApplySetting(session, kTeams, teams->second);
}

void BeginModeSettings(CGameCtnNetwork& session, const CFastStringInt& mode)
{
    const CFastStringInt ofTitle = Widen(GetCurrentTitleId()) + u'\\' + mode;
    if (std::exchange(session.SettingsMode, ofTitle) == ofTitle) return;
    CScriptSettings& settings = session.GetCtnServerInfo().ScriptSettings;
    settings.clear();
    const FValues& ofOwner = session.Kept->OfOwner;
    for (const CFastStringInt& name : { ofTitle, mode }) // older programs did not tell the title
        if (const auto kept = ofOwner.find(NameModeSettings(name)); kept != ofOwner.end()) {
            settings = ReadModeSettings(kept->second).List;
            return;
        }
}

// A server whose password nobody can read is closed rather than open.
static void ProtectServer(CGameCtnNetwork& session, const char* method)
{
    std::array<u8, 8> bytes;
    RandomBytes(bytes);
    CFastString password = BytesToHex({ reinterpret_cast<const char*>(bytes.data()), bytes.size() });
    ApplySetting(session, method, WriteValue([&](CClassicArchive& archive) { DoFields(archive, password); }));
    Log(CFastString("Nobody can join the server by this password until it is set anew: ") + method);
}

void LoadServerSettings(CGameCtnNetwork& session)
{
    const SStoredSettings stored = ReadFile();
    FValues& read = session.Kept->OfOwner;
    for (const auto& [name, line] : stored.Lines) {
        const CFastString method = name.substr(0, name.size() - (name.ends_with(kOfPlayer) ? kOfPlayer.size() : 0));
        if (NameLine(method) != name) continue;
        if (!CurrentGame().IsServer && (method == "EnableP2PUpload" || method == "EnableP2PDownload"))
            continue; // players have settings of their own for it
        const std::optional<std::vector<u8>> value = Decipher(line);
        const CFastString refusal = value ? ApplySetting(session, method, *value) : kUnreadable;
        if (refusal.empty())
            read[method == kModeSettings ? NameModeSettings(ReadModeSettings(*value).Mode) : method] = *value;
        else
            Log("A setting of the server is not as it was: " + method + ": " + refusal);
    }
    const auto isLost = [&](const char* method) {
        return !read.contains(method) && (!stored.IsWhole || stored.Lines.contains(method));
    };
    for (const char* const method : kClosing)
        if (isLost(method)) ProtectServer(session, method);
}
