#pragma once

#include "game/menu_pages/color_choice.h"
#include "game/menus/menus_part.h"

// The page while the program starts, the main page, and the page with further settings of the player's profile.
class CMainPage : public CGameMenusPart {
    MW_PART(CMainPage, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    void MenuStartUp();
    void MenuMain();          // shows the title's own main page, or else the usual one
    void ShowUsualMainPage(); // the usual main page
    // forgets the chosen map, campaign and server; called by each page that serves as the main page
    void ResetMenuState();
    void MenuProfileAdvanced();
    // Asks the application to join the server on which a friend plays, if the player has chosen one. Must be called
    // before the main page is shown, because the main page forgets the server.
    bool JoinPendingServer();
    CMwNodRef<CGameCtnNetServerInfo> PendingServer;
    // Warns the player once if a newer version of the game has changed the account, because what the player changes in
    // the account with this version is not kept.
    void WarnOfNewerAccount();

private:
    void OnTrailColor(GmColor color, bool);

    CColorChooserListener m_TrailColorListener;
    CMwNodLink<CGamePlayerProfile> m_Warned;
};
