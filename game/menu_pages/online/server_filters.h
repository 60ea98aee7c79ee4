#pragma once

#include "game/menus/menus_part.h"

// Which servers, players and zones the Internet page lists. The list of favourite or suggested servers is never
// filtered.
class CServerFilters : public CGameMenusPart {
    MW_PART(CServerFilters, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;

    void ShowFiltersOnButtons();                // shows the chosen filters on their buttons
    CFastString MenuInternet_EnvironmentFilter; // empty: all

private:
    void MenuInternetLeague_OnFilterGameMode();
    void DialogChooseGameModeFilter_OnGameModeChoosen();
    void MenuInternetLeague_OnFilterEnvironment();
    void DialogChooseEnvironmentFilter_OnEnvironmentChosen();
    void ApplyFilters();
};
