#include "game/session/tools/server_methods.h"

#include "game/players/team_profile.h"
#include "game/session/rounds/map_list.h"
#include "game/session/rounds/pack_mask.h"
#include "game/session/tools/visible_options.h"
#include "game/user_folders.h"
#include "platform/files.h"
#include "system/packs/pack_desc.h"

struct SToolTeam {
    CFastStringInt Name;
    float Hue;
    CFastStringInt ZonePath;
};
template <> struct SToolParameter<SToolTeam> {
    static constexpr const char* kFormat = "sds";
    auto GetReadTargets()
    {
        return std::tuple_cat(Name.GetReadTargets(), Hue.GetReadTargets(), ZonePath.GetReadTargets());
    }
    SToolTeam Get() const { return { Name.Get(), float(Hue.Get()), ZonePath.Get() }; }
    SToolParameter<CFastStringInt> Name, ZonePath;
    SToolParameter<double> Hue;
};

namespace {

xmlrpc_value* IsRelayServer(CGameCtnNetwork& session, const SToolCall& call)
{
    return xmlrpc_bool_new(call, session.IsRelay);
}

template <s32 Kind> xmlrpc_value* TellFolder(CGameNetwork&, const SToolCall& call)
{
    const CSystemFids* const folder = UserFolders().GetFolder(SSystemStdFolders::kOfUser, Kind);
    // Tools get the path that the operating system knows, because they open the folder themselves.
    return folder ? BuildRpcValue(call, "s", HostPath(folder->GetFullDirName())) : AnswerTool(call, "No directory");
}

CFastString SetTeamInfo(CGameCtnNetwork& session, const SToolTeam& neutral, const SToolTeam& first,
                        const SToolTeam& second)
{
    for (u32 team = 0; const SToolTeam* const told : { &neutral, &first, &second }) {
        CGameTeamProfile& profile = session.GetCtnServerInfo().GetTeamProfile(team++);
        profile.SetName(told->Name);
        profile.SetPrimaryHue(told->Hue);
        profile.SetSecondaryHue(told->Hue);
        profile.ZonePath = told->ZonePath;
        profile.MarkChanged(true);
    }
    return {};
}

CFastString DisableHorns(CGameCtnNetwork& session, bool areDisabled)
{
    session.GetCtnServerInfo().DisableHorns = areDisabled;
    session.ServerInfo->UpgradeInfoLevel(EServerInfoUpdate::State);
    return {};
}
xmlrpc_value* AreHornsDisabled(CGameCtnNetwork& session, const SToolCall& call)
{
    return xmlrpc_bool_new(call, session.GetCtnServerInfo().DisableHorns);
}

CFastString SetWarmUp(CGameCtnNetwork& session, bool isOn)
{
    if (std::exchange(session.GetCtnServerInfo().IsWarmUp, isOn) != isOn)
        session.ServerInfo->UpgradeInfoLevel(EServerInfoUpdate::State);
    return {};
}
xmlrpc_value* GetWarmUp(CGameCtnNetwork& session, const SToolCall& call)
{
    return xmlrpc_bool_new(call, session.GetCtnServerInfo().IsWarmUp);
}

// On somebody else's server, the player's machine does not know this setting, but only whether there is a seed now. The
// answer is then the same for the present and for the next map.
xmlrpc_value* GetUseChangingValidationSeed(CGameCtnNetwork& session, const SToolCall& call)
{
    const CGameCtnNetServerInfo& server = session.GetCtnServerInfo();
    const bool hasSeed = server.ValidationSeed != 0;
    SServerOptions::SNowAndNext<bool> isUsed{ hasSeed, hasSeed };
    if (session.IsServer) isUsed = { server.UsesChangingValidationSeed, server.NextUsesChangingValidationSeed };
    return BuildToolValue(call, isUsed);
}

xmlrpc_value* GetLadderServerLimits(CGameCtnNetwork& session, const SToolCall& call)
{
    const CGameCtnNetServerInfo& server = session.GetCtnServerInfo();
    return BuildRpcValue(call, "{s:d,s:d}", "LadderServerLimitMin", server.LadderServerLimitMin, "LadderServerLimitMax",
                         server.LadderServerLimitMax);
}

xmlrpc_value* GetServerPackMask(CGameCtnNetwork& session, const SToolCall& call)
{
    CGameCtnNetServerInfo& server = session.GetCtnServerInfo();
    session.Maps->UpdatePackMask(server);
    const auto [low, high] = server.PackMask;
    return BuildRpcValue(call, "s",
                         CFastString(PackMaskNameFromMask({ u32(low), u32(low >> 32), u32(high), u32(high >> 32) })));
}

xmlrpc_value* GetLastConnectionErrorMessage(CGameCtnNetwork& session, const SToolCall& call)
{
    return BuildRpcValue(call, "s", session.LastErrorText);
}

} // namespace

