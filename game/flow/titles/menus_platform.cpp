// What CGameDrovaSphere does for the menus.
#include "game/application/account/buddies.h"
#include "game/flow/titles/known_titles.h"
#include "game/flow/titles/load.h"
#include "game/map/document/challenge.h"
#include "game/online/server_info.h"
#include "game/replays/replay_record.h"
#include "game/session/network.h"

#include <algorithm>

// Returns an empty FTitle for an unknown id. Where only one title is offered, a listed id counts
// as unknown too, unless it is StartupDrovaTitle.
FTitle CGameDrovaSphere::FindTitle(CMwId id)
{
    const auto title = std::ranges::find_if(DrovaTitles, [id](const FTitle& each) { return each->Id == id; });
    const bool isOther = OffersOnlyOneTitle() && id != StartupDrovaTitle;
    return title == DrovaTitles.end() || isOther ? FTitle() : *title;
}

// The coroutine keeps its by-value parameters in its own frame, so the title lives on after
// LoadTitle has returned. The app is only referred to and must outlive the routine.
static CMwRoutineOf<bool> Load(CGameDrovaSphere& app, FTitle title)
{
    co_return co_await LoadAndSetupDrovaTitle(app, title);
}
CMwRoutineOf<bool> CGameDrovaSphere::LoadTitle(FTitle title) { return Load(*this, std::move(title)); }

// Returns the map behind the menus. The title names a replay, or the map itself.
CMwNodRef<CGameCtnChallenge> CGameDrovaSphere::GetBackgroundMap()
{
    CMwNod* const nod = LoadedDrovaTitle ? LoadedDrovaTitle->MenuBgReplayFid.GetOrLoadNod() : nullptr;
    // A replay is asked for its map first. A nod that is neither a replay nor a map gives null.
    if (const auto* const replay = NodAs<CGameCtnReplayRecord>(nod)) return replay->GetChallenge();
    return NodAs<CGameCtnChallenge>(nod);
}

CMwNodRef<CGameCtnReplayRecord> CGameDrovaSphere::GetBackgroundReplay()
{
    return NodAs<CGameCtnReplayRecord>(LoadedDrovaTitle ? LoadedDrovaTitle->MenuBgReplayFid.GetOrLoadNod() : nullptr);
}

// Returns the networked game that waits to begin: the player has chosen a server of another title, or ServerRequest
// asks for a game.
CGameDrovaSphere::SWaitingGame CGameDrovaSphere::GetWaitingGame()
{
    const CGameNetServerInfo* const server =
        Network && Network->PendingJoin ? Network->PendingJoin->Server.Get() : nullptr;
    // A server that the player has chosen goes before ServerRequest, which is looked at only if
    // there is no such server.
    if (server) return { .IsThere = true, .Title = CMwId(server->TitleIdName) };
    return { .IsThere = ServerRequest.Kind != SGameServerRequest::None,
             .Title = ServerRequest.Title,
             .MayServerTellTitleOnJoin = ServerRequest.Kind == SGameServerRequest::Join };
}
// Clears both sources of GetWaitingGame together. If only PendingJoin went, a ServerRequest behind
// it would come up as the waiting game.
void CGameDrovaSphere::RefuseWaitingGame()
{
    if (Network) Network->PendingJoin.reset();
    ServerRequest = {};
}

static CMwRoutine Change(CGameDrovaSphere& app, CFastString friendName, EBuddyAction action)
{
    co_await BuddyDoAndTell(app, std::move(friendName), action);
}
CMwRoutine CGameDrovaSphere::AddBuddy(CFastString login) { return Change(*this, login, EBuddyAction::Add); }
CMwRoutine CGameDrovaSphere::RemoveBuddy(CFastString login) { return Change(*this, login, EBuddyAction::Remove); }
CMwRoutine CGameDrovaSphere::InviteAsBuddy(CFastString address) { return Change(*this, address, EBuddyAction::Invite); }

// Takes the string by value, because the reference that AddFavourite was given may be gone when
// the routine goes on.
static CMwRoutine AddToFavourites(CGameDrovaSphere& app, CFastString server)
{
    co_await FavouriteAddOrRemove(app, std::move(server), true);
}
void CGameDrovaSphere::AddFavourite(const CFastString& server)
{
    m_AddFavouriteTask.Start(AddToFavourites(*this, server));
}
