/*
 * Connects a session with the menus while the player looks for a server or creates one.
 * CMenusLentToSession enters this part in the session as NetMenus and removes it when destroyed.
 * Meanwhile the pages leave a result in Menus.MenuResult, with the server to join in
 * MenuResultServer, and TakeResult hands it over, either at once or after ShowServerInfoCard has
 * waited for a search. AskHowToJoin settles whether the player joins as player, as spectator or
 * not at all.
 */
#include "game/menu_pages/online/session_menus.h"

#include "game/application/account/buddies.h"
#include "game/dialogs/editing/map_browser.h"
#include "game/menu_pages/online/internet_page.h"
#include "game/menu_pages/online/lan_page.h"
#include "game/menu_pages/online/server_creation_page.h"
#include "game/menu_pages/platform/server_info_card.h"
#include "game/menus/menu_answers.h"
#include "game/menus/menu_controls.h"
#include "game/menus/menu_frame.h"
#include "game/online/master_server.h"
#include "game/session/ctn_network.h"

// clang-format off
MW_PART_TABLE(CSessionMenus, MenusPart<CSessionMenus>) = { 0x480, {
    ANSWER_AND_CLOSE(DialogJoin_OnJoinAsSpectator, kAsSpectator),
} };
// clang-format on

CSessionMenus::CMenusLentToSession::CMenusLentToSession(CGameCtnMenus& menus, CGameNetwork& network) : m_Menus(&menus)
{
    menus.Part<CSessionMenus>()
        .ForgetNewServerSettings(); // forgets the maps and passwords that were chosen for another game
    // A network of another type leaves m_Session null, and the destructor then has nothing to
    // undo.
    m_Session = NodAs<CGameCtnNetwork>(&network);
    if (!m_Session) return;
    m_Session->NetMenus = &menus.Part<CSessionMenus>();
    // The callback holds its own copy of App and does not refer to this object. Without an app it
    // returns an empty routine.
    m_Session->ChangeFavourite = [app = m_Session->App](CFastString server, bool adds) {
        return app ? FavouriteAddOrRemove(*app, std::move(server), adds) : CMwRoutineOf<bool>();
    };
}

CSessionMenus::CMenusLentToSession::~CMenusLentToSession()
{
    if (!m_Session) return;
    m_Session->NetMenus = nullptr;
    m_Session->ChangeFavourite = nullptr;
    // Drops a result that was not taken, so that the next session does not act on it.
    m_Menus->Part<CSessionMenus>().ForgetResult();
}

// Finding a game.

bool CSessionMenus::IsInternetPlayChosen()
{
    // Without a master server, play counts as local.
    const CGameMasterServer* const server = CurrentGame().MasterServer.Get();
    return server && server->IsPlayingOnline;
}

void CSessionMenus::ShowServers() { IsInternetPlayChosen() ? ShowInternetPage(false) : ShowLanPage(); }

// The session fetches the server through GetSelectedServer. TakeResult resets the result but not
// the server, which therefore stays available until ForgetResult or the next choice.
void CSessionMenus::SetResultToJoinServer(CGameNetServerInfo& server)
{
    MenuResultServer = &server;
    Menus.MenuResult = EMenuResult::JoinServer;
}

void CSessionMenus::ForgetResult()
{
    MenuResultServer = {};
    Menus.MenuResult = EMenuResult::None;
}

void CSessionMenus::ShowInternetPage(bool startsAtInitialZones)
{
    Menus.Part<CInternetPage>().MenuInternetLeague_Init(startsAtInitialZones);
}
void CSessionMenus::ShowLanPage() { Menus.Part<CLanPage>().MenuMultiPlayerNetworkLan(); }
// The flag makes no difference: the start and the end of a search both just refresh the grids of
// the local network page.
void CSessionMenus::SetSearching(bool) { OnServersChanged(); }
void CSessionMenus::OnServersChanged() { Menus.Part<CLanPage>().MenuMultiPlayerNetworkLan_UpdateGrids(); }

EMenuResult CSessionMenus::TakeResult()
{
    // The exchange makes sure that a result is delivered once; a second call gets None until a
    // page sets another.
    const EMenuResult result = std::exchange(Menus.MenuResult, EMenuResult::None);
    // The new server has its maps and settings now, so the menus forget them.
    if (result == EMenuResult::CreateServer) ForgetNewServerSettings();
    return result;
}

