/*
 * Answers tools that ask about the state of the server or change its rates, write files, echo
 * texts and switch the notices about friends. Handlers return either a finished XML-RPC value or a
 * text, where an empty text means success and anything else is the refusal. The notices have two
 * levels of switches, one for the whole session and one for each member. Tools set them here, and
 * the function that forwards a notice to a player reads both.
 */
#include "game/session/tools/general.h"

#include "game/application/ctn_app.h"
#include "game/application/pending_actions.h"
#include "game/online/server_info.h"
#include "game/players/net_player_info.h"
#include "game/session/listener.h"
#include "game/session/messages/buddy_form.h"
#include "game/session/messages/playground_form.h"
#include "game/session/network.h"
#include "game/session/players.h"
#include "game/session/role.h"
#include "game/session/sending.h"
#include "game/session/server_log.h"
#include "game/session/tools/named_players.h"
#include "game/session/tools/status.h"
#include "net/socket/address.h"
#include "system/file.h"
#include "system/file_operations.h"
#include "system/paths.h"

#include <algorithm>

// Tools count rates in units of 1024 bits a second.
static constexpr u32 kBytesPerUnit = 128;

static xmlrpc_value* GetStatus(CGameNetwork& session, const SToolCall& call)
{
    const SGameServerStatus status = GetServerStatus(session);
    return BuildRpcValue(call, "{s:i,s:s}", "Code", status.Code, "Name", status.Name);
}

static CFastString QuitGame(CGameNetwork& session)
{
    // Refuses while a game is still open, so a tool has to stop the server before it can end the
    // program.
    if (!session.App || IsBeyondMenus(*session.App)) return "You must stop server first.";
    session.App->TerminateGame();
    return {};
}

static xmlrpc_value* GetSystemInfo(CGameNetwork& session, const SToolCall& call)
{
    const SSockAddr& address = session.ServerInfo->Address;
    const CGameNetPlayerInfo& local = *session.LocalPlayer;
    const CFastString title = GetCurrentTitleId();
    // The format names ten pairs, and the values after it must follow in exactly that order and
    // type. The rates are stored in bytes, and the division rounds down: 1000 bytes a second are
    // told as 7.
    return BuildRpcValue(
        call, "{s:s,s:i,s:i,s:s,s:s,s:i,s:i,s:i,s:b,s:b}", "PublishedIp", SockAddrToString(address, false), "Port",
        address.Port, "P2PPort", local.TransferPort, "TitleId", title.empty() ? "Unassigned" : title, "ServerLogin",
        local.GetLogin(), "ServerPlayerId", local.GetPlayerId(), "ConnectionDownloadRate",
        session.Settings.DownloadRate / kBytesPerUnit, "ConnectionUploadRate",
        session.Settings.UploadRate / kBytesPerUnit, "IsServer", session.IsServer, "IsDedicated", false);
}

static CFastString SetConnectionRates(CGameNetwork& session, s32 download, s32 upload)
{
    constexpr s32 kSlowest = 64;
    // Both rates are checked before either is stored, so a refused call changes nothing. The
    // lowest value, 64, stands for 8192 bytes a second.
    if (download < kSlowest) return "Download rate too low";
    if (upload < kSlowest) return "Upload rate too low";
    // Multiplies in 64 bits because large rates do not fit in 32: 40,000,000 units would be
    // 5,120,000,000 bytes. From 33,554,432 units on, the result is held at the largest u32 instead
    // of wrapping round to a small rate.
    const auto toBytes = [](s32 rate) { return u32(std::min<u64>(u64(rate) * kBytesPerUnit, 0xFFFFFFFF)); };
    session.Settings.DownloadRate = toBytes(download);
    session.Settings.UploadRate = toBytes(upload);
    // Has to come after both assignments, since it takes the rates from the session.
    ApplyNetRates(session);
    session.ServerInfo->UpgradeInfoLevel(EServerInfoUpdate::All);
    return {};
}

static CFastString WriteFile(CGameNetwork& session, const CFastString& name, const std::vector<u8>& data)
{
    constexpr const char* kFailed = "couldn't write file.";
    // An empty folder setting switches the method off. Without this check the name would be used
    // as a path of its own.
    if (session.ToolFilesFolder.empty()) return "WriteFile disabled.";
    if (data.empty()) return "No data to write.";
    const CFastStringInt place = PathSanitize(FromUtf8(name), kPathSeparators | kPathDrive | kPathClimbs);
    const CFastStringInt path = session.ToolFilesFolder + place;
    // The conditions run from left to right, so a name that is refused creates no folders.
    if (place.empty() || !LeadsDown(place) || !CreateDirectoryRecursive(path)) return kFailed;
    CSystemFile file(path, CSystemFile::Replaces);
    const bool isWritten = file.IsOpen() && file.WriteAll(data.data(), u32(data.size()));
    // Close comes first so that it also runs after a failed write. It can report a failure of its
    // own, and the tool hears of success only if both went well.
    return file.Close() && isWritten ? "" : kFailed;
}

