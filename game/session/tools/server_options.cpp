#include "game/session/tools/server_methods.h"

#include "game/session/role.h"
#include "game/session/tools/visible_options.h"

namespace {

// `version` is 0 for the oldest tools, 1 for those after them, and 2 for all others.
xmlrpc_value* BuildServerOptionsStruct(const SToolCall& call, u32 version, const SServerOptions& options)
{
    CRpcValue all(xmlrpc_struct_new(call));
    const auto add = [&](const char* name, const auto& value, u32 since = 0) {
        if (version < since || call.Fault->fault_occurred) return;
        const CRpcValue plain(BuildToolValue(call, value));
        if (plain) xmlrpc_struct_set_value(call, all.get(), name, plain.get());
    };
    const auto addBoth = [&](const CFastString& name, const auto& value, u32 since = 0) {
        add(("Current" + name).c_str(), value.Now, since);
        add(("Next" + name).c_str(), value.Next, since);
    };
    add("Name", options.Name);
    add("Comment", options.Comment);
    add("Password", options.Password);
    add("PasswordForSpectator", options.PasswordForSpectator);
    add("HideServer", options.HideServer, 1);
    addBoth("MaxPlayers", options.MaxPlayers);
    addBoth("MaxSpectators", options.MaxSpectators);
    add("IsP2PUpload", options.IsP2PUpload);
    add("IsP2PDownload", options.IsP2PDownload);
    addBoth("LadderMode", options.LadderMode);
    add("LadderServerLimitMax", double(options.LadderServerLimitMax), 1);
    add("LadderServerLimitMin", double(options.LadderServerLimitMin), 1);
    addBoth("VehicleNetQuality", options.VehicleNetQuality);
    add("CurrentCallVoteTimeOut", options.CallVoteTimeOut);
    add("NextCallVoteTimeOut", options.CallVoteTimeOut);
    add("CallVoteRatio", double(options.CallVoteRatio));
    add(version < 2 ? "AllowChallengeDownload" : "AllowMapDownload", options.AllowMapDownload);
    add("AutoSaveReplays", options.AutoSaveReplays);
    add("AutoSaveValidationReplays", options.AutoSaveValidationReplays, 1);
    add("RefereePassword", options.RefereePassword, 1);
    add("RefereeMode", options.RefereeMode, 1);
    addBoth("UseChangingValidationSeed", options.UseChangingValidationSeed, 1);
    add("ClientInputsMaxLatency", options.ClientInputsMaxLatency, 2);
    return call.Fault->fault_occurred ? nullptr : all.release();
}

xmlrpc_value* GetServerOptions(CGameNetwork& session, const SToolCall& call, xmlrpc_value* values)
{
    xmlrpc_int32 version = 2;
    if (call.Caller.ApiIndex == 0) {
        CRpcEnv ignored;
        xmlrpc_decompose_value(ignored, values, "(i)", &version);
        if (ignored.IsFault()) version = 0;
    }
    const SServerOptions options = GetVisibleOptions(static_cast<CGameCtnNetwork&>(session), call.Caller);
    return BuildServerOptionsStruct(call, std::min(u32(version), 2u), options);
}

// Reads members that tools may leave out. If one of them is missing, the values of all of them stay as they are.
template <class... T> void ReadOptionalMembers(xmlrpc_value* values, const SToolMember<T>&... members)
{
    CRpcEnv ignored;
    ReadToolMembers(ignored, values, members...);
}

bool ReadServerOptionsStruct(const SToolCall& call, xmlrpc_value* values, SServerOptions& options)
{
    double ratio = 0;
    if (!ReadToolMembers(call, values, SToolMember{ "Name", &options.Name }, SToolMember{ "Comment", &options.Comment },
                         SToolMember{ "Password", &options.Password },
                         SToolMember{ "PasswordForSpectator", &options.PasswordForSpectator },
                         SToolMember{ "NextCallVoteTimeOut", &options.CallVoteTimeOut },
                         SToolMember{ "CallVoteRatio", &ratio }))
        return false;
    options.CallVoteRatio = float(ratio);
    const auto read = [&](const auto&... members) { ReadOptionalMembers(values, members...); };
    read(SToolMember{ "IsP2PUpload", &options.IsP2PUpload }, SToolMember{ "IsP2PDownload", &options.IsP2PDownload });
    read(SToolMember{ "NextMaxPlayers", &options.MaxPlayers.Next },
         SToolMember{ "NextMaxSpectators", &options.MaxSpectators.Next });
    read(SToolMember{ "AutoSaveReplays", &options.AutoSaveReplays });
    read(SToolMember{ "NextLadderMode", &options.LadderMode.Next });
    read(SToolMember{ "NextVehicleNetQuality", &options.VehicleNetQuality.Next });
    read(SToolMember{ "RefereePassword", &options.RefereePassword },
         SToolMember{ "RefereeMode", &options.RefereeMode });
    read(SToolMember{ "AllowChallengeDownload", &options.AllowMapDownload });
    read(SToolMember{ "AllowMapDownload", &options.AllowMapDownload });
    read(SToolMember{ "AutoSaveValidationReplays", &options.AutoSaveValidationReplays });
    read(SToolMember{ "HideServer", &options.HideServer });
    read(SToolMember{ "UseChangingValidationSeed", &options.UseChangingValidationSeed.Next });
    read(SToolMember{ "ClientInputsMaxLatency", &options.ClientInputsMaxLatency });
    return true;
}

xmlrpc_value* SetServerOptions(CGameCtnNetwork& session, const SToolCall& call, const SToolStruct& wanted)
{
    if (IsPlaying(session) && !session.IsHosting) return AnswerTool(call, "Internal server error.");
    const SServerOptions present = FillServerOptions(session);
    SServerOptions options = present;
    if (!ReadServerOptionsStruct(call, wanted.Members, options)) return nullptr;
    // Tools get the texts with some letters replaced. If a tool sends a text back as it got it, the server keeps the
    // text with its true letters.
    const auto keep = [&](auto text) {
        if (MakeSafeForRpc(options.*text) == MakeSafeForRpc(present.*text)) options.*text = present.*text;
    };
    keep(&SServerOptions::Name);
    keep(&SServerOptions::Comment);
    keep(&SServerOptions::Password);
    keep(&SServerOptions::PasswordForSpectator);
    keep(&SServerOptions::RefereePassword);
    return AnswerTool(call, ApplyServerOptions(session, options, call.Caller.Level == kRpcSuperAdmin));
}

} // namespace