void CSessionMenus::ForgetNewServerSettings()
{
    Menus.Part<CMapBrowser>().ClearSelection();
    // This drops the flag and not the strings. The typed text goes when FillPasswordEntries next
    // fills the entries from the server.
    Menus.Part<CServerCreationPage>().ForgetTypedPasswords();
}

CMwRoutineOf<EMenuResult> CSessionMenus::ShowServerInfoCard()
{
    // Keeps the menus alive while the routine is suspended, since they are used again after the
    // wait.
    const CMwNodRef<CGameCtnMenus> menus = &Menus;
    // Taking the answer out of the member means that a later call does not wait for the same
    // search. With no search under way, the result is taken at once.
    if (const auto search = std::exchange(SearchAnswer, {})) co_await WaitForAnswer(menus, search);
    co_return TakeResult();
}

// Joining.

namespace {

// Binds the entries of the dialog `frame` to the values of `server`. The destructor unbinds them.
class CShownServer {
public:
    CShownServer(const CMwNodRef<CGameMenuFrame>& frame, CGameNetServerInfo& server) : m_Frame(frame) { Bind(&server); }
    CShownServer(const CShownServer&) = delete;
    // Runs however the routine that owns the object ends, so the entries do not stay bound to a
    // server that may go away.
    ~CShownServer() { Bind(nullptr); }

private:
    void Bind(CMwNod* server)
    {
        // The entries are disabled because they only display the server's values.
        for (const auto& [entry, member] :
             { std::pair("EntryServerName", "ServerName"), std::pair("EntryPlayerCount", "PlayerCount"),
               std::pair("EntryPlayerMaxCount", "MaxPlayerCount"), std::pair("EntryPing", "Ping"),
               std::pair("EntryComment", "Comment"), std::pair("EntrySpectatorCount", "SpectatorCount"),
               std::pair("EntrySpectatorMaxCount", "MaxSpectatorCount") })
            BindControlMemberAndState(FindControlByName(m_Frame.Get(), entry), server, member, { .IsDisabled = true });
    }
    const CMwNodRef<CGameMenuFrame> m_Frame;
};

} // namespace

// Gives the chosen role, or nothing if the player cancels. If the dialog does not exist, the
// wanted role is taken without a question.
CMwRoutineOf<std::optional<EGameRole>> CSessionMenus::AskHowToJoin(CMwNodRef<CGameNetServerInfo> server,
                                                                   EGameRole wanted, bool isOnInternet)
{
    const CMwNodRef<CGameCtnMenus> menus = &Menus;
    const CMwNodRef<CGameMenuFrame> frame = menus->FindDialog("FrameDialogJoin");
    if (!frame) co_return wanted;
    // Lives in the routine across the wait below, so the values stay bound for as long as the
    // dialog is open.
    const CShownServer shown(frame, *server);
    if (const auto* const info = NodAs<CGameCtnNetServerInfo>(server.Get()))
        FillServerInfoCard(*info, *menus, frame.Get(), isOnInternet);
    // A player who asked to watch is not offered the join button, which leaves spectating or
    // cancelling.
    BindMenuControls(*menus, frame.Get(),
                     { { "ButtonJoin", "Dialog_OnValidate", { .IsHidden = wanted == EGameRole::Spectator } },
                       { "ButtonSpectator", "DialogJoin_OnJoinAsSpectator" },
                       { "ButtonCancel", "Dialog_OnCancel" } });
    menus->LastString.clear();
    const u32 answer = co_await WaitForAnswer(menus, menus->ShowDialog(frame.Get()));
    if (answer == kAsSpectator) co_return EGameRole::Spectator;
    // Any answer other than kAsSpectator and kOk counts as a cancel.
    if (answer != CDialogLayer::kOk) co_return std::nullopt;
    co_return EGameRole::Player;
}

void CSessionMenus::ShowLoadingPage(bool isShown)
{
    Menus.RunAction(isShown ? "LoadingChallenge_Show" : "LoadingChallenge_Hide");
}
