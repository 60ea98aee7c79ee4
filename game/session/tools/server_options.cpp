/*
 * Answers the tool methods that read and change server options, one at a time or all in one
 * struct. The options are rows of a table, which this code walks or searches by method name.
 * Reading turns each value into XML-RPC through BuildOption. Writing a struct starts from the
 * present values, lays over them what the tool sent, and applies the differences in a fixed order
 * until one is refused. The type that an FOptionValue holds decides what is sent and what is
 * accepted.
 */
#include "game/session/tools/server_methods.h"

#include "game/online/master_server.h"
#include "game/session/ctn_network.h"
#include "game/session/role.h"
#include "game/session/tools/server_settings.h"

#include <algorithm>

namespace {

// Level numbers grow as rights shrink, so callers above kRpcAdmin learn only whether a password is
// set. Passwords are recognised by their type alone: a plain CFastString is taken for one, while a
// text held as CFastStringInt passes unchanged. A new option of type CFastString would therefore
// be masked too.
xmlrpc_value* BuildOption(const SToolCall& call, FOptionValue value)
{
    if (auto* const password = std::get_if<CFastString>(&value); password && call.Caller.Level > kRpcAdmin)
        *password = password->empty() ? "No password" : "Password required";
    const auto build = [&]<class T>(const T& each) {
        if constexpr (std::is_same_v<T, bool>)
            return xmlrpc_bool_new(call, each);
        else if constexpr (std::is_same_v<T, s32>)
            return xmlrpc_int_new(call, each);
        else if constexpr (std::is_same_v<T, float>)
            return xmlrpc_double_new(call, double(each));
        else
            return BuildRpcValue(call, "s", each);
    };
    return std::visit(build, value);
}

// `version` is 0 for the oldest tools, 1 for those after them, and 2 for all others.
xmlrpc_value* BuildServerOptionsStruct(const CGameCtnNetwork& session, const SToolCall& call, u32 version)
{
    CRpcValue all(xmlrpc_struct_new(call));
    const auto add = [&](const CFastString& name, const FOptionValue& value) {
        // xmlrpc-c calls must not run on an environment that already holds a fault, so after the
        // first one the remaining options are passed over.
        if (call.Fault->fault_occurred) return;
        const CRpcValue plain(BuildOption(call, value));
        if (plain) xmlrpc_struct_set_value(call, all.get(), name.c_str(), plain.get());
    };
    for (const SServerOption& option : ListServerOptions()) {
        if (version < option.Since) continue;
        const CFastString name = version < 2 && option.FormerName ? option.FormerName : option.Name;
        // An option with a current value is told under two names, as CurrentMaxPlayers and
        // NextMaxPlayers; one without it keeps its bare name, as Comment. CallVoteTimeOut reads
        // the same field for both, so its two values are equal.
        if (option.GetCurrent) add("Current" + name, option.GetCurrent(session));
        add(option.GetCurrent ? "Next" + name : name, option.Get(session));
    }
    return call.Fault->fault_occurred ? nullptr : all.release();
}

// Only callers with ApiIndex 0 can choose a struct version; the rest get 2. If the parameters are
// not exactly one integer, decoding fails and the version becomes 0. That fault goes into an
// environment of its own, so the call still succeeds.
xmlrpc_value* GetServerOptions(CGameNetwork& session, const SToolCall& call, xmlrpc_value* values)
{
    xmlrpc_int32 version = 2;
    if (call.Caller.ApiIndex == 0) {
        CRpcEnv ignored;
        xmlrpc_decompose_value(ignored, values, "(i)", &version);
        if (ignored.IsFault()) version = 0;
    }
    // The cast makes negative numbers huge, so the upper bound catches them as well: 1 stays 1,
    // while 7 and -1 both become 2.
    return BuildServerOptionsStruct(static_cast<CGameCtnNetwork&>(session), call, std::min(u32(version), 2u));
}

// What a tool wants of the options that it can set.
struct SWantedOption {
    const SServerOption* Option;
    FOptionValue Value;
};
using SServerOptions = std::vector<SWantedOption>;

// Rows without Apply, such as LadderServerLimitMax, cannot be set and are left out. Starting from
// the present values gives each entry the type that ReadOption must read, and lets
// ApplyServerOptions skip what the tool did not send.
SServerOptions FillServerOptions(const CGameCtnNetwork& session)
{
    SServerOptions options;
    for (const SServerOption& option : ListServerOptions())
        if (option.Apply) options.push_back({ &option, option.Get(session) });
    return options;
}

bool ReadOption(xmlrpc_env* fault, xmlrpc_value* members, const CFastString& name, FOptionValue& value)
{
    const auto read = [&](auto& each) { return ReadToolMembers(fault, members, SToolMember{ name.c_str(), &each }); };
    return std::visit(read, value);
}

// Takes over what a tool has sent, and drops the groups of which something is missing. Returns false if a Required
// option is missing.
bool ReadServerOptionsStruct(const SToolCall& call, xmlrpc_value* members, SServerOptions& options)
{
    u32 incompleteGroups = 0;
    for (auto& [option, value] : options) {
        CRpcEnv ignored, missing;
        // The former name is read first, so that the present name wins if a tool sends both.
        if (option->FormerName) ReadOption(ignored, members, option->FormerName, value);
        const bool isRequired = option->Group == SServerOption::Required;
        // only the options of version 0 are set by the name "Next..."
        const bool isNamedNext = option->GetCurrent && option->Since == 0;
        const CFastString name = (isNamedNext ? "Next" : "") + CFastString(option->Name);
        if (ReadOption(isRequired ? call.Fault : missing, members, name, value)) continue;
        if (isRequired) return false;
        // The options of such a group count only together: if a tool sends NextMaxPlayers without
        // NextMaxSpectators, the bit for Places is set and both are dropped below. A missing
        // option of the group Alone affects no other.
        if (option->Group != SServerOption::Alone) incompleteGroups |= 1u << option->Group;
    }
    std::erase_if(options, [&](const SWantedOption& each) { return incompleteGroups >> each.Option->Group & 1; });
    return true;
}

// Tools get the texts with some letters replaced. If a tool sends a text back as it got it, the server keeps the text
// with its true letters.
bool IsSameForTools(const FOptionValue& a, const FOptionValue& b)
{
    const auto isSame = [&]<class T>(const T& each) { return MakeSafeForRpc(each) == MakeSafeForRpc(std::get<T>(b)); };
    return std::visit(isSame, a);
}

// Applies the options that differ from the present ones, one after the other, until one is refused. Returns the reason
// for the refusal; the options before the refused one have changed then.
CFastString ApplyServerOptions(CGameCtnNetwork& session, SServerOptions options, bool asSuperAdmin)
{
    const auto isReserved = [](const SServerOption& option) { return option.SetMethod.Level == kRpcSuperAdmin; };
    // Options reserved for super admins come last, so what an Admin may change is done before a
    // reserved option is refused: with a new Name and a new NextMaxPlayers, the name changes and
    // then the refusal comes. Within each half Turn decides, and equal turns keep the order of the
    // table.
    std::ranges::stable_sort(
        options, {}, [&](const SWantedOption& each) { return std::pair(isReserved(*each.Option), each.Option->Turn); });
    for (const auto& [option, value] : options) {
        // This test stands before the permission check, so that an Admin can send reserved options
        // along as long as their values are unchanged.
        if (IsSameForTools(value, option->Get(session))) continue;
        if (isReserved(*option) && !asSuperAdmin)
            return CFastString("Permission denied, could not change ") +
                   (option->Group == SServerOption::Transfers ? "P2P settings" : option->Name);
        if (const CFastString refusal = option->Apply(session, value); !refusal.empty()) return refusal;
    }
    if (session.MasterServer) session.MasterServer->RequestLiveUpdate();
    return {};
}

xmlrpc_value* SetServerOptions(CGameCtnNetwork& session, const SToolCall& call, const SToolStruct& wanted)
{
    if (IsPlaying(session) && !session.IsHosting) return AnswerTool(call, "Internal server error.");
    SServerOptions options = FillServerOptions(session);
    if (!ReadServerOptionsStruct(call, wanted.Members, options)) return nullptr;
    return AnswerTool(call, ApplyServerOptions(session, std::move(options), call.Caller.Level == kRpcSuperAdmin));
}

} // namespace