std::span<const SToolMethod> GetServerOptionsStructMethods()
{
    static constexpr SToolMethod kMethods[] = {
        { 119, "SetServerOptions", "b:S", kRpcAdmin, kServersOnly, kRun<SetServerOptions>,
          "Set new server options using the struct passed as parameters. This struct must contain the following fields "
          ": <i>Name</i>, <i>Comment</i>, <i>Password</i>, <i>PasswordForSpectator</i>, <i>NextMaxPlayers</i>, "
          "<i>NextMaxSpectators</i>, <i>IsP2PUpload</i>, <i>IsP2PDownload</i>, <i>NextLadderMode</i>, "
          "<i>NextVehicleNetQuality</i>, <i>NextCallVoteTimeOut</i>, <i>CallVoteRatio</i>, <i>AllowMapDownload</i>, "
          "<i>AutoSaveReplays</i>, and optionally for tessarine: <i>RefereePassword</i>, <i>RefereeMode</i>, "
          "<i>AutoSaveValidationReplays</i>, <i>HideServer</i>, <i>UseChangingValidationSeed</i>, "
          "<i>ClientInputsMaxLatency</i>. Only available to Admin. A change of NextMaxPlayers, NextMaxSpectators, "
          "NextLadderMode, NextVehicleNetQuality, NextCallVoteTimeOut or UseChangingValidationSeed requires a map "
          "restart to be taken into account." },
        { 120, "GetServerOptions", "S:i", kRpcUser, kAnySession, GetServerOptions,
          "Optional parameter for compatibility: struct version (0 = halvory, 1 = tessarine). Returns a struct "
          "containing the server options: <i>Name</i>, <i>Comment</i>, <i>Password</i>, <i>PasswordForSpectator</i>, "
          "<i>CurrentMaxPlayers</i>, <i>NextMaxPlayers</i>, <i>CurrentMaxSpectators</i>, <i>NextMaxSpectators</i>, "
          "<i>IsP2PUpload</i>, <i>IsP2PDownload</i>, <i>CurrentLadderMode</i>, <i>NextLadderMode</i>, "
          "<i>CurrentVehicleNetQuality</i>, <i>NextVehicleNetQuality</i>, <i>CurrentCallVoteTimeOut</i>, "
          "<i>NextCallVoteTimeOut</i>, <i>CallVoteRatio</i>, <i>AllowChallengeDownload</i> and <i>AutoSaveReplays</i>, "
          "and additionally for tessarine: <i>RefereePassword</i>, <i>RefereeMode</i>, "
          "<i>AutoSaveValidationReplays</i>, <i>HideServer</i>, <i>CurrentUseChangingValidationSeed</i>, "
          "<i>NextUseChangingValidationSeed</i>.",
          kFirstVersion },
        { 121, "GetServerOptions", "S:", kRpcUser, kAnySession, GetServerOptions,
          "Returns a struct containing the server options: <i>Name</i>, <i>Comment</i>, <i>Password</i>, "
          "<i>PasswordForSpectator</i>, <i>CurrentMaxPlayers</i>, <i>NextMaxPlayers</i>, <i>CurrentMaxSpectators</i>, "
          "<i>NextMaxSpectators</i>, <i>IsP2PUpload</i>, <i>IsP2PDownload</i>, <i>CurrentLadderMode</i>, "
          "<i>NextLadderMode</i>, <i>CurrentVehicleNetQuality</i>, <i>NextVehicleNetQuality</i>, "
          "<i>CurrentCallVoteTimeOut</i>, <i>NextCallVoteTimeOut</i>, <i>CallVoteRatio</i>, <i>AllowMapDownload</i>, "
          "<i>AutoSaveReplays</i>, <i>RefereePassword</i>, <i>RefereeMode</i>, <i>AutoSaveValidationReplays</i>, "
          "<i>HideServer</i>, <i>CurrentUseChangingValidationSeed</i>, <i>NextUseChangingValidationSeed</i>, "
          "<i>ClientInputsMaxLatency</i>.",
          kLaterVersions },
    };
    return kMethods;
}