static CFastString Echo(CGameNetwork& session, const CFastString& first, const CFastString& second)
{
    // The two texts change places: Echo("a", "b") passes "b" and then "a" to the listener, and the
    // log shows b ("a"). Without a listener the line is still logged.
    if (session.EventListener) session.EventListener->OnEcho(second, first);
    LogServerLine(session, "<echo> ", second + " (\"" + first + "\")");
    return {};
}

// Returns the switch that decides whether the player with this login is told of friends who come online, or the switch
// for all players if `login` is empty. Returns null if nobody has the login.
static bool* FindBuddySwitch(CGameNetwork& session, const CFastString& login)
{
    // Returns the address of the switch and not its value, so reading and setting share this one
    // lookup. The pointer is meant for immediate use, because it points into the data of the
    // session or of a member.
    if (login.empty()) return &session.Members->TellsOfBuddies;
    const CGameNetPlayerInfo* const player = FindNamedPlayer(session, login);
    return player ? &MemberOf(session, *player).HearsOfBuddies : nullptr;
}

static constexpr const char* kPlayerUnknown = "Player unknown.";

// Setting the switch for the whole session leaves the players' own switches untouched, so they
// count again once it is turned back on.
CFastString SetBuddyNotification(CGameNetwork& session, const CFastString& login, bool isEnabled)
{
    bool* const found = FindBuddySwitch(session, login);
    if (!found) return kPlayerUnknown;
    *found = isEnabled;
    return {};
}

static xmlrpc_value* GetBuddyNotification(CGameNetwork& session, const SToolCall& call, const CFastString& login)
{
    const bool* const found = FindBuddySwitch(session, login);
    // The value false is a normal answer here. Only a null pointer, for a login that nobody has,
    // leads to the refusal.
    return found ? xmlrpc_bool_new(call, *found) : AnswerTool(call, kPlayerUnknown);
}

void ForwardBuddyNotification(CGameNetwork& session, const CGameNetFormBuddy& form)
{
    const CGameNetPlayerInfo* const player = FindPlayerInfoByLogin(session, form.ReceiverLogin);
    // Drops the notice silently if this machine is not the server, or if the receiver is not here
    // or has no player id to send to.
    if (!session.IsServer || !player || player->GetPlayerId() == SNetPlayerIdPool::kNone) return;
    // Both switches must be on. A player who has turned the notices on hears nothing while the
    // session's switch is off.
    if (!session.Members->TellsOfBuddies || !MemberOf(session, *player).HearsOfBuddies) return;
    CGameNetFormPlayground notice(CGameNetFormPlayground::Buddy);
    notice.Value = form.UnusedValue;
    notice.Friend = { form.Login, form.NickName, {} }; // leaves out form.Text, because none of our programs sends one
    SendGameForm(session, notice, player->GetPlayerId(), true);
}

std::span<const SToolMethod> GetMiscellaneousMethods()
{
    // In "b:s6" the 6 stands for base64 data, which reaches WriteFile as a vector of bytes. The
    // letters after the colon have to match the parameters that a handler takes after the session
    // and, where it has one, the call.
    static constexpr SToolMethod kMethods[] = {
        { 1, "GetStatus", "S:", kRpcUser, kAnySession, kRun<GetStatus>, "Returns the current status of the server." },
        { 2, "QuitGame", "b:", kRpcSuperAdmin, kAnySession, kRun<QuitGame>,
          "Quit the application. Only available to SuperAdmin." },
        { 58, "SetBuddyNotification", "b:sb", kRpcAdmin, kAnySession, kRun<SetBuddyNotification>,
          "Sets whether buddy notifications should be sent in the chat. <i>login</i> is the login of the player, or '' "
          "for global setting, and <i>enabled</i> is the value. Only available to Admin." },
        { 59, "GetBuddyNotification", "b:s", kRpcUser, kAnySession, kRun<GetBuddyNotification>,
          "Gets whether buddy notifications are enabled for <i>login</i>, or '' to get the global setting." },
        { 60, "WriteFile", "b:s6", kRpcAdmin, kAnySession, kRun<WriteFile>,
          "Write the data to the specified file. The filename is relative to the Maps path. Only available to Admin." },
        { 63, "Echo", "b:ss", kRpcAdmin, kAnySession, kRun<Echo>,
          "Just log the parameters and invoke a callback. Can be used to talk to other xmlrpc clients connected, or to "
          "make custom votes. If used in a callvote, the first parameter will be used as the vote message on the "
          "clients. Only available to Admin." },
        { 75, "GetSystemInfo", "S:", kRpcUser, kAnySession, kRun<GetSystemInfo>,
          "Get some system infos, including connection rates (in kbps)." },
        { 76, "SetConnectionRates", "b:ii", kRpcAdmin, kAnySession, kRun<SetConnectionRates>,
          "Set the download and upload rates (in kbps)." },
    };
    return kMethods;
}