std::span<const SToolMethod> GetServerMethods()
{
    static constexpr SToolMethod kMethods[] = {
        { 77, "SetServerName", "b:s", kRpcAdmin, kServersOnly, kRun<ApplyServerName>,
          "Set a new server name in utf8 format. Only available to Admin." },
        { 78, "GetServerName", "s:", kRpcUser, kAnySession, kRun<Tell<&SServerOptions::Name>>,
          "Get the server name in utf8 format." },
        { 79, "SetServerComment", "b:s", kRpcAdmin, kServersOnly, kRun<ApplyServerComment>,
          "Set a new server comment in utf8 format. Only available to Admin." },
        { 80, "GetServerComment", "s:", kRpcUser, kAnySession, kRun<Tell<&SServerOptions::Comment>>,
          "Get the server comment in utf8 format." },
        { 81, "SetHideServer", "b:i", kRpcAdmin, kServersOnly, kRun<ApplyHideServer>,
          "Set whether the server should be hidden from the public server list (0 = visible, 1 = always hidden, 2 = "
          "hidden from ostrel). Only available to Admin." },
        { 82, "GetHideServer", "i:", kRpcUser, kServersOnly, kRun<Tell<&SServerOptions::HideServer>>,
          "Get whether the server wants to be hidden from the public server list." },
        { 83, "IsRelayServer", "b:", kRpcUser, kServersOnly, kRun<IsRelayServer>,
          "Returns true if this is a relay server." },
        { 84, "SetServerPassword", "b:s", kRpcAdmin, kServersOnly, kRun<ApplyServerPassword>,
          "Set a new password for the server. Only available to Admin." },
        { 85, "GetServerPassword", "s:", kRpcUser, kAnySession, kRun<Tell<&SServerOptions::Password>>,
          "Get the server password if called as Admin or Super Admin, else returns if a password is needed or not." },
        { 86, "SetServerPasswordForSpectator", "b:s", kRpcAdmin, kServersOnly, kRun<ApplySpectatorPassword>,
          "Set a new password for the spectator mode. Only available to Admin." },
        { 87, "GetServerPasswordForSpectator", "s:", kRpcUser, kAnySession,
          kRun<Tell<&SServerOptions::PasswordForSpectator>>,
          "Get the password for spectator mode if called as Admin or Super Admin, else returns if a password is needed "
          "or not." },
        { 88, "SetMaxPlayers", "b:i", kRpcSuperAdmin, kServersOnly, kRun<ApplyNextMaxPlayers>,
          "Set a new maximum number of players. Only available to Admin. Requires a map restart to be taken into "
          "account." },
        { 89, "GetMaxPlayers", "S:", kRpcUser, kAnySession, kRun<Tell<&SServerOptions::MaxPlayers>>,
          "Get the current and next maximum number of players allowed on server. The struct returned contains two "
          "fields <i>CurrentValue</i> and <i>NextValue</i>." },
        { 90, "SetMaxSpectators", "b:i", kRpcSuperAdmin, kServersOnly, kRun<ApplyNextMaxSpectators>,
          "Set a new maximum number of Spectators. Only available to Admin. Requires a map restart to be taken into "
          "account." },
        { 91, "GetMaxSpectators", "S:", kRpcUser, kAnySession, kRun<Tell<&SServerOptions::MaxSpectators>>,
          "Get the current and next maximum number of Spectators allowed on server. The struct returned contains two "
          "fields <i>CurrentValue</i> and <i>NextValue</i>." },
        { 92, "EnableP2PUpload", "b:b", kRpcSuperAdmin, kAnySession, kRun<ApplyP2PUpload>,
          "Enable or disable peer-to-peer upload from server. Only available to Admin." },
        { 93, "IsP2PUpload", "b:", kRpcUser, kAnySession, kRun<Tell<&SServerOptions::IsP2PUpload>>,
          "Returns if the peer-to-peer upload from server is enabled." },
        { 94, "EnableP2PDownload", "b:b", kRpcSuperAdmin, kAnySession, kRun<ApplyP2PDownload>,
          "Enable or disable peer-to-peer download for server. Only available to Admin." },
        { 95, "IsP2PDownload", "b:", kRpcUser, kAnySession, kRun<Tell<&SServerOptions::IsP2PDownload>>,
          "Returns if the peer-to-peer download for server is enabled." },
        { 96, "AllowMapDownload", "b:b", kRpcAdmin, kServersOnly, kRun<ApplyMapDownload>,
          "Allow clients to download maps from the server. Only available to Admin." },
        { 97, "IsMapDownloadAllowed", "b:", kRpcUser, kAnySession, kRun<Tell<&SServerOptions::AllowMapDownload>>,
          "Returns if clients can download maps from the server." },
        { 98, "AllowChallengeDownload", "b:b", kRpcAdmin, kServersOnly, kRun<ApplyMapDownload>, "(deprecated)",
          kFirstVersion },
        { 99, "IsChallengeDownloadAllowed", "b:", kRpcUser, kAnySession, kRun<Tell<&SServerOptions::AllowMapDownload>>,
          "(deprecated)", kFirstVersion },
        { 100, "GameDataDirectory", "s:", kRpcAdmin, kWithoutServer, kRun<TellFolder<SSystemStdFolders::kRoots>>,
          "Returns the path of the game datas directory. Only available to Admin." },
        { 101, "GetMapsDirectory", "s:", kRpcAdmin, kWithoutServer, kRun<TellFolder<kMapsFolder>>,
          "Returns the path of the maps directory. Only available to Admin." },
        { 102, "GetTracksDirectory", "s:", kRpcAdmin, kWithoutServer, kRun<TellFolder<kMapsFolder>>, "(deprecated)",
          kFirstVersion },
        { 103, "GetSkinsDirectory", "s:", kRpcAdmin, kWithoutServer, kRun<TellFolder<kSkinsFolder>>,
          "Returns the path of the skins directory. Only available to Admin." },
        { 104, "SetTeamInfo", "b:sdssdssds", kRpcAdmin, kServersOnly, kRun<SetTeamInfo>,
          "Set Team names and colors. Only available to Admin." },
        { 105, "DisableHorns", "b:b", kRpcAdmin, kServersOnly, kRun<DisableHorns>,
          "Disable player horns. Only available to Admin." },
        { 106, "AreHornsDisabled", "b:", kRpcUser, kAnySession, kRun<AreHornsDisabled>,
          "Returns whether the horns are disabled." },
        { 114, "SetLadderMode", "b:i", kRpcAdmin, kServersOnly, kRun<ApplyNextLadderMode>,
          "Set a new ladder mode between ladder disabled (0) and forced (1). Only available to Admin. Requires a map "
          "restart to be taken into account." },
        { 115, "GetLadderMode", "S:", kRpcUser, kAnySession, kRun<Tell<&SServerOptions::LadderMode>>,
          "Get the current and next ladder mode on server. The struct returned contains two fields <i>CurrentValue</i> "
          "and <i>NextValue</i>." },
        { 116, "GetLadderServerLimits", "S:", kRpcUser, kAnySession, kRun<GetLadderServerLimits>,
          "Get the ladder points limit for the players allowed on this server. The struct returned contains two fields "
          "<i>LadderServerLimitMin</i> and <i>LadderServerLimitMax</i>." },
        { 117, "SetVehicleNetQuality", "b:i", kRpcSuperAdmin, kServersOnly, kRun<ApplyNextVehicleNetQuality>,
          "Set the network vehicle quality to Fast (0) or High (1). Only available to Admin. Requires a map restart to "
          "be taken into account." },
        { 118, "GetVehicleNetQuality", "S:", kRpcUser, kAnySession, kRun<Tell<&SServerOptions::VehicleNetQuality>>,
          "Get the current and next network vehicle quality on server. The struct returned contains two fields "
          "<i>CurrentValue</i> and <i>NextValue</i>." },
        { 122, "GetServerPackMask", "s:", kRpcUser, kAnySession, kRun<GetServerPackMask>,
          "Get the packmask of the server. ", kFirstVersion },
        { 129, "GetLastConnectionErrorMessage", "s:", kRpcAdmin, kAnySession, kRun<GetLastConnectionErrorMessage>,
          "Returns the last error message for an internet connection. Only available to Admin." },
        { 130, "SetRefereePassword", "b:s", kRpcAdmin, kServersOnly, kRun<ApplyRefereePassword>,
          "Set a new password for the referee mode. Only available to Admin." },
        { 131, "GetRefereePassword", "s:", kRpcUser, kAnySession, kRun<Tell<&SServerOptions::RefereePassword>>,
          "Get the password for referee mode if called as Admin or Super Admin, else returns if a password is needed "
          "or not." },
        { 132, "SetRefereeMode", "b:i", kRpcAdmin, kServersOnly, kRun<ApplyRefereeMode>,
          "Set the referee validation mode. 0 = validate the top3 players, 1 = validate all players. Only available to "
          "Admin." },
        { 133, "GetRefereeMode", "i:", kRpcUser, kAnySession, kRun<Tell<&SServerOptions::RefereeMode>>,
          "Get the referee validation mode." },
        { 134, "SetUseChangingValidationSeed", "b:b", kRpcAdmin, kServersOnly, kRun<ApplyNextUseChangingValidationSeed>,
          "Set whether the game should use a variable validation seed or not. Only available to Admin. Requires a map "
          "restart to be taken into account." },
        { 135, "GetUseChangingValidationSeed", "S:", kRpcUser, kAnySession, kRun<GetUseChangingValidationSeed>,
          "Get the current and next value of UseChangingValidationSeed. The struct returned contains two fields "
          "<i>CurrentValue</i> and <i>NextValue</i>." },
        { 136, "SetClientInputsMaxLatency", "b:i", kRpcAdmin, kServersOnly, kRun<ApplyClientInputsMaxLatency>,
          "Set the maximum time the server must wait for inputs from the clients before dropping data, or '0' for "
          "auto-adaptation. Only used by Borrakvist. Only available to Admin.",
          kLaterVersions },
        { 137, "GetClientInputsMaxLatency", "i:", kRpcUser, kAnySession,
          kRun<Tell<&SServerOptions::ClientInputsMaxLatency>>,
          "Get the current ClientInputsMaxLatency. Only used by Borrakvist.", kLaterVersions },
        { 138, "SetWarmUp", "b:b", kRpcAdmin, kServersOnly, kRun<SetWarmUp>,
          "Sets whether the server is in warm-up phase or not. Only available to Admin." },
        { 139, "GetWarmUp", "b:", kRpcUser, kAnySession, kRun<GetWarmUp>,
          "Returns whether the server is in warm-up phase." },
    };
    return kMethods;
}
