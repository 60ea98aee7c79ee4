/*
 * Answers the calls by which tools read and change a server: its role as a relay, folders, teams,
 * downloads, horns, warm-up, ladder limits, pack mask and last connection error. The table at the
 * end ties a method's name and signature to the rights it needs, the sessions it runs in and a
 * handler wrapped in `kRun`. Handlers that read build the XML-RPC value themselves, while those
 * that change something return a text that is empty on success. Most of them work on the server
 * info of the session, so a getter sees what the setter before it has stored.
 */
#include "game/session/tools/server_methods.h"

#include "game/players/team_profile.h"
#include "game/session/ctn_network.h"
#include "game/session/rounds/map_list.h"
#include "game/session/rounds/pack_mask.h"
#include "game/session/tools/server_settings.h"
#include "game/user_folders.h"
#include "platform/files.h"
#include "system/packs/pack_desc.h"

// One team as `SetTeamInfo` receives it. A single hue stands for both the primary and the
// secondary color.
struct SToolTeam {
    CFastStringInt Name;
    float Hue;
    CFastStringInt ZonePath;
};
// Lets one C++ argument of a handler take three values of the call. Three teams therefore make up
// the nine values `sdssdssds` in the signature of `SetTeamInfo`.
template <> struct SToolParameter<SToolTeam> {
    static constexpr const char* kFormat = "sds";
    // The targets must come in the order of `kFormat`: text, number, text. The members below are
    // declared in another order, so this line alone decides which value lands where.
    auto GetReadTargets()
    {
        return std::tuple_cat(Name.GetReadTargets(), Hue.GetReadTargets(), ZonePath.GetReadTargets());
    }
    SToolTeam Get() const { return { Name.Get(), float(Hue.Get()), ZonePath.Get() }; }
    SToolParameter<CFastStringInt> Name, ZonePath;
    // XML-RPC writes a number of type `d` as a double, so it is read into one here and narrowed to
    // float in `Get`.
    SToolParameter<double> Hue;
};

namespace {

xmlrpc_value* IsRelayServer(CGameCtnNetwork& session, const SToolCall& call)
{
    return xmlrpc_bool_new(call, session.IsRelay);
}

// The folder is a template argument, so one body yields several handlers without parameters. The
// session stays unused, which lets these methods work where no server runs.
template <s32 Kind> xmlrpc_value* TellFolder(CGameNetwork&, const SToolCall& call)
{
    const CSystemFids* const folder = UserFolders().GetFolder(SSystemStdFolders::kOfUser, Kind);
    // Tools get the path that the operating system knows, because they open the folder themselves.
    return folder ? BuildRpcValue(call, "s", HostPath(folder->GetFullDirName())) : AnswerTool(call, "No directory");
}

// The parameters follow the order of the call: neutral team, first team, second team.
CFastString SetTeamInfo(CGameCtnNetwork& session, const SToolTeam& neutral, const SToolTeam& first,
                        const SToolTeam& second)
{
    // The position in this list is the index of the profile: neutral is 0, first is 1 and second
    // is 2. Reordering the list would swap the teams.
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

CFastString AllowChallengeDownload(CGameCtnNetwork& session, bool isAllowed)
{
    // Goes through the option's own `Apply`, so the old method name follows the same path as the
    // option and passes on its answer. If the option is renamed, this text must change too.
    return FindServerOption("AllowMapDownload")->Apply(session, isAllowed);
}
xmlrpc_value* IsChallengeDownloadAllowed(CGameCtnNetwork& session, const SToolCall& call)
{
    return xmlrpc_bool_new(call, session.GetCtnServerInfo().AllowDownload);
}

CFastString DisableHorns(CGameCtnNetwork& session, bool areDisabled)
{
    session.GetCtnServerInfo().DisableHorns = areDisabled;
    // Raised on each call, even if the value stays the same; `SetWarmUp` does this only on a
    // change.
    session.ServerInfo->UpgradeInfoLevel(EServerInfoUpdate::State);
    return {};
}
xmlrpc_value* AreHornsDisabled(CGameCtnNetwork& session, const SToolCall& call)
{
    return xmlrpc_bool_new(call, session.GetCtnServerInfo().DisableHorns);
}

CFastString SetWarmUp(CGameCtnNetwork& session, bool isOn)
{
    // Stores the new value and compares it with the old one in a single step. Switching from false
    // to true raises the update level, but a second true does not.
    if (std::exchange(session.GetCtnServerInfo().IsWarmUp, isOn) != isOn)
        session.ServerInfo->UpgradeInfoLevel(EServerInfoUpdate::State);
    return {};
}
xmlrpc_value* GetWarmUp(CGameCtnNetwork& session, const SToolCall& call)
{
    return xmlrpc_bool_new(call, session.GetCtnServerInfo().IsWarmUp);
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
    // Brings the mask up to date before it is read, since it is stored in the server info and not
    // computed by the getter. Hence the reference above is not const.
    session.Maps->UpdatePackMask(server);
    const auto [low, high] = server.PackMask;
    // Splits both halves into four words of 32 bits, lowest first. A `low` of 0x40 and a `high` of
    // 0 become { 0x40, 0, 0, 0 }, which is named "Arvenna".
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
    // Static, because the returned span points into this table and must outlive the call. In a
    // signature, the result stands before the colon and the arguments after it; they must agree
    // with the parameters of the handler.
    static constexpr SToolMethod kMethods[] = {
        { 83, "IsRelayServer", "b:", kRpcUser, kServersOnly, kRun<IsRelayServer>,
          "Returns true if this is a relay server." },
        { 98, "AllowChallengeDownload", "b:b", kRpcAdmin, kServersOnly, kRun<AllowChallengeDownload>, "(deprecated)",
          kFirstVersion },
        { 99, "IsChallengeDownloadAllowed", "b:", kRpcUser, kAnySession, kRun<IsChallengeDownloadAllowed>,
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
        { 116, "GetLadderServerLimits", "S:", kRpcUser, kAnySession, kRun<GetLadderServerLimits>,
          "Get the ladder points limit for the players allowed on this server. The struct returned contains two fields "
          "<i>LadderServerLimitMin</i> and <i>LadderServerLimitMax</i>." },
        { 122, "GetServerPackMask", "s:", kRpcUser, kAnySession, kRun<GetServerPackMask>,
          "Get the packmask of the server. ", kFirstVersion },
        { 129, "GetLastConnectionErrorMessage", "s:", kRpcAdmin, kAnySession, kRun<GetLastConnectionErrorMessage>,
          "Returns the last error message for an internet connection. Only available to Admin." },
        { 138, "SetWarmUp", "b:b", kRpcAdmin, kServersOnly, kRun<SetWarmUp>,
          "Sets whether the server is in warm-up phase or not. Only available to Admin." },
        { 139, "GetWarmUp", "b:", kRpcUser, kAnySession, kRun<GetWarmUp>,
          "Returns whether the server is in warm-up phase." },
    };
    return kMethods;
}
