#pragma once

#include "game/menus/menus_part.h"

// Servers and players of the local network, as the session finds them.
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
