#include "game/session/tools/server_settings.h"

#include "game/online/master_server.h"
#include "game/session/ctn_network.h"
#include "game/session/file_transfer.h"
#include "game/session/role.h"
#include "game/session/server_lists.h"
#include "game/session/tools/vote_rules.h"

#include <algorithm>

using FInfo = CGameCtnNetServerInfo;
static constexpr const char* kRelays = "AllowSpectatorRelays is activated.";

// Whoever looks for servers sees the change.
static CFastString Publish(CGameCtnNetwork& session)
{
    if (session.MasterServer) session.MasterServer->RequestLiveUpdate(false, false);
    return {};
}

// The menus leave it as it is from now on.
static FInfo& Choose(CGameCtnNetwork& session)
{
    session.GetCtnServerInfo().Chosen.Others = true;
    return session.GetCtnServerInfo();
}

CFastString ApplyServerName(CGameCtnNetwork& session, const CFastStringInt& name)
{
    Choose(session).SetServerName(name);
    session.ServerInfo->UpgradeInfoLevel(EServerInfoUpdate::All);
    return Publish(session);
}

CFastString ApplyServerComment(CGameCtnNetwork& session, const CFastStringInt& comment)
{
    Choose(session).Comment = comment;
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
static CFastString ChoosePlaces(CGameCtnNetwork& session, u32& next, FInfo::EChosen& chosen, s32 count)
{
    chosen = FInfo::EChosen::ByTool;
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
    return ChoosePlaces(session, server.NextMaxPlayerCount, server.Chosen.Players, count);
}

CFastString ApplyNextMaxSpectators(CGameCtnNetwork& session, s32 count)
{
    FInfo& server = session.GetCtnServerInfo();
    const bool isOther = server.NextMaxSpectatorCount != ToPlaces(count);
    if (isOther && HasSpectatorRelays(session))
        return CFastString("You cannot change the max spectators count: ") + kRelays;
    return ChoosePlaces(session, server.NextMaxSpectatorCount, server.Chosen.Spectators, count);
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
    Choose(session).AllowDownload = isAllowed;
    session.ServerInfo->UpgradeInfoLevel(EServerInfoUpdate::All);
    return {};
}

CFastString ApplyNextLadderMode(CGameCtnNetwork& session, s32 mode)
{
    if (!session.MasterServer || !session.MasterServer->FindLinkEntry("LadderMatchCreate")) return {};
    if (mode < 0 || mode > 1) return "Ladder mode unknown.";
    return ChangeNext(session, Choose(session).NextLadderMode, FInfo::ELadderMode(mode), EServerInfoUpdate::Settings);
}

CFastString ApplyNextVehicleNetQuality(CGameCtnNetwork& session, s32 quality)
{
    if (quality < 0 || quality > 1) return "Vehicle NetQuality unknown.";
    return ChangeNext(session, session.GetCtnServerInfo().NextVehicleNetQuality, FInfo::EVehicleNetQuality(quality),
                      EServerInfoUpdate::All);
}

CFastString ApplyRefereeMode(CGameCtnNetwork& session, s32 mode)
{
    if (mode < 0 || mode > 1) return "Unknown mode";
    session.GetCtnServerInfo().ValidationMode = FInfo::EValidationMode(mode);
    return {};
}

CFastString ApplyNextUseChangingValidationSeed(CGameCtnNetwork& session, bool isOn)
{
    return ChangeNext(session, session.GetCtnServerInfo().NextUsesChangingSeed, isOn, EServerInfoUpdate::Settings);
}

CFastString ApplyClientInputsMaxLatency(CGameCtnNetwork& session, s32 ms)
{
    if (ms < -1 || ms > 500) return "MaxLatency must be lower than 500ms.";
    session.GetCtnServerInfo().ClientInputsMaxLatency = ms;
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
             .UseChangingValidationSeed = { info.UsesChangingSeed, info.NextUsesChangingSeed },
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

static CFastString FindForbiddenChange(const SServerOptions& wanted, const SServerOptions& now)
{
    const std::pair<bool, const char*> changes[] = {
        { wanted.MaxPlayers.Next != now.MaxPlayers.Next, "MaxPlayers" },
        { wanted.MaxSpectators.Next != now.MaxSpectators.Next, "MaxSpectators" },
        { wanted.IsP2PUpload != now.IsP2PUpload || wanted.IsP2PDownload != now.IsP2PDownload, "P2P settings" },
        { wanted.VehicleNetQuality.Next != now.VehicleNetQuality.Next, "VehicleNetQuality" },
        { wanted.AutoSaveReplays != now.AutoSaveReplays, "AutoSaveReplays" },
        { wanted.AutoSaveValidationReplays != now.AutoSaveValidationReplays, "AutoSaveValidationReplays" },
    };
    for (const auto& [isWanted, name] : changes)
        if (isWanted) return CFastString("Permission denied, could not change ") + name;
    return {};
}

CFastString ApplyServerOptions(CGameCtnNetwork& session, const SServerOptions& options, bool asSuperAdmin)
{
    CFastString refusal;
    const auto apply = [&](auto* setting, const auto& value) {
        refusal = setting(session, value);
        return refusal.empty();
    };
    const bool areApplied =
        apply(ApplyServerName, options.Name) && apply(ApplyServerComment, options.Comment) &&
        apply(ApplyHideServer, options.HideServer) && apply(ApplyServerPassword, options.Password) &&
        apply(ApplySpectatorPassword, options.PasswordForSpectator) &&
        apply(ApplyRefereePassword, options.RefereePassword) && apply(ApplyNextLadderMode, options.LadderMode.Next) &&
        apply(ApplyNextUseChangingValidationSeed, options.UseChangingValidationSeed.Next) &&
        apply(ApplyClientInputsMaxLatency, options.ClientInputsMaxLatency) &&
        apply(SetCallVoteTimeOut, options.CallVoteTimeOut) && apply(SetCallVoteRatio, options.CallVoteRatio) &&
        apply(ApplyMapDownload, options.AllowMapDownload) && apply(ApplyRefereeMode, options.RefereeMode);
    if (!areApplied) return refusal;
    if (!asSuperAdmin) {
        refusal = FindForbiddenChange(options, FillServerOptions(session));
        return refusal.empty() ? Publish(session) : refusal;
    }
    const bool areAllApplied = apply(ApplyNextMaxPlayers, options.MaxPlayers.Next) &&
                               apply(ApplyNextMaxSpectators, options.MaxSpectators.Next) &&
                               apply(ApplyP2PUpload, options.IsP2PUpload) &&
                               apply(ApplyP2PDownload, options.IsP2PDownload) &&
                               apply(ApplyNextVehicleNetQuality, options.VehicleNetQuality.Next);
    if (!areAllApplied) return refusal;
    session.GetCtnServerInfo().AutoSaveReplays = options.AutoSaveReplays;
    session.GetCtnServerInfo().AutoSaveValidationReplays = options.AutoSaveValidationReplays;
    return Publish(session);
}
