/*
 * Defines the table of server options and most of the functions that change them. A row ties an
 * option's name to how its value is read and applied, which tool methods serve it, and its group,
 * turn and first struct version. An Apply function checks the wanted value, stores it, and returns
 * an empty text, or else the reason for its refusal. Some changes go straight into the live
 * fields; those to a Next field are marked as a pending update. The tool handlers reach the rows
 * through the two functions at the end.
 */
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

// Tells the master server about a change, so that players who look for servers see it.
static CFastString Publish(CGameCtnNetwork& session)
{
    // MasterServer may be null, and then nothing is requested. The result is empty either way, so
    // that setters can end by returning this call.
    if (session.MasterServer) session.MasterServer->RequestLiveUpdate();
    return {};
}

// The name and the info level are changed before the live update is requested, so the request
// finds the new state in place. Nothing is refused here; even an empty name is handed on.
static CFastString ApplyServerName(CGameCtnNetwork& session, const CFastStringInt& name)
{
    session.GetCtnServerInfo().SetServerName(name);
    session.ServerInfo->UpgradeInfoLevel(EServerInfoUpdate::All);
    return Publish(session);
}

// Unlike a new name, a new comment requests no live update here. When it comes in a struct,
// ApplyServerOptions makes that request after the last option.
static CFastString ApplyServerComment(CGameCtnNetwork& session, const CFastStringInt& comment)
{
    session.GetCtnServerInfo().Comment = comment;
    session.ServerInfo->RefreshKind();
    return {};
}

static CFastString ApplyHideServer(CGameCtnNetwork& session, s32 hides)
{
    // The test must stand before the cast, which would turn -1 into 4294967295. 0, 1 and 2 pass;
    // the field holds them as u32, and ToOption brings them back to s32 for reading.
    if (hides < 0 || hides > 2) return "Unknown hideserver value";
    session.GetCtnServerInfo().HideServer = u32(hides);
    return Publish(session);
}

// An empty text is accepted and means that no password is needed, which is how BuildOption words
// it for callers below Admin. In a struct, Turn 1 puts this after Name, Comment and HideServer.
static CFastString ApplyServerPassword(CGameCtnNetwork& session, const CFastString& password)
{
    session.ServerInfo->SetPlayerPassword(password);
    return Publish(session);
}

static CFastString ApplySpectatorPassword(CGameCtnNetwork& session, const CFastString& password)
{
    session.ServerInfo->SetSpectatorPassword(password);
    return Publish(session);
}

// Requests no live update, unlike the two passwords above. The option shares the group Referees
// with RefereeMode, so a struct must carry both or neither changes; SetRefereePassword sets it
// alone.
static CFastString ApplyRefereePassword(CGameCtnNetwork& session, const CFastString& password)
{
    session.ServerInfo->SetRefereePassword(password);
    return {};
}

// Stores a value for the next map and marks the server info so that the change is taken over
// later. The matching current field is left alone, which is why tools can be shown both. It
// refuses nothing, so callers must check the range and convert to the field's type first.
static CFastString ChangeNext(CGameCtnNetwork& session, auto& next, const auto& value, EServerInfoUpdate level)
{
    next = value;
    session.ServerInfo->RaisePendingUpdate(level);
    return {};
}

// Limits a count to the range 0 to 255. The cast to u32 comes first, so a negative count becomes
// huge and ends at the upper bound as well: 32 stays 32, while 300 and -1 both give 255.
static u32 ToPlaces(s32 count) { return std::min(u32(count), 255u); }
static bool HasSpectatorRelays(const CGameCtnNetwork& session)
{
    return session.IsServer && session.Settings.AllowsSpectatorRelays;
}
// Compares after limiting, so a count that changes nothing raises no pending update: with next at
// 255, a wish for 400 is already met. The reference must lead to the field in the server info
// itself, because ChangeNext writes through it.
static CFastString ChangePlaces(CGameCtnNetwork& session, u32& next, s32 count)
{
    return next == ToPlaces(count) ? "" : ChangeNext(session, next, ToPlaces(count), EServerInfoUpdate::All);
}

