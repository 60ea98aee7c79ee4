#include "game/session/tools/server_settings.h"

#include "core/archive_fields.h"
#include "game/online/master_server.h"
#include "game/session/ctn_network.h"
#include "game/session/file_transfer.h"
#include "game/session/role.h"
#include "game/session/server_lists.h"
#include "game/session/tools/vote_rules.h"

#include <algorithm>

using FInfo = CGameCtnNetServerInfo;
static constexpr const char* kRelays = "AllowSpectatorRelays is activated.";

// Tells the master server about a change, so that players who look for servers see it.
static CFastString Publish(CGameCtnNetwork& session)
{
    if (session.MasterServer) session.MasterServer->RequestLiveUpdate();
    return {};
}

CFastString ApplyServerName(CGameCtnNetwork& session, const CFastStringInt& name)
{
    session.GetCtnServerInfo().SetServerName(name);
    session.ServerInfo->UpgradeInfoLevel(EServerInfoUpdate::All);
    return Publish(session);
}

CFastString ApplyServerComment(CGameCtnNetwork& session, const CFastStringInt& comment)
{
    session.GetCtnServerInfo().Comment = comment;
    session.ServerInfo->RefreshKind();
    return {};
}

CFastString ApplyHideServer(CGameCtnNetwork& session, s32 hides)
{
    if (hides < 0 || hides > 2) return "Unknown hideserver value";
    session.GetCtnServerInfo().HideServer = u32(hides);
    return Publish(session);
}

CFastString ApplyServerPassword(CGameCtnNetwork& session, const CFastString& password)
{
    session.ServerInfo->SetPlayerPassword(password);
    return Publish(session);
}

CFastString ApplySpectatorPassword(CGameCtnNetwork& session, const CFastString& password)
{
    session.ServerInfo->SetSpectatorPassword(password);
    return Publish(session);
}

CFastString ApplyRefereePassword(CGameCtnNetwork& session, const CFastString& password)
{
    session.ServerInfo->SetRefereePassword(password);
    return {};
}

static CFastString ChangeNext(CGameCtnNetwork& session, auto& next, const auto& value, EServerInfoUpdate level)
{
    next = value;
    session.ServerInfo->RaisePendingUpdate(level);
    return {};
}

static u32 ToPlaces(s32 count) { return std::min(u32(count), 255u); }
static bool HasSpectatorRelays(const CGameCtnNetwork& session)
{
    return session.IsServer && session.Settings.AllowsSpectatorRelays;
}
static CFastString ChangePlaces(CGameCtnNetwork& session, u32& next, s32 count)
{
    return next == ToPlaces(count) ? "" : ChangeNext(session, next, ToPlaces(count), EServerInfoUpdate::All);
}

CFastString ApplyNextMaxPlayers(CGameCtnNetwork& session, s32 count)
{
    FInfo& server = session.GetCtnServerInfo();
    const bool isOther = server.NextMaxPlayerCount != ToPlaces(count);
    if (count == 0 && !session.IsRelay && session.Lists->Guests.Get().empty())
        return "There must be at least one player.";
    const CFastString refusal = "You cannot change the max players count: ";
    if (isOther && HasSpectatorRelays(session)) return refusal + kRelays;
    if (isOther && IsRelayReady(session)) return refusal + "this is a relay server.";
    return ChangePlaces(session, server.NextMaxPlayerCount, count);
}

CFastString ApplyNextMaxSpectators(CGameCtnNetwork& session, s32 count)
{
    FInfo& server = session.GetCtnServerInfo();
    const bool isOther = server.NextMaxSpectatorCount != ToPlaces(count);
    if (isOther && HasSpectatorRelays(session))
        return CFastString("You cannot change the max spectators count: ") + kRelays;
    return ChangePlaces(session, server.NextMaxSpectatorCount, count);
}

CFastString ApplyP2PUpload(CGameCtnNetwork& session, bool isOn)
{
    session.Settings.AllowsUpload = isOn;
    session.FileTransfer->SetUploadEnabled(isOn);
    return {};
}

