/*
 * Answers the tool calls that kick or ban players and those that change, list, load or save the
 * bans and the black, guest and ignore lists. GetPlayerMethods at the end binds a method name to a
 * function, often an instance of a template whose argument is a record such as kBan or kBlack,
 * which holds the texts and says what to act on. Calls by id look up the player and then join the
 * path of the calls by login. A function that changes something returns an empty text when it is
 * done and the refusal otherwise, while the list getters build their value themselves. The state
 * they share is session.Lists.
 */
#include "game/session/tools/player_methods.h"
#include "game/players/net_player_info.h"
#include "game/session/game_server.h"
#include "game/session/network.h"
#include "game/session/players.h"
#include "game/session/server_lists.h"
#include "game/session/tools/named_players.h"
#include "net/master/account_rules.h"
#include "net/socket/address.h"

namespace {

// These texts go to the tool as they stand, and the tests compare them. KickId has its own wording
// for an unknown id, which is in kKick.
constexpr const char *kNoLogin = "No login specified.", *kUnknownLogin = "Login unknown.",
                     *kUnknownId = "PlayerUId unknown.";

// Returns whether `player` is the host of the game, or the local player, who may host the next one.
bool IsOfServer(const CGameNetwork& session, const CGameNetPlayerInfo& player)
{
    // The comparison by address recognizes the local player whatever its id is. If there is no
    // local player, the null pointer equals no player, and the id 0 decides alone.
    return &player == session.LocalPlayer.Get() || player.GetPlayerId() == 0;
}

// The id 0 means the server, also before it hosts a game.
CGameNetPlayerInfo* FindId(const CGameNetwork& session, s32 id)
{
    // A player found under the id wins. Only for the id 0 does the local player step in: 77
    // without such a player gives null, while 0 gives the local player, or null if there is none.
    CGameNetPlayerInfo* const player = FindNamedPlayer(session, id);
    return player || id != 0 ? player : session.LocalPlayer.Get();
}

// A login counts as missing if nothing is left of it after normalizing, not just if the tool has
// sent an empty text.
bool IsEmpty(const CFastString& login) { return NormalizeLogin(login, false).empty(); }

// Kicks and bans

using FMessage = std::optional<CFastStringInt>;

// Holds what differs between a kick and a ban, so that both share the code below. The two records
// are constants with static storage, which lets templates take them by reference as arguments.
// Dismiss returns false if the player could not be dismissed.
struct SDismissal {
    bool (*Dismiss)(CGameNetwork& session, CGameNetPlayerInfo& player, const CFastStringInt& message);
    const char *NotServer, *NotReferees, *UnknownId;
};
constexpr SDismissal kKick{ KickPlayer, "Can't kick server.", "Can't kick referees.", "UId unknown." };
constexpr SDismissal kBan{ BanPlayer, "Can't ban server.", "Can't ban referees.", kUnknownId };

// The server is tested before the referees, so a host who is also a referee gets the answer about
// the server. An empty text means that nothing stands in the way. CheckKickOrBan asks here too, so
// its answer agrees with that of the real call.
const char* FindObstacle(const CGameNetwork& session, const CGameNetPlayerInfo& player, const SDismissal& kind)
{
    return IsOfServer(session, player) ? kind.NotServer : player.IsReferee ? kind.NotReferees : "";
}

// Both ways to name a player, by login and by id, end here. The obstacle has to be looked for
// first, because kind.Dismiss acts at once. A message that the call has left out becomes an empty
// one.
CFastString Dismiss(CGameNetwork& session, CGameNetPlayerInfo& player, const FMessage& message, const SDismissal& kind)
{
    if (const CFastString obstacle = FindObstacle(session, player, kind); !obstacle.empty()) return obstacle;
    return kind.Dismiss(session, player, message.value_or(u"")) ? "" : "Player not connected.";
}

// An empty login is refused before the search, so the tool can tell a missing login from an
// unknown one: "" gives "No login specified." and "nobody" gives "Login unknown."
template <const SDismissal& Kind>
CFastString DismissLogin(CGameNetwork& session, const CFastString& login, const FMessage& message)
{
    if (IsEmpty(login)) return kNoLogin;
    CGameNetPlayerInfo* const player = FindNamedPlayer(session, login);
    return player ? Dismiss(session, *player, message, Kind) : kUnknownLogin;
}

// FindId turns 0 into the server, so KickId with 0 answers "Can't kick server." and not that the
// id is unknown.
template <const SDismissal& Kind> CFastString DismissId(CGameNetwork& session, s32 id, const FMessage& message)
{
    CGameNetPlayerInfo* const player = FindId(session, id);
    return player ? Dismiss(session, *player, message, Kind) : Kind.UnknownId;
}

// Searches the bans and not the players, since somebody who is banned is usually gone. RemoveBan
// gets the normalized login, so "EVE" lifts the ban of "eve".
CFastString UnBan(CGameNetwork& session, const CFastString& login)
{
    if (IsEmpty(login)) return kNoLogin;
    return session.Lists->RemoveBan(NormalizeLogin(login, false)) ? "" : "Login not banned.";
}

// Bans are not saved here, unlike changes of the black and guest lists. Cleaning an empty list
// succeeds as well.
CFastString CleanBanList(CGameNetwork& session)
{
    session.Lists->Banned.clear();
    return {};
}

// BuildToolList picks the entries that the page asks for and calls the function below for them.
// The names of the fields are part of what the help text promises to tools.
xmlrpc_value* GetBanList(CGameNetwork& session, const SToolCall& call, const SToolPage& page)
{
    return BuildToolList(call, session.Lists->Banned, page, [&](const SGameServerLists::SBan& ban) {
        return BuildRpcValue(call, "{s:s,s:s,s:s}", "Login", ban.Login, "ClientName", ban.ComputerName, "IPAddress",
                             SockAddrToString(ban.Address, true));
    });
}

// Lists of logins

struct SLoginList {
    // A function rather than a pointer to a member, because it returns the lists under one common
    // type, whether or not they belong to a file.
    CGameLoginList& (*Get)(SGameServerLists& lists);
    const char *NotServer, *IsListed, *IsNotListed;
    // If true, AddLogin refuses a login unless a player with it is here. Ignoring "nobody" fails
    // for this reason, while "friend" can become a guest before joining.
    bool MustBeHere = false;
    // The member of SGameServerLists that holds the list; null if the list has no file. Each change of the list is
    // saved at once, in case the program ends suddenly, unless the list belongs to another file than its default one.
    CGameLoginFile SGameServerLists::*File = nullptr;
};
// In this record and the next, the false before the last entry is MustBeHere: absent players can
// be listed too.
constexpr SLoginList kBlack{ [](SGameServerLists& lists) -> CGameLoginList& { return lists.Black; },
                             "Can't black list server.",
                             "Player already black listed.",
                             "Player not black listed.",
                             false,
                             &SGameServerLists::Black };
constexpr SLoginList kGuests{ [](SGameServerLists& lists) -> CGameLoginList& { return lists.Guests; },
                              "Can't add server to guest list.",
                              "Player already on guest list.",
                              "Player not on guest list.",
                              false,
                              &SGameServerLists::Guests };
// Leaves out File, so Keep writes nothing for this list.
constexpr SLoginList kIgnored{ [](SGameServerLists& lists) -> CGameLoginList& { return lists.Ignored; },
                               "Can't ignore server.", "Player already ignored.", "Player not ignored.", true };

// Has to follow each successful change of a list. It saves the list if it has a file, and tells
// the session when the guests have changed. It returns an empty text, so callers can pass its
// result on as their own success.
template <const SLoginList& List> CFastString Keep(CGameNetwork& session)
{
    if (List.File) ((*session.Lists).*List.File).SaveDefault();
    if (List.File == &SGameServerLists::Guests) session.OnGuestsChanged();
    return {};
}

// The checks go from the call to the player to the list. An absent player cannot be compared with
// the server, so that check is skipped for one. Add returns false for a login that is already
// listed, and then nothing is saved.
template <const SLoginList& List> CFastString AddLogin(CGameNetwork& session, const CFastString& login)
{
    if (IsEmpty(login)) return kNoLogin;
    const CGameNetPlayerInfo* const player = FindNamedPlayer(session, login);
    if (!player && List.MustBeHere) return kUnknownLogin;
    if (player && IsOfServer(session, *player)) return List.NotServer;
    return List.Get(*session.Lists).Add(login) ? Keep<List>(session) : List.IsListed;
}

// Puts a login on the guest list. Outside of the Internet, a login belongs to the address that has used it first. This
// may have been somebody else, so the server forgets the address, unless a player with this login is here.
CFastString AddGuest(CGameNetwork& session, const CFastString& login)
{
    // Without a server there are no known addresses to forget. This comes before AddLogin, so it
    // also happens when the login turns out to be on the list already.
    if (session.Server) session.Server->KnownLogins.ForgetAddress(login);
    return AddLogin<kGuests>(session, login);
}

// Does not look for a player, so logins of absent players can be removed too. If the login was not
// listed, no file is written.
template <const SLoginList& List> CFastString RemoveLogin(CGameNetwork& session, const CFastString& login)
{
    if (IsEmpty(login)) return kNoLogin;
    return List.Get(*session.Lists).Remove(login) ? Keep<List>(session) : List.IsNotListed;
}

// Lets a function that takes a login also serve calls with an id, by passing on the login of the
// player found. So it works for players who are here and for the server: AddGuestId with 0 reaches
// AddLogin with the server's login and is refused there.
template <CFastString (*Change)(CGameNetwork&, const CFastString&)> CFastString ById(CGameNetwork& session, s32 id)
{
    const CGameNetPlayerInfo* const player = FindId(session, id);
    return player ? Change(session, player->GetLogin()) : kUnknownId;
}

// Keep also saves the emptied list, so cleaning can empty the default file as well.
template <const SLoginList& List> CFastString Clean(CGameNetwork& session)
{
    List.Get(*session.Lists).Clear();
    return Keep<List>(session);
}

template <const SLoginList& List>
xmlrpc_value* GetPage(CGameNetwork& session, const SToolCall& call, const SToolPage& page)
{
    return BuildToolList(call, List.Get(*session.Lists).Get(), page,
                         [&](const CFastString& login) { return BuildRpcValue(call, "{s:s}", "Login", login); });
}

// The argument is the member itself and not an SLoginList, so this can be used just for lists that
// have a file.
template <auto List> CFastString Load(CGameNetwork& session, const CFastStringInt& name)
{
    CFastString error;
    // Load stands first in the condition because it has to run for both lists; the comparison
    // merely decides whether the session hears of new guests. After a failure the session is not
    // told.
    if (((*session.Lists).*List).Load(name, &error) && List == &SGameServerLists::Guests) session.OnGuestsChanged();
    return error;
}

// The error text alone tells whether it worked. An empty name means the file in use: after
// "mylist.txt" was loaded, the list goes there.
template <auto List> CFastString Save(CGameNetwork& session, const CFastStringInt& name)
{
    CFastString error;
    ((*session.Lists).*List).Save(name, &error);
    return error;
}

// Each step runs only if the one before has answered nothing. If the login is on the black list
// already, the player is still banned, but the answer is "Player already black listed."
CFastString BanAndBlackList(CGameNetwork& session, const CFastString& login, const CFastStringInt& message,
                            bool isSaved)
{
    CFastString error = DismissLogin<kBan>(session, login, message);
    // The player may be gone by now, which does not matter, since kBlack does not require that the
    // player is here.
    if (error.empty()) error = AddLogin<kBlack>(session, login);
    // AddLogin has saved the list if its default file is in use. Save with an empty name also
    // writes it when another file is.
    return error.empty() && isSaved ? Save<&SGameServerLists::Black>(session, {}) : error;
}

} // namespace

