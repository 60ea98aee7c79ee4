#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/pending_action.h"
#include "game/application/pending_actions.h"
#include "game/application/settings.h"
#include "game/application/translated.h"
#include "game/online/ctn_master_server.h"
#include "game/online/remote_buffer_pool.h"
#include "game/online/search_request.h"
#include "game/players/player_info.h"
#include "game/profile/chunks/account_settings.h"
#include "game/profile/chunks/game_settings.h"
#include "game/profile/chunks/interface_settings.h"
#include "game/session/browser.h"
#include "game/session/ctn_network.h"
#include "game/session/role.h"
#include "game/session/rounds/dialogs.h"
#include "game/session/rounds/joining.h"
#include "game/session/rounds/screen_interfaces.h"
#include "game/session/wait.h"
#include "net/socket/address.h"

namespace {

using EMenuAction = CGameNetwork::EMenuAction;
using FSession = CMwNodRef<CGameCtnNetwork>;
using FServer = CMwNodRef<CGameNetServerInfo>;

struct SMenusResult {
    EMenuAction Action = EMenuAction::Quit;
    FServer Server = {};
};

// Requests to start or join a game, for example from a link or a tool

FServer FindServerByAddress(CGameCtnNetwork& session, const SSockAddr& address)
{
    const u32 place = session.Browser->AddServerAddress(address);
    return place < session.OnlineServers.size() ? session.OnlineServers[place].Get() : nullptr;
}

CGameMasterServerRequestParams MakeServerQuery(const CGameCtnNetwork& session, const SGameServerRequest& command,
                                               bool isForBest)
{
    CGameNetSearchRequest_Servers search;
    search.LadderPoints = static_cast<const CGamePlayerInfo&>(*session.LocalPlayer).Ladder.LadderScore;
    const CGamePlayerProfile* const profile = CurrentGame().Profile.Get();
    if (profile && profile->AccountSettings) search.FilterText = profile->AccountSettings->OnlinePath;
    CGameMasterServerRequestParams params;
    search.FillParams(params);
    if (isForBest) return params;
    params.Set("t", "s");
    SSockAddr address;
    const bool isAddress = ParseDottedAddress(command.Server, &address);
    for (const char* name : { "is", "ps", "ns" }) params.Remove(name);
    if (isAddress) {
        params.Set("is", SockAddrToString(address, false));
        params.Set("ps", address.Port);
    } else
        params.Set("ns", command.Server);
    return params;
}

CMwRoutineOf<FServer> SearchServer(FSession session, SGameServerRequest command)
{
    constexpr u32 kPatience = 30000; // in ms, the longest wait for the answer of the master server
    const bool isForBest = EqualsNoCase(command.Server, "##BestServer##");
    CGameRemoteBufferPool* const pool = session->MasterServer->GetRemotePool(isForBest ? "Searchs" : "Finds");
    const CMwNodRef<CGameRemoteBuffer> list =
        pool ? pool->GetBuffer(MakeServerQuery(*session, command, isForBest)) : nullptr;
    SGameRemoteBufferReader reader;
    CMwNodRef<CMwNod> found;
    if (list) {
        reader.Attach(list.Get());
        if (reader.Request(0)) co_await WaitUntil([&] { return !list->IsRangePending(0, 0); }, kPatience);
        reader.GetItem(0, &found);
    }
    if (auto* const server = NodAs<CGameNetServerInfo>(found.Get())) co_return server;

    CFastStringInt text = Translated(isForBest ? u"No server available..." : u"Cannot join server...");
    if (reader.ErrorCode != 0) {
        const CFastStringInt reason =
            reader.ErrorText.empty() ? session->MasterServer->GetErrorText(reader.ErrorCode) : reader.ErrorText;
        text = FormatArgs(Translated(isForBest ? u"No server available:\n%1" : u"Cannot join server:\n%1"), { reason });
    }
    GetDialogs()->DoMessage(text, u"Cancel"); // only shows the message, and does not wait until the player closes it
    co_return FServer();
}

CMwRoutineOf<SMenusResult> ApplyCommand(FSession session, SGameServerRequest command)
{
    if (command.Kind == SGameServerRequest::Start) co_return SMenusResult{ EMenuAction::Host };
    if (command.Found) co_return SMenusResult{ EMenuAction::Join, command.Found };
    SSockAddr address;
    if (ParseDottedAddress(command.Server, &address))
        co_return SMenusResult{ EMenuAction::Join, FindServerByAddress(*session, address) };
    if (!IsPlayingOnInternet(*session)) {
        // Only the master server can find a server by its login, and it only does so for games on the Internet.
        const bool isOnline = CurrentGame().IsConnectedToMasterServer;
        co_await ShowMessage(GetDialogs(), Translated(isOnline ? u"Cannot join server..."
                                                               : u"You are not connected to an online account."));
        co_return SMenusResult();
    }
    co_return SMenusResult{ EMenuAction::Join, co_await SearchServer(session, command) };
}

// The menus in which the player chooses a server

// Returns whether the menus are for the Internet, but the player is not signed in any more.
bool IsSignedOut(const CGameCtnNetwork& session)
{
    const CGameMasterServer* const server = session.MasterServer.Get();
    return server && server->IsPlayingOnline && !server->IsConnected;
}

// Returns whether the player has to go back to the main menu: to sign in again, or because a link or a tool, for
// example, has asked for something that the main menu has to do.
bool IsWantedElsewhere(const CGameCtnNetwork& session)
{
    return IsSignedOut(session) || (session.App && HasPendingWork(*session.App));
}

// Returns whether a player who is joining a server has to stop: because the player is signed out, or because a link or
// a tool, for example, has asked for something else. Requests about friends and favourites are no reason to stop.
// Neither is a repetition of `command`, the request by which the player is joining, because tools may send it again.
bool IsWantedElsewhere(const CGameCtnNetwork& session, const std::optional<SGameServerRequest>& command)
{
    if (IsSignedOut(session) || !session.App) return IsSignedOut(session);
    const SGameServerRequest& request = session.App->ServerRequest;
    if (request.Kind != SGameServerRequest::None && command != request) return true;
    const auto leadsAway = [](const SGamePendingAction& action) {
        using enum SGamePendingAction::EKind;
        return action.Kind != AddBuddy && action.Kind != InviteBuddy && action.Kind != AddFavourite;
    };
    return session.App->DrovaCodeIdle && std::ranges::any_of(session.App->PendingDrovaCodeActions, leadsAway);
}

CMwRoutineOf<EMenuResult> WaitForMenus(FSession session)
{
    EMenuResult result = EMenuResult::None;
    while (!session->IsApplicationQuitting && !IsWantedElsewhere(*session) && session->NetMenus &&
           result == EMenuResult::None) {
        result = session->NetMenus->TakeResult();
        if (result == EMenuResult::None) co_await NextFrame();
    }
    co_return result == EMenuResult::None ? EMenuResult::LeaveServers : result;
}

CMwRoutine WarnOfAvatars(FSession session)
{
    const CMwNodRef<CGamePlayerProfile> profile = CurrentGame().Profile.Get();
    if (CurrentGame().IsDedicatedServer || !profile) co_return;
    if (!profile->GetInterfaceSettings().WarnUserForAvatars || !session->App || !CanDisplayAvatars(*session->App))
        co_return;
    const bool isAllowed = co_await AskYesNo(
        GetDialogs(), { .Message = Translated(u"|Juridic|Warning: This game allows players to represent\nthemselves in "
                                              u"the game using pictures.\n\nDo you want to allow these images to be "
                                              u"displayed ?") });
    // GetGameSettings is called after the answer, because the open title may have changed by then, and each title has
    // settings of its own
    profile->GetGameSettings().EnableAvatars = isAllowed;
    profile->GetInterfaceSettings().WarnUserForAvatars = false;
}

CMwRoutineOf<SMenusResult> ChooseOnInternet(FSession session, bool startsAtInitialZones)
{
    co_await WarnOfAvatars(session);
    while (!session->IsApplicationQuitting && session->NetMenus) {
        session->NetMenus->ShowInternetPage(std::exchange(startsAtInitialZones, false));
        EMenuResult result = co_await WaitForMenus(session);
        if (result == EMenuResult::SearchInternet && session->NetMenus)
            result = co_await session->NetMenus->ShowServerInfoCard();
        if (!session->NetMenus || result == EMenuResult::LeaveServers) break;
        startsAtInitialZones = result == EMenuResult::RefreshServers;
        if (result == EMenuResult::CreateServer) co_return SMenusResult{ EMenuAction::Host };
        const FServer server = result == EMenuResult::JoinServer ? session->NetMenus->GetSelectedServer() : FServer();
        if (server) co_return SMenusResult{ EMenuAction::Join, server };
    }
    co_return SMenusResult();
}

CMwRoutineOf<SMenusResult> ChooseInLan(FSession session)
{
    while (!session->IsApplicationQuitting && session->NetMenus) {
        session->NetMenus->ShowLanPage();
        session->NetMenus->SetSearching(true);
        co_await session->Browser->FindServers();
        if (session->NetMenus) session->NetMenus->SetSearching(false);
        const EMenuResult result = co_await WaitForMenus(session);
        if (!session->NetMenus || result == EMenuResult::LeaveServers) break;
        if (result == EMenuResult::CreateServer) co_return SMenusResult{ EMenuAction::Host };
        if (result == EMenuResult::JoinServer)
            co_return SMenusResult{ EMenuAction::Join, session->NetMenus->GetSelectedServer() };
    }
    co_return SMenusResult();
}

// Moves the application's request to start or join a game into `Command`, unless the session has a command already.
void TakeRequestOfApplication(CGameCtnNetwork& session)
{
    if (session.Command || !session.App || session.App->ServerRequest.Kind == SGameServerRequest::None) return;
    session.Command = std::exchange(session.App->ServerRequest, {});
}

} // namespace