CFastString ApplyP2PDownload(CGameCtnNetwork& session, bool isOn)
{
    session.Settings.AllowsDownload = isOn;
    session.FileTransfer->SetDownloadEnabled(isOn);
    return {};
}

CFastString ApplyMapDownload(CGameCtnNetwork& session, bool isAllowed)
{
    session.GetCtnServerInfo().AllowDownload = isAllowed;
    session.ServerInfo->UpgradeInfoLevel(EServerInfoUpdate::All);
    return {};
}

CFastString ApplyNextLadderMode(CGameCtnNetwork& session, s32 mode)
{
    if (!session.MasterServer || !session.MasterServer->FindLinkEntry("LadderMatchCreate")) return {};
    if (mode < 0 || mode > 1) return "Ladder mode unknown.";
    return ChangeNext(session, session.GetCtnServerInfo().NextLadderMode, FInfo::ELadderMode(mode),
                      EServerInfoUpdate::Settings);
}

CFastString ApplyNextVehicleNetQuality(CGameCtnNetwork& session, s32 qualityForDisplay)
{
    if (qualityForDisplay < 0 || qualityForDisplay > 1) return "Vehicle NetQuality unknown.";
    return ChangeNext(session, session.GetCtnServerInfo().NextVehicleNetQuality,
                      FInfo::EVehicleNetQuality(qualityForDisplay), EServerInfoUpdate::All);
}

CFastString ApplyRefereeMode(CGameCtnNetwork& session, s32 mode)
{
    if (mode < 0 || mode > 1) return "Unknown mode";
    session.GetCtnServerInfo().ValidationMode = FInfo::EValidationMode(mode);
    return {};
}

CFastString ApplyNextUseChangingValidationSeed(CGameCtnNetwork& session, bool flagWithoutEffect)
{
    return ChangeNext(session, session.GetCtnServerInfo().NextUsesChangingValidationSeed, flagWithoutEffect,
                      EServerInfoUpdate::Settings);
}

CFastString ApplyClientInputsMaxLatency(CGameCtnNetwork& session, s32 msWithoutEffect)
{
    if (msWithoutEffect < -1 || msWithoutEffect > 500) return "MaxLatency must be lower than 500ms.";
    session.GetCtnServerInfo().ClientInputsMaxLatency = msWithoutEffect;
    return {};
}

CFastString ApplyAutoSaveReplays(CGameCtnNetwork& session, bool isOn)
{
    session.GetCtnServerInfo().AutoSaveReplays = isOn;
    return {};
}

CFastString ApplyAutoSaveValidationReplays(CGameCtnNetwork& session, bool flagWithoutEffect)
{
    session.GetCtnServerInfo().AutoSaveValidationReplays = flagWithoutEffect;
    return {};
}

SServerOptions FillServerOptions(const CGameCtnNetwork& session)
{
    const FInfo& info = session.GetCtnServerInfo();
    return { .Name = info.ServerName,
             .Comment = info.Comment,
             .Password = info.GetPlayerPassword(),
             .PasswordForSpectator = info.GetSpectatorPassword(),
             .RefereePassword = info.GetRefereePassword(),
             .HideServer = s32(info.HideServer),
             .MaxPlayers = { s32(info.Places.MaxPlayers), s32(info.NextMaxPlayerCount) },
             .MaxSpectators = { s32(info.Places.MaxSpectators), s32(info.NextMaxSpectatorCount) },
             .LadderMode = { s32(info.LadderMode), s32(info.NextLadderMode) },
             .VehicleNetQuality = { s32(info.VehicleNetQuality), s32(info.NextVehicleNetQuality) },
             .UseChangingValidationSeed = { info.UsesChangingValidationSeed, info.NextUsesChangingValidationSeed },
             .IsP2PUpload = session.FileTransfer->IsUploadEnabled(),
             .IsP2PDownload = session.FileTransfer->IsDownloadEnabled(),
             .LadderServerLimitMax = info.LadderServerLimitMax,
             .LadderServerLimitMin = info.LadderServerLimitMin,
             .CallVoteTimeOut = s32(session.VoteRules.TimeOut),
             .CallVoteRatio = session.VoteRules.DefaultRatio,
             .AllowMapDownload = info.AllowDownload,
             .AutoSaveReplays = info.AutoSaveReplays,
             .AutoSaveValidationReplays = info.AutoSaveValidationReplays,
             .RefereeMode = s32(info.ValidationMode),
             .ClientInputsMaxLatency = info.ClientInputsMaxLatency };
}