// The method name must belong to a table row with an Apply, because the row is used at once. The
// present value is fetched just for its type, which picks the T that RunToolMethod reads: bool for
// EnableP2PUpload, s32 for SetMaxPlayers.
xmlrpc_value* SetOption(CGameNetwork& session, const SToolCall& call, xmlrpc_value* values)
{
    auto& server = static_cast<CGameCtnNetwork&>(session);
    const SServerOption& option = *FindServerOption(call.Method.Name);
    const auto set = [&]<class T>(const T&) {
        return RunToolMethod<T>(call, values,
                                [&](const T& value) { return AnswerTool(call, option.Apply(server, value)); });
    };
    return std::visit(set, option.Get(server));
}

xmlrpc_value* TellOption(CGameNetwork& session, const SToolCall& call, xmlrpc_value*)
{
    const auto& server = static_cast<CGameCtnNetwork&>(session);
    const SServerOption& option = *FindServerOption(call.Method.Name);
    if (!option.GetCurrent) return BuildOption(call, option.Get(server));
    const CRpcValue current(BuildOption(call, option.GetCurrent(server))), next(BuildOption(call, option.Get(server)));
    // In xmlrpc-c the format V takes a reference of its own, so current and next still release
    // theirs at the end.
    return BuildRpcValue(call, "{s:V,s:V}", "CurrentValue", current.get(), "NextValue", next.get());
}

std::span<const SToolMethod> GetServerOptionsStructMethods()
{
    // GetServerOptions has two entries that share one function: 120 documents the version
    // parameter for the first API version, 121 has none. The array is static, so the returned span
    // stays valid.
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