// The check for zero looks at the count alone, so it holds even if the stored count is zero
// already. The two relay checks concern just a real change: while spectator relays are on and 32
// is stored, 32 passes and 33 is refused.
static CFastString ApplyNextMaxPlayers(CGameCtnNetwork& session, s32 count)
{
    FInfo& server = session.GetCtnServerInfo();
    const bool isOther = server.NextMaxPlayerCount != ToPlaces(count);
    // Zero players are allowed on a relay, or if the guest list has an entry. The test is for
    // exactly 0, since a negative count ends up as 255 places.
    if (count == 0 && !session.IsRelay && session.Lists->Guests.Get().empty())
        return "There must be at least one player.";
    const CFastString refusal = "You cannot change the max players count: ";
    if (isOther && HasSpectatorRelays(session)) return refusal + kRelays;
    if (isOther && IsRelayReady(session)) return refusal + "this is a relay server.";
    return ChangePlaces(session, server.NextMaxPlayerCount, count);
}

// Zero is accepted here, and being a relay server does not block the change. Only active spectator
// relays do, and again just if the limited count differs from the stored one.
static CFastString ApplyNextMaxSpectators(CGameCtnNetwork& session, s32 count)
{
    FInfo& server = session.GetCtnServerInfo();
    const bool isOther = server.NextMaxSpectatorCount != ToPlaces(count);
    if (isOther && HasSpectatorRelays(session))
        return CFastString("You cannot change the max spectators count: ") + kRelays;
    return ChangePlaces(session, server.NextMaxSpectatorCount, count);
}

// Writes the choice twice: Settings keeps it for saving, FileTransfer acts on it. The row's Get
// reads FileTransfer, so while uploads are stopped for another reason the option reads false. If a
// tool sends that false back in a struct, ApplyServerOptions skips it as unchanged, and the
// owner's true stays in Settings.
static CFastString ApplyP2PUpload(CGameCtnNetwork& session, bool isOn)
{
    session.Settings.AllowsUpload = isOn;
    session.FileTransfer->SetUploadEnabled(isOn);
    return {};
}

// Shares the group Transfers with the upload switch, so a struct must carry both IsP2PUpload and
// IsP2PDownload or neither changes. EnableP2PDownload sets this one alone.
static CFastString ApplyP2PDownload(CGameCtnNetwork& session, bool isOn)
{
    session.Settings.AllowsDownload = isOn;
    session.FileTransfer->SetDownloadEnabled(isOn);
    return {};
}

// The field has no Next counterpart, so the info level is raised directly instead of through a
// pending update. In a struct the option may also come under its former name,
// AllowChallengeDownload.
static CFastString ApplyMapDownload(CGameCtnNetwork& session, bool isAllowed)
{
    session.GetCtnServerInfo().AllowDownload = isAllowed;
    session.ServerInfo->UpgradeInfoLevel(EServerInfoUpdate::All);
    return {};
}

static CFastString ApplyNextLadderMode(CGameCtnNetwork& session, s32 mode)
{
    // Without a master server that offers LadderMatchCreate, nothing is stored and the empty text
    // counts as success, so a struct can go on to its other options. This stands before the range
    // check, so even mode 5 is accepted without effect then.
    if (!session.MasterServer || !session.MasterServer->FindLinkEntry("LadderMatchCreate")) return {};
    if (mode < 0 || mode > 1) return "Ladder mode unknown.";
    return ChangeNext(session, session.GetCtnServerInfo().NextLadderMode, FInfo::ELadderMode(mode),
                      EServerInfoUpdate::Settings);
}

// 0 stands for Fast and 1 for High. The set method's level is kRpcSuperAdmin, so
// ApplyServerOptions refuses a different value from an Admin.
static CFastString ApplyNextVehicleNetQuality(CGameCtnNetwork& session, s32 qualityForDisplay)
{
    if (qualityForDisplay < 0 || qualityForDisplay > 1) return "Vehicle NetQuality unknown.";
    return ChangeNext(session, session.GetCtnServerInfo().NextVehicleNetQuality,
                      FInfo::EVehicleNetQuality(qualityForDisplay), EServerInfoUpdate::All);
}

// Writes the live field without a pending update, as the option has no next value. 0 validates the
// top three players and 1 all of them; -1 and 2 are refused.
static CFastString ApplyRefereeMode(CGameCtnNetwork& session, s32 mode)
{
    if (mode < 0 || mode > 1) return "Unknown mode";
    session.GetCtnServerInfo().ValidationMode = FInfo::EValidationMode(mode);
    return {};
}