CFastString CheckKickOrBan(const CGameNetwork& session, const CFastString& method, const CFastString& login)
{
    // Other methods have no record, so no player is looked up for them, and kind is not
    // dereferenced below while it is null.
    const SDismissal* const kind = method == "Kick" ? &kKick : method == "Ban" ? &kBan : nullptr;
    const CGameNetPlayerInfo* const player = kind ? FindNamedPlayer(session, login) : nullptr;
    return player ? FindObstacle(session, *player, *kind) : "";
}

std::span<const SToolMethod> GetPlayerMethods()
{
    // Gives the two members short names that can serve as template arguments in the table.
    constexpr auto kBlackFile = &SGameServerLists::Black, kGuestFile = &SGameServerLists::Guests;
    // In the third column, the letter before the colon is the result and those after it are the
    // parameters, in the order of the function's own: "b:ssb" of BanAndBlackList takes the login,
    // the message and whether to save. Change both together.
    static constexpr SToolMethod kMethods[] = {
        { 35, "Kick", "b:ss", kRpcAdmin, kServersOnly, kRun<DismissLogin<kKick>>,
          "Kick the player with the specified login, with an optional message. Only available to Admin." },
        { 36, "KickId", "b:is", kRpcAdmin, kServersOnly, kRun<DismissId<kKick>>,
          "Kick the player with the specified PlayerId, with an optional message. Only available to Admin." },
        { 37, "Ban", "b:ss", kRpcAdmin, kServersOnly, kRun<DismissLogin<kBan>>,
          "Ban the player with the specified login, with an optional message. Only available to Admin." },
        { 38, "BanAndBlackList", "b:ssb", kRpcAdmin, kServersOnly, kRun<BanAndBlackList>,
          "Ban the player with the specified login, with a message. Add it to the black list, and optionally save the "
          "new list. Only available to Admin." },
        { 39, "BanId", "b:is", kRpcAdmin, kServersOnly, kRun<DismissId<kBan>>,
          "Ban the player with the specified PlayerId, with an optional message. Only available to Admin." },
        { 40, "UnBan", "b:s", kRpcAdmin, kServersOnly, kRun<UnBan>,
          "Unban the player with the specified login. Only available to Admin." },
        { 41, "CleanBanList", "b:", kRpcAdmin, kServersOnly, kRun<CleanBanList>,
          "Clean the ban list of the server. Only available to Admin." },
        { 42, "GetBanList", "A:ii", kRpcUser, kServersOnly, kRun<GetBanList>,
          "Returns the list of banned players. This method takes two parameters. The first parameter specifies the "
          "maximum number of infos to be returned, and the second one the starting index in the list. The list is an "
          "array of structures. Each structure contains the following fields : <i>Login</i>, <i>ClientName</i> and "
          "<i>IPAddress</i>." },
        { 43, "BlackList", "b:s", kRpcAdmin, kServersOnly, kRun<AddLogin<kBlack>>,
          "Blacklist the player with the specified login. Only available to SuperAdmin." },
        { 44, "BlackListId", "b:i", kRpcAdmin, kServersOnly, kRun<ById<AddLogin<kBlack>>>,
          "Blacklist the player with the specified PlayerId. Only available to SuperAdmin." },
        { 45, "UnBlackList", "b:s", kRpcAdmin, kServersOnly, kRun<RemoveLogin<kBlack>>,
          "UnBlackList the player with the specified login. Only available to SuperAdmin." },
        { 46, "CleanBlackList", "b:", kRpcAdmin, kServersOnly, kRun<Clean<kBlack>>,
          "Clean the blacklist of the server. Only available to SuperAdmin." },
        { 47, "GetBlackList", "A:ii", kRpcUser, kAnySession, kRun<GetPage<kBlack>>,
          "Returns the list of blacklisted players. This method takes two parameters. The first parameter specifies "
          "the maximum number of infos to be returned, and the second one the starting index in the list. The list is "
          "an array of structures. Each structure contains the following fields : <i>Login</i>." },
        { 48, "LoadBlackList", "b:s", kRpcAdmin, kAnySession, kRun<Load<kBlackFile>>,
          "Load the black list file with the specified file name. Only available to Admin." },
        { 49, "SaveBlackList", "b:s", kRpcAdmin, kAnySession, kRun<Save<kBlackFile>>,
          "Save the black list in the file with specified file name. Only available to Admin." },
        { 50, "AddGuest", "b:s", kRpcAdmin, kServersOnly, kRun<AddGuest>,
          "Add the player with the specified login on the guest list. Only available to Admin." },
        { 51, "AddGuestId", "b:i", kRpcAdmin, kServersOnly, kRun<ById<AddGuest>>,
          "Add the player with the specified PlayerId on the guest list. Only available to Admin." },
        { 52, "RemoveGuest", "b:s", kRpcAdmin, kServersOnly, kRun<RemoveLogin<kGuests>>,
          "Remove the player with the specified login from the guest list. Only available to Admin." },
        { 53, "RemoveGuestId", "b:i", kRpcAdmin, kServersOnly, kRun<ById<RemoveLogin<kGuests>>>,
          "Remove the player with the specified PlayerId from the guest list. Only available to Admin." },
        { 54, "CleanGuestList", "b:", kRpcAdmin, kServersOnly, kRun<Clean<kGuests>>,
          "Clean the guest list of the server. Only available to Admin." },
        { 55, "GetGuestList", "A:ii", kRpcUser, kAnySession, kRun<GetPage<kGuests>>,
          "Returns the list of players on the guest list. This method takes two parameters. The first parameter "
          "specifies the maximum number of infos to be returned, and the second one the starting index in the list. "
          "The list is an array of structures. Each structure contains the following fields : <i>Login</i>." },
        { 56, "LoadGuestList", "b:s", kRpcAdmin, kAnySession, kRun<Load<kGuestFile>>,
          "Load the guest list file with the specified file name. Only available to Admin." },
        { 57, "SaveGuestList", "b:s", kRpcAdmin, kAnySession, kRun<Save<kGuestFile>>,
          "Save the guest list in the file with specified file name. Only available to Admin." },
        { 64, "Ignore", "b:s", kRpcAdmin, kAnySession, kRun<AddLogin<kIgnored>>,
          "Ignore the player with the specified login. Only available to Admin." },
        { 65, "IgnoreId", "b:i", kRpcAdmin, kAnySession, kRun<ById<AddLogin<kIgnored>>>,
          "Ignore the player with the specified PlayerId. Only available to Admin." },
        { 66, "UnIgnore", "b:s", kRpcAdmin, kAnySession, kRun<RemoveLogin<kIgnored>>,
          "Unignore the player with the specified login. Only available to Admin." },
        { 67, "UnIgnoreId", "b:i", kRpcAdmin, kAnySession, kRun<ById<RemoveLogin<kIgnored>>>,
          "Unignore the player with the specified PlayerId. Only available to Admin." },
        { 68, "CleanIgnoreList", "b:", kRpcAdmin, kAnySession, kRun<Clean<kIgnored>>,
          "Clean the ignore list of the server. Only available to Admin." },
        { 69, "GetIgnoreList", "A:ii", kRpcUser, kAnySession, kRun<GetPage<kIgnored>>,
          "Returns the list of ignored players. This method takes two parameters. The first parameter specifies the "
          "maximum number of infos to be returned, and the second one the starting index in the list. The list is an "
          "array of structures. Each structure contains the following fields : <i>Login</i>." },
    };
    // The table is static, so the span stays valid after the return.
    return kMethods;
}
