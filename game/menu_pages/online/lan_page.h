#pragma once

#include "game/menus/menus_part.h"

// The page with the servers and players that the session finds in the local network.
class CLanPage : public CGameMenusPart {
    MW_PART(CLanPage, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override;

    void MenuMultiPlayerNetworkLan();
    void MenuMultiPlayerNetworkLan_UpdateGrids();

private:
    void MenuMultiPlayerNetworkLan_OnSel();
    void MenuMultiPlayerNetworkLan_OnRefresh();
    void MenuMultiPlayerNetworkLan_OnCreate();
    void MenuMultiPlayerNetworkLan_OnBack();
    CGameMenuFrame* GetFrame() const;

    bool m_IsActive = false;
    u32 MenuMultiPlayerNetworkLan_ServersCount = 0, MenuMultiPlayerNetworkLan_PlayersCount = 0;
};