// A row of the list below. ApplyServerOptions applies the options that have changed, in the order of this list, and
// stops at the first one that is refused.
#define OPTION(method, member, apply, ...)                                                                             \
    {                                                                                                                  \
        method,                                                                                                        \
            [](CGameCtnNetwork& session, const SServerOptions& options) { return apply(session, options.member); },    \
            [](CClassicArchive& archive, SServerOptions& options) { DoField(archive, options.member); }, __VA_ARGS__   \
    }

std::span<const SServerOption> ListServerOptions()
{
    static constexpr const char* kTransfers = "P2P settings";
    static constexpr SServerOption kOptions[] = {
        OPTION("SetServerName", Name, ApplyServerName),
        OPTION("SetServerComment", Comment, ApplyServerComment),
        OPTION("SetHideServer", HideServer, ApplyHideServer),
        OPTION("SetServerPassword", Password, ApplyServerPassword),
        OPTION("SetServerPasswordForSpectator", PasswordForSpectator, ApplySpectatorPassword),
        OPTION("SetRefereePassword", RefereePassword, ApplyRefereePassword),
        OPTION("SetLadderMode", LadderMode.Next, ApplyNextLadderMode),
        OPTION("SetUseChangingValidationSeed", UseChangingValidationSeed.Next, ApplyNextUseChangingValidationSeed),
        OPTION("SetClientInputsMaxLatency", ClientInputsMaxLatency, ApplyClientInputsMaxLatency),
        OPTION("SetCallVoteTimeOut", CallVoteTimeOut, SetCallVoteTimeOut),
        OPTION("SetCallVoteRatio", CallVoteRatio, SetCallVoteRatio),
        OPTION("AllowMapDownload", AllowMapDownload, ApplyMapDownload),
        OPTION("SetRefereeMode", RefereeMode, ApplyRefereeMode),
        OPTION("SetMaxPlayers", MaxPlayers.Next, ApplyNextMaxPlayers, "MaxPlayers"),
        OPTION("SetMaxSpectators", MaxSpectators.Next, ApplyNextMaxSpectators, "MaxSpectators"),
        OPTION("EnableP2PUpload", IsP2PUpload, ApplyP2PUpload, kTransfers),
        OPTION("EnableP2PDownload", IsP2PDownload, ApplyP2PDownload, kTransfers),
        OPTION("SetVehicleNetQuality", VehicleNetQuality.Next, ApplyNextVehicleNetQuality, "VehicleNetQuality"),
        OPTION("AutoSaveReplays", AutoSaveReplays, ApplyAutoSaveReplays, "AutoSaveReplays"),
        OPTION("AutoSaveValidationReplays", AutoSaveValidationReplays, ApplyAutoSaveValidationReplays,
               "AutoSaveValidationReplays"),
    };
    return kOptions;
}
#undef OPTION

std::vector<u8> WriteServerOption(const SServerOption& option, SServerOptions options)
{
    CClassicBufferMemory bytes;
    CClassicArchive archive(bytes, CClassicArchive::Writes);
    option.Archive(archive, options);
    return std::move(bytes.Bytes);
}

CFastString ApplyServerOptions(CGameCtnNetwork& session, const SServerOptions& options, bool asSuperAdmin)
{
    const SServerOptions now = FillServerOptions(session);
    for (const SServerOption& option : ListServerOptions()) {
        if (WriteServerOption(option, options) == WriteServerOption(option, now)) continue;
        if (option.NameIfSuperAdminOnly && !asSuperAdmin)
            return CFastString("Permission denied, could not change ") + option.NameIfSuperAdminOnly;
        if (const CFastString refusal = option.Apply(session, options); !refusal.empty()) return refusal;
    }
    return Publish(session);
}
