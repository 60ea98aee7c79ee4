#pragma once

#include "game/menu_pages/color_choice.h"
#include "game/menus/menus_part.h"

// The first pages: the one while the program starts, the main page, and the player's further options.
class CMainPage : public CGameMenusPart {
    MW_PART(CMainPage, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    void MenuStartUp();
    void MenuMain();       // that of the title, if it has one
    void ShowMainPage();   // of all others
    void ResetMenuState(); // on each page that is the main one
    void MenuProfileAdvanced();
    // A friend plays on a server: that is where the player wants to go. Asked before the main page, which forgets it.
    bool JoinPendingServer();
    CMwNodRef<CGameCtnNetServerInfo> PendingServer;
    void WarnOfNewerAccount(); // once: what the player changes in it is lost

private:
    void OnTrailColor(GmColor color, bool);

    CColorChoice m_TrailColor;
    CMwNodLink<CGamePlayerProfile> m_Warned;
};
