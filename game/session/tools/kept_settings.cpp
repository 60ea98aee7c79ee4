#include "game/session/tools/kept_settings.h"

#include "core/archive.h"
#include "core/archive_fields.h"
#include "core/log.h"
#include "core/text/encode.h"
#include "game/application/ctn_app.h"
#include "game/online/script_settings.h"
#include "game/session/ctn_network.h"
#include "game/session/rounds/map_file.h"
#include "game/session/tools/server_settings.h"
#include "system/config/config.h"
#include "system/crypto/stored_string.h"
#include "system/engine.h"

namespace {

struct SKeptSettings {
    void Archive(CClassicArchive& archive)
    {
        constexpr u32 kVersion = 2;
        u32 version = kVersion;
        SServerOptions& all = Options;
        DoFields(archive, version, all.Name, all.Comment, all.Password, all.PasswordForSpectator, all.RefereePassword,
                 all.HideServer, all.MaxPlayers.Next, all.MaxSpectators.Next, all.LadderMode.Next,
                 all.VehicleNetQuality.Next, all.UseChangingValidationSeed.Next, all.IsP2PUpload, all.IsP2PDownload,
                 all.CallVoteTimeOut, all.CallVoteRatio, all.AllowMapDownload, all.AutoSaveReplays,
                 all.AutoSaveValidationReplays, all.RefereeMode, all.ClientInputsMaxLatency);
        DoFields(archive, Chosen.Players, Chosen.Spectators, Chosen.Others, Mode);
        ArchiveScriptSettings(archive, OfMode);
        DoFields(archive, AreHornsDisabled, AreTransfersOfTool);
        archive.DoCount(&VoteRatios, 2 * sizeof(u32));
        for (SGameVoteRules::SRatio& each : VoteRatios) DoFields(archive, each.Method, each.Ratio);
        if (version != kVersion) archive.ThrowCorrupted("Settings of another version");
    }

    SServerOptions Options;
    decltype(CGameCtnNetServerInfo::Chosen) Chosen;
    CFastStringInt Mode;
    CScriptSettings OfMode;
    bool AreHornsDisabled = false, AreTransfersOfTool = false;
    std::vector<SGameVoteRules::SRatio> VoteRatios;
};

CSystemFid* FindFile()
{
    CSystemFids* const user = CSystemEngine::s_Instance ? CSystemEngine::s_Instance->GetUserFolder() : nullptr;
    return user ? user->GetOrCreateFidByPath(u"Config\\Server.dat") : nullptr;
}

// Nothing: there is no file, or a damaged one.
std::optional<SKeptSettings> Read()
{
    CSystemFid* const file = FindFile();
    if (!file || !file->Exists()) return {};
    const std::vector<u8> text = ReadContent(*file);
    CFastString hex, bytes;
    std::optional<SKeptSettings> settings(std::in_place);
    try {
        DecipherStoredString({ reinterpret_cast<const char*>(text.data()), text.size() }, &hex);
        if (!ParseHexBytes(hex, &bytes)) bytes.clear(); // damaged
        CClassicBufferMemory stored(std::vector<u8>(bytes.begin(), bytes.end()));
        CClassicArchive archive(stored, CClassicArchive::Reads);
        settings->Archive(archive);
    } catch (const CClassicBufferException&) {
        Log("The settings of the server could not be read.");
        return {};
    }
    return settings;
}

std::vector<u8> Write(const CGameCtnNetwork& session)
{
    const CGameCtnNetServerInfo& server = session.GetCtnServerInfo();
    SKeptSettings settings{ .Options = FillServerOptions(session),
                            .Chosen = server.Chosen,
                            .Mode = session.SettingsMode,
                            .OfMode = server.ScriptSettings,
                            .AreHornsDisabled = server.DisableHorns,
                            .VoteRatios = session.VoteRules.Ratios };
    if (session.ModeScript && !session.IsInNetworkGame) { // somebody plays alone, by settings of his own
        const std::optional<SKeptSettings> kept = Read();
        settings.OfMode = kept ? kept->OfMode : CScriptSettings();
    }
    const auto& [uploads, downloads] = std::pair(session.Settings.AllowsUpload, session.Settings.AllowsDownload);
    settings.Options.IsP2PUpload = uploads; // also while a full disk has ended all transfers
    settings.Options.IsP2PDownload = downloads;
    if (const CSystemConfig* const player = session.App ? session.App->Config.Get() : nullptr)
        settings.AreTransfersOfTool =
            uploads != player->FileTransferEnableUpload || downloads != player->FileTransferEnableDownload;
    CClassicBufferMemory bytes;
    CClassicArchive archive(bytes, CClassicArchive::Writes);
    settings.Archive(archive);
    return std::move(bytes.Bytes);
}

// Others may read the file, but not the passwords.
void Save(std::span<const u8> settings)
{
    CSystemFid* const file = FindFile();
    const CFastString text =
        EncipherStoredString(BytesToHex({ reinterpret_cast<const char*>(settings.data()), settings.size() }));
    if (file && (text.empty() || !file->WriteContent(text))) Log("The settings of the server could not be saved.");
}

} // namespace

CServerSettingsKeeper::CServerSettingsKeeper(CGameCtnNetwork* session)
    : m_Session(session), m_Before(session ? Write(*session) : std::vector<u8>())
{
}

CServerSettingsKeeper::~CServerSettingsKeeper()
{
    if (!m_Session || !m_Session->ServerInfo || !m_Session->FileTransfer) return; // it has ended
    const std::vector<u8> settings = Write(*m_Session);
    if (settings != m_Before) Save(settings);
}

void KeepServerSettings(const CGameCtnNetwork& session)
{
    const CSystemFid* const file = FindFile();
    if (file && file->Exists()) Save(Write(session));
}

void LoadServerSettings(CGameCtnNetwork& session)
{
    std::optional<SKeptSettings> kept = Read();
    if (!kept) return;
    SKeptSettings& settings = *kept;
    if (!settings.AreTransfersOfTool) { // the player's options count, also new ones
        settings.Options.IsP2PUpload = session.Settings.AllowsUpload;
        settings.Options.IsP2PDownload = session.Settings.AllowsDownload;
    }
    const CFastString refusal = ApplyServerOptions(session, settings.Options, true);
    if (!refusal.empty()) Log("The settings of the server are not all as they were: " + refusal);
    CGameCtnNetServerInfo& server = session.GetCtnServerInfo();
    server.NextLadderMode = CGameCtnNetServerInfo::ELadderMode(settings.Options.LadderMode.Next); // also offline
    server.Chosen = settings.Chosen;
    server.ScriptSettings = std::move(settings.OfMode);
    server.DisableHorns = settings.AreHornsDisabled;
    session.VoteRules.Ratios = std::move(settings.VoteRatios);
    session.SettingsMode = std::move(settings.Mode);
}