CMwRoutineOf<CGameNetwork::SMenuChoice> CGameCtnNetwork::MainLoop_Menus()
{
    const FSession held = Hold(this);
    TakeRequestOfApplication(*this);
    ResetForMenus();
    // The page of the Internet servers shows one zone of the world at a time. It begins with an initial zone. A player
    // who comes back without having joined a server finds the zone that was last shown.
    bool startsAtInitialZones = true;
    while (Command || !CurrentGame().IsDedicatedServer) {
        const std::optional<SGameServerRequest> command = std::exchange(Command, {});
        const bool isOfTool = command && command->IsOfTool;
        if (!command && IsWantedElsewhere(*this)) break;
        SMenusResult result;
        if (command)
            result = co_await ApplyCommand(held, *command);
        else if (IsPlayingOnInternet(*this))
            result = co_await ChooseOnInternet(held, std::exchange(startsAtInitialZones, false));
        else
            result = co_await ChooseInLan(held);
        if (result.Action == EMenuAction::Quit) break;
        if (result.Action == EMenuAction::Host)
            co_return SMenuChoice{ .Action = EMenuAction::Host, .IsOfTool = isOfTool };

        SGameJoining joining{ .Server = result.Server, .IsOfTool = isOfTool };
        joining.IsWantedElsewhere = [held, command] { return IsWantedElsewhere(*held, command); };
        if (command) {
            joining.Role = command->Role;
            joining.Password = command->Password;
            joining.SkipsRoleQuestion = command->SkipsRoleQuestion || command->Role == EGameRole::Referee;
        }
        const std::optional<SGameJoining> accepted = co_await PrepareJoining(held, joining);
        if (accepted) {
            // a tool may have repeated the request that is carried out here
            if (App && command == App->ServerRequest) App->ServerRequest = {};
            // The list of servers tells whether the server is a favourite of the player. The server itself does not
            // know that.
            GetCtnServerInfo().IsFavourite = static_cast<const CGameCtnNetServerInfo&>(*accepted->Server).IsFavourite;
            co_return SMenuChoice{ EMenuAction::Join, accepted->Server, accepted->Role, accepted->Password, isOfTool };
        }
        if (command) break;
    }
    ResetForMenus();
    co_return SMenuChoice();
}
