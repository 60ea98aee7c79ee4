#pragma once

#include "game/menus/menus_part.h"
#include "game/session/rounds/screen_interfaces.h"

class CGameCtnNetwork;

// What the session needs from the menus while the player looks for a game or creates one: pages, dialogs, and what the
// player has chosen there.
class CSessionMenus : public CGameMenusPart, public SGameNetMenus {
    MW_PART(CSessionMenus, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    // Lets the session use the menus, as long as the object lives.
    class CMenusLentToSession {
    public:
        CMenusLentToSession(CGameCtnMenus& menus, CGameNetwork& network);
        CMenusLentToSession(const CMenusLentToSession&) = delete;
        ~CMenusLentToSession();

    private:
        const CMwNodRef<CGameCtnMenus> m_Menus;
        CMwNodRef<CGameCtnNetwork> m_Session;
    };

    // Whether servers are looked for on the Internet, or else in the local network. Players who are online can do
    // either.
    static bool IsInternetPlayChosen();
    void ShowServers(); // returns to the page with the servers

    void SetResultToJoinServer(CGameNetServerInfo& server);
    void ForgetResult();
    CGameCtnMenus::CAnswer SearchAnswer; // the answer to the search dialog, for which ShowServerInfoCard waits

    void ShowInternetPage(bool startsAtInitialZones) override;
    void ShowLanPage() override;
    void SetSearching(bool isSearching) override;
    void OnServersChanged() override;
    EMenuResult TakeResult() override;
    CMwNodRef<CGameNetServerInfo> GetSelectedServer() override { return MenuResultServer; }
    CMwRoutineOf<EMenuResult> ShowServerInfoCard() override;
    CMwRoutineOf<std::optional<EGameRole>> AskHowToJoin(CMwNodRef<CGameNetServerInfo> server, EGameRole wanted,
                                                        bool isOnInternet) override;
    void ShowLoadingPage(bool isShown) override;

private:
    static constexpr u32 kAsSpectator = 3;
    void ForgetNewServerSettings(); // forgets the maps and passwords that the player has chosen for a new server

    CMwNodRef<CGameNetServerInfo> MenuResultServer;
};