// The current flag stays as it is until the pending update is carried out. A struct sets this
// option as UseChangingValidationSeed, without Next in front, because the option came in with
// version 1.
static CFastString ApplyNextUseChangingValidationSeed(CGameCtnNetwork& session, bool isOn)
{
    return ChangeNext(session, session.GetCtnServerInfo().NextUsesChangingValidationSeed, isOn,
                      EServerInfoUpdate::Settings);
}

static CFastString ApplyClientInputsMaxLatency(CGameCtnNetwork& session, s32 msWithoutEffect)
{
    // Both ends belong to the range: -1 and 500 pass, while -2 and 501 are refused.
    if (msWithoutEffect < -1 || msWithoutEffect > 500) return "MaxLatency must be lower than 500ms.";
    session.GetCtnServerInfo().ClientInputsMaxLatency = msWithoutEffect;
    return {};
}

// The row has no get method of its own, so tools read this flag through GetServerOptions.
static CFastString ApplyAutoSaveReplays(CGameCtnNetwork& session, bool isOn)
{
    session.GetCtnServerInfo().AutoSaveReplays = isOn;
    return {};
}

static CFastString ApplyAutoSaveValidationReplays(CGameCtnNetwork& session, bool flagWithoutEffect)
{
    session.GetCtnServerInfo().AutoSaveValidationReplays = flagWithoutEffect;
    return {};
}

// A player's machine does not know this setting of somebody else's server, but only whether there is a seed now. The
// answer is then the same for the present and for the next map.
static xmlrpc_value* GetUseChangingValidationSeed(CGameCtnNetwork& session, const SToolCall& call)
{
    const FInfo& server = session.GetCtnServerInfo();
    // A seed of 0 counts as no seed. On a player's machine a seed of 1234 gives true for both
    // values and 0 gives false for both; on the server each value comes from its own field.
    const bool hasSeed = server.ValidationSeed != 0, knows = session.IsServer;
    return BuildRpcValue(call, "{s:b,s:b}", "CurrentValue", knows ? server.UsesChangingValidationSeed : hasSeed,
                         "NextValue", knows ? server.NextUsesChangingValidationSeed : hasSeed);
}

// Brings a field to a type that FOptionValue can hold: enums and u32 become s32, the rest is
// copied as it is. Both macros below use it, so reading and applying agree on the type: HideServer
// is stored as u32 but read and set as s32.
template <class T> static auto ToOption(const T& value)
{
    if constexpr (std::is_enum_v<T> || std::is_same_v<T, u32>)
        return s32(value);
    else
        return value;
}

// Makes a lambda that reads one value; the expression may use the names session and server. The
// lambda captures nothing, so it can convert to a plain function pointer and stand in a constexpr
// table.
#define FROM(...)                                                                                                      \
    [](const CGameCtnNetwork& session) -> FOptionValue {                                                               \
        [[maybe_unused]] const FInfo& server = session.GetCtnServerInfo();                                             \
        return ToOption(__VA_ARGS__);                                                                                  \
    }
// Builds a row that can be read and set. The value expression serves twice: Get evaluates it,
// while Apply uses just its type, so std::get asks for the alternative that Get produces and
// throws if wanted holds another. The further arguments are designated initialisers and must
// follow the order of the members in SServerOption. Rows that can only be read, such as
// LadderServerLimitMin, are written out without this macro and so have no Apply.
#define OPTION(name, value, apply, ...)                                                                                \
    {                                                                                                                  \
        .Name = name, .Get = FROM(value),                                                                              \
        .Apply =                                                                                                       \
            [](CGameCtnNetwork& session, const FOptionValue& wanted) {                                                 \
                [[maybe_unused]] const FInfo& server = session.GetCtnServerInfo();                                     \
                return apply(session, std::get<decltype(ToOption(value))>(wanted));                                    \
            },                                                                                                         \
        __VA_ARGS__                                                                                                    \
    }

// GetServerOptions lists the options in the order of these rows.
static constexpr SServerOption kOptions[] = {
    OPTION("Name", server.ServerName, ApplyServerName, .Group = SServerOption::Required, .Turn = 0,
           .SetMethod = { 77, "SetServerName", "b:s", kRpcAdmin, kServersOnly, SetOption,
                          "Set a new server name in utf8 format. Only available to Admin." },
           .GetMethod = { 78, "GetServerName", "s:", kRpcUser, kAnySession, TellOption,
                          "Get the server name in utf8 format." }),
    OPTION("Comment", server.Comment, ApplyServerComment, .Group = SServerOption::Required, .Turn = 0,
           .SetMethod = { 79, "SetServerComment", "b:s", kRpcAdmin, kServersOnly, SetOption,
                          "Set a new server comment in utf8 format. Only available to Admin." },
           .GetMethod = { 80, "GetServerComment", "s:", kRpcUser, kAnySession, TellOption,
                          "Get the server comment in utf8 format." }),
    OPTION("Password", server.GetPlayerPassword(), ApplyServerPassword, .Group = SServerOption::Required, .Turn = 1,
           .SetMethod = { 84, "SetServerPassword", "b:s", kRpcAdmin, kServersOnly, SetOption,
                          "Set a new password for the server. Only available to Admin." },
           .GetMethod = { 85, "GetServerPassword", "s:", kRpcUser, kAnySession, TellOption,
                          "Get the server password if called as Admin or Super Admin, else returns if a password is "
                          "needed or not." }),
    OPTION("PasswordForSpectator", server.GetSpectatorPassword(), ApplySpectatorPassword,
           .Group = SServerOption::Required, .Turn = 1,
           .SetMethod = { 86, "SetServerPasswordForSpectator", "b:s", kRpcAdmin, kServersOnly, SetOption,
                          "Set a new password for the spectator mode. Only available to Admin." },
           .GetMethod = { 87, "GetServerPasswordForSpectator", "s:", kRpcUser, kAnySession, TellOption,
                          "Get the password for spectator mode if called as Admin or Super Admin, else returns if a "
                          "password is needed or not." }),
    OPTION("HideServer", server.HideServer, ApplyHideServer, .Since = 1, .Turn = 0,
           .SetMethod = { 81, "SetHideServer", "b:i", kRpcAdmin, kServersOnly, SetOption,
                          "Set whether the server should be hidden from the public server list (0 = visible, 1 = "
                          "always hidden, 2 = hidden from ostrel). Only available to Admin." },
           .GetMethod = { 82, "GetHideServer", "i:", kRpcUser, kServersOnly, TellOption,
                          "Get whether the server wants to be hidden from the public server list." }),
    OPTION("MaxPlayers", server.NextMaxPlayerCount, ApplyNextMaxPlayers, .GetCurrent = FROM(server.Places.MaxPlayers),
           .Group = SServerOption::Places,
           .SetMethod = { 88, "SetMaxPlayers", "b:i", kRpcSuperAdmin, kServersOnly, SetOption,
                          "Set a new maximum number of players. Only available to Admin. Requires a map restart to be "
                          "taken into account." },
           .GetMethod = { 89, "GetMaxPlayers", "S:", kRpcUser, kAnySession, TellOption,
                          "Get the current and next maximum number of players allowed on server. The struct returned "
                          "contains two fields <i>CurrentValue</i> and <i>NextValue</i>." }),
    OPTION("MaxSpectators", server.NextMaxSpectatorCount, ApplyNextMaxSpectators,
           .GetCurrent = FROM(server.Places.MaxSpectators), .Group = SServerOption::Places,
           .SetMethod = { 90, "SetMaxSpectators", "b:i", kRpcSuperAdmin, kServersOnly, SetOption,
                          "Set a new maximum number of Spectators. Only available to Admin. Requires a map restart to "
                          "be taken into account." },
           .GetMethod = { 91, "GetMaxSpectators", "S:", kRpcUser, kAnySession, TellOption,
                          "Get the current and next maximum number of Spectators allowed on server. The struct "
                          "returned contains two fields <i>CurrentValue</i> and <i>NextValue</i>." }),
    // Transfers also stop without the owner's will, for example while the disk is full. The owner's choice is saved.
    OPTION("IsP2PUpload", session.FileTransfer->IsUploadEnabled(), ApplyP2PUpload,
           .GetSaved = FROM(session.Settings.AllowsUpload), .Group = SServerOption::Transfers,
           .SetMethod = { 92, "EnableP2PUpload", "b:b", kRpcSuperAdmin, kAnySession, SetOption,
                          "Enable or disable peer-to-peer upload from server. Only available to Admin." },
           .GetMethod = { 93, "IsP2PUpload", "b:", kRpcUser, kAnySession, TellOption,
                          "Returns if the peer-to-peer upload from server is enabled." }),
    OPTION("IsP2PDownload", session.FileTransfer->IsDownloadEnabled(), ApplyP2PDownload,
           .GetSaved = FROM(session.Settings.AllowsDownload), .Group = SServerOption::Transfers,
           .SetMethod = { 94, "EnableP2PDownload", "b:b", kRpcSuperAdmin, kAnySession, SetOption,
                          "Enable or disable peer-to-peer download for server. Only available to Admin." },
           .GetMethod = { 95, "IsP2PDownload", "b:", kRpcUser, kAnySession, TellOption,
                          "Returns if the peer-to-peer download for server is enabled." }),
    OPTION("LadderMode", server.NextLadderMode, ApplyNextLadderMode, .GetCurrent = FROM(server.LadderMode), .Turn = 2,
           .SetMethod = { 114, "SetLadderMode", "b:i", kRpcAdmin, kServersOnly, SetOption,
                          "Set a new ladder mode between ladder disabled (0) and forced (1). Only available to Admin. "
                          "Requires a map restart to be taken into account." },
           .GetMethod = { 115, "GetLadderMode", "S:", kRpcUser, kAnySession, TellOption,
                          "Get the current and next ladder mode on server. The struct returned contains two fields "
                          "<i>CurrentValue</i> and <i>NextValue</i>." }),
    { .Name = "LadderServerLimitMax", .Get = FROM(server.LadderServerLimitMax), .Since = 1 },
    { .Name = "LadderServerLimitMin", .Get = FROM(server.LadderServerLimitMin), .Since = 1 },
    OPTION("VehicleNetQuality", server.NextVehicleNetQuality, ApplyNextVehicleNetQuality,
           .GetCurrent = FROM(server.VehicleNetQuality),
           .SetMethod = { 117, "SetVehicleNetQuality", "b:i", kRpcSuperAdmin, kServersOnly, SetOption,
                          "Set the network vehicle quality to Fast (0) or High (1). Only available to Admin. Requires "
                          "a map restart to be taken into account." },
           .GetMethod = { 118, "GetVehicleNetQuality", "S:", kRpcUser, kAnySession, TellOption,
                          "Get the current and next network vehicle quality on server. The struct returned contains "
                          "two fields <i>CurrentValue</i> and <i>NextValue</i>." }),
    OPTION("CallVoteTimeOut", session.VoteRules.TimeOut, SetCallVoteTimeOut,
           .GetCurrent = FROM(session.VoteRules.TimeOut), .Group = SServerOption::Required,
           .SetMethod = { 8, "SetCallVoteTimeOut", "b:i", kRpcAdmin, kServersOnly, SetOption,
                          "Set a new timeout for waiting for votes. A zero value disables callvote. Only available to "
                          "Admin. Requires a map restart to be taken into account." },
           .GetMethod = { 9, "GetCallVoteTimeOut", "S:", kRpcUser, kAnySession, TellOption,
                          "Get the current and next timeout for waiting for votes. The struct returned contains two "
                          "fields 'CurrentValue' and 'NextValue'." }),
    OPTION("CallVoteRatio", session.VoteRules.DefaultRatio, SetCallVoteRatio, .Group = SServerOption::Required,
           .SetMethod = { 10, "SetCallVoteRatio", "b:d", kRpcAdmin, kServersOnly, SetOption,
                          "Set a new default ratio for passing a vote. Must lie between 0 and 1. Only available to "
                          "Admin." },
           .GetMethod = { 11, "GetCallVoteRatio", "d:", kRpcUser, kServersOnly, TellOption,
                          "Get the current default ratio for passing a vote. This value lies between 0 and 1." }),
    OPTION("AllowMapDownload", server.AllowDownload, ApplyMapDownload, .FormerName = "AllowChallengeDownload",
           .SetMethod = { 96, "AllowMapDownload", "b:b", kRpcAdmin, kServersOnly, SetOption,
                          "Allow clients to download maps from the server. Only available to Admin." },
           .GetMethod = { 97, "IsMapDownloadAllowed", "b:", kRpcUser, kAnySession, TellOption,
                          "Returns if clients can download maps from the server." }),
    OPTION("AutoSaveReplays", server.AutoSaveReplays, ApplyAutoSaveReplays,
           .SetMethod = { 107, "AutoSaveReplays", "b:b", kRpcSuperAdmin, kAnySession, SetOption,
                          "Enable the autosaving of all replays (vizualisable replays with all players, but not "
                          "validable) on the server. Only available to SuperAdmin." }),
    OPTION("AutoSaveValidationReplays", server.AutoSaveValidationReplays, ApplyAutoSaveValidationReplays, .Since = 1,
           .SetMethod = { 108, "AutoSaveValidationReplays", "b:b", kRpcSuperAdmin, kAnySession, SetOption,
                          "Enable the autosaving on the server of validation replays, every time a player makes a new "
                          "time. Only available to SuperAdmin." },
           .GetMethod = { 110, "IsAutoSaveValidationReplaysEnabled", "b:", kRpcUser, kAnySession, TellOption,
                          "Returns if autosaving of validation replays is enabled on the server." }),
    OPTION("RefereePassword", server.GetRefereePassword(), ApplyRefereePassword, .Group = SServerOption::Referees,
           .Since = 1, .Turn = 1,
           .SetMethod = { 130, "SetRefereePassword", "b:s", kRpcAdmin, kServersOnly, SetOption,
                          "Set a new password for the referee mode. Only available to Admin." },
           .GetMethod = { 131, "GetRefereePassword", "s:", kRpcUser, kAnySession, TellOption,
                          "Get the password for referee mode if called as Admin or Super Admin, else returns if a "
                          "password is needed or not." }),
    OPTION("RefereeMode", server.ValidationMode, ApplyRefereeMode, .Group = SServerOption::Referees, .Since = 1,
           .SetMethod = { 132, "SetRefereeMode", "b:i", kRpcAdmin, kServersOnly, SetOption,
                          "Set the referee validation mode. 0 = validate the top3 players, 1 = validate all players. "
                          "Only available to Admin." },
           .GetMethod = { 133, "GetRefereeMode", "i:", kRpcUser, kAnySession, TellOption,
                          "Get the referee validation mode." }),
    OPTION("UseChangingValidationSeed", server.NextUsesChangingValidationSeed, ApplyNextUseChangingValidationSeed,
           .GetCurrent = FROM(server.UsesChangingValidationSeed), .Since = 1, .Turn = 2,
           .SetMethod = { 134, "SetUseChangingValidationSeed", "b:b", kRpcAdmin, kServersOnly, SetOption,
                          "Set whether the game should use a variable validation seed or not. Only available to Admin. "
                          "Requires a map restart to be taken into account." },
           .GetMethod = { 135, "GetUseChangingValidationSeed", "S:", kRpcUser, kAnySession,
                          kRun<GetUseChangingValidationSeed>,
                          "Get the current and next value of UseChangingValidationSeed. The struct returned contains "
                          "two fields <i>CurrentValue</i> and <i>NextValue</i>." }),
    OPTION("ClientInputsMaxLatency", server.ClientInputsMaxLatency, ApplyClientInputsMaxLatency, .Since = 2, .Turn = 2,
           .SetMethod = { 136, "SetClientInputsMaxLatency", "b:i", kRpcAdmin, kServersOnly, SetOption,
                          "Set the maximum time the server must wait for inputs from the clients before dropping data, "
                          "or '0' for auto-adaptation. Only used by Borrakvist. Only available to Admin.",
                          kLaterVersions },
           .GetMethod = { 137, "GetClientInputsMaxLatency", "i:", kRpcUser, kAnySession, TellOption,
                          "Get the current ClientInputsMaxLatency. Only used by Borrakvist.", kLaterVersions }),
};
#undef OPTION
#undef FROM

// Hands out the table itself, not a copy. The rows live as long as the program, so SWantedOption
// may keep pointers to them. Their order also settles which of two options with equal rights and
// equal Turn is applied first.
std::span<const SServerOption> ListServerOptions() { return kOptions; }

// Finds a row by either of its tool methods: SetMaxPlayers and GetMaxPlayers both lead to
// MaxPlayers. The option's own name is not compared, so MaxPlayers itself gives null. The first
// match wins, so a method name must not occur in two rows. SetOption and TellOption dereference
// the result and so must be registered just under names from this table.
const SServerOption* FindServerOption(std::string_view method)
{
    // Rows may lack one method or both, and the missing one has a null Name. That test comes first
    // because comparing a string_view with a null pointer would read through it.
    const auto isIt = [&](const SToolMethod& each) { return each.Name && each.Name == method; };
    const auto found = std::ranges::find_if(
        kOptions, [&](const SServerOption& option) { return isIt(option.SetMethod) || isIt(option.GetMethod); });
    return found == std::end(kOptions) ? nullptr : found;
}
